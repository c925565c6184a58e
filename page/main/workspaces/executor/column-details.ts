import { columnNameKey } from "../../../app/scripting/statement-results";
import { DBType } from "../../../base/connection-details";
import {
  type BackendColumn,
  type ColumnInfo,
  getBaseTypeName,
  getDataTypeInfo,
  parseTypeLength,
} from "../../../controls/column-types";
import type { ShellInterfaceSqlEditor } from "../../../messaging";
import { tableNameParts } from "../../results/table-name";

/** What is asked about tables. */
export type Catalogue = Pick<
  ShellInterfaceSqlEditor,
  "getColumnsMetadata" | "getCurrentSchema" | "getSchemaObjectNames" | "getTableObjectNames"
>;

/** The table whose rows a result shows, with the columns that tell them apart. */
export interface EditedTable {
  schema: string;
  name: string;
  keys: readonly string[];
}

/** Finds the table that a statement names. Nothing when its rows cannot be told apart. */
export async function findTable(
  fullTableName: string,
  dbType: DBType,
  catalogue: Catalogue,
): Promise<EditedTable | undefined> {
  const [name, schema] = tableNameParts(fullTableName).reverse();
  if (!name) return undefined;
  for (const each of schema ? [schema] : await assumedSchemas(dbType, catalogue)) {
    try {
      let keys = await catalogue.getTableObjectNames(each, name, "Primary Key");
      if (keys.length === 0 && dbType === DBType.Sqlite) {
        // Many files have tables without a key. All values together tell a row then, unless there are
        // equal ones, of which none is changed.
        const tables = await catalogue.getSchemaObjectNames(each, "Table", undefined, name);
        const isTable = tables.some((table) => table.toLowerCase() === name.toLowerCase());
        if (isTable) keys = await catalogue.getTableObjectNames(each, name, "Column");
      }
      return keys.length > 0 ? { schema: each, name, keys } : undefined;
    } catch {
      // It has no such table.
    }
  }
  return undefined;
}

/** In an SQLite file, a temporary table hides one of the same name. */
async function assumedSchemas(dbType: DBType, catalogue: Catalogue): Promise<string[]> {
  if (dbType === DBType.Sqlite) return ["temp", "main"];
  return [(await catalogue.getCurrentSchema()) ?? ""];
}

export interface ColumnRights {
  columns: ColumnInfo[];
  updatable: boolean;
  /** Titles of columns that are not, or not alone, the table's column of that name. */
  readOnlyTitles: string[];
}

/** Tells which columns are keys. Each key must be there, once and as it is, for any row to be edited. */
export function withKeys(
  columns: readonly ColumnInfo[],
  keys: readonly string[],
  computedTitles: readonly string[],
): ColumnRights {
  const names = columns.map(({ title }) => columnNameKey(title));
  const computed = new Set(computedTitles.map(columnNameKey));
  const isOwn = (name: string) =>
    !computed.has(name) && names.indexOf(name) === names.lastIndexOf(name);
  const keyNames = keys.map(columnNameKey);
  const updatable =
    keys.length > 0 && keyNames.every((name) => names.includes(name) && isOwn(name));
  return {
    columns: columns.map((column, index) => {
      return { ...column, inPK: updatable && keyNames.includes(names[index]) };
    }),
    updatable,
    readOnlyTitles: updatable
      ? columns.filter((_, index) => !isOwn(names[index])).map(({ title }) => title)
      : [],
  };
}

/** Tells the columns that can be edited what the catalogue knows of them, and which cannot be. */
export async function addDetails(
  columns: readonly ColumnInfo[],
  readOnlyTitles: string[],
  { name: table, schema }: EditedTable,
  catalogue: Catalogue,
): Promise<void> {
  const titles = new Set(columns.map(({ title }) => columnNameKey(title)));
  const names = await catalogue.getTableObjectNames(schema, table, "Column");
  const shown = names.filter((name) => titles.has(columnNameKey(name)));
  const found = await catalogue.getColumnsMetadata(
    shown.map((column) => ({ schema, table, column })),
  );
  const known = new Map(found.map((details) => [columnNameKey(details.name), details]));
  for (const column of columns) {
    const details = known.get(columnNameKey(column.title));
    if (!details || readOnlyTitles.includes(column.title)) continue;
    column.default = details.default;
    column.nullable = details.notNull === 0;
    column.autoIncrement = details.autoIncrement === 1;
    if (column.ofSqlite) column.declaredType = details.type;
    if (details.isGenerated) readOnlyTitles.push(column.title);
  }
}

/** All columns of a table, for a result that came without any. */
export async function columnsOfTable(
  { name: table, schema }: EditedTable,
  dbType: DBType,
  catalogue: Catalogue,
): Promise<BackendColumn[]> {
  const names = await catalogue.getTableObjectNames(schema, table, "Column");
  const places = names.map((column) => ({ schema, table, column }));
  const columns = await catalogue.getColumnsMetadata(places);
  return columns.map(({ name, type }) => {
    const { characterMaximumLength } = getDataTypeInfo(dbType, type);
    const length = parseTypeLength(type, characterMaximumLength);
    return { name, type: getBaseTypeName(dbType, type), length };
  });
}
