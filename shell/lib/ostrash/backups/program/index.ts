import { randomUUID } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { clearDeleted } from "../deleting";
import { isBackup, type Operation, type OperationKind } from "../history";
import { BackupHome } from "../home";
import { failureText } from "../texts";
import { applyLogs, verifyBackup } from "./check-backup";
import { attendedFlag } from "./flags";
import { baseFor, makeBackup, newFolder } from "./make-backup";
import { clearStaging, restoreBackup, restoreProblem } from "./restore-backup";
import { serverFile } from "./snapshot";
import { logger, type Work } from "./work";

const usage = `ostrabackup full|incremental HOME JOB
ostrabackup verify|apply|restore HOME BACKUP [--force]`;

/**
 * Makes, checks and restores backups, one at a time in each backup home. The first line that it writes
 * is the id under which the home's history has this run.
 */
export async function runBackupProgram(words: string[]): Promise<void> {
  // A backup goes on when nobody listens any more.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {});
  const [kind, path, subject] = words.filter((word) => !word.startsWith("--"));
  const stopping = new AbortController();
  const stop = () => stopping.abort();
  process.on("SIGTERM", stop);
  process.on("SIGINT", stop);
  if (words.includes(attendedFlag)) process.stdin.on("close", stop).resume();
  try {
    if (!subject || !Object.hasOwn(works, kind)) throw new Error(usage);
    const home = new BackupHome(path);
    if (!home.server) throw new Error(`"${home.path}" is not set up for backups.`);
    const lock = home.lock();
    if (!lock) throw new Error("Another backup operation is running. Wait until it has ended.");
    await clearInterrupted(home);
    const force = words.includes("--force");
    const problem = kind === "restore" && restoreProblem(home, home.history.find(subject), force);
    if (problem) throw new Error(problem);
    const work = begin(home, kind as OperationKind, subject, stopping.signal);
    await finish(work, () => works[kind as OperationKind](work));
    lock.release();
  } catch (error) {
    process.stderr.write(`${failureText(error)}\n`);
    process.exitCode = 1;
  }
  // Whoever waits for the end of the input would keep this alive.
  process.stdin.destroy();
}

const onBackup = (run: (work: Work, backup: Operation) => Promise<void>) => (work: Work) =>
  run(work, work.home.history.find(work.operation.subject!));

const works: Record<OperationKind, (work: Work) => Promise<void>> = {
  full: (work) => makeBackup(work, work.home.jobs.find(work.operation.jobId), "full"),
  incremental: (work) => makeBackup(work, work.home.jobs.find(work.operation.jobId), "incremental"),
  verify: onBackup(verifyBackup),
  apply: onBackup(applyLogs),
  restore: onBackup(restoreBackup),
};

/** Enters the run in the history, so that everybody sees it. */
function begin(home: BackupHome, kind: OperationKind, subject: string, signal: AbortSignal): Work {
  const startedAt = Date.now();
  const common = { id: randomUUID(), kind, state: "running", startedAt, detail: "" } as const;
  let operation: Operation;
  if (kind === "full" || kind === "incremental") {
    const job = home.jobs.find(subject);
    const base = kind === "incremental" ? baseFor(home, job).id : undefined;
    const folder = home.below(newFolder(job, startedAt));
    operation = { ...common, job: job.label, jobId: job.uuid, subject: base, folder };
  } else {
    const { job, jobId, id } = home.history.find(subject);
    operation = { ...common, job, jobId, subject: id };
  }
  try {
    home.history.save(operation);
  } catch (error) {
    if (operation.folder) rmSync(home.folderOf(operation), { recursive: true, force: true });
    throw error;
  }
  process.stdout.write(`${operation.id}\n`);
  return { home, operation, signal, log: logger(home.logOf(operation)) };
}

async function finish({ home, operation, signal, log }: Work, run: () => Promise<void>) {
  try {
    await run();
  } catch (error) {
    operation.state = signal.aborted ? "stopped" : "failed";
    operation.detail = signal.aborted ? "It was stopped before its end." : failureText(error);
    log(signal.aborted ? operation.detail : `ERROR: ${operation.detail}`);
    process.exitCode = 1;
    // A full disk has to get some room before the history can be written.
    if (isBackup(operation)) await removeFolder(home, operation);
  }
  operation.endedAt = Date.now();
  home.history.save(operation);
}

/** Ends what a crash has left: runs that nobody continues, and backups that were being deleted. */
async function clearInterrupted(home: BackupHome): Promise<void> {
  const { datadir } = home.server!;
  for (const operation of home.history.list()) {
    if (operation.state === "running") {
      if (isBackup(operation)) await removeFolder(home, operation);
      // A home from elsewhere can name any folder as its server's.
      const isServer = existsSync(join(datadir, serverFile));
      if (operation.kind === "restore" && isServer) clearStaging(datadir);
      home.history.save({ ...operation, state: "failed", detail: "It ended unexpectedly." });
    } else if (operation.state === "deleting") {
      // What cannot be removed now keeps no backup from being made. The next run tries it again.
      await clearDeleted(home, operation).catch(() => {});
    }
  }
}

async function removeFolder(home: BackupHome, operation: Operation): Promise<void> {
  const remove = async () => rm(home.folderOf(operation), { recursive: true, force: true });
  // Whatever is left of it, the history can say that it has failed.
  await remove().catch(() => {});
}
