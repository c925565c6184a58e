import { expect, it } from "vitest";
import { MenuBar } from "./menu-model";

it("finds what was chosen in a menu that has changed since, if it can be chosen by now", () => {
  const bar = new MenuBar();
  const set = (recent: string[], canSave: boolean) =>
    bar.set([
      ...recent.map((label) => ({ label })),
      { label: "File", submenu: [{ id: "save", label: "Save", enabled: canSave }] },
    ]);
  set(["a.sql"], false);
  const { revision } = bar;
  const labels = () => [[0], [1, 0]].map((path) => bar.find(revision, path)?.label);
  expect(labels()).toEqual(["a.sql", undefined]);
  set(["b.sql", "a.sql"], false);
  set(["b.sql", "a.sql"], true);
  expect(labels()).toEqual(["a.sql", "Save"]);
});
