import { expect, it } from "vitest";
import { ItemTree } from "./tree-items";

const tree = new ItemTree([
  { id: "b", parent: "a", label: "Blue" },
  { id: "t", label: "Tenancy" },
  { id: "a", parent: "t", label: "Apps" },
  { id: "c", parent: "a", label: "Cyan" },
  { id: "l", parent: "elsewhere", label: "Lost" },
  { id: "x", parent: "y", label: "X" },
  { id: "y", parent: "x", label: "Y" },
]);

const drawn = (filter?: string, expanded = tree.parents) =>
  tree
    .rows(new Set(expanded), filter)
    .map(({ depth, item, match }) => "-".repeat(depth) + item.label + (match?.join() ?? ""));

it("keeps the order of the list, and loses nobody without a parent", () => {
  expect(drawn()).toEqual(["Tenancy", "-Apps", "--Blue", "--Cyan", "Lost", "X", "Y"]);
  expect(drawn("", ["t"])).toEqual(["Tenancy", "-Apps", "Lost", "X", "Y"]);
});

it("filters to what matches and the way there", () => {
  expect(drawn("LU")).toEqual(["Tenancy", "-Apps", "--Blue1,3"]);
  expect(drawn("lu", [])).toEqual(["Tenancy"]);
  expect(drawn("zz")).toEqual([]);
});

it.each([
  ["b", "Apps / Blue"],
  ["a", "Apps"],
  ["t", "Tenancy"],
  ["x", "X"],
  ["gone", undefined],
])("writes the way to %s", (id, label) => expect(tree.pathLabel(id)).toBe(label));
