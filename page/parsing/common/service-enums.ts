/**
 * The numbers that travel between the page and the language workers. Both sides import this one
 * module: keep the values, append at the end, and import nothing here.
 */

/** How a statement range ends. */
export enum StatementFinishState {
  /** With the current delimiter, which belongs to the range. */
  Complete,
  OpenComment,
  OpenString,
  /** Content that no delimiter ends. */
  NoDelimiter,
  /** A DELIMITER command; the range names the new delimiter. */
  DelimiterChange,
}

export enum SymbolKind {
  Unknown,
  Catalog,
  Keyword,
  Schema,
  Table,
  Procedure,
  Function,
  Library,
  Udf,
  View,
  Column,
  PrimaryKey,
  ForeignKey,
  Operator,
  Engine,
  Trigger,
  LogfileGroup,
  UserVariable,
  Tablespace,
  Event,
  Index,
  User,
  Charset,
  Collation,
  Plugin,
  SystemVariable,
  SystemFunction,
}

export enum ServiceLanguage {
  Ostra,
  Sqlite,
}

/** The kind of database objects that the page is asked to list as completions. */
export enum CompletionKind {
  Keyword,
  Schema,
  Table,
  View,
  Index,
  Column,
  Label,
  SystemFunction,
  Function,
  Procedure,
  Library,
  Udf,
  Engine,
  Tablespace,
  UserVariable,
  SystemVariable,
  Charset,
  Collation,
  Event,
  User,
  Trigger,
  LogfileGroup,
  Plugin,
}

export enum DiagnosticSeverity {
  Warning,
  Error,
  Suggestion,
  Message,
}
