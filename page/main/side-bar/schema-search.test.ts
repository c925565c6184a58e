import { expect, it } from "vitest";
import { CdmEntityType } from "../../app/entries/entity-types";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import {
  type FoundEntry,
  getFuzzyMatchIndices,
  parseSchemaSearchFilter,
  searchEntries,
} from "./schema-search";

const { Column, Schema, SchemaGroup, Table, TableGroup } = CdmEntityType;

function entry(type: CdmEntityType, caption: string, ...children: CdmEntry[]): CdmEntry {
  const state = { isLeaf: type === Column, expandedOnce: caption !== "products" };
  return { type, caption, state, getChildren: () => children } as unknown as CdmEntry;
}

const tree = [
  entry(
    Schema,
    "shop",
    entry(
      SchemaGroup,
      "Tables",
      entry(Table, "orders", entry(TableGroup, "Columns", entry(Column, "note"))),
      entry(Table, "products", entry(TableGroup, "Columns")),
    ),
  ),
  entry(Schema, "orders_db", entry(SchemaGroup, "Tables")),
];

/** Captions with the found letters in capitals, and what is below them. */
const shown = (found: readonly FoundEntry[]): unknown[] =>
  found.map(({ children, entry: { caption }, marks = [] }) => {
    const text = [...caption.toLowerCase()]
      .map((letter, index) => (marks.includes(index) ? letter.toUpperCase() : letter))
      .join("");
    return children?.length ? { [text]: shown(children) } : text;
  });

it.each([
  ["ord", [{ shop: [{ tables: ["ORDers"] }] }, "ORDers_db"]],
  ["s.p", [{ Shop: [{ tables: ["Products"] }] }]],
  ["orders.note", [{ shop: [{ tables: [{ ORDERS: [{ columns: ["NOTE"] }] }] }] }]],
  ["s.o.nt", [{ Shop: [{ tables: [{ Orders: [{ columns: ["NoTe"] }] }] }] }]],
  // Every table has such a folder: only those that were opened tell something.
  ["columns", [{ shop: [{ tables: [{ orders: ["COLUMNS"] }] }] }]],
  ["a.b.c.d", []],
])("finds %s in the tree", (text, found) => {
  expect(shown(searchEntries(tree, parseSchemaSearchFilter(text)))).toEqual(found);
});

it("reads quoted names and drops empty parts", () => {
  expect(parseSchemaSearchFilter(" `shop` ..  `Orders` ")).toEqual(["shop", "orders"]);
  expect(parseSchemaSearchFilter(" . ")).toEqual([]);
});

it("counts letters, not halves of them", () => {
  expect(getFuzzyMatchIndices("ab", "😀aXb")).toEqual([1, 3]);
});
