import { serverError } from "../errors";
import { quoteName, type StoredTable, type Translation } from "../pieces/translation";
import type { Assignment, TableSource, Update } from "../reading/syntax";
import { familyOf } from "../types/column-type";
import type { ColumnDefinition, TableDefinition } from "../types/definitions";
import { sameName } from "../types/names";
import { tableColumns, translateLimit, translateOrder } from "./queries";
import type { Scope, Source } from "./scope";

/** A change in SQLite's SQL. */
export interface TranslatedChange {
  table: Target;
  event: "INSERT" | "UPDATE" | "DELETE";
  /** The columns that it changes in rows that are there. */
  sets?: string[];
  sql: string;
  /** SQLite gives the new rows their numbers, one after the other. */
  isCounted?: boolean;
  /** What a statement over joined tables has found, before anything is changed. */
  keep?: KeptRows;
  /** The rows as they would become, to find the one that a unique key refuses. */
  candidates?: { columns: string[]; sql: string };
  /** Set where the rows cannot always be changed together. */
  byRow?: RowChange;
  /** Set for rows that pass one at a time: `sql` finds their numbers then, or the values of new ones. */
  passing?: PassingRows;
  /** Its rows are tried by themselves if it is refused, so that nobody asks why it was. */
  isTrial?: boolean;
  /** Another table that the same statement changes. */
  next?: TranslatedChange;
}

export type Target = StoredTable;

/** A table to keep rows in, and the query that finds them. */
export interface KeptRows {
  table: string;
  columns: string;
  sql: string;
}

/** Rows that pass triggers, or make room for others, one at a time. */
export interface PassingRows {
  /** The name of the row's number in SQLite. */
  id: string;
  ignore: boolean;
  /** Adds a new row, with the values of its columns as `value0` and so on. */
  adding?: string;
  /** What becomes of the row bound as `row`, or of the one that an INSERT finds instead of adding its own. */
  update?: NewValues;
  /** Rows that are found go, and make room for new ones. */
  replace?: boolean;
  /** The same for all rows together, where nothing but their keys can be in the way. */
  together?: { removing: string; adding: string };
}

/** Finds all that a row holds, and behind it the values that some columns get. */
export interface NewValues {
  columns: string[];
  /** Further columns, which tell when the row has changed. */
  times: string[];
  sql: string;
}

/** A change in parts, of the rows whose numbers are bound as `rows`. */
export interface RowChange {
  keep?: KeptRows;
  /** Finds the numbers of all rows, in their order. */
  rows: string;
  /** It makes a difference which row comes first, so that each is changed by itself. */
  isInTurn?: boolean;
  /** Tells whether it does, where only the rows know. */
  meets?: string;
  sql: string;
  /** With IGNORE: does the same and says nothing of rows that a key refuses. */
  silent?: string;
  candidates?: TranslatedChange["candidates"];
}

/** The numbers of the rows that a `RowChange` is to change now. */
export const boundRows = "(SELECT value FROM json_each($rows))";

/** Notes what a statement does with a table, and answers the table if it can be changed. */
export function targetTable(
  t: Translation,
  name: { schema?: string; name: string },
  operation: TranslatedChange["event"],
  /** As the statement calls them. */
  columns: string[] = [],
): Target {
  const { table, written, part } = t.touch(name, operation);
  const closed = part && columns.find((column) => !part.knows(column));
  if (closed !== undefined) part!.refuse(operation, closed);
  written.set(operation, new Set([...(written.get(operation) ?? []), ...columns]));
  if (table.kind !== "table") {
    if (table.definition.duality) {
      throw serverError("notSupported", "changes through JSON duality views");
    }
    throw serverError("notUpdatableView", table.definition.name, operation);
  }
  return table;
}

export const columnsOf = (assignments: Assignment[]) => assignments.map(({ path }) => path.at(-1)!);

/** The column that keeps its value as the number of the row itself, if there is one. */
export function rowNumberColumn(definition: TableDefinition): ColumnDefinition | undefined {
  const primary = definition.keys.find((key) => key.name === "PRIMARY");
  const column =
    primary?.parts.length === 1 &&
    definition.columns.find((one) => sameName(one.name, primary.parts[0].column ?? ""));
  return column && familyOf(column.type) === "integer" && !column.generated ? column : undefined;
}

