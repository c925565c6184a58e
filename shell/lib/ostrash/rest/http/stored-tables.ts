import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { type QueriedRow, queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { keyText } from "./document-fields";
import { holdsNumbers, withoutZeros } from "./json-text";
import { keyColumns, type MappedReference, type MappedTable } from "./mapping";

/** A mapped table with what only the server knows of it, and what writing its rows depends on. */
export interface StoredTable extends MappedTable {
  references: StoredReference[];
  /** The columns that tell its rows from each other, whatever of them fields show. */
  primaryKey: string[];
  stored: StoredColumn[];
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
  /** The server alone gives its values. */
  isComputed: boolean;
  /** By itself, besides the primary key. */
  isUnique: boolean;
  /** What it holds where nothing is given, as SQL or as it is. */
  usual?: { value: string; isCode: boolean };
}

/** Asks the server for the tables of a mapping. */
export async function storedTable(
  session: WorkingSession,
  mapping: MappedTable,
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
  const read = async (table: MappedTable, named: string[]): Promise<StoredTable> => {
    const columns = await ask(
      `SELECT COLUMN_NAME AS name, COLUMN_DEFAULT AS value, EXTRA AS extra, COLUMN_KEY AS role, COLUMN_TYPE AS type
       FROM information_schema.COLUMNS WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?`,
      [table.schema, table.table],
    );
    const references: StoredReference[] = [];
    for (const reference of table.references) {
      const { isList, isUnique, keys } = reference;
      const isBelow = isList || (isUnique && (await isNamedBy(table, reference)));
      const other = await read(reference.table, isList ? [] : keys.map(({ to }) => to));
      const shared = isBelow ? [] : await sharedColumns(table, reference);
      references.push({ ...reference, isBelow, shared, table: other });
    }
    const primary = columns.filter(({ role }) => role === "PRI").map(({ name }) => String(name));
    // A view has none but what its mapping says, or what its rows are named by.
    const mapped = keyColumns(table).map(({ column }) => column);
    const primaryKey = [primary, mapped, named].find((names) => names.length > 0) ?? [];
    const hidden = [...primaryKey, ...named];
    return { ...table, references, hidden, primaryKey, stored: columns.map(storedColumn) };
  };
  return read(mapping, []);
}

function storedColumn({ extra, name, role, type, value }: QueriedRow): StoredColumn {
  const isCode = /default_generated/i.test(String(extra));
  return {
    name: String(name),
    datatype: String(type).toLowerCase(),
    isComputed: / generated/i.test(String(extra)),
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
