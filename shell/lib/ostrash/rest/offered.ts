import { isRecord } from "../arguments";
import { type QueriedRow, queryRows } from "../sessions/query-rows";
import type { WorkingSession } from "../sessions/working-session";
import { procedureOf } from "./grants";
import { mappedTable } from "./http/mapping";

export async function checkSchema(session: WorkingSession, name: string): Promise<void> {
  const sql = "SELECT 1 FROM information_schema.SCHEMATA WHERE SCHEMA_NAME = ?";
  const found = await queryRows(session, sql, [name]);
  if (found.length === 0) throw new Error(`There is no schema ${name}.`);
}

export async function checkRoutine(
  session: WorkingSession,
  type: string,
  schema: string,
  name: string,
): Promise<void> {
  // The server knows nothing of scripts.
  if (type === "SCRIPT") return;
  const found = await queryRows(
    session,
    "SELECT 1 FROM information_schema.ROUTINES WHERE ROUTINE_TYPE = ? AND ROUTINE_SCHEMA = ? AND ROUTINE_NAME = ?",
    [type, schema, name],
  );
  if (found.length === 0) throw new Error(`There is no ${type.toLowerCase()} ${schema}.${name}.`);
}

/** What a routine takes and gives by now. */
export interface StoredRoutine {
  /** In their order. */
  parameters: QueriedRow[];
  /** The type of what a function gives back. */
  returns?: string;
}

/** One that is gone has no parameters. */
export async function storedRoutine(
  session: WorkingSession,
  type: string,
  schema: string,
  name: string,
): Promise<StoredRoutine> {
  const rows = await queryRows(
    session,
    `SELECT PARAMETER_NAME AS name, ORDINAL_POSITION AS position, PARAMETER_MODE AS mode,
       DTD_IDENTIFIER AS datatype, CHARACTER_SET_NAME AS charset, COLLATION_NAME AS collation
     FROM information_schema.PARAMETERS
     WHERE SPECIFIC_SCHEMA = ? AND SPECIFIC_NAME = ? AND ROUTINE_TYPE = ?
     ORDER BY ORDINAL_POSITION`,
    [schema, name, type],
  );
  const given = rows.find(({ position }) => Number(position) === 0);
  return {
    parameters: rows.filter((one) => one !== given),
    ...(given && { returns: String(given.datatype) }),
  };
}

export const isRoutine = ({ object_type: type }: Record<string, unknown>): boolean =>
  ["PROCEDURE", "FUNCTION", "SCRIPT"].includes(String(type));

/**
 * Finds what a REST object and its mappings stand for, and the procedure that decides about its requests:
 * without them each request would fail. Answers the object's type.
 */
export async function offeredType(
  session: WorkingSession,
  record: Record<string, unknown>,
  schema: string,
  objects: unknown[],
): Promise<string> {
  const procedure = procedureOf(record, schema);
  if (procedure) await checkRoutine(session, "PROCEDURE", ...procedure);
  const [type, name] = [String(record.object_type), String(record.name)];
  if (isRoutine(record)) {
    await checkRoutine(session, type, schema, name);
    return type;
  }
  const [found] = await queryRows(
    session,
    "SELECT TABLE_TYPE AS type FROM information_schema.TABLES WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?",
    [schema, name],
  );
  if (!found) throw new Error(`There is no table ${schema}.${name}.`);
  const rows = await queryRows(
    session,
    "SELECT COLUMN_NAME AS name FROM information_schema.COLUMNS WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?",
    [schema, name],
  );
  const held = new Set(rows.map((row) => String(row.name).toLowerCase()));
  const missing = objects
    .filter(isRecord)
    .map((object) => mappedTable(object, { schema, table: name }))
    .flatMap(({ columns, references }) => [
      ...columns.map(({ column }) => column),
      ...references.flatMap(({ keys }) => keys.map(({ from }) => from)),
    ])
    .find((column) => !held.has(column.toLowerCase()));
  if (missing !== undefined)
    throw new Error(`The table ${schema}.${name} has no column ${missing}.`);
  return /view/i.test(String(found.type)) ? "VIEW" : "TABLE";
}
