import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";

// Nothing but Node's own modules here: this runs before any package is installed.

const root = join(import.meta.dirname, "..");

/** Installs the npm packages when the lock file asks for others than are there. */
export function installPackages() {
  const wanted = readFileSync(join(root, "package-lock.json"), "utf8");
  const mark = join(root, "node_modules", ".installed-lock.json");
  if (existsSync(mark) && readFileSync(mark, "utf8") === wanted) return;
  console.error("installing the npm packages …");
  run("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    PLAYWRIGHT_SKIP_BROWSER_DOWNLOAD: "1",
  });
  writeFileSync(mark, wanted);
}

/** Installs the given Debian packages when a command they bring is missing. */
export function installSystemPackages(commands) {
  const missing = Object.entries(commands).filter(([command]) => !onSearchPath(command));
  if (missing.length === 0) return;
  const packages = missing.map(([, name]) => name);
  const isRoot = process.getuid?.() === 0;
  if (!isRoot || !onSearchPath("apt-get")) {
    fail(`Missing on this machine: ${packages.join(", ")}. Install with your package manager.`);
  }
  console.error(`installing ${packages.join(", ")} …`);
  const quiet = { DEBIAN_FRONTEND: "noninteractive" };
  run("apt-get", ["update", "-qq"], quiet);
  run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages], quiet);
}

export function onSearchPath(command) {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, command), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

function run(command, args, environment) {
  const result = spawnSync(command, args, {
    cwd: root,
    // The caller's standard output stays free for what the caller prints itself.
    stdio: ["ignore", process.stderr, process.stderr],
    env: { ...process.env, ...environment },
    shell: process.platform === "win32",
  });
  if (result.status !== 0) fail(`"${command} ${args.join(" ")}" failed; see above.`);
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
