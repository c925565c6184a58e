import { Base64Convert } from "./base64-convert";
import { type ColumnKind, kindOf } from "./column-kinds";
import type { ColumnInfo } from "./column-types";

/** A row of a result set, its values under the fields of the columns. */
export type RowRecord = Record<string, unknown>;

/**
 * Turns the value lists that the backend sends into records by column. Bytes stay base-64 texts where all
 * values of a column are bytes. Rows that are records already come back as they are.
 */
export function convertRowsToObjects(
  columns: ReadonlyArray<Pick<ColumnInfo, "field" | "dataType">>,
  rows?: readonly unknown[],
): RowRecord[] {
  if (!Array.isArray(rows?.[0])) return (rows ?? []) as RowRecord[];

  const readers = columns.map(({ field, dataType }) => ({
    field,
    bytesOf: encodedKinds.includes(kindOf({ dataType })) ? String : Base64Convert.decode,
  }));

  return (rows as unknown[][]).map((values) => {
    const record: RowRecord = {};
    readers.forEach(({ bytesOf, field }, index) => {
      const value = values[index] ?? null;
      const isBytes = typeof value === "object" && value !== null && "$bytes" in value;
      record[field] = isBytes ? bytesOf(String(value.$bytes)) : value;
    });
    return record;
  });
}

const encodedKinds: ColumnKind[] = ["binary", "vector", "geometry"];
