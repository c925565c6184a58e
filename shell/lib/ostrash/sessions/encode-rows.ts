import { writeJson } from "../../../../protocol/exact-json";
import { withWholeCharacters } from "../characters";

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
        if (!(value <= largest && value >= -largest)) isPlain = false;
      } else if (value instanceof Uint8Array) {
        const { buffer, byteOffset, length } = value;
        row[index] = { $bytes: Buffer.from(buffer, byteOffset, length).toString("base64") };
      }
    }
  }
  const json = isPlain ? JSON.stringify(rows) : writeJson(rows);
  return withWholeCharacters(json).slice(1, -1);
}
