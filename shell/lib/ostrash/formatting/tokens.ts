export type TokenKind =
  | "word"
  | "quotedName"
  | "string"
  | "number"
  | "variable"
  | "operator"
  | "open"
  | "close"
  | "comma"
  | "dot"
  | "semicolon"
  | "lineComment"
  | "blockComment"
  /** A line for the client that sends the statements: "delimiter $$". */
  | "command";

export interface Token {
  kind: TokenKind;
  text: string;
  /** The words of the language in capitals, for comparisons; other tokens as they stand. */
  word: string;
  /** Whether white space stood before it, and how many line breaks that held. */
  spaced: boolean;
  lines: number;
}

export interface TokenOptions {
  /** Double quotes enclose names instead of texts. */
  ansiQuotes?: boolean;
  /** A backslash is an ordinary character in texts. */
  noBackslashEscapes?: boolean;
}

/** What a token may look like, tried in order. Quotes are told apart by the SQL mode before. */
const patterns: [TokenKind, RegExp][] = [
  ["lineComment", /(?:#|--(?=[\s]|$))[^\n]*/y],
  ["blockComment", /\/\*[\s\S]*?\*\//y],
  // A routine's body in another language.
  ["string", /\$([^$\s'"`\\]*)\$[\s\S]*?\$\1\$/y],
  ["quotedName", /`(?:[^`]|``)*`/y],
  ["variable", /@@?(?:[\w$.\u0080-\uffff]+|`(?:[^`]|``)*`)/y],
  ["number", /0x[\da-f]+\b|0b[01]+\b|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?(?![\w$\u0080-\uffff])/iy],
  ["word", /[\w$\u0080-\uffff]+/y],
  ["open", /\(/y],
  ["close", /\)/y],
  ["comma", /,/y],
  ["dot", /\./y],
  ["semicolon", /;/y],
  ["operator", /\*\/(?!\*)|<=>|->>|<<|>>|<=|>=|<>|!=|:=|\|\||&&|->|[\s\S]/y],
];

/** Of a REST service and what it offers. Elsewhere the slash divides. */
const requestPath = /\/[\w$.~%\u0080-\uffff-][\w$.~%*/\u0080-\uffff-]*/y;

/** What stands before REST in statements on REST services. */
const wordsBeforeRest =
  /^(?:CREATE(?: OR REPLACE)?|SHOW(?: CREATE)?|ALTER|DROP|GRANT|REVOKE|USE|LOAD|CLONE|CONFIGURE|DUMP)$/;

/** Cuts SQL into tokens. Nothing is lost but white space; a text left open is an error. */
export function tokenize(sql: string, options: TokenOptions = {}): Token[] {
  const tokens: Token[] = [];
  let position = 0;
  let delimiter: string | undefined;
  let statementStart = 0;
  let hasPaths = false;
  const read = (pattern: RegExp): string | undefined => {
    pattern.lastIndex = position;
    return pattern.exec(sql)?.[0];
  };
  for (;;) {
    const space = read(/\s*/y) ?? "";
    position += space.length;
    if (position >= sql.length) return tokens;
    const lines = space.split("\n").length - 1;
    const [kind, text] = next(lines > 0 || tokens.length === 0);
    // Other letters have capitals among these: "ın" is no IN.
    const word = kind === "word" && /^[\w$]+$/.test(text) ? text.toUpperCase() : text;
    if (kind === "semicolon") {
      statementStart = tokens.length + 1;
      hasPaths = false;
    } else if (word === "REST") {
      const before = tokens.slice(statementStart).filter((token) => token.kind === "word");
      hasPaths ||= wordsBeforeRest.test(before.map((token) => token.word).join(" "));
    }
    tokens.push({ kind, text, word, spaced: space !== "" || position === 0, lines });
    position += text.length;
  }

  function next(startsLine: boolean): [TokenKind, string] {
    const command = startsLine ? read(/delimiter[ \t]+(\S+)[^\n]*/iy) : undefined;
    if (command) {
      delimiter = command.split(/\s+/)[1];
      return ["command", command.trimEnd()];
    }
    if (delimiter && delimiter !== ";" && sql.startsWith(delimiter, position)) {
      return ["semicolon", delimiter];
    }
    const quote = sql[position];
    if (quote === "'" || quote === '"') {
      const isName = quote === '"' && options.ansiQuotes;
      const text = quotedText(sql, position, !options.noBackslashEscapes && !isName);
      if (!text) throw new Error("A quoted text has no end.");
      return [isName ? "quotedName" : "string", text];
    }
    if (sql.startsWith("/*", position) && !sql.includes("*/", position + 2)) {
      throw new Error("A comment has no end.");
    }
    const path = hasPaths && read(requestPath);
    if (path) return ["quotedName", path];
    for (const [kind, pattern] of patterns) {
      const text = read(pattern);
      if (!text) continue;
      if (kind === "lineComment") return [kind, text.trimEnd()];
      // A delimiter such as "$$" can follow a word directly and consist of letters of a word.
      const cut = kind === "word" && delimiter ? text.indexOf(delimiter) : -1;
      return [kind, cut > 0 ? text.slice(0, cut) : text];
    }
    throw new Error(`Cannot read the text at ${position}.`);
  }
}

/** Searched for its end: a pattern for the whole would fail on texts of some megabytes. */
function quotedText(sql: string, start: number, hasEscapes: boolean): string | undefined {
  const quote = sql[start];
  const special = new RegExp(hasEscapes ? `[${quote}\\\\]` : quote, "g");
  special.lastIndex = start + 1;
  for (let found = special.exec(sql); found; found = special.exec(sql)) {
    const isEnd = found[0] === quote && sql[special.lastIndex] !== quote;
    if (isEnd) return sql.slice(start, special.lastIndex);
    special.lastIndex++;
  }
  return undefined;
}
