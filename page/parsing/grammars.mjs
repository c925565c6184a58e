import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";

const folders = ["ostra", "sqlite"];

/** Generates the recognizers of every grammar into the `generated` folder beside it. */
export function generateAll() {
  for (const folder of folders) {
    const home = join(import.meta.dirname, folder);
    const grammars = existsSync(home)
      ? readdirSync(home).filter((name) => name.endsWith(".g4"))
      : [];
    if (grammars.length === 0) continue;
    rmSync(join(home, "generated"), { recursive: true, force: true });
    // The lexer comes first: the parser reads its token numbers.
    const ordered = grammars.sort(
      (a, b) => Number(a.includes("Parser")) - Number(b.includes("Parser")),
    );
    const { status } = spawnSync(
      "npx",
      ["--no-install", "antlr-ng", "-Dlanguage=TypeScript", "-o", "generated", ...ordered],
      { cwd: home, stdio: ["ignore", process.stderr, process.stderr] },
    );
    if (status !== 0) throw new Error(`The grammars in ${home} could not be generated.`);
  }
}
