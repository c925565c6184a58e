import { type FoundTable, quoteName, quoteText, type Translation } from "../pieces/translation";
import { rowNumberColumn } from "../translating/changes";
import { familyOf, type Value } from "../types/column-type";
import { highestInteger, highestOf } from "../types/store";
import type { Connection } from "./connection";
import { fromSqlite } from "./natives";

/** Columns for fractions can count as well. */
const whole = (value: Value) =>
  BigInt(typeof value === "number" ? Math.floor(value) : ((value ?? 0) as bigint));

/** The last number that SQLite knows of a table's rows, also of those that are gone. */
export function lastNumber(connection: Connection, { definition, schema }: FoundTable): bigint {
  const [file, name] =
    "temporary" in definition && definition.temporary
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
  /** The numbers that it has given, as ranges in which no row has brought its own. */
  private given: { first: bigint; last: bigint }[] = [];
  private kept: Value = null;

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
  }

  /** Gives the rows of a statement that was refused the same numbers once more. */
  again<T>(work: () => T): T {
    const { following, given } = this;
    this.given = [];
    this.begin();
    try {
      return work();
    } finally {
      Object.assign(this, { following, given });
    }
  }

  /** The given value, or the next number in place of NULL. */
  next(value: Value): Value {
    const { following, given, highest } = this;
    if (value !== null) {
      const own = whole(value);
      if (own >= following) this.following = own + 1n;
      return value;
    }
    // A counter that has come to its end gives out its last number again, which its key refuses.
    const number = highest !== undefined && following > highest ? highest : following;
    const range = given.at(-1);
    if (range?.last === number - 1n) range.last = number;
    else given.push({ first: number, last: number });
    this.following = number + 1n;
    return fromSqlite(number);
  }

  /** Who adds the rows one at a time knows which number was kept. */
  noteKept(number: Value): void {
    this.kept ??= number;
  }

  /** The number of the first row that has kept the one it was given: others were refused, or found there already. */
  get firstKept(): Value {
    if (this.kept !== null) return this.kept;
    const { column, table } = this.counter;
    const name = quoteName(column.name);
    const sql = `SELECT min(${name}) FROM ${table.sql} WHERE ${name} BETWEEN $first AND $last`;
    for (const range of this.given) {
      const [found] = this.connection.values(sql, range);
      if (found !== null) return found;
    }
    return null;
  }
}
