import { expect, it } from "vitest";
import { DBType } from "../../../base/connection-details";
import { generateColumnInfo } from "../../../controls/column-types";
import { addDetails, type Catalogue, findTable, withKeys } from "./column-details";

const columnsOf = (...titles: string[]) =>
  generateColumnInfo(
    DBType.Sqlite,
    titles.map((name) => ({ name, type: "TEXT", length: 0 })),
  );

it.each([
  ["all keys", ["ID", "name"], ["id"], [], true, []],
  ["a missing key", ["name"], ["id"], [], false, []],
  ["a table without keys", ["name"], [], [], false, []],
  ["a key under another's name", ["id", "name"], ["id"], ["id"], false, []],
  ["a key that comes twice", ["id", "name", "id"], ["id"], [], false, []],
  ["other columns twice or computed", ["id", "a", "A", "b + 1"], ["id"], ["b + 1"], true, ["a", "A", "b + 1"]], // biome-ignore format: a row
])("edits rows with %s", (_, titles, keys, computed, updatable, readOnlyTitles) => {
  const rights = withKeys(columnsOf(...titles), keys, computed);
  expect(rights).toMatchObject({ updatable, readOnlyTitles });
  expect(rights.columns.some(({ inPK }) => inPK)).toBe(updatable);
});

/** An SQLite file with these tables and views, each with its keys. All have the columns a and b. */
function catalogueOf(tables: Record<string, string[]>): Catalogue {
  return {
    getSchemaObjectNames: async () => ["t"],
    getTableObjectNames: async (schema: string, table: string, type: string) => {
      const keys = tables[`${schema}.${table}`];
      if (!keys) throw new Error("There is no such table.");
      return type === "Column" ? ["a", "b"] : keys;
    },
  } as unknown as Catalogue;
}

it.each([
  ["t", { "main.t": ["id"] }, { schema: "main", name: "t", keys: ["id"] }],
  ["t", { "main.t": ["id"], "temp.t": ["a"] }, { schema: "temp", name: "t", keys: ["a"] }],
  ["T", { "main.T": ["id"], "temp.T": [] }, { schema: "temp", name: "T", keys: ["a", "b"] }],
  ["view", { "main.view": [] }, undefined],
  ["main.`a.b`", { "main.a.b": ["id"] }, { schema: "main", name: "a.b", keys: ["id"] }],
])("finds the table %s among %j", async (name, tables, expected) => {
  expect(await findTable(name, DBType.Sqlite, catalogueOf(tables))).toEqual(expected);
});

it("tells defaults, NULL and what is generated for the columns that can be edited, whatever stands between them", async () => {
  const details = {
    id: { name: "id", isPk: 1, notNull: 1 },
    name: { name: "name", notNull: 0, default: "x", type: "DATE" },
    label: { name: "label", notNull: 0, isGenerated: 1 },
  };
  const catalogue = {
    getTableObjectNames: async () => Object.keys(details),
    getColumnsMetadata: async (places: { column: string }[]) =>
      places.map(({ column }) => details[column as keyof typeof details]),
  } as unknown as Catalogue;
  const columns = columnsOf("NAME", "1 + 1", "id", "label");
  const readOnlyTitles = ["1 + 1"];
  const table = { schema: "main", name: "t", keys: ["id"] };
  await addDetails(columns, readOnlyTitles, table, catalogue);
  expect(columns[0].declaredType).toBe("DATE");
  expect(columns.map(({ default: value, nullable }) => [value, nullable])).toEqual([
    ["x", true],
    [undefined, false],
    [undefined, false],
    [undefined, true],
  ]);
  expect(readOnlyTitles).toEqual(["1 + 1", "label"]);
});
