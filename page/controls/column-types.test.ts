import { expect, it, test } from "vitest";
import { DataType, DBType } from "../base";
import { Base64Convert } from "./base64-convert";
import {
  generateColumnInfo,
  getBaseTypeName,
  getDataTypeInfo,
  parseTypeLength,
} from "./column-types";
import { convertRowsToObjects } from "./row-records";

it.each([
  ["bytes", 65_535, DataType.Blob],
  ["bytes", 100, DataType.Binary],
  ["INT", 1, DataType.Boolean],
  ["int", 11, DataType.Int],
  ["timestamp", 0, DataType.DateTime],
  ["", 0, DataType.Unknown],
])("a result column of type %j and length %i", (type, length, expected) => {
  const [column] = generateColumnInfo(DBType.Ostra, [{ name: "a", type, length }]);

  expect(column).toMatchObject({ title: "a", field: "0", dataType: { type: expected } });
});

test("changes to a type's record stay with the caller", () => {
  getDataTypeInfo(DBType.Ostra, "VARCHAR").type = DataType.Bit;

  expect(getDataTypeInfo(DBType.Ostra, "varchar")).toMatchObject({
    type: DataType.Varchar,
    needsQuotes: true,
    characterMaximumLength: 65_535,
  });
});

test("SQLite types are known by what their names hold, and unknown ones count as text", () => {
  const types = ["VARCHAR(20)", "mediumint", "colour", ""];

  expect(types.map((type) => getDataTypeInfo(DBType.Sqlite, type).type)).toEqual([
    DataType.Text,
    DataType.Bigint,
    DataType.Text,
    DataType.Unknown,
  ]);
});

it.each([
  [" Decimal(10,2) ", "decimal", 10],
  ["VARCHAR(45)", "varchar", 45],
  ["enum('a','b')", "enum", 7],
  ["char(0)", "char", 7],
  ["(abc)", "(abc)", 7],
])("reads the column type %j", (text, name, length) => {
  expect([getBaseTypeName(DBType.Ostra, text), parseTypeLength(text, 7)]).toEqual([name, length]);
});

test("rows become records, with the bytes of BLOB columns decoded", () => {
  const columns = generateColumnInfo(DBType.Ostra, [
    { name: "id", type: "int", length: 11 },
    { name: "id", type: "bytes", length: 255 },
    { name: "hash", type: "bytes", length: 16 },
  ]);
  const rows = [
    [1, { $bytes: "AAEC" }, { $bytes: "AAEC" }],
    [2, null, null],
  ];

  const records = convertRowsToObjects(columns, rows);
  expect(records).toEqual([
    { 0: 1, 1: new Uint8Array([0, 1, 2]).buffer, 2: "AAEC" },
    { 0: 2, 1: null, 2: null },
  ]);
  expect(convertRowsToObjects(columns, records)).toBe(records);
});

it.each([[], [7], [7, 255], [0, 128, 255], [1, 2, 3, 4]])(
  "base-64 keeps the bytes %j",
  (...bytes) => {
    const text = Base64Convert.encode(bytes);

    expect(text).toBe(Buffer.from(bytes).toString("base64"));
    expect([...new Uint8Array(Base64Convert.decode(text))]).toEqual(bytes);
  },
);
