import { join, resolve } from "node:path";
import { chromium } from "playwright";
import { createServer } from "vite";

const root = resolve(import.meta.dirname, "..");

/** What the code editor takes for keys, long scripts, names and results. */
export async function run() {
  const server = await createServer({
    root,
    configFile: false,
    cacheDir: join(root, ".cache/vite-bench"),
    logLevel: "error",
    server: { port: 0, hmr: false, watch: null },
    optimizeDeps: {
      include: [
        "react",
        "react-dom",
        "react-dom/client",
        "react/jsx-dev-runtime",
        "tabulator-tables",
        "monaco-editor",
        "antlr4ng",
        "dompurify",
      ],
    },
  });
  const browser = await chromium.launch({
    executablePath: process.env.OSTRA_CHROMIUM ?? "/usr/bin/chromium",
  });
  try {
    await server.listen();
    const page = await browser.newPage({ viewport: { width: 1200, height: 700 } });
    page.on("pageerror", (error) => console.error(error));
    const devTools = await page.context().newCDPSession(page);
    await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
    await page.exposeFunction("workingTime", async () => {
      const { metrics } = await devTools.send("Performance.getMetrics");
      return 1000 * metrics.find(({ name }) => name === "TaskDuration").value;
    });
    const address = `${server.resolvedUrls.local[0]}bench/editor.html`;
    const ask = async (name, argument) => {
      await page.goto(address, { timeout: 180_000 });
      await page.waitForFunction((each) => each in window, name, { timeout: 180_000 });
      return page.evaluate(([each, value]) => window[each](value), [name, argument]);
    };

    const percentile = (times, share) => times[Math.floor(times.length * share)];
    const bare = await ask("typeKeys", true);
    const keys = await ask("typeKeys", false);
    const keyRow = (name, share) => ({
      name,
      value: percentile(keys, share),
      unit: "ms",
      ratio: percentile(keys, share) / percentile(bare, share),
    });
    const [checked, pause] = await ask("openScript");
    const [firstList, laterList, requests] = await ask("complete");
    const [firstRow, allRows] = await ask("showRows");
    const change = await ask("switchDocuments");
    return [
      keyRow("a key in 20,000 lines, median (bare component = 1)", 0.5),
      keyRow("a key in 20,000 lines, 95 % of all below (bare component = 1)", 0.95),
      { name: "2,000 statements opened: all checked", value: checked, unit: "ms" },
      { name: "2,000 statements opened: longest pause of the page", value: pause, unit: "ms" },
      { name: "suggestions with 5,000 tables: first list with them", value: firstList, unit: "ms" },
      { name: "suggestions with 5,000 tables: next list", value: laterList, unit: "ms" },
      { name: "suggestions with 5,000 tables: requests to the backend", value: requests },
      { name: "result of 100,000 rows: first row", value: firstRow, unit: "ms" },
      { name: "result of 100,000 rows: all", value: allRows, unit: "ms" },
      { name: "to another notebook with ten results of 10,000 rows", value: change, unit: "ms" },
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
