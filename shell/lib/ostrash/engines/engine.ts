/**
 * A kind of database. Each engine lives in a folder of its own, whose `index.ts` exports it as
 * `engine`, and is listed in `engines/index.ts`.
 */
export interface Engine {
  /** Opens a session, or throws an `EngineError` that says why it cannot. */
  open(connection: ConnectionTarget, host: EngineHost): EngineSession;
  /** What has to be done in a server's folder before a session opens there. */
  prepare?(dataFolder: string): Promise<void>;
  /** A connection that a new user finds in the catalogue. */
  readonly sample?: SampleConnection;
  /**
   * Where an engine has several servers: the name of the one that a connection leads to, or nothing
   * for the first. Each has a folder of its own, which somebody has to make.
   */
  serverName?(options: Record<string, unknown>): string;
  /** The file besides the opened one that a statement reads or writes, if it does. */
  fileNamedBy?(sql: string, options: Record<string, unknown>): string | undefined;
  /**
   * Set where even an idle session is in the way of others, as a file in use is. Sessions that hold
   * nothing of the user then open for each call and close after it.
   */
  readonly opensForCalls?: boolean;
}

export interface ConnectionTarget {
  /**
   * The options as the page stored them. Two-word keys are in snake case (`db_file`), keys with
   * hyphens stay as they are (`ssl-mode`, `sql-mode`, `extra-options`).
   */
  options: Record<string, unknown>;
  /** The stored or entered password; absent when there is none yet. */
  password?: string;
  /** Takes the place of one that has expired. */
  newPassword?: string;
  /** Further files that a former session or another one works with, by the name of their schema. */
  attached?: Record<string, string>;
  /** Statements that bring this session to where the one was that it goes on for. */
  settings?: string[];
}

export interface SampleConnection {
  caption: string;
  description: string;
  options: Record<string, unknown>;
  /** Stored with the user's other credentials, so that the first click needs no password. */
  password?: string;
}

/**
 * One database session. It lives in a process of its own, so every call may block: the session's
 * process is ended when a statement that hands out no rows has to stop at once. Whatever has to
 * outlive that belongs into files below `host.dataFolder`.
 */
export interface EngineSession {
  readonly info: EngineInfo;
  /**
   * Runs exactly one statement and hands every result set to the sink, row by row. The sink throws
   * when the user stops the statement; let that error pass after closing what is open. A statement
   * of the page itself, `forPage`, changes nothing but the object that it names.
   */
  execute(sql: string, params: unknown[], sink: ResultSink, forPage?: boolean): void;
  /** The engine's own plan for the statement; with `analyze` it may run it. */
  explain(sql: string, analyze: boolean): PlanStep;
  currentSchema(): string;
  setCurrentSchema(name: string): void;
  autoCommit(): boolean;
  setAutoCommit(on: boolean): void;
  /** Whether there is something that a commit would keep and a lost session would undo. */
  inTransaction(): boolean;
  /** A statement had to be ended with its session's process. This is the next one. */
  noteStopped?(sql: string, startedAt: number): void;
  /**
   * Whether it has objects that no other session reaches, or locks some: then the page's statements
   * about objects run here as well. Without this method they never do.
   */
  hasObjectsOfItsOwn?(): boolean;
  /** The further files that statements have opened, for other sessions that are to find them. */
  attached?(): Record<string, string>;
  /** Statements that bring another session to where this one is, as far as that can be. */
  settings?(): string[];
  /** How texts are read, where that can be changed. */
  sqlMode?(): string;
  startTransaction(): void;
  commit(): void;
  rollback(): void;
  readonly catalog: EngineCatalog;
  /** Only where the database has accounts. */
  readonly accounts?: EngineAccounts;
  /** Set once it has ended by itself, as by a statement for that: it is then closed. */
  readonly hasEnded?: boolean;
  /** Called when nothing was asked of it for a moment, and now and then until something is. */
  rest?(): void;
  close(): void;
}

/**
 * What the backend offers a session. All calls block until the answer is there, so they can be used
 * in the middle of a statement.
 */
export interface EngineHost {
  /** This session's number: what the page shows as its connection id and KILL takes. */
  readonly sessionId: number;
  /** A folder for the engine's own files, shared by all its sessions. Only the user can read it. */
  readonly dataFolder: string;
  /** The open sessions of this engine, this one included, oldest first. */
  sessions(): SessionRecord[];
  /**
   * Ends another session, or only the statement that it runs. False when there is no such session.
   * A session that ends itself throws an `EngineError` instead and need not ask.
   */
  kill(sessionId: number, what: "session" | "statement"): boolean;
  /**
   * Does what lasts, unless the statement is to stop: then it fails as interrupted. A later stop waits
   * until it is done, or for the end of a statement that has nothing else to do.
   */
  commit?(work: () => void, isLast: boolean): void;
  /** Fails as interrupted when the statement is to stop. Most calls only read a clock. */
  checkStopped?(): void;
}

export interface SessionRecord {
  id: number;
  /** The options that the session was opened with. */
  options: Record<string, unknown>;
  currentSchema: string;
  inTransaction: boolean;
  /** Milliseconds since 1970. */
  openedAt: number;
  /** The statement that it runs now, or the last one with the time at which it ended. */
  statement?: { sql: string; startedAt: number; endedAt?: number };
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
  /**
   * Texts, numbers, big integers, flags, bytes and null, whatever the column is for. The sink
   * keeps the list: hand it a new one for each row.
   */
  row(values: unknown[]): void;
  /** Ends the result set, or the statement that has none. */
  end(totals: { rowsAffected: number }): void;
}

