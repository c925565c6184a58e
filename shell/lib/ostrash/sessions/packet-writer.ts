import { writeJson } from "../../../../protocol/exact-json";
import type { ResultColumn, ResultSink } from "../engines/engine";
import { encodeRows } from "./encode-rows";

/**
 * Rows and characters turned into JSON at a time. V8 writes texts of up to 16 K in one piece; longer
 * ones take up to ten times as long for each character.
 */
const batchSize = 64;
const batchLength = 1 << 14;

/** Bytes after which a packet ends early, so that long rows make no line that nobody can read. */
const longestPacket = 16 << 20;

/**
 * Collects rows into packets, written as JSON. The last packet of a result set waits for the
 * totals, so that the page knows it by them.
 */
export class PacketWriter implements ResultSink {
  private head?: ResultColumn[];
  private batch: unknown[][] = [];
  private readonly json = new TextBytes();
  private lengthOfBatch = 0;
  private rowsInPacket = 0;
  private rowCount = 0;
  private start = performance.now();

  constructor(
    private readonly packetSize: number,
    private readonly write: (json: Uint8Array, hasRows: boolean) => void,
    private readonly throwWhenStopped: () => void,
  ) {}

  columns(columns: ResultColumn[]): void {
    this.head = columns;
  }

  row(values: unknown[]): void {
    if (this.rowsInPacket >= this.packetSize || this.json.length > longestPacket) {
      this.endPacket("");
    }
    this.batch.push(values);
    this.rowsInPacket++;
    this.rowCount++;
    this.lengthOfBatch += lengthOf(values);
    if (this.batch.length >= batchSize || this.lengthOfBatch > batchLength) this.writeBatch();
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
    this.write(this.json.take(), hasRows);
    this.rowsInPacket = 0;
  }

  private writeBatch(): void {
    if (this.batch.length === 0) return;
    if (this.json.length === 0) this.startRows();
    else this.json.add(",");
    this.json.add(encodeRows(this.batch));
    this.batch = [];
    this.lengthOfBatch = 0;
  }

  private startRows(): void {
    const columns = this.head ? `"columns":${writeJson(this.head)},` : "";
    this.head = undefined;
    this.json.add(`{${columns}"rows":[`);
  }
}

/** Only texts and bytes can be long. */
function lengthOf(values: unknown[]): number {
  let length = 0;
  for (const value of values) {
    if (typeof value === "string" || value instanceof Uint8Array) length += value.length;
  }
  return length;
}

const usualRoom = 1 << 18;

/** Most statements answer little, and a new piece of the usual size takes longer than they do. */
const firstRoom = 1 << 12;

/** A text under construction, as UTF-8. Its memory serves for the next one. */
class TextBytes {
  private bytes = Buffer.allocUnsafe(firstRoom);
  length = 0;

  add(text: string): void {
    // No character takes more than three bytes for each of its units.
    if (this.length + text.length * 3 > this.bytes.length) this.makeRoom(Buffer.byteLength(text));
    this.length += this.bytes.write(text, this.length);
  }

  /** The bytes are valid until the next text begins. */
  take(): Uint8Array {
    const taken = this.bytes.subarray(0, this.length);
    if (this.bytes.length > longestPacket) this.bytes = Buffer.allocUnsafe(usualRoom);
    this.length = 0;
    return taken;
  }

  private makeRoom(size: number): void {
    const needed = this.length + size;
    if (needed <= this.bytes.length) return;
    const larger = Buffer.allocUnsafe(Math.max(needed, usualRoom, this.bytes.length * 2));
    this.bytes.copy(larger, 0, 0, this.length);
    this.bytes = larger;
  }
}
