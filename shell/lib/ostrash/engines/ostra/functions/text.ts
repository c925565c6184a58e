import { isUtf8 } from "node:buffer";
import { cut } from "../../../characters";
import { remembered } from "../../../remembered";
import { serverError } from "../errors";
import { asNumber, isBytes, isNumeric, tellsCase } from "../pieces/comparisons";
import { type Piece, type Translation, types } from "../pieces/translation";
import type { Value } from "../types/column-type";
import { decimalText } from "../types/decimal";
import { asText, bytesToInteger } from "../types/store";
import { toWhole } from "./arguments";
import type { FunctionContext, FunctionTable, ServerFunction } from "./function-table";

const { text, bigint, bytes, flag } = types;

/** Whether texts are compared letter by letter, with regard to case. */
const isExact = (pieces: Piece[]) => pieces.some(({ type }) => tellsCase(type) || isBytes(type));

/** Folds the case of texts that ignore it, for functions that compare letter by letter. */
const folding =
  (name: string) =>
  (args: string[], t: Translation, pieces: Piece[]): string =>
    t.call(isExact(pieces) ? `${name}_exact` : name, ...args);

/** Patterns tell case apart where their texts do. The numbers stand before the mode. */
const matching =
  (name: string, ...numbers: string[]) =>
  (args: string[], t: Translation, pieces: Piece[]): string => {
    const texts = name === "regexp_replace" ? 3 : 2;
    const isOpen = args.length <= texts + numbers.length && isExact(pieces.slice(0, 2));
    const rest = isOpen ? [...numbers.slice(args.length - texts), "'c'"] : [];
    return t.call(name, ...args, ...rest);
  };

function placeOf(part: string, source: string, from: number): number {
  if (from < 1 || from > lengthOf(source) + 1) return 0;
  const at = source.indexOf(part, cut(source, from - 1).length);
  return at < 0 ? 0 : lengthOf(source.slice(0, at)) + 1;
}

const isSame = (one: Value, other: Value) =>
  asText(one).toLowerCase() === asText(other).toLowerCase();

/** Half an emoji. A text without any has as many characters as units, which need no counting. */
const wide = /[\ud800-\udfff]/;

/** The characters of a text; an emoji is one of them. */
const lengthOf = (source: string) => (wide.test(source) ? [...source].length : source.length);

const between = (source: string, from: number, to: number) =>
  wide.test(source) ? [...source].slice(from, to).join("") : source.slice(from, to);

/** No value is longer than what may travel to a client. */
const longest = 67_108_864;

function repeated(source: string, count: number): string | null {
  return source.length * count > longest ? null : source.repeat(Math.max(0, count));
}

function padded(source: string, wanted: number, fill: string, atStart: boolean): string | null {
  const missing = wanted - lengthOf(source);
  if (missing <= 0) return wanted < 0 ? null : cut(source, wanted);
  const length = lengthOf(fill);
  const filling = length > 0 ? repeated(fill, Math.ceil(missing / length)) : null;
  if (filling === null) return null;
  return atStart ? cut(filling, missing) + source : source + cut(filling, missing);
}

function trimmed(source: string, part: string, atStart: boolean, atEnd: boolean): string {
  let result = source;
  while (part && atStart && result.startsWith(part)) {
    result = result.slice(part.length);
  }
  while (part && atEnd && result.endsWith(part)) {
    result = result.slice(0, -part.length);
  }
  return result;
}

/** The first letter, then a digit for each new sound; vowels leave a sound as it was. */
function soundOf(source: string): string {
  const letters = source.toUpperCase().match(/\p{L}/gu);
  if (!letters) return "";
  const codes = letters.map((letter) => soundCodes[letter] ?? "0");
  const sounds = codes.filter((code) => code !== "0");
  const changes = sounds.filter((code, index) => index === 0 || code !== sounds[index - 1]);
  const rest = codes[0] === "0" ? changes : changes.slice(1);
  return (letters[0] + rest.join("")).padEnd(4, "0");
}

const soundCodes: Record<string, string | undefined> = Object.fromEntries(
  ["BFPV", "CGJKQSXZ", "DT", "L", "MN", "R"].flatMap((letters, index) =>
    [...letters].map((letter) => [letter, String(index + 1)]),
  ),
);