export interface ResultColumn {
  name: string;
  /** A type name as the page's type registries know it. */
  type: string;
  length: number;
}

/** One step of an execution plan, drawn as a box above the steps that feed it. */
export interface PlanStep {
  /** What the step does, in two or three words: "Table scan", "Nested loop". */
  title: string;
  /** The table, index or condition that it works on. */
  subject?: string;
  /** Everything else that is known about it, a line each. */
  details: string[];
  /** For a step that reads a table: its name, the way to its rows, and the key that leads there. */
  table?: string;
  access?: string;
  key?: string;
  /** Estimated, with everything below the step. */
  cost?: number;
  rows?: number;
  /** Measured, when the statement was run for its plan. */
  found?: number;
  seconds?: number;
  /** True for a step that reads a whole table. */
  expensive?: boolean;
  inputs: PlanStep[];
}

/**
 * Names and descriptions of what a connection holds, as the page's trees ask for them. A kind that
 * the engine lacks has an empty list; a schema or table that is gone is an `EngineError`.
 */
export interface EngineCatalog {
  /** `type`: "Schema", "User", "Character Set", "Collation", "Plugin", … */
  catalogObjects(type: string): string[];
  /**
   * `type`: "Table", "View", "Jdv", "Routine", "Library", "Trigger", "Event", "Tablespace", …;
   * `routineType`: "procedure" or "function", with "Routine" only.
   */
  schemaObjects(schema: string, type: string, routineType?: string): string[];
  /** `type`: "Column", "Index", "Primary Key", "Foreign Key", "Trigger", … */
  tableObjects(schema: string, table: string, type: string): string[];
  /** For a column at least the fields of `ColumnRecord`. */
  tableObject(schema: string, table: string, type: string, name: string): { name: string };
  columns(names: ColumnName[]): ColumnRecord[];
  routines(schema: string): { name: string; type: "PROCEDURE" | "FUNCTION"; language: string }[];
  libraries(schema: string): { name: string; language: string }[];
  /** A table's columns, and the tables that foreign keys link to it. */
  dualityColumns(schema: string, table: string): object[];
  dualityView(schema: string, name: string): DualityViewRecord;
}

/** A JSON duality view with all it shows of its tables. Keys as on the wire. */
export interface DualityViewRecord {
  id: string;
  name: string;
  schema: string;
  root_table_name: string;
  root_table_schema: string;
  objects: { id: string; is_root: boolean; stored_fields: object[]; [field: string]: unknown }[];
}

type WireRecord = Record<string, unknown>;

/** Accounts and what they may do, for the page that manages them. The records have keys as on the wire. */
export interface EngineAccounts {
  users(): WireRecord[];
  user(user: string, host: string): WireRecord;
  /** Null in the options leaves a value as it is. The answer holds a password chosen by the server. */
  create(options: WireRecord): WireRecord;
  update(options: WireRecord): WireRecord;
  remove(user: string, host: string): void;
  /** Roles are written as "user@host". Lists are complete: what is missing from them is revoked. */
  setRoles(user: string, host: string, roles: string[], defaultRoles: string[]): void;
  setGlobalPrivileges(user: string, host: string, privileges: string[]): void;
  /** The list for a schema is what shall hold there, global privileges included. */
  setObjectPrivileges(user: string, host: string, target: WireRecord, privileges: string[]): void;
  globalCatalog(): object[];
  objectCatalog(): object[];
  schemaObjects(schema: string): WireRecord[];
  authenticationPlugins(): string[];
  defaults(): WireRecord;
}

export interface ColumnName {
  schema: string;
  table: string;
  column: string;
}

/** Keys as on the wire. */
export interface ColumnRecord {
  name: string;
  /** The type as declared, "varchar(45)". */
  type: string;
  not_null: 0 | 1;
  is_pk: 0 | 1;
  auto_increment: 0 | 1;
  default: unknown;
  /** Only there when the column cannot be written. */
  is_generated?: number;
}

/** An error with the number that the page tells cases apart by. */
export class EngineError extends Error {
  /** Whether a routine or trigger says it, in words of its own. */
  isOwnText?: boolean;

  constructor(
    message: string,
    readonly code: number,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

export interface ToldError {
  message: string;
  code?: number;
  isOwnText?: boolean;
}

/** An error of another process, as that has told it. */
export function errorFrom({ message, code, isOwnText }: ToldError): Error {
  if (code === undefined) return new Error(message);
  return Object.assign(new EngineError(message, code), { isOwnText });
}

/** The error of a statement that was stopped, with what else the user has to know. */
export function interruption(consequence = ""): EngineError {
  return new EngineError(
    `Query execution was interrupted${consequence}`,
    errorCode.statementKilled,
  );
}

export const lostError = () =>
  new EngineError("Lost connection to the database session", errorCode.sessionLost);

/** Errors that the backend itself acts on; an engine throws them with these codes. */
export const errorCode = {
  /** User or password refused: the backend asks the user for the password and tries again. */
  accessDenied: 1045,
  /** The password was right and holds no longer: the backend asks for a new one. */
  passwordExpired: 1862,
  /** The open transaction was rolled back, as after a deadlock. */
  rolledBack: 1213,
  /** Another session held what the statement needs for too long. */
  lockWaitTimeout: 1205,
  /** Stopped by the user or by another session. */
  statementKilled: 1201,
  /** No server answers at the given place. */
  cannotConnect: 2003,
  /** The session is gone; a new one has to be opened. */
  sessionLost: 2013,
} as const;
