import { Component, createRef, type ReactNode } from "react";
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { CheckState, SelectionType, SetDataAction } from "../../base";
import { cellCheckbox } from "../cell-elements";
import { typeWord } from "../testing/type-word";
import {
  type CellComponent,
  type RowComponent,
  TreeGrid,
  type TreeGridProperties,
} from "./tree-grid";

const ref = createRef<TreeGrid>();
const log = vi.fn();

beforeEach(() => log.mockClear());
afterEach(() => vi.useRealTimers());

const columns = [
  { title: "id", field: "id", sorter: "number" as const },
  { title: "name", field: "name" },
];

const numbered = (count: number, offset = 0) =>
  Array.from({ length: count }, (_, index) => ({
    id: `r${index + 1 + offset}`,
    name: `row ${index + 1 + offset}`,
  }));

const tree = () => [
  { id: "a", name: "a", children: [{ id: "a1", name: "a1" }] },
  {
    id: "b",
    name: "b",
    children: [{ id: "b1", name: "b1", children: [{ id: "b11", name: "b11" }] }],
  },
  { id: "c", name: "c" },
];

const treeOptions = { treeColumn: "name", selectionType: SelectionType.Single };

async function show(properties: TreeGridProperties) {
  const page = (more?: TreeGridProperties) => (
    <div style={{ width: 600, height: 300 }}>
      <TreeGrid ref={ref} columns={columns} {...properties} {...more} />
    </div>
  );
  const screen = await render(page());
  await ref.current!.table;

  return {
    host: screen.container,
    area: screen.container.querySelector(".tabulator-tableholder")!,
    update: (more?: TreeGridProperties) => screen.rerender(page(more)),
  };
}

const idsOf = (rows: RowComponent[]) => rows.map((row) => row.getData().id);
const shownNames = () => idsOf(ref.current!.getRows("visible"));
const cell = (host: Element, name: string) =>
  [...host.querySelectorAll(".tabulator-cell")].find((element) => element.textContent === name)!;

