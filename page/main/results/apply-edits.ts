import { defaultText } from "../../../protocol/sqlite-defaults";
import { Settings } from "../../app";
import {
  DBType,
  defaultCellValue,
  errorText,
  isDefaultCellValue,
  pluralize,
  quoteIdentifier,
  sqliteTextLiteral,
  textLiteral,
} from "../../base";
import { type ColumnInfo, convertRowsToObjects, type RowRecord } from "../../controls";
import { kindOf } from "../../controls/column-kinds";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { type EditedSet, type EditStatement, editStatements, placeAfter } from "./edit-statements";
import { noEdits, type Refusal, type RowChange } from "./editing-info";
import { copiedText } from "./grid/cell-texts";
import { areEqualValues } from "./grid/typed-values";
import type { RowId } from "./row-id";
import { type Dialect, whereClause } from "./statements";
import { tableNameParts } from "./table-name";

export interface CommitResult {
  affectedRows: number;
  /** A row to delete was not there: it is gone already, or has another key. */
  isRowMissing?: true;
  /**
   * What the table has made of changed rows, by the titles of their columns: numbers, defaults, 5.00 of 5. Those are
   * missing that nobody could tell from others.
   */
  taken?: ReadonlyMap<RowId, RowRecord>;
  /** Nothing was changed. */
  refusal?: Refusal;
  /** The connection was lost before the answer to the commit came. */
  isUnknown?: boolean;
  /** Nothing was changed, since other rows have the keys by now, or others have changed them. */
  otherRows?: string;
}

type Connection = Pick<ConnectionEntryImpl, "backend" | "details">;

/**
 * Writes the changes of a result set into its table: all of them, or none. To be called in a turn of
 * the session, since that is where the statements go. Inside the user's own transaction they become
 * part of it, and it is committed with them.
 */
export async function applyEdits(connection: Connection, set: EditedSet): Promise<CommitResult> {
  const { backend, details } = connection;
  const isInTransaction = backend.session.inTransaction;
  if (details.dbType === DBType.Ostra || isInTransaction) {
    return applyAll(connection, set, isInTransaction);
  }
  // SQLite looks after foreign keys only when asked to, and cannot begin with it in a transaction.
  const [[isOn] = [1]] = await readRows<[number]>(backend, "PRAGMA foreign_keys");
  if (isOn) return applyAll(connection, set, false);
  await backend.execute("PRAGMA foreign_keys = ON");
  try {
    const result = await applyAll(connection, set, false);
    if (!leadsNowhere.test(result.refusal?.reason ?? "")) return result;
  } finally {
    // A session that was lost has them off again.
    await backend.execute("PRAGMA foreign_keys = OFF").catch(() => {});
  }
  return applyAll(connection, set, false);
}

/** Files can have foreign keys that refuse every change, since no table fits them. */
const leadsNowhere = /foreign key mismatch|no such table/;

async function applyAll(
  connection: Connection,
  edited: EditedSet,
  isInTransaction: boolean,
): Promise<CommitResult> {
  const { backend, details } = connection;
  const dialect = await readDialect(connection, edited);
  const set = await withKeys(backend, edited, dialect);
  const statements = editStatements(set, dialect);
  if (isInTransaction) await backend.execute("SAVEPOINT applied_edits");
  else if (details.dbType === DBType.Ostra) await backend.startTransaction();
  // Nobody else writes from here on. Who has read already would not wait for others.
  else await backend.execute("BEGIN IMMEDIATE");
  let affectedRows = 0;
  let running = 0;
  try {
    const { isRowMissing, others } = set.isAgreed
      ? { others: [] }
      : await findOthers(backend, set, statements, dialect);
    if (others.length > 0) {
      await undo(backend, isInTransaction, undefined);
      return { affectedRows: 0, otherRows: describe(others) };
    }
    const places = await placesByNumber(backend, set, statements, dialect);
    const moved = await findMoved(backend, set, statements, dialect);
    for (; running < statements.length; running++) {
      const { id } = statements[running];
      const change = set.editing!.rowChanges.get(id)!;
      affectedRows += await changeRow(backend, statements[running], change, dialect);
      if (change.added) places.set(id, await placeOfLast(backend, set, change, dialect));
    }
    const known = statements.filter(({ id }) => !moved.has(id));
    const taken = await readTaken(backend, set, known, places, dialect);
    await backend.commitTransaction();
    return { affectedRows, isRowMissing, taken };
  } catch (error) {
    const isCommit = running === statements.length;
    const isLost = !backend.hasSession || !backend.session.isOpen;
    if (isCommit && isLost) return { affectedRows: 0, isUnknown: true };
    // With the session went all that it had changed.
    if (!isLost) await undo(backend, isInTransaction, error);
    // There is no statement that the failure of the commit itself could stand under.
    if (isCommit) throw error;
    return { affectedRows: 0, refusal: { id: statements[running].id, reason: errorText(error) } };
  }
}

