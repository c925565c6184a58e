import { serverError } from "../errors";
import type { Translation } from "../pieces/translation";
import type {
  Expression,
  FunctionCall,
  OrderItem,
  Query,
  QueryTail,
  Select,
} from "../reading/syntax";
import { sameName } from "../types/names";
import { aggregates, columnsIn, formOf, hasWindow, queryIn } from "./expression-tree";
import { itemName, position } from "./queries";
import type { Scope } from "./scope";

type Grouped = Select & QueryTail;

const nowhere = { start: 0, end: 0 };
const nothing: Expression = { kind: "literal", type: "null", value: null, ...nowhere };

/**
 * GROUP BY … WITH ROLLUP as a union: the groups themselves, then the same with one column less
 * each, down to the total. SQLite has no subtotals of its own.
 */
export function withSubtotals(
  t: Translation,
  query: Grouped,
  /** The same without subtotals, which tells what it means. */
  scope: Scope,
): Query {
  // Its sub-queries can have columns of the same names.
  const { namedWithin, sumsWithin } = scope;
  const ordering = (query.order ?? []).map(({ expression }) => expression);
  if ([...query.items.map(({ expression }) => expression), ...ordering].some(hasWindow)) {
    throw serverError("notSupported", "window functions over the rows of WITH ROLLUP");
  }
  const names = query.items.map(({ alias, expression }) => {
    const name = alias ?? itemName(t, expression);
    if (alias === undefined && expression.kind !== "column") t.spellName(expression, name);
    return name;
  });
  // Two columns can have one name, which the outer query must tell apart.
  const aliases = names.map((name, index) =>
    names.findIndex((one) => sameName(one, name)) === index ? name : `${name}~${index}`,
  );
  const group = (query.group ?? []).map((item): Grouping => {
    const place = position(item, query.items.length);
    // A name means a column first, so that COALESCE(city, 'all') AS city is grouped by the city.
    const index = place
      ? Number(place) - 1
      : query.items.findIndex(
          ({ expression }, at) =>
            isNamed(item, names[at]) && !isSame(item, expression) && !scope.column([names[at]]),
        );
    const value = query.items[index]?.expression ?? item;
    // GROUPING may be asked by its name, too, unless that means a column.
    const isName = place && scope.find([names[index]]).length === 0;
    return { item: isName ? columnNamed(names[index]) : item, value };
  });

  // What the list does not hold is worked out with each group, to sort by it afterwards.
  const isListed = (item: Expression) =>
    item.kind === "literal" || names.some((name) => isNamed(item, name));
  const sorting = query.order ?? (query.distinct ? [] : subtotalsLast(group));
  const hidden = sorting
    .filter((item) => !(query.order && isListed(item.expression)))
    .map((item, index) => ({ item, alias: `~order${index}` }));
  const order = sorting.map((item): OrderItem => {
    const alias = hidden.find((one) => one.item === item)?.alias;
    if (alias === undefined) return item;
    // Whether DISTINCT leaves it one value, the query without subtotals has told.
    const value = [columnNamed(alias)];
    return {
      ...item,
      expression: { kind: "call", name: "ANY_VALUE", arguments: value, ...nowhere },
    };
  });

  const level = (count: number): Query => {
    const [kept, gone] = [group.slice(0, count), group.slice(count)];
    const isIn = (list: Grouping[]) => (node: Expression, isWithin?: boolean) =>
      (!isWithin || columnsIn(node).every((path) => namedWithin.has(path))) &&
      list.some(
        ({ item, value }) => (node.kind === "column" && isSame(item, node)) || isSame(value, node),
      );
    const summedUp = { isKept: isIn(kept), isGone: isIn(gone), sumsWithin };
    const items = query.items.map(({ expression }, index) => ({
      alias: aliases[index],
      expression: withoutGroups(expression, summedUp),
    }));
    const keys = hidden.map(({ item, alias }) => ({
      alias,
      expression: withoutGroups(item.expression, summedUp),
    }));
    const { order: _, limit: __, rollup: ___, ...rest } = query;
    return {
      ...rest,
      items: [...items, ...keys],
      having: withoutGroups(query.having, summedUp),
      group: count > 0 ? kept.map(({ value }) => value) : [nothing],
      ...nowhere,
    };
  };

  let all = level(group.length);
  for (let count = group.length - 1; count >= 0; count--) {
    all = { kind: "set", operator: "UNION ALL", left: all, right: level(count), ...nowhere };
  }
  return {
    kind: "select",
    distinct: query.distinct,
    items: aliases.map((name, index) => ({ expression: columnNamed(name), alias: names[index] })),
    from: { kind: "derived", query: all, alias: "~query", columns: [] },
    windows: [],
    order,
    limit: query.limit,
    ...nowhere,
  };
}

