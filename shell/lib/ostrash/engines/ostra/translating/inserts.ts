import { serverError } from "../errors";
import { kept, shown } from "../pieces/stamps";
import { mayDiffer, type Piece, quoteName, type Translation } from "../pieces/translation";
import type { Expression, Insert } from "../reading/syntax";
import type { ColumnDefinition } from "../types/definitions";
import {
  and,
  boundRows,
  columnsOf,
  findColumn,
  rowNumber,
  rowNumberColumn,
  type Target,
  type TranslatedChange,
  targetTable,
} from "./changes";
import { defaultOf, stored } from "./column-values";
import { namesColumn } from "./expression-tree";
import { afterSteps, expression, workedOutBefore } from "./expressions";
import { translateQuery } from "./queries";
import { Scope } from "./scope";
import { columnsBefore, triggersOf } from "./triggers";
import { meetingRow, onDuplicate, updateFound } from "./upserts";

/** `passes` says that the rows go to the table one at a time. */
type NewRowTarget = Target & { passes: boolean };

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
    insert.replace ||
    triggersOf(t, found, "INSERT").length > 0 ||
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
  const isCounted =
    counted !== undefined &&
    counted === rowNumberColumn(definition) &&
    !given.includes(counted) &&
    !insert.onDuplicate &&
    !insert.ignore &&
    !passes;
  if (counted && !isCounted) t.counter = { table: found, column: counted };
  const { keptValues } = t;
  const values = insert.rows
    ? `VALUES ${insert.rows.map((row, index) => insertedRow(t, table, columns, row.length === 0 ? [] : given, row, index + 1)).join(", ")}`
    : insertedQuery(t, table, columns, given, insert);
  // Of a single row behind VALUES SQLite works out the number last, but steps can stand there.
  const isStepped = insert.rows?.length === 1 && t.keptValues > keptValues;
  const rows = isStepped ? `SELECT * FROM (${values}) WHERE true` : values;
  return passes
    ? passingInsert(t, insert, found, table, columns, rows)
    : { ...insertTogether(t, insert, table, columns, rows), isCounted };
}

/** The rows go to the table one at a time. */
function passingInsert(
  t: Translation,
  insert: Insert,
  /** Without what triggers make of it for those who write. */
  found: Target,
  table: NewRowTarget,
  columns: ColumnDefinition[],
  rows: string,
): TranslatedChange {
  const given = columns.map((_, index) => `$value${index}`);
  const values = columns.map(({ type }, index) => kept(t, given[index], type));
  const update = insert.onDuplicate && updateFound(t, table, columns, insert);
  const { ignore, query, replace } = insert;
  const meeting = update || replace ? meetingRow(t, table) : "";
  const change: TranslatedChange = {
    table: found,
    event: "INSERT",
    sql: rows,
    candidates: { columns: columns.map(({ name }) => name), sql: `SELECT ${given.join(", ")}` },
    passing: {
      id: rowNumber(table.definition),
      ignore,
      replace,
      adding: `INSERT INTO ${table.sql} (${listOf(columns)}) VALUES (${values.join(", ")})${meeting}`,
      update,
    },
  };
  const isPlain = replace && triggersOf(t, found, "INSERT", "DELETE").length === 0;
  return query && isPlain ? replacedTogether(t, change, columns) : change;
}

/** The rows come at once, but for those that IGNORE leaves out. */
function insertTogether(
  t: Translation,
  insert: Insert,
  table: NewRowTarget,
  columns: ColumnDefinition[],
  rows: string,
): TranslatedChange {
  const names = columns.map(({ name }) => name);
  const update = insert.onDuplicate ? onDuplicate(t, table, insert) : "";
  // What becomes of a row that is there may be refused as well.
  const candidatesOf = (sql: string) => (update ? undefined : { columns: names, sql });
  const target = `${table.sql} AS ${quoteName(table.definition.name)} (${listOf(columns)})`;
  const inserting = (rows: string, conflict = "") =>
    `INSERT ${conflict}INTO ${target} ${rows}${update}`;
  const keep = keptNewRows(rows, names.length);
  const chosen = `SELECT ${keep.names} FROM ${keep.table} WHERE rowid IN ${boundRows}`;
  return {
    table,
    event: "INSERT",
    sets: insert.onDuplicate && columnsOf(insert.onDuplicate),
    sql: inserting(rows),
    candidates: candidatesOf(rows),
    byRow: insert.ignore
      ? {
          keep,
          rows: `SELECT rowid FROM ${keep.table}`,
          sql: inserting(chosen),
          silent: inserting(chosen, "OR IGNORE "),
          candidates: candidatesOf(chosen),
        }
      : undefined,
  };
}

const listOf = (columns: ColumnDefinition[]) =>
  columns.map(({ name }) => quoteName(name)).join(", ");

/** New rows that are worked out once, however often they are tried. */
function keptNewRows(sql: string, count: number) {
  const table = 'temp."~new"';
  const names = Array.from({ length: count }, (_, index) => `"~${index}"`).join(", ");
  return { table, columns: `(${names})`, sql, names };
}

