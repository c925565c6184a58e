import { types } from "../pieces/translation";
import type { Run } from "../session/server-session";
import { resultColumn } from "../types/result-columns";

/** Sends rows that no table holds. A column is a number when its first value is one. */
export function runRows(
  { sink }: Pick<Run, "sink">,
  names: string[],
  rows: (string | number | null)[][],
): void {
  sink.columns(
    names.map((name, index) =>
      resultColumn(name, typeof rows[0]?.[index] === "number" ? types.bigint : types.text),
    ),
  );
  for (const row of rows) {
    sink.row(row);
  }
  sink.end({ rowsAffected: 0 });
}
