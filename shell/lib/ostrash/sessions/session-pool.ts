import { type ChildProcess, spawn } from "node:child_process";
import { sessionProcessFlag } from "./session-channel";

/** How long a session may take to close its files when the backend ends. */
const closingTime = 1000;

/**
 * Processes for database sessions, started ahead: a new one takes a noticeable moment, and opening
 * a connection needs two.
 */
export class SessionProcessPool {
  private readonly spare: ChildProcess[] = [];
  private readonly living = new Set<ChildProcess>();
  private refill?: NodeJS.Timeout;

  constructor(private readonly size = 2) {}

  take(): ChildProcess {
    const process = this.spare.shift() ?? this.start();
    this.prepare();
    return process;
  }

  /** Starts the spare processes a little later, out of the way of the work at hand. */
  prepare(): void {
    this.refill ??= setTimeout(() => {
      this.refill = undefined;
      while (this.spare.length < this.size) this.spare.push(this.start());
    }, 50);
  }

  /** Ends all sessions, in use or spare, and resolves when none of them can write any more. */
  async end(): Promise<void> {
    clearTimeout(this.refill);
    const hurry = setTimeout(() => {
      for (const process of this.living) process.kill("SIGKILL");
    }, closingTime);
    const ended = [...this.living].map((process) => {
      process.stdin?.end();
      // One that still has something to say would wait for a reader.
      process.stdout?.resume();
      return new Promise((resolve) => process.once("exit", resolve));
    });
    await Promise.all(ended);
    clearTimeout(hurry);
  }

  private start(): ChildProcess {
    const process = startProcess();
    this.living.add(process);
    process.once("exit", () => {
      this.living.delete(process);
      const index = this.spare.indexOf(process);
      if (index >= 0) this.spare.splice(index, 1);
    });
    return process;
  }
}

function startProcess(): ChildProcess {
  const program = process.argv[1];
  const child = spawn(process.execPath, [program, sessionProcessFlag], {
    stdio: ["pipe", "pipe", "inherit", "pipe", "pipe"],
    windowsHide: true,
  });
  // A process that cannot start or has gone is noticed by its exit; writing to it is no error.
  child.on("error", () => child.emit("exit", null, null));
  child.stdin?.on("error", () => {});
  child.stdio[3]?.on("error", () => {});
  return child;
}
