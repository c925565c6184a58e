import { spawnSync } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { delimiter, dirname, join } from "node:path";

// Nothing but Node's own modules here: this runs before any package is installed.

if (!import.meta.dirname) fail(`Node.js 20.19 or later is needed; this is ${process.version}.`);
const root = join(import.meta.dirname, "..");

// "npx -p node@latest npm test" would else have each npx further on look for that package alone.
delete process.env.npm_config_package;

/**
 * The sandbox is a package of its own; without it only root can start the browser on some machines.
 * The font stands in for the one that the themes ask for; what a bare Debian has is much wider.
 */
export const browserPackages = "chromium chromium-sandbox fonts-liberation";

/**
 * Gets all ready that a script needs: programs of the machine, given as Debian packages by command, the
 * npm packages, and what is built from the sources, all of it or these targets.
 */
export async function setUp(programs = {}, targets = undefined) {
  const endTurn = takeTurn();
  try {
    installSystemPackages(programs);
    installPackages();
    const { buildTargets } = await import("./targets.mjs");
    await buildTargets(targets);
  } catch (error) {
    if (!isReadOnly(error)) throw error;
    fail(`Something has to be built, and nothing can be written to ${root}.`);
  }
  endTurn();
}

/** Two that install or build at once would delete each other's files. */
function takeTurn() {
  const mark = join(root, ".setting-up");
  for (let isTold = false; ; ) {
    try {
      writeFileSync(mark, String(process.pid), { flag: "wx" });
      return () => rmSync(mark, { force: true });
    } catch (error) {
      if (isReadOnly(error)) return () => {};
      if (error.code !== "EEXIST") throw error;
    }
    if (!isRunning(Number(readFileSync(mark, "utf8")))) {
      rmSync(mark, { force: true });
      continue;
    }
    if (!isTold) console.error("waiting for another command that sets this folder up …");
    isTold = true;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
  }
}

const isReadOnly = ({ code }) => code === "EROFS" || code === "EACCES";

function isRunning(id) {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return error.code === "EPERM";
  }
}

function installPackages() {
  if (!hasLockedPackages() || !fitsThisNode()) {
    console.error("installing the npm packages; what has to be compiled takes some minutes …");
    let failure = installFromLock();
    // What cannot be had ready-made is compiled, and a fresh machine has no compiler.
    if (failure.includes("node-gyp")) {
      installSystemPackages({ python3: "python3", make: "make", "g++": "g++" });
      failure = installFromLock();
    }
    // This process could not load it a second time.
    failure ||= run(process.execPath, [
      "-p",
      "process.dlopen({ exports: {} }, process.argv[1])",
      compiled,
    ]);
    if (failure) fail(`${failure}\nThe npm packages cannot be installed; see above.`);
  }
  // What is compiled with the headers of these versions ends its process when memory is tidied up.
  const isFlawed = /^v24\.(19|2[01])\./.test(process.version);
  if (isFlawed && existsSync(join(sqlite, "build", "Makefile"))) {
    fail(`No database can be opened with Node.js ${process.version}. Take 24.22 or later.`);
  }
  compileExtension();
}

const sqlite = join(root, "node_modules", "better-sqlite3");

const compiled = join(sqlite, "build", "Release", "better_sqlite3.node");

/** A compiled package fits one generation of Node.js, and only trying tells whether it is this one. */
function fitsThisNode() {
  try {
    process.dlopen({ exports: {} }, compiled);
    return true;
  } catch {
    return false;
  }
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
  const headers = findHeaders();
  return run("npm", ["ci", "--loglevel=error"], {
    PLAYWRIGHT_SKIP_BROWSER_DOWNLOAD: "1",
    // Whatever the user's own settings say.
    npm_config_ignore_scripts: "false",
    npm_config_include: "dev",
    // The compiler would else have them fetched.
    ...(headers ? { npm_config_nodedir: headers } : {}),
  });
}

/** The folder with the headers of this Node.js, if the compiler would not find them by itself. */
function findHeaders() {
  const own = dirname(dirname(process.execPath));
  const hasHeaders = (folder) => existsSync(join(folder, "include", "node", "node.h"));
  if (hasHeaders(own)) return own;
  // The user's settings name those of another Node.js, while one that came from npm has a package for them.
  if (!process.env.npm_config_nodedir) return undefined;
  const name = `node-${process.platform}-${process.arch}`;
  const home = join(root, ".cache", "headers");
  const version = process.version.slice(1);
  run("npm", ["install", "--no-save", "--prefix", home, `${name}@${version}`]);
  return [join(home, "node_modules", name)].find(hasHeaders);
}

/** SQLite's extension for files of others. The client works without, so its lack stops nobody. */
function compileExtension() {
  const extension = join(sqlite, "double-quotes.so");
  if (existsSync(extension)) return;
  // A small compiler that is there within a second.
  if (!onSearchPath("cc") && canInstall()) aptInstall("tcc");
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
function installSystemPackages(commands) {
  const missing = Object.entries(commands).filter(([command]) => !isThere(command));
  if (missing.length === 0) return;
  const packages = missing.map(([, name]) => name).join(" ");
  if (!canInstall()) {
    fail(
      `Missing on this machine: ${packages}. On Debian, install with: sudo apt install ${packages}`,
    );
  }
  const failure = aptInstall(packages);
  if (failure) fail(`${failure}\nThe packages ${packages} cannot be installed; see above.`);
}

/** What went wrong; empty when all went well. */
function aptInstall(packages) {
  console.error(`installing ${packages} …`);
  // A fresh machine may just be updating itself.
  const get = (...words) =>
    run("apt-get", ["-o", "DPkg::Lock::Timeout=300", ...words], {
      DEBIAN_FRONTEND: "noninteractive",
    });
  return get("update") || get("install", "-y", "--no-install-recommends", ...packages.split(" "));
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
    // Whichever Node.js runs this, npm must run on the same.
    env: {
      ...process.env,
      PATH: [dirname(process.execPath), process.env.PATH].join(delimiter),
      ...environment,
    },
    maxBuffer: 1e9,
    shell: process.platform === "win32",
  });
  return status === 0 ? "" : `${stdout ?? ""}${stderr ?? ""}` || String(error ?? command);
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
