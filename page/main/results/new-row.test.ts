import { afterAll, beforeAll, expect, it } from "vitest";
import { DataType, DBType } from "../../base";
import { generateColumnInfo } from "../../controls/column-types";
import { newRow } from "./new-row";

const machine = process.env.TZ;
beforeAll(() => {
  process.env.TZ = "Asia/Kolkata";
});
afterAll(() => {
  if (machine === undefined) delete process.env.TZ;
  else process.env.TZ = machine;
});

it.each([
  ["by the user's clock", DBType.Ostra, ["2027-01-05 02:00:00", "2027-01-05", "02:00:00"]],
  ["as SQLite itself does", DBType.Sqlite, ["2027-01-04 20:30:00", "2027-01-04", "20:30:00"]],
])("begins a new row's times %s", (_, dbType, expected) => {
  const types = [DataType.DateTime, DataType.Date, DataType.Time];
  const columns = types.map((type, index) => {
    const [column] = generateColumnInfo(dbType, [{ name: "a", type: "text", length: 0 }]);
    return { ...column, field: String(index), dataType: { type }, default: "CURRENT_TIMESTAMP" };
  });
  expect(Object.values(newRow(columns, new Date("2027-01-04T20:30:00Z")))).toEqual(expected);
});
