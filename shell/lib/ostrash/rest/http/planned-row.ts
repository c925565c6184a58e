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
  /** Columns that the server changes with those of the row to whose list it belongs. */
  private readonly following = new Map<string, ColumnOf>();
  private readonly lists = new Set<string>();

  /** New rows hold nothing yet. */
  constructor(
    readonly table: StoredTable,
    readonly stored?: Values,
  ) {
    this.isWritten = stored !== undefined;
  }

  /** By which a row that was read is found, also if it is to get another one. */
  get key(): Values {
    const { primaryKey } = this.table;
    if (primaryKey.length === 0) throw refused(this.table, "changed without a key");
    return Object.fromEntries(primaryKey.map((name) => [name, this.stored?.[name]]));
  }

  /** The same once the rows to whose lists it belongs are written. */
  get followedKey(): Values {
    const entries = Object.entries(this.key).map(([name, value]) => {
      const followed = this.following.get(name);
      return [name, followed ? finalValue(followed) : value];
    });
    return Object.fromEntries(entries);
  }

  /** By which it is found once all is written. */
  get finalKey(): Values {
    return Object.fromEntries(Object.keys(this.key).map((name) => [name, this.valueIn(name)]));
  }

  /** A new row can have no key, or one that only the server knows. */
  get canBeFound(): boolean {
    const { primaryKey } = this.table;
    return primaryKey.length > 0 && primaryKey.every((name) => this.valueIn(name) !== undefined);
  }

  follow(column: string, other: ColumnOf): void {
    if (other.isChanging) this.following.set(column, other);
  }

  isChanging(column: string): boolean {
    return Object.hasOwn(this.values, column) || this.following.has(column);
  }

  /** As it will be. Undefined as long as only the server could tell. */
  valueIn(column: string): unknown {
    const other = this.following.get(column) ?? this.stored?.[column];
    return finalValue(Object.hasOwn(this.values, column) ? this.values[column] : other);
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

  /** Whether all rows are there that it names, or that those name whose keys it follows. */
  get isReady(): boolean {
    const rows = new Set<PlannedRow>([this]);
    // This also comes to those that are added on the way.
    for (const { following } of rows) for (const { row } of following.values()) rows.add(row);
    const values = [...rows].flatMap((row) => Object.values(row.values));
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

  get isChanging(): boolean {
    return this.row.isChanging(this.column);
  }
}

const finalValue = (value: unknown): unknown =>
  value instanceof ColumnOf ? value.row.valueIn(value.column) : value;
