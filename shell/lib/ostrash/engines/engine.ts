/**
 * One database session. It lives in a process of its own, so every call may block: the session's
 * process is ended when a statement has to stop at once.
 */
export interface EngineSession {
  readonly info: EngineInfo;
  /** Runs exactly one statement and hands every result set to the sink, row by row. */
  execute(sql: string, params: unknown[], sink: ResultSink): void;
  currentSchema(): string;
  setCurrentSchema(name: string): void;
  autoCommit(): boolean;
  setAutoCommit(on: boolean): void;
  startTransaction(): void;
  commit(): void;
  rollback(): void;
  readonly catalog: EngineCatalog;
  close(): void;
}

export interface EngineInfo {
  version: string;
  versionComment: string;
  sqlMode: string;
  edition: string;
}

export interface ResultSink {
  /** Begins a result set. A statement without one never calls it. */
  columns(columns: ResultColumn[]): void;
  row(values: unknown[]): void;
  /** Ends the result set, or the statement that has none. */
  end(totals: { rowsAffected: number; lastInsertId?: number | bigint }): void;
}

export interface ResultColumn {
  name: string;
  /** A type name as the page's type registries know it. */
  type: string;
  length: number;
}

/** Names and descriptions of what a connection holds, as the page's trees ask for them. */
export interface EngineCatalog {
  catalogObjects(type: string, filter: string): string[];
  schemaObjects(
    schema: string,
    type: string,
    routineType: string | undefined,
    filter: string,
  ): string[];
  tableObjects(schema: string, table: string, type: string, filter: string): string[];
  tableObject(schema: string, table: string, type: string, name: string): Record<string, unknown>;
  columns(names: Record<string, unknown>[]): Record<string, unknown>[];
  routines(schema: string): Record<string, unknown>[];
  libraries(schema: string): Record<string, unknown>[];
}

/** An error with the number that the page tells cases apart by. */
export class EngineError extends Error {
  constructor(
    message: string,
    readonly code: number,
  ) {
    super(message);
  }
}
