import { serverError } from "../errors";
import type {
  Assignment,
  Delete,
  Expression,
  Insert,
  TableSource,
  Update,
} from "../reading/syntax";
import { familyOf } from "../types/column-type";
import type { ColumnDefinition, TableDefinition } from "../types/definitions";
import { defaultOf, stored } from "./column-values";
import { setsVariable } from "./expression-tree";
import { condition, expression } from "./expressions";
import {
  tableColumns,
  translateLimit,
  translateOrder,
  translateQuery,
  translateSource,
  translateWith,
} from "./queries";
import { columnSql, type OutputColumn, Scope, type Source, sameName } from "./scope";
import { kept, shown } from "./stamps";
import {
  type FoundTable,
  leavesVariable,
  type Piece,
  quoteName,
  quoteText,
  type Translation,
} from "./translation";
import { columnsBefore, triggersOf } from "./triggers";

/** A change in SQLite's SQL. */
export interface TranslatedChange {
  table: FoundTable & { kind: "table" };
  sql: string;
  /** SQLite gives the new rows their numbers, one after the other. */
  isCounted?: boolean;
  /** What a statement over joined tables has found, before anything is changed. */
  keep?: KeptRows;
  /** The rows as they would become, to find the one that a unique key refuses. */
  candidates?: { columns: string[]; sql: string };
  /** Set where the rows cannot simply be changed together. */
  byRow?: RowChange;
  /** Set where triggers wait for the rows: `sql` finds their numbers then, or the values of new ones. */
  passing?: PassingRows;
  /** Another table that the same statement changes. */
  next?: TranslatedChange;
}

/** A table to keep rows in, and the query that finds them. */
export interface KeptRows {
  table: string;
  columns: string;
  sql: string;
}

/** Rows that pass triggers, one at a time. */
export interface PassingRows {
  event: "INSERT" | "UPDATE" | "DELETE";
  /** The name of the row's number in SQLite. */
  id: string;
  ignore: boolean;
  /** Those of a new row, and the statement that adds it with their values as `value0` and so on. */
  columns: ColumnDefinition[];
  adding?: string;
  /** What becomes of the row bound as `row`, or of the one that an INSERT finds instead of adding its own. */
  update?: NewValues;
  /** Rows that are found go, and make room for new ones. */
  replace?: boolean;
}

/** Works out the values that the columns get in a row. */
interface NewValues {
  columns: string[];
  /** The last of the columns tell when the row has changed. */
  times: string[];
  sql: string;
}

/** A change in parts, of the rows whose numbers are bound as `rows`. */
interface RowChange {
  keep?: KeptRows;
  /** Finds the numbers of all rows, in their order. */
  rows: string;
  /** It makes a difference which row comes first, so that each is changed by itself. */
  isInTurn?: boolean;
  sql: string;
  /** With IGNORE: does the same and says nothing of rows that a key refuses. */
  silent?: string;
  candidates?: TranslatedChange["candidates"];
}

/** The numbers of the rows that a `RowChange` is to change now. */
const boundRows = "(SELECT value FROM json_each($rows))";

type Target = FoundTable & { kind: "table" };

/** `passes` says that triggers wait for the rows. */
type NewRowTarget = Target & { passes: boolean };

