import { defaultText } from "../../../protocol/sqlite-defaults";
import { Settings } from "../../app";
import {
  DBType,
  defaultCellValue,
  isDefaultCellValue,
  sqliteTextLiteral,
  textLiteral,
} from "../../base";
import { convertRowsToObjects } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { type EditedSet, editStatements, type RowStatement } from "./edit-statements";
import { noEdits, type RowChange } from "./editing-info";
import type { Dialect } from "./statements";
import { tableNameParts } from "./table-name";

export type Connection = Pick<ConnectionEntryImpl, "backend" | "details">;

/** The changes of a result set as they are about to be written. */
export interface Edits {
  backend: ShellInterfaceSqlEditor;
  set: EditedSet;
  dialect: Dialect;
  statements: readonly RowStatement[];
}

/** With the keys that the table would make for new rows: afterwards, nobody could tell which row is which. */
export async function readEdits(connection: Connection, edited: EditedSet): Promise<Edits> {
  const { backend } = connection;
  const dialect = await readDialect(connection, edited);
  const set = await withKeys(backend, edited, dialect);
  return { backend, set, dialect, statements: editStatements(set, dialect) };
}

/** The statements that would be sent now. */
export async function readEditStatements(
  connection: Connection,
  set: EditedSet,
): Promise<RowStatement[]> {
  return editStatements(set, await readDialect(connection, set));
}

export async function readRows<Row>(
  backend: ShellInterfaceSqlEditor,
  sql: string,
  params?: unknown[],
): Promise<Row[]> {
  return ((await backend.execute(sql, params))?.rows ?? []) as Row[];
}

/** Files have a number for each row, which tells it. */
async function withKeys(
  backend: ShellInterfaceSqlEditor,
  set: EditedSet,
  { defaults }: Dialect,
): Promise<EditedSet> {
  const all = [...(set.editing?.rowChanges ?? [])].map(async ([id, change]) => {
    const keys = madeKeys(set, change).filter(({ title }) => defaults?.get(title));
    if (keys.length === 0) return [id, change] as const;
    const sql = `SELECT ${keys.map(({ title }) => `(${defaults!.get(title)})`)}`;
    // What names other columns is left to the table.
    const rows = await readRows<unknown[]>(backend, sql).catch(() => []);
    const made = convertRowsToObjects(keys, rows).flatMap((record) =>
      keys.map(({ field, title }) => [title, record[field]] as const),
    );
    return [id, { ...change, changes: new Map([...change.changes, ...made]) }] as const;
  });
  return {
    ...set,
    editing: { ...noEdits, ...set.editing, rowChanges: new Map(await Promise.all(all)) },
  };
}

/** Numbers are told when the row is there. */
const madeKeys = ({ columns }: EditedSet, { added, changes }: RowChange) =>
  columns.filter(
    ({ autoIncrement, inPK, title }) =>
      added && inPK && !autoIncrement && isDefaultCellValue(changes.get(title)),
  );

async function readDialect(
  { backend, details: { dbType } }: Connection,
  set: EditedSet,
): Promise<Dialect> {
  const { editing, fullTableName, origin } = set;
  // Statements without a session come to nothing silently.
  if (!backend.hasSession) throw new Error("The connection is closed.");
  const upperCaseKeywords = Settings.get("dbEditor.upperCaseKeywords", true);
  const rowChanges = [...(editing?.rowChanges.values() ?? [])];
  const [table, inSchema] = tableNameParts(fullTableName).reverse();
  if (dbType === DBType.Ostra) {
    const sql = "SELECT @@sql_mode, DATABASE()";
    const [[sqlMode, currentSchema]] = await readRows<[string, string]>(backend, sql);
    const dialect = { dbType, upperCaseKeywords, sqlMode, currentSchema };
    if (!rowChanges.some((change) => madeKeys(set, change).length > 0)) return dialect;
    const schema = inSchema ?? origin.schema ?? currentSchema;
    type Default = [name: string, text: string, isExpression: number, isBytes: number];
    const rows = await readRows<Default>(backend, defaultsOfServer, [schema, table]);
    const defaults = rows.map(([name, text, isExpression, isBytes]) => {
      // Bytes come as letters that stand for them, and a text would be taken for such.
      if (isBytes) return [name, `CAST(${text} AS BINARY)`] as const;
      return [name, isExpression ? text : textLiteral(text, sqlMode)] as const;
    });
    return { ...dialect, defaults: new Map(defaults) };
  }
  const setsDefault = rowChanges.some(
    ({ added, changes }) => !added && [...changes.values()].includes(defaultCellValue),
  );
  if (!setsDefault) return { dbType, upperCaseKeywords };
  // The catalogue lists defaults as values; a statement needs the expressions.
  const sql = "SELECT name, dflt_value FROM pragma_table_xinfo(?, ?)";
  const rows = await readRows<[string, string]>(backend, sql, [table, inSchema ?? null]);
  const defaults = new Map(
    rows.map(([name, text]) => [name, asExpression(text)] as [string, string]),
  );
  return { dbType, upperCaseKeywords, defaults };
}

/** Without constant bits and bytes, of which the catalogue does not tell the value. */
const defaultsOfServer =
  "SELECT COLUMN_NAME, COLUMN_DEFAULT, EXTRA LIKE '%DEFAULT_GENERATED%', DATA_TYPE LIKE '%binary' " +
  "FROM information_schema.COLUMNS " +
  "WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND COLUMN_DEFAULT IS NOT NULL " +
  "AND (EXTRA LIKE '%DEFAULT_GENERATED%' OR DATA_TYPE NOT IN ('bit', 'binary', 'varbinary'))";

/** A text as default may be written as a name, which in a statement would be a column. */
function asExpression(text: string | null): string | null {
  const value = text === null ? undefined : defaultText(text);
  return value === undefined ? text : sqliteTextLiteral(value);
}
