import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { TreeDropdownSelector } from "./tree-dropdown-selector";

it("can be used by keyboard alone, and closes when the focus leaves its list", async () => {
  const items = [
    { id: "1", label: "harbour" },
    { id: "2", label: "Development", parent: "1" },
    { id: "3", label: "Web Shop", parent: "2" },
  ];
  await render(
    <>
      <button type="button">Before</button>
      <TreeDropdownSelector aria-label="Compartment" items={items} />
    </>,
  );
  const box = page.getByRole("combobox");
  const list = page.getByRole("listbox");
  await userEvent.keyboard("{Tab}{Tab}{Enter}");
  await expect.element(page.getByPlaceholder("Filter...")).toHaveFocus();
  await userEvent.keyboard("shop{ArrowDown}{Enter}");
  await expect.element(box).toHaveTextContent("Development / Web Shop");
  await expect.element(list).not.toBeInTheDocument();

  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByPlaceholder("Filter...")).toHaveFocus();
  await userEvent.keyboard("dev{Enter}");
  await expect.element(box).toHaveTextContent(/^Development$/);

  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByPlaceholder("Filter...")).toHaveFocus();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.element(list).not.toBeInTheDocument();
  await expect.element(box).toHaveFocus();
});
