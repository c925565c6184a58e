import { isRecord } from "../../arguments";
import { type MappedColumn, type MappedTable, quoted } from "./mapping";
import { Refusal } from "./refusal";

/** A condition with its values apart: what clients send never becomes part of a statement. */
export interface Condition {
  sql: string;
  values: unknown[];
}

type Operator = (value: unknown, column: string) => Condition;

const compare =
  (operator: string): Operator =>
  (value, column) => ({ sql: `${column} ${operator} ?`, values: [scalar(value)] });

const operators: Record<string, Operator> = {
  $eq: (value, column) => (value === null ? isNull(column) : compare("=")(value, column)),
  $ne: (value, column) =>
    value === null ? { sql: `${column} IS NOT NULL`, values: [] } : compare("<>")(value, column),
  $gt: compare(">"),
  $gte: compare(">="),
  $lt: compare("<"),
  $lte: compare("<="),
  $like: compare("LIKE"),
  $instr: (value, column) => ({ sql: `INSTR(${column}, ?) > 0`, values: [scalar(value)] }),
  $ninstr: (value, column) => ({ sql: `INSTR(${column}, ?) = 0`, values: [scalar(value)] }),
  $null: (_, column) => isNull(column),
  $notnull: (_, column) => ({ sql: `${column} IS NOT NULL`, values: [] }),
  $between: (value, column) => {
    if (!Array.isArray(value) || value.length !== 2) throw wrong("$between needs two values");
    const [low, high] = value.map(scalar);
    return join("AND", [
      ...(low === null ? [] : [compare(">=")(low, column)]),
      ...(high === null ? [] : [compare("<=")(high, column)]),
    ]);
  },
};

const isNull = (column: string): Condition => ({ sql: `${column} IS NULL`, values: [] });

/** Turns a client's filter into a condition on the table with that alias. */
export function conditionOf(filter: unknown, table: MappedTable, alias: string): Condition {
  if (!isRecord(filter)) throw wrong("it must be a record");
  return join(
    "AND",
    Object.entries(filter).flatMap(([name, value]) => {
      if (name === "$orderby" || name === "$asof") return [];
      if (name === "$and" || name === "$or") {
        const parts = listOf(value, name).map((part) => conditionOf(part, table, alias));
        return [join(name === "$and" ? "AND" : "OR", parts)];
      }
      return [fieldCondition(name, value, table, alias)];
    }),
  );
}

function fieldCondition(
  name: string,
  value: unknown,
  table: MappedTable,
  alias: string,
): Condition {
  const column = table.columns.find((one) => one.name === name);
  if (column) {
    if (!column.canFilter) throw wrong(`the field "${name}" cannot be filtered`);
    return columnCondition(value, `${alias}.${quoted(column.column)}`, column);
  }
  for (const reference of table.references) {
    const isInside = reference.isMerged && hasField(reference.table, name);
    if (reference.name !== name && !isInside) continue;
    const inner = `${alias}r`;
    const wanted = isInside ? { [name]: value } : value;
    const condition = conditionOf(wanted, reference.table, inner);
    const { schema, table: other } = reference.table;
    const links = reference.keys.map(
      ({ from, to }) => `${inner}.${quoted(to)} = ${alias}.${quoted(from)}`,
    );
    const source = `${quoted(schema, other)} ${inner}`;
    return {
      sql: `EXISTS (SELECT 1 FROM ${source} WHERE ${links.join(" AND ")} AND ${condition.sql})`,
      values: condition.values,
    };
  }
  throw wrong(`there is no field "${name}"`);
}

function hasField({ columns, references }: MappedTable, name: string): boolean {
  return [...columns, ...references].some((one) => one.name === name);
}

function columnCondition(value: unknown, sql: string, column: MappedColumn): Condition {
  if (Array.isArray(value)) {
    return join(
      "AND",
      value.map((one) => columnCondition(one, sql, column)),
    );
  }
  if (!isRecord(value)) return operators.$eq(value, sql);
  return join(
    "AND",
    Object.entries(value).map(([name, operand]) => {
      if (name === "$and" || name === "$or") {
        const parts = listOf(operand, name).map((part) => columnCondition(part, sql, column));
        return join(name === "$and" ? "AND" : "OR", parts);
      }
      if (!Object.hasOwn(operators, name)) throw wrong(`there is no operator "${name}"`);
      return operators[name](operand, sql);
    }),
  );
}

/** How a client wants the documents sorted. */
export function orderOf(filter: unknown, table: MappedTable, alias: string): string[] {
  const order = isRecord(filter) ? filter.$orderby : undefined;
  if (order === undefined) return [];
  if (!isRecord(order)) throw wrong("$orderby must be a record");
  return Object.entries(order).map(([name, direction]) => {
    const column = table.columns.find((one) => one.name === name);
    if (!column?.canSort) throw wrong(`documents cannot be sorted by "${name}"`);
    const isDown = direction === -1 || String(direction).toUpperCase() === "DESC";
    return `${alias}.${quoted(column.column)} ${isDown ? "DESC" : "ASC"}`;
  });
}

export function join(word: "AND" | "OR", parts: Condition[]): Condition {
  if (parts.length === 0) return { sql: word === "AND" ? "TRUE" : "FALSE", values: [] };
  return {
    sql: `(${parts.map(({ sql }) => sql).join(` ${word} `)})`,
    values: parts.flatMap(({ values }) => values),
  };
}

function listOf(value: unknown, name: string): unknown[] {
  if (!Array.isArray(value)) throw wrong(`${name} needs a list`);
  return value;
}

function scalar(value: unknown): unknown {
  if (isRecord(value) || Array.isArray(value)) throw wrong("a value must be no record");
  return typeof value === "boolean" ? Number(value) : value;
}

const wrong = (why: string) => new Refusal(400, `The filter is not valid: ${why}.`);
