import type { BufferedTokenStream } from "antlr4ng";
import { unquote } from "../../base/sql-names";
import type { CompletionRecord } from "./language-service";
import { tokenFromPosition } from "./token-position";

/** The types of the tokens in which no SQL is written, each with what ends it. */
export type TextTokens = ReadonlyMap<number, "mark" | "line" | "nothing">;

/** Whether a caret stands in a comment or in a text in quotes. */
export function isInText(
  sql: string,
  tokens: BufferedTokenStream,
  offset: number,
  types: TextTokens,
): boolean {
  if (offset === 0) return false;
  const token = tokenFromPosition(tokens, offset - 1);
  const end = token ? token.stop + 1 : 0;
  // A quote that nothing closes begins no token, and hides the rest of the text.
  if (!token || end < offset) return sql[end] === "'" || sql[end] === '"';
  const ending = types.get(token.type);
  if (offset < end) return ending !== undefined;
  return ending === "nothing" || (ending === "line" && sql[end - 1] !== "\n");
}

/** Whether the token at an offset has quotes around it. */
export function isQuotedAt(tokens: BufferedTokenStream, offset: number): boolean {
  const text = tokenFromPosition(tokens, offset)?.text?.trim() ?? "";
  return unquote(text).length < text.length;
}

/** What is offered where no SQL is written. */
export const noCompletions = (isQuoted: boolean): CompletionRecord => ({
  isQuoted,
  keywords: [],
  functions: [],
  dbObjects: [],
  tables: [],
});
