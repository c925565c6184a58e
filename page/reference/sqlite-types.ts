import type info from "./sqlite-info.json";

export type SqliteTypeName = keyof typeof info.dataTypes;

/** The name of each type among the page's data types. */
export const sqliteDataTypes = {
  integer: "Bigint",
  real: "Real",
  numeric: "Numeric",
  text: "Text",
  blob: "Blob",
} as const satisfies Record<SqliteTypeName, string>;

/** SQLite looks for these parts in this order, wherever they stand in the name of a type. */
const affinities: [RegExp, SqliteTypeName][] = [
  [/int/i, "integer"],
  [/char|clob|text/i, "text"],
  [/blob/i, "blob"],
  [/real|floa|doub/i, "real"],
  [/num|dec/i, "numeric"],
];

/**
 * The type that a column's declared type stands for. SQLite takes all others for numeric, and turns
 * a quoted number into a number there. Written without quotes, a date would be a subtraction, so
 * they count as text here.
 */
export function sqliteTypeOf(declaredType: string): SqliteTypeName {
  return affinities.find(([part]) => part.test(declaredType))?.[1] ?? "text";
}
