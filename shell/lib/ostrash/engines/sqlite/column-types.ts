import type { ColumnDefinition } from "better-sqlite3";
import type { ResultColumn } from "../engine";

/**
 * The columns of a result as the page knows them: by the affinity of the declared type, or by the
 * first value where nothing is declared.
 */
export function reportedColumns(columns: ColumnDefinition[], firstRow: unknown[]): ResultColumn[] {
  return columns.map(({ name, type }, index) => {
    const ofValue = typeOfValue(firstRow[index]);
    // Columns of identifiers, for example, hold texts or bytes.
    const reported = type
      ? (affinityOf(type) ?? (ofValue === "bytes" ? "bytes" : "text"))
      : ofValue;
    return { name, type: reported, length: lengthOf(type, reported) };
  });
}

/**
 * The rules by which SQLite itself reads declared types, in their order. It takes all others for
 * numeric too, but what stands in columns of dates, JSON or strings are texts.
 */
const affinities: [RegExp, string][] = [
  [/int/i, "integer"],
  [/char|clob|text/i, "text"],
  [/blob/i, "bytes"],
  [/real|floa|doub/i, "real"],
  [/num|dec|bool|money/i, "numeric"],
];

function affinityOf(declaredType: string): string | undefined {
  return affinities.find(([pattern]) => pattern.test(declaredType))?.[1];
}

function typeOfValue(value: unknown): string {
  if (typeof value === "bigint") return "integer";
  if (typeof value === "number") return "real";
  if (typeof value === "string") return "text";
  return value instanceof Uint8Array ? "bytes" : "";
}

const blobLength = 65535;

function lengthOf(declaredType: string | null, reported: string): number {
  if (reported === "bytes") return blobLength;
  return Number(/\(\s*(\d+)/.exec(declaredType ?? "")?.[1] ?? 0);
}
