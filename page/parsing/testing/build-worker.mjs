import { join } from "node:path";
import { build } from "rolldown";

/** Builds the page's language worker into a folder, as the page's own build does. */
export async function buildLanguageWorker(folder) {
  await build({
    input: join(import.meta.dirname, "../language-worker.ts"),
    output: {
      dir: folder,
      entryFileNames: "worker.mjs",
      chunkFileNames: "[name].mjs",
      minify: true,
    },
    logLevel: "warn",
  });
  return join(folder, "worker.mjs");
}