describe("a reload", () => {
  test.each([
    ["any height", {}],
    ["one height", { rowHeight: 24 }],
  ])("keeps place, selection, sorting and column widths, with rows of %s", async (_, height) => {
    const options = { selectionType: SelectionType.Multi, ...height };
    const { area, update } = await show({ tableData: numbered(1000), options });
    const grid = ref.current!;
    const table = (await grid.table)!;
    table.setSort("name", "desc");
    grid.selectRow(["r5", "r7"]);
    grid.getColumns()![1].setWidth(333);
    area.scrollTop = 4321;
    await expect.poll(() => shownNames().length).toBeGreaterThan(9);
    const before = shownNames();

    for (const reload of [
      () => update({ tableData: numbered(1000) }),
      () => grid.setData(numbered(1000), SetDataAction.Replace),
      async () => {
        grid.beginUpdate();
        await grid.setData(numbered(1000), SetDataAction.Replace);
        grid.endUpdate();
      },
    ]) {
      await reload();

      expect(area.scrollTop).toBe(4321);
      expect(shownNames()).toEqual(before);
      expect(idsOf(grid.getSelectedRows())).toEqual(["r5", "r7"]);
      expect(table.getSorters()).toMatchObject([{ field: "name", dir: "desc" }]);
      expect(grid.getColumns()![1].getWidth()).toBe(333);
    }
    await grid.setData(numbered(3), SetDataAction.Replace);
    expect(shownNames()).toEqual(["r3", "r2", "r1"]);
    expect(area.querySelectorAll(".tabulator-row")).toHaveLength(3);
  });

  test("knows rows without ids by themselves", async () => {
    const rows = [{ name: "a" }, { name: "b" }, { name: "c" }];
    const options = { selectionType: SelectionType.Single };
    await show({ tableData: rows, options });
    ref.current!.selectRows([2]);
    await ref.current!.setData([...rows].reverse().concat({ name: "b" }), SetDataAction.Replace);

    expect(ref.current!.getSelectedRows().map((row) => row.getData())).toEqual([rows[1]]);
    expect(ref.current!.getSelectedRows()[0].getData()).toBe(rows[1]);
  });

  test("tells the owner nothing that it knows, since it may draw again for every news", async () => {
    const properties = {
      selectedRows: ["r2"],
      options: { selectionType: SelectionType.Single },
      onRowSelected: (row: RowComponent) => log(row.getData().id),
    };
    const { update } = await show({ tableData: numbered(3), ...properties });
    await update({ tableData: numbered(4) });
    await update({ tableData: numbered(5), selectedRows: ["r5"] });
    await update({ tableData: numbered(6), selectedRows: ["r5"] });

    expect(log.mock.calls).toEqual([["r2"], ["r5"]]);
  });

  test("keeps branches as the user left them", async () => {
    const { host, update } = await show({ tableData: tree(), options: treeOptions });
    await userEvent.click(cell(host, "b"));
    await userEvent.click(cell(host, "b1"));
    ref.current!.selectRow("b11");
    await update({ tableData: tree() });

    expect(shownNames()).toEqual(["a", "b", "b1", "b11", "c"]);
    expect(idsOf(ref.current!.getSelectedRows())).toEqual(["b11"]);
  });

  test("leaves a cell alone that is being edited", async () => {
    const editable = columns.map((column) => ({ ...column, editor: "input" as const }));
    const data = numbered(3);
    const { host, update } = await show({ columns: editable, tableData: data });
    await userEvent.dblClick(cell(host, "row 2"));
    await update({ columns: editable, tableData: numbered(1) });
    await userEvent.fill(host.querySelector("input")!, "changed");
    await userEvent.keyboard("{Enter}");

    expect(ref.current!.getRows()).toHaveLength(3);
    // The grid edits the objects it was given.
    expect(data[1].name).toBe("changed");
    expect(ref.current!.getRow("r2")!.getData()).toBe(data[1]);
  });

  test("waits while a row is pressed, which would lose its click", async () => {
    const { host, update } = await show({ tableData: numbered(3), onCellClick: log });
    const pressed = cell(host, "row 2");
    const frame = window.frameElement?.getBoundingClientRect();
    const { x, y } = pressed.getBoundingClientRect();
    const mouse = (type: "mousePressed" | "mouseReleased") =>
      cdp().send("Input.dispatchMouseEvent", {
        type,
        x: x + 5 + (frame?.x ?? 0),
        y: y + 5 + (frame?.y ?? 0),
        button: "left",
        clickCount: 1,
      });
    await mouse("mousePressed");
    await update({ tableData: numbered(4) });
    await mouse("mouseReleased");

    await expect.poll(() => log).toHaveBeenCalledOnce();
    await expect.poll(shownNames).toEqual(["r1", "r2", "r3", "r4"]);
  });

  test("does not wait where a key has opened a context menu", async () => {
    const options = { hasCurrentCell: true };
    const { host, update } = await show({ tableData: numbered(3), options });
    host.addEventListener("contextmenu", (event) => event.preventDefault());
    await userEvent.keyboard("{Tab}{ArrowDown}");
    const openMenu = () => userEvent.keyboard("{Shift>}{F10}{/Shift}");
    // Pressed at once, the key can find no cell yet.
    await expect.poll(() => openMenu().then(() => host.matches(":active"))).toBe(true);
    await update({ tableData: numbered(4) });
    await expect.poll(shownNames).toEqual(["r1", "r2", "r3", "r4"]);
  });

  test("can be left to the owner, while the selection still follows", async () => {
    const options = {
      selectionType: SelectionType.Single,
      updateDataOnComponentUpdate: false,
    };
    const { update } = await show({ tableData: numbered(3), selectedRows: [1], options });
    await update({ tableData: numbered(9), selectedRows: ["r2"] });

    expect(ref.current!.getRows()).toHaveLength(3);
    expect(idsOf(ref.current!.getSelectedRows())).toEqual(["r2"]);
  });
});

/** Gets its rows only once it is on the page. */
class LateOwner extends Component<{}, { rows: object[] }> {
  override state = { rows: [] };

  override componentDidMount(): void {
    this.setState({ rows: numbered(2) });
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        ref={ref}
        columns={columns}
        tableData={this.state.rows}
        selectedRows={["r2"]}
        options={{ selectionType: SelectionType.Single }}
        onRowSelected={log}
      />
    );
  }
}

test("rows that come while the grid is being built are shown", async () => {
  await render(<LateOwner />);
  await ref.current!.table;

  expect(idsOf(ref.current!.getRows())).toEqual(["r1", "r2"]);
  expect(idsOf(ref.current!.getSelectedRows())).toEqual(["r2"]);
  expect(log).toHaveBeenCalledOnce();
});

