import { ofRow, type Piece, type Translation } from "../pieces/translation";

/**
 * The rows of a query, worked out before the clauses that are still to come. These name what the rows bring
 * along, so that no value is worked out again where it could be another.
 */
export class ReadyRows {
  private readonly columns = new Map<string, string>();
  private readonly name: string;
  private readonly values = ["1"];

  constructor(
    t: Translation,
    readonly before?: ReadyRows,
    /** Each is a group, or has passed GROUP BY at least. */
    readonly areGrouped = false,
  ) {
    this.name = `"~rows ${t.keptValues++}"`;
  }

  /** Brings a value along, and answers its name. */
  add(sql: string): string {
    return `${this.name}."~${this.values.push(sql) - 1}"`;
  }

  addPiece(piece: Piece): Piece {
    if (piece.constant !== undefined) return piece;
    const { kept, sql } = piece;
    return { ...piece, sql: this.add(sql), kept: kept && this.add(kept), effects: ofRow };
  }

  /** The name of a column of the tables behind FROM. */
  column(sql: string): string {
    const known = this.columns.get(sql) ?? this.add(this.before?.column(sql) ?? sql);
    this.columns.set(sql, known);
    return known;
  }

  /** All that was named, found by what stands behind the select list. */
  from(rest: string): string {
    const names = this.values.map((_, index) => `"~${index}"`).join(", ");
    const rows = `SELECT ${this.values.join(", ")}${rest}`;
    return ` FROM (WITH "~all"(${names}) AS MATERIALIZED (${rows}) SELECT * FROM "~all") AS ${this.name}`;
  }
}
