import { spawnSync } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import { delimiter, dirname, join } from "node:path";

// Nothing but Node's own modules here: this runs before any package is installed.

if (!import.meta.dirname) fail(`Node.js 20.19 or later is needed; this is ${process.version}.`);
const root = join(import.meta.dirname, "..");

/** Makes the npm packages ready to use. */
export function installPackages() {
  installLockedPackages();
  compileExtension();
}

/** Installs the packages when the lock file asks for others than are there. */
function installLockedPackages() {
  // Compiled packages fit one generation of Node.js only.
  const mark = join(root, "node_modules", ".node-generation");
  const generation = process.versions.modules;
  const isOurs = !existsSync(mark) || readFileSync(mark, "utf8") === generation;
  if (isOurs && hasLockedPackages()) return;
  console.error("installing the npm packages …");
  let failure = installFromLock();
  // What cannot be had ready-made is compiled, and a fresh machine has no compiler.
  if (failure.includes("node-gyp")) {
    installSystemPackages({ python3: "python3", make: "make", "g++": "g++" });
    failure = installFromLock();
  }
  if (failure) fail(`${failure}\nThe npm packages cannot be installed; see above.`);
  writeFileSync(mark, generation);
}

/** Compares with npm's own record, so that whoever has run npm before need not wait again. */
function hasLockedPackages() {
  const packagesIn = (file) => JSON.parse(readFileSync(join(root, file), "utf8")).packages;
  const record = "node_modules/.package-lock.json";
  if (!existsSync(join(root, record))) return false;
  const installed = packagesIn(record);
  return Object.entries(packagesIn("package-lock.json")).every(
    ([path, { version, optional }]) =>
      // What is optional may be made for another system.
      path === "" || installed[path]?.version === version || (optional && !installed[path]),
  );
}

function installFromLock() {
  const node = dirname(dirname(process.execPath));
  const hasHeaders = existsSync(join(node, "include", "node", "node.h"));
  return run("npm", ["ci", "--loglevel=error"], {
    PLAYWRIGHT_SKIP_BROWSER_DOWNLOAD: "1",
    // The compiler would else have them fetched.
    ...(hasHeaders ? { npm_config_nodedir: node } : {}),
  });
}

/** SQLite's extension for files of others. The client works without, so its lack stops nobody. */
function compileExtension() {
  const sqlite = join(root, "node_modules", "better-sqlite3");
  const extension = join(sqlite, "double-quotes.so");
  if (existsSync(extension)) return;
  // A small compiler that is there within a second.
  if (!onSearchPath("cc") && canInstall()) installWithApt("tcc");
  const source = join(root, "shell/lib/ostrash/engines/sqlite/double-quotes.c");
  const unfinished = `${extension}.${process.pid}`;
  const options = ["-shared", "-fPIC", "-nostdlib", "-I", join(sqlite, "deps", "sqlite3")];
  const failure = run("cc", [...options, "-o", unfinished, source]);
  if (failure) {
    console.error(`${failure}\nWithout a C compiler, some views in SQLite files cannot be read.`);
  } else {
    renameSync(unfinished, extension);
  }
}

/** Installs the Debian packages whose command is missing, given by command. */
export function installSystemPackages(commands) {
  const missing = Object.entries(commands).filter(([command]) => !isThere(command));
  if (missing.length === 0) return;
  const packages = missing.map(([, name]) => name).join(" ");
  if (!canInstall()) {
    fail(`Missing on this machine: ${packages}. On Debian, install with: apt install ${packages}`);
  }
  const failure = installWithApt(packages);
  if (failure) fail(`${failure}\nThe packages ${packages} cannot be installed; see above.`);
}

function installWithApt(packages) {
  console.error(`installing ${packages} …`);
  const install = ["install", "-y", "--no-install-recommends", ...packages.split(" ")];
  const quiet = { DEBIAN_FRONTEND: "noninteractive" };
  return run("apt-get", ["update"], quiet) || run("apt-get", install, quiet);
}

const canInstall = () => process.getuid?.() === 0 && onSearchPath("apt-get");

function isThere(command) {
  if (command !== "chromium") return onSearchPath(command);
  // The host takes others as well, and looks for them by itself where no search path leads to them.
  const names = ["chromium", "chromium-browser", "google-chrome", "microsoft-edge"];
  return process.platform !== "linux" || process.env.OSTRA_CHROMIUM || names.some(onSearchPath);
}

function onSearchPath(command) {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, command), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** What the command said when it failed; empty when all went well. */
function run(command, args, environment) {
  const { status, stdout, stderr, error } = spawnSync(command, args, {
    cwd: root,
    encoding: "utf8",
    env: { ...process.env, ...environment },
    maxBuffer: 1e9,
    shell: process.platform === "win32",
  });
  return status === 0 ? "" : `${stdout ?? ""}${stderr ?? ""}` || String(error ?? command);
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
