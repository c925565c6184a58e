import { serverError } from "../errors";
import { shown } from "../pieces/stamps";
import { type Piece, quoteName, type Translation } from "../pieces/translation";
import type { Assignment } from "../reading/syntax";
import type { ColumnDefinition } from "../types/definitions";
import { findColumn, type NewValues, type Target } from "./changes";
import { defaultOf, stored } from "./column-values";
import { namesColumn, variablesSet } from "./expression-tree";
import { afterSteps, expression, workedOutBefore } from "./expressions";
import { besideColumn, columnSql, type Scope, type Source } from "./scope";
import { columnsBefore } from "./triggers";

/** What an UPDATE, or the update part of an INSERT, makes of a row. */
export interface Assigned {
  sets: string[];
  /** True for the rows that get another value; others count as unchanged. */
  changed: string;
  /** What is assigned, by the names of the columns. */
  values: Map<string, Piece>;
  /** The time for each column that tells when its row has changed. */
  times: Map<string, Piece>;
  /** What is worked out before, each once and in this order. */
  steps: string[];
  /** The tables that the values are read of. */
  reads?: string[];
  /** Some value warns or differs whenever it is worked out. */
  isForOnce?: boolean;
}

/** Whether a new value depends on other rows of the table, which can change before its own. */
export const readsTable = ({ reads = [] }: Assigned, table: Target) => reads.includes(table.sql);

/** Whether it matters how often and in which order values are worked out. */
export const areInTurn = (nodes: Assignment[]) => variablesIn(nodes).length > 0;

export const variablesIn = (nodes: Assignment[]) =>
  nodes.flatMap(({ value }) => variablesSet(value));

/** The row and its new values, for triggers to see before they are written. */
export function newValues(
  t: Translation,
  assigned: Assigned,
  source: Source,
  { definition }: Target,
  /** With the conditions that choose the row. */
  from: string,
): NewValues {
  const { times, values } = assigned;
  const before = definition.columns.map(({ name, type }) => ({
    sql: columnSql(source, { name }),
    type,
  }));
  const list = [...before, ...values.values(), ...times.values()]
    .map(({ sql, type }) => shown(t, sql, type))
    .join(", ");
  return {
    columns: [...values.keys()],
    times: [...times.keys()],
    sql: `SELECT ${list} FROM ${from} AND ${afterSteps(assigned.steps, "true")}`,
  };
}

export function assignments(
  t: Translation,
  scope: Scope,
  source: Source,
  table: Target,
  nodes: Assignment[],
  /** The values are worked out again when they are written. */
  isAgain = false,
): Assigned {
  const values = new Map<string, Piece>();
  const isInTurn = areInTurn(nodes);
  t.changing.push(...variablesIn(nodes));
  const steps: string[] = [];
  const reads: string[] = [];
  let isForOnce = false;
  const open = openTable(t, table);
  for (const [index, node] of nodes.entries()) {
    const [column, piece] = assigned(t, scope, open, node, true);
    if (!piece) continue;
    const { effects, sql, type } = piece;
    reads.push(...(effects?.reads ?? []));
    // A default can name columns as well.
    const names = ({ value }: Assignment) => value.kind === "default" || namesColumn(value);
    const isNamed = () => isAgain || nodes.slice(index + 1).some(names);
    // Worked out twice, it would warn twice or be another value. A program may count its runs besides.
    const { isForOnce: varies = false, runsProgram = false, warns = false } = effects ?? {};
    const isOnce = runsProgram || ((warns || (!isInTurn && varies)) && isNamed());
    const isStep = isInTurn || isOnce;
    isForOnce ||= warns || isOnce;
    let value: Piece = { sql: `(${sql})`, type, effects };
    if (isStep) {
      const { known, step } = workedOutBefore(t, value);
      steps.push(step);
      value = { ...known, sql: besideColumn(known.sql, columnSql(source, column)) };
    }
    values.set(column.name, value);
    // Later assignments see the new value.
    scope.changed.set(columnSql(source, column), value);
  }
  return { ...settingAll(t, source, table, values), steps, reads, isForOnce };
}

/** The table for those who write: columns that a trigger fills may arrive empty. */
export function openTable(t: Translation, table: Target): Target {
  const columns = columnsBefore(t, table, "UPDATE");
  return { ...table, definition: { ...table.definition, columns } };
}

/** A column with its new value; a generated one has none, but DEFAULT may name it. */
export function assigned(
  t: Translation,
  scope: Scope,
  { definition }: Target,
  { path, value }: Assignment,
  isOfRow?: boolean,
): [column: ColumnDefinition, value?: Piece] {
  const column = findColumn(definition, path.at(-1)!);
  if (column.generated) {
    if (value.kind === "default") return [column];
    throw serverError("generatedColumn", column.name, definition.name);
  }
  // Only new rows get a number in place of NULL.
  const target = { ...column, autoIncrement: undefined };
  const { type } = column;
  if (value.kind === "default") {
    const source = value.path ? findColumn(definition, value.path.at(-1)!) : target;
    return [column, { sql: defaultOf(t, source, 1, true, scope), type }];
  }
  const piece = expression(t, scope, value);
  const inForm = (): Piece => ({ sql: stored(t, { ...piece, isOfRow }, target, 1) });
  const { effects, sql } = t.telling(inForm);
  // What makes it fit is seldom called, and so does not make it slow.
  const own = effects?.warns ? { ...piece.effects, warns: true } : piece.effects;
  return [column, { sql, type, effects: own }];
}

/** Adds what ON UPDATE makes of the assigned values. */
export function settingAll(
  t: Translation,
  source: Source,
  table: Target,
  values: Map<string, Piece>,
): Assigned {
  const differences = [...values].map(
    ([name, { sql }]) => `${columnSql(source, { name })} COLLATE BINARY IS NOT ${sql}`,
  );
  // Asking whether a value differs works it out once more.
  const isKnown = values.size > 0 && ![...values.values()].some((one) => one.effects?.setsVariable);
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
  return { sets, changed, values, times, steps: [] };
}
