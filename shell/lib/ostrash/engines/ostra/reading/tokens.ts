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

const longOperators = ["->>", "<=>", "->", ":=", "<=", ">=", "<>", "!=", "||", "&&", "<<", ">>"];

const wordStart = /[A-Za-z_$\u0080-\uffff]/;
const wordPart = /[A-Za-z0-9_$\u0080-\uffff]/;

/** Cuts a statement into tokens. The last one is always of the kind "end". */
export function readTokens(sql: string, mode: ReadingMode): Token[] {
  const tokens: Token[] = [];
  let at = 0;
  let lastEnd = -1;
  let versioned = 0;

  const add = (kind: TokenKind, end: number, value: string, bytes?: Uint8Array) => {
    tokens.push({
      kind,
      value,
      upper: kind === "word" ? value.toUpperCase() : "",
      bytes,
      start: at,
      end,
      joined: at === lastEnd,
    });
    at = lastEnd = end;
  };

  while (at < sql.length) {
    const char = sql[at];
    const next = sql[at + 1];
    if (/\s/.test(char) || char === "\0") {
      at++;
    } else if (
      char === "#" ||
      (char === "-" && next === "-" && /^(\s|$)/.test(sql.slice(at + 2)))
    ) {
      const end = sql.indexOf("\n", at);
      at = end < 0 ? sql.length : end + 1;
    } else if (char === "/" && next === "*") {
      const version = /^\/\*!(\d{5,6})?/.exec(sql.slice(at, at + 10));
      if (version && (!version[1] || Number(version[1]) <= mode.version)) {
        versioned++;
        at += version[0].length;
      } else {
        const end = sql.indexOf("*/", at + 2);
        if (end < 0) {
          throw syntaxError(sql, at);
        }
        at = end + 2;
      }
    } else if (versioned > 0 && char === "*" && next === "/") {
      versioned--;
      at += 2;
    } else if (char === "`" || (char === '"' && mode.ansiQuotes)) {
      const { value, end } = readQuoted(sql, at, false);
      add("name", end, value);
    } else if (char === "'" || char === '"') {
      const { value, end } = readQuoted(sql, at, !mode.noBackslashEscapes);
      add("text", end, value);
    } else if (char === "$" && /^\$[A-Za-z_0-9]*\$/.test(sql.slice(at, at + 66))) {
      const tag = /^\$[A-Za-z_0-9]*\$/.exec(sql.slice(at, at + 66))![0];
      const close = sql.indexOf(tag, at + tag.length);
      if (close < 0) {
        throw syntaxError(sql, at);
      }
      add("text", close + tag.length, sql.slice(at + tag.length, close));
    } else if (/[xXbBnN]/.test(char) && next === "'") {
      const { value, end } = readQuoted(sql, at + 1, !mode.noBackslashEscapes);
      if (/[nN]/.test(char)) {
        add("text", end, value);
      } else {
        const digits = /[xX]/.test(char) ? /^([0-9a-fA-F]{2})*$/ : /^[01]*$/;
        if (!digits.test(value)) {
          throw syntaxError(sql, at);
        }
        add("bytes", end, value, /[xX]/.test(char) ? fromHex(value) : fromBits(value));
      }
    } else if (/^0(x[0-9a-fA-F]+|b[01]+)(?![A-Za-z0-9_$])/.test(sql.slice(at, at + 4096))) {
      const text = /^0[xb][0-9a-fA-F]+/.exec(sql.slice(at))![0];
      const digits = text.slice(2);
      add("bytes", at + text.length, digits, text[1] === "x" ? fromHex(digits) : fromBits(digits));
    } else if (/[0-9]/.test(char) || (char === "." && /[0-9]/.test(next ?? ""))) {
      const afterDot = tokens.at(-1)?.value === "." && at === lastEnd;
      const number = /^(\d+\.?\d*|\.\d+)([eE][+-]?\d+)?/.exec(sql.slice(at, at + 400))![0];
      const word = /^[A-Za-z0-9_$\u0080-\uffff]+/.exec(sql.slice(at, at + 400))?.[0] ?? "";
      // A name may begin with digits, and after a dot even be one: `shop`.2024_sales
      if (afterDot || (/^\d+$/.test(number) && word.length > number.length)) {
        add("word", at + (word || number).length, word || number);
      } else {
        add("number", at + number.length, number);
      }
    } else if (char === "@") {
      readVariable();
    } else if (wordStart.test(char)) {
      let end = at + 1;
      while (end < sql.length && wordPart.test(sql[end])) {
        end++;
      }
      add("word", end, sql.slice(at, end));
    } else if (char === "?") {
      add("parameter", at + 1, "?");
    } else {
      const operator = longOperators.find((one) => sql.startsWith(one, at)) ?? char;
      if (!/^[-+*/%=<>!~&|^(),.;:?{}]/.test(operator)) {
        throw syntaxError(sql, at);
      }
      add("operator", at + operator.length, operator);
    }
  }
  add("end", sql.length, "");
  return tokens;

  function readVariable(): void {
    const isSetting = sql[at + 1] === "@";
    const from = at + (isSetting ? 2 : 1);
    const quote = sql[from];
    if (quote === "`" || (!isSetting && (quote === "'" || quote === '"'))) {
      const { value, end } = readQuoted(sql, from, quote !== "`" && !mode.noBackslashEscapes);
      add(isSetting ? "setting" : "variable", end, value);
      return;
    }
    // An account's host may follow: root@127.0.0.1, root@%
    const name = /^[A-Za-z0-9_$.\u0080-\uffff]*/.exec(sql.slice(from, from + 200))![0];
    if (name === "" && quote !== "%") {
      throw syntaxError(sql, at);
    }
    add(isSetting ? "setting" : "variable", from + (name.length || 1), name || "%");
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
      if (sql[at + 1] !== quote) {
        return { value: value + sql.slice(from, at), end: at + 1 };
      }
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
