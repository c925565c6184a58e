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
    await page.goto(`${server.resolvedUrls.local[0]}bench/controls.html`);

    // The first run warms up; of the others the best counts, in turns.
    const rounds = { runControl: [], runComponent: [] };
    for (let round = 0; round < 4; round++) {
      for (const contestant of Object.keys(rounds)) {
        const times = await page.evaluate((name) => window[name](), contestant);
        if (round > 0) rounds[contestant].push(times);
      }
    }
    const best = (results, index) => Math.min(...results.map((times) => times[index]));

    const frames = {
      "sash dragged beside a grid: longest frame": await page.evaluate(() => window.dragSash()),
      "pointer over 2,000 cut-off cells: longest frame": await page.evaluate(() =>
        window.sweepCells(),
      ),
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
