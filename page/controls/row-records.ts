import { Base64Convert } from "./base64-convert";
import { kindOf } from "./column-kinds";
import type { ColumnInfo } from "./column-types";

/** A row of a result set, its values under the fields of the columns. */
export type RowRecord = Record<string, unknown>;

/**
 * Turns the value lists that the backend sends into records by column, with the bytes of BLOB
 * columns decoded. Rows that are records already come back as they are.
 */
export function convertRowsToObjects(
  columns: ReadonlyArray<Pick<ColumnInfo, "field" | "dataType">>,
  rows?: readonly unknown[],
): RowRecord[] {
  if (!Array.isArray(rows?.[0])) return (rows ?? []) as RowRecord[];

  const readers = columns.map(({ field, dataType }) => ({
    field,
    isBlob: kindOf({ dataType }) === "blob",
  }));

  return (rows as unknown[][]).map((values) => {
    const record: RowRecord = {};
    readers.forEach(({ field, isBlob }, index) => {
      const value = values[index] ?? null;
      record[field] = isBlob && value !== null ? Base64Convert.decode(value as string) : value;
    });
    return record;
  });
}
