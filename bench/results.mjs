import { resolve } from "node:path";
import { loadConfigFromFile } from "vite";
import { withPage } from "./shared/with-page.mjs";

/** The road of rows from a file to the screen, and back into a cell. */
export async function run() {
  const devServer = resolve(import.meta.dirname, "../page/messaging/testing/dev-server.ts");
  const { config } = await loadConfigFromFile({ command: "serve", mode: "development" }, devServer);
  // The page connects by itself.
  const plugins = config.plugins.map((plugin) => ({ ...plugin, transformIndexHtml: undefined }));
  const measure = async ({ load, page }) => {
    await load("showRows");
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
  };
  return withPage("results", measure, plugins);
}
