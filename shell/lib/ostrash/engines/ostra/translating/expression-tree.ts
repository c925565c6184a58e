import type { Expression, Query, Window } from "../reading/syntax";

/** A query that cannot answer more than one row by its very form. */
export function hasOneRow(query: Query): boolean {
  if (query.limit?.count.kind === "literal" && Number(query.limit.count.value) <= 1) return true;
  return (
    query.kind === "select" &&
    !query.group &&
    (!query.from || query.items.some(({ expression: item }) => isAggregate(item)))
  );
}

export const aggregates = new Set(
  (
    "COUNT SUM AVG MIN MAX GROUP_CONCAT BIT_AND BIT_OR BIT_XOR STD STDDEV STDDEV_POP STDDEV_SAMP " +
    "VARIANCE VAR_POP VAR_SAMP JSON_ARRAYAGG JSON_OBJECTAGG"
  ).split(" "),
);

/** Whether an expression sums up rows. */
export const isAggregate = (node: Expression): boolean =>
  (node.kind === "call" && aggregates.has(node.name) && !node.over) ||
  children(node).some(isAggregate);

export const hasWindow = (node: Expression): boolean =>
  (node.kind === "call" && node.over !== undefined) || children(node).some(hasWindow);

/** The user's variables in which an expression leaves something. A condition can have thousands of parts. */
export function variablesSet(expression: Expression): string[] {
  const all = [expression];
  for (const node of all) for (const child of children(node)) all.push(child);
  return all.flatMap((node) => (node.kind === "assign" ? [node.name] : []));
}

/** Whether an expression names a column, as far as its own parts tell: a sub-query may. */
export function namesColumn(node: Expression): boolean {
  const isOpen = ["column", "default", "exists", "query", "quantified"].includes(node.kind);
  return (
    isOpen || (node.kind === "in" && !Array.isArray(node.list)) || children(node).some(namesColumn)
  );
}

/** The columns that an expression names, without those in its sub-queries. */
export const columnsIn = (node: Expression): string[][] =>
  node.kind === "column" ? [node.path] : children(node).flatMap(columnsIn);

/** The columns that a part of a statement names, with those in its sub-queries. */
export function columnsWithin(part: unknown): string[][] {
  if (part === null || typeof part !== "object" || ArrayBuffer.isView(part)) return [];
  const node = part as Expression;
  return node.kind === "column" ? [node.path] : Object.values(node).flatMap(columnsWithin);
}

/** The same text for expressions that differ only in their places, or in the letters of their names. */
export function formOf(node: Expression, nameOf?: (column: Expression) => unknown): string {
  return JSON.stringify(node, (key, value) => {
    if (["start", "end", "nameStart", "nameEnd"].includes(key)) return undefined;
    if (key === "path") return value.map((name: string) => name.toLowerCase());
    if (typeof value === "bigint") return String(value);
    return value?.kind === "column" ? (nameOf?.(value) ?? value) : value;
  });
}

/** The sub-query that an expression asks. */
export function queryIn(node: Expression): Query | undefined {
  if (node.kind === "in") return Array.isArray(node.list) ? undefined : node.list;
  return "query" in node ? node.query : undefined;
}

export const hasQuery = (node: Expression): boolean =>
  queryIn(node) !== undefined || children(node).some(hasQuery);

/** What a window is made by. */
export const childrenOfWindow = ({ order, partition }: Window): Expression[] => [
  ...partition,
  ...order.map(({ expression }) => expression),
];

/** The expressions that one is made of; those of sub-queries belong to them. */
export function children(node: Expression): Expression[] {
  switch (node.kind) {
    case "call": {
      const { arguments: args, order = [], over } = node;
      const own = [...args, ...order.map(({ expression }) => expression)];
      return typeof over === "object" ? [...own, ...childrenOfWindow(over)] : own;
    }
    case "match":
      return [...node.columns, node.search];
    case "interval":
      return [node.amount];
    case "quantified":
      return [node.operand];
    case "unary":
    case "is":
    case "cast":
    case "collate":
      return [node.operand];
    case "binary":
      return [node.left, node.right];
    case "between":
      return [node.operand, node.low, node.high];
    case "in":
      return [node.operand, ...(Array.isArray(node.list) ? node.list : [])];
    case "like":
    case "regexp":
      return [node.operand, node.pattern];
    case "case":
      return [
        ...(node.operand ? [node.operand] : []),
        ...node.branches.flatMap(({ when, result }) => [when, result]),
        ...(node.otherwise ? [node.otherwise] : []),
      ];
    case "row":
      return node.items;
    case "assign":
      return [node.value];
    default:
      return [];
  }
}
