import { findKeywords } from "./keywords";
import { layOutScript } from "./layout";
import { type Token, type TokenOptions, tokenize } from "./tokens";
import { findNames, reservedWords } from "./words";

export interface FormatOptions extends TokenOptions {
  indentWidth: number;
  keywordCase: "upper" | "lower" | "preserve";
  quoteIdentifiers: boolean;
  maxInlineLength: number;
  breakSelectItems: boolean;
  breakFunctionArgs: boolean;
  tableOptionsPerLine: boolean;
}

export const usualFormat: FormatOptions = {
  indentWidth: 4,
  keywordCase: "upper",
  quoteIdentifiers: false,
  maxInlineLength: 80,
  breakSelectItems: false,
  breakFunctionArgs: false,
  tableOptionsPerLine: false,
};

/** Lays SQL out anew. Only white space, the case of reserved words and name quotes can change. */
export function formatSql(sql: string, options: FormatOptions): string {
  const tokens = tokenize(sql, options);
  const code = tokens.filter(({ kind }) => kind !== "lineComment" && kind !== "blockComment");
  const keywords = findKeywords(code);
  const names = options.quoteIdentifiers ? findNames(code, keywords) : new Set();
  const written = tokens.map((token) => {
    if (keywords.has(token)) return { ...token, text: inCase(token, options.keywordCase) };
    if (names.has(token)) return quoted(token);
    return token.kind === "word" ? { ...token, word: "_" } : token;
  });
  const formatted = layOutScript(written, options);
  // The layout knows no grammar, so make sure that the server will read the very same tokens.
  const before = written.map(meaningOf);
  const after = tokenize(formatted, options).map(meaningOf);
  const isSame = before.length === after.length && before.every((text, i) => text === after[i]);
  if (!isSame) return sql;
  // What is typed next belongs below.
  const endsBelow = sql.slice(sql.trimEnd().length).includes("\n");
  return endsBelow ? `${formatted}\n` : formatted;
}

function quoted(token: Token): Token {
  const text = `\`${token.text}\``;
  return { ...token, kind: "quotedName", text, word: text };
}

/** A blank before a parenthesis can turn a call into something else, so it belongs to the meaning. */
function meaningOf(token: Token, index: number, tokens: Token[]): string {
  const before = tokens[index - 1];
  if (token.kind !== "open" || before?.kind !== "word" || !token.spaced) return token.text;
  const isTable = [".", "TABLE", "EXISTS"].includes(tokens[index - 2]?.word);
  return isTable || reservedWords.has(before.word) ? token.text : ` ${token.text}`;
}

function inCase({ text }: Token, keywordCase: FormatOptions["keywordCase"]): string {
  if (keywordCase === "preserve") return text;
  return keywordCase === "lower" ? text.toLowerCase() : text.toUpperCase();
}
