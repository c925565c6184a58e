/** Another row has the same unique value. */
export const isTaken = (error: unknown) => /^Duplicate entry/.test((error as Error).message);

/** Such an error tells which row of the statement it was. Of a single row, it says what it would of any. */
const dependsOnPlace = (error: unknown) =>
  isTaken(error) || / at row \d+$/.test((error as Error).message);

/** Writes rows in the order in which they come, many at once as long as their statement has the same form. */
export abstract class RowBatch<Row> {
  private waiting: Row[] = [];
  /** Of those that wait. */
  private form = "";

  constructor(private readonly valuesPerStatement: number) {}

  /** The names of what is written, in their order. */
  protected abstract formOf(row: Row): unknown[];
  protected abstract send(rows: Row[]): Promise<void>;

  async add(row: Row): Promise<void> {
    const names = this.formOf(row);
    const form = String(names);
    const isFull = (this.waiting.length + 1) * names.length > this.valuesPerStatement;
    if (isFull || form !== this.form) await this.write();
    this.form = form;
    this.waiting.push(row);
  }

  /** Writes those that wait. */
  async write(): Promise<void> {
    const rows = this.waiting;
    this.waiting = [];
    if (rows.length === 0) return;
    try {
      await this.send(rows);
    } catch (error) {
      if (rows.length === 1 || !dependsOnPlace(error)) throw error;
      for (const row of rows) await this.send([row]);
    }
  }
}
