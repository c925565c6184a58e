import { writeJson } from "../../../../../protocol/exact-json";
import type { Values } from "./mapping";
import { Refusal, refused } from "./refusal";
import { type StoredTable, textOf } from "./stored-tables";

/** What a document wants of one row, whichever of its places speak of it. */
export class PlannedRow {
  /** What its columns get: values, or what other rows have in theirs. */
  readonly values: Values = {};
  isGone = false;
  /** A list has it that could leave it out, be it as before, or a place names it that did not. */
  isKept = false;
  /** Others will name it, for which its key must be known. */
  isNamed = false;
  isWritten: boolean;
  /** Columns that the rows of its lists have in their own keys, where these lists change. */
  readonly listKeys = new Set<string>();
  private readonly lists = new Set<string>();

  /** New rows hold nothing yet. */
  constructor(
    readonly table: StoredTable,
    readonly stored?: Values,
  ) {
    this.isWritten = stored !== undefined;
  }

  /** Rows that are there keep it. */
  get key(): Values {
    const { primaryKey } = this.table;
    if (primaryKey.length === 0) throw refused(this.table, "changed without a key");
    return Object.fromEntries(primaryKey.map((name) => [name, this.valueIn(name)]));
  }

  /** A new row can have no key, or one that only the server knows. */
  get canBeFound(): boolean {
    const { primaryKey } = this.table;
    return primaryKey.length > 0 && primaryKey.every((name) => this.valueIn(name) !== undefined);
  }

  /** As it will be. Undefined as long as only the server could tell. */
  valueIn(column: string): unknown {
    return finalValue(
      Object.hasOwn(this.values, column) ? this.values[column] : this.stored?.[column],
    );
  }

  /** Rows that are to change would have other keys by then. */
  get changesListKeys(): boolean {
    return [...this.listKeys].some(
      (column) => !this.isSame(column, this.valueIn(column), this.stored?.[column]),
    );
  }

  /** For rows that name this one. */
  columnFor(column: string): ColumnOf {
    this.isNamed = true;
    return new ColumnOf(this, column);
  }

  /** Whether both say the same of a column, however they are written. */
  isSame(column: string, one: unknown, other: unknown): boolean {
    const [first, second] = [one, other].map(finalValue);
    if (first !== undefined && second !== undefined) {
      return textOf(this.table, column, first) === textOf(this.table, column, second);
    }
    return one instanceof ColumnOf && other instanceof ColumnOf && one.row === other.row;
  }

  set(column: string, value: unknown): void {
    if (this.stored && this.table.primaryKey.includes(column)) {
      if (this.isSame(column, this.stored[column], value)) return;
      throw refused(this.table, "given another key");
    }
    if (Object.hasOwn(this.values, column) && !this.isSame(column, this.values[column], value)) {
      const { table } = this.table;
      throw new Refusal(400, `The document gives a row of ${table} two values for "${column}".`);
    }
    this.values[column] = value;
  }

  /** Whether another place has said the same of a list that belongs to the row. */
  isRepeated(list: unknown[]): boolean {
    const text = writeJson(list);
    const isKnown = this.lists.has(text);
    this.lists.add(text);
    return isKnown;
  }

  /** Whether all rows are there that it names. */
  get isReady(): boolean {
    const values = Object.values(this.values);
    return values.every((value) => !(value instanceof ColumnOf) || value.row.isWritten);
  }

  get finalValues(): Values {
    const entries = Object.entries(this.values).map(([column, value]) => {
      const final = finalValue(value);
      if (final === undefined && value instanceof ColumnOf) {
        throw refused(value.row.table, "inserted without a key");
      }
      return [column, final];
    });
    return Object.fromEntries(entries);
  }
}

/** The value of another row's column. Of a new row, the server may have to give it first. */
class ColumnOf {
  constructor(
    readonly row: PlannedRow,
    readonly column: string,
  ) {}
}

const finalValue = (value: unknown): unknown =>
  value instanceof ColumnOf ? value.row.valueIn(value.column) : value;
