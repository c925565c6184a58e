import { quoted } from "../../../../../protocol/quoted-names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { bound } from "./filter";
import { keyColumns } from "./mapping";
import type { PlannedRow } from "./planned-row";
import { keyRows } from "./read-documents";
import { refused } from "./refusal";
import { RowBatch } from "./row-batch";

interface NewRow {
  row: PlannedRow;
  /** The column whose number the server gives. */
  counted?: string;
}

/** Puts rows into their tables, and notes the keys that the server gives them. */
export class NewRows extends RowBatch<NewRow> {
  constructor(private readonly session: WorkingSession) {
    super(5000);
  }

  /** Each comes after those that it names. */
  async insert(rows: PlannedRow[]): Promise<void> {
    if (rows.length === 0) return;
    const later: PlannedRow[] = [];
    for (const row of rows) {
      // It can name one that still waits.
      if (!row.isReady) await this.write();
      if (row.isReady) await this.add({ row, counted: await this.complete(row) });
      else later.push(row);
    }
    await this.write();
    if (later.length === rows.length) throw refused(later[0].table, "inserted without a key");
    await this.insert(later);
  }

  /** Gives a row what no document says. Answers the column that counts. */
  private async complete(row: PlannedRow): Promise<string | undefined> {
    const { table } = row;
    const values = Object.assign(row.values, row.finalValues);
    if (table.owner) values[table.owner.column] = table.owner.userId;
    // Rows that were moved or copied bring along what the server computes.
    for (const { isComputed, name } of table.stored) if (isComputed) delete values[name];
    // With the key that the server would give it, the row can be found.
    let counted: string | undefined;
    for (const { column } of keyColumns(table)) {
      if ((values[column] ?? null) !== null) continue;
      const { usual } = table.stored.find(({ name }) => name === column) ?? {};
      if (!usual) {
        if (counted) throw refused(table, "inserted without a key");
        counted = column;
      } else if (usual.isCode) {
        const [row] = await keyRows(this.session, `SELECT (${usual.value}) AS value`, []);
        values[column] = row.value;
      } else values[column] = usual.value;
    }
    return counted;
  }

  protected formOf({ counted, row }: NewRow): unknown[] {
    const { schema, table } = row.table;
    return [quoted(schema, table), counted, ...Object.keys(row.values)];
  }

  protected async send(rows: NewRow[]): Promise<void> {
    const [{ counted, row }] = rows;
    // Otherwise it could be the number of an earlier row.
    if (counted) await queryRows(this.session, "SELECT LAST_INSERT_ID(0)");
    const places = rows.map((one) => Object.values(one.row.values).map(bound));
    await queryRows(
      this.session,
      `INSERT INTO ${quoted(row.table.schema, row.table.table)} (${Object.keys(row.values).map((name) => quoted(name))})
       VALUES ${places.map((one) => `(${one.map(({ sql }) => sql)})`)}`,
      places.flat().flatMap((place) => place.values),
    );
    if (counted) await this.noteNumbers(rows, counted);
    for (const one of rows) one.row.isWritten = true;
  }

  /** The server tells the number of the first row. Those of the others follow it. */
  private async noteNumbers(rows: NewRow[], counted: string): Promise<void> {
    const [{ row }] = rows;
    const [{ id }] = await queryRows(this.session, "SELECT LAST_INSERT_ID() AS id");
    const first = BigInt(String(id));
    if (first === 0n) throw refused(row.table, "inserted without a key");
    for (const [index, one] of rows.entries()) {
      one.row.values[counted] = index === 0 ? id : String(first + BigInt(index));
    }
    if (rows.length === 1 || !rows.some((one) => one.row.isNamed)) return;
    // A trigger can have chosen others.
    const { schema, table } = row.table;
    const [{ count }] = await queryRows(
      this.session,
      `SELECT COUNT(*) AS count FROM ${quoted(schema, table)} WHERE ${quoted(counted)} BETWEEN ? AND ?`,
      [id, rows.at(-1)?.row.values[counted]],
    );
    if (Number(count) !== rows.length) throw refused(row.table, "inserted without a key");
  }
}
