/**
 * JSON whose numbers keep their digits. `JSON.parse` rounds long ones, and `JSON.stringify` refuses
 * big integers. All sides take this one, and exported client code has a copy of it.
 */

/** A number by its digits, or any other JSON, that is written as it stands. */
export class RawJson {
  constructor(readonly text: string) {}

  toString(): string {
    return this.text;
  }
}

/**
 * What becomes of a number that is no short integer. It stands in a record or list, below the member of
 * this name; lists pass on their own name.
 */
export type NumberReader = (digits: string, name: string, holder?: object) => unknown;

/** Integers beyond 2^53 become big integers, and all other numbers what `JSON.parse` makes of them. */
// biome-ignore lint/suspicious/noExplicitAny: as that of `JSON.parse`
export function readJson(text: string): any {
  if (!hasLongInteger(text) && !hasNumberKey(text) && !hasSurrogateEscape(text)) {
    try {
      return JSON.parse(text);
    } catch {
      // The exact reader knows a few more forms, and says what is wrong.
    }
  }
  return new ExactReader(text, plainNumber).read();
}

/** As `JSON.parse`, with what the caller makes of the numbers that can lose digits. */
// biome-ignore lint/suspicious/noExplicitAny: as that of `JSON.parse`
export function readExactly(text: string, numberOf: NumberReader): any {
  // The exact reader knows a few more forms, which only `readJson` allows.
  JSON.parse(text);
  return new ExactReader(text, numberOf).read();
}

/**
 * The keys of a record in the order of its text. JavaScript itself puts keys like "1" first, which would
 * mix up the columns of a row.
 */
export function keysOf(record: object): string[] {
  return textualKeys.get(record) ?? Object.keys(record);
}

const textualKeys = new WeakMap<object, string[]>();

function plainNumber(digits: string): number | bigint {
  const number = Number(digits);
  const isExact = Number.isSafeInteger(number) || !Number.isFinite(number);
  return isExact || /[.eE]/.test(digits) ? number : BigInt(digits);
}

export interface JsonForm {
  /** Put before a line once for each level. Without it, all stands on one line. */
  indent?: string;
  /** Behind the commas and colons of a single line. */
  gap?: string;
  keysOf?(record: object): string[];
  /** What is written in place of a value, as a replacer of `JSON.stringify` says it. */
  replace?(value: unknown, name: string, holder?: object): unknown;
}

/** As `JSON.stringify`, with every digit of big integers, and with bytes in the form of `bytesIn`. */
export function writeJson(value: unknown, form: JsonForm = {}): string {
  try {
    return written(value, form, "\n", "") ?? "null";
  } catch (error) {
    // It says where a value holds itself.
    if (error instanceof RangeError) JSON.stringify(value);
    throw error;
  }
}

/** Nothing for what a record leaves out. */
function written(
  given: unknown,
  form: JsonForm,
  lineBreak: string,
  name: string,
  holder?: object,
): string | undefined {
  let value = given;
  if (typeof value === "object" && value !== null && !Array.isArray(value)) {
    if (value instanceof RawJson) return value.text;
    if (isBytes(value)) return `{"$bytes":"${bufferToBase64(value)}"}`;
    const { toJSON } = value as { toJSON?: unknown };
    if (typeof toJSON === "function") value = toJSON.call(value, name);
  }
  if (form.replace) value = form.replace(value, name, holder);
  if (typeof value === "string") return JSON.stringify(value);
  if (typeof value === "number") return numberText(value);
  if (typeof value === "bigint" || typeof value === "boolean") return String(value);
  if (typeof value !== "object") return undefined;
  if (value === null) return "null";
  if (value instanceof RawJson) return value.text;
  return nested(value, form, lineBreak);
}

