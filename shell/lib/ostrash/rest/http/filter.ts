import { quoted } from "../../../../../protocol/quoted-names";
import { isRecord } from "../../arguments";
import { Bytes, Day } from "./exact-values";
import { columnValue, holdsNumbers, withoutNullMarks } from "./json-text";
import type { MappedColumn } from "./mapping";
import { Refusal } from "./refusal";
import type { UserTable } from "./stored-tables";

/** A condition with its values apart: what clients send never becomes part of a statement. */
export interface Condition {
  sql: string;
  values: unknown[];
  /** Where it holds for one whole number in this column, and for nothing else. */
  column?: string;
}

/** What holds for every row. */
const always: Condition = { sql: "TRUE", values: [] };

/** Whether a filter leaves rows out at all. */
export const isLimiting = ({ sql }: Condition) => sql !== always.sql;

/** A value that is bound to a statement: its mark there, and what stands for it. */
export function bound(value: unknown): Condition {
  if (value instanceof Bytes) return { sql: "FROM_BASE64(?)", values: [value.base64] };
  if (value instanceof Day) return { sql: "DATE(?)", values: [value.moment] };
  return { sql: "?", values: [value] };
}

/** Rows with exactly these values. */
export function withValues(row: Record<string, unknown>, prefix = ""): Condition {
  const parts = Object.entries(row).map(([name, value]) =>
    operators.$eq(value, `${prefix}${quoted(name)}`),
  );
  return join("AND", parts);
}

/** In tables whose rows belong to users, each sees his own. */
export function ownRows({ owner }: Pick<UserTable, "owner">, alias: string): Condition {
  return owner ? compare("=")(owner.userId, `${alias}.${quoted(owner.column)}`) : always;
}

type Operator = (value: unknown, column: string) => Condition;

const compare =
  (operator: string): Operator =>
  (value, column) => {
    const { sql, values } = bound(value);
    return { sql: `${column} ${operator} ${sql}`, values };
  };

const operators: Record<string, Operator> = {
  $eq: (value, column) => {
    if (value === null) return isNull(column);
    return { ...compare("=")(value, column), ...(Number.isSafeInteger(value) && { column }) };
  },
  $ne: (value, column) => (value === null ? isNotNull(column) : compare("<>")(value, column)),
  $gt: compare(">"),
  $gte: compare(">="),
  $lt: compare("<"),
  $lte: compare("<="),
  $like: compare("LIKE"),
  $instr: (value, column) => inside(value, column, "> 0"),
  $ninstr: (value, column) => inside(value, column, "= 0"),
  $between: (value, column) => {
    if (!Array.isArray(value) || value.length !== 2) throw wrong("$between needs two values");
    const [low, high] = value;
    return join("AND", [
      ...(low === null ? [] : [compare(">=")(low, column)]),
      ...(high === null ? [] : [compare("<=")(high, column)]),
    ]);
  },
};

function inside(value: unknown, column: string, wanted: string): Condition {
  const { sql, values } = bound(value);
  return { sql: `INSTR(${column}, ${sql}) ${wanted}`, values };
}

const isNull = (column: string): Condition => ({ sql: `${column} IS NULL`, values: [] });
const isNotNull = (column: string): Condition => ({ sql: `${column} IS NOT NULL`, values: [] });

/** Turns a client's filter into a condition on the table with that alias. */
export function conditionOf(filter: unknown, table: UserTable, alias: string): Condition {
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

function fieldCondition(name: string, value: unknown, table: UserTable, alias: string): Condition {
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
    const links = reference.keys.map(({ from, to }) => ({
      sql: `${inner}.${quoted(to)} = ${alias}.${quoted(from)}`,
      values: [],
    }));
    const link = join("AND", [...links, ownRows(reference.table, inner)]);
    // Where no row is merged, its fields are null.
    const source = isInside
      ? `(SELECT 1) one LEFT JOIN ${quoted(schema, other)} ${inner} ON`
      : `${quoted(schema, other)} ${inner} WHERE`;
    return {
      sql: `EXISTS (SELECT 1 FROM ${source} ${link.sql} ${isInside ? "WHERE" : "AND"} ${condition.sql})`,
      values: [...link.values, ...condition.values],
    };
  }
  throw wrong(`there is no field "${name}"`);
}

