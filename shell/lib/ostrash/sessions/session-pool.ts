import { type ChildProcess, spawn } from "node:child_process";
import { sessionProcessFlag } from "./session-channel";

/**
 * Processes for database sessions, started ahead: a new one takes a noticeable moment, and opening
 * a connection needs two.
 */
export class SessionProcessPool {
  private readonly spare: ChildProcess[] = [];
  private refill?: NodeJS.Timeout;

  constructor(private readonly size = 2) {}

  take(): ChildProcess {
    const process = this.spare.shift() ?? startProcess();
    this.prepare();
    return process;
  }

  /** Starts the spare processes a little later, out of the way of the work at hand. */
  prepare(): void {
    this.refill ??= setTimeout(() => {
      this.refill = undefined;
      while (this.spare.length < this.size) this.add(startProcess());
    }, 50);
  }

  private add(process: ChildProcess): void {
    this.spare.push(process);
    process.once("exit", () => {
      const index = this.spare.indexOf(process);
      if (index >= 0) this.spare.splice(index, 1);
    });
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