const quoteEscapes: Record<string, string> = {
  "\0": "\\0",
  "\x1a": "\\Z",
  "'": "\\'",
  "\\": "\\\\",
};

const quoted = (source: string) =>
  `'${[...source].map((letter) => quoteEscapes[letter] ?? letter).join("")}'`;

/** The server ignores case unless told otherwise; of "c" and "i" the last one counts. */
function regularExpression(pattern: string, mode = "i"): RegExp {
  if (!/^[cimnu]*$/.test(mode)) throw serverError("parameterCount", "regexp_like");
  const tellsCase = mode.lastIndexOf("c") > mode.lastIndexOf("i");
  const flags = `u${tellsCase ? "" : "i"}${mode.includes("m") ? "m" : ""}${mode.includes("n") ? "s" : ""}`;
  try {
    return compiled(flags)(pattern);
  } catch {
    throw serverError("invalidPattern");
  }
}

const compiled = remembered((flags: string) =>
  remembered((pattern: string) => new RegExp(withClasses(pattern), flags)),
);

/** What stands for a class within brackets. */
const posixClasses: Record<string, string> = {
  alpha: "\\p{L}",
  digit: "\\d",
  alnum: "\\p{L}\\d",
  blank: " \\t",
  cntrl: "\\p{Cc}",
  space: "\\s",
  upper: "\\p{Lu}",
  lower: "\\p{Ll}",
  punct: "\\p{P}",
  xdigit: "\\da-fA-F",
};

/** Writes out classes such as [:alpha:], and \w and \b so that letters of all languages make words. */
function withClasses(pattern: string): string {
  const word = "\\p{L}\\p{M}\\p{Nd}_";
  const edge = `(?<=[${word}])(?![${word}])|(?<![${word}])(?=[${word}])`;
  let isWithin = false;
  return pattern.replace(/\\.|\[:(\w+):\]|[[\]]/gs, (part, name) => {
    if (name) return posixClasses[name] ?? part;
    if (part === "\\w") return isWithin ? word : `[${word}]`;
    if (part === "\\W" && !isWithin) return `[^${word}]`;
    if (part === "\\b" && !isWithin) return `(?:${edge})`;
    if (part === "\\B" && !isWithin) return `(?!${edge})`;
    if (part.length === 1) {
      isWithin = part === "[";
    }
    return part;
  });
}

/** The character from which a pattern is looked for; there is none behind the end. */
function startOf(source: string, from: number): number {
  if (from < 1 || from > lengthOf(source) + 1) throw serverError("patternStart");
  return cut(source, from - 1).length;
}

/** The n-th place where the pattern matches, from a character on that counts from 1. */
function findPattern(source: string, pattern: string, from = 1, nth = 1, mode?: string) {
  const expression = regularExpression(pattern, mode);
  const before = startOf(source, from);
  const all = source.slice(before).matchAll(new RegExp(expression, `${expression.flags}g`));
  const found = [...all][Math.max(1, nth) - 1];
  if (!found) return undefined;
  const start = before + found.index;
  return { start, end: start + found[0].length, text: found[0] };
}

/** A number with marks between its thousands, as a locale writes it. */
function grouped(number: string, locale: string): string {
  const [whole, fraction] = number.split(".");
  let parts: Intl.NumberFormatPart[];
  try {
    parts = new Intl.NumberFormat(locale.replace("_", "-")).formatToParts(12345.6);
  } catch {
    parts = new Intl.NumberFormat("en").formatToParts(12345.6);
  }
  const mark = (type: string) => parts.find((part) => part.type === type)?.value ?? "";
  const groups = whole.replace(/\B(?=(\d{3})+$)/g, mark("group"));
  return fraction === undefined ? groups : groups + mark("decimal") + fraction;
}

const ordered = (one: string, other: string) => (one === other ? 0 : one < other ? -1 : 1);

const letterCount: ServerFunction = {
  type: bigint,
  takes: "letters",
  sql: ([value], _, [{ type }]) =>
    isBytes(type) ? `octet_length(${value})` : `length(CAST(${value} AS TEXT))`,
};

