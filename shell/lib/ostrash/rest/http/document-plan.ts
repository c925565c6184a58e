import { writeJson } from "../../../../../protocol/exact-json";
import type { Values } from "./mapping";
import { PlannedRow } from "./planned-row";
import type { Document, FoundDocument } from "./read-documents";
import { refused } from "./refusal";
import { type StoredTable, textOf } from "./stored-tables";

/** A place of a document that speaks of a row. */
export interface Mention {
  row: PlannedRow;
  /** None where the row goes, with all its lists. */
  document?: Document;
  /** The row as it was read. */
  held?: FoundDocument;
  /** Columns that the place cannot change: by which the row was found, or which bind it to its list. */
  settled?: Values;
}

/** All that a document changes. Nothing of it is written yet. */
export class DocumentPlan {
  /** After those that they name, as far as possible. */
  readonly added = new Set<PlannedRow>();
  /** Rows that the document takes out of lists, as these map them. What belongs to them goes along. */
  readonly removed: Array<{ row: PlannedRow; table: StoredTable }> = [];
  private readonly known = new Map<string, PlannedRow>();
  private readonly made: PlannedRow[] = [];

  /** The record of a row that was read. */
  rowOf(table: StoredTable, { stored }: FoundDocument): PlannedRow {
    if (table.primaryKey.length === 0) return new PlannedRow(table, stored);
    const name = nameOf(table, (column) => stored[column]);
    const row = this.known.get(name) ?? new PlannedRow(table, stored);
    this.known.set(name, row);
    // Each place reads the columns that it needs.
    if (row.stored !== stored) Object.assign(row.stored ?? {}, stored);
    return row;
  }

  make(table: StoredTable, values: Values = {}): PlannedRow {
    if (!table.allows.insert) throw refused(table, "inserted");
    const row = new PlannedRow(table);
    Object.assign(row.values, values);
    this.made.push(row);
    return row;
  }

  /** A new row that another place of the document names. */
  newRowWith({ schema, table }: StoredTable, key: Values): PlannedRow | undefined {
    return this.made.find(
      (row) =>
        row.table.schema === schema &&
        row.table.table === table &&
        Object.entries(key).every(([name, value]) => row.isSame(name, row.values[name], value)),
    );
  }

  /** All that go: those that were removed, and what belongs to them. */
  get gone(): PlannedRow[] {
    return [...this.known.values()].filter(({ isGone }) => isGone);
  }

  /** Those of one table follow each other, after the rows to whose lists they belong. */
  get changed(): PlannedRow[] {
    const rows = [...this.known.values()].filter(({ values }) => Object.keys(values).length > 0);
    const tables = new Set(rows.map(({ table }) => table));
    return [...tables].flatMap((table) => rows.filter((row) => row.table === table));
  }

  /** Those that are there by now, and are to be there in the end. */
  get kept(): PlannedRow[] {
    const rows = [...this.known.values()];
    const added = [...this.added].filter(({ canBeFound, isWritten }) => isWritten && canBeFound);
    return [
      ...rows.filter(({ isKept, values }) => isKept || Object.keys(values).length > 0),
      ...added,
    ];
  }

  /** Nobody can tell what becomes of a row that goes at one place, and stays or comes back at another. */
  check(): void {
    const added = [...this.added].map((row) =>
      this.known.get(nameOf(row.table, (column) => row.valueIn(column))),
    );
    const both = [...added, ...this.kept].find((row) => row?.isGone);
    if (both) throw refused(both.table, "both kept and left out");
    const renamed = this.changed.find(({ changesListKeys }) => changesListKeys);
    if (renamed) throw refused(renamed.table, "given another key and other lists at once");
  }
}

/** The same for a row however its values are written. */
const nameOf = (table: StoredTable, valueIn: (column: string) => unknown): string =>
  writeJson([
    table.schema,
    table.table,
    ...table.primaryKey.map((column) => textOf(table, column, valueIn(column))),
  ]);
