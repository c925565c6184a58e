import { EngineError } from "../../engine";
import { serverError } from "../errors";
import { counterEnd } from "../storage/table-text";
import type { TranslatedChange } from "../translating/changes";
import type { TableDefinition } from "../types/definitions";
import { sameName } from "../types/names";
import { largestStored } from "../types/store";

interface SqliteFailure extends Error {
  code: string;
}

/** Not the row was refused that a statement changes, but another that follows it by a foreign key. */
export class FollowingFailure extends EngineError {}

/** What is found out about a change that SQLite has refused. */
export interface Refusal {
  /** The table that did not take a row. */
  table: TableDefinition;
  /** The values that a unique key has already. One over expressions has a name instead of columns. */
  entry(columns: string[], index?: string): string;
}

/** The foreign key that has refused a change: one of its own table's, or another's that refers to it. */
export interface BrokenKey {
  isOwn: boolean;
  /** Its name and place behind a space; empty for those who know nothing of the other table. */
  text: string;
}

/** Who finds out more about a change that SQLite has refused. */
interface Finder {
  refusal(message: string): Refusal;
  brokenKey(): BrokenKey | undefined;
}

export function isSqliteFailure(error: unknown): error is SqliteFailure {
  return error instanceof Error && error.name === "SqliteError";
}

/** A file is missing or damaged, or SQLite has another reason not to read it. */
export function isFileFailure(error: unknown): error is Error {
  const codes = [serverError("fileMissing", "", ""), serverError("fileDamaged", "")];
  return (
    isSqliteFailure(error) || codes.some(({ code }) => code === (error as { code?: unknown }).code)
  );
}

/** Somebody else holds the file; waiting helps. */
export function isBusy(error: unknown): boolean {
  return isSqliteFailure(error) && error.code.startsWith("SQLITE_BUSY");
}

/** Others have changed the file since this transaction first read it; waiting does not help. */
export function isStale(error: unknown): boolean {
  return isSqliteFailure(error) && error.code === "SQLITE_BUSY_SNAPSHOT";
}

const byCode: Record<string, (error: SqliteFailure, change?: TranslatedChange) => EngineError> = {
  SQLITE_CONSTRAINT_NOTNULL: (error) => serverError("columnNotNull", afterDot(error.message)),
  SQLITE_CONSTRAINT_CHECK: (error, change) => {
    const name = error.message.replace(/^.*failed: /, "");
    // A counter that has come to its end gives out its last number again.
    return name.startsWith(counterEnd)
      ? duplicateEntry(name.slice(counterEnd.length), change?.table.definition, "PRIMARY")
      : serverError("checkViolated", name);
  },
  // Where its key is not found, rows were refused that follow those of the change.
  SQLITE_CONSTRAINT_FOREIGNKEY: () => serverError("hasReferences"),
  // So SQLite calls what ON DELETE RESTRICT refuses.
  SQLITE_CONSTRAINT_TRIGGER: () => serverError("hasReferences"),
  // The key that numbers SQLite's rows holds 63 bits.
  SQLITE_MISMATCH: (_, change) => serverError("outOfRange", primaryColumn(change), "1"),
  SQLITE_FULL: () => serverError("diskFull", "schema file"),
  // So SQLite says that there is no room for its files beside the schema's.
  SQLITE_IOERR_SHMSIZE: () => serverError("diskFull", "schema file"),
  SQLITE_READONLY: () => serverError("readOnly", "--read-only"),
  SQLITE_CORRUPT: (error) => serverError("fileDamaged", error.message),
  SQLITE_NOTADB: (error) => serverError("fileDamaged", error.message),
  SQLITE_CANTOPEN: (error) =>
    serverError("unknownFailure", `The embedded server cannot open its files: ${error.message}`),
  SQLITE_BUSY_SNAPSHOT: () => serverError("deadlock"),
  SQLITE_BUSY: () => serverError("lockWaitTimeout"),
};

