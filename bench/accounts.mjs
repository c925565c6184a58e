import { join, resolve } from "node:path";
import { chromium } from "playwright";
import { createServer } from "vite";

const root = resolve(import.meta.dirname, "..");

/** How long the page works until what the user has done is on the screen. */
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
    const devTools = await page.context().newCDPSession(page);
    await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
    const workingTime = async () => {
      const { metrics } = await devTools.send("Performance.getMetrics");
      return 1000 * metrics.find(({ name }) => name === "TaskDuration").value;
    };
    const drawn = () =>
      page.evaluate(() => new Promise((end) => requestAnimationFrame(() => setTimeout(end))));
    const measure = async (action) => {
      await drawn();
      const start = await workingTime();
      await action();
      await drawn();
      return Math.round((await workingTime()) - start);
    };
    await page.goto(`${server.resolvedUrls.local[0]}bench/accounts.html`, { timeout: 180_000 });
    await page.waitForFunction("'showAccounts' in window", undefined, { timeout: 180_000 });

    await page.evaluate("showAccounts()");
    await page.locator(".accountGrid .tabulator-row").first().waitFor();
    await page.getByPlaceholder(/^Search users/).click();
    await page.waitForTimeout(3000);
    const keys = [];
    for (const key of "table_4") keys.push(await measure(() => page.keyboard.press(key)));

    await page.evaluate("showRights()");
    const schema = page.getByRole("treeitem", { name: "schema_0" });
    await schema.click();
    const expand = await measure(async () => {
      await page.keyboard.press("ArrowRight");
      await page.getByRole("treeitem", { name: "table_0", exact: true }).waitFor();
    });
    const table = page.getByRole("treeitem", { name: "table_5", exact: true });
    await table.scrollIntoViewIfNeeded();
    const clicks = [];
    for (let round = 0; round < 5; round++) {
      clicks.push(await measure(() => table.click()));
      await schema.click();
    }
    return [
      { name: "5,000 accounts: first key of a search", unit: "ms", value: keys[0] },
      {
        name: "5,000 accounts: slowest key after it",
        unit: "ms",
        value: Math.max(...keys.slice(1)),
      },
      { name: "schema of 5,000 tables: expand", unit: "ms", value: expand },
      { name: "schema of 5,000 tables: click", unit: "ms", value: Math.min(...clicks) },
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
