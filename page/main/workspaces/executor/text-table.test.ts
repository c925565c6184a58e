import { expect, it } from "vitest";
import { DataType } from "../../../base/data-types";
import type { ColumnInfo } from "../../../controls";
import { TextTable } from "./text-table";

const column = (title: string, type: DataType, field = title) =>
  ({ title, field, dataType: { type } }) as ColumnInfo;

it("prints packets as one table, with numbers on the right and long values over several lines", () => {
  const table = new TextTable([
    column("id", DataType.Int),
    column("a\nb", DataType.Varchar, "text"),
    column("bytes", DataType.Blob),
  ]);
  const bytes = new Uint8Array([1, 171]).buffer;
  const first = table.print([{ id: 1, text: "one\ntwo", bytes }], { isFirst: true });
  const last = table.print([{ id: 1234, text: null, bytes: null }], { isLast: true });
  expect(`\n${first}${last}`).toBe(`
+----+------+--------+
| id | a\\nb | bytes  |
+----+------+--------+
|  1 | one  |        |
|    | two  | 0x01ab |
| 1234 | null | null   |
+------+------+--------+
`);
});

it("cuts bytes after 64 digits", () => {
  const table = new TextTable([column("bytes", DataType.Blob)]);
  const row = table.print([{ bytes: new ArrayBuffer(33) }]);
  expect(row).toBe(`| 0x${"0".repeat(64)}… |\n`);
});
