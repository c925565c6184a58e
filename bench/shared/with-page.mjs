import { join, resolve } from "node:path";
import { chromium } from "playwright";
import { createServer } from "vite";

const root = resolve(import.meta.dirname, "../..");

// Users never run the development build of React, which keeps records of all that it draws.
process.env.NODE_ENV = "production";

/**
 * Hands a page of the bench folder to `use`, with ways to load it anew, to run one of its functions
 * on the new page, to read how long it has worked, and to measure how long it works until what an
 * action leads to is on the screen.
 */
export async function withPage(name, use, plugins = []) {
  const server = await createServer({
    root,
    configFile: false,
    cacheDir: join(root, ".cache/vite-bench"),
    logLevel: "error",
    plugins,
    server: { port: 0, hmr: false, watch: null },
    optimizeDeps: {
      include: [
        "react",
        "react-dom",
        "react-dom/client",
        "react/jsx-dev-runtime",
        "tabulator-tables",
        "monaco-editor",
        "monaco-editor/editor/standalone/browser/standaloneServices",
        "monaco-editor/platform/configuration/common/configuration",
        "antlr4ng",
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
    const devTools = await page.context().newCDPSession(page);
    await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
    const workingTime = async () => {
      const { metrics } = await devTools.send("Performance.getMetrics");
      return 1000 * metrics.find((each) => each.name === "TaskDuration").value;
    };
    await page.exposeFunction("workingTime", workingTime);
    const drawn = () =>
      page.evaluate(() => new Promise((end) => requestAnimationFrame(() => setTimeout(end))));
    const measure = async (action) => {
      await drawn();
      const start = await workingTime();
      await action();
      await drawn();
      return Math.round((await workingTime()) - start);
    };

    const address = `${server.resolvedUrls.local[0]}bench/${name}.html`;
    const load = async (called) => {
      await page.goto(address, { timeout: 180_000 });
      await page.waitForFunction((each) => each in window, called, { timeout: 180_000 });
    };
    const runAnew = async (called, argument) => {
      await load(called);
      return page.evaluate(([each, value]) => window[each](value), [called, argument]);
    };
    return await use({ page, load, measure, runAnew, workingTime });
  } finally {
    await browser.close();
    await server.close();
  }
}