/** Bytes have no case. */
const inCase = (name: "lower" | "upper", run: (value: string) => string): ServerFunction => ({
  type: text,
  takes: "letters",
  sql: ([value], t, [{ type }]) => (isBytes(type) ? value : t.call(name, value)),
  run: ([value]) => run(value),
});

const lower = inCase("lower", (value) => value.toLowerCase());
const upper = inCase("upper", (value) => value.toUpperCase());

export const textFunctions: FunctionTable = {
  ASCII: { type: bigint, takes: "bytes", run: ([value]: Uint8Array[]) => value[0] ?? 0 },
  BIN: { type: text, takes: "bits", run: ([value]: bigint[]) => value.toString(2) },
  BIT_LENGTH: { type: bigint, takes: "bytes", run: ([value]: Uint8Array[]) => value.length * 8 },
  CHAR: {
    count: [1, 99],
    type: bytes,
    takes: "whole",
    nulls: true,
    run: (args) => Buffer.from(args.flatMap(codeBytes)),
  },
  CHAR_LENGTH: letterCount,
  CHARACTER_LENGTH: letterCount,
  CONCAT: { count: [1, 99], type: text, takes: "letters", sql: (args) => `(${args.join(" || ")})` },
  CONCAT_WS: {
    count: [2, 99],
    type: text,
    takes: "letters",
    nulls: true,
    run: ([separator, ...parts]) =>
      separator === null ? null : parts.filter((part) => part !== null).join(separator as string),
  },
  ELT: {
    count: [2, 99],
    type: text,
    takes: ["whole", "letters"],
    nulls: true,
    run: ([index, ...items]) => (index === null ? null : items[Number(index) - 1]),
  },
  EXPORT_SET: {
    count: [3, 5],
    type: text,
    takes: ["bits", "letters", "letters", "letters", "whole"],
    run: ([bits, on, off, separator = ",", count = 64]: [
      bigint,
      string,
      string,
      string?,
      number?,
    ]) =>
      Array.from({ length: count < 0 ? 64 : Math.min(64, count) }, (_, bit) =>
        (bits >> BigInt(bit)) & 1n ? on : off,
      ).join(separator),
  },
  FIELD: {
    count: [2, 99],
    type: bigint,
    takes: "letters",
    nulls: true,
    sql(args, t, pieces) {
      // Only texts among themselves are compared as such.
      return pieces.every(({ type }) => !isNumeric(type))
        ? folding("field")(args, t, pieces)
        : t.call("field_number", ...pieces.map((piece) => asNumber(t, piece)));
    },
    run: ([value, ...items]) =>
      value === null ? 0 : items.findIndex((item) => item !== null && isSame(item, value)) + 1,
  },
  FIND_IN_SET: {
    count: [2],
    type: bigint,
    takes: "letters",
    sql: folding("find_in_set"),
    run: ([value, list]: string[]) =>
      list === "" ? 0 : list.split(",").findIndex((item) => isSame(item, value)) + 1,
  },
  FORMAT: {
    count: [2, 3],
    type: text,
    takes: ["number", "whole", "text"],
    sql: ([value, digits, locale = "'en_US'"], t) => t.call("format_number", value, digits, locale),
    run: ([value, digits, locale = "en_US"]) =>
      grouped(decimalText(value, Math.max(0, Math.min(30, digits))), locale),
  },
  FROM_BASE64: {
    type: bytes,
    takes: "text",
    run: ([value]: string[]) =>
      /^[A-Za-z\d+/\s]*={0,2}\s*$/.test(value) ? Buffer.from(value, "base64") : null,
  },
  HEX: {
    type: text,
    sql: ([value], t, [{ type }]) =>
      isNumeric(type) ? t.call("hex_number", value) : t.call("hex_bytes", value),
    run: ([value]) =>
      typeof value === "string" || value instanceof Uint8Array
        ? Buffer.from(value).toString("hex").toUpperCase()
        : toWhole(value).toString(16).toUpperCase(),
  },
  INSERT: {
    count: [4],
    type: text,
    takes: ["letters", "whole", "whole", "letters"],
    run: ([source, from, length, part]: [string, number, number, string]) => {
      const letters = [...source];
      if (from < 1 || from > letters.length) return source;
      return letters.toSpliced(from - 1, length < 0 ? letters.length : length, part).join("");
    },
  },
  INSTR: {
    count: [2],
    type: bigint,
    takes: "letters",
    sql: ([source, part], _, pieces) => {
      if (!isExact(pieces)) return `instr(lower(${source}), lower(${part}))`;
      const form = pieces.some(({ type }) => isBytes(type)) ? "BLOB" : "TEXT";
      return `instr(CAST(${source} AS ${form}), CAST(${part} AS ${form}))`;
    },
  },
  LCASE: lower,
  LEFT: {
    count: [2],
    type: text,
    takes: ["letters", "whole"],
    run: ([source, count]: [string, number]) => cut(source, count),
  },
  LENGTH: { type: bigint, takes: "letters", sql: ([value]) => `octet_length(${value})` },
  LOCATE: {
    count: [2, 3],
    type: bigint,
    takes: ["letters", "letters", "whole"],
    sql: folding("locate"),
    run: ([part, source, from = 1]: [string, string, number?]) =>
      placeOf(part.toLowerCase(), source.toLowerCase(), from),
  },
  LOWER: lower,
  LPAD: {
    count: [3],
    type: text,
    takes: ["letters", "whole", "letters"],
    run: ([source, length, fill]: [string, number, string]) => padded(source, length, fill, true),
  },
  LTRIM: { type: text, takes: "letters", sql: ([value]) => `ltrim(${value})` },
  MAKE_SET: {
    count: [2, 99],
    type: text,
    takes: ["bits", "letters"],
    nulls: true,
    run: ([bits, ...items]) =>
      bits === null
        ? null
        : items
            .filter((item, bit) => item !== null && ((bits as bigint) >> BigInt(bit)) & 1n)
            .join(","),
  },
  OCT: { type: text, takes: "bits", run: ([value]: bigint[]) => value.toString(8) },
  OCTET_LENGTH: { type: bigint, takes: "letters", sql: ([value]) => `octet_length(${value})` },
  ORD: {
    type: bigint,
    takes: "letters",
    sql: ([value], t, [{ type }]) => t.call(isBytes(type) ? "ascii" : "ord", value),
    run: ([value]: string[]) => bytesToInteger(Buffer.from(cut(value, 1))),
  },
  QUOTE: {
    type: text,
    takes: "letters",
    nulls: true,
    run: ([value]) => (value === null ? "NULL" : quoted(value as string)),
  },
  REGEXP_INSTR: {
    count: [2, 6],
    type: bigint,
    takes: ["letters", "letters", "whole", "whole", "whole", "text"],
    sql: matching("regexp_instr", "1", "1", "0"),
    run: ([source, pattern, from, nth, end, mode]: [
      string,
      string,
      number?,
      number?,
      number?,
      string?,
    ]) => {
      const found = findPattern(source, pattern, from, nth, mode);
      return found ? lengthOf(source.slice(0, end ? found.end : found.start)) + 1 : 0;
    },
  },
  REGEXP_LIKE: {
    count: [2, 3],
    type: flag,
    takes: "letters",
    sql: matching("regexp_like"),
    run: ([source, pattern, mode]: string[]) => regularExpression(pattern, mode).test(source),
  },
  REGEXP_REPLACE: {
    count: [3, 6],
    type: text,
    takes: ["letters", "letters", "letters", "whole", "whole", "text"],
    sql: matching("regexp_replace", "1", "0"),
    run: ([source, pattern, part, from = 1, nth = 0, mode]: [
      string,
      string,
      string,
      number?,
      number?,
      string?,
    ]) => {
      const expression = regularExpression(pattern, mode);
      const start = startOf(source, from);
      let count = 0;
      const changed = source
        .slice(start)
        .replace(new RegExp(expression, `${expression.flags}g`), (found, ...groups) => {
          const filled = part.replace(/\$(\d)/g, (_, index) =>
            index === "0" ? found : (groups[index - 1] ?? ""),
          );
          return nth < 1 || ++count === nth ? filled : found;
        });
      return source.slice(0, start) + changed;
    },
  },
  REGEXP_SUBSTR: {
    count: [2, 5],
    type: text,
    takes: ["letters", "letters", "whole", "whole", "text"],
    sql: matching("regexp_substr", "1", "1"),
    run: ([source, pattern, from, nth, mode]: [string, string, number?, number?, string?]) =>
      findPattern(source, pattern, from, nth, mode)?.text ?? null,
  },
  REPEAT: {
    count: [2],
    type: text,
    takes: ["letters", "whole"],
    run: ([source, count]: [string, number]) => repeated(source, count),
  },
  REPLACE: {
    count: [3],
    type: text,
    takes: "letters",
    sql: ([source, part, other], t) =>
      // SQLite looks no further than an empty text or a NUL.
      /^'[^']+'$/.test(part) && /^'[^']*'$/.test(other)
        ? `replace(${source}, ${part}, ${other})`
        : t.call("replace", source, part, other),
    run: ([source, part, other]: string[]) =>
      part === "" ? source : source.replaceAll(part, () => other),
  },
  REVERSE: {
    type: text,
    takes: "letters",
    run: ([value]: string[]) => [...value].reverse().join(""),
  },
  RIGHT: {
    count: [2],
    type: text,
    takes: ["letters", "whole"],
    run: ([source, count]: [string, number]) =>
      count > 0 ? [...source].slice(-count).join("") : "",
  },
  RPAD: {
    count: [3],
    type: text,
    takes: ["letters", "whole", "letters"],
    run: ([source, length, fill]: [string, number, string]) => padded(source, length, fill, false),
  },
  RTRIM: { type: text, takes: "letters", sql: ([value]) => `rtrim(${value})` },
  SOUNDEX: { type: text, takes: "text", run: ([value]: string[]) => soundOf(value) },
  SPACE: { type: text, takes: "whole", run: ([count]: number[]) => repeated(" ", count) },
  STRCMP: {
    count: [2],
    type: bigint,
    takes: "letters",
    sql: folding("strcmp"),
    run: ([one, other]: string[]) => ordered(one.toLowerCase(), other.toLowerCase()),
  },
  SUBSTRING: {
    count: [2, 3],
    type: text,
    takes: ["letters", "whole", "whole"],
    run: ([source, from, length]: [string, number, number?]) => {
      const whole = lengthOf(source);
      const at = from < 0 ? whole + from : from - 1;
      const end = length === undefined ? whole : at + length;
      return at < 0 ? "" : between(source, at, Math.max(at, end));
    },
  },
  SUBSTRING_INDEX: {
    count: [3],
    type: text,
    takes: ["letters", "letters", "whole"],
    run: ([source, separator, wanted]: [string, string, number]) => {
      const parts = separator ? source.split(separator) : [""];
      return (wanted < 0 ? parts.slice(wanted) : parts.slice(0, wanted)).join(separator);
    },
  },
  TO_BASE64: {
    type: text,
    takes: "bytes",
    run: ([value]: Uint8Array[]) =>
      Buffer.from(value)
        .toString("base64")
        .replace(/.{76}(?=.)/g, "$&\n"),
  },
  TRIM: {
    count: [1, 2],
    type: text,
    takes: "letters",
    run: ([source, part = " "]: string[]) => trimmed(source, part, true, true),
  },
  UCASE: upper,
  UNHEX: {
    type: bytes,
    takes: "text",
    run: ([value]: string[]) =>
      /^[\da-f]*$/i.test(value) ? Buffer.from(value.length % 2 ? `0${value}` : value, "hex") : null,
  },
  UPPER: upper,
};