/** A name for the row's number that no column of the table takes away. */
export function rowNumber(definition: TableDefinition): string {
  const names = definition.columns.map((column) => column.name.toLowerCase());
  const free = ["_rowid_", "rowid", "oid"].find((name) => !names.includes(name));
  const column = free ?? rowNumberColumn(definition)?.name;
  if (column) return quoteName(column);
  throw serverError("notSupported", "choosing rows beside columns called _rowid_, rowid and oid");
}

export function findColumn(definition: TableDefinition, name: string): ColumnDefinition {
  const column = definition.columns.find((one) => sameName(one.name, name));
  if (!column) throw serverError("unknownColumn", name, "field list");
  return column;
}

/**
 * Of several rows that change the same one, the first counts. Triggers can keep rows of other tables
 * meanwhile, and none of this one. The numbers of the rows come in the order of the query where that counts.
 */
export function keptRows(
  { definition, schema }: Target,
  place: number,
  sql: string,
  columns: string[] = [],
  isSorted = false,
): { keep: KeptRows; rows: string } {
  const list = ['"~id" INT PRIMARY KEY', ...columns].join(", ");
  const table = `temp.${quoteName(`~new ${place} ${schema}.${definition.name}`)}`;
  return {
    keep: { table, columns: `(${list})${isSorted ? "" : " WITHOUT ROWID"}`, sql },
    rows: `SELECT "~id" FROM ${table}${isSorted ? " ORDER BY rowid" : ""}`,
  };
}

export const and = (...parts: (string | undefined)[]) => {
  const given = parts.filter((part) => part !== undefined && part !== "");
  return given.length > 0 ? ` WHERE ${given.join(" AND ")}` : "";
};

/** Sorts rows by their numbers. The sign lets SQLite choose the best key to find them by. */
export const inPlace = (id: string, where?: string) => ` ORDER BY ${where ? "+" : ""}${id}`;

/** Adds the table that is changed under the name by which SQLite knows it in this place. */
export function addTarget(
  t: Translation,
  scope: Scope,
  table: Target,
  alias?: string,
): { source: Source; sql: string } {
  const name = alias ?? table.definition.name;
  const { part, read } = t.touch({ schema: table.schema, name: table.definition.name });
  const source = scope.add({
    name,
    schema: alias ? undefined : table.schema,
    columns: tableColumns(table.definition, t),
    read,
    part,
  });
  t.named.set(source.sql.slice(1, -1), table);
  return { source, sql: `${table.sql} AS ${source.sql}` };
}

/** Rows that are there already, on their way through triggers. */
export function passingRows(
  table: Target,
  event: "UPDATE" | "DELETE",
  { ignore }: { ignore: boolean },
  rows: string,
  update?: NewValues,
): TranslatedChange {
  const id = rowNumber(table.definition);
  return { table, event, sql: rows, passing: { id, ignore, update } };
}

/** With LIMIT the rows are chosen first, by their numbers: without an order, the first of the table. */
export function chosenRows(
  t: Translation,
  scope: Scope,
  { definition }: Target,
  source: Source,
  sql: string,
  where: string | undefined,
  { order, limit }: Pick<Update, "order" | "limit">,
): string | undefined {
  if (!limit) return undefined;
  const id = rowNumber(definition);
  const sorting =
    (order ? translateOrder(t, scope, order) : ` ORDER BY ${source.sql}.${id}`) +
    translateLimit(t, scope, { count: limit });
  return `${source.sql}.${id} IN (SELECT ${source.sql}.${id} FROM ${sql}${and(where)}${sorting})`;
}

/** The table that a source stands for, if it is one: those of two schemas can share a name. */
export function tableBehind(
  t: Translation,
  scope: Scope,
  from: TableSource,
  { name, schema }: Source,
) {
  return tablesOf(from).find((one) => {
    if (!one.schema && scope.commonTable(one.name)) return false;
    const place = one.alias ? undefined : (one.schema ?? t.currentSchema);
    return sameName(one.alias ?? one.name, name) && sameName(place ?? "", schema ?? "");
  });
}

/** Finds the tables behind FROM or UPDATE, with the names that the statement gives them. */
function tablesOf(source: TableSource): Extract<TableSource, { kind: "table" }>[] {
  return source.kind === "join"
    ? [...tablesOf(source.left), ...tablesOf(source.right)]
    : source.kind === "table"
      ? [source]
      : [];
}
