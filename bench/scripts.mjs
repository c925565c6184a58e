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
    const short = await page.evaluate("runStatements(1_000)");
    const long = await page.evaluate("runStatements(2_000)");
    const { read, size, written } = await page.evaluate("saveNotebook(50_000)");
    return [
      {
        name: "script of 1,000 INSERTs, beside one request after the other",
        value: short.all,
        unit: "ms",
        ratio: short.all / short.alone,
      },
      {
        name: "script of 2,000 INSERTs, beside that of 1,000",
        value: long.all,
        unit: "ms",
        ratio: long.all / short.all,
      },
      { name: "notebook of 50,000 rows", value: size, unit: "MB" },
      { name: "notebook of 50,000 rows: written", value: written, unit: "ms" },
      { name: "notebook of 50,000 rows: read", value: read, unit: "ms" },
    ];
  };
  return withPage("scripts", measure, plugins);
}