function nested(value: object, form: JsonForm, lineBreak: string): string {
  const { gap = "", indent, keysOf = Object.keys } = form;
  const inner = indent === undefined ? lineBreak : lineBreak + indent;
  const parts: string[] = [];
  if (Array.isArray(value)) {
    for (let index = 0; index < value.length; index++) {
      parts.push(written(value[index], form, inner, String(index), value) ?? "null");
    }
  } else {
    const colon = indent === undefined ? `:${gap}` : ": ";
    for (const key of keysOf(value)) {
      const text = written((value as Record<string, unknown>)[key], form, inner, key, value);
      if (text !== undefined) parts.push(JSON.stringify(key) + colon + text);
    }
  }
  const content =
    indent === undefined || parts.length === 0
      ? joined(parts, `,${gap}`)
      : inner + joined(parts, `,${inner}`) + lineBreak;
  return Array.isArray(value) ? `[${content}]` : `{${content}}`;
}

/** `join` copies each text, so that a dump to be run would be copied anew on each level around it. */
function joined(parts: string[], comma: string): string {
  const hasLongText = parts.some(({ length }) => length > 100_000);
  return hasLongText ? parts.reduce((all, part) => all + comma + part) : parts.join(comma);
}

function numberText(value: number): string {
  if (Number.isSafeInteger(value)) return Object.is(value, -0) ? "-0" : String(value);
  if (Number.isNaN(value)) return "null";
  // Without an exponent, a reader would take it for an integer whose digits all count.
  if (Number.isInteger(value)) return value.toExponential();
  if (Number.isFinite(value)) return String(value);
  // JSON has no word for the infinite, but every reader makes it of a number that is too large.
  return value > 0 ? "1e999" : "-1e999";
}

export const isBytes = (value: unknown): value is ArrayBuffer | ArrayBufferView =>
  value instanceof ArrayBuffer || ArrayBuffer.isView(value);

/** The bytes of a record of this form. */
export function bytesIn(value: unknown): Uint8Array<ArrayBuffer> | undefined {
  // A text has a key for each of its letters.
  if (typeof value !== "object" || value === null) return undefined;
  const { $bytes } = value as { $bytes?: unknown };
  const isAlone = typeof $bytes === "string" && Object.keys(value).length === 1;
  return isAlone ? base64ToBytes($bytes) : undefined;
}

/** Newer platforms do it themselves, in a tenth of the time. */
const { toBase64 } = Uint8Array.prototype as { toBase64?(this: Uint8Array): string };
const { fromBase64 } = Uint8Array as { fromBase64?(text: string): Uint8Array<ArrayBuffer> };

export function bufferToBase64(source: ArrayBuffer | ArrayBufferView): string {
  const bytes = ArrayBuffer.isView(source)
    ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength)
    : new Uint8Array(source);
  if (toBase64) return toBase64.call(bytes);
  let binary = "";
  // A call takes only so many arguments.
  for (let i = 0; i < bytes.length; i += 32_768) {
    binary += String.fromCharCode(...bytes.subarray(i, i + 32_768));
  }
  return btoa(binary);
}

