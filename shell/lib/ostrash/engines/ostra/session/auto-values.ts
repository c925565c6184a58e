import {
  type FoundTable,
  isTemporary,
  quoteName,
  quoteText,
  type Translation,
} from "../pieces/translation";
import { rowNumberColumn } from "../translating/changes";
import { familyOf, type Value } from "../types/column-type";
import { highestInteger, highestOf } from "../types/store";
import type { Connection } from "./connection";
import { fromSqlite } from "./natives";

/** Columns for fractions can count as well. */
const whole = (value: Value) =>
  BigInt(typeof value === "number" ? Math.floor(value) : ((value ?? 0) as bigint));

/** The last number that SQLite knows of a table's rows, also of those that are gone. */
export function lastNumber(connection: Connection, table: FoundTable): bigint {
  const { definition, schema } = table;
  const [file, name] = isTemporary(table)
    ? ["temp", `${schema}.${definition.name}`]
    : [connection.schemas.attach(schema), definition.name];
  const counter = `SELECT seq FROM ${file}.sqlite_sequence WHERE name = ${quoteText(name)}`;
  return whole(connection.values(counter)[0]);
}

type Counter = NonNullable<Translation["counter"]>;

/** Gives the new rows of a statement their numbers, where SQLite does not do so itself. */
export class AutoValues {
  private following = 1n;
  private readonly highest?: bigint;
  /** How many rows have come. */
  private row = 0;
  /** The numbers that it has given to rows one after the other, but for the first ones that none has kept. */
  private given: { row: number; first: bigint; count: number }[] = [];
  /** Numbers still to come that rows have got by an update of the same statement. */
  private readonly taken = new Set<bigint>();

  constructor(
    private readonly connection: Connection,
    private readonly counter: Counter,
  ) {
    const { column } = counter;
    const end = this.isRowNumber ? highestInteger : highestOf;
    this.highest = familyOf(column.type) === "integer" ? end(column.type) : undefined;
    this.begin();
  }

  private get isRowNumber(): boolean {
    const { column, table } = this.counter;
    return rowNumberColumn(table.definition)?.name === column.name;
  }

  private begin(): void {
    const { column, table } = this.counter;
    this.following = (this.isRowNumber ? lastNumber(this.connection, table) : 0n) + 1n;
    // SQLite's counter does not know of numbers that an UPDATE has given.
    const largest = `SELECT max(${quoteName(column.name)}) FROM ${table.sql}`;
    this.next(this.connection.values(largest)[0] ?? 0);
    this.row = 0;
  }

  /** Gives the rows of a statement that was refused the same numbers once more. */
  again<T>(work: () => T): T {
    const { following, given, row } = this;
    this.given = [];
    this.begin();
    try {
      return work();
    } finally {
      Object.assign(this, { following, given, row });
    }
  }

  /** The given value, or the next number in place of NULL. */
  next(value: Value): Value {
    const { given, highest, taken } = this;
    const row = ++this.row;
    if (value !== null) {
      const own = whole(value);
      if (own >= this.following) this.following = own + 1n;
      return value;
    }
    while (taken.has(this.following)) this.following++;
    const { following } = this;
    // A counter that has come to its end gives out its last number again, which its key refuses.
    const number = highest !== undefined && following > highest ? highest : following;
    const last = given.at(-1);
    const isNext =
      last && last.row + last.count === row && last.first + BigInt(last.count) === number;
    if (isNext) last.count++;
    else given.push({ row, first: number, count: 1 });
    this.following = number + 1n;
    return fromSqlite(number);
  }

  /** A row has got this number by an update, and no new one may get it as well. */
  take(value: Value): void {
    const number = whole(value);
    if (number >= this.following) this.taken.add(number);
  }

  /** A row is not added after all: the last one, or another. */
  leaveRow(row: Value = this.row): void {
    if (this.given[0]?.row === row) this.leaveFirst();
  }

  /** The same where only the number is known that the row was given. */
  leaveNumber(number: Value): void {
    if (this.given[0]?.first === whole(number)) this.leaveFirst();
  }

  private leaveFirst(): void {
    const [range] = this.given;
    range.row++;
    range.first++;
    if (--range.count === 0) this.given.shift();
  }

  /** Whether the first row that keeps the number it was given can be one of these. */
  isOpen(rows: Value[]): boolean {
    return this.given.length > 0 && rows.includes(this.given[0].row);
  }

  /** The number of the first row that has kept the one it was given: others were refused, or found there already. */
  get firstKept(): Value {
    return this.given.length > 0 ? fromSqlite(this.given[0].first) : null;
  }
}
