import { spawnSync } from "node:child_process";
import { installPackages, installSystemPackages } from "./setup.mjs";

// npm test [-- words of file names]: without words, types and lint are checked first.
// Tests of the whole application look at its processes and ports.
installSystemPackages({ chromium: "chromium", pgrep: "procps", ss: "iproute2" });
installPackages();

const { buildTargets, root } = await import("./targets.mjs");
await buildTargets();

const words = process.argv.slice(2);
// All tests together take the whole machine, so that each needs the patience it has in CI.
if (words.length === 0) process.env.CI ??= "1";
const run = (command, args) => {
  const { status } = spawnSync(command, args, { cwd: root, stdio: "inherit" });
  if (status !== 0) process.exit(status ?? 1);
};
if (words.length === 0) run(process.execPath, ["scripts/check.mjs"]);
run("npx", ["--no-install", "vitest", "run", ...words]);
