import { type BufferedTokenStream, Token } from "antlr4ng";
import { unquote } from "../../base/sql-names";
import type { HelpTables } from "../../reference/help-tables";
import type { SymbolInfo } from "../common/language-service";
import { SymbolKind } from "../common/service-enums";
import { tokenFromPosition } from "../common/token-position";
import * as Tokens from "./generated/tokens";

/** What can stand between "@@" and the name of a variable, with a dot behind it. */
export const variableScopes: ReadonlySet<number> = new Set([
  Tokens.GLOBAL_SYMBOL,
  Tokens.LOCAL_SYMBOL,
  Tokens.SESSION_SYMBOL,
]);

/** The help for the variable or the function that the word at an offset names. */
export function quickInfo(
  stream: BufferedTokenStream,
  offset: number,
  tables: HelpTables,
): SymbolInfo | undefined {
  const token = tokenFromPosition(stream, offset);
  if (!token) return undefined;
  const [before, second, third] = tokensBefore(stream, token);
  const isDirect = before?.type === Tokens.AT_AT_SIGN_SYMBOL;
  const isScoped =
    before?.type === Tokens.DOT_SYMBOL &&
    variableScopes.has(second?.type ?? 0) &&
    third?.type === Tokens.AT_AT_SIGN_SYMBOL;

  const text = (token.text ?? "").toLowerCase();
  const isVariable = isDirect || isScoped;
  const entry = tables.find(isVariable ? unquote(text, "`") : text, isVariable);
  if (!entry) return undefined;
  // "@@" belongs to the name, but is a token of its own.
  const start = isDirect ? before.start : token.start;
  return {
    kind: entry.isVariable ? SymbolKind.SystemVariable : SymbolKind.SystemFunction,
    name: entry.name.toLowerCase(),
    source: "Embedded",
    definition: { text, span: { start, length: token.stop + 1 - start } },
    description: entry.description,
  };
}

/** The last three visible tokens before another one, the nearest first. */
function tokensBefore(stream: BufferedTokenStream, token: Token): Token[] {
  const found: Token[] = [];
  for (let index = token.tokenIndex - 1; index >= 0 && found.length < 3; index--) {
    const each = stream.get(index);
    if (each.channel === Token.DEFAULT_CHANNEL) found.push(each);
  }
  return found;
}
