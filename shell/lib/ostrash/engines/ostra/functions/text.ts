import type { Value } from "../reading/syntax";
import { types } from "../translating/translation";
import { asText, bytesToInteger } from "../types/store";
import type { FunctionTable } from "./function-table";

const { text, bigint, bytes, flag } = types;

const characters = (value: Value) => [...asText(value)];

function padded(args: Value[], atStart: boolean): string | null {
  const [source, wanted, fill] = [characters(args[0]), Number(args[1]), characters(args[2])];
  if (wanted < 0 || (source.length < wanted && fill.length === 0)) return null;
  const missing = Math.max(0, wanted - source.length);
  const filling = Array.from({ length: missing }, (_, index) => fill[index % fill.length]);
  const kept = source.slice(0, wanted);
  return (atStart ? [...filling, ...kept] : [...kept, ...filling]).join("");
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

const quoteEscapes: Record<string, string> = {
  "\0": "\\0",
  "\x1a": "\\Z",
  "'": "\\'",
  "\\": "\\\\",
};

const quoted = (source: string) =>
  `'${[...source].map((letter) => quoteEscapes[letter] ?? letter).join("")}'`;

const patterns = new Map<string, RegExp>();

/** The server ignores case unless told otherwise. */
function regularExpression(pattern: Value, mode = "i"): RegExp {
  const flags = `u${mode.includes("c") ? "" : "i"}${mode.includes("m") ? "m" : ""}${mode.includes("n") ? "s" : ""}`;
  const key = `${flags}/${pattern}`;
  let found = patterns.get(key);
  if (!found) {
    const source = asText(pattern).replace(
      /\[\[:(\w+):\]\]/g,
      (_, name) => posixClasses[name] ?? "",
    );
    found = new RegExp(source, flags);
    patterns.set(key, found);
  }
  return found;
}

const posixClasses: Record<string, string> = {
  alpha: "\\p{L}",
  digit: "\\d",
  alnum: "[\\p{L}\\d]",
  space: "\\s",
  upper: "\\p{Lu}",
  lower: "\\p{Ll}",
  punct: "\\p{P}",
};

/** The n-th place where the pattern matches, from a position that counts from 1. */
function findPattern(source: Value, pattern: Value, from: Value, nth: Value, mode?: Value) {
  const expression = regularExpression(pattern, mode ? asText(mode) : undefined);
  const all = asText(source)
    .slice(Number(from ?? 1) - 1)
    .matchAll(new RegExp(expression, `${expression.flags}g`));
  return [...all][Number(nth ?? 1) - 1];
}

export const textFunctions: FunctionTable = {
  ASCII: { type: bigint, run: ([value]) => Buffer.from(asText(value))[0] ?? 0 },
  BIN: {
    type: text,
    run: ([value]) => BigInt.asUintN(64, BigInt(Math.trunc(Number(value)))).toString(2),
  },
  BIT_LENGTH: { type: bigint, run: ([value]) => Buffer.byteLength(asText(value)) * 8 },
  CHAR: {
    count: [1, 99],
    type: bytes,
    run: (args) => Buffer.from(args.flatMap((code) => codeBytes(Number(code)))),
  },
  CHAR_TEXT: {
    count: [1, 99],
    type: text,
    run: (args) => Buffer.from(args.flatMap((code) => codeBytes(Number(code)))).toString(),
  },
  CHAR_LENGTH: { type: bigint, takes: "text", sql: ([value]) => `length(CAST(${value} AS TEXT))` },
  CHARACTER_LENGTH: {
    type: bigint,
    takes: "text",
    sql: ([value]) => `length(CAST(${value} AS TEXT))`,
  },
  CONCAT: { count: [1, 99], type: text, takes: "text", sql: (args) => `(${args.join(" || ")})` },
  CONCAT_WS: {
    count: [2, 99],
    type: text,
    takes: "text",
    nulls: true,
    run: ([separator, ...parts]) =>
      separator === null
        ? null
        : parts
            .filter((part) => part !== null)
            .map(asText)
            .join(asText(separator)),
  },
  ELT: {
    count: [2, 99],
    type: text,
    takes: "text",
    nulls: true,
    run: ([index, ...items]) => items[Number(index) - 1],
  },
  EXPORT_SET: {
    count: [3, 5],
    type: text,
    run: ([bits, on, off, separator, count]) =>
      Array.from({ length: Number(count ?? 64) }, (_, bit) =>
        (BigInt(bits as number) >> BigInt(bit)) & 1n ? asText(on) : asText(off),
      ).join(asText(separator ?? ",")),
  },
  FIELD: {
    count: [2, 99],
    type: bigint,
    takes: "text",
    nulls: true,
    run: ([value, ...items]) =>
      value === null
        ? 0
        : items.findIndex(
            (item) => item !== null && asText(item).toLowerCase() === asText(value).toLowerCase(),
          ) + 1,
  },
  FIND_IN_SET: {
    count: [2],
    type: bigint,
    takes: "text",
    run: ([value, list]) =>
      asText(list) === ""
        ? 0
        : asText(list).toLowerCase().split(",").indexOf(asText(value).toLowerCase()) + 1,
  },
  FORMAT: {
    count: [2, 3],
    type: text,
    run: ([value, digits, locale]) =>
      Number(value).toLocaleString(asText(locale ?? "en_US").replace("_", "-"), {
        minimumFractionDigits: Math.max(0, Number(digits)),
        maximumFractionDigits: Math.max(0, Number(digits)),
      }),
  },
  FROM_BASE64: { type: bytes, run: ([value]) => Buffer.from(asText(value), "base64") },
  HEX: {
    type: text,
    run: ([value]) =>
      typeof value === "number" || typeof value === "bigint"
        ? BigInt.asUintN(64, BigInt(typeof value === "bigint" ? value : Math.round(value)))
            .toString(16)
            .toUpperCase()
        : Buffer.from(value as string)
            .toString("hex")
            .toUpperCase(),
  },
  INSERT: {
    count: [4],
    type: text,
    takes: "text",
    run: ([source, from, length, part]) => {
      const [letters, at] = [characters(source), Number(from) - 1];
      return at < 0 || at >= letters.length
        ? letters.join("")
        : letters
            .toSpliced(at, Number(length) < 0 ? letters.length : Number(length), asText(part))
            .join("");
    },
  },
  INSTR: {
    count: [2],
    type: bigint,
    takes: "text",
    sql: ([source, part]) => `instr(lower(${source}), lower(${part}))`,
  },
  LCASE: { type: text, takes: "text", run: ([value]) => asText(value).toLowerCase() },
  LEFT: {
    count: [2],
    type: text,
    takes: "text",
    sql: ([source, length]) => `substr(${source}, 1, max(0, ${length}))`,
  },
  LENGTH: { type: bigint, takes: "text", sql: ([value]) => `octet_length(${value})` },
  LOCATE: {
    count: [2, 3],
    type: bigint,
    takes: "text",
    run: ([part, source, from]) => {
      const at = Number(from ?? 1);
      return at < 1
        ? 0
        : asText(source)
            .toLowerCase()
            .indexOf(asText(part).toLowerCase(), at - 1) + 1;
    },
  },
  LOWER: { type: text, takes: "text", run: ([value]) => asText(value).toLowerCase() },
  LPAD: { count: [3], type: text, takes: "text", run: (args) => padded(args, true) },
  LTRIM: { type: text, takes: "text", sql: ([value]) => `ltrim(${value})` },
  MAKE_SET: {
    count: [2, 99],
    type: text,
    nulls: true,
    run: ([bits, ...items]) =>
      bits === null
        ? null
        : items
            .filter((item, bit) => item !== null && (BigInt(bits as number) >> BigInt(bit)) & 1n)
            .join(","),
  },
  OCT: { type: text, run: ([value]) => BigInt(Math.trunc(Number(value))).toString(8) },
  OCTET_LENGTH: { type: bigint, takes: "text", sql: ([value]) => `octet_length(${value})` },
  ORD: {
    type: bigint,
    run: ([value]) => Number(bytesToInteger(Buffer.from(characters(value)[0] ?? ""))),
  },
  QUOTE: {
    type: text,
    nulls: true,
    run: ([value]) => (value === null ? "NULL" : quoted(asText(value))),
  },
  REGEXP_INSTR: {
    count: [2, 6],
    type: bigint,
    takes: "text",
    run: ([source, pattern, from, nth, end, mode]) => {
      const found = findPattern(source, pattern, from, nth, mode);
      return found ? Number(from ?? 1) + found.index + (Number(end ?? 0) ? found[0].length : 0) : 0;
    },
  },
  REGEXP_LIKE: {
    count: [2, 3],
    type: flag,
    takes: "text",
    run: ([source, pattern, mode]) =>
      regularExpression(pattern, mode ? asText(mode) : undefined).test(asText(source)),
  },
  REGEXP_REPLACE: {
    count: [3, 6],
    type: text,
    takes: "text",
    run: ([source, pattern, part, from, nth, mode]) => {
      const expression = regularExpression(pattern, mode ? asText(mode) : undefined);
      const start = Number(from ?? 1) - 1;
      let count = 0;
      const changed = asText(source)
        .slice(start)
        .replace(new RegExp(expression, `${expression.flags}g`), (found, ...groups) => {
          const filled = asText(part).replace(/\$(\d)/g, (_, index) =>
            index === "0" ? found : (groups[index - 1] ?? ""),
          );
          return !Number(nth ?? 0) || ++count === Number(nth) ? filled : found;
        });
      return asText(source).slice(0, start) + changed;
    },
  },
  REGEXP_SUBSTR: {
    count: [2, 5],
    type: text,
    takes: "text",
    run: ([source, pattern, from, nth, mode]) =>
      findPattern(source, pattern, from, nth, mode)?.[0] ?? null,
  },
  REPEAT: {
    count: [2],
    type: text,
    takes: "text",
    run: ([source, count]) => asText(source).repeat(Math.max(0, Number(count))),
  },
  REPLACE: {
    count: [3],
    type: text,
    takes: "text",
    sql: ([source, part, other]) => `replace(${source}, ${part}, ${other})`,
  },
  REVERSE: { type: text, takes: "text", run: ([value]) => characters(value).reverse().join("") },
  RIGHT: {
    count: [2],
    type: text,
    takes: "text",
    run: ([source, count]) =>
      Number(count) > 0 ? characters(source).slice(-Number(count)).join("") : "",
  },
  RPAD: { count: [3], type: text, takes: "text", run: (args) => padded(args, false) },
  RTRIM: { type: text, takes: "text", sql: ([value]) => `rtrim(${value})` },
  SOUNDEX: { type: text, takes: "text", sql: ([value]) => `soundex(${value})` },
  SPACE: { type: text, run: ([count]) => " ".repeat(Math.max(0, Number(count))) },
  STRCMP: {
    count: [2],
    type: bigint,
    takes: "text",
    run: ([one, other]) => {
      const [a, b] = [asText(one).toLowerCase(), asText(other).toLowerCase()];
      return a === b ? 0 : a < b ? -1 : 1;
    },
  },
  SUBSTRING: {
    count: [2, 3],
    type: text,
    takes: "text",
    run: ([source, from, length]) => {
      const letters = characters(source);
      const at = Number(from) < 0 ? letters.length + Number(from) : Number(from) - 1;
      const end = length === undefined ? letters.length : at + Number(length);
      return at < 0 ? "" : letters.slice(at, Math.max(at, end)).join("");
    },
  },
  SUBSTRING_INDEX: {
    count: [3],
    type: text,
    takes: "text",
    run: ([source, separator, count]) => {
      const parts = asText(separator) ? asText(source).split(asText(separator)) : [""];
      const wanted = Number(count);
      return (wanted < 0 ? parts.slice(wanted) : parts.slice(0, wanted)).join(asText(separator));
    },
  },
  TO_BASE64: { type: text, run: ([value]) => Buffer.from(value as string).toString("base64") },
  TRIM: {
    count: [1, 2],
    type: text,
    takes: "text",
    run: ([source, part]) => trimmed(asText(source), asText(part ?? " "), true, true),
  },
  TRIM_LEADING: {
    count: [1, 2],
    type: text,
    run: ([source, part]) => trimmed(asText(source), asText(part ?? " "), true, false),
  },
  TRIM_TRAILING: {
    count: [1, 2],
    type: text,
    run: ([source, part]) => trimmed(asText(source), asText(part ?? " "), false, true),
  },
  UCASE: { type: text, takes: "text", run: ([value]) => asText(value).toUpperCase() },
  UNHEX: {
    type: bytes,
    run: ([value]) =>
      /^([\da-f]{2})*$/i.test(asText(value)) ? Buffer.from(asText(value), "hex") : null,
  },
  UPPER: { type: text, takes: "text", run: ([value]) => asText(value).toUpperCase() },

  // What the translator itself calls.
  LIKE_EXACT: {
    count: [3],
    type: flag,
    run: ([source, pattern, mark]) =>
      likePattern(asText(pattern), asText(mark)).test(asText(source)),
  },
  MATCH_TEXT: {
    count: [2, 99],
    type: types.double,
    nulls: true,
    run: ([search, ...columns]) => matchText(asText(search), columns.map(asText).join(" ")),
  },
};

const likes = new Map<string, RegExp>();

function likePattern(pattern: string, mark: string): RegExp {
  let found = likes.get(pattern + mark);
  if (!found) {
    const parts: string[] = [];
    for (let at = 0; at < pattern.length; at++) {
      const letter = pattern[at];
      if (letter === mark && at + 1 < pattern.length) {
        parts.push(literalPattern(pattern[++at]));
      } else {
        parts.push(letter === "%" ? ".*" : letter === "_" ? "." : literalPattern(letter));
      }
    }
    found = new RegExp(`^${parts.join("")}$`, "su");
    likes.set(pattern + mark, found);
  }
  return found;
}

const literalPattern = (letter: string) => letter.replace(/[\\^$.*+?()[\]{}|/-]/g, "\\$&");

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

function codeBytes(code: number): number[] {
  const bytes = [code & 255];
  for (let rest = Math.floor(code / 256); rest > 0; rest = Math.floor(rest / 256)) {
    bytes.unshift(rest & 255);
  }
  return bytes;
}
