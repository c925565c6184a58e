import { serverError } from "../errors";
import type {
  Assignment,
  Delete,
  Expression,
  Insert,
  TableSource,
  Update,
  Value,
} from "../reading/syntax";
import { familyOf } from "../types/column-type";
import type { ColumnDefinition, KeyDefinition, TableDefinition } from "../types/definitions";
import { defaultOf, stored } from "./column-values";
import { setsVariable } from "./expression-tree";
import { condition, expression } from "./expressions";
import { type RowTriggers, rowTriggers, triggersOf } from "./new-rows";
import {
  tableColumns,
  translateLimit,
  translateOrder,
  translateQuery,
  translateSource,
  translateWith,
} from "./queries";
import { columnSql, type OutputColumn, Scope, type Source, sameName } from "./scope";
import { shown } from "./stamps";
import {
  type FoundTable,
  leavesVariable,
  type Piece,
  quoteName,
  quoteText,
  type Translation,
} from "./translation";

/** A change in SQLite's SQL. */
export interface TranslatedChange {
  table: FoundTable & { kind: "table" };
  sql: string;
  /** At least one row gets its number from the server. */
  generatesId?: boolean;
  /** Set where other rows bring theirs: the highest of them before that one. */
  highestGiven?: bigint;
  /** What a statement over joined tables has found, before anything is changed. */
  keep?: KeptRows;
  /** The rows as they would become, to find the one that a unique key refuses. */
  candidates?: { columns: string[]; sql: string };
  /** Rows are written although nothing changes in them, since triggers are to see them. */
  writesAll?: boolean;
  /** Finds the rows of a change in its order, and changes the one bound as `row`. */
  ordered?: {
    rows: string;
    /** Takes the row through triggers that read what the rows before have left. */
    finish?: string;
    sql: string;
    /** The rows can only be changed one after the other. */
    isInTurn?: boolean;
    /** Set for new rows. */
    keep?: KeptRows;
    /** Makes room for the row. */
    clear?: string;
  };
  /** With IGNORE, to leave out the rows that are refused. */
  ignoring?: IgnoringChange;
  /** Another table that the same statement changes. */
  next?: TranslatedChange;
}

/** A table to keep rows in, and the query that finds them. */
export interface KeptRows {
  table: string;
  columns: string;
  sql: string;
}

interface IgnoringChange {
  keep?: KeptRows;
  /** Finds the numbers of all rows, in their order. */
  rows: string;
  /** As in `ordered`. */
  finish?: string;
  /** Changes the rows whose numbers are bound as `rows`. */
  sql: string;
  /** Does the same and says nothing of rows that a key refuses. */
  silent: string;
  candidates?: TranslatedChange["candidates"];
  /** It makes a difference which row comes first. */
  isOrdered?: boolean;
}

/** The numbers of the rows that an `IgnoringChange` is to change. */
const boundRows = "(SELECT value FROM json_each($rows))";

type Target = FoundTable & { kind: "table" };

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

