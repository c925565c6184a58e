import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { findNamed, tableKey } from "../../engines/ostra/types/names";
import { type QueriedRow, queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { keyText } from "./document-fields";
import type { Bytes } from "./exact-values";
import { holdsNumbers, withoutZeros } from "./json-text";
import {
  keyColumns,
  type MappedColumn,
  type MappedReference,
  type MappedTable,
  ownerId,
} from "./mapping";
import { somethingGone } from "./refusal";

/** A mapped table with its columns as they are now: since it was published, they can have got other types. */
export interface CurrentTable extends MappedTable {
  references: Array<MappedReference & { table: CurrentTable }>;
  stored: StoredColumn[];
  /** The columns that tell its rows from each other, whatever of them fields show. */
  primaryKey: string[];
}

/** The same as one user may see it. */
export interface UserTable extends CurrentTable {
  references: Array<MappedReference & { table: UserTable }>;
  owner?: MappedColumn & { userId: Bytes };
}

/** The same with what writing its rows depends on. */
export interface StoredTable extends UserTable {
  references: StoredReference[];
}

export interface StoredReference extends MappedReference {
  table: StoredTable;
  /** Whether the other table's rows name this one's. Otherwise, this one's name them. */
  isBelow: boolean;
  /** Columns that stay whichever row is named: others are named by them, too, or the row itself is. */
  shared: string[];
}

export interface StoredColumn {
  name: string;
  datatype: string;
  isRequired: boolean;
  /** The server alone gives its values. */
  isComputed: boolean;
  isPrimary: boolean;
  /** By itself, besides the primary key. */
  isUnique: boolean;
  /** What it holds where nothing is given, as SQL or as it is. */
  usual?: { value: string; isCode: boolean };
}

/** Asks the server for all columns of a mapping at once. */
export async function currentTable(
  session: WorkingSession,
  mapping: MappedTable,
): Promise<CurrentTable> {
  const tables = allTables(mapping);
  const rows = await queryRows(
    session,
    `SELECT TABLE_SCHEMA AS place, TABLE_NAME AS owner, COLUMN_NAME AS name, COLUMN_TYPE AS type, IS_NULLABLE AS nullable,
       COLUMN_DEFAULT AS value, EXTRA AS extra, COLUMN_KEY AS role
     FROM information_schema.COLUMNS WHERE ${tables.map(() => "TABLE_NAME = ? AND TABLE_SCHEMA = ?").join(" OR ")}`,
    tables.flatMap(({ schema, table }) => [table, schema]),
  );
  const current = (table: MappedTable): CurrentTable => {
    const key = tableKey(table.schema, table.table);
    const own = rows.filter(({ owner, place }) => tableKey(`${place}`, `${owner}`) === key);
    const stored = own.map(storedColumn);
    const asStored = (column: MappedColumn) => {
      const { datatype, isRequired } = findNamed(stored, column.column) ?? column;
      return { ...column, datatype, isRequired: column.isKey || isRequired };
    };
    const columns = table.columns.map(asStored);
    const owner = table.owner && asStored(table.owner);
    const references = table.references.map((one) => ({ ...one, table: current(one.table) }));
    const primary = stored.filter(({ isPrimary }) => isPrimary).map(({ name }) => name);
    // A view has none but what its mapping says.
    const mapped = keyColumns(table).map(({ column }) => column);
    const primaryKey = primary.length > 0 ? primary : mapped;
    return { ...table, columns, references, stored, primaryKey, owner };
  };
  return current(mapping);
}

/**
 * Where rows belong to users, each sees his own. Without a user or a column that is needed, all is refused: answers
 * must not tell whether there are rows behind those that are shown.
 */
export function forUser(table: CurrentTable, userId?: string, linked: string[] = []): UserTable {
  const { columns, owner, references, stored } = table;
  const links = references.flatMap(({ keys }) => keys.map(({ from }) => from));
  const needed = [...columns, ...(owner ? [owner] : [])].map(({ column }) => column);
  const gone = [...needed, ...links, ...linked].find((name) => !findNamed(stored, name));
  if (gone !== undefined) throw somethingGone(`Unknown column '${table.table}.${gone}'`);
  return {
    ...table,
    owner: owner && { ...owner, userId: ownerId(owner, userId) },
    references: references.map((one) => {
      const keys = one.keys.map(({ to }) => to);
      return { ...one, table: forUser(one.table, userId, keys) };
    }),
  };
}

/** With those of the rows within its documents. */
export const allTables = <Table extends MappedTable>(table: Table): Table[] => [
  table,
  ...table.references.flatMap((one) => allTables(one.table as Table)),
];

/** Asks the server how the rows of these tables name each other. */
export async function storedTable(
  session: WorkingSession,
  current: UserTable,
): Promise<StoredTable> {
  const answers = new Map<string, Promise<QueriedRow[]>>();
  const ask = (sql: string, values: string[]) => {
    const question = writeJson([sql, values]);
    const answer = answers.get(question) ?? queryRows(session, sql, values);
    answers.set(question, answer);
    return answer;
  };
  /** Whether a foreign key of the other table holds its rows to this one's. */
  const isNamedBy = async (table: MappedTable, { keys, table: other }: MappedReference) => {
    const found = await ask(
      `SELECT 1 FROM information_schema.KEY_COLUMN_USAGE
       WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND COLUMN_NAME = ?
         AND REFERENCED_TABLE_SCHEMA = ? AND REFERENCED_TABLE_NAME = ? AND REFERENCED_COLUMN_NAME = ?`,
      [other.schema, other.table, keys[0].to, table.schema, table.table, keys[0].from],
    );
    return found.length > 0;
  };
  /** As one for the tenant, where all keys begin with it. */
  const sharedColumns = async ({ schema, table }: MappedTable, { keys }: MappedReference) => {
    if (keys.length === 1) return [];
    const found = await ask(
      `SELECT COLUMN_NAME AS name FROM information_schema.KEY_COLUMN_USAGE WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?
         AND (REFERENCED_TABLE_NAME IS NOT NULL OR CONSTRAINT_NAME = 'PRIMARY')`,
      [schema, table],
    );
    const names = found.map(({ name }) => name);
    const own = keys.map(({ from }) => from);
    const shared = own.filter((name) => names.indexOf(name) < names.lastIndexOf(name));
    return shared.length < own.length ? shared : [];
  };
  const read = async (table: UserTable, named: string[]): Promise<StoredTable> => {
    const references: StoredReference[] = [];
    for (const reference of table.references) {
      const { isList, isUnique, keys } = reference;
      const isBelow = isList || (isUnique && (await isNamedBy(table, reference)));
      const other = await read(reference.table, isList ? [] : keys.map(({ to }) => to));
      const shared = isBelow ? [] : await sharedColumns(table, reference);
      references.push({ ...reference, isBelow, shared, table: other });
    }
    // Rows of a view can be known by what names them alone.
    const primaryKey = table.primaryKey.length > 0 ? table.primaryKey : named;
    const hidden = [...primaryKey, ...named];
    return { ...table, references, hidden, primaryKey };
  };
  return read(current, []);
}

function storedColumn({ extra, name, nullable, role, type, value }: QueriedRow): StoredColumn {
  const isCode = /default_generated/i.test(String(extra));
  return {
    name: String(name),
    datatype: String(type).toLowerCase(),
    isRequired: nullable === "NO",
    isComputed: / generated/i.test(String(extra)),
    isPrimary: role === "PRI",
    isUnique: role === "UNI",
    ...(typeof value === "string" && { usual: { value, isCode } }),
  };
}

export const quotedName = ({ schema, table }: MappedTable): string => quoted(schema, table);

/** The columns that name rows of other tables, and which tables these are. */
export async function foreignKeysOf(
  session: WorkingSession,
  { schema, table }: MappedTable,
): Promise<Array<{ column: string; to: string }>> {
  const found = await queryRows(
    session,
    `SELECT COLUMN_NAME AS name, REFERENCED_TABLE_SCHEMA AS place, REFERENCED_TABLE_NAME AS other
     FROM information_schema.KEY_COLUMN_USAGE
     WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND REFERENCED_TABLE_NAME IS NOT NULL`,
    [schema, table],
  );
  return found.map(({ name, other, place }) => ({
    column: String(name),
    to: quoted(String(place), String(other)),
  }));
}

/** The same for a value of a column however it is written: as number or text, and with zeros at its end. */
export function textOf({ stored }: StoredTable, column: string, value: unknown): string {
  const { datatype = "" } = stored.find(({ name }) => name === column) ?? {};
  return holdsNumbers(datatype) ? withoutZeros(keyText(value)) : keyText(value);
}