export function base64ToBytes(base64: string): Uint8Array<ArrayBuffer> {
  if (fromBase64) return fromBase64.call(Uint8Array, base64);
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

// Every line of the backend runs through the next functions: they are written for speed.

/** True for 16 digits in a row that do not begin behind a decimal point. */
function hasLongInteger(text: string): boolean {
  const last = text.length - 1;
  // One of the digits stands at a multiple of 16, and others around it.
  for (let i = 0; i <= last; i += 16) {
    if (!isDigitAt(text, i)) continue;
    if (!(i >= 7 && isDigitAt(text, i - 7)) && !(i + 8 <= last && isDigitAt(text, i + 8))) continue;
    let start = i;
    let end = i;
    while (start > 0 && isDigitAt(text, start - 1)) start--;
    while (end < last && isDigitAt(text, end + 1)) end++;
    if (end - start >= 15 && !(start > 0 && text[start - 1] === ".")) return true;
    i = end - (end % 16);
  }
  return false;
}

/** True when a key consists of digits. */
function hasNumberKey(text: string): boolean {
  for (let colon = text.indexOf(":"); colon >= 0; colon = text.indexOf(":", colon + 1)) {
    let i = colon - 1;
    while (i > 0 && text.charCodeAt(i) <= 0x20) i--;
    if (i < 2 || text.charCodeAt(i) !== Character.Quote || !isDigitAt(text, i - 1)) continue;
    i--;
    while (i > 0 && isDigitAt(text, i)) i--;
    if (text.charCodeAt(i) === Character.Quote) return true;
  }
  return false;
}

function hasSurrogateEscape(text: string): boolean {
  return text.includes("\\u") && /\\u[dD]/.test(text);
}

function isDigitAt(text: string, index: number): boolean {
  const code = text.charCodeAt(index);
  return code >= 48 && code <= 57;
}

enum Character {
  Tab = 0x09,
  LineFeed = 0x0a,
  CarriageReturn = 0x0d,
  Blank = 0x20,
  Quote = 0x22,
  Minus = 0x2d,
  Zero = 0x30,
  Backslash = 0x5c,
  NoBreakSpace = 0xa0,
}

/** What a token is; the value of a string, a literal or digits lies in the reader. */
type Token =
  "{" | "}" | "[" | "]" | "," | ":" | "string" | "literal" | "digits" | "invalid" | "end";

const keywords = new Map<string, unknown>([
  ["null", null],
  ["true", true],
  ["false", false],
]);

const escapes: Record<string, string> = {
  '"': '"',
  "'": "'",
  "\\": "\\",
  "/": "/",
  b: "\b",
  f: "\f",
  n: "\n",
  r: "\r",
  t: "\t",
};

class ExactReader {
  private position = 0;
  private value: unknown;
  private special = -1;

  constructor(
    private readonly text: string,
    private readonly numberOf: NumberReader,
  ) {}

  read(): unknown {
    const value = this.readValue(this.nextToken(), "");
    if (this.nextToken() !== "end") throw new SyntaxError("Extraneous content.");
    return value;
  }

  private readValue(token: Token, name: string, holder?: object): unknown {
    switch (token) {
      case "string":
      case "literal":
        return this.value;
      case "digits":
        return this.numberOf(this.value as string, name, holder);
      case "{":
        return this.readObject();
      case "[":
        return this.readList(name);
    }
    throw new SyntaxError("Unexpected token.");
  }

  private readObject(): object {
    const record: Record<string, unknown> = {};
    let keys: string[] | undefined;
    let token = this.nextToken();
    while (token !== "}") {
      if (token !== "string") throw new SyntaxError("Expected a string key.");
      const key = this.value as string;
      if (this.nextToken() !== ":") throw new SyntaxError("Expected a colon.");
      token = this.nextToken();
      if (token === "}") throw new SyntaxError("Missing value.");
      const value = this.readValue(token, key, record);

      if (isDigitAt(key, 0)) keys ??= Object.keys(record);
      if (keys && !Object.hasOwn(record, key)) keys.push(key);
      if (key === "__proto__") {
        const property = { value, enumerable: true, configurable: true, writable: true };
        Object.defineProperty(record, key, property);
      } else {
        record[key] = value;
      }

      token = this.nextToken();
      if (token === ",") {
        token = this.nextToken();
        if (token !== "string" && token !== "literal" && token !== "digits") {
          throw new SyntaxError("Missing next pair.");
        }
      } else if (token !== "}") {
        throw new SyntaxError("Expected a comma or closing brace.");
      }
    }
    if (keys) textualKeys.set(record, keys);
    return record;
  }

  private readList(name: string): unknown[] {
    const list: unknown[] = [];
    let token = this.nextToken();
    while (token !== "]") {
      list.push(this.readValue(token, name, list));
      token = this.nextToken();
      if (token === ",") {
        token = this.nextToken();
        if (token === "]") throw new SyntaxError("Unexpected closing bracket.");
      } else if (token !== "]") {
        throw new SyntaxError("Expected a comma or closing bracket.");
      }
    }
    return list;
  }

  private nextToken(): Token {
    const { text } = this;
    while (isWhiteSpace(text.charCodeAt(this.position))) this.position++;
    if (this.position >= text.length) return "end";
    const character = text[this.position];
    switch (character) {
      case "{":
      case "}":
      case "[":
      case "]":
      case ",":
      case ":":
        this.position++;
        return character;
      case '"':
        this.position++;
        this.value = this.readString();
        return "string";
      case "-":
        if (isDigitAt(text, this.position + 1)) return this.readNumber();
        this.position++;
        return "invalid";
    }
    return isDigitAt(text, this.position) ? this.readNumber() : this.readWord();
  }

  private readWord(): Token {
    const word = this.take(/[^ \t\n\r{}[\]":,/]*/y);
    this.value = keywords.get(word);
    return this.value === undefined ? "invalid" : "literal";
  }

  private readNumber(): Token {
    const start = this.position;
    if (this.text.charCodeAt(start) === Character.Minus) this.position++;
    if (this.text.charCodeAt(this.position) === Character.Zero) this.position++;
    else this.skipDigits();
    const end = this.position;
    if (this.text[end] === ".") {
      this.position++;
      this.requireDigits();
    }
    if (this.text[this.position] === "e" || this.text[this.position] === "E") {
      this.position++;
      if (this.text[this.position] === "-" || this.text[this.position] === "+") this.position++;
      this.requireDigits();
    }
    const digits = this.text.slice(start, this.position);
    const isShort = this.position === end && digits.length < 16;
    this.value = isShort ? Number(digits) : digits;
    return isShort ? "literal" : "digits";
  }

  private requireDigits(): void {
    if (!isDigitAt(this.text, this.position)) throw new SyntaxError("Invalid number.");
    this.skipDigits();
  }

  private skipDigits(): void {
    while (isDigitAt(this.text, this.position)) this.position++;
  }

  private readString(): string {
    const { text } = this;
    let result = "";
    let quote = -1;
    for (;;) {
      const start = this.position;
      // Long texts have many escapes before the next quote: look for that only once.
      if (quote < start) quote = text.indexOf('"', start);
      if (quote < 0) quote = text.length;
      const special = this.nextSpecial(start);
      if (special < quote) {
        result += text.slice(start, special);
        if (text.charCodeAt(special) !== Character.Backslash) {
          throw new SyntaxError("Invalid control character in string.");
        }
        this.position = special + 1;
        result += this.readEscape();
      } else {
        if (quote === text.length) throw new SyntaxError("Unterminated string.");
        this.position = quote + 1;
        return result + text.slice(start, quote);
      }
    }
  }

  /** The next backslash or control character: most strings have none, so the place is kept. */
  private nextSpecial(from: number): number {
    if (this.special < from) {
      // biome-ignore lint/suspicious/noControlCharactersInRegex: strings may not hold them.
      const pattern = /[\\\0-\x1f]/g;
      pattern.lastIndex = from;
      this.special = pattern.exec(this.text)?.index ?? this.text.length;
    }
    return this.special;
  }

  private readEscape(): string {
    const character = this.text[this.position++];
    if (character === undefined) throw new SyntaxError("Unterminated string.");
    if (character !== "u") {
      const escaped = escapes[character];
      if (escaped === undefined) throw new SyntaxError("Invalid escape sequence.");
      return escaped;
    }
    const first = this.readCodeUnit();
    if (first < 0xd800 || first > 0xdfff) return String.fromCharCode(first);
    if (first < 0xdc00 && this.text.startsWith("\\u", this.position)) {
      this.position += 2;
      const second = this.readCodeUnit();
      if (second >= 0xdc00 && second <= 0xdfff) return String.fromCharCode(first, second);
    }
    throw new SyntaxError("Invalid unicode surrogate pair.");
  }

  private readCodeUnit(): number {
    const digits = this.take(/[\da-fA-F]{4}/y);
    if (digits === "") throw new SyntaxError("Invalid unicode escape.");
    return Number.parseInt(digits, 16);
  }

  /** Moves behind what the sticky pattern matches here, and returns it. */
  private take(pattern: RegExp): string {
    pattern.lastIndex = this.position;
    const found = pattern.exec(this.text)?.[0] ?? "";
    this.position += found.length;
    return found;
  }
}

function isWhiteSpace(code: number): boolean {
  return (
    code === Character.Blank ||
    code === Character.LineFeed ||
    code === Character.CarriageReturn ||
    code === Character.Tab ||
    code === Character.NoBreakSpace
  );
}