/** Says how all rows of a REPLACE come at once, unless SQLite itself works out what a key of theirs holds. */
function replacedTogether(
  t: Translation,
  change: TranslatedChange,
  columns: ColumnDefinition[],
): TranslatedChange {
  const { definition, sql: target } = change.table;
  const keep = keptNewRows(change.sql, columns.length);
  const id = rowNumber(definition);
  const values = new Map(
    columns.map(({ name, type }, index) => [name, kept(t, `"~new"."~${index}"`, type)]),
  );
  const keys = definition.keys.filter(
    ({ parts, unique }) => unique && parts.every(({ length }) => !length),
  );
  if (!keys.every(({ parts }) => parts.every(({ column }) => values.has(column ?? "")))) {
    return change;
  }
  const met = keys.map(({ parts }) => {
    const same = parts.map(({ column }) => `old.${quoteName(column!)} = ${values.get(column!)}`);
    return `SELECT old.${id} FROM ${keep.table} AS "~new" CROSS JOIN ${target} AS old${and(...same)}`;
  });
  const given = columns.map(({ autoIncrement, name }) => {
    const value = values.get(name)!;
    return autoIncrement ? t.call("next_auto_value", value) : value;
  });
  return {
    ...change,
    keep,
    sql: `SELECT ${keep.names} FROM ${keep.table}`,
    passing: {
      ...change.passing!,
      together: {
        removing: `DELETE FROM ${target} WHERE ${id} IN (${met.join(" UNION ALL ")})`,
        adding: `INSERT INTO ${target} (${listOf(columns)}) SELECT ${given.join(", ")} FROM ${keep.table} AS "~new"`,
      },
    },
  };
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
  for (const [index, column] of given.entries()) {
    if (column.generated && row[index].kind !== "default") {
      throw serverError("generatedColumn", column.name, table.definition.name);
    }
  }
  // DEFAULT alone says no more than a column that is left out.
  const isSaid = (node: Expression) => node.kind !== "default" || node.path !== undefined;
  const said = row.filter(isSaid);
  const value = (column: ColumnDefinition, index: number, scope: Scope) => {
    const node = said[index];
    if (node.kind === "default") {
      return defaultOf(t, findColumn(table.definition, node.path!.at(-1)!), number, true, scope);
    }
    const piece = expression(t, scope, node);
    return column.autoIncrement
      ? autoValue(t, table, column, piece)
      : stored(t, piece, column, number);
  };
  const columnsSaid = given.filter((_, index) => isSaid(row[index]));
  const isPlain = !said.some(namesColumn);
  return `(${newRow(t, table, columns, columnsSaid, value, number, isPlain).join(", ")})`;
}

/** The values of all columns. Those that are given can name those before them, and all can name defaults. */
export function newRow(
  t: Translation,
  table: NewRowTarget,
  columns: ColumnDefinition[],
  given: ColumnDefinition[],
  value: (column: ColumnDefinition, index: number, scope: Scope) => string,
  number = 1,
  isPlain = false,
): string[] {
  const scope = new Scope();
  scope.target = table.definition;
  const areNamed = !isPlain || columns.some((column) => column.default?.kind === "expression");
  const values = new Map<ColumnDefinition, Piece>();
  const steps: string[] = [];
  /** Answers what works the value out, unless another one that names the column has done so before. */
  const add = (column: ColumnDefinition, make: () => string) => {
    if (!areNamed || column.autoIncrement) return () => values.set(column, { sql: make() });
    const name = column.name.toLowerCase();
    const workOut = () => {
      const known = values.get(column);
      if (known) return known;
      // No value can need itself.
      scope.aliases.delete(name);
      const piece = t.telling((): Piece => ({ sql: make() }));
      values.set(column, piece);
      scope.aliases.set(name, alias);
      return piece;
    };
    const alias = {
      type: column.type,
      get sql() {
        const piece = workOut();
        // Worked out twice, it would warn twice or be another value.
        if (mayDiffer(piece) || piece.effects?.warns) {
          const { known, step } = workedOutBefore(t, piece);
          steps.push(step);
          Object.assign(piece, known, { effects: undefined });
        }
        return shown(t, `(${piece.sql})`, column.type);
      },
    };
    scope.aliases.set(name, alias);
    return workOut;
  };
  const defaults = columns
    .filter((column) => !given.includes(column))
    .map((column) =>
      add(column, () =>
        column.autoIncrement
          ? nextNumber(t, table, column)
          : defaultOf(t, column, number, false, scope),
      ),
    );
  for (const [index, column] of given.entries()) add(column, () => value(column, index, scope))();
  for (const workOut of defaults) workOut();
  const row = columns.map((column) => seen(t, table, column, values.get(column)!.sql));
  // SQLite works out a row from left to right.
  return row.map((sql, index) => (index === 0 ? afterSteps(steps, sql) : sql));
}

const nextNumber = (t: Translation, table: NewRowTarget, column: ColumnDefinition) =>
  autoValue(t, table, column, { sql: "NULL", constant: null });

/** Triggers see TIMESTAMPs by the session's clock. */
const seen = (t: Translation, { passes }: NewRowTarget, { type }: ColumnDefinition, sql: string) =>
  passes ? shown(t, sql, type) : sql;

/** NULL asks for the next number, and so does what becomes 0 unless the SQL mode says otherwise. */
function autoValue(
  t: Translation,
  table: NewRowTarget,
  column: ColumnDefinition,
  piece: Piece,
): string {
  const { constant } = piece;
  const given = constant === null ? "NULL" : stored(t, piece, column, 1);
  const isZero = constant !== null && !(Number(constant) >= 1);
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
  const all = newRow(t, table, columns, given, (column, index) => {
    const { declared, type } = query.columns[index];
    t.note(query.effects);
    const piece: Piece = { sql: names[index], type, declared };
    return column.autoIncrement ? autoValue(t, table, column, piece) : stored(t, piece, column, 1);
  });
  return `SELECT ${all.join(", ")} FROM (WITH "~new"(${names.join(", ")}) AS (${query.sql}) SELECT * FROM "~new") WHERE true`;
}
