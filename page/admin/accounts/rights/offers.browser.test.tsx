import { useState } from "react";
import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { GlobalPrivilegeEditor } from "./global-privilege-editor";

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
