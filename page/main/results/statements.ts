import {
  DBType,
  defaultCellValue,
  quoteIdentifier,
  sqliteTextLiteral,
  textLiteral,
} from "../../base";
import type { ColumnInfo } from "../../controls";
import { type ColumnKind, kindOf } from "../../controls/column-kinds";

/** What decides how a statement is written. */
export interface Dialect {
  dbType: DBType;
  /** Of an Ostra server, as the session has it now. */
  sqlMode?: string;
  /** The session's, where tables need not say that they are in it. */
  currentSchema?: string | null;
  upperCaseKeywords?: boolean;
  /** SQLite cannot name a default in an UPDATE: the expressions of the table's definition, by column. */
  defaults?: ReadonlyMap<string, string>;
}

type Column = Pick<ColumnInfo, "title" | "field" | "dataType" | "inPK">;

export function insertStatement(
  table: string,
  columns: readonly Column[],
  values: readonly unknown[],
  dialect: Dialect,
): string {
  const isSqlite = dialect.dbType === DBType.Sqlite;
  const assignments = columns.map((column, index) => ({ column, value: values[index] }));
  // SQLite has no DEFAULT among the values: a column that is left out gets it.
  const given = assignments.filter(({ value }) => !isSqlite || value !== defaultCellValue);
  const start = `${keyword("INSERT INTO", dialect)} ${table}`;
  if (given.length === 0 && isSqlite) return `${start} ${keyword("DEFAULT VALUES", dialect)}`;
  const names = given.map(({ column }) => quoteIdentifier(column.title)).join(", ");
  const list = given.map(({ column, value }) => assigned(value, column, dialect)).join(", ");
  return `${start} (${names}) ${keyword("VALUES", dialect)} (${list})`;
}

/** The changes are by title. */
export function updateStatement(
  table: string,
  columns: readonly Column[],
  changes: ReadonlyMap<string, unknown>,
  keys: readonly unknown[],
  dialect: Dialect,
): string {
  const assignments = columns
    .filter(({ title }) => changes.has(title))
    .map((column) => {
      const value = assigned(changes.get(column.title), column, dialect);
      return `${quoteIdentifier(column.title)} = ${value}`;
    });
  const start = `${keyword("UPDATE", dialect)} ${table} ${keyword("SET", dialect)}`;
  return `${start} ${assignments.join(", ")} ${whereClause(columns, keys, dialect)}`;
}

export function deleteStatement(
  table: string,
  columns: readonly Column[],
  keys: readonly unknown[],
  dialect: Dialect,
): string {
  return `${keyword("DELETE FROM", dialect)} ${table} ${whereClause(columns, keys, dialect)}`;
}

/** Finds a row by the values of its primary key, which are in column order. */
export function whereClause(
  columns: readonly Column[],
  keys: readonly unknown[],
  dialect: Dialect,
): string {
  const comparisons = columns
    .filter(({ inPK }) => inPK)
    .map((column, index) => {
      // SQLite lets keys be NULL.
      const operator = keys[index] === null ? "IS" : "=";
      return `${quoteIdentifier(column.title)} ${operator} ${literal(keys[index], column, dialect)}`;
    });
  const joined = comparisons.length > 1 ? comparisons.map((one) => `(${one})`) : comparisons;
  return `${keyword("WHERE", dialect)} ${joined.join(keyword(" AND ", dialect))}`;
}

/** Texts of these columns are numbers, and compared as such only without quotes. */
const numbers: ColumnKind[] = ["integer", "number", "year", "boolean"];
const numericLiteral = /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i;

/** A value as it stands in a statement. The kind of the value counts first, then the column. */
export function literal(
  value: unknown,
  { dataType, title }: Pick<Column, "dataType" | "title">,
  dialect: Dialect,
): string {
  const kind = kindOf({ dataType });
  switch (typeof value) {
    case "bigint":
      return String(value);
    case "number":
      return Number.isFinite(value) ? String(value) : value > 0 ? "9e999" : "-9e999";
    case "boolean":
      return value ? "1" : "0";
    case "string": {
      if (kind === "binary") return bytesLiteral(bytesOf(value), dialect);
      // SQLite's columns turn texts into numbers by themselves, and keep what they cannot take.
      if (dialect.dbType === DBType.Sqlite) return sqliteTextLiteral(value);
      const isNumber = numbers.includes(kind) && numericLiteral.test(value);
      return isNumber ? value : textLiteral(value, dialect.sqlMode);
    }
  }
  if (value === null || value === undefined) return keyword("NULL", dialect);
  if (value instanceof ArrayBuffer) return bytesLiteral(new Uint8Array(value), dialect);
  if (value instanceof Uint8Array) return bytesLiteral(value, dialect);
  throw new Error(`The value of "${title}" cannot be written into a statement.`);
}

function bytesLiteral(bytes: Uint8Array, { dbType }: Dialect): string {
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  // "0x" without digits is no value, and to SQLite 0x41 is the number 65.
  return dbType === DBType.Sqlite || hex === "" ? `X'${hex}'` : `0x${hex}`;
}

const bytesOf = (base64: string) => Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0));

function assigned(value: unknown, column: Column, dialect: Dialect): string {
  if (value !== defaultCellValue) return literal(value, column, dialect);
  if (dialect.dbType === DBType.Ostra) return keyword("DEFAULT", dialect);
  const expression = dialect.defaults?.get(column.title);
  return expression ? `(${expression})` : keyword("NULL", dialect);
}

function keyword(text: string, { upperCaseKeywords = true }: Dialect): string {
  return upperCaseKeywords ? text : text.toLowerCase();
}
