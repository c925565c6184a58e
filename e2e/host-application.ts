import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Browser } from "playwright";
import { connectDriver, patience } from "../windowing/test-driver";

const checkout = join(import.meta.dirname, "..");

/**
 * An app folder with the built host and the backend of the checkout. It shows the client, or an empty
 * page with the given script.
 */
export function createAppFolder(script?: string) {
  const folder = mkdtempSync(join(tmpdir(), "host-application-"));
  mkdirSync(join(folder, "frontend"));
  cpSync(join(checkout, "dist"), join(folder, "dist"), { recursive: true });
  cpSync(join(checkout, "package.json"), join(folder, "package.json"));
  const shared = ["shell", "images", "frontend/src"];
  if (script === undefined) shared.push("frontend/build");
  else writeTestPage(join(folder, "frontend", "build"), script);
  for (const path of shared) symlinkSync(join(checkout, path), join(folder, path));
  return folder;
}

function writeTestPage(build: string, script: string) {
  mkdirSync(build);
  const page =
    '<!doctype html><title>Test page</title><script type="module" src="/page.js"></script>';
  writeFileSync(join(build, "index.html"), page);
  writeFileSync(join(build, "page.js"), script);
}

export interface StartOptions {
  args?: string[];
  environment?: Record<string, string | undefined>;
}

/** One start of the application, hidden, with its own user data below the app folder. */
export class HostApplication {
  readonly userData: string;
  readonly process: ChildProcess;
  readonly exited: Promise<number | string>;
  errorOutput = "";
  private readonly browsers: Browser[] = [];
  /** What the log held before this start. */
  private readonly earlierLog: number;

  constructor(
    readonly appFolder: string,
    { args = [], environment = {} }: StartOptions = {},
  ) {
    this.userData = join(appFolder, "user-data");
    this.earlierLog = this.readLog().length;
    this.process = spawn(
      process.execPath,
      [
        join(appFolder, "dist", "host.mjs"),
        `--desktop-user-data-dir=${this.userData}`,
        "--desktop-e2e-background=true",
        ...args,
      ],
      { env: { ...process.env, ...environment }, stdio: ["ignore", "ignore", "pipe"] },
    );
    this.process.stderr?.on("data", (text) => {
      this.errorOutput += text;
    });
    // Behind its exit, the last of what it has written may still be on the way.
    this.exited = once(this.process, "close").then(([code, signal]) => signal ?? code);
  }

  /**
   * The main window's page, or the one of a further window by a part of its address. Needs
   * OSTRA_TEST_BROWSER=1 in the environment of the start.
   */
  async page(address = "https://renderer.localhost/") {
    await this.until(() => this.log().includes("main window load resolved"));
    // Anew each time: a driver takes a page that has crashed once for lost.
    const browser = await connectDriver(this.userData);
    this.browsers.push(browser);
    const find = () =>
      browser
        .contexts()
        .flatMap((context) => context.pages())
        .find((page) => page.url().includes(address));
    await this.until(find);
    return find()!;
  }

  /** Tells more of a test that ran out of time than the line that it stopped at. */
  async whatWasSeen() {
    const pages = this.browsers
      .flatMap((browser) => browser.contexts())
      .flatMap((one) => one.pages());
    const texts = pages.map((page) =>
      page.locator("body").innerText({ timeout: 5000 }).catch(String),
    );
    const screens = (await Promise.all(texts)).map(
      (text) => `On the screen:\n${text.slice(0, 2000)}`,
    );
    return [...new Set(screens), `In the log:\n${this.log().slice(-2000)}`].join("\n\n");
  }

  /** What the host has logged since this start. */
  log() {
    return this.readLog().slice(this.earlierLog);
  }

  private readLog() {
    const file = join(this.userData, "Ostra Davenloft-desktop.log");
    return existsSync(file) ? readFileSync(file, "utf8") : "";
  }

  /** The process ids below the host whose command line holds a word. */
  processes(word: string) {
    return descendants(this.process.pid!).filter((id) => commandLine(id).includes(word));
  }

  /** Lets the user do something before the backend can answer. */
  async beforeAnswers(act: () => Promise<unknown>) {
    const [backend] = this.processes("--gui-backend");
    process.kill(backend, "SIGSTOP");
    await act().finally(() => process.kill(backend, "SIGCONT"));
  }

  /** Waits for something that the application does in its own time. */
  async until(condition: () => unknown) {
    const giveUp = Date.now() + patience;
    while (!condition()) {
      if (Date.now() > giveUp) throw new Error(`In vain: ${condition}\n${this.log()}`);
      await delay(20);
    }
  }

  async end() {
    await Promise.all(this.browsers.map((browser) => browser.close().catch(() => {})));
    // The first signal asks the page, the second one nobody.
    this.process.kill("SIGTERM");
    this.process.kill("SIGINT");
    await this.exited;
  }
}

export function removeAppFolder(folder: string) {
  rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
}

function descendants(id: number): number[] {
  const children = run("pgrep", ["-P", String(id)])
    .split("\n")
    .filter(Boolean)
    .map(Number);
  return children.flatMap((child) => [child, ...descendants(child)]);
}

export function commandLine(id: number) {
  try {
    return readFileSync(`/proc/${id}/cmdline`, "utf8").replaceAll("\0", " ");
  } catch {
    return "";
  }
}

function run(command: string, args: string[]) {
  try {
    return execFileSync(command, args, { encoding: "utf8" });
  } catch {
    return "";
  }
}
