import { spawnSync } from "node:child_process";
import { root } from "./targets.mjs";

/** Types and lint over the whole checkout. */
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
