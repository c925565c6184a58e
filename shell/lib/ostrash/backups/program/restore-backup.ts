import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import Database from "better-sqlite3";
import { isRunning, markStarted, markStopped } from "../../engines/ostra/storage/run-mark";
import { isBusy } from "../files";
import type { Operation } from "../history";
import { chainOf, partsOf } from "./manifest";
import { serverFile } from "./snapshot";
import { rebuildFile } from "./stored-files";
import type { Work } from "./work";

/** Where a restore prepares everything, below the server's folder. */
const stagingFolder = "restoring";

const isData = (name: string) => /\.db(-wal|-shm|-journal)?$/.test(name);

/**
 * Puts a backup in the place of a server's files. All of it is made and checked beside them; then the
 * server's own file, which names all others, changes in one step. Whatever happens before that, the
 * old server is still there.
 */
export async function restoreBackup(work: Work, backup: Operation, force: boolean): Promise<void> {
  const { home, operation, signal, log } = work;
  const folder = home.server!.datadir;
  log(`Restoring the backup in ${home.folderOf(backup)} to ${folder}`);
  refuseWhileRunning(folder);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const staging = join(folder, stagingFolder);
  rmSync(staging, { recursive: true, force: true });
  const old = readdirSync(folder).filter(isData);
  if (old.length > 0 && !force) {
    throw new Error(`The data directory ${folder} is not empty.`);
  }
  const wasStopped = !isRunning(folder);
  markStopped(folder);
  let isRestored = false;
  try {
    mkdirSync(staging, { mode: 0o700 });
    const names = new Map<string, string>();
    for (const [file, parts] of partsOf(home, chainOf(home, backup))) {
      const name = file.schema === undefined ? serverFile : unusedName(file.name);
      names.set(file.name, name);
      await rebuildFile(parts, join(staging, name), signal);
      log(`${file.schema === undefined ? "Accounts and settings" : `Schema "${file.schema}"`}: OK`);
    }
    renameFiles(join(staging, serverFile), names);
    signal.throwIfAborted();
    await replace(folder, staging, [...names.values()]);
    isRestored = true;
    for (const name of old.filter((one) => !one.startsWith(serverFile))) {
      rmSync(join(folder, name), { force: true });
    }
  } finally {
    rmSync(staging, { recursive: true, force: true });
    if (isRestored || !wasStopped) markStarted(folder);
  }
  operation.state = "done";
  operation.detail = `The backup of ${operation.job} was restored`;
  log("Restore completed. The server can be used again.");
}

/** A server whose files are gone cannot run, whatever it says of itself. */
function refuseWhileRunning(folder: string): void {
  if (isRunning(folder) && existsSync(join(folder, serverFile))) {
    throw new Error("The Ostra server is running. Stop it before you restore a backup.");
  }
}

/** Schemas get new files, so that the old ones stay as they are until the last step. */
function unusedName(name: string): string {
  return name.replace(/(-[0-9a-f]{8})?\.db$/, `-${randomBytes(4).toString("hex")}.db`);
}

function renameFiles(server: string, names: Map<string, string>): void {
  const database = new Database(server, { fileMustExist: true });
  try {
    database.pragma("journal_mode = delete");
    const rename = database.prepare("UPDATE schemas SET file = ? WHERE file = ?");
    database.transaction(() => {
      for (const [old, name] of names) rename.run(name, old);
    })();
  } finally {
    database.close();
  }
}

async function replace(folder: string, staging: string, names: string[]): Promise<void> {
  const release = holdServer(join(folder, serverFile));
  const schemas = names.filter((name) => name !== serverFile);
  try {
    for (const name of schemas) renameSync(join(staging, name), join(folder, name));
    renameSync(join(staging, serverFile), join(folder, serverFile));
  } catch (error) {
    for (const name of schemas) rmSync(join(folder, name), { force: true });
    throw error;
  } finally {
    release();
  }
  // Whoever has waited for the old file finds the server stopped and gives up.
  await pause(300);
}

/** Makes sure that no process has the server's file open, and that none opens it meanwhile. */
function holdServer(file: string): () => void {
  if (!existsSync(file)) return () => {};
  const database = new Database(file, { timeout: 1000 });
  try {
    database.pragma("locking_mode = exclusive");
    // Nothing is left beside the file, where it would be taken for a part of the new one.
    database.pragma("journal_mode = delete");
    database.exec("BEGIN EXCLUSIVE");
    return () => database.close();
  } catch (error) {
    database.close();
    throw isBusy(error)
      ? new Error("Another program uses the server's files. Close it before you restore a backup.")
      : error;
  }
}
