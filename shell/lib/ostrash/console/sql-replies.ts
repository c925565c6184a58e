import type { ResultColumn } from "../engines/engine";
import { type Packet, uniqueNames } from "../sessions/packet-reader";

type Row = Record<string, unknown>;

/** Collects the packets of a statement into one reply for each of its results. */
export class SqlReplies {
  /** Of the last result. */
  rows: Row[] = [];
  private names: string[] = [];

  constructor(
    private readonly send: (reply: object) => void = () => {},
    /** The rest of a result is left out; 0 keeps all. */
    private readonly maxRows = 0,
  ) {}

  add({ columns, execution_time = 0, rows = [], rows_affected, total_row_count }: Packet): void {
    if (columns) {
      this.names = uniqueNames(columns.map(({ name }) => name));
      this.rows = [];
      if (columns.length > 0) this.send(describe(columns, this.names));
    }
    for (const values of rows) {
      if (this.maxRows > 0 && this.rows.length >= this.maxRows) break;
      this.rows.push(Object.fromEntries(this.names.map((name, index) => [name, values[index]])));
    }
    if (total_row_count === undefined) return;
    this.send({
      rows: this.rows,
      execution_time: `${(execution_time * 1000).toFixed(1)} ms`,
      warnings_count: 0,
      affected_items_count: rows_affected ?? 0,
      left_out_count: total_row_count - this.rows.length,
    });
    this.names = [];
  }
}

function describe(columns: readonly ResultColumn[], names: readonly string[]): object {
  return Object.fromEntries(
    columns.map(({ length, type }, index) => [
      `Field ${index + 1}`,
      { Name: names[index], Type: type, Length: length },
    ]),
  );
}
