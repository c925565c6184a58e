import { createRef } from "react";
import { createRoot } from "react-dom/client";
import { TabulatorFull } from "tabulator-tables";
import { SetDataAction } from "../page/base";
import { TooltipProvider } from "../page/controls/popups/tooltip-provider";
import { SplitContainer } from "../page/controls/split-container";
import { TreeGrid, type TreeGridProperties } from "../page/controls/tree-grid/tree-grid";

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

declare global {
  interface Window {
    /** Milliseconds that the page's main thread has worked so far, whatever else the machine does. */
    workingTime(): Promise<number>;
  }
}

async function measure(action: () => unknown): Promise<number> {
  await frame();
  const start = await window.workingTime();
  await action();
  await frame();
  return (await window.workingTime()) - start;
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

/** The longest time between two frames while something goes on in each of them. */
async function longestFrame(steps: number, act: (step: number) => void): Promise<number> {
  let longest = 0;
  let last = await new Promise(requestAnimationFrame);
  for (let step = 0; step < steps; step++) {
    act(step);
    const now = await new Promise(requestAnimationFrame);
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

const pointerAt = (type: string, x: number) =>
  new PointerEvent(type, { clientX: x, buttons: 1, bubbles: true });

/** Drags the sash between a grid and its neighbour to and fro. */
async function dragSash(): Promise<number> {
  const gridRef = createRef<TreeGrid>();
  const grid = <TreeGrid ref={gridRef} columns={columns} tableData={rows(100_000)} />;
  const panes = [
    { id: "grid", initialSize: 500, resizable: true, content: grid },
    { id: "other", stretch: true },
  ];
  createRoot(newHost()).render(<SplitContainer panes={panes} />);
  await frame();
  await gridRef.current!.table;

  const sash = document.querySelector<HTMLElement>("#gridSash")!;
  sash.setPointerCapture = () => {};
  sash.dispatchEvent(pointerAt("pointerdown", 500));
  const longest = await longestFrame(100, (step) =>
    sash.dispatchEvent(pointerAt("pointermove", 500 + 200 * Math.sin(step / 10))),
  );
  sash.dispatchEvent(pointerAt("pointerup", 500));

  return longest;
}

/** Sweeps the pointer over cells whose texts are cut off. */
async function sweepCells(): Promise<number> {
  const cells = Array.from({ length: 2000 }, (_, index) => (
    <div
      key={rows(1, index)[0].id}
      className="ellipsis"
      data-tooltip="expand"
      style={{ display: "inline-block", width: 40 }}
    >
      {`a text that is cut off ${index}`}
    </div>
  ));
  createRoot(newHost()).render(
    <>
      <TooltipProvider showDelay={0} />
      {cells}
    </>,
  );
  await frame();

  const targets = [...document.querySelectorAll(".ellipsis")];

  return longestFrame(100, (step) => {
    for (const target of targets.slice(step * 20, step * 20 + 20)) {
      for (const type of ["mouseover", "mousemove", "mouseout"]) {
        target.dispatchEvent(new MouseEvent(type, { bubbles: true }));
      }
    }
  });
}

Object.assign(window, {
  runControl: () => run(control),
  runComponent: () => run(component),
  dragSash,
  sweepCells,
});