describe("rows", () => {
  it.each([
    [
      [2, 4],
      ["r2", "r4"],
    ],
    [
      ["r3", "r1"],
      ["r1", "r3"],
    ],
  ])("%j are selected from the start", async (selectedRows, expected) => {
    await show({
      tableData: numbered(5),
      selectedRows,
      options: { selectionType: SelectionType.Multi },
    });

    expect(idsOf(ref.current!.getSelectedRows()).sort()).toEqual(expected);
  });

  test("are found at any depth by the field that identifies them", async () => {
    const data = [
      { 8: 1, name: "x", children: [{ 8: 2, name: "y", children: [{ 8: 3, name: "x" }] }] },
    ];
    await show({ tableData: data, options: { ...treeOptions, index: "8" } });
    const grid = ref.current!;

    expect(grid.getRow("3")!.getData()).toBe(data[0].children[0].children[0]);
    expect(grid.searchAllRows("name", "x").map((row) => row.getData()[8])).toEqual([1, 3]);
    expect((await grid.table)!.getRow("3").getData()).toBe(data[0].children[0].children[0]);
    expect(grid.getRowFromIndex([0, 0])!.getData()[8]).toBe(2);
    expect(grid.getRowFromIndex([0, 1])).toBeUndefined();
  });

  test("stay selected when their siblings change", async () => {
    await show({ tableData: tree(), options: { ...treeOptions, expandedLevels: true } });
    const grid = ref.current!;
    grid.selectRow("b1");
    grid.getRow("b")!.addTreeChild({ id: "b2", name: "b2" });

    expect(idsOf(grid.getSelectedRows())).toEqual(["b1"]);
    expect(grid.getRow("b1")!.getElement().classList).toContain("tabulator-selected");
  });

  test("take new values where their ids match, at any depth", async () => {
    const data = tree();
    const { host } = await show({
      tableData: data,
      options: { ...treeOptions, expandedLevels: true },
    });
    const changes = [
      { id: "b11", name: "new" },
      { id: "c", name: "other" },
      { id: "unknown", name: "lost" },
    ];
    await ref.current!.setData(changes, SetDataAction.Update);

    expect(data[1].children![0]).toMatchObject({ children: [{ id: "b11", name: "new" }] });
    expect(cell(host, "new")).toBeDefined();
    expect(cell(host, "other")).toBeDefined();
    expect(shownNames()).toEqual(["a", "a1", "b", "b1", "b11", "c"]);
  });

  test("are drawn only after the last of nested locks", async () => {
    const { host } = await show({ tableData: numbered(1) });
    const grid = ref.current!;
    const count = () => host.querySelectorAll(".tabulator-row").length;
    grid.endUpdate();
    grid.beginUpdate();
    grid.beginUpdate();
    await grid.setData(numbered(3, 1), SetDataAction.Add);
    grid.endUpdate();
    expect(count()).toBe(1);

    grid.endUpdate();
    expect(count()).toBe(4);
  });
});

describe("a click on a row with children", () => {
  const withDoubleClick = columns.map((column) => ({ ...column, cellDblClick: log }));

  test("opens it at once, and never one without", async () => {
    const { host } = await show({ tableData: tree(), options: treeOptions, onRowExpanded: log });
    await userEvent.click(cell(host, "a"));
    await userEvent.click(cell(host, "c"));

    expect(shownNames()).toEqual(["a", "a1", "b", "c"]);
    expect(log).toHaveBeenCalledOnce();
  });

  test("waits where a double click means something else", async () => {
    const { host } = await show({
      columns: withDoubleClick,
      tableData: tree(),
      options: treeOptions,
    });
    const click = (type = "click") =>
      cell(host, "a").dispatchEvent(new MouseEvent(type, { bubbles: true }));
    vi.useFakeTimers();
    click();
    click();
    click("dblclick");
    vi.runAllTimers();
    expect(log).toHaveBeenCalledOnce();
    expect(shownNames()).toEqual(["a", "b", "c"]);

    click();
    expect(shownNames()).toEqual(["a", "b", "c"]);
    vi.runAllTimers();
    expect(shownNames()).toEqual(["a", "a1", "b", "c"]);
  });

  test("counts although another row is clicked at once, and new rows come meanwhile", async () => {
    const { host } = await show({
      columns: withDoubleClick,
      tableData: tree(),
      options: treeOptions,
    });
    await userEvent.click(cell(host, "a"));
    await userEvent.click(cell(host, "b"));
    await ref.current!.setData(tree(), SetDataAction.Replace);

    await expect.poll(shownNames).toEqual(["a", "a1", "b", "b1", "c"]);
  });
});

