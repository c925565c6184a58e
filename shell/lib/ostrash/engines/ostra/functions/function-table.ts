import type { Piece, Translation } from "../pieces/translation";
import type { ColumnType, Value } from "../types/column-type";
import type { Kind } from "./arguments";

/** What a function may ask of the session that calls it. */
export interface FunctionContext {
  sessionId: number;
  /** Fails when the statement is to stop. */
  checkStopped(): void;
  sleep(milliseconds: number): void;
  variable(name: string): Value;
  setVariable(name: string, value: Value, type?: ColumnType): void;
  warn(message: string, code: number): void;
  /** Locks by name, shared by all sessions. */
  namedLock(action: "get" | "release" | "holder", name: string, seconds?: number): Value;
  /** Runs a stored function with somebody's rights. */
  runStored(schema: string, name: string, user: string, args: Value[]): Value;
  /** An INSERT has found a row, by its number, instead of adding its own, which was given another. It can get a new one. */
  noteFound(number: Value, isChanged: boolean, given: Value, next: Value): void;
  /** An INSERT has found a row, by its number, and leaves it to the triggers. */
  noteMet(row: Value): void;
  nextAutoValue(value: Value): Value;
  now(utc: boolean): string;
  /** The zone of the session's clock. */
  zone(): string;
  /** The zone by whose clock the files keep TIMESTAMPs. */
  home(): string;
}

/** One of the server's own functions, as SQLite's SQL or as code that SQLite calls. */
export interface ServerFunction {
  /** The fewest and the most arguments; one number when there is no choice. */
  count?: [number, number?];
  type?: ColumnType | ((pieces: Piece[], t: Translation) => ColumnType | undefined);
  /** What the arguments are turned into; the last kind holds for all further ones. */
  takes?: Kind | Kind[];
  sql?(args: string[], t: Translation, pieces: Piece[]): string;
  // biome-ignore lint/suspicious/noExplicitAny: they are of the kinds that `takes` names
  run?(args: any[], context: FunctionContext): Value | boolean | undefined;
  /** Calls `run` although an argument is NULL. */
  nulls?: boolean;
  /** Answers differently for the same arguments. */
  varies?: boolean;
}

export type FunctionTable = Record<string, ServerFunction>;
