import { bytesIn } from "../../../../protocol/exact-json";
import type { SqlExecutionResult } from "../../../messaging/shell/db";

/** The rows of a statement as scripts get them: by column name, of the last result alone. */
export class SqlRecords {
  rows: Record<string, unknown>[] = [];
  private names: string[] = [];

  add({ columns, rows = [] }: SqlExecutionResult): void {
    if (columns) {
      this.names = columns.map(({ name }) => name);
      this.rows = [];
    }
    for (const values of rows) {
      const row = withBytes(values);
      this.rows.push(Object.fromEntries(this.names.map((name, index) => [name, row[index]])));
    }
  }
}

/** The replies to a statement as scripts get them: each as it came, with what the editor tells of it. */
export class SqlReplies {
  private names: string[] = [];
  private rowCount = 0;

  read(reply: object, packet: SqlExecutionResult) {
    const { columns, executionTime, totalRowCount } = packet;
    const rows = packet.rows?.map(withBytes) ?? [];
    if (columns) {
      this.names = columns.map(({ name }) => name);
      this.rowCount = 0;
    }
    this.rowCount += rows.length;
    const total = totalRowCount ?? this.rowCount;
    return { ...reply, executionTime, rows, columns: this.names, totalRowCount: total };
  }
}

const withBytes = (values: unknown[]) => values.map((value) => bytesIn(value) ?? value);
