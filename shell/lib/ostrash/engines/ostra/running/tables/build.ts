import { serverError } from "../../errors";
import { quoteName, type Translation } from "../../pieces/translation";
import type { ServerSession } from "../../session/server-session";
import { keyNames, keyTexts, tableText } from "../../storage/table-text";
import { rowNumberColumn } from "../../translating/changes";
import type { TableDefinition } from "../../types/definitions";
import { sameName } from "../../types/names";

/** Makes the table and its keys in the file. */
export function build(
  session: ServerSession,
  t: Translation,
  schema: string,
  definition: TableDefinition,
  name = definition.name,
): void {
  const alias = session.connection.schemas.attach(schema);
  const { database } = session.connection;
  database.exec(tableText(t, definition, `${alias}.${quoteName(name)}`));
  if (name === definition.name) {
    buildKeys(session, t, schema, definition);
  }
}

export function buildKeys(
  session: ServerSession,
  t: Translation,
  schema: string,
  definition: TableDefinition,
): void {
  const alias = session.connection.schemas.attach(schema);
  const table = `${alias}.${quoteName(definition.name)}`;
  for (const key of definition.keys) {
    const columns = key.parts.flatMap(({ column }) => column ?? []);
    const list = columns.map(quoteName).join(", ");
    for (const sql of keyTexts(t, { ...definition, keys: [key] }, alias)) {
      // Its rows are there already: two of them can be alike, but none is new.
      const none = `(SELECT * FROM ${table} WHERE false)`;
      const target = { kind: "table" as const, schema, definition, sql: none };
      const candidates = list ? { columns, sql: `SELECT ${list} FROM ${table}` } : undefined;
      session.connection.change({ table: target, event: "UPDATE", sql, candidates }, {});
    }
  }
}

export function dropKeys(session: ServerSession, schema: string, table: TableDefinition): void {
  const alias = session.connection.schemas.attach(schema);
  for (const name of table.keys.flatMap((key) => keyNames(table.name, key.name))) {
    session.connection.database.exec(`DROP INDEX IF EXISTS ${alias}.${quoteName(name)}`);
  }
}

/** SQLite takes names for the same only where letters of ASCII have other capitals. */
const calledIn = ({ columns }: TableDefinition, name: string) =>
  columns.find((one) => sameName(one.name, name))?.name ?? name;

export function checkForeignKeys(
  session: ServerSession,
  schema: string,
  definition: TableDefinition,
): void {
  const { schemas } = session.connection;
  for (const key of definition.foreignKeys) {
    if (key.table.schema && !sameName(key.table.schema, schema)) {
      throw serverError("notSupported", "foreign keys to another schema");
    }
    const target = sameName(key.table.name, definition.name)
      ? definition
      : schemas.file(schema).object("table", key.table.name);
    if (!target) {
      if (session.settings.get("", "foreign_key_checks")) {
        throw serverError("missingReferencedTable", key.table.name);
      }
      continue;
    }
    key.table = { name: target.name };
    key.columns = key.columns.map((name) => calledIn(definition, name));
    key.referencedColumns = key.referencedColumns.map((name) => calledIn(target, name));
    if (!hasUniqueKey(target, key.referencedColumns))
      throw serverError("missingReferencedKey", key.name, target.name);
  }
}

export const hasUniqueKey = ({ keys }: TableDefinition, columns: string[]) =>
  keys.some(
    (key) =>
      key.unique &&
      key.parts.length === columns.length &&
      key.parts.every((part) => columns.some((column) => sameName(column, part.column ?? ""))),
  );

/** SQLite checks references by name, so they survive a table that goes and comes back. */
export function withoutForeignKeys(session: ServerSession, work: () => void): void {
  const { database } = session.connection;
  session.requireChanges();
  session.endTransaction();
  const before = database.pragma("foreign_keys", { simple: true });
  database.exec("PRAGMA foreign_keys = off; PRAGMA legacy_alter_table = on");
  try {
    work();
  } finally {
    database.exec(`PRAGMA foreign_keys = ${before}; PRAGMA legacy_alter_table = off`);
  }
}

/** Whether the file itself remembers the last number. Counters beside the primary key follow the rows. */
export const hasSequence = (definition: TableDefinition) =>
  rowNumberColumn(definition)?.autoIncrement === true;

/** Belongs into the transaction that makes or changes the table. */
export function startNumbersAt(
  session: ServerSession,
  schema: string,
  definition: TableDefinition,
  start?: number,
): void {
  const counter = rowNumberColumn(definition);
  if (start === undefined || !counter?.autoIncrement) return;
  const { connection } = session;
  const alias = connection.schemas.attach(schema);
  const { name } = definition;
  connection.database.prepare(`DELETE FROM ${alias}.sqlite_sequence WHERE name = ?`).run(name);
  // No number comes twice, however low the counter is to begin.
  connection.database
    .prepare(
      `INSERT INTO ${alias}.sqlite_sequence (name, seq) ` +
        `SELECT ?, max(?, coalesce(max(${quoteName(counter.name)}), 0)) FROM ${alias}.${quoteName(name)}`,
    )
    .run(name, BigInt(start - 1));
}
