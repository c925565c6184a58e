import { writeJson } from "../characters";

const largest = Number.MAX_SAFE_INTEGER;

/**
 * Rows as JSON without the outer brackets, whole numbers digit for digit. `JSON.stringify` knows no
 * big integers but is the quickest by far, so values go through it whenever ordinary numbers can
 * hold them.
 */
export function encodeRows(rows: unknown[][]): string {
  let isPlain = true;
  for (const row of rows) {
    for (let index = 0; index < row.length; index++) {
      const value = row[index];
      if (typeof value === "bigint") {
        const number = Number(value);
        if (number <= largest && number >= -largest) row[index] = number;
        else isPlain = false;
      } else if (typeof value === "number") {
        if (!Number.isFinite(value)) isPlain = false;
      } else if (value instanceof Uint8Array) {
        row[index] = Buffer.from(value.buffer, value.byteOffset, value.length).toString("base64");
      }
    }
  }
  if (isPlain) return writeJson(rows).slice(1, -1);
  return rows.map((row) => `[${row.map(encodeValue).join(",")}]`).join(",");
}

function encodeValue(value: unknown): string {
  if (typeof value === "bigint") return value.toString();
  // JSON has no word for infinity, but every reader makes it of a number that is too large.
  if (value === Number.POSITIVE_INFINITY) return "1e999";
  if (value === Number.NEGATIVE_INFINITY) return "-1e999";
  return writeJson(value) ?? "null";
}
