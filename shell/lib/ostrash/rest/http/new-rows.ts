import { quoted } from "../../../../../protocol/quoted-names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { refused } from "./document-rows";
import { bound } from "./filter";
import type { MappedTable, Values } from "./mapping";

export interface NewRow {
  values: Values;
  /** The column whose number the server gives. */
  counted?: string;
  /** Adds what belongs to the row, once its number is known. Rows of one table go in together. */
  addBelow?(others: WaitingRows): Promise<void>;
}

/** By the table as it is mapped. */
export type WaitingRows = Map<MappedTable, NewRows>;

/** So many values go into one statement. */
const valuesPerStatement = 5000;

/** Such an error tells which row of the statement it was. Of a single row, it says what it would of any. */
const dependsOnPlace = /^Duplicate entry| at row \d+$/;

/** Puts rows into a table in the order in which they come, many at once where their columns are the same. */
export class NewRows {
  private waiting: NewRow[] = [];

  constructor(
    private readonly session: WorkingSession,
    private readonly table: MappedTable,
  ) {}

  async add(row: NewRow): Promise<void> {
    const formOf = ({ counted, values }: NewRow) => String([counted, ...Object.keys(values)]);
    const [first = row] = this.waiting;
    const count = (this.waiting.length + 1) * Object.keys(row.values).length;
    if (count > valuesPerStatement || formOf(first) !== formOf(row)) await this.write();
    this.waiting.push(row);
  }

  /** Writes those that wait, then what belongs to them. */
  async write(): Promise<void> {
    const rows = this.waiting;
    this.waiting = [];
    if (rows.length === 0) return;
    try {
      await this.insert(rows);
    } catch (error) {
      if (rows.length === 1 || !dependsOnPlace.test((error as Error).message)) throw error;
      for (const row of rows) await this.insert([row]);
    }
    const others: WaitingRows = new Map();
    for (const row of rows) await row.addBelow?.(others);
    for (const below of others.values()) await below.write();
  }

  private async insert(rows: NewRow[]): Promise<void> {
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
    if (rows.length === 1 || !rows.some(({ addBelow }) => addBelow)) return;
    // A trigger can have chosen others.
    const [{ count }] = await queryRows(
      session,
      `SELECT COUNT(*) AS count FROM ${quoted(table.schema, table.table)} WHERE ${quoted(counted)} BETWEEN ? AND ?`,
      [id, rows.at(-1)?.values[counted]],
    );
    if (Number(count) !== rows.length) throw refused(table, "inserted without a key");
  }
}
