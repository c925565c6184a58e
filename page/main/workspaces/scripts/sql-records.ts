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
      this.rows.push(Object.fromEntries(this.names.map((name, index) => [name, values[index]])));
    }
  }
}

/** The replies to a statement as scripts get them: each as it came, with what the editor tells of it. */
export class SqlReplies {
  private names: string[] = [];
  private rowCount = 0;

  read(reply: object, { columns, executionTime, rows = [], totalRowCount }: SqlExecutionResult) {
    if (columns) {
      this.names = columns.map(({ name }) => name);
      this.rowCount = 0;
    }
    this.rowCount += rows.length;
    const total = totalRowCount ?? this.rowCount;
    return { ...reply, executionTime, rows, columns: this.names, totalRowCount: total };
  }
}
