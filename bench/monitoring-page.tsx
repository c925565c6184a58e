/*
 * Shows the connection list and the table size report on a made-up backend, for a benchmark that
 * calls the functions put on window. The backend looks for certain words in the SQL text and
 * answers with data built while the module loads, so the work measured is mostly that of the page.
 * A shared counter moves the process list on by one reading for each query.
 */
import { createRoot } from "react-dom/client";
import { ClientConnections } from "../page/admin/monitoring/connections/client-connections";
import { columnCaptions } from "../page/admin/monitoring/connections/process-list";
import { PerformanceDashboard } from "../page/admin/monitoring/reports/performance-dashboard";

type Row = Record<string, unknown>;

/**
 * Turns objects into the shape of a query result: [{ a: 1, b: 2 }] becomes the columns a and b and
 * the row [1, 2]. The names come from the first row, so the others need the same keys. No rows
 * give no columns.
 */
const answer = (rows: Row[]) => {
  const names = Object.keys(rows[0] ?? {});
  return {
    columns: names.map((name) => ({ name, type: "STRING", length: 0 })),
    rows: rows.map((row) => names.map((name) => row[name])),
  };
};

/** Half of the threads run something else at each reading. */
const lists = [1, 2, 3].map((reading) => {
  const names = Object.keys(columnCaptions);
  // Each known column starts as null and the fields below override some of them. Thread 0 runs
  // SELECT 1, SELECT 2 and SELECT 3 in the three readings, while odd threads sleep. The ids stay
  // the same, so a row can be recognised after a refresh.
  return answer(
    Array.from({ length: 5000 }, (_, index) => ({
      ...Object.fromEntries(names.map((name) => [name, null])),
      PROCESSLIST_ID: index + 10,
      PROCESSLIST_USER: `app_${index % 40}`,
      PROCESSLIST_HOST: "10.0.0.7",
      PROCESSLIST_DB: "shop",
      PROCESSLIST_COMMAND: index % 2 ? "Sleep" : "Query",
      PROCESSLIST_TIME: reading,
      PROCESSLIST_INFO: index % 2 ? null : `SELECT ${index + reading} FROM orders`,
      THREAD_ID: index + 50,
      TYPE: "FOREGROUND",
      PROCESSLIST_TIME_FORMATTED: `${reading}.00 s`,
      IS_OWN: 0,
    })),
  );
});
let readings = 0;

/**
 * 50 schemas of 400 tables each. Squaring spreads the sizes widely: table 0 has 1000 data bytes,
 * table 1 has 7919 squared plus 1000, which is 62,711,561.
 */
const tables = Array.from({ length: 20_000 }, (_, index) => ({
  schema: `schema_${index % 50}`,
  table: `table_${index}`,
  data_bytes: 1000 + ((index * 7919) % 100_000) ** 2,
  index_bytes: 500 * (index % 900),
  row_estimate: index,
  engine: "Korbe",
}));

const backend = {
  isPerformanceSchemaAvailable: async () => true,
  getPerformanceReportCapabilities: async () => undefined,
  executeService: async (sql: string) => {
    // The remainder leads back to the first list after the third, so two readings in a row differ.
    if (sql.includes("PROCESSLIST_TIME_FORMATTED")) return lists[readings++ % lists.length];
    return answer(sql.includes("information_schema.tables") ? tables : []);
  },
} as never;

function newHost() {
  const host = document.createElement("div");
  host.style.cssText = "display: flex; width: 1200px; height: 700px";
  document.body.replaceChildren(host);
  return createRoot(host);
}

Object.assign(window, {
  showConnections: () =>
    newHost().render(
      <ClientConnections
        backend={backend}
        toolbar={{ navigation: [], auxiliary: [] }}
        onRemember={() => {}}
        openSql={async () => {}}
      />,
    ),
  showNothing: () => {},
  showTableSizes: () =>
    newHost().render(
      <PerformanceDashboard
        backend={backend}
        remembered={{ report: "tableSizes", memoryView: "", waitView: "", slowQueryGroup: "" }}
        onRemember={() => {}}
        openSql={() => {}}
      />,
    ),
  // Collects garbage first so that only memory still in use is counted, then gives megabytes. Both
  // gc and performance.memory depend on Chromium, and gc exists only if the browser was started
  // with it exposed.
  usedMemory: () => {
    const { gc, performance } = window as unknown as {
      gc(): void;
      performance: { memory: { usedJSHeapSize: number } };
    };
    gc();
    return performance.memory.usedJSHeapSize / 1e6;
  },
});
