import { type ChildProcess, spawn } from "node:child_process";
import { accessSync, constants, existsSync, mkdirSync, readlinkSync, rmSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { hostname, tmpdir } from "node:os";
import { delimiter, isAbsolute, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";

export interface Launch {
  /** The name of the program, for the window manager. */
  name: string;
  /** The folder in which the browser keeps what belongs to this program. */
  profile: string;
  hidden: boolean;
  /** The first address: an inline text without content. */
  page: string;
}

/** Finds the browser of this machine; the variable OSTRA_CHROMIUM comes first. */
export function findChromium(environment: NodeJS.ProcessEnv = process.env): string {
  const named = environment.OSTRA_CHROMIUM;
  if (named) {
    const program = isAbsolute(named) ? named : onSearchPath(named, environment);
    if (program && canRun(program)) return program;
    throw new Error(`OSTRA_CHROMIUM names no program that can be run: ${named}`);
  }
  const names = ["chromium", "chromium-browser", "google-chrome", "microsoft-edge"];
  const found =
    names.map((name) => onSearchPath(name, environment)).find(Boolean) ??
    usualPlaces(environment).find(canRun);
  if (found) return found;
  throw new Error(
    "No Chromium was found. Install it (on Debian: apt install chromium) or name its program " +
      "in the environment variable OSTRA_CHROMIUM.",
  );
}

/** Starts the browser with its pipe: write to stream 3, read from stream 4. */
export async function startChromium(program: string, launch: Launch): Promise<ChildProcess> {
  await prepareProfile(launch.profile);
  const test = process.env.OSTRA_TEST_BROWSER === "1";
  return spawn(
    program,
    [
      "--remote-debugging-pipe=cbor",
      // The only port there ever is: whole-application tests come in through it.
      ...(test ? ["--remote-debugging-port=0", "--remote-debugging-address=127.0.0.1"] : []),
      ...(launch.hidden ? ["--headless=new", "--screen-info={1920x1080}"] : []),
      ...commonFlags(launch),
      "--no-first-run",
      "--no-default-browser-check",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      "--disable-features=Translate,BackForwardCache",
      "--hide-crash-restore-bubble",
      "--enable-unsafe-extension-debugging",
      "--password-store=basic",
      // The page asks services at any address, also those that offer no encryption.
      "--allow-running-insecure-content",
    ],
    {
      env: browserEnvironment(),
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Ctrl+C in a terminal must not end it before the pages have been asked.
      detached: process.platform !== "win32",
    },
  );
}

/** One more window: the running browser takes the request over and this process ends at once. */
export function handOver(program: string, launch: Launch): ChildProcess {
  return spawn(program, commonFlags(launch), { env: browserEnvironment(), stdio: "ignore" });
}

/** Sockets must have short paths, and the temporary folder of a shared computer can have a long one. */
export const socketRoot = () =>
  process.platform !== "win32" && Buffer.byteLength(tmpdir()) > 50 ? "/tmp" : tmpdir();

/**
 * The browser makes a socket among the temporary files. And it reads the names of files as the locale
 * says, where one without UTF-8 knows no letter beyond ASCII.
 */
export function browserEnvironment(environment = process.env): NodeJS.ProcessEnv {
  const { LANG, LC_ALL, LC_CTYPE } = environment;
  const usual = { ...environment, TMPDIR: socketRoot() };
  const isRead = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || "");
  if (isRead || process.platform !== "linux") return usual;
  // All other habits of the locale stay.
  return { ...usual, LANG: LC_ALL || LANG, LC_ALL: "", LC_CTYPE: "C.UTF-8" };
}

function commonFlags({ name, profile, page }: Launch): string[] {
  return [
    // The browser refuses to run as root with its sandbox, and warns about the first flag
    // unless the second is there. No other user ever gets them.
    ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
    `--user-data-dir=${profile}`,
    `--class=${name.replaceAll(" ", "")}`,
    `--app=${page}`,
  ];
}

function onSearchPath(name: string, environment: NodeJS.ProcessEnv): string | undefined {
  const file = process.platform === "win32" ? `${name}.exe` : name;
  return (environment.PATH ?? "")
    .split(delimiter)
    .filter(Boolean)
    .map((folder) => join(folder, file))
    .find(canRun);
}

function usualPlaces(environment: NodeJS.ProcessEnv): string[] {
  if (process.platform === "darwin") {
    return ["Chromium", "Google Chrome", "Microsoft Edge"].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    );
  }
  if (process.platform === "win32") {
    return ["ProgramFiles", "ProgramFiles(x86)", "LocalAppData"]
      .map((variable) => environment[variable])
      .filter((folder) => folder !== undefined)
      .flatMap((folder) => [
        join(folder, "Chromium", "Application", "chrome.exe"),
        join(folder, "Google", "Chrome", "Application", "chrome.exe"),
        join(folder, "Microsoft", "Edge", "Application", "msedge.exe"),
      ]);
  }
  return ["/usr/lib/chromium/chromium", "/snap/bin/chromium", "/opt/google/chrome/chrome"];
}

function canRun(program: string): boolean {
  try {
    accessSync(program, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Settings of a new profile: the browser shall neither keep what is typed nor offer to translate. */
async function prepareProfile(profile: string): Promise<void> {
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  await endOrphan(profile);
  const file = join(profile, "Default", "Preferences");
  if (existsSync(file)) return;
  const settings = {
    credentials_enable_service: false,
    autofill: { profile_enabled: false, credit_card_enabled: false },
    profile: { password_manager_enabled: false },
    translate: { enabled: false },
  };
  await writeFile(file, JSON.stringify(settings), { mode: 0o600 });
}

/**
 * The browser of a host that was killed lives on for a moment and would take the new window for
 * itself. Only one host works in a user-data folder, so whatever still holds the profile is left over.
 */
async function endOrphan(profile: string): Promise<void> {
  const lock = join(profile, "SingletonLock");
  for (let tries = 0; ; tries++) {
    const holder = readHolder(lock);
    if (!holder) return;
    if (holder.host !== hostname() || !(await usesProfile(holder.pid, profile))) break;
    if (tries === 40 && process.platform === "linux") process.kill(holder.pid, "SIGKILL");
    // A slow disk holds even a killed one for seconds.
    if (tries === 240) throw new Error(`Another browser (process ${holder.pid}) holds ${profile}.`);
    await delay(50);
  }
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"]) {
    rmSync(join(profile, name), { force: true });
  }
}

/** The lock is a link whose target reads "host-pid". */
function readHolder(lock: string): { host: string; pid: number } | undefined {
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? [];
    return host === undefined ? undefined : { host, pid: Number(pid) };
  } catch {
    return undefined;
  }
}

async function usesProfile(pid: number, profile: string): Promise<boolean> {
  try {
    process.kill(pid, 0);
  } catch {
    return false;
  }
  // Elsewhere the number alone must do, which is why nothing is killed there.
  if (process.platform !== "linux") return true;
  const commandLine = await readFile(`/proc/${pid}/cmdline`, "utf8").catch(() => "");
  return commandLine.includes(`--user-data-dir=${profile}`);
}
