import { useState } from "react";
import { expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { GlobalPrivilegeEditor } from "./global-privilege-editor";
import { Inheritance } from "./inheritance";
import { ObjectPrivilegeEditor } from "./object-privilege-editor";
import { objectTarget } from "./object-rights";

let selected: readonly string[];

function Editor() {
  const [values, setValues] = useState({
    catalog: ["ALTER", "DELETE", "DROP"].map((privilege) => ({
      privilege,
      category: "",
      description: "",
    })),
    selectedPrivileges: ["ALTER"] as readonly string[],
    inheritedPrivileges: [],
  });
  selected = values.selectedPrivileges;
  return (
    <GlobalPrivilegeEditor
      values={values}
      onDataChange={({ selectedPrivileges }) => setValues({ ...values, selectedPrivileges })}
    />
  );
}

it("grants and takes away one privilege for a double click", async () => {
  await render(<Editor />);
  await page.getByRole("button", { name: "Add DELETE" }).dblClick();
  expect(selected).toEqual(["ALTER", "DELETE"]);
  await page.getByRole("button", { name: "Remove ALTER" }).dblClick();
  expect(selected).toEqual(["DELETE"]);
});

it("is used by the keyboard without the way through every privilege", async () => {
  await render(<Editor />);
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Tab}{Tab}{ArrowDown}{Enter}");
  expect(selected).toEqual(["ALTER", "DROP"]);
  // What was granted has gone from the list, and its neighbour is next.
  await expect.element(page.getByRole("button", { name: "Add DELETE" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(selected).toEqual(["ALTER", "DELETE", "DROP"]);
});

it("leaves the filter by Escape, and only then the dialog", async () => {
  const leave = vi.fn();
  await render(<Editor />);
  document.body.addEventListener("keydown", leave, { once: true });
  const filter = page.getByRole("textbox", { name: "Filter privileges" });
  await filter.fill("del");
  await userEvent.keyboard("{Escape}");
  await expect.element(filter).toHaveValue("");
  expect(leave).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(leave).toHaveBeenCalled();
});

it("keeps what the privileges are filtered by while that can be granted on the next object", async () => {
  const schema = "shop";
  const targets = [
    objectTarget({ kind: "schema", schema }, true),
    objectTarget({ kind: "table", schema, table: "orders" }, true),
    objectTarget({ kind: "routine", schema, routine: "restock", routineType: "PROCEDURE" }, true),
  ];
  const entries = (...names: string[]) =>
    names.map((privilege) => ({ privilege, category: "", description: "" }));
  const catalogues = {
    schema: entries("ALTER", "DELETE"),
    table: entries("ALTER", "DELETE"),
    column: [],
    routine: entries("EXECUTE"),
  };
  const account = { roles: [], defaultRoles: [], globalPrivileges: [], partialRevokes: {} };
  const rights = {
    ...{ catalogues, targets, selectedTargetId: targets[0].id, partialRevokesEnabled: false },
    inheritance: new Inheritance(account as never, [], catalogues, false),
    privileges: { schema: new Map(), table: new Map(), column: new Map(), routine: new Map() },
    ...{ revoked: new Map(), loadChildren: async () => [] },
  };
  const { rerender } = await render(<ObjectPrivilegeEditor values={rights} />);
  await page.getByRole("textbox", { name: "Filter privileges" }).fill("del");
  await rerender(<ObjectPrivilegeEditor values={{ ...rights, selectedTargetId: targets[1].id }} />);
  await expect.element(page.getByRole("heading", { name: "shop.orders" })).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Add DELETE" })).toBeVisible();
  expect(page.getByRole("button", { name: "Add ALTER" }).query()).toBeNull();
  await rerender(<ObjectPrivilegeEditor values={{ ...rights, selectedTargetId: targets[2].id }} />);
  await expect.element(page.getByRole("button", { name: "Add EXECUTE" })).toBeVisible();
});
