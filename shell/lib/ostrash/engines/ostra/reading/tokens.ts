import { EngineError } from "../../engine";
import { syntaxError } from "../errors";

/** What changes how a statement's text is read. */
export interface ReadingMode {
  ansiQuotes: boolean;
  noBackslashEscapes: boolean;
  pipesAsConcat: boolean;
  highNotPrecedence: boolean;
  /** For versioned comments: 80036 for 8.0.36. */
  version: number;
}

export type TokenKind =
  | "word"
  | "name"
  | "text"
  | "number"
  | "bytes"
  | "variable"
  | "setting"
  | "parameter"
  | "operator"
  | "end";

export interface Token {
  kind: TokenKind;
  /** The value: a name without its quotes, a text without escapes, a number as written. */
  value: string;
  /** The value in upper case for words, else empty. */
  upper: string;
  bytes?: Uint8Array;
  start: number;
  end: number;
  /** True when nothing stands between this token and the one before it. */
  joined: boolean;
}

const escapes: Record<string, string> = {
  "0": "\0",
  b: "\b",
  n: "\n",
  r: "\r",
  t: "\t",
  Z: "\x1a",
};

/** Matches only where the search begins, so that nothing has to be cut out of the text. */
const patterns = {
  blank: /[\s\0]+/y,
  blanks: /[\s\0]*/y,
  lineComment: /(?:#|--(?=\s|$))[^\n]*/y,
  versionComment: /\/\*!(\d{5,6})?/y,
  dollarTag: /\$[A-Za-z_0-9]*\$/y,
  bytes: /0(?:x[0-9a-fA-F]+|b[01]+)(?![A-Za-z0-9_$])/y,
  number: /(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y,
  word: /[A-Za-z0-9_$\u0080-\uffff]+/y,
  null: /\\N(?![A-Za-z0-9_$\u0080-\uffff])/y,
  // An account's host may stand here too: root@127.0.0.1, root@%
  variable: /%|[A-Za-z0-9_$.\u0080-\uffff]+/y,
  operator: /->>|<=>|->|:=|<=|>=|<>|!=|\|\||&&|<<|>>|[-+*/%=<>!~&|^(),.;:?{}]/y,
};

/**
 * Cuts a statement into tokens, or the beginning of it. The last one is always of the kind "end", and
 * stands where nothing more can be read, such as a text whose quote is not closed.
 */
export function readTokens(sql: string, mode: ReadingMode, most?: number): Token[] {
  return new TokenReader(sql, mode).read(most);
}

class TokenReader {
  private readonly tokens: Token[] = [];
  private at = 0;
  private lastEnd = -1;
  /** How many versioned comments are open whose content counts. */
  private versioned = 0;

  constructor(
    private readonly sql: string,
    private readonly mode: ReadingMode,
  ) {}

  read(most = Number.POSITIVE_INFINITY): Token[] {
    try {
      while (this.at < this.sql.length && this.tokens.length < most) this.readOne();
    } catch (error) {
      // Whoever reads the tokens may find something wrong before it.
      if (!(error instanceof EngineError)) throw error;
    }
    this.add("end", this.at, "");
    return this.tokens;
  }

  private readOne(): void {
    const char = this.sql[this.at];
    // Most of a dump is lists.
    if (char === "," || char === "(" || char === ")") this.add("operator", this.at + 1, char);
    else if (!this.skip() && !this.quoted() && !this.variable() && !this.number() && !this.word()) {
      this.operator();
    }
  }

  private add(kind: TokenKind, end: number, value: string, bytes?: Uint8Array): true {
    const start = this.at;
    const joined = start === this.lastEnd;
    // The capital of "ı" is "I", which makes no word of the language out of a name.
    const isPlain = !/[^\0-\x7f]/.test(value);
    const upper = kind === "word" ? (isPlain ? value.toUpperCase() : value) : "";
    this.tokens.push({ kind, value, upper, bytes, start, end, joined });
    this.at = this.lastEnd = end;
    return true;
  }

  private match(name: keyof typeof patterns, at = this.at): RegExpExecArray | null {
    patterns[name].lastIndex = at;
    return patterns[name].exec(this.sql);
  }

  private fail(): never {
    throw syntaxError(this.sql, this.at);
  }

  /** Skips blanks and comments. */
  private skip(): boolean {
    const { sql } = this;
    if (/[\w'"`@$.]/.test(sql[this.at])) return false;
    const plain = this.match("blank") ?? this.match("lineComment");
    if (plain) {
      this.at += plain[0].length;
      return true;
    }
    if (this.versioned > 0 && sql.startsWith("*/", this.at)) {
      this.versioned--;
      this.at += 2;
      return true;
    }
    if (!sql.startsWith("/*", this.at)) return false;
    const version = this.match("versionComment");
    if (version && Number(version[1] ?? 0) <= this.mode.version) {
      this.versioned++;
      this.at += version[0].length;
      return true;
    }
    const end = sql.indexOf("*/", this.at + 2);
    this.at = end < 0 ? this.fail() : end + 2;
    return true;
  }

  /** Names and texts in quotes, texts between dollar tags, and x'…' and b'…'. */
  private quoted(): boolean {
    const { sql, at, mode } = this;
    const char = sql[at];
    if (char === "`" || char === '"' || char === "'") {
      const isName = char === "`" || (char === '"' && mode.ansiQuotes);
      const { value, end } = readQuoted(sql, at, !isName && !mode.noBackslashEscapes);
      return this.add(isName ? "name" : "text", end, value);
    }
    if (sql[at + 1] === "'" && "xXbBnN".includes(char)) {
      const { value, end } = readQuoted(sql, at + 1, !mode.noBackslashEscapes);
      if (char === "n" || char === "N") return this.add("text", end, value);
      const isHex = char === "x" || char === "X";
      if (!(isHex ? /^([0-9a-fA-F]{2})*$/ : /^[01]*$/).test(value)) this.fail();
      return this.add("bytes", end, value, isHex ? fromHex(value) : fromBits(value));
    }
    const tag = char === "$" ? this.match("dollarTag")?.[0] : undefined;
    if (tag === undefined) return false;
    const close = sql.indexOf(tag, at + tag.length);
    return close < 0
      ? this.fail()
      : this.add("text", close + tag.length, sql.slice(at + tag.length, close));
  }

  private variable(): boolean {
    const { sql, at, mode } = this;
    if (sql[at] !== "@") return false;
    const kind = sql[at + 1] === "@" ? "setting" : "variable";
    const mark = at + (kind === "setting" ? 2 : 1);
    const from = mark + this.match("blanks", mark)![0].length;
    const quote = sql[from];
    if (quote === "`" || quote === "'" || quote === '"') {
      const { value, end } = readQuoted(sql, from, quote !== "`" && !mode.noBackslashEscapes);
      return this.add(kind, end, value);
    }
    const name = this.match("variable", from)?.[0] ?? this.fail();
    return this.add(kind, from + name.length, name);
  }

  private number(): boolean {
    const before = this.at === this.lastEnd ? this.tokens.at(-1) : undefined;
    const number = this.match("number")?.[0];
    const isDotOfName =
      number?.startsWith(".") && (before?.kind === "word" || before?.kind === "name");
    if (number === undefined || isDotOfName) return false;
    const bytes = this.match("bytes")?.[0];
    if (bytes) {
      const digits = bytes.slice(2);
      const value = bytes[1] === "x" ? fromHex(digits) : fromBits(digits);
      return this.add("bytes", this.at + bytes.length, digits, value);
    }
    // A name may begin with digits, and after a dot even be one: `shop`.2024_sales
    const word = this.match("word")?.[0] ?? "";
    const afterDot = before?.value === ".";
    if (word !== "" && (afterDot || (/^\d+$/.test(number) && word.length > number.length))) {
      return this.add("word", this.at + word.length, word);
    }
    return this.add("number", this.at + number.length, number);
  }

  private word(): boolean {
    if (this.match("null")) return this.add("word", this.at + 2, "NULL");
    const word = this.match("word")?.[0];
    return word !== undefined && this.add("word", this.at + word.length, word);
  }

  private operator(): void {
    const operator = this.match("operator")?.[0] ?? this.fail();
    this.add(operator === "?" ? "parameter" : "operator", this.at + operator.length, operator);
  }
}

function readQuoted(
  sql: string,
  start: number,
  backslash: boolean,
): { value: string; end: number } {
  const quote = sql[start];
  let value = "";
  let at = start + 1;
  let from = at;
  while (at < sql.length) {
    const char = sql[at];
    if (char === quote) {
      if (sql[at + 1] !== quote) return { value: value + sql.slice(from, at), end: at + 1 };
      value += sql.slice(from, at + 1);
      at += 2;
      from = at;
    } else if (char === "\\" && backslash && at + 1 < sql.length) {
      const escaped = sql[at + 1];
      // \% and \_ keep their backslash: they mean something to LIKE.
      const meant =
        escaped === "%" || escaped === "_" ? `\\${escaped}` : (escapes[escaped] ?? escaped);
      value += sql.slice(from, at) + meant;
      at += 2;
      from = at;
    } else {
      at++;
    }
  }
  throw syntaxError(sql, start);
}

function fromHex(digits: string): Uint8Array {
  return new Uint8Array(Buffer.from(digits.length % 2 ? `0${digits}` : digits, "hex"));
}

function fromBits(digits: string): Uint8Array {
  const bytes = new Uint8Array(Math.ceil(digits.length / 8));
  const padded = digits.padStart(bytes.length * 8, "0");
  return bytes.map((_, index) => Number.parseInt(padded.slice(index * 8, index * 8 + 8), 2));
}