const byMessage: [RegExp, (part: string, change?: TranslatedChange) => EngineError][] = [
  [/^no such column: (.*)$/, (column) => serverError("unknownColumn", column, "field list")],
  [
    /^no such table: (.*)$/,
    (name, change) => {
      const [table, schema = ""] = name.split(".").reverse();
      // Without checks, a table can go while others still refer to it.
      const isParent = change?.table.definition.foreignKeys.some((key) =>
        sameName(key.table.name, table),
      );
      return isParent
        ? serverError("missingParent")
        : serverError("unknownTableName", schema, table);
    },
  ],
  [/^no such window: (.*)$/, (window) => serverError("unknownWindow", window)],
  [/^integer overflow$/, () => serverError("outOfRangeResult", "BIGINT", "abs")],
  [/misuse of (?:aggregate|window)/, () => serverError("invalidGroupFunction")],
  [/^row value misused$/, () => serverError("operandColumns", 1)],
  [/^(Recursion limit|parser stack overflow|Expression tree is too large)/, tooDeep],
];

const primaryColumn = (change?: TranslatedChange) =>
  change?.table.definition.keys.find(({ name }) => name === "PRIMARY")?.parts[0].column ?? "";

const afterDot = (text: string) => text.slice(text.lastIndexOf(".") + 1);

function tooDeep(): EngineError {
  return serverError("notSupported", "expressions of so many parts, one within the other");
}

/** Turns a failure of SQLite into the server's error; other errors pass as they are. */
export function serverFailure(error: unknown, change?: TranslatedChange, finder?: Finder): unknown {
  if ((error as { code?: unknown }).code === "ENOSPC")
    return serverError("diskFull", "schema file");
  if (error instanceof RangeError && error.message.includes("call stack")) return tooDeep();
  if (!isSqliteFailure(error)) return error;
  const isOfRow = /^(UNIQUE|NOT NULL|CHECK) constraint failed/.test(error.message);
  const found = isOfRow ? finder?.refusal(error.message) : undefined;
  const key = error.message.startsWith("FOREIGN KEY") ? finder?.brokenKey() : undefined;
  if (key) return serverError(key.isOwn ? "missingParent" : "hasReferences", key.text);
  const failure = knownFailure(error, change, found);
  return found && found.table !== change?.table.definition
    ? new FollowingFailure(failure.message, failure.code)
    : failure;
}

function knownFailure(
  error: SqliteFailure,
  change?: TranslatedChange,
  refusal?: Refusal,
): EngineError {
  const unique = /^UNIQUE constraint failed: (.*)$/.exec(error.message);
  if (unique) {
    return refusal ? duplicate(unique[1], refusal) : serverError("duplicateEntry", "", unique[1]);
  }
  const known = byCode[error.code] ?? byCode[error.code.split("_").slice(0, 2).join("_")];
  if (known) return known(error, change);
  for (const [message, answer] of byMessage) {
    const match = message.exec(error.message);
    if (match) return answer(match[1], change);
  }
  return serverError(
    "unknownFailure",
    `The embedded server cannot run this statement: ${error.message}`,
  );
}

function duplicate(description: string, { table, entry }: Refusal): EngineError {
  const index = /^index '(.*)'$/.exec(description)?.[1];
  const columns = description.split(", ").map(afterDot);
  const key = table.keys.find((one) =>
    index
      ? index.endsWith(`.${one.name}`)
      : one.unique &&
        one.parts.length === columns.length &&
        one.parts.every((part, place) => sameName(part.column ?? "", columns[place])),
  );
  return duplicateEntry(entry(columns, index), table, key?.name ?? "PRIMARY");
}

/** A counter that has come to its end gives out its last number again. */
export const usedUp = (table: TableDefinition) =>
  duplicateEntry(String(largestStored), table, "PRIMARY");

const duplicateEntry = (value: string, table: TableDefinition | undefined, key: string) =>
  serverError("duplicateEntry", value, `${table?.name ?? ""}.${key}`);
