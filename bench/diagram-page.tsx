import { createRoot } from "react-dom/client";
import { createTreeEntryState, ThemeManager } from "../page/app";
import { installControls } from "../page/controls";
import { Connection, ConnectionLineStyle } from "../page/designers/canvas/connection";
import { createCanvasState, DiagramView } from "../page/designers/canvas/diagram-view";
import { TableFigure } from "../page/designers/canvas/table-figure";
import { DiagramEntryType } from "../page/designers/diagram/diagram-entries";
import { PageSettings } from "../page/designers/diagram/page-settings";
import { schemaDiagramPage } from "../page/designers/diagram/schema-diagram-page";
import "../page/app/start/app.css";
import "../page/designers/canvas/canvas.css";

installControls();
ThemeManager.get.activeTheme = "Dark Modern";
const paper = {
  pageSettings: new PageSettings(),
  pageCount: { horizontal: 2, vertical: 2 },
  gridSettings: { horizontalDistance: 5, verticalDistance: 5, subCellCount: 5 },
  theme: { colors: {}, fontValues: {} },
};
const frame = () => new Promise<number>(requestAnimationFrame);

function createTable(index: number): TableFigure {
  const types = ["INT", "VARCHAR(45)", "DECIMAL(10,2)", "TIMESTAMP", "ENUM('a','b','c')", "TEXT"];
  const table = new TableFigure({
    id: `${index}`,
    type: DiagramEntryType.Table,
    caption: `table_${index}`,
    tableName: `table_${index}`,
    schemaName: "bench",
    state: { ...createTreeEntryState(true, true), expanded: true },
    columns: Array.from({ length: 12 }, (_, column) => ({
      name: `column_${column}`,
      type: types[(index + column) % types.length],
      nullable: column % 3 === 1,
      primaryKey: column === 0,
      unique: column === 0,
    })),
    indexes: [{ name: "PRIMARY", columns: ["column_0"], unique: true }],
    foreignKeys: [],
    triggers: [],
    diagramValues: {
      x: 60 + (index % 22) * 280,
      y: 60 + Math.floor(index / 22) * 350,
      width: 200,
      height: 300,
      selectable: true,
      resizable: true,
    },
  });
  table.isDraggable = true;
  return table;
}

/** Frames a second while that many tables are zoomed and one of them is dragged, and at rest. */
async function measureFrames(count: number) {
  const host = document.createElement("div");
  host.className = "vyr container canvas";
  host.style.height = "100vh";
  document.body.replaceChildren(host);
  const tables = Array.from({ length: count }, (_, index) => createTable(index));
  const links = Array.from({ length: Math.round((count * 4) / 3) }, (_, index) => {
    const start = (index * 7) % count;
    const end = (start + 1 + ((index * 13) % 40)) % count;
    return new Connection(tables[start], tables[end], ConnectionLineStyle.Bezier);
  });
  const diagram = new DiagramView(host, createCanvasState(), paper);
  diagram.update(paper, [...links, ...tables], false);
  const { state } = diagram;
  const run = async (change: (count: number) => void) => {
    const start = await frame();
    let frames = 0;
    for (let now = start; now - start < 2000; now = await frame()) {
      change(frames++);
      diagram.changed();
    }
    return frames / 2;
  };
  const zoomTo = (at: number) => {
    state.view = { x: 500, y: 500, scale: 0.1 * 20 ** ((1 - Math.cos(at / 40)) / 2) };
  };
  // The first frames lay everything out.
  zoomTo(0);
  diagram.changed();
  await new Promise((end) => setTimeout(end, 2000));
  const zoom = await run(zoomTo);
  state.view = { x: 0, y: 0, scale: 0.5 };
  const drag = await run((at) => tables[5]?.moveBy(8 * Math.sin(at / 10), 4 * Math.cos(at / 10)));
  await frame();
  const drawn = diagram.framesDrawn;
  await new Promise((end) => setTimeout(end, 5000));
  const rest = diagram.framesDrawn - drawn;
  diagram.end();
  return { zoom, drag, rest };
}

async function usedMemory(): Promise<number> {
  const { gc, performance } = window as unknown as {
    gc(): void;
    performance: { memory: { usedJSHeapSize: number } };
  };
  for (let round = 0; round < 3; round++) {
    await new Promise((end) => setTimeout(end, 100));
    gc();
  }
  return performance.memory.usedJSHeapSize / 1e6;
}

/** What diagram pages leave behind when they are closed. */
async function measureMemory(count: number) {
  const open = async () => {
    const host = document.createElement("div");
    document.body.replaceChildren(host);
    const root = createRoot(host);
    const page = schemaDiagramPage();
    root.render(page.render({ navigation: [], execution: [], editor: [], auxiliary: [] }));
    await frame();
    await frame();
    root.unmount();
    host.remove();
  };
  await open();
  const before = await usedMemory();
  for (let index = 0; index < count; index++) await open();
  return (await usedMemory()) - before;
}

Object.assign(window, { measureFrames, measureMemory });
