import type { ResultColumn, ResultSink } from "../engines/engine";
import { encodeRows } from "./encode-rows";

/** Rows turned into bytes at a time: much longer texts cost V8 twice the time. */
const batchSize = 64;

/**
 * Collects rows into packets, written as JSON. The last packet of a result set waits for the
 * totals, so that the page knows it by them.
 */
export class PacketWriter implements ResultSink {
  private head?: ResultColumn[];
  private batch: unknown[][] = [];
  private readonly json = new TextBytes();
  private rowsInPacket = 0;
  private rowCount = 0;
  private start = performance.now();

  constructor(
    private readonly packetSize: number,
    private readonly write: (json: Uint8Array) => void,
    private readonly throwWhenStopped: () => void,
  ) {}

  columns(columns: ResultColumn[]): void {
    this.head = columns;
  }

  row(values: unknown[]): void {
    if (this.rowsInPacket >= this.packetSize) this.endPacket("");
    this.batch.push(values);
    this.rowsInPacket++;
    this.rowCount++;
    if (this.batch.length < batchSize) return;
    this.writeBatch();
    this.throwWhenStopped();
  }

  end({ rowsAffected }: { rowsAffected: number }): void {
    const seconds = ((performance.now() - this.start) / 1000).toFixed(6);
    const hasRows = this.head !== undefined || this.rowCount > 0;
    this.endPacket(
      `${hasRows ? "," : ""}"total_row_count":${this.rowCount},"rows_affected":${rowsAffected},"execution_time":${seconds}`,
      hasRows,
    );
    this.rowCount = 0;
    this.start = performance.now();
  }

  private endPacket(totals: string, hasRows = true): void {
    if (hasRows) {
      this.writeBatch();
      if (this.rowsInPacket === 0) this.startRows();
      this.json.add("]");
    } else {
      this.json.add("{");
    }
    this.json.add(`${totals}}`);
    this.write(this.json.take());
    this.rowsInPacket = 0;
  }

  private writeBatch(): void {
    if (this.batch.length === 0) return;
    if (this.json.isEmpty) this.startRows();
    else this.json.add(",");
    this.json.add(encodeRows(this.batch));
    this.batch = [];
  }

  private startRows(): void {
    const columns = this.head ? `"columns":${JSON.stringify(this.head)},` : "";
    this.head = undefined;
    this.json.add(`{${columns}"rows":[`);
  }
}

/** A text under construction, as UTF-8. Its memory serves for the next one. */
class TextBytes {
  private bytes = Buffer.allocUnsafe(1 << 18);
  private length = 0;

  get isEmpty(): boolean {
    return this.length === 0;
  }

  add(text: string): void {
    // No character takes more than three bytes for each of its units.
    const needed = this.length + text.length * 3;
    if (needed > this.bytes.length) {
      const larger = Buffer.allocUnsafe(needed * 2);
      this.bytes.copy(larger, 0, 0, this.length);
      this.bytes = larger;
    }
    this.length += this.bytes.write(text, this.length);
  }

  /** The bytes are valid until the next text begins. */
  take(): Uint8Array {
    const taken = this.bytes.subarray(0, this.length);
    this.length = 0;
    return taken;
  }
}