const asksForNumber = ({ around }: Translation, value: unknown) =>
  value === null || (Number(value) === 0 && !around.zeroIsNumber);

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
  const triggers = rowTriggers(t, found, "INSERT");
  const definition = triggers?.definition ?? found.definition;
  const table = { ...found, definition };
  const given = insert.columns?.length
    ? insert.columns.map((name) => findColumn(definition, name))
    : insert.columns && insert.rows?.[0].length === 0
      ? []
      : definition.columns.filter((column) => !column.invisible);
  const twice = given.find((column, index) => given.indexOf(column) !== index);
  if (twice) throw serverError("columnTwice", twice.name);
  const columns = definition.columns.filter((column) => !column.generated);
  const list = columns.map((column) => quoteName(column.name)).join(", ");
  const givenRows = insert.rows
    ? `VALUES ${insert.rows.map((row, index) => insertedRow(t, table, columns, row.length === 0 ? [] : given, row, index + 1)).join(", ")}`
    : insertedQuery(t, table, columns, given, insert);
  const inserted = triggers?.insert(columns, givenRows);
  const rows = inserted?.sql ?? givenRows;
  const alias = t.lasting ? "" : ` AS ${quoteName(definition.name)}`;
  const update = insert.onDuplicate ? onDuplicate(t, table, insert) : "";
  const inserting = (rows: string, conflict = "") =>
    `INSERT ${conflict}INTO ${table.sql}${alias} (${list}) ${rows}${update}`;
  const names = columns.map((column) => column.name);
  const isSilent = insert.ignore && t.lasting;
  // What triggers write would replace rows as well.
  const clears =
    insert.replace &&
    !t.lasting &&
    triggersOf(t, table.schema, definition).length > 0 &&
    definition.keys.every((key) => !key.unique || hasGivenParts(definition, key));
  const conflict = clears ? "" : insert.replace ? "OR REPLACE " : isSilent ? "OR IGNORE " : "";
  const readsOthers = inserted?.readsOthers && !t.lasting && insert.rows?.length !== 1;
  const isByRow = clears || readsOthers;
  const keep = keptNewRows(readsOthers ? givenRows : rows, names.length);
  /** The kept rows with such numbers. */
  const chosen = (numbers: string) =>
    `SELECT ${keep.names} FROM ${keep.table} WHERE rowid IN ${numbers}`;
  const finish = readsOthers
    ? `UPDATE ${keep.table} SET (${keep.names}) = (${triggers!.insert(columns, chosen("($row)")).sql}) WHERE rowid = $row`
    : undefined;
  return {
    table,
    generatesId: t.generatesId,
    highestGiven: t.highestGiven,
    sql: inserting(rows, conflict),
    candidates: { columns: names, sql: isByRow ? chosen("($row)") : rows },
    ordered: isByRow
      ? {
          keep,
          rows: keep.numbers,
          finish,
          clear: clears ? clearing(table, names, chosen("($row)")) : undefined,
          sql: inserting(chosen("($row)"), conflict),
        }
      : undefined,
    ignoring:
      insert.ignore && !t.lasting
        ? {
            keep,
            rows: keep.numbers,
            finish,
            sql: inserting(chosen(boundRows)),
            silent: inserting(chosen(boundRows), "OR IGNORE "),
            candidates: { columns: names, sql: chosen(boundRows) },
            isOrdered: isByRow,
          }
        : undefined,
  };
}

const hasGivenParts = ({ columns }: TableDefinition, { parts }: KeyDefinition) =>
  parts.every(
    ({ column, length }) =>
      !length && columns.some(({ generated, name }) => name === column && !generated),
  );

/** Deletes the rows that have a key of the new ones. */
function clearing({ definition, sql }: Target, columns: string[], rows: string): string {
  const id = rowNumber(definition);
  const found = definition.keys
    .filter(({ unique }) => unique)
    .map(({ parts }) => {
      const names = parts.map(({ column }) => quoteName(column!));
      const isSame = names.map((name) => `"~old".${name} = "~row".${name}`).join(" AND ");
      return `SELECT "~old".${id} FROM "~row" JOIN ${sql} AS "~old" ON ${isSame}`;
    });
  const list = columns.map(quoteName).join(", ");
  return `WITH "~row"(${list}) AS (${rows}) DELETE FROM ${sql} WHERE ${id} IN (${found.join(" UNION ")})`;
}

/** New rows that are worked out once, however often they are tried. */
function keptNewRows(sql: string, count: number) {
  const table = 'temp."~new"';
  const names = Array.from({ length: count }, (_, index) => `"~${index}"`).join(", ");
  return { table, columns: `(${names})`, sql, names, numbers: `SELECT rowid FROM ${table}` };
}

function insertedRow(
  t: Translation,
  table: Target,
  columns: ColumnDefinition[],
  given: ColumnDefinition[],
  row: Expression[],
  number: number,
): string {
  if (row.length !== given.length) throw serverError("valueCount", number);
  const scope = new Scope(t.outer);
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
  return `(${columns.map((column) => values.get(column) ?? value(column)).join(", ")})`;
}

function noteGiven(t: Translation, value: Value): void {
  const highest = t.highestGiven ?? 0n;
  const near = Math.min(Math.max(Math.round(Number(value)) || 0, 0), 2 ** 63);
  const number = typeof value === "bigint" ? value : BigInt(near);
  t.highestGiven = t.generatesId || number < highest ? highest : number;
}

/** NULL asks for the next number, and so does 0 unless the SQL mode says otherwise. */
function autoValue(t: Translation, table: Target, column: ColumnDefinition, piece: Piece): string {
  const isRowNumber = rowNumberColumn(table.definition) === column;
  const given = stored(t, piece, column, 1);
  const counter = () => String(t.autoCounter(table, column));
  if (piece.constant !== undefined && !asksForNumber(t, piece.constant)) {
    if (isRowNumber) noteGiven(t, piece.constant);
    // The numbers of the rows after it go on from there.
    const isCounted = !isRowNumber && !t.lasting && familyOf(column.type) === "integer";
    return isCounted ? t.call("next_auto_value", counter(), given) : given;
  }
  t.generatesId = true;
  const value =
    piece.constant !== undefined ? "NULL" : t.around.zeroIsNumber ? given : `nullif(${given}, 0)`;
  return isRowNumber ? value : t.call("next_auto_value", counter(), value);
}