const isNamed = (item: Expression, name: string) =>
  item.kind === "column" && item.path.length === 1 && sameName(item.path[0], name);

const columnNamed = (name: string): Expression => ({ kind: "column", path: [name], ...nowhere });

/** What GROUP BY names, and the expression that this stands for. */
interface Grouping {
  item: Expression;
  value: Expression;
}

/** Whether two expressions say the same, whether or not their columns are named with their tables. */
function isSame(one: Expression, other: Expression): boolean {
  const [paths, others]: string[][][] = [[], []];
  const form = (node: Expression, columns: string[][]) =>
    formOf(node, (column) => column.kind === "column" && columns.push(column.path));
  return form(one, paths) === form(other, others) && paths.every(isSamePath(others));
}

const isSamePath = (others: string[][]) => (path: string[], index: number) => {
  const length = Math.min(path.length, others[index].length);
  const end = others[index].slice(-length);
  return path.slice(-length).every((name, place) => sameName(name, end[place]));
};

/** Each subtotal follows the rows that it sums up. */
const subtotalsLast = (group: Grouping[]): OrderItem[] =>
  group
    .flatMap(({ value }): Expression[] => [
      { kind: "call", name: "GROUPING", arguments: [value], ...nowhere },
      value,
    ])
    .map((expression) => ({ expression, descending: false }));

/** What GROUP BY names: what the rows of a level are still grouped by, and what they are summed up over. */
interface Level {
  isKept(node: Expression, isWithin?: boolean): boolean;
  isGone(node: Expression, isWithin?: boolean): boolean;
  sumsWithin: Set<FunctionCall>;
}

/** The expression with NULL in the place of each column that is summed up over. */
function withoutGroups<Node>(node: Node, level: Level, isWithin = false): Node {
  if (Array.isArray(node)) return node.map((item) => withoutGroups(item, level, isWithin)) as Node;
  if (node === null || typeof node !== "object" || node instanceof Uint8Array) return node;
  const expression = node as unknown as Expression;
  if (expression.kind === "call" && expression.name === "GROUPING") {
    // A bit for each argument, the last one lowest.
    const value = expression.arguments.reduce((bits, argument, index) => {
      const isGone = level.isGone(argument);
      if (!isGone && !level.isKept(argument)) throw serverError("groupingLoose", index + 1);
      return bits * 2 + Number(isGone);
    }, 0);
    return { kind: "literal", type: "integer", value, ...nowhere } as Node;
  }
  if (expression.kind === "call" && aggregates.has(expression.name)) {
    if (!isWithin || level.sumsWithin.has(expression)) return node;
  }
  if (expression.kind !== undefined) {
    // It can be made of a column that is gone, as in GROUP BY YEAR(day), day.
    if (level.isKept(expression, isWithin)) return node;
    if (level.isGone(expression, isWithin)) return nothing as Node;
  }
  const entries = Object.entries(node).map(([key, value]) => [
    key,
    withoutGroups(value, level, isWithin || value === queryIn(expression)),
  ]);
  return Object.fromEntries(entries) as Node;
}
