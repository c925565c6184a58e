import { createRef } from "react";
import { expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { CheckState, SetDataAction } from "../base";
import { Assets } from "./assets";
import { cellButton, cellCheckbox, cellChoice, cellElement, keepCellFocus } from "./cell-elements";
import { TooltipProvider } from "./popups/tooltip-provider";
import { type CellComponent, TreeGrid } from "./tree-grid/tree-grid";

interface Field {
  id: string;
  isOn: boolean;
  column: string;
}

/** A grid of fields with a control of each kind, drawn anew after each change. */
async function showFields(fields: Field[], onRowToggled = vi.fn()) {
  const grid = createRef<TreeGrid>();
  const change = (edit: () => void) => () => {
    edit();
    void grid.current!.setData(fields, SetDataAction.Replace);
  };
  const draw = (cell: CellComponent) => {
    const field = cell.getData() as Field;
    const toggle = change(() => {
      field.isOn = !field.isOn;
    });
    return cellElement(
      "cellContent",
      cellCheckbox({
        label: `Use ${field.id}`,
        state: field.isOn ? CheckState.Checked : CheckState.Unchecked,
        onToggle: toggle,
      }),
      field.isOn &&
        cellChoice({
          label: "Column",
          choices: ["a", "b"],
          chosen: field.column,
          placeholder: "none",
          onChoose: (column) => change(() => Object.assign(field, { column }))(),
        }),
      cellButton({ label: "Locked", text: "L", disabled: true, onPress: toggle }),
    );
  };
  const screen = await render(
    <div style={{ width: 500, height: 200 }}>
      <TreeGrid
        ref={grid}
        tableData={fields}
        columns={[{ title: "", field: "id", formatter: draw }]}
        options={{ treeColumn: "id", updateDataOnComponentUpdate: false }}
        onRowExpanded={onRowToggled}
        onFormatRow={(row) => {
          row.getElement().dataset.row = row.getData().id;
        }}
      />
    </div>,
  );
  await keepCellFocus(grid.current!);
  return Object.assign(screen, { grid: (await grid.current!.table)! });
}

it("changes a row by keys alone, and keeps the focus where it was", async () => {
  const fields = ["one", "two"].map((id) => ({ id, isOn: false, column: "", children: [{}] }));
  const onRowToggled = vi.fn();
  const screen = await showFields(fields, onRowToggled);
  const box = screen.getByRole("checkbox", { name: "Use two" });
  (box.element() as HTMLElement).focus();
  await userEvent.keyboard(" ");
  await expect.element(box).toBeChecked();
  await expect.element(box).toHaveFocus();

  const choice = screen.getByRole("combobox", { name: "Column" });
  expect(choice.element().textContent).toContain("none");
  await userEvent.tab();
  await userEvent.selectOptions(choice, "b");
  expect(fields[1].column).toBe("b");
  await expect.element(choice).toHaveFocus();
  screen.grid.redraw(true);
  await expect.element(choice).toHaveFocus();

  await userEvent.click(screen.getByRole("button", { name: "Locked" }).last(), { force: true });
  expect(fields[1].isOn).toBe(true);
  await userEvent.click(box);
  expect([fields[1].isOn, onRowToggled.mock.calls]).toEqual([false, []]);
});

it("tells what an icon does on which the pointer rests", async () => {
  const screen = await render(<TooltipProvider showDelay={50} />);
  const names = { label: "Key", tooltip: "Part of the key" };
  screen.container.append(cellButton({ ...names, icon: Assets.misc.isKeyIcon, onPress: vi.fn() }));
  await userEvent.hover(screen.getByRole("button", { name: "Key" }));
  await expect.poll(() => document.querySelector(".tooltip")?.textContent).toBe(names.tooltip);
});
