import { resolve } from "node:path";
import { loadConfigFromFile } from "vite";
import { withPage } from "./shared/with-page.mjs";

/** Scripts of many statements, and notebooks with many rows. */
export async function run() {
  const devServer = resolve(import.meta.dirname, "../page/messaging/testing/dev-server.ts");
  const { config } = await loadConfigFromFile({ command: "serve", mode: "development" }, devServer);
  // The page connects by itself.
  const plugins = config.plugins.map((plugin) => ({ ...plugin, transformIndexHtml: undefined }));
  const measure = async ({ load, page }) => {
    await load("runStatements");
    const { alone, first, last } = await page.evaluate("runStatements(2_000)");
    const { packed, read, size, written } = await page.evaluate("saveNotebook(50_000)");
    const perStatement = "script of 2,000 INSERTs, each";
    return [
      { name: `${perStatement} at the beginning`, value: first, unit: "ms", ratio: first / alone },
      { name: `${perStatement} at the end`, value: last, unit: "ms", ratio: last / alone },
      { name: "notebook of 50,000 rows", value: size, unit: "MB" },
      { name: "notebook of 50,000 rows: written", value: written, unit: "ms" },
      { name: "notebook of 50,000 rows: packed for the host", value: packed, unit: "ms" },
      { name: "notebook of 50,000 rows: read", value: read, unit: "ms" },
    ];
  };
  return withPage("scripts", measure, plugins);
}
