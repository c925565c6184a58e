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
}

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
    const [first = row] = this.waiting;
    const names = Object.keys(row.values);
    const isFull = (this.waiting.length + 1) * names.length > valuesPerStatement;
    if (isFull || String(Object.keys(first.values)) !== String(names)) await this.write();
    this.waiting.push(row);
  }

  /** Writes those that wait. */
  async write(): Promise<void> {
    const rows = this.waiting;
    this.waiting = [];
    if (rows.length === 0) return;
    try {
      await insertRows(this.session, this.table, rows);
    } catch (error) {
      if (rows.length === 1 || !dependsOnPlace.test((error as Error).message)) throw error;
      for (const row of rows) await insertRows(this.session, this.table, [row]);
    }
  }
}

/** Of the same columns. Answers the number that the server has given to the first one. */
export async function insertRows(
  session: WorkingSession,
  table: MappedTable,
  rows: NewRow[],
): Promise<unknown> {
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
  if (!counted) return undefined;
  const [{ id }] = await queryRows(session, "SELECT LAST_INSERT_ID() AS id");
  if (Number(id) === 0) throw refused(table, "inserted without a key");
  return id;
}
