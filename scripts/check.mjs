import { spawnSync } from "node:child_process";
import { forbiddenImports } from "./layers.mjs";
import { setUp } from "./setup.mjs";
import { root } from "./targets.mjs";

/** Who uses whom, types and lint over the whole checkout. */
const forbidden = forbiddenImports(root);
for (const line of forbidden) console.error(line);
if (forbidden.length > 0) process.exit(1);

// Some types lie in what the build makes.
await setUp({}, ["grammars", "host"]);

const steps = [
  ["tsc", []],
  ["biome", ["check", "--error-on-warnings"]],
];

for (const [tool, args] of steps) {
  const { status } = spawnSync("npx", ["--no-install", tool, ...args], {
    cwd: root,
    stdio: "inherit",
    shell: process.platform === "win32",
  });
  if (status !== 0) process.exit(1);
}
