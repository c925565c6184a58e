import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, sep } from "node:path";
import type { CommandFamily } from "./command";

const folder = join(import.meta.dirname, "..", "plugins", "debugger", "scripts");

/** By the paths that the page shows. */
function scripts(): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((path) => path.endsWith(".js"))
    .map((path) => path.replaceAll(sep, "/"))
    .sort();
}

/** Samples for the page's communication debugger. */
export const debuggerCommands: CommandFamily<"gui.debugger"> = {
  get_scripts: scripts,

  get_script_content: (args) => {
    const path = args.text("path");
    // No other file can be asked for.
    if (!scripts().includes(path)) throw new Error(`There is no script "${path}".`);
    return readFileSync(join(folder, path), "utf8");
  },
};
