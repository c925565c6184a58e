import type { ResultColumn, ResultSink } from "../engines/engine";

/**
 * Collects rows into packets and writes them as JSON. The last packet of a result set waits for
 * the totals, so that the page knows it by them.
 */
export class PacketWriter implements ResultSink {
  private head?: ResultColumn[];
  private rows: unknown[][] = [];
  private rowCount = 0;
  private start = performance.now();

  constructor(
    private readonly packetSize: number,
    private readonly write: (json: string) => void,
    private readonly throwWhenStopped: () => void,
  ) {}

  columns(columns: ResultColumn[]): void {
    this.head = columns;
  }

  row(values: unknown[]): void {
    if (this.rows.length >= this.packetSize) this.flush("");
    this.rows.push(values);
    this.rowCount++;
    if (this.rowCount % 64 === 0) this.throwWhenStopped();
  }

  end({ rowsAffected }: { rowsAffected: number }): void {
    const seconds = (performance.now() - this.start) / 1000;
    this.flush(
      `"total_row_count":${this.rowCount},"rows_affected":${rowsAffected},"execution_time":${seconds.toFixed(6)}`,
    );
    this.rowCount = 0;
    this.start = performance.now();
  }

  private flush(totals: string): void {
    const fields: string[] = [];
    if (this.head) fields.push(`"columns":${JSON.stringify(this.head)}`);
    if (this.head || this.rowCount > 0) fields.push(`"rows":${encodeRows(this.rows)}`);
    if (totals) fields.push(totals);
    this.head = undefined;
    this.rows = [];
    this.write(`{${fields.join(",")}}`);
  }
}

const largest = Number.MAX_SAFE_INTEGER;

/**
 * Rows as JSON, whole numbers digit for digit. `JSON.stringify` knows no big integers but is the
 * quickest by far, so values go through it whenever ordinary numbers can hold them.
 */
export function encodeRows(rows: unknown[][]): string {
  let plain = true;
  for (const row of rows) {
    for (let index = 0; index < row.length; index++) {
      const value = row[index];
      if (typeof value === "bigint") {
        const number = Number(value);
        if (number <= largest && number >= -largest) row[index] = number;
        else plain = false;
      } else if (typeof value === "number") {
        if (!Number.isFinite(value)) plain = false;
      } else if (typeof value === "object" && value !== null) {
        row[index] = textOf(value);
      }
    }
  }
  if (plain) return JSON.stringify(rows);
  return `[${rows.map((row) => `[${row.map(encodeValue).join(",")}]`).join(",")}]`;
}

function textOf(value: object): unknown {
  if (!(value instanceof Uint8Array)) return value;
  return Buffer.from(value.buffer, value.byteOffset, value.byteLength).toString("base64");
}

function encodeValue(value: unknown): string {
  if (typeof value === "bigint") return value.toString();
  // JSON has no word for infinity, but every reader makes it of a number that is too large.
  if (value === Number.POSITIVE_INFINITY) return "1e999";
  if (value === Number.NEGATIVE_INFINITY) return "-1e999";
  return JSON.stringify(value) ?? "null";
}
