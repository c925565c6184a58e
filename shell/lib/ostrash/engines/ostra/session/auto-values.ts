import type { Value } from "../reading/syntax";
import { rowNumberColumn } from "../translating/changes";
import {
  type FoundTable,
  quoteName,
  quoteText,
  type Translation,
} from "../translating/translation";
import { familyOf } from "../types/column-type";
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
  private following: bigint;
  private readonly highest?: bigint;
  private first?: bigint;

  constructor(
    private readonly connection: Connection,
    private readonly counter: Counter,
  ) {
    const { column, table } = counter;
    const isRowNumber = rowNumberColumn(table.definition)?.name === column.name;
    const end = isRowNumber ? highestInteger : highestOf;
    this.highest = familyOf(column.type) === "integer" ? end(column.type) : undefined;
    this.following = (isRowNumber ? lastNumber(connection, table) : 0n) + 1n;
    // SQLite's counter does not know of numbers that an UPDATE has given.
    const largest = `SELECT max(${quoteName(column.name)}) FROM ${table.sql}`;
    this.next(connection.values(largest)[0] ?? 0);
  }

  /** The given value, or the next number in place of NULL. */
  next(value: Value): Value {
    const { following, highest } = this;
    if (value !== null) {
      const given = whole(value);
      if (given >= following) this.following = given + 1n;
      return value;
    }
    // A counter that has come to its end gives out its last number again, which its key refuses.
    const number = highest !== undefined && following > highest ? highest : following;
    this.first ??= number;
    this.following = number + 1n;
    return fromSqlite(number);
  }

  /** The first row that has kept its number: others were refused, or found there already. */
  get firstKept(): Value {
    if (this.first === undefined) return null;
    const { column, table } = this.counter;
    const name = quoteName(column.name);
    const isNew = `${name} BETWEEN ${this.first} AND ${this.following - 1n}`;
    return this.connection.values(`SELECT min(${name}) FROM ${table.sql} WHERE ${isNew}`)[0];
  }
}
