import { createRef } from "react";
import { createRoot } from "react-dom/client";
import { TabulatorFull } from "tabulator-tables";
import { SetDataAction } from "../page/base";
import { TreeGrid, type TreeGridProperties } from "../page/controls/tree-grid";

/** The two ways to show the same rows: our control, and the grid component alone. */
export interface Contestant {
  load(data: object[]): Promise<void>;
  scrollToEnd(): Promise<void>;
  reload(data: object[]): Promise<void>;
  expand(): Promise<void>;
}

const columns = ["id", "name", "mail", "city", "balance"].map((field) => ({ title: field, field }));

const rows = (count: number, offset = 0) =>
  Array.from({ length: count }, (_, index) => ({
    id: offset + index,
    name: `Name ${index % 1000}`,
    mail: `person${index}@example.com`,
    city: ["Lisbon", "Oslo", "Quito"][index % 3],
    balance: index * 1.5,
  }));

const frame = () =>
  new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

async function measure(action: () => unknown): Promise<number> {
  await frame();
  const start = performance.now();
  await action();
  await frame();

  return performance.now() - start;
}

function newHost(): HTMLElement {
  document.body.replaceChildren();
  const host = document.createElement("div");
  host.style.cssText = "width: 1000px; height: 600px";
  document.body.append(host);

  return host;
}

const scrollToEnd = async () => {
  const area = document.querySelector(".tabulator-tableholder")!;
  for (let part = 1; part <= 20; part++) {
    area.scrollTop = ((area.scrollHeight - area.clientHeight) * part) / 20;
    await frame();
  }
};

async function control(tree: boolean): Promise<Contestant> {
  const gridRef = createRef<TreeGrid>();
  const options: TreeGridProperties["options"] = tree ? { treeColumn: "name" } : {};
  createRoot(newHost()).render(<TreeGrid ref={gridRef} columns={columns} options={options} />);
  await frame();
  const grid = gridRef.current!;
  await grid.table;

  return {
    load: (data) => grid.setData(data, SetDataAction.Set),
    scrollToEnd,
    reload: (data) => grid.setData(data, SetDataAction.Replace),
    expand: async () => grid.getRows()[0].treeExpand(),
  };
}

async function component(tree: boolean): Promise<Contestant> {
  const host = document.createElement("div");
  newHost().append(host);
  host.className = "treeGrid"; // the same style sheet for both
  const grid = new TabulatorFull(host, {
    height: "100%",
    columns,
    layoutColumnsOnNewData: true,
    selectableRows: false,
    ...(tree && { dataTree: true, dataTreeElementColumn: "name", dataTreeChildField: "children" }),
  });
  await new Promise<void>((resolve) => grid.on("tableBuilt", resolve));

  return {
    load: (data) => grid.setData(data),
    scrollToEnd,
    reload: (data) => grid.replaceData(data),
    expand: async () => grid.getRows()[0].treeExpand(),
  };
}

async function run(create: (tree: boolean) => Promise<Contestant>): Promise<number[]> {
  const flat = await create(false);
  const data = rows(100_000);
  const times = [await measure(() => flat.load(data))];
  times.push(await measure(() => flat.scrollToEnd()));
  times.push(await measure(() => flat.reload(rows(100_000))));

  const tree = await create(true);
  const parents = rows(1000).map((row) => ({ ...row, children: [] as object[] }));
  parents[0].children = rows(5000, 1000);
  await tree.load(parents);
  times.push(await measure(() => tree.expand()));

  return times;
}

Object.assign(window, { runControl: () => run(control), runComponent: () => run(component) });
