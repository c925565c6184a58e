import type { Expression, OrderItem, Query, QueryTail, Select } from "../reading/syntax";
import { aggregates } from "./expression-tree";
import { itemName } from "./queries";
import { sameName } from "./scope";
import type { Translation } from "./translation";

type Grouped = Select & QueryTail;

const nowhere = { start: 0, end: 0 };
const nothing: Expression = { kind: "literal", type: "null", value: null, ...nowhere };

/**
 * GROUP BY … WITH ROLLUP as a union: the groups themselves, then the same with one column less
 * each, down to the total. SQLite has no subtotals of its own.
 */
export function withSubtotals(t: Translation, query: Grouped): Query {
  const group = query.group ?? [];
  const text = (node: Expression) => t.sourceText.slice(node.start, node.end).toLowerCase();
  const names = query.items.map((item) => item.alias ?? itemName(t, item.expression));
  const isNamed = (item: Expression, name: string) =>
    item.kind === "column" && item.path.length === 1 && sameName(item.path[0], name);

  // What the list does not hold is worked out with each group, to sort by it afterwards.
  const isListed = (item: Expression) =>
    item.kind === "literal" || names.some((name) => isNamed(item, name));
  const hidden = (query.order ?? [])
    .filter((item) => !isListed(item.expression))
    .map((item, index) => ({ item, alias: `~order${index}` }));
  const order = query.order?.map((item) => {
    const alias = hidden.find((one) => one.item === item)?.alias;
    return alias === undefined ? item : { ...item, expression: columnNamed(alias) };
  });

  const level = (count: number): Query => {
    const [kept, gone] = [group.slice(0, count), group.slice(count)];
    const isIn = (list: Expression[]) => (node: Expression) =>
      list.some((item) => text(item) === text(node));
    const summedUp = { isKept: isIn(kept), isGone: isIn(gone) };
    const items = query.items.map(({ expression }, index) => ({
      alias: names[index],
      expression: gone.some((item) => isNamed(item, names[index]))
        ? nothing
        : withoutGroups(expression, summedUp),
    }));
    const sorting = hidden.map(({ item, alias }) => ({
      alias,
      expression: withoutGroups(item.expression, summedUp),
    }));
    const { order: _, limit: __, rollup: ___, ...rest } = query;
    return {
      ...rest,
      items: [...items, ...sorting],
      having: withoutGroups(query.having, summedUp),
      group: count > 0 ? kept : [nothing],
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
    items:
      hidden.length > 0
        ? names.map((name) => ({ expression: columnNamed(name) }))
        : [{ expression: { kind: "star", path: [], ...nowhere } }],
    from: { kind: "derived", query: all, alias: "~query", columns: [] },
    windows: [],
    order:
      order ??
      subtotalsLast(
        group,
        names,
        (item, index) =>
          isNamed(item, names[index]) || text(item) === text(query.items[index].expression),
      ),
    limit: query.limit,
    ...nowhere,
  };
}

const columnNamed = (name: string): Expression => ({ kind: "column", path: [name], ...nowhere });

/** Each subtotal follows the rows that it sums up. */
function subtotalsLast(
  group: Expression[],
  names: string[],
  isItem: (item: Expression, index: number) => boolean,
): OrderItem[] {
  return group.flatMap((item) => {
    const name = names.find((_, index) => isItem(item, index));
    if (name === undefined) return [];
    const column = columnNamed(name);
    const isTotal: Expression = {
      kind: "is",
      operand: column,
      test: "NULL",
      not: false,
      ...nowhere,
    };
    return [isTotal, column].map((expression) => ({ expression, descending: false }));
  });
}

/** What GROUP BY names: what the rows of a level are still grouped by, and what they are summed up over. */
interface Level {
  isKept(node: Expression): boolean;
  isGone(node: Expression): boolean;
}

/** The expression with NULL in the place of each column that is summed up over. */
function withoutGroups<Node>(node: Node, level: Level): Node {
  if (Array.isArray(node)) return node.map((item) => withoutGroups(item, level)) as Node;
  if (node === null || typeof node !== "object" || node instanceof Uint8Array) return node;
  const expression = node as unknown as Expression;
  if (expression.kind === "call" && expression.name === "GROUPING") {
    // A bit for each argument, the last one lowest.
    const value = expression.arguments.reduce(
      (bits, argument) => bits * 2 + Number(level.isGone(argument)),
      0,
    );
    return { kind: "literal", type: "integer", value, ...nowhere } as Node;
  }
  if (expression.kind === "call" && aggregates.has(expression.name)) return node;
  if (expression.kind !== undefined) {
    // It can be made of a column that is gone, as in GROUP BY YEAR(day), day.
    if (level.isKept(expression)) return node;
    if (level.isGone(expression)) return nothing as Node;
  }
  const entries = Object.entries(node).map(([key, value]) => [key, withoutGroups(value, level)]);
  return Object.fromEntries(entries) as Node;
}
