import { expect, it } from "vitest";
import { Menu } from "./menu-model";

it("finds what was chosen in a menu that has changed since, if it can be chosen by now", () => {
  const menu = (recent: string[], canSave: boolean) =>
    new Menu([
      { label: "Recent", submenu: recent.map((label) => ({ label })) },
      { label: "File", submenu: [{ id: "save", label: "Save", enabled: canSave }] },
    ]);
  const [recent, file] = menu(["a.sql"], true).drawn;
  const chosen = [recent, file].map(({ submenu }) => submenu![0].id);
  const labels = (now: Menu) => chosen.map((id) => now.find(id)?.label);
  expect(labels(menu(["b.sql", "a.sql"], true))).toEqual(["a.sql", "Save"]);
  expect(labels(menu(["b.sql"], false))).toEqual([undefined, undefined]);
});