/**
 * What stands by now in changed rows that others have written to, and whether one to delete is gone. Others also
 * replace SQLite files, and give the keys of rows that are gone to their own: all that the user saw counts there. On
 * servers several people write to one row: only what would be lost counts, which is all of a row that is deleted.
 */
async function findOthers(
  backend: ShellInterfaceSqlEditor,
  { columns, editing, readOnlyTitles }: EditedSet,
  statements: readonly EditStatement[],
  dialect: Dialect,
): Promise<{ isRowMissing?: true; others: OtherRow[] }> {
  const isServer = dialect.dbType === DBType.Ostra;
  let isRowMissing: true | undefined;
  const found = statements.map(async ({ id, place }) => {
    if (!place) return [];
    const change = editing!.rowChanges.get(id)!;
    const { changes, deleted, row } = change;
    const isLost = (title: string) => deleted || changes.has(title);
    const seen = columns
      .filter(({ inPK, title }) => !inPK && !readOnlyTitles.includes(title))
      .filter(({ title }) => isLegible(row[title]) && (!isServer || isLost(title)));
    // Where all columns are the key, a row that is found is as it was.
    if (seen.length === 0 && !deleted) return [];
    // Accounts may have no right to read more than they have seen.
    const read = columns.filter((column) => column.inPK || seen.includes(column));
    const names = read.map(({ title }) => quoteIdentifier(title));
    // Without a lock, a transaction goes on reading what was there when it began.
    const sql = `SELECT ${names} ${place}${isServer ? " FOR SHARE" : ""}`;
    const latest = await readRows<unknown[]>(backend, sql);
    const [record] = convertRowsToObjects(read, latest);
    if (!record && deleted) isRowMissing = true;
    const isOther = (column: ColumnInfo) =>
      !areEqualValues(record[column.field], row[column.title], column);
    const others = record ? seen.filter(isOther) : [];
    if (others.length === 0) return [];
    // A price that was typed as 5.999 is 6.00 there, which is not shown before it is read again.
    const compared = others.map((column) => ({ ...column, inPK: true }));
    const values = others.map(({ title }) => row[title]);
    const asSeen = `FROM (${sql}) AS latest ${whereClause(compared, values, dialect)}`;
    const isText = others.some((column) => kindOf(column) === "text");
    if (!isText && (await readRows(backend, `SELECT 1 ${asSeen}`)).length > 0) return [];
    // What is not shown tells whose row it is.
    const whole = isServer ? latest : await readRows<unknown[]>(backend, `SELECT * ${place}`);
    return whole.map((values) => ({ change, values }));
  });
  // All at once: one after the other, a thousand rows would take twice as long to apply.
  const others = (await Promise.all(found)).flat();
  return { isRowMissing, others };
}

/** By now, and what the user has made of it. */
interface OtherRow {
  values: unknown[];
  change: RowChange;
}

function describe([{ change, values }, ...others]: readonly OtherRow[]): string {
  const quote = (texts: unknown[]) => `"${texts.join(", ").slice(0, 200)}"`;
  const typed = [...change.changes.values()].filter(isLegible);
  const yours = quote(typed.map((value) => copiedText(value, "text", false)));
  const more = others.length > 0 ? ` (and ${pluralize("more row", others.length)})` : "";
  const latest = quote(values.filter((value) => typeof value !== "object"));
  return `${latest}${more}. Yours: ${change.deleted ? "deleted" : yours}`;
}

/** Nobody sees bytes, and letters that could not be read cannot be compared. */
const isLegible = (value: unknown) =>
  value !== undefined && !(value instanceof ArrayBuffer) && !String(value).includes("\uFFFD");

