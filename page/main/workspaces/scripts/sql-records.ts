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
