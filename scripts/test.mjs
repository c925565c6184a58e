import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { browserPackages, setUp } from "./setup.mjs";

// npm test [-- words of file names]: without words, types and lint are checked first.
await setUp({
  // The first start of the client finds it then, and asks for nothing more.
  chromium: browserPackages,
  // Some tests compare with what these make.
  python3: "python3",
  xz: "xz-utils",
  // Those of the whole application look at its processes and ports.
  pgrep: "procps",
  ss: "iproute2",
});

const words = process.argv.slice(2);
// All tests together take the whole machine, so that each needs the patience it has in CI.
if (words.length === 0) process.env.CI ??= "1";
// No proxy leads to the servers of the tests.
for (const name of ["NO_PROXY", "no_proxy"]) {
  process.env[name] = [process.env[name], "localhost", "127.0.0.1"].filter(Boolean).join();
}

const run = (command, args) => {
  const cwd = join(import.meta.dirname, "..");
  const { status } = spawnSync(command, args, { cwd, stdio: "inherit" });
  if (status !== 0) process.exit(status ?? 1);
};
if (words.length === 0) run(process.execPath, ["scripts/check.mjs"]);
run("npx", ["--no-install", "vitest", "run", ...words]);
