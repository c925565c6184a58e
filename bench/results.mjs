import { join, resolve } from "node:path";
import { chromium } from "playwright";
import { createServer, loadConfigFromFile } from "vite";

const root = resolve(import.meta.dirname, "..");

/** The road of rows from a file to the screen, and back into a cell. */
export async function run() {
  const devServer = join(root, "page/messaging/testing/dev-server.ts");
  const { config } = await loadConfigFromFile({ command: "serve", mode: "development" }, devServer);
  const server = await createServer({
    root,
    configFile: false,
    cacheDir: join(root, ".cache/vite-bench"),
    logLevel: "error",
    // The page connects by itself.
    plugins: config.plugins.map((plugin) => ({ ...plugin, transformIndexHtml: undefined })),
    server: { port: 0, hmr: false, watch: null },
    optimizeDeps: {
      include: [
        "react",
        "react-dom",
        "react-dom/client",
        "react/jsx-dev-runtime",
        "tabulator-tables",
        "monaco-editor",
        "dompurify",
      ],
    },
  });
  const browser = await chromium.launch({
    executablePath: process.env.OSTRA_CHROMIUM ?? "/usr/bin/chromium",
    args: ["--js-flags=--expose-gc", "--enable-precise-memory-info"],
  });
  try {
    await server.listen();
    const page = await browser.newPage({ viewport: { width: 1200, height: 700 } });
    page.on("pageerror", (error) => console.error(error));
    await page.goto(`${server.resolvedUrls.local[0]}bench/results.html`, { timeout: 180_000 });
    await page.waitForFunction("'showRows' in window", undefined, { timeout: 180_000 });
    const bare = await page.evaluate("showRows(100_000, true)");
    const own = await page.evaluate("showRows(100_000, false)");
    const figure = (name, unit, key) => ({
      name,
      unit,
      value: own[key],
      ratio: Number((own[key] / bare[key]).toFixed(2)),
    });
    await page.evaluate("showRows(10_000, false, true)");
    const cell = page.locator(".resultGrid .tabulator-cell").nth(1);
    const marks = [];
    for (let round = 0; round < 5; round++) {
      await cell.dblclick();
      await page.keyboard.type(`${round}`);
      await page.evaluate("void (window.mark = timeToMark())");
      await page.keyboard.press("Enter");
      marks.push(await page.evaluate("window.mark"));
    }
    return [
      figure("100,000 rows of 10 columns: first rows on the screen", "ms", "first"),
      figure("100,000 rows of 10 columns: all rows", "ms", "all"),
      figure("100,000 rows of 10 columns: longest block of the page", "ms", "longestBlock"),
      { name: "memory with them", unit: "MB", value: own.memory },
      { name: "memory after the result is closed", unit: "MB", value: own.memoryAfter },
      {
        name: "edited cell of 10,000 rows: time to its mark",
        unit: "ms",
        value: Math.min(...marks),
      },
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
