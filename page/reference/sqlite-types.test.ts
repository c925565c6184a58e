/*
 * Writes a value into an in-memory SQLite column, quoted only when the data type chosen by
 * sqliteTypeOf has a needsQuotes entry, and expects the same text back.
 */
import Database from "better-sqlite3";
import { expect, it } from "vitest";
import info from "./sqlite-info.json";
import { sqliteTypeOf } from "./sqlite-types";

it.each([
  ["UNSIGNED BIG INT", "5"],
  ["VARCHAR(20)", "5"],
  ["DOUBLE PRECISION", "0.5"],
  ["DECIMAL(10, 2)", "2.5"],
  ["DATETIME", "2024-01-02"],
  ["BOOLEAN", "1"],
  ["", "2024-01-02"],
])("a value written for a column of type %j is read back", (type, value) => {
  const needsQuotes = "needsQuotes" in info.dataTypes[sqliteTypeOf(type)];
  // Unquoted, 2024-01-02 would be computed and stored as 2021.
  const literal = needsQuotes ? `'${value}'` : value;
  const database = new Database(":memory:");
  database.exec(`CREATE TABLE t (a ${type}); INSERT INTO t VALUES (${literal})`);
  expect(String(database.prepare("SELECT a FROM t").pluck().get())).toBe(value);
});