/** What the reader and the translator themselves call. */
export const textHelpers: FunctionTable = {
  FIELD_EXACT: {
    takes: "letters",
    nulls: true,
    run: ([value, ...items]) => (value === null ? 0 : items.indexOf(value) + 1),
  },
  FIELD_NUMBER: {
    takes: "number",
    nulls: true,
    run: ([value, ...items]) => (value === null ? 0 : items.indexOf(value) + 1),
  },
  FIND_IN_SET_EXACT: {
    takes: "letters",
    run: ([value, list]: string[]) => (list === "" ? 0 : list.split(",").indexOf(value) + 1),
  },
  LOCATE_EXACT: {
    takes: ["letters", "letters", "whole"],
    run: ([part, source, from = 1]: [string, string, number?]) => placeOf(part, source, from),
  },
  STRCMP_EXACT: { takes: "letters", run: ([one, other]: string[]) => ordered(one, other) },
  BYTES_TEXT: {
    takes: "any",
    run: ([value, isStrict, encoding = "utf-8"], context) => {
      if (!(value instanceof Uint8Array)) return value;
      return encoding === "utf-8"
        ? textOfBytes(value, isStrict === 1, context)
        : new TextDecoder(asText(encoding), { ignoreBOM: true }).decode(value);
    },
  },
  FORMAT_NUMBER: {
    run: ([value, digits, locale]) =>
      grouped(decimalText(value, Math.max(0, Math.min(30, Number(digits)))), asText(locale)),
  },
  HEX_BYTES: {
    takes: "bytes",
    run: ([value]: Uint8Array[]) => Buffer.from(value).toString("hex").toUpperCase(),
  },
  HEX_NUMBER: { takes: "bits", run: ([value]: bigint[]) => value.toString(16).toUpperCase() },
  LIKE_EXACT: {
    takes: "letters",
    run: ([source, pattern, mark]: string[]) => likePattern(pattern, mark).test(source),
  },
  MATCH_TEXT: {
    takes: "text",
    nulls: true,
    run: ([search, ...columns]) =>
      matchText(asText(search), columns.filter((column) => column !== null).join(" ")),
  },
  TRIM_LEADING: {
    count: [1, 2],
    type: text,
    takes: "letters",
    run: ([source, part = " "]: string[]) => trimmed(source, part, true, false),
  },
  TRIM_TRAILING: {
    count: [1, 2],
    type: text,
    takes: "letters",
    run: ([source, part = " "]: string[]) => trimmed(source, part, false, true),
  },
};