/** The statements that `applyEdits` would send now. */
export async function readEditStatements(
  connection: Connection,
  set: EditedSet,
): Promise<EditStatement[]> {
  return editStatements(set, await readDialect(connection, set));
}

/** New rows with the keys that the table would make for them: afterwards, nobody could tell which row is which. */
async function withKeys(
  backend: ShellInterfaceSqlEditor,
  set: EditedSet,
  { dbType, defaults }: Dialect,
): Promise<EditedSet> {
  const none = dbType === DBType.Sqlite ? "NULL" : undefined;
  const all = [...(set.editing?.rowChanges ?? [])].map(async ([id, change]) => {
    const keys = madeKeys(set, change).filter(({ title }) => defaults?.get(title) ?? none);
    if (keys.length === 0) return [id, change] as const;
    const sql = `SELECT ${keys.map(({ title }) => `(${defaults?.get(title) ?? none})`)}`;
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
  const makesKeys = rowChanges.some((change) => madeKeys(set, change).length > 0);
  const [table, inSchema] = tableNameParts(fullTableName).reverse();
  if (dbType === DBType.Ostra) {
    const sql = "SELECT @@sql_mode, DATABASE()";
    const [[sqlMode, currentSchema]] = await readRows<[string, string]>(backend, sql);
    const dialect = { dbType, upperCaseKeywords, sqlMode, currentSchema };
    if (!makesKeys) return dialect;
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
  if (!setsDefault && !makesKeys) return { dbType, upperCaseKeywords };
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

async function changeRow(
  backend: ShellInterfaceSqlEditor,
  { place, sql }: EditStatement,
  { deleted }: RowChange,
  { dbType, sqlMode = "" }: Dialect,
): Promise<number> {
  // SQLite sessions keep letters that they could not read, but one that was opened since has read none.
  if (dbType === DBType.Sqlite && place && sql.includes("\uFFFD")) {
    await backend.execute(`SELECT * ${place}`);
  }
  const { rowsAffected = 0 } = (await backend.execute(sql)) ?? {};
  // Without strict mode, servers cut what is too long and take 0 for what is no number.
  if (dbType === DBType.Ostra && !sqlMode.includes("STRICT_")) {
    type Warning = [level: string, code: number, text: string];
    const warnings = await readRows<Warning>(backend, "SHOW WARNINGS");
    const warning = warnings.find(([level]) => level !== "Note");
    if (warning) throw new Error(warning[2]);
  }
  if (rowsAffected > 1) {
    throw new Error(`This would change ${pluralize("row", rowsAffected)} instead of one.`);
  }
  // A row that is to go can be gone by now, also with another one.
  if (rowsAffected === 1 || deleted) return rowsAffected;
  // Servers don't count rows that had the new values already.
  const [[found]] = place ? await readRows<[number]>(backend, `SELECT COUNT(*) ${place}`) : [[0]];
  if (found === 1) return 0;
  throw new Error("The row was not found. It may have been changed or deleted meanwhile.");
}

/** SQLite has a number for each row, whatever triggers make of its values. */
const placeOfNumber = ({ fullTableName }: EditedSet, number: unknown) =>
  `FROM ${fullTableName} WHERE _rowid_ = ${number}`;

/** Of changed rows that only all their values tell from others. */
async function placesByNumber(
  backend: ShellInterfaceSqlEditor,
  set: EditedSet,
  statements: readonly EditStatement[],
  { dbType }: Dialect,
): Promise<Map<RowId, string | undefined>> {
  const keys = set.columns.filter(({ inPK }) => inPK);
  // A single key can be that number itself, and change.
  if (dbType !== DBType.Sqlite || keys.length < 2) return new Map();
  const read = statements.map(async ({ id, place }) => {
    if (!place || set.editing!.rowChanges.get(id)!.deleted) return [];
    // Tables can be without it.
    const rows = await readRows<[unknown]>(backend, `SELECT _rowid_ ${place}`).catch(() => []);
    return rows.map(([number]) => [id, placeOfNumber(set, number)] as const);
  });
  return new Map((await Promise.all(read)).flat());
}

/** New rows whose key another one has: a server lets them in only when a trigger gives them their own. */
async function findMoved(
  backend: ShellInterfaceSqlEditor,
  set: EditedSet,
  statements: readonly EditStatement[],
  dialect: Dialect,
): Promise<ReadonlySet<RowId>> {
  const typed = statements.flatMap(({ id }) => {
    const change = set.editing!.rowChanges.get(id)!;
    const place = change.added && placeAfter(set, change, dialect);
    return place ? [{ id, place }] : [];
  });
  if (dialect.dbType !== DBType.Ostra || typed.length === 0) return new Set();
  const [table, inSchema] = tableNameParts(set.fullTableName).reverse();
  const schema = inSchema ?? (set.origin.schema || dialect.currentSchema);
  const triggers = await readRows(backend, triggersBeforeInsert, [schema, table]);
  if (triggers.length === 0) return new Set();
  const found = typed.map(async ({ id, place }) => {
    // What is no key is told by the statement itself.
    const rows = await readRows(backend, `SELECT 1 ${place}`).catch(() => []);
    return rows.map(() => id);
  });
  return new Set((await Promise.all(found)).flat());
}

const triggersBeforeInsert =
  "SELECT 1 FROM information_schema.TRIGGERS WHERE EVENT_OBJECT_SCHEMA = ? AND EVENT_OBJECT_TABLE = ? " +
  "AND ACTION_TIMING = 'BEFORE' AND EVENT_MANIPULATION = 'INSERT'";

/** Of the new row, if the database has given it a number. */
async function placeOfLast(
  backend: ShellInterfaceSqlEditor,
  set: EditedSet,
  { changes, row }: RowChange,
  dialect: Dialect,
): Promise<string | undefined> {
  if (dialect.dbType === DBType.Sqlite) {
    const [[number]] = await readRows<[unknown]>(backend, "SELECT last_insert_rowid()");
    return placeOfNumber(set, number);
  }
  const title = set.columns.find(({ autoIncrement }) => autoIncrement)?.title ?? "";
  if (!isDefaultCellValue(changes.get(title))) return undefined;
  const [[number]] = await readRows<[unknown]>(backend, "SELECT LAST_INSERT_ID()");
  return placeAfter(set, { row, changes: new Map(changes).set(title, number) }, dialect);
}

/**
 * The changed rows as they are stored, with what triggers made of them: else that would count as changed by others.
 */
async function readTaken(
  backend: ShellInterfaceSqlEditor,
  set: EditedSet,
  statements: readonly EditStatement[],
  places: ReadonlyMap<RowId, string | undefined>,
  dialect: Dialect,
): Promise<Map<RowId, RowRecord>> {
  const changed = statements.filter(({ id }) => !set.editing!.rowChanges.get(id)!.deleted);
  const read = changed.map(async ({ id }) => {
    const change = set.editing!.rowChanges.get(id)!;
    const columns = set.columns.filter(
      ({ inPK, title }) => inPK || !set.readOnlyTitles.includes(title),
    );
    const names = columns.map(({ title }) => quoteIdentifier(title));
    // A trigger can have moved it on.
    for (const place of [places.get(id), placeAfter(set, change, dialect)]) {
      const sql = `SELECT ${names} ${place} LIMIT 2`;
      const rows = place ? await readRows<unknown[]>(backend, sql).catch(() => []) : [];
      if (rows.length !== 1) continue;
      const [record] = convertRowsToObjects(columns, rows);
      const values = columns.map(({ field, title }) => [title, record[field]]);
      return [[id, Object.fromEntries(values)] as const];
    }
    return [];
  });
  return new Map((await Promise.all(read)).flat());
}

async function undo(
  backend: ShellInterfaceSqlEditor,
  isInTransaction: boolean,
  cause: unknown,
): Promise<void> {
  try {
    if (isInTransaction) await backend.execute("ROLLBACK TO SAVEPOINT applied_edits");
    else await backend.rollbackTransaction();
  } catch (error) {
    throw new Error(`The changes could not be taken back: ${errorText(error)}`, { cause });
  }
}

async function readRows<Row>(
  backend: ShellInterfaceSqlEditor,
  sql: string,
  params?: unknown[],
): Promise<Row[]> {
  return ((await backend.execute(sql, params))?.rows ?? []) as Row[];
}

/** A text as default may be written as a name, which in a statement would be a column. */
function asExpression(text: string | null): string | null {
  const value = text === null ? undefined : defaultText(text);
  return value === undefined ? text : sqliteTextLiteral(value);
}