function hasField({ columns, references }: UserTable, name: string): boolean {
  const isInside = references.some((one) => one.isMerged && hasField(one.table, name));
  return isInside || [...columns, ...references].some((one) => one.name === name);
}

function columnCondition(value: unknown, sql: string, column: MappedColumn): Condition {
  if (Array.isArray(value)) {
    return join(
      "AND",
      value.map((one) => columnCondition(one, sql, column)),
    );
  }
  if (!isRecord(value)) return operators.$eq(operand(value, column), sql);
  return join(
    "AND",
    Object.entries(value).map(([name, given]) => {
      if (name === "$and" || name === "$or") {
        const parts = listOf(given, name).map((part) => columnCondition(part, sql, column));
        return join(name === "$and" ? "AND" : "OR", parts);
      }
      // False turns the test around; null stands for true.
      if (name === "$null") return given === false ? isNotNull(sql) : isNull(sql);
      if (name === "$notnull") return given === false ? isNull(sql) : isNotNull(sql);
      if (!Object.hasOwn(operators, name)) throw wrong(`there is no operator "${name}"`);
      const isRange = name === "$between" && Array.isArray(given);
      // Digits may be looked for as a text.
      const isPart = /^\$(like|n?instr)$/.test(name) && holdsNumbers(column.datatype);
      const of = isPart ? { ...column, datatype: "" } : column;
      const value = isRange ? given.map((one) => operand(one, of)) : operand(given, of);
      return operators[name](value, sql);
    }),
  );
}

const directions: Record<string, string> = { "1": "ASC", "-1": "DESC", ASC: "ASC", DESC: "DESC" };

/** How a client wants the documents sorted. */
export function orderOf(filter: unknown, table: UserTable, alias: string): string[] {
  const order = isRecord(filter) ? filter.$orderby : undefined;
  if (order === undefined) return [];
  if (!isRecord(order)) throw wrong("$orderby must be a record");
  return Object.entries(order).map(([name, direction]) => {
    const column = table.columns.find((one) => one.name === name);
    if (!column?.canSort) throw wrong(`documents cannot be sorted by "${name}"`);
    const word = directions[String(direction).toUpperCase()];
    if (!word) throw wrong(`there is no direction "${direction}"`);
    return `${alias}.${quoted(column.column)} ${word}`;
  });
}

export function join(word: "AND" | "OR", all: Condition[]): Condition {
  const parts = all.filter(isLimiting);
  if (word === "OR" && all.length === 0) return { sql: "FALSE", values: [] };
  if (parts.length === 0 || (word === "OR" && parts.length < all.length)) return always;
  if (parts.length === 1) return parts[0];
  const [{ column }] = parts;
  // Servers look thousands of numbers up in one list much faster than each by itself.
  if (word === "OR" && column && parts.every((one) => one.column === column)) {
    return {
      sql: `${column} IN (${parts.map(() => "?")})`,
      values: parts.flatMap(({ values }) => values),
    };
  }
  return {
    sql: `(${parts.map(({ sql }) => sql).join(` ${word} `)})`,
    values: parts.flatMap(({ values }) => values),
  };
}

function listOf(value: unknown, name: string): unknown[] {
  if (!Array.isArray(value)) throw wrong(`${name} needs a list`);
  return value;
}

function operand(given: unknown, { datatype }: MappedColumn): unknown {
  const value = withoutNullMarks(given);
  if (isRecord(value) || Array.isArray(value)) throw wrong("a value must be no record");
  return columnValue(value, datatype.startsWith("json") ? "" : datatype);
}

const wrong = (why: string) => new Refusal(400, `The filter is not valid: ${why}.`);