/** What a pattern of LIKE means, in which the `mark` takes the next letter as it is. */
export const likePattern = (pattern: string, mark: string): RegExp => likePatterns(mark)(pattern);

const likePatterns = remembered((mark: string) =>
  remembered((pattern: string) => {
    const parts: string[] = [];
    for (let at = 0; at < pattern.length; at++) {
      const letter = pattern[at];
      if (letter === mark && at + 1 < pattern.length) {
        parts.push(literalPattern(pattern[++at]));
      } else {
        parts.push(letter === "%" ? ".*" : letter === "_" ? "." : literalPattern(letter));
      }
    }
    return new RegExp(`^${parts.join("")}$`, "su");
  }),
);

const literalPattern = (letter: string) => letter.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");

/** The share of the wanted words that the text has; words after a minus must be missing. */
function matchText(search: string, source: string): number {
  const words = new Set(source.toLowerCase().match(/[\p{L}\p{N}_]+/gu));
  const wanted = search.toLowerCase().match(/[-+]?[\p{L}\p{N}_]+\*?/gu) ?? [];
  let score = 0;
  for (const term of wanted) {
    const word = term.replace(/[-+*]/g, "");
    const found = term.endsWith("*")
      ? [...words].some((one) => one.startsWith(word))
      : words.has(word);
    if ((term.startsWith("-") && found) || (term.startsWith("+") && !found)) return 0;
    score += found ? 1 : 0;
  }
  return score / Math.max(1, wanted.length);
}

/** Bytes that are no text give nothing, and a change that asks for their text fails. */
function textOfBytes(bytes: Uint8Array, isStrict: boolean, { warn }: FunctionContext) {
  if (isUtf8(bytes)) return asText(bytes);
  const shown = Buffer.from(bytes).toString("hex", 0, 6).toUpperCase();
  const error = serverError("notInCharset", "utf8mb4", shown);
  if (isStrict) throw error;
  warn(error.message, error.code);
  return null;
}

function codeBytes(value: Value): number[] {
  if (value === null) return [];
  const code = Number(value) >>> 0;
  const bytes = [code & 255];
  for (let rest = Math.floor(code / 256); rest > 0; rest = Math.floor(rest / 256)) {
    bytes.unshift(rest & 255);
  }
  return bytes;
}
