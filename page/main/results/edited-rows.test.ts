import { expect, it } from "vitest";
import { DataType, defaultCellValue } from "../../base";
import type { ColumnInfo, RowRecord } from "../../controls";
import { EditedRows } from "./edited-rows";
import { type EditingInfo, noEdits, type RowChanges, withChanges } from "./editing-info";

/** A result with the columns id and name, and somebody who works in it. */
class Result {
  columns = ["id", "name"].map(
    (title, index) =>
      ({
        field: String(index),
        title,
        dataType: { type: DataType.Varchar },
        inPK: index === 0,
        nullable: true,
      }) as ColumnInfo,
  );
  rows: RowRecord[] = [];
  editing?: EditingInfo;
  readonly edited = new EditedRows(this);

  constructor(private read: RowRecord[]) {
    this.show();
  }

  type(row: number, title: string, value: unknown): void {
    const data = this.rows[row];
    const field = title === "id" ? "0" : "1";
    const change = this.edited.change(data, title, value, data[field]);
    data[field] = value;
    this.editing = withChanges(this.editing ?? noEdits, [change]);
  }

  add(): void {
    const { change, row } = this.edited.add();
    this.rows.push(row);
    this.editing = withChanges(this.editing ?? noEdits, [change]);
  }

  /** Applies what was typed so far. More may be typed before the table has taken it. */
  apply(meanwhile = () => {}): void {
    const { rowChanges } = this.editing!;
    meanwhile();
    // Only keys that were typed tell where a row is.
    const made = Array.from(rowChanges, ([id, { changes, row }]) => {
      return [id, { ...row, ...Object.fromEntries(changes) }] as const;
    }).filter(([, { id }]) => id !== defaultCellValue);
    this.keep(this.edited.apply(rowChanges, new Map(made)));
  }

  readAgain(read: RowRecord[]): string[] {
    const noteRead = this.edited.reading();
    this.read = read;
    noteRead();
    const { found, lost } = this.edited.find(read, true);
    this.keep(found);
    this.show();
    return lost;
  }

  show(): void {
    // The store gives copies.
    this.rows = this.edited.shown(structuredClone(this.read), true);
  }

  get texts(): string[] {
    return this.rows.map((row) => `${row[0]} ${row[1]}`);
  }

  get changes(): unknown[] {
    return [...(this.editing?.rowChanges.values() ?? [])].map(({ changes, row }) => [
      row.id,
      ...changes.values(),
    ]);
  }

  private keep(rowChanges: RowChanges): void {
    this.editing = { ...noEdits, rowChanges };
  }
}

const row = (id: unknown, name: unknown) => ({ 0: id, 1: name });

it("knows a row whose key was changed twice, and who has got its first key since", () => {
  const result = new Result([row(1, "Ann"), row(2, "Bob")]);
  result.type(0, "id", 5);
  result.apply();
  result.type(0, "id", 6);
  result.type(1, "id", 1);
  result.apply();
  result.show();
  expect(result.texts).toEqual(["6 Ann", "1 Bob"]);
  result.type(1, "name", "Ben");
  result.readAgain([row(1, "Bob"), row(6, "Ann")]);
  expect([result.texts, result.changes]).toEqual([["1 Ben", "6 Ann"], [[1, "Ben"]]]);
});

it("leaves what is typed on into new rows in each of them, also where the table makes their keys", () => {
  const result = new Result([]);
  result.add();
  result.add();
  result.type(0, "name", "Ann");
  result.type(1, "name", "Bob");
  result.apply(() => result.type(1, "name", "Ben"));
  result.type(0, "name", "Ann B.");
  result.show();
  expect(result.texts.map((text) => text.split(" ").slice(1).join(" "))).toEqual(["Ann B.", "Ben"]);
  expect(result.readAgain([row("x7", "Ann"), row("k2", "Bob")])).toEqual([
    "The row that this was typed into can no longer be found: Ben",
    "The row that this was typed into can no longer be found: Ann B.",
  ]);
});

it("keeps changed rows that the query finds no more until the user asks for the rows once more", () => {
  const result = new Result([row(1, "open"), row(2, "open")]);
  result.type(0, "name", "paid");
  result.apply();
  const read = [row(2, "open"), row(3, "open")];
  result.readAgain(read);
  expect(result.texts).toEqual(["2 open", "3 open", "1 paid"]);
  result.type(2, "name", defaultCellValue);
  expect(result.edited.withoutChanges()).toHaveLength(3);
  result.edited.forget();
  result.readAgain(read);
  expect(result.texts).toEqual(["2 open", "3 open"]);
});
