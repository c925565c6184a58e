import { spawn } from "node:child_process";
import { installPackages, installSystemPackages } from "./setup.mjs";

installPackages();
installSystemPackages({ chromium: "chromium" });

const { buildTargets, root } = await import("./targets.mjs");
await buildTargets();

const host = spawn(process.execPath, ["dist/host.mjs", ...process.argv.slice(2)], {
  cwd: root,
  stdio: "inherit",
});
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => host.kill(signal));
host.on("exit", (status) => process.exit(status ?? 1));
