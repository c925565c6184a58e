import { expect, it } from "vitest";
import { collectSettingsValues, filterSettingsTree } from "./settings-filter";
import { settingsRegistry } from "./settings-registry";

const filter = (searchText: string, showAdvanced = false) =>
  filterSettingsTree(settingsRegistry.children!, { searchText, showAdvanced });

it.each([
  ["minimap", ["editor.showMinimap", "dbEditor.useMinimap"]],
  ["WRAP", ["editor.wordWrap", "editor.wordWrapColumn", "editor.reformatter.maxInlineLength"]],
  ["(", ["editor.wideColumnsWidth", "editor.showHidden", "sql.limitRowCount"]],
  ["no such thing", []],
])("finds %s in titles and descriptions", (text, ids) => {
  const { categories, count } = filter(text);
  const found = collectSettingsValues(categories).flatMap(({ value }) => value?.id ?? []);
  expect([count, found]).toEqual([ids.length, ids]);
});

it("shows advanced settings on request, and no empty category", () => {
  const workers = (showAdvanced: boolean) =>
    filter("worker", showAdvanced).categories.map(({ id, values }) => [id, values.length]);
  expect(workers(false)).toEqual([["workers", 1]]);
  expect(workers(true)).toEqual([["workers", 4]]);
});