describe("by keyboard", () => {
  /** The clipboard itself belongs to all tests that run at the same time. */
  const copied = async () => {
    const { promise, resolve } = Promise.withResolvers<string>();
    const note = (event: ClipboardEvent) => resolve(event.clipboardData!.getData("text"));
    document.addEventListener("copy", note, { once: true });
    await userEvent.keyboard("{Control>}c{/Control}");
    return promise;
  };

  test("a tree opens, closes and uses its branches, and copies where the user is", async () => {
    const options = { ...treeOptions, selectionType: SelectionType.Multi };
    const elsewhere = document.body.appendChild(document.createElement("p"));
    elsewhere.textContent = "marked in another text";
    document.getSelection()!.selectAllChildren(elsewhere);
    const onCellClick = (_event: unknown, used: CellComponent) => log(used.getValue());
    const { host } = await show({ tableData: tree(), options, onCellClick });
    const selected = () => idsOf(ref.current!.getSelectedRows());
    await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}{ArrowRight}{ArrowRight}");
    expect(selected()).toEqual(["b1"]);
    await userEvent.keyboard("{ArrowLeft}{ArrowLeft}{ArrowUp}");
    expect(selected()).toEqual(["a"]);
    expect(shownNames()).toEqual(["a", "b", "c"]);

    await userEvent.keyboard("{Enter}{End}");
    expect([selected(), shownNames()]).toEqual([["c"], ["a", "a1", "b", "c"]]);
    expect(log.mock.calls).toEqual([["a"]]);

    await userEvent.keyboard("{Control>}a{/Control}b{Shift>}{ArrowDown}{/Shift}");
    expect(await copied()).toBe("b\nc");
    elsewhere.remove();

    // In the client, a double click finds no text to select.
    host.style.userSelect = "none";
    await userEvent.dblClick(cell(host, "c"));
    expect(await copied()).toBe("c");
  });

  test("Space ticks the row where the user is, unless it belongs to a name", async () => {
    const formatter = (cell: CellComponent) =>
      cellCheckbox({
        state: CheckState.Unchecked,
        label: "",
        onToggle: () => log(cell.getValue()),
      });
    const names = ["web", "web shop", "wool"];
    await show({
      columns: [{ title: "Name", field: "name", formatter }],
      tableData: names.map((name) => ({ id: name, name })),
      options: { selectionType: SelectionType.Single },
    });
    await userEvent.keyboard("{Tab}{ArrowDown} ");
    typeWord("web s");
    expect(log.mock.calls).toEqual([["web"]]);
    expect(idsOf(ref.current!.getSelectedRows())).toEqual(["web shop"]);
  });

  test("a list goes page by page, and its rows stay in view", async () => {
    const { area } = await show({
      tableData: numbered(1000),
      options: { selectionType: SelectionType.Single },
    });
    const selected = () => ref.current!.getSelectedRows()[0];
    const isInView = () => {
      const { bottom, top } = selected().getElement().getBoundingClientRect();
      const view = area.getBoundingClientRect();
      return top >= view.top - 1 && bottom <= view.bottom + 1;
    };
    await userEvent.keyboard("{Tab}{ArrowDown}");
    for (const [key, position] of [
      ["{PageDown}", 11],
      ["{PageDown}", 21],
      ["{End}", 1000],
      ["{PageUp}", 990],
      ["{Home}", 1],
    ]) {
      await userEvent.keyboard(`${key}`);
      await expect.poll(isInView).toBe(true);
      expect(selected().getPosition()).toBe(position);
    }
  });

  test("cells are edited by Enter and have the focus after it", async () => {
    const editable = columns.map((column) => ({ ...column, editor: "input" as const }));
    const data = numbered(50);
    await show({ columns: editable, tableData: data, options: { hasCurrentCell: true } });
    const current = () => document.activeElement?.textContent;
    const next = document.body.appendChild(document.createElement("button"));
    await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}{ArrowRight}");
    expect(current()).toBe("row 2");
    expect(await copied()).toBe("row 2");

    await userEvent.keyboard("{Enter}!{Enter}");
    await expect.poll(current).toBe("row 2!");
    await userEvent.keyboard("{Enter}?{Escape}");
    await expect.poll(current).toBe("row 2!");
    await userEvent.keyboard("{ArrowDown}");
    expect([current(), data[1].name]).toEqual(["row 3", "row 2!"]);

    await userEvent.keyboard("{Escape}{Tab}");
    expect(document.activeElement).toBe(next);
    next.remove();
  });

  test("the Tab key goes from cell to cell, and Escape leads out", async () => {
    const options = { hasCurrentCell: true };
    await show({ columns, tableData: numbered(2), options });
    const current = () => document.activeElement?.textContent;
    const next = document.body.appendChild(document.createElement("button"));
    await userEvent.keyboard("{Tab}{ArrowDown}{Tab}");
    const second = current();
    await userEvent.keyboard("{Tab}{Shift>}{Tab}{/Shift}");
    expect(current()).toBe(second);
    await userEvent.keyboard("{Escape}{Tab}");
    expect(document.activeElement).toBe(next);
    await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
    expect(current()).toBe(second);
    await userEvent.keyboard("{Escape}{ArrowLeft}{ArrowUp}{ArrowRight}");
    expect(current()).toBe(second);
    next.remove();
  });

  test("arrows begin with the first row in view", async () => {
    await show({ columns, tableData: numbered(500), options: { hasCurrentCell: true } });
    await ref.current!.scrollToRow(300);
    await userEvent.keyboard("{Tab}{ArrowDown}");
    expect(document.activeElement?.textContent).toBe("r300");
  });

  test("rows are selected by Shift, from where it was first held", async () => {
    const options = { hasCurrentCell: true, selectionType: SelectionType.Multi };
    await show({ tableData: numbered(9), options });
    const selected = () => idsOf(ref.current!.getSelectedRows()).sort();
    await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}");
    expect(selected()).toEqual(["r2"]);
    await userEvent.keyboard("{Shift>}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}{/Shift}");
    expect(selected()).toEqual(["r2", "r3", "r4"]);
    await userEvent.keyboard("{Shift>}{ArrowUp}{ArrowUp}{ArrowUp}{/Shift}");
    expect(selected()).toEqual(["r1", "r2"]);
    await userEvent.keyboard("{Control>}a{/Control}");
    expect(selected()).toHaveLength(9);
    await userEvent.keyboard("{ArrowDown}");
    expect(selected()).toEqual(["r2"]);
    await userEvent.keyboard("{Shift>} {/Shift}{ArrowDown}{ArrowDown}{Shift>} {/Shift}{ArrowDown}");
    expect(selected()).toEqual(["r2", "r4"]);
  });

  test.each([
    ["cells", { hasCurrentCell: true }, "{Shift>}{Tab}{/Shift}"],
    ["rows", { selectionType: SelectionType.Single }, "{ArrowUp}"],
  ])("go from %s to the headers and sort there", async (_, options, way) => {
    const { area, host } = await show({ tableData: numbered(3), options });
    const first = () => host.querySelector(".tabulator-row")!.textContent;
    await userEvent.keyboard(`{Tab}{ArrowDown}${way}{ArrowRight}{Enter}{Enter}`);
    expect([document.activeElement?.ariaSort, first()]).toEqual(["descending", "r3row 3"]);
    await userEvent.keyboard("{ArrowDown}");
    expect(area.contains(document.activeElement)).toBe(true);
  });

  test("screen readers hear which row of a tree they are at, and how it is", async () => {
    const { area } = await show({ tableData: tree(), options: treeOptions, "aria-label": "Names" });
    const heard = () => {
      const { ariaExpanded, ariaLevel, ariaSelected, textContent } =
        area.ariaActiveDescendantElement!;
      return [textContent, ariaLevel, ariaExpanded, ariaSelected];
    };
    expect([area.role, area.ariaLabel]).toEqual(["treegrid", "Names"]);
    await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}");
    expect(heard()).toEqual(["bb", "1", "false", "true"]);
    await userEvent.keyboard("{ArrowRight}");
    expect(heard()).toEqual(["bb", "1", "true", "true"]);
    await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowRight}");
    expect(heard()).toEqual(["b11b11", "3", null, "true"]);
  });

  test("the current cell stays with its row when rows are sorted, and follows the right button", async () => {
    const { host } = await show({ tableData: numbered(5), options: { hasCurrentCell: true } });
    const current = () => document.activeElement?.textContent;
    const name = host.querySelector(".tabulator-col[tabulator-field=name]")!;
    await userEvent.click(cell(host, "row 2"));
    await userEvent.click(name);
    await userEvent.click(name);
    expect([host.querySelector(".tabulator-row")!.textContent, current()]).toEqual([
      "r5row 5",
      "row 2",
    ]);
    await userEvent.keyboard("{ArrowDown}");
    expect(current()).toBe("row 1");

    await userEvent.click(cell(host, "row 4"), { button: "right" });
    expect(current()).toBe("row 4");
  });
});

