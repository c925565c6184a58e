import { bufferToBase64, bytesIn } from "../../protocol/exact-json";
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
    isEncoded: encodedKinds.includes(kindOf({ dataType })),
  }));

  return (rows as unknown[][]).map((values) => {
    const record: RowRecord = {};
    readers.forEach(({ field, isEncoded }, index) => {
      const value = values[index] ?? null;
      const bytes = typeof value === "object" ? bytesIn(value) : undefined;
      record[field] = bytes ? (isEncoded ? bufferToBase64(bytes) : bytes.buffer) : value;
    });
    return record;
  });
}

const encodedKinds: ColumnKind[] = ["binary", "vector", "geometry"];
