import { createRoot, type Root } from "react-dom/client";
import { TabulatorFull } from "tabulator-tables";
import { ApplicationDB } from "../page/app";
import { type ConnectionDetails, DBType } from "../page/base";
import { type ColumnInfo, convertRowsToObjects, generateColumnInfo } from "../page/controls";
import { ResultSet } from "../page/main/results/result-set";
import { ResultTabView } from "../page/main/results/result-tab-view";
import { ShellInterface, ShellInterfaceSqlEditor } from "../page/messaging";
import type { SqlExecutionResult } from "../page/messaging/shell/db";
import { connectTestBackend } from "../page/messaging/testing/connect-test-backend";

const { folder } = await connectTestBackend();
// The client opens it at its start.
await ApplicationDB.loaded;
const options = { dbFile: `${folder}/rows.sqlite3` };
await ShellInterface.core.createDatabaseFile(options.dbFile);
const details = { dbType: DBType.Sqlite, caption: "Rows", description: "", options };
const id = await ShellInterface.dbConnections.addDbConnection(1, details as ConnectionDetails);
const backend = new ShellInterfaceSqlEditor();
await backend.startSession("bench");
await backend.openConnection([id].flat()[0]);
const kinds = ["'text of row ' || n", "n / 8.0", "null", "n * 7"];
const columns = Array.from({ length: 9 }, (_, index) => `${kinds[index % 4]} AS c${index}`);
await backend.execute(`CREATE TABLE t AS
  WITH RECURSIVE s(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM s LIMIT 100000)
  SELECT n AS id, ${columns} FROM s`);

interface Figures {
  first: number;
  all: number;
  longestBlock: number;
  memory: number;
  memoryAfter: number;
}

const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

async function usedMemory(): Promise<number> {
  const { gc, performance } = window as unknown as {
    gc(): void;
    performance: { memory: { usedJSHeapSize: number } };
  };
  gc();
  await frame();
  return Math.round(performance.memory.usedJSHeapSize / 1e6);
}

/** Shows rows in our result view, or in the grid component alone. */
async function showRows(count: number, isBare: boolean, stays = false): Promise<Figures> {
  const host = document.createElement("div");
  host.style.cssText = "display: flex; width: 1100px; height: 600px";
  document.body.replaceChildren(host);
  const view = isBare ? bareView(host) : ownView(host);
  await frame();

  let longestBlock = 0;
  const observer = new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longestBlock = Math.max(longestBlock, duration);
  });
  observer.observe({ type: "longtask" });
  const start = performance.now();
  const first = (async () => {
    while (!host.querySelector(".tabulator-cell")?.textContent) await frame();
    return performance.now() - start;
  })();
  let infos: ColumnInfo[] = [];
  await backend.execute(`SELECT * FROM t LIMIT ${count}`, [], undefined, ({ result }) => {
    const { columns, rows, totalRowCount } = result as SqlExecutionResult;
    if (columns) infos = generateColumnInfo(DBType.Sqlite, columns);
    view.add(convertRowsToObjects(infos, rows), infos, totalRowCount !== undefined);
    return true;
  });
  await view.settled();
  await frame();
  const figures = { first: await first, all: performance.now() - start };
  observer.disconnect();
  const memory = await usedMemory();
  if (!stays) view.end();
  await frame();
  return { ...figures, longestBlock, memory, memoryAfter: await usedMemory() };
}

function ownView(host: HTMLElement) {
  const root: Root = createRoot(host);
  const nothing = () => {};
  const owner = { tabId: "bench", changed: () => draw() };
  const origin = { sql: "", options: {}, schema: "", repeatable: true };
  const set = new ResultSet(origin, owner);
  const draw = () =>
    root.render(
      <ResultTabView
        resultSets={{ sets: [set] }}
        currentSet={1}
        onSelectTab={nothing}
        onRemoveResult={nothing}
        onResultPageChange={async () => {}}
        onPreviewChanges={async () => []}
        onCommitChanges={async () => ({ affectedRows: 0 })}
      />,
    );
  let count = 0;
  return {
    add(rows: Record<string, unknown>[], columns: ColumnInfo[], isLast: boolean) {
      count += rows.length;
      columns[0].inPK = true;
      const executionInfo = isLast ? { text: "OK" } : undefined;
      const head = set.columns.length === 0 ? { columns, updatable: true } : {};
      set.add({ rows, ...head, executionInfo });
    },
    async settled() {
      while (set.rows.length < count) await frame();
    },
    end() {
      root.unmount();
      void set.remove();
    },
  };
}

/** Shows the first packet at once and all rows in the end: with each packet it would take minutes. */
function bareView(host: HTMLElement) {
  const element = host.appendChild(document.createElement("div"));
  const rows: Record<string, unknown>[] = [];
  let grid: TabulatorFull | undefined;
  return {
    add(packet: Record<string, unknown>[], infos: ColumnInfo[]) {
      for (const row of packet) rows.push(row);
      const columns = infos.map(({ field, title }) => ({ field, title }));
      grid ??= new TabulatorFull(element, { height: "600px", columns, data: packet });
    },
    settled: () => grid!.setData(rows),
    end: () => grid?.destroy(),
  };
}

/** From the key that ends an edit to the frame that shows the mark. */
async function timeToMark(): Promise<number> {
  const key = await new Promise<Event>((resolve) => {
    document.addEventListener("keydown", resolve, { capture: true, once: true });
  });
  while (!document.querySelector(".tabulator-cell.changed")) await frame();
  document.querySelector(".tabulator-cell.changed")!.classList.remove("changed");
  return performance.now() - key.timeStamp;
}

Object.assign(window, { showRows, timeToMark });