test("rows in many packets are drawn like those of one", async () => {
  const { area } = await show({ tableData: [] });
  let drawn = 0;
  const count = new MutationObserver((records) => {
    for (const { addedNodes } of records) drawn += addedNodes.length;
  });
  count.observe(area.querySelector(".tabulator-table")!, { childList: true });
  const packets = Array.from({ length: 100 }, (_, index) =>
    ref.current!.setData(numbered(100, index * 100), SetDataAction.Add),
  );
  await Promise.all(packets);
  await new Promise(requestAnimationFrame);
  count.disconnect();

  expect(ref.current!.getRows()).toHaveLength(10_000);
  expect(drawn).toBeLessThan(200);
});

test("columns are measured once, and no text makes one wider than it can be read", async () => {
  const wide = Array.from({ length: 100 }, (_, index) => ({
    title: `c${index}`,
    field: `f${index}`,
  }));
  const row = Object.fromEntries(wide.map(({ field }, index) => [field, `value ${index}`]));
  await show({ columns: wide, tableData: [] });
  const reads = vi.spyOn(HTMLElement.prototype, "offsetWidth", "get");
  const rows = Array.from({ length: 50 }, () => ({ ...row, f7: "long ".repeat(1000) }));
  await ref.current!.setData(rows, SetDataAction.Set);
  const count = reads.mock.calls.length;
  reads.mockRestore();

  expect(count).toBeLessThan(5 * wide.length);
  const widths = ref.current!.getColumns()!.map((column) => column.getWidth());
  expect(Math.max(...widths)).toBe(400);
  expect(widths[8]).toBeLessThan(100);
});