function insertedQuery(
  t: Translation,
  table: Target,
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
  return `SELECT ${values.join(", ")} FROM (WITH "~new"(${names.join(", ")}) AS (${query.sql}) SELECT * FROM "~new") WHERE true`;
}

/** The update part of an INSERT, which may name the row that was not inserted. */
function onDuplicate(t: Translation, table: Target, insert: Insert): string {
  const scope = new Scope(t.outer);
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
  const assigned = assignments(t, scope, source, table, insert.onDuplicate!);
  const { sets, changed } = assigned;
  const updating = (filter: string) =>
    conflicts(table.definition)
      .map((target) => ` ON CONFLICT${target} DO UPDATE SET ${sets.join(", ")}`)
      .map((sql) => `${sql} WHERE ${afterSteps(assigned, filter)}`)
      .join("");
  if (t.lasting) return updating(changed);
  const counted = table.definition.columns.find((column) => column.autoIncrement);
  const updated = t.call("note_updated", counted ? columnSql(source, counted) : "NULL", changed);
  return updating(
    isSeenByTriggers(t, table) ? updated : `CASE WHEN ${changed} THEN ${updated} END`,
  );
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
  { schema, definition }: Target,
  { query, columns }: Insert,
): Omit<Source, "sql">[] {
  if (query?.kind !== "select" || query.group || query.distinct || !query.from) return [];
  const { from, items } = query;
  const scope = new Scope(t.outer);
  if (query.with) translateWith(t, query, scope);
  translateSource(t, from, scope);
  const isTable =
    from.kind === "table" &&
    (from.schema || !scope.commonTable(from.name)) &&
    t.touch(from).table.kind === "table";
  const isChanged = triggersOf(t, schema, definition).some(({ event }) => event === "INSERT");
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
  /** Triggers read what the rows before can have left. */
  readsTables: boolean;
  /** What is assigned, by the names of the columns. */
  values: Map<string, Piece>;
  /** What is worked out before, each once and in this order. */
  steps?: string[];
}

/** Whether it matters how often and in which order values are worked out. */
const areInTurn = (t: Translation, nodes: Assignment[]) =>
  !t.lasting && nodes.some(({ value }) => setsVariable(value));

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
  const triggers = rowTriggers(t, table, "UPDATE");
  const values = new Map<string, Piece>();
  const isInTurn = areInTurn(t, nodes);
  const steps: string[] = [];
  for (const node of nodes) {
    const [column, sql] = assigned(t, scope, triggers ?? table, node, true);
    if (sql === undefined) continue;
    const name = quoteText(`~set ${steps.length}`);
    if (isInTurn) steps.push(t.call("set_variable", name, sql));
    const value = { sql: isInTurn ? t.call("variable", name) : `(${sql})`, type: column.type };
    values.set(column.name, value);
    // Later assignments see the new value.
    scope.changed.set(columnSql(source, column), value);
  }
  return { ...settingAll(t, source, table, values, triggers), steps };
}

