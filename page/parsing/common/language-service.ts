import type { QueryType } from "../../base/statement-kinds";
import type { CompletionKind, StatementFinishState, SymbolKind } from "./service-enums";

/** Positions and lengths everywhere count UTF-16 units, as the page's editor does. */

export interface SyntaxErrorRecord {
  message: string;
  /** The type of the token the error is placed on; 0 for an error of the lexer. */
  tokenType: number;
  charOffset: number;
  /** From 1. */
  line: number;
  /** The column, from 0. */
  offset: number;
  length: number;
}

/** A statement in a script, with the white space and comments before it. */
export interface StatementSpan {
  /** Absent in the final range, which no delimiter ends. */
  delimiter?: string;
  span: { start: number; length: number };
  /** Where the statement itself begins; one before the range when there is none. */
  contentStart: number;
  state: StatementFinishState;
  /** In a long one, places behind a comma, counted from its start: see `CommaNotes`. */
  commas?: number[];
}

export interface PreprocessedStatement {
  query: string;
  /** It got a row limit, so its result is one page of rows. */
  changed: boolean;
  /** Whether the rows of the result can be edited and written back. */
  updatable: boolean;
  /** The table whose rows the result shows, as written; empty when no single one can be named. */
  fullTableName?: string;
  /**
   * The titles of result columns that do not stand for the table's column of that name: renamed
   * and computed ones. They are read-only, and never keys.
   */
  readOnlyTitles?: string[];
}

export interface CompletionRecord {
  isQuoted: boolean;
  keywords: string[];
  functions: string[];
  dbObjects: {
    kind: CompletionKind;
    schemas?: Set<string>;
    tables?: Set<string>;
    /** Those that the statement defines itself. No server has to be asked for them. */
    names?: string[];
  }[];
  tables: string[];
}

export interface SymbolInfo {
  kind: SymbolKind;
  name: string;
  source: string;
  definition?: { text: string; span: { start: number; length: number } };
  description?: string[];
}

export interface ScopedToken {
  type: string;
  offset: number;
  length: number;
}

/** What a language worker can tell of a text by its words alone. */
export interface WordService {
  determineQueryType(sql: string, version: number, sqlMode: string): QueryType;
  getQuickInfo(
    sql: string,
    offset: number,
    version: number,
    sqlMode: string,
  ): Promise<SymbolInfo | undefined>;
  /** The parameter values that comments of the statement carry, as pairs of name and value. */
  extractQueryParameters(sql: string, version: number, sqlMode: string): [string, string][];
  tokenize(
    statements: readonly { text: string; offset: number }[],
    version: number,
    sqlMode: string,
  ): Promise<ScopedToken[]>;
}

/** What it can tell by the grammar of a dialect. */
export interface GrammarService {
  /** Parses a statement and tells whether it is free of errors; `errorsWithOffset` lists them. */
  errorCheck(sql: string, unit: number, version: number, sqlMode: string): boolean;
  errorsWithOffset(offset: number): SyntaxErrorRecord[];
  getCompletionsAtPosition(
    sql: string,
    offset: number,
    line: number,
    column: number,
    currentSchema: string,
    version: number,
    sqlMode: string,
  ): CompletionRecord;
  /** Makes a query fetch `count` rows from `offset` on, or all of them when that is 0. */
  preprocessStatement(
    sql: string,
    version: number,
    sqlMode: string,
    offset: number,
    count: number,
    forceSecondaryEngine: boolean,
  ): PreprocessedStatement;
  /** The statement with a semicolon at its end, and whether it had to be added. */
  checkAndAddSemicolon(sql: string, version: number, sqlMode: string): [string, boolean];
}
