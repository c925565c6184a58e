import { serverError } from "../errors";
import { asksForOrder, comparable, comparison } from "../pieces/comparisons";
import { type Piece, type Translation, types } from "../pieces/translation";
import type { Expression, Query } from "../reading/syntax";
import { documentKey } from "./documents";
import { hasOneRow } from "./expression-tree";
import { beside, expression } from "./expressions";
import { translateQuery } from "./queries";
import type { Scope } from "./scope";

/** Compares two values or two rows, each of which may come from a sub-query. */
export function compare(
  t: Translation,
  scope: Scope,
  operator: string,
  left: Expression,
  right: Expression,
): Piece {
  if (left.kind === "row" || right.kind === "row") {
    const [one, other] = [left, right].map((side) =>
      side.kind === "query"
        ? onlyRow(t, scope, side.query)
        : { items: fields(t, scope, side), select: rowSql },
    );
    const sides = comparableRows(t, one.items, other.items, asksForOrder(operator));
    return {
      sql: `(${one.select(sides[0])} ${operator} ${other.select(sides[1])})`,
      type: types.flag,
    };
  }
  const first = expression(t, scope, left);
  const other = beside(t, scope, first, right);
  const one = beside(t, scope, other, left, first);
  const sides = [
    documentKey(scope, left, [other]) ?? one,
    documentKey(scope, right, [one]) ?? other,
  ] as const;
  return { sql: comparison(t, operator, ...sides), type: types.flag };
}

/** The values of a row, or the one that stands alone. */
export function fields(t: Translation, scope: Scope, node: Expression): Piece[] {
  return (node.kind === "row" ? node.items : [node]).map((item) => expression(t, scope, item));
}

export const rowSql = (values: string[]) =>
  values.length > 1 ? `(${values.join(", ")})` : values[0];

/** The columns of a sub-query, and a way to select from it what is made of them. */
export function rowsOf(t: Translation, scope: Scope, query: Query, isSingle?: boolean) {
  const { sql, columns } = translateQuery(t, query, scope, isSingle);
  const names = columns.map((_, index) => `"~${index}"`);
  return {
    items: columns.map(({ type, column }, index): Piece => ({ sql: names[index], type, column })),
    /** With something beside the rows, these are found once for all that it becomes. */
    select: (list: string[], beside = "") =>
      `(WITH "~q"(${names.join(", ")}) AS ${beside && "MATERIALIZED "}(${sql}) SELECT ${list.join(", ")} FROM "~q"${beside})`,
  };
}

/** SQLite would take the first of several rows in silence. */
export function onlyRow(t: Translation, scope: Scope, query: Query) {
  const { items, select } = rowsOf(t, scope, query, true);
  return hasOneRow(query)
    ? { items, select }
    : { items: items.map((item) => ({ ...item, sql: t.call("only_row", item.sql) })), select };
}

/** Brings each pair of values to what SQLite compares in the server's way. */
export function comparableRows(
  t: Translation,
  left: Piece[],
  right: Piece[],
  isOrdered = false,
): [string[], string[]] {
  if (left.length !== right.length) throw serverError("operandColumns", left.length);
  const pairs = left.map((piece, index) => comparable(t, piece, right[index], isOrdered));
  return [pairs.map(([one]) => one), pairs.map(([, other]) => other)];
}
