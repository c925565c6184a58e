import type { QueryType } from "../base/statement-kinds";
import type {
  CompletionRecord,
  PreprocessedStatement,
  ScopedToken,
  StatementSpan,
  SymbolInfo,
  SyntaxErrorRecord,
} from "./common/language-service";
import type { ServiceLanguage } from "./common/service-enums";

/**
 * What the page asks of a language worker, and what that answers. Positions and lengths count
 * UTF-16 units in both directions, as the editor does.
 */
export interface LanguageOperations {
  /** What kind of statement a text is. */
  queryType: { request: { sql: string }; reply: { queryType: QueryType } };

  /** The statements of a script that begins with this delimiter in force. */
  split: {
    request: { sql: string; delimiter: string };
    reply: { content: StatementSpan[] };
  };

  /** The syntax errors of a statement that stands at an offset. */
  validate: {
    request: { sql: string; offset: number };
    reply: { content: SyntaxErrorRecord[] };
  };

  /** The colours of statements, which stand at their offsets. */
  tokenize: {
    request: { statements: { text: string; offset: number }[] };
    reply: { tokens: ScopedToken[] };
  };

  /** The help for the word at an offset, if there is any. */
  info: { request: { sql: string; offset: number }; reply: { info?: SymbolInfo } };

  /** What can be written at a caret. Lines count from 1, columns from 0. */
  suggestion: {
    request: { sql: string; offset: number; line: number; column: number; currentSchema: string };
    reply: { completions: CompletionRecord };
  };

  /** The statement made to fetch `count` rows from `offset` on, or all of them when that is 0. */
  preprocessStatement: {
    request: { sql: string; offset: number; count: number; forceSecondaryEngine: boolean };
    reply: PreprocessedStatement;
  };

  /** The statement with a semicolon at its end. */
  addSemicolon: { request: { sql: string }; reply: { query: string; changed: boolean } };

  /** The parameter values in a statement's comments, as pairs of name and value. */
  parameters: { request: { sql: string }; reply: { parameters: [string, string][] } };
}

export type LanguageApi = keyof LanguageOperations;

/** How a text is to be read. No request relies on what another one has said. */
export interface DialectDetails {
  language: ServiceLanguage;
  /** Major × 10000 + minor × 100 + patch. */
  version: number;
  /** The server's `sql_mode`, empty when it is not known. */
  sqlMode: string;
}

export type LanguageRequest<Api extends LanguageApi> = {
  [Name in Api]: { api: Name } & DialectDetails & LanguageOperations[Name]["request"];
}[Api];

export type LanguageReply<Api extends LanguageApi> = LanguageOperations[Api]["reply"];
