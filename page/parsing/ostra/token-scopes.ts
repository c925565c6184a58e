import type { Token } from "antlr4ng";
import type { HelpEntry, HelpTables } from "../../reference/help-tables";
import type { ScopedToken } from "../common/language-service";
import * as Tokens from "./generated/tokens";
import type { OstraBaseLexer } from "./ostra-base-lexer";
import { variableScopes } from "./quick-info";
import {
  isKeyword,
  isReservedKeyword,
  type ServerVersion,
  versionFromNumber,
} from "./server-versions";

const variable = "variable.predefined";

const scopes = new Map([
  [Tokens.AT_TEXT_SUFFIX, "variable.language"],
  [Tokens.AT_AT_SIGN_SYMBOL, variable],
  [Tokens.SINGLE_QUOTED_TEXT, "string.quoted.single"],
  [Tokens.DOLLAR_QUOTED_STRING_TEXT, "string.quoted.double"],
  [Tokens.DOUBLE_QUOTED_TEXT, "string.quoted.double"],
  [Tokens.BLOCK_COMMENT, "comment.block"],
  [Tokens.INVALID_BLOCK_COMMENT, "comment.block"],
  [Tokens.VERSION_COMMENT_START, "comment.block"],
  [Tokens.VERSION_COMMENT_END, "comment.block"],
  [Tokens.POUND_COMMENT, "comment.line"],
  [Tokens.DASHDASH_COMMENT, "comment.line"],
  [Tokens.INVALID_INPUT, "invalid"],
]);

/** Of the reserved words that name functions, these need no brackets. The others also begin statements and clauses. */
const callableAlone = /^(?:current|local|utc)_?(?:date|time|timestamp|user)$/i;

/** Says what the tokens of a statement are, blanks left out. The lexer that read them knows its version. */
export function scopeTokens(
  tokens: readonly Token[],
  offset: number,
  lexer: OstraBaseLexer,
  tables?: HelpTables,
): ScopedToken[] {
  const version = versionFromNumber(lexer.serverVersion);
  const scoped: ScopedToken[] = [];
  // What follows "@@" is a variable, whether it is known or not.
  let isBehindVariable = false;
  // Whether the word is a variable's name, as in "@@GLOBAL.version".
  let isInVariable = false;
  const visible = tokens.filter(({ type }) => type !== Tokens.WHITESPACE && type >= 0);
  for (const [index, token] of visible.entries()) {
    const isCall = () => {
      const before = visible[index - 1]?.type;
      const isBehindName = before === Tokens.CLOSE_PAR_SYMBOL || lexer.isIdentifier(before);
      return visible[index + 1]?.type === Tokens.OPEN_PAR_SYMBOL && !isBehindName;
    };
    let type = scopeOf(token, lexer, version, (word) => {
      const isOwnWord = isReservedKeyword(word, version) && !callableAlone.test(word);
      return isInVariable || !isOwnWord || isCall() ? tables?.find(word, isInVariable) : undefined;
    });
    isInVariable =
      token.type === Tokens.AT_AT_SIGN_SYMBOL ||
      (isInVariable && (token.type === Tokens.DOT_SYMBOL || variableScopes.has(token.type)));
    if (type === variable) {
      isBehindVariable = true;
    } else if (isBehindVariable) {
      isBehindVariable = false;
      type = variable;
    }
    scoped.push({ type, offset: token.start + offset, length: token.stop - token.start + 1 });
  }
  return scoped;
}

function scopeOf(
  { type, text }: Token,
  lexer: OstraBaseLexer,
  version: ServerVersion,
  find: (word: string) => HelpEntry | undefined,
): string {
  const scope = scopes.get(type);
  if (scope) return scope;
  if (lexer.isNumber(type)) return "number";
  if (lexer.isOperator(type)) return "operator";
  const word = text ?? "";
  const isWord = isKeyword(word, version);
  if (!isWord && !lexer.isIdentifier(type)) return "";
  const entry = word.length > 2 ? find(word) : undefined;
  if (entry) return entry.isVariable ? variable : "support.function";
  return isWord ? "keyword" : "identifier";
}
