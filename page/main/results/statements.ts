import { DBType, quoteIdentifier } from "../../base";
import type { ColumnInfo } from "../../controls";

/** A value as it stands in a statement. */
export function literal(value: unknown, dbType: DBType): string {
  if (value === null) return "NULL";
  if (typeof value !== "string") return String(value);
  const text = dbType === DBType.Ostra ? value.replaceAll("\\", "\\\\") : value;
  return `'${text.replaceAll("'", "''")}'`;
}

export function updateStatement(
  table: string,
  columns: readonly ColumnInfo[],
  row: Record<string, unknown>,
  changes: ReadonlyMap<string, unknown>,
  dbType: DBType,
): string {
  const equal = ({ title }: ColumnInfo, value: unknown) =>
    `${quoteIdentifier(title)} = ${literal(value, dbType)}`;
  const assigned = columns.filter(({ field }) => changes.has(field));
  const keys = columns.filter(({ inPK }) => inPK);
  return `UPDATE ${table} SET ${assigned
    .map((column) => equal(column, changes.get(column.field)))
    .join(", ")} WHERE ${keys.map((column) => equal(column, row[column.field])).join(" AND ")}`;
}
