import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright";
import { createServer } from "vite";

/** What the page's store of result rows costs, with a million rows in it. */
export async function run() {
  const configFile = "page/messaging/testing/dev-server.ts";
  const server = await createServer({ configFile, logLevel: "silent", server: { port: 0 } });
  // Without a profile on disk the browser would keep its databases in memory.
  const profile = mkdtempSync(join(tmpdir(), "bench-app-"));
  const executablePath = process.env.OSTRA_CHROMIUM ?? "/usr/bin/chromium";
  const browser = await chromium.launchPersistentContext(profile, { executablePath });
  try {
    await server.listen();
    const page = await browser.newPage();
    // Any file of the server will do: the store is imported without the application.
    await page.goto(`${server.resolvedUrls.local[0]}messaging/json-parser.ts`);
    const before = await heapSize(page);
    const times = await page.evaluate(fillStore);
    const memory = (await heapSize(page)) - before;
    return [
      { name: "store 1,000,000 rows in packets of 1,000", value: times.write, unit: "ms" },
      { name: "read one result of 100,000 rows back", value: times.read, unit: "ms" },
      { name: "delete a tab with 100,000 rows", value: times.remove, unit: "ms" },
      { name: "page memory taken afterwards", value: memory / 2 ** 20, unit: "MB" },
    ];
  } finally {
    await browser.close();
    await server.close();
    rmSync(profile, { recursive: true, force: true });
  }
}

/** Runs in the page: ten tabs with a result of a hundred packets each. */
async function fillStore() {
  const load = (path) => import(path);
  const { ApplicationDB, ResultStoreName } = await load("/app/results/application-db.ts");
  const store = ResultStoreName.Document;
  const db = await ApplicationDB.db;
  const columns = Array.from({ length: 10 }, (_, index) => ({
    title: `c${index}`,
    field: `${index}`,
  }));
  const packet = (first) =>
    Array.from({ length: 1000 }, (_, row) =>
      Object.fromEntries(
        columns.map((_, index) => [index, index % 2 ? first + row : `text ${row}`]),
      ),
    );
  const measure = async (action) => {
    const start = performance.now();
    await action();
    return performance.now() - start;
  };

  const write = await measure(async () => {
    for (let index = 0; index < 1000; index++) {
      const tabId = `tab${index % 10}`;
      await db.add(store, {
        tabId,
        resultId: tabId,
        rows: packet(index * 1000),
        columns,
        index: 0,
      });
    }
  });
  const read = await measure(async () => {
    const records = await db.getAllFromIndex(store, "resultIndex", "tab3");
    const count = records.reduce((sum, { rows }) => sum + rows.length, 0);
    if (count !== 100_000) throw new Error(`${count} rows came back`);
  });
  const remove = await measure(() => ApplicationDB.removeDataByTabId(store, "tab4"));
  return { write, read, remove };
}

async function heapSize(page) {
  const session = await page.context().newCDPSession(page);
  await session.send("HeapProfiler.collectGarbage");
  return (await session.send("Runtime.getHeapUsage")).usedSize;
}