function targetTable(
  t: Translation,
  name: { schema?: string; name: string },
  operation: "INSERT" | "UPDATE" | "DELETE",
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

const columnsOf = (assignments: Assignment[]) => assignments.map(({ path }) => path.at(-1)!);

/** The column that keeps its value as the number of the row itself, if there is one. */
export function rowNumberColumn(definition: TableDefinition): ColumnDefinition | undefined {
  const primary = definition.keys.find((key) => key.name === "PRIMARY");
  const column =
    primary?.parts.length === 1 &&
    definition.columns.find((one) => sameName(one.name, primary.parts[0].column ?? ""));
  return column && familyOf(column.type) === "integer" && !column.generated ? column : undefined;
}

/** A name for the row's number that no column of the table takes away. */
function rowNumber(definition: TableDefinition): string {
  const names = definition.columns.map((column) => column.name.toLowerCase());
  const free = ["_rowid_", "rowid", "oid"].find((name) => !names.includes(name));
  const column = free ?? rowNumberColumn(definition)?.name;
  if (column) return quoteName(column);
  throw serverError("notSupported", "choosing rows beside columns called _rowid_, rowid and oid");
}

function findColumn(definition: TableDefinition, name: string): ColumnDefinition {
  const column = definition.columns.find((one) => sameName(one.name, name));
  if (!column) throw serverError("unknownColumn", name, "field list");
  return column;
}

export function translateInsert(t: Translation, insert: Insert): TranslatedChange {
  t.changes = true;
  t.lenient = insert.ignore;
  const found = targetTable(t, insert.table, "INSERT", insert.columns);
  if (!insert.columns) {
    const all = found.definition.columns.map((column) => column.name);
    const { part } = t.touch(insert.table);
    if (part && !all.every(part.knows)) part.refuse("INSERT");
    targetTable(t, insert.table, "INSERT", all);
  }
  if (insert.replace) targetTable(t, insert.table, "DELETE");
  if (insert.onDuplicate) targetTable(t, insert.table, "UPDATE", columnsOf(insert.onDuplicate));
  const definition = { ...found.definition, columns: columnsBefore(t, found, "INSERT") };
  const counted = definition.columns.find((column) => column.autoIncrement);
  const passes =
    triggersOf(t, found, "INSERT").length > 0 ||
    (insert.replace && triggersOf(t, found, "DELETE").length > 0) ||
    (insert.onDuplicate !== undefined && triggersOf(t, found, "UPDATE").length > 0);
  const table: NewRowTarget = { ...found, definition, passes };
  const given = insert.columns?.length
    ? insert.columns.map((name) => findColumn(definition, name))
    : insert.columns && insert.rows?.[0].length === 0
      ? []
      : definition.columns.filter((column) => !column.invisible);
  const twice = given.find((column, index) => given.indexOf(column) !== index);
  if (twice) throw serverError("columnTwice", twice.name);
  const columns = definition.columns.filter((column) => !column.generated);
  const list = columns.map((column) => quoteName(column.name)).join(", ");
  const isCounted =
    counted !== undefined &&
    counted === rowNumberColumn(definition) &&
    !given.includes(counted) &&
    !insert.onDuplicate &&
    !passes;
  if (counted && !isCounted) t.counter = { table: found, column: counted };
  const rows = insert.rows
    ? `VALUES ${insert.rows.map((row, index) => insertedRow(t, table, columns, row.length === 0 ? [] : given, row, index + 1)).join(", ")}`
    : insertedQuery(t, table, columns, given, insert);
  const names = columns.map((column) => column.name);
  if (passes) {
    const given = columns.map((_, index) => `$value${index}`);
    const values = columns.map(({ type }, index) => kept(t, given[index], type));
    const update = insert.onDuplicate && updateFound(t, table, columns, insert);
    const { ignore, replace } = insert;
    const meeting = update || replace ? meetingRow(t, table) : "";
    return {
      table: found,
      sql: rows,
      candidates: { columns: names, sql: `SELECT ${given.join(", ")}` },
      passing: {
        event: "INSERT",
        id: rowNumber(definition),
        ignore,
        replace,
        columns,
        adding: `INSERT INTO ${table.sql} (${list}) VALUES (${values.join(", ")})${meeting}`,
        update,
      },
    };
  }
  const update = insert.onDuplicate ? onDuplicate(t, table, insert) : "";
  const inserting = (rows: string, conflict = "") =>
    `INSERT ${conflict}INTO ${table.sql} AS ${quoteName(definition.name)} (${list}) ${rows}${update}`;
  const keep = keptNewRows(rows, names.length);
  const chosen = `SELECT ${keep.names} FROM ${keep.table} WHERE rowid IN ${boundRows}`;
  return {
    table,
    isCounted,
    sql: inserting(rows, insert.replace ? "OR REPLACE " : ""),
    candidates: { columns: names, sql: rows },
    byRow: insert.ignore
      ? {
          keep,
          rows: `SELECT rowid FROM ${keep.table}`,
          sql: inserting(chosen),
          silent: inserting(chosen, "OR IGNORE "),
          candidates: { columns: names, sql: chosen },
        }
      : undefined,
  };
}

/** New rows that are worked out once, however often they are tried. */
function keptNewRows(sql: string, count: number) {
  const table = 'temp."~new"';
  const names = Array.from({ length: count }, (_, index) => `"~${index}"`).join(", ");
  return { table, columns: `(${names})`, sql, names };
}

function insertedRow(
  t: Translation,
  table: NewRowTarget,
  columns: ColumnDefinition[],
  given: ColumnDefinition[],
  row: Expression[],
  number: number,
): string {
  if (row.length !== given.length) throw serverError("valueCount", number);
  const scope = new Scope();
  scope.target = table.definition;
  for (const [index, column] of given.entries()) {
    if (column.generated && row[index].kind !== "default") {
      throw serverError("generatedColumn", column.name, table.definition.name);
    }
  }
  const value = (column: ColumnDefinition, node?: Expression) => {
    if (!node || (node.kind === "default" && !node.path)) {
      return column.autoIncrement
        ? autoValue(t, table, column, { sql: "NULL", constant: null })
        : defaultOf(t, column, number, node !== undefined);
    }
    if (node.kind === "default") {
      return defaultOf(t, findColumn(table.definition, node.path!.at(-1)!), number, true);
    }
    const piece = expression(t, scope, node);
    return column.autoIncrement
      ? autoValue(t, table, column, piece)
      : stored(t, piece, column, number);
  };
  const values = new Map<ColumnDefinition, string>();
  const isPlain = row.every(({ kind }) => kind === "literal");
  for (const [index, column] of given.entries()) {
    const sql = value(column, row[index]);
    values.set(column, sql);
    // Values further on may name the columns before them.
    if (!isPlain && !column.autoIncrement) {
      const { type } = column;
      scope.aliases.set(column.name.toLowerCase(), { sql: shown(t, `(${sql})`, type), type });
    }
  }
  const all = columns.map((column) => seen(t, table, column, values.get(column) ?? value(column)));
  return `(${all.join(", ")})`;
}

/** Triggers see TIMESTAMPs by the session's clock. */
const seen = (t: Translation, { passes }: NewRowTarget, { type }: ColumnDefinition, sql: string) =>
  passes ? shown(t, sql, type) : sql;

/** NULL asks for the next number, and so does 0 unless the SQL mode says otherwise. */
function autoValue(
  t: Translation,
  table: NewRowTarget,
  column: ColumnDefinition,
  piece: Piece,
): string {
  const { constant } = piece;
  const given = constant === null ? "NULL" : stored(t, piece, column, 1);
  const isZero = constant === undefined || (constant !== null && Number(constant) === 0);
  const value = isZero && !t.around.zeroIsNumber ? `nullif(${given}, 0)` : given;
  // Triggers may still bring a number.
  return t.counter && !table.passes ? t.call("next_auto_value", value) : value;
}

function insertedQuery(
  t: Translation,
  table: NewRowTarget,
  columns: ColumnDefinition[],
  given: ColumnDefinition[],
  insert: Insert,
): string {
  const query = translateQuery(t, insert.query!);
  if (query.columns.length !== given.length) throw serverError("valueCount", 1);
  const names = given.map((_, index) => `"~${index}"`);
  const values = columns.map((column) => {
    const index = given.indexOf(column);
    if (index < 0) {
      return column.autoIncrement
        ? autoValue(t, table, column, { sql: "NULL", constant: null })
        : defaultOf(t, column, 1, false);
    }
    const { declared, type } = query.columns[index];
    const piece: Piece = { sql: names[index], type, declared };
    return column.autoIncrement ? autoValue(t, table, column, piece) : stored(t, piece, column, 1);
  });
  const all = columns.map((column, index) => seen(t, table, column, values[index]));
  return `SELECT ${all.join(", ")} FROM (WITH "~new"(${names.join(", ")}) AS (${query.sql}) SELECT * FROM "~new") WHERE true`;
}

/** The update part of an INSERT, which may name the row that was not inserted. */
function foundRow(t: Translation, table: Target, insert: Insert) {
  const scope = new Scope();
  const columns = tableColumns(table.definition, t);
  const { read: seen } = t.touch({ schema: table.schema, name: table.definition.name });
  const source = scope.add({
    name: table.definition.name,
    schema: table.schema,
    columns,
    read: seen,
  });
  scope
    .add({ name: "excluded", columns: [] })
    .columns.push(...columns.map((column) => ({ ...column })));
  if (insert.rowAlias) {
    const { name, columns: names } = insert.rowAlias;
    const given = insert.columns ?? columns.map((column) => column.name);
    const renamed: OutputColumn[] = columns.map((column) => {
      const index = given.findIndex((one) => sameName(one, column.name));
      return { ...column, name: names[index] ?? column.name, origin: column.name };
    });
    scope.add({ name, columns: renamed }, "excluded");
  }
  for (const read of sourcesRead(t, table, insert)) scope.add(read, "excluded");
  scope.preferred = source;
  return { source, assigned: assignments(t, scope, source, table, insert.onDuplicate!) };
}

function onDuplicate(t: Translation, table: Target, insert: Insert): string {
  const { assigned, source } = foundRow(t, table, insert);
  const { sets, changed } = assigned;
  const counted = table.definition.columns.find((column) => column.autoIncrement);
  const updated = t.call("note_updated", counted ? columnSql(source, counted) : "NULL", changed);
  const filter = afterSteps(assigned, `CASE WHEN ${changed} THEN ${updated} END`);
  return conflicts(table.definition)
    .map((target) => ` ON CONFLICT${target} DO UPDATE SET ${sets.join(", ")} WHERE ${filter}`)
    .join("");
}

/** The same for a row that triggers wait for: its new values, beside the row that was to be added. */
function updateFound(
  t: Translation,
  table: Target,
  columns: ColumnDefinition[],
  insert: Insert,
): NewValues {
  const { assigned, source } = foundRow(t, table, insert);
  if (readsTable(assigned, table) && insert.rows?.length !== 1) {
    throw serverError("notSupported", "ON DUPLICATE KEY UPDATE by other rows beside triggers");
  }
  const names = columns.map(({ name }) => quoteName(name)).join(", ");
  const values = columns.map(({ type }, index) => kept(t, `$value${index}`, type)).join(", ");
  const from = `(WITH "new"(${names}) AS (SELECT ${values}) SELECT * FROM "new") AS "excluded"`;
  const id = `${source.sql}.${rowNumber(table.definition)}`;
  return newValues(t, assigned, `${table.sql} AS ${source.sql}, ${from} WHERE ${id} = $row`);
}

/** Lets the row that is there already stay as it is, and tells its number. */
function meetingRow(t: Translation, { definition }: Target): string {
  const id = rowNumber(definition);
  const met = t.call("note_met", id);
  return conflicts(definition)
    .map((target) => ` ON CONFLICT${target} DO UPDATE SET ${id} = ${id} WHERE ${met}`)
    .join("");
}

/** SQLite looks at the youngest key first, unless it is told their order. The last place is for all others. */
function conflicts(definition: TableDefinition): string[] {
  const keys = definition.keys.filter(({ unique }) => unique);
  const isInOrder = keys.length < (rowNumberColumn(definition) ? 3 : 2);
  const lists = keys
    .filter(({ parts }) => parts.every((one) => one.column && !one.length))
    .map(({ parts }) => ` (${parts.map(({ column }) => quoteName(column!)).join(", ")})`);
  return isInOrder ? [""] : [...lists.slice(0, keys.length - 1), ""];
}

/**
 * What INSERT … SELECT reads. Of a single table those columns are at hand that arrive in the new row
 * just as they are. SQLite knows no others once the row is there.
 */
function sourcesRead(
  t: Translation,
  table: Target,
  { query, columns }: Insert,
): Omit<Source, "sql">[] {
  const { definition } = table;
  if (query?.kind !== "select" || query.group || query.distinct || !query.from) return [];
  const { from, items } = query;
  const scope = new Scope();
  if (query.with) translateWith(t, query, scope);
  translateSource(t, from, scope);
  const isTable =
    from.kind === "table" &&
    (from.schema || !scope.commonTable(from.name)) &&
    t.touch(from).table.kind === "table";
  const isChanged = triggersOf(t, table, "INSERT").length > 0;
  const given =
    columns ?? definition.columns.filter((one) => !one.invisible).map((one) => one.name);
  return scope.sources
    .filter(({ name }) => !sameName(name, definition.name))
    .map(({ name, schema: home, columns: all }) => {
      const arriving = items.flatMap(({ expression: node }) => {
        if (node.kind === "star") return all.flatMap((one) => (one.invisible ? [] : one.name));
        return node.kind === "column" ? node.path.at(-1)! : "";
      });
      const read = all.map((column): OutputColumn => {
        const index = arriving.findIndex((one) => sameName(one, column.name));
        const after = definition.columns.find((one) => sameName(one.name, given[index] ?? ""));
        const isSame = after && JSON.stringify(column.type) === JSON.stringify(after.type);
        const isGone = !isTable || isChanged || !isSame;
        return { ...column, origin: after?.name, isGone };
      });
      return { name, schema: home, columns: read };
    });
}

interface Assigned {
  sets: string[];
  /** True for the rows that get another value; others count as unchanged. */
  changed: string;
  /** What is assigned, by the names of the columns. */
  values: Map<string, Piece>;
  /** The time for each column that tells when its row has changed. */
  times: Map<string, Piece>;
  /** What is worked out before, each once and in this order. */
  steps?: string[];
}

/** Whether a new value depends on other rows of the table, which can change before its own. */
const readsTable = ({ values }: Assigned, table: Target) =>
  [...values.values()].some(({ sql }) => sql.includes(table.sql));

/** Whether it matters how often and in which order values are worked out. */
const areInTurn = (nodes: Assignment[]) => nodes.some(({ value }) => setsVariable(value));

/** The values alone, for triggers to see before they are written. */
function newValues(t: Translation, assigned: Assigned, rest: string): NewValues {
  const { steps, times, values } = assigned;
  const list = [...values.values(), ...times.values()]
    .map(({ sql, type }) => shown(t, sql, type))
    .join(", ");
  return {
    columns: [...values.keys(), ...times.keys()],
    times: [...times.keys()],
    sql: `SELECT ${list || "NULL"} FROM ${rest}${steps?.length ? ` AND ${afterSteps(assigned, "true")}` : ""}`,
  };
}

const afterSteps = ({ steps = [] }: Assigned, filter: string) =>
  steps.reduceRight(
    (rest, step) => `CASE WHEN iif(${step} IS NULL, true, true) THEN ${rest} END`,
    filter,
  );

function assignments(
  t: Translation,
  scope: Scope,
  source: Source,
  table: Target,
  nodes: Assignment[],
): Assigned {
  const values = new Map<string, Piece>();
  const isInTurn = areInTurn(nodes);
  const steps: string[] = [];
  const open = openTable(t, table);
  for (const node of nodes) {
    const [column, sql] = assigned(t, scope, open, node, true);
    if (sql === undefined) continue;
    const name = quoteText(`~set ${steps.length}`);
    if (isInTurn) steps.push(t.call("set_variable", name, sql));
    const value = { sql: isInTurn ? t.call("variable", name) : `(${sql})`, type: column.type };
    values.set(column.name, value);
    // Later assignments see the new value.
    scope.changed.set(columnSql(source, column), value);
  }
  return { ...settingAll(t, source, table, values), steps };
}

/** The table for those who write: columns that a trigger fills may arrive empty. */
function openTable(t: Translation, table: Target): Target {
  const columns = columnsBefore(t, table, "UPDATE");
  return { ...table, definition: { ...table.definition, columns } };
}

/** A column with its new value; a generated one has none, but DEFAULT may name it. */
function assigned(
  t: Translation,
  scope: Scope,
  { definition }: Target,
  { path, value }: Assignment,
  isOfRow?: boolean,
): [column: ColumnDefinition, sql?: string] {
  const column = findColumn(definition, path.at(-1)!);
  if (column.generated) {
    if (value.kind === "default") return [column];
    throw serverError("generatedColumn", column.name, definition.name);
  }
  const sql =
    value.kind === "default"
      ? defaultOf(t, value.path ? findColumn(definition, value.path.at(-1)!) : column, 1, true)
      : stored(t, { ...expression(t, scope, value), isOfRow }, column, 1);
  return [column, sql];
}

/** Adds what ON UPDATE makes of the assigned values. */
function settingAll(
  t: Translation,
  source: Source,
  table: Target,
  values: Map<string, Piece>,
): Assigned {
  const differences = [...values].map(
    ([name, { sql }]) => `${columnSql(source, { name })} COLLATE BINARY IS NOT ${sql}`,
  );
  // Asking whether a value differs works it out once more.
  const isKnown = differences.length > 0 && !differences.some(leavesVariable);
  const changed = isKnown ? `(${differences.join(" OR ")})` : "true";
  const times = new Map(
    table.definition.columns
      .filter((column) => column.updatedNow && !values.has(column.name))
      .map((column) => {
        const now = { kind: "now" as const, digits: column.type.length ?? 0 };
        const sql = defaultOf(t, { ...column, default: now }, 1, true);
        return [column.name, { sql, type: column.type }];
      }),
  );
  const sets = [
    ...[...values].map(([name, { sql }]) => `${quoteName(name)} = ${sql}`),
    ...[...times].map(([name, { sql }]) => {
      const before = columnSql(source, { name });
      return `${quoteName(name)} = CASE WHEN ${changed} THEN ${sql} ELSE ${before} END`;
    }),
  ];
  return { sets, changed, values, times };
}

/**
 * Of several rows that change the same one, the first counts. Triggers can keep rows of other tables
 * meanwhile, and none of this one. The numbers of the rows come in the order of the query where that counts.
 */
function keptRows(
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

const and = (...parts: (string | undefined)[]) => {
  const given = parts.filter((part) => part !== undefined && part !== "");
  return given.length > 0 ? ` WHERE ${given.join(" AND ")}` : "";
};

/** Adds the table that is changed under the name by which SQLite knows it in this place. */
function addTarget(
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

export function translateUpdate(t: Translation, update: Update): TranslatedChange {
  t.changes = true;
  t.lenient = update.ignore;
  const scope = new Scope();
  const common = update.with ? translateWith(t, update, scope) : "";
  if (update.source.kind !== "table") return updateJoined(t, update, scope, common);
  const table = targetTable(t, update.source, "UPDATE", columnsOf(update.assignments));
  const { source, sql } = addTarget(t, scope, table, update.source.alias);
  const other = update.assignments.find(({ path }) => !scope.means(path));
  if (other) throw serverError("unknownColumn", other.path.join("."), "field list");
  scope.clause = "where clause";
  const where = update.where && condition(t, scope, update.where);
  const chosen = chosenRows(t, scope, table, source, sql, where, update);
  const passes = triggersOf(t, table, "UPDATE").length > 0;
  const isInTurn = areInTurn(update.assignments);
  const id = () => `${source.sql}.${rowNumber(table.definition)}`;
  const hasPlaces = isInTurn || passes;
  const order =
    (hasPlaces && !update.order ? ` ORDER BY ${id()}` : translateOrder(t, scope, update.order)) +
    (update.limit ? translateLimit(t, scope, { count: update.limit }) : "");
  const rows = () => `${common}SELECT ${id()} FROM ${sql}${and(where)}${order}`;
  scope.clause = "field list";
  const assigned = assignments(t, scope, source, table, update.assignments);
  const isOrdered =
    isInTurn || (update.order !== undefined && mayCollide(table.definition, assigned));
  // What a value reads of the table itself is meant as it was before the first row changes.
  if (readsTable(assigned, table)) {
    const from = `${sql}${and(where)}${order}`;
    return updateKept(t, update, table, source, assigned.values, common, from, { isOrdered });
  }
  if (passes) {
    const one = newValues(t, assigned, `${sql} WHERE ${id()} = $row`);
    return passingRows(table, "UPDATE", update, rows(), { ...one, sql: common + one.sql });
  }
  const { sets, changed } = assigned;
  const filter = and(chosen ?? where, changed);
  const columns = table.definition.columns.map((column) => column.name);
  const values = columns.map(
    (name) => scope.changed.get(`${source.sql}.${quoteName(name)}`)?.sql ?? quoteName(name),
  );
  const updating = (filter: string, conflict = "") =>
    `${common}UPDATE ${conflict}${sql} SET ${sets.join(", ")}${filter}`;
  const candidatesOf = (filter: string) => ({
    columns,
    sql: `${common}SELECT ${values.join(", ")} FROM ${sql}${filter}`,
  });
  const change = { table, sql: updating(filter), candidates: candidatesOf(filter) };
  if (!update.ignore && !isOrdered) return change;
  const isChosen = `${id()} IN ${boundRows}`;
  // They are found already, whatever becomes of the condition meanwhile.
  const chosenFilter = and(isChosen, afterSteps(assigned, changed));
  return {
    ...change,
    byRow: {
      rows: rows(),
      isInTurn: isOrdered,
      sql: updating(chosenFilter),
      silent: update.ignore ? updating(chosenFilter, "OR IGNORE ") : undefined,
      candidates: candidatesOf(and(isChosen)),
    },
  };
}

/** Rows that are there already, on their way through triggers. */
function passingRows(
  table: Target,
  event: "UPDATE" | "DELETE",
  { ignore }: { ignore: boolean },
  rows: string,
  update?: NewValues,
): TranslatedChange {
  const id = rowNumber(table.definition);
  return { table, sql: rows, passing: { event, id, ignore, columns: [], update } };
}

/** Whether rows can get in each other's way, so that their order decides which of them is refused. */
const mayCollide = ({ columns, keys }: TableDefinition, { values }: Assigned) =>
  keys.some(
    ({ parts, unique }) =>
      unique &&
      parts.some(({ column }) => {
        const found = columns.find(({ name }) => name === column);
        return !found || found.generated || values.has(found.name);
      }),
  );

/** With ORDER BY or LIMIT the rows are chosen first, by their numbers. */
function chosenRows(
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
  const sorting = translateOrder(t, scope, order) + translateLimit(t, scope, { count: limit });
  return `${source.sql}.${id} IN (SELECT ${source.sql}.${id} FROM ${sql}${and(where)}${sorting})`;
}

/** The table that a source stands for, if it is one: those of two schemas can share a name. */
function tableBehind(t: Translation, scope: Scope, from: TableSource, { name, schema }: Source) {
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

function updateJoined(
  t: Translation,
  update: Update,
  scope: Scope,
  common: string,
): TranslatedChange {
  const from = translateSource(t, update.source, scope);
  const owners = [...new Set(update.assignments.map(({ path }) => ownerOf(scope, path)))];
  scope.clause = "where clause";
  const where = update.where && condition(t, scope, update.where);
  scope.clause = "field list";
  // Several tables are changed one after the other, but from rows that were read before the first.
  const changes = owners.map((owner, place): TranslatedChange => {
    const nodes = update.assignments.filter(({ path }) => ownerOf(scope, path) === owner);
    const node = tableBehind(t, scope, update.source, owner);
    if (!node) throw serverError("notUpdatableView", owner.name, "UPDATE");
    const table = targetTable(t, node, "UPDATE", columnsOf(nodes));
    const open = openTable(t, table);
    const values = new Map<string, Piece>();
    for (const one of nodes) {
      const [{ name, type }, sql] = assigned(t, scope, open, one);
      if (sql !== undefined) values.set(name, { sql, type });
    }
    return updateKept(t, update, table, owner, values, common, from + and(where), { place });
  });
  return changes.reduceRight((next, change) => ({ ...change, next }));
}

/** Changes a table after the new values of all rows are known. */
function updateKept(
  t: Translation,
  update: Update,
  table: Target,
  { name, sql: owner }: Source,
  found: Map<string, Piece>,
  common: string,
  from: string,
  /** The place among the tables of a join, or whether the order of the rows makes a difference. */
  { isOrdered, place }: { isOrdered?: boolean; place?: number },
): TranslatedChange {
  const id = rowNumber(table.definition);
  const names = [...found.keys()].map((_, index) => `"~${index}"`);
  const list = [`${owner}.${id}`, ...[...found.values()].map(({ sql }) => sql)].join(", ");
  const query = `${common}SELECT ${list} FROM ${from}`;
  const { keep, rows } = keptRows(table, place ?? 0, query, names, place === undefined);
  const values = new Map(
    [...found].map(([column, { type }], index) => [
      column,
      { sql: `"~new".${names[index]}`, type },
    ]),
  );
  const target = '"~target"';
  const columns = tableColumns(table.definition, t);
  const source = { name, sql: target, columns };
  const all = settingAll(t, source, table, values);
  if (triggersOf(t, table, "UPDATE").length > 0) {
    const one = newValues(t, all, `${keep.table} AS "~new" WHERE "~id" = $row`);
    return { ...passingRows(table, "UPDATE", update, rows, one), keep };
  }
  const isSame = `${target}.${id} = "~new"."~id"`;
  const updating = (more?: string, conflict = "") =>
    `UPDATE ${conflict}${table.sql} AS ${target} SET ${all.sets.join(", ")} ` +
    `FROM ${keep.table} AS "~new"${and(isSame, more, all.changed)}`;
  const candidates = (more?: string) => ({
    columns: columns.map((column) => column.name),
    sql:
      `SELECT ${columns.map((column) => all.values.get(column.name)?.sql ?? columnSql(source, column)).join(", ")} ` +
      `FROM ${table.sql} AS ${target} JOIN ${keep.table} AS "~new"${and(isSame, more)}`,
  });
  const change = { table, sql: updating(), keep, candidates: candidates() };
  if (!update.ignore && !isOrdered) return change;
  const isChosen = `"~new"."~id" IN ${boundRows}`;
  return {
    ...change,
    byRow: {
      rows,
      isInTurn: isOrdered,
      sql: updating(isChosen),
      silent: update.ignore ? updating(isChosen, "OR IGNORE ") : undefined,
      candidates: candidates(isChosen),
    },
  };
}

function ownerOf(scope: Scope, path: string[]): Source {
  const name = path.at(-1)!;
  const owners = scope.find(path).map(({ source }) => source);
  if (owners.length === 0 || owners.some(({ part }) => part?.knows(name) === false)) {
    scope.refuseClosed(path, "UPDATE");
    throw serverError("unknownColumn", path.join("."), "field list");
  }
  if (owners.length > 1) throw serverError("ambiguousColumn", path.join("."), "field list");
  return owners[0];
}

export function translateDelete(t: Translation, change: Delete): TranslatedChange {
  const scope = new Scope();
  const common = change.with ? translateWith(t, change, scope) : "";
  if (change.source.kind === "table" && !change.targets) {
    const table = targetTable(t, change.source, "DELETE");
    const { source, sql } = addTarget(t, scope, table, change.source.alias);
    scope.clause = "where clause";
    const where = change.where && condition(t, scope, change.where);
    const chosen = chosenRows(t, scope, table, source, sql, where, change);
    const id = () => `${source.sql}.${rowNumber(table.definition)}`;
    const rows = () => `${common}SELECT ${id()} FROM ${sql}${and(chosen ?? where)}`;
    if (triggersOf(t, table, "DELETE").length > 0) {
      const order = change.order ? translateOrder(t, scope, change.order) : ` ORDER BY ${id()}`;
      return passingRows(table, "DELETE", change, rows() + order);
    }
    const deleting = `${common}DELETE FROM ${sql}`;
    const all = { table, sql: deleting + and(chosen ?? where) };
    if (!change.ignore) return all;
    const one = `${deleting} WHERE ${id()} IN ${boundRows}`;
    return { ...all, byRow: { rows: rows(), sql: one, silent: one } };
  }
  const from = translateSource(t, change.source, scope);
  scope.clause = "where clause";
  const where = change.where && condition(t, scope, change.where);
  const targets = change.targets ?? [];
  const changes = targets.map((target, place): TranslatedChange => {
    const { name, schema = t.currentSchema } = target;
    const sources = scope.sources.filter((one) => sameName(one.name, name));
    const source =
      sources.find((one) => sameName(one.schema ?? "", schema)) ??
      sources.find((one) => !target.schema || !one.schema);
    const node = source && tableBehind(t, scope, change.source, source);
    if (!node) throw serverError("unknownTable", name);
    const table = targetTable(t, node, "DELETE");
    const id = rowNumber(table.definition);
    const query = `${common}SELECT ${source.sql}.${id} FROM ${from}${and(where)}`;
    const deleting = (rows: string) => `DELETE FROM ${table.sql} WHERE ${id} IN ${rows}`;
    const { keep, rows } = keptRows(table, place, query);
    if (triggersOf(t, table, "DELETE").length > 0) {
      return { ...passingRows(table, "DELETE", change, rows), keep };
    }
    const one = deleting(boundRows);
    const byRow = change.ignore ? { rows, sql: one, silent: one } : undefined;
    return { table, sql: deleting(`(${rows})`), keep, byRow };
  });
  return inOrderOfKeys(changes).reduceRight((next, change) => ({ ...change, next }));
}

/** Rows that refer to others go before them, so that they are still there when their turn comes. */
function inOrderOfKeys(changes: TranslatedChange[]): TranslatedChange[] {
  const [first] = changes.filter(({ table: parent }) =>
    changes.every(
      ({ table: { definition } }) =>
        definition === parent.definition ||
        !definition.foreignKeys.some((key) => sameName(key.table.name, parent.definition.name)),
    ),
  );
  if (!first) return changes;
  return [first, ...inOrderOfKeys(changes.filter((one) => one !== first))];
}
