import { join, resolve } from "node:path";
import { chromium } from "playwright";
import { createServer } from "vite";

const root = resolve(import.meta.dirname, "..");
const names = [
  "grid: load 100,000 rows",
  "grid: scroll to the end",
  "grid: reload in place",
  "grid: expand 5,000 children",
];

/** Times of the grid, compared with the grid component alone, and how smooth it stays. */
export async function run() {
  const server = await createServer({
    root,
    configFile: false,
    cacheDir: join(root, ".cache/vite-bench"),
    logLevel: "error",
    server: { port: 0, hmr: false, watch: null },
    optimizeDeps: {
      include: ["react", "react-dom/client", "react/jsx-dev-runtime", "tabulator-tables"],
    },
  });
  const browser = await chromium.launch({
    executablePath: process.env.OSTRA_CHROMIUM ?? "/usr/bin/chromium",
  });
  try {
    await server.listen();
    const page = await browser.newPage();
    const devTools = await page.context().newCDPSession(page);
    await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
    await page.exposeFunction("workingTime", async () => {
      const { metrics } = await devTools.send("Performance.getMetrics");
      return 1000 * metrics.find(({ name }) => name === "TaskDuration").value;
    });
    const address = `${server.resolvedUrls.local[0]}bench/controls.html`;
    const runOnFreshPage = async (name) => {
      await page.goto(address);
      await page.waitForFunction((run) => run in window, name);
      return page.evaluate((run) => window[run](), name);
    };

    // In turns, since other work on the machine comes and goes; the best time counts.
    const rounds = { runControl: [], runComponent: [] };
    for (let round = 0; round < 4; round++) {
      for (const [name, times] of Object.entries(rounds)) times.push(await runOnFreshPage(name));
    }
    const best = (results, index) => Math.min(...results.map((times) => times[index]));

    const frames = {
      "sash dragged beside a grid: longest frame": await runOnFreshPage("dragSash"),
      "pointer over 2,000 cut-off cells: longest frame": await runOnFreshPage("sweepCells"),
    };

    const grids = names.map((name, index) => {
      const value = best(rounds.runControl, index);
      const ratio = value / best(rounds.runComponent, index);
      return { name, value: Math.round(value), unit: "ms", ratio: Number(ratio.toFixed(2)) };
    });

    return [
      ...grids,
      ...Object.entries(frames).map(([name, value]) => ({
        name,
        value: Math.round(value),
        unit: "ms",
      })),
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