/** A column with its new value; a generated one has none, but DEFAULT may name it. */
function assigned(
  t: Translation,
  scope: Scope,
  { definition }: Pick<Target, "definition">,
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

/** Adds what triggers and ON UPDATE make of the assigned values. */
function settingAll(
  t: Translation,
  source: Source,
  table: Target,
  values: Map<string, Piece>,
  triggers?: RowTriggers,
): Assigned {
  const changed = triggers?.update(
    (column) => values.get(column.name) ?? { sql: columnSql(source, column), type: column.type },
    source,
  );
  const all = new Map([...values, ...(changed ?? [])]);
  const differences = [...all].map(
    ([name, { sql }]) => `${columnSql(source, { name })} COLLATE BINARY IS NOT ${sql}`,
  );
  // Asking whether a value differs works it out once more.
  const isKnown = differences.length > 0 && !differences.some(leavesVariable);
  const changes = isKnown ? `(${differences.join(" OR ")})` : "true";
  const sets = [...all].map(([name, { sql }]) => `${quoteName(name)} = ${sql}`);
  for (const column of table.definition.columns) {
    if (column.updatedNow && !all.has(column.name)) {
      const now = { kind: "now" as const, digits: column.type.length ?? 0 };
      const time = defaultOf(t, { ...column, default: now }, 1, true);
      const before = columnSql(source, column);
      sets.push(`${quoteName(column.name)} = CASE WHEN ${changes} THEN ${time} ELSE ${before} END`);
    }
  }
  const readsTables = [...(changed?.values() ?? [])].some(({ sql }) => sql.includes("SELECT"));
  return { sets, changed: changes, values: all, readsTables };
}

const isSeenByTriggers = (t: Translation, { schema, definition }: Target) =>
  !t.lasting && triggersOf(t, schema, definition).some(({ event }) => event === "UPDATE");

/** Lets an UPDATE write every row that it finds, and count those that change. */
function writingAll(t: Translation, { changed, ...all }: Assigned, where = "true"): Assigned {
  return { ...all, changed: `CASE WHEN ${where} THEN ${t.call("note_changed", changed)} END` };
}

/** Of several rows that change the same one, the first counts. */
function keptRows(place: number, sql: string, columns: string[] = []): KeptRows {
  const list = ['"~id" INT PRIMARY KEY', ...columns].join(", ");
  return { table: `temp."~new ${place}"`, columns: `(${list}) WITHOUT ROWID`, sql };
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
  const source = scope.add(
    {
      name,
      schema: alias ? undefined : table.schema,
      columns: tableColumns(table.definition, t),
      read,
      part,
    },
    t.lasting ? table.definition.name : undefined,
  );
  t.named.set(source.sql.slice(1, -1), table);
  return { source, sql: t.lasting ? table.sql : `${table.sql} AS ${source.sql}` };
}

export function translateUpdate(t: Translation, update: Update): TranslatedChange {
  t.changes = true;
  t.lenient = update.ignore;
  const scope = new Scope(t.outer);
  const common = update.with ? translateWith(t, update, scope) : "";
  if (update.source.kind !== "table") return updateJoined(t, update, scope, common);
  const table = targetTable(t, update.source, "UPDATE", columnsOf(update.assignments));
  const { source, sql } = addTarget(t, scope, table, update.source.alias);
  const other = update.assignments.find(({ path }) => !scope.means(path));
  if (other) throw serverError("unknownColumn", other.path.join("."), "field list");
  scope.clause = "where clause";
  const where = update.where && condition(t, scope, update.where);
  const chosen = chosenRows(t, scope, table, source, sql, where, update);
  const isIgnoring = update.ignore && !t.lasting;
  const writesAll = isSeenByTriggers(t, table);
  const isInTurn = areInTurn(t, update.assignments);
  const id = () => `${source.sql}.${rowNumber(table.definition)}`;
  const order =
    update.order || isIgnoring || writesAll || isInTurn
      ? (isInTurn && !update.order ? ` ORDER BY ${id()}` : translateOrder(t, scope, update.order)) +
        (update.limit ? translateLimit(t, scope, { count: update.limit }) : "")
      : undefined;
  scope.clause = "field list";
  const assigned = assignments(t, scope, source, table, update.assignments);
  const { sets, changed } = writesAll ? writingAll(t, assigned, chosen ?? where) : assigned;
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
  const change = {
    table,
    writesAll,
    sql: updating(filter, update.ignore && t.lasting ? "OR IGNORE " : ""),
    candidates: candidatesOf(filter),
  };
  const isByRow = isInTurn || assigned.readsTables;
  if (order === undefined || !(update.order || isIgnoring || isByRow)) return change;
  const rows = `${common}SELECT ${id()} FROM ${sql}${and(where)}${order}`;
  // They are found already, whatever becomes of the condition meanwhile.
  const found = afterSteps(assigned, (writesAll ? writingAll(t, assigned) : assigned).changed);
  if (!isIgnoring) {
    return { ...change, ordered: { rows, isInTurn, sql: updating(and(`${id()} = $row`, found)) } };
  }
  const chosenFilter = and(`${id()} IN ${boundRows}`, found);
  return {
    ...change,
    ignoring: {
      rows,
      sql: updating(chosenFilter),
      silent: updating(chosenFilter, "OR IGNORE "),
      candidates: candidatesOf(and(`${id()} IN ${boundRows}`)),
      isOrdered: isByRow || (update.order !== undefined && mayCollide(table.definition, assigned)),
    },
  };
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
  if (t.lasting && owners.length > 1) {
    throw serverError("notSupported", "UPDATE of several tables in a trigger");
  }
  scope.clause = "where clause";
  const where = update.where && condition(t, scope, update.where);
  scope.clause = "field list";
  // Several tables are changed one after the other, but from rows that were read before the first.
  const changes = owners.map((owner, place): TranslatedChange => {
    const nodes = update.assignments.filter(({ path }) => ownerOf(scope, path) === owner);
    const node = tableBehind(t, scope, update.source, owner);
    if (!node) throw serverError("notUpdatableView", owner.name, "UPDATE");
    const table = targetTable(t, node, "UPDATE", columnsOf(nodes));
    const id = rowNumber(table.definition);
    const triggers = rowTriggers(t, table, "UPDATE");
    const values = new Map<string, Piece>();
    const found = nodes.flatMap((one, index) => {
      const [column, sql] = assigned(t, scope, triggers ?? table, one);
      if (sql === undefined) return [];
      values.set(column.name, { sql: `"~new"."~${index}"`, type: column.type });
      return { name: `"~${index}"`, sql };
    });
    const list = [{ name: '"~id"', sql: `${owner.sql}.${id}` }, ...found];
    const query = `SELECT ${list.map(({ name, sql }) => `${sql} AS ${name}`).join(", ")} FROM ${from}${and(where)}`;
    const keep = keptRows(
      place,
      common + query,
      found.map(({ name }) => name),
    );
    // Triggers know their tables by no other name.
    const target = t.lasting ? table.sql : '"~target"';
    const columns = tableColumns(table.definition, t);
    const source = { name: owner.name, sql: target, columns };
    const all = settingAll(t, source, table, values, triggers);
    const isSame = `${target}.${id} = "~new"."~id"`;
    const writesAll = isSeenByTriggers(t, table);
    const { sets, changed } = writesAll ? writingAll(t, all, isSame) : all;
    const updating = (more?: string, conflict = "") =>
      `UPDATE ${conflict}${table.sql}${t.lasting ? "" : ` AS ${target}`} SET ${sets.join(", ")} ` +
      `FROM ${t.lasting ? `(${query})` : keep.table} AS "~new"${and(isSame, more, changed)}`;
    if (t.lasting) return { table, sql: updating(undefined, update.ignore ? "OR IGNORE " : "") };
    const rows = (more?: string) => ({
      columns: columns.map(({ name }) => name),
      sql:
        `SELECT ${columns.map((column) => all.values.get(column.name)?.sql ?? columnSql(source, column)).join(", ")} ` +
        `FROM ${table.sql} AS ${target} JOIN ${keep.table} AS "~new"${and(isSame, more)}`,
    });
    const isChosen = `"~new"."~id" IN ${boundRows}`;
    return {
      table,
      writesAll,
      sql: updating(),
      keep,
      candidates: rows(),
      ignoring: update.ignore
        ? {
            rows: `SELECT "~id" FROM ${keep.table}`,
            sql: updating(isChosen),
            silent: updating(isChosen, "OR IGNORE "),
            candidates: rows(isChosen),
          }
        : undefined,
    };
  });
  return changes.reduceRight((next, change) => ({ ...change, next }));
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
  const scope = new Scope(t.outer);
  const common = change.with ? translateWith(t, change, scope) : "";
  if (change.source.kind === "table" && !change.targets) {
    const table = targetTable(t, change.source, "DELETE");
    const { source, sql } = addTarget(t, scope, table, change.source.alias);
    scope.clause = "where clause";
    const where = change.where && condition(t, scope, change.where);
    const chosen = chosenRows(t, scope, table, source, sql, where, change);
    const deleting = `${common}DELETE FROM ${sql}`;
    const all = { table, sql: deleting + and(chosen ?? where) };
    if (!change.ignore || t.lasting) return all;
    const id = `${source.sql}.${rowNumber(table.definition)}`;
    const one = `${deleting} WHERE ${id} IN ${boundRows}`;
    const rows = `${common}SELECT ${id} FROM ${sql}${and(chosen ?? where)}`;
    return { ...all, ignoring: { rows, sql: one, silent: one } };
  }
  const from = translateSource(t, change.source, scope);
  scope.clause = "where clause";
  const where = change.where && condition(t, scope, change.where);
  const targets = change.targets ?? [];
  if (t.lasting && targets.length > 1) {
    throw serverError("notSupported", "DELETE from several tables in a trigger");
  }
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
    if (t.lasting) return { table, sql: deleting(`(${query})`) };
    const keep = keptRows(place, query);
    const rows = `SELECT "~id" FROM ${keep.table}`;
    const one = deleting(boundRows);
    const ignoring = change.ignore ? { rows, sql: one, silent: one } : undefined;
    return { table, sql: deleting(`(${rows})`), keep, ignoring };
  });
  return changes.reduceRight((next, change) => ({ ...change, next }));
}
