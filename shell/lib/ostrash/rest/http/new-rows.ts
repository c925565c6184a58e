import { quoted } from "../../../../../protocol/quoted-names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { refused } from "./document-rows";
import { bound } from "./filter";
import type { MappedTable, Values } from "./mapping";
import { RowBatch } from "./row-batch";

export interface NewRow {
  values: Values;
  /** The column whose number the server gives. */
  counted?: string;
  /** Whether others will name it, for which its number must be known. */
  hasLists: boolean;
}

/** Puts rows into a table, and notes the numbers that the server gives them. */
export class NewRows extends RowBatch<NewRow> {
  constructor(
    private readonly session: WorkingSession,
    private readonly table: MappedTable,
  ) {
    super(5000);
  }

  protected formOf({ counted, values }: NewRow): unknown[] {
    return [counted, ...Object.keys(values)];
  }

  protected async send(rows: NewRow[]): Promise<void> {
    const { session, table } = this;
    const [{ counted, values }] = rows;
    // Otherwise it could be the number of an earlier row.
    if (counted) await queryRows(session, "SELECT LAST_INSERT_ID(0)");
    const places = rows.map((row) => Object.values(row.values).map(bound));
    await queryRows(
      session,
      `INSERT INTO ${quoted(table.schema, table.table)} (${Object.keys(values).map((name) => quoted(name))})
       VALUES ${places.map((row) => `(${row.map(({ sql }) => sql)})`)}`,
      places.flat().flatMap((place) => place.values),
    );
    if (counted) await this.noteNumbers(rows, counted);
  }

  /** The server tells the number of the first row. Those of the others follow it. */
  private async noteNumbers(rows: NewRow[], counted: string): Promise<void> {
    const { session, table } = this;
    const [{ id }] = await queryRows(session, "SELECT LAST_INSERT_ID() AS id");
    const first = BigInt(String(id));
    if (first === 0n) throw refused(table, "inserted without a key");
    for (const [index, { values }] of rows.entries()) {
      values[counted] = index === 0 ? id : String(first + BigInt(index));
    }
    if (rows.length === 1 || !rows.some(({ hasLists }) => hasLists)) return;
    // A trigger can have chosen others.
    const [{ count }] = await queryRows(
      session,
      `SELECT COUNT(*) AS count FROM ${quoted(table.schema, table.table)} WHERE ${quoted(counted)} BETWEEN ? AND ?`,
      [id, rows.at(-1)?.values[counted]],
    );
    if (Number(count) !== rows.length) throw refused(table, "inserted without a key");
  }
}