test.each([
  ["need not have the most letters", ["m".repeat(20), "c".repeat(24), "i".repeat(40)]],
  ["is not the one whose letters join", ["Leonardo da Vinci, Florence", "محمد بن موسى الخوارزمي"]],
])("a column is as wide as its widest text, which %s", async (_, names) => {
  const { host } = await show({ tableData: names.map((name, id) => ({ id, name })) });
  const texts = names.map((name) => cell(host, name));
  expect(texts.filter((text) => text.scrollWidth > text.clientWidth)).toEqual([]);
});

test("the keys reach every cell of a wide result, and the wheel leaves it where it scrolled", async () => {
  const wide = Array.from({ length: 60 }, (_, index) => ({ title: `c${index}`, field: "name" }));
  const options = { hasCurrentCell: true, renderHorizontal: "virtual" } as const;
  const { area, update } = await show({ columns: wide, tableData: numbered(500), options });
  const isInView = () => {
    const cell = document.activeElement!.getBoundingClientRect();
    const view = area.getBoundingClientRect();
    return cell.right <= view.right + 1 && cell.bottom <= view.bottom + 1 && cell.left >= view.left;
  };
  await userEvent.keyboard("{Tab}{ArrowDown}{Control>}{End}{/Control}");
  expect([document.activeElement!.textContent, isInView()]).toEqual(["row 500", true]);

  const end = area.scrollTop;
  area.scrollTop -= 100;
  await new Promise((resolve) => setTimeout(resolve, 50));
  await update({ columns: wide, tableData: numbered(500), options });
  await new Promise((resolve) => setTimeout(resolve, 50));
  await expect.poll(() => [area.scrollTop, area.scrollHeight]).toEqual([end - 100, 500 * 24]);
});

