import { existsSync, readFileSync } from "node:fs";
import type { RestoreProgress } from "../../../../protocol/backup-records";
import type { BackupHome } from "./home";
import { type Run, startRun } from "./runs";
import { failureText } from "./texts";

interface Restore {
  run?: Run;
  /** Why it did not even start. */
  failure?: string;
  isStopped: boolean;
}

/** The restores of this client, by the names that the page has given them. */
export class Restores {
  private readonly known = new Map<string, Restore>();

  /** Resolves when the restore has ended, and never rejects. */
  async run(home: BackupHome, id: string, backup: string, force: boolean): Promise<void> {
    const restore: Restore = { isStopped: false };
    this.known.set(id, restore);
    try {
      restore.run = await startRun(home, "restore", backup, force);
      if (restore.isStopped) restore.run.stop();
      await restore.run.ended;
    } catch (error) {
      restore.failure = failureText(error);
    }
  }

  progress(home: BackupHome, id: string): RestoreProgress & { message: string } {
    const { run, failure } = this.find(id);
    if (failure !== undefined) return { state: "failed", output: failure, message: failure };
    if (!run) return { state: "starting", output: "", message: "" };
    // Asked first: whoever has ended by then has written so before.
    const isWorking = home.isLocked;
    const operation = home.history.find(run.id);
    const log = home.logOf(operation);
    const output = existsSync(log) ? readFileSync(log, "utf8") : "";
    if (operation.state === "running") {
      return isWorking
        ? { state: "running", output, message: "" }
        : { state: "failed", output, message: "The restore has ended unexpectedly." };
    }
    const state = operation.state === "done" ? "succeeded" : operation.state;
    return { state, output, message: operation.detail };
  }

  /** The restore itself tells how it ends. */
  stop(id: string): void {
    const restore = this.find(id);
    restore.isStopped = true;
    restore.run?.stop();
  }

  private find(id: string): Restore {
    const restore = this.known.get(id);
    if (!restore) throw new Error("There is no such restore.");
    return restore;
  }
}