test("a wide result makes the cells in view alone, wherever it is scrolled", async () => {
  const formatter = vi.fn(
    (cell: CellComponent) => `${cell.getRow().getPosition()} ${cell.getField()}`,
  );
  const columns = Array.from({ length: 300 }, (_, index) => {
    return { title: `${index}`, field: `${index}`, width: 100, formatter };
  });
  const options = { hasCurrentCell: true, renderHorizontal: "virtual", rowHeight: 24 } as const;
  const { area } = await show({ columns, tableData: numbered(2000), options });
  const { left, top } = area.getBoundingClientRect();
  const places = [
    [0, 120],
    [120, 240],
    [5000, 200],
    [5300, 30_000],
    [28_900, 30_120],
    [28_700, 30_000],
    [0, 0],
  ];
  for (const [x, y] of places) {
    area.scrollTo(x, y);
    const expected = `${Math.floor((y + 30) / 24) + 1} ${Math.floor((x + 150) / 100)}`;
    const shown = () => document.elementFromPoint(left + 150, top + 30)?.textContent;
    await expect.poll(shown).toBe(expected);
  }
  expect(formatter.mock.calls.length).toBeLessThan(300 * 40);
});

test("a column keeps its width when rows come while the user drags its edge", async () => {
  const { host, update } = await show({ tableData: numbered(50) });
  const edge = host.querySelector<HTMLElement>(".tabulator-col-resize-handle")!;
  const before = ref.current!.getColumns()![0].getWidth();
  // The rows come with the first move of the pointer.
  const reload = () => void update({ tableData: numbered(60) });
  edge.addEventListener("mousedown", () =>
    document.addEventListener("mousemove", reload, { once: true }),
  );
  await userEvent.dragAndDrop(edge, host, { targetPosition: { x: 300, y: 10 }, steps: 8 });

  await expect.poll(() => ref.current!.getRows().length).toBe(60);
  const width = ref.current!.getColumns()![0].getWidth();
  expect(before).toBeLessThan(200);
  expect(width).toBeGreaterThan(290);
});

test("the keys stay with a cell while the user drags the edge of a column", async () => {
  const { host } = await show({ tableData: numbered(5), options: { hasCurrentCell: true } });
  const cell = host.querySelector<HTMLElement>(".tabulator-cell")!;
  await userEvent.click(cell);
  expect(document.activeElement).toBe(cell);
  const edge = host.querySelector<HTMLElement>(".tabulator-col-resize-handle")!;
  await userEvent.dragAndDrop(edge, host, { targetPosition: { x: 300, y: 10 }, steps: 4 });
  expect(cell.offsetWidth).toBeGreaterThan(290);
  expect(document.activeElement).toBe(cell);
});

test("dates and times show what their format names", async () => {
  const outputFormat = "HH:mm:ss";
  const { host } = await show({
    columns: [
      { title: "at", field: "at", formatter: "datetime" },
      { title: "time", field: "at", formatter: "datetime", formatterParams: { outputFormat } },
    ],
    tableData: [{ at: "2024-05-01 10:20:30" }],
  });
  const texts = [...host.querySelectorAll(".tabulator-cell")].map((shown) => shown.textContent);
  expect(texts).toEqual(["2024-05-01 10:20:30", "10:20:30"]);
});

test("texts from a database are never read as markup", async () => {
  const markup = "<b>bold</b>";
  const { host } = await show({
    columns: [
      { title: markup, field: "name" },
      { title: "made", field: "id", formatter: (shown) => shown.getValue() },
    ],
    tableData: [{ id: markup, name: markup }],
  });

  expect(host.querySelector("b")).toBeNull();
  expect(host.querySelector(".tabulator-col-title")!.textContent).toBe(markup);
  expect(cell(host, markup)).toBeDefined();
});

test("the wheel scrolls the page only where the grid ends", async () => {
  const { area } = await show({ tableData: numbered(100) });
  const wheel = (deltaY: number) => {
    const event = new WheelEvent("wheel", { deltaY, bubbles: true, cancelable: true });
    area.querySelector(".tabulator-cell")!.dispatchEvent(event);
    return event.defaultPrevented;
  };

  expect([wheel(-50), wheel(50)]).toEqual([false, true]);
  await ref.current!.scrollToBottom();
  const namesAtEnd = () => {
    area.scrollTop = area.scrollHeight;
    return shownNames();
  };
  await expect.poll(namesAtEnd).toContain("r100");
  expect([wheel(50), wheel(-50)]).toEqual([false, true]);
});
