import { rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type Database from "better-sqlite3";
import { serverFile } from "../../backups/program/snapshot";
import type { Account } from "../../engines/ostra/session/accounts";
import { openDatabase } from "../../engines/ostra/storage/open-database";
import { Selection } from "../selection";
import type { Copying } from ".";
import { accountsIn, FollowingAccounts, nameOf } from "./accounts";
import { dumpSchemas, filePrints } from "./dump";
import { loadSchemas, removeSchemas } from "./load";
import { readManifest } from "./manifest";
import type { CopyingTasks } from "./tasks";

const parent = process.ppid;

/** Seconds between two looks at the source. */
const period = { usual: 1, afterFailure: 5 };

/**
 * Keeps a target like its source. The server writes no log of its changes, so a schema that has changed is
 * copied once more as a whole and takes the place of the old copy.
 */
export async function follow(
  { admin, target, withAccounts, ...task }: CopyingTasks["follow"],
  copying: Copying,
): Promise<void> {
  const { signal, channel } = copying;
  const { source, visible } = task;
  const selection = Selection.from(task.selection);
  const manifest = readManifest(task.dump);
  const seen = new Map(Object.entries(manifest.prints));
  const isFollowed = (account: Account) =>
    withAccounts && account.user !== admin && selection.hasAccount(nameOf(account));
  const accountsOf = (folder: string) => reading(folder, accountsIn).filter(isFollowed);
  const accounts = new FollowingAccounts(target, manifest, accountsOf(task.dump));
  const dump = `${task.dump}-changes`;
  // Only what goes wrong is worth a line.
  const quiet = { ...copying, log: () => {}, progress: () => {} };
  const bringChanges = async (quiet: Copying) => {
    const prints = filePrints(source);
    const isChosen = (name: string) =>
      selection.hasSchema(name) && (!visible || Object.hasOwn(visible, name));
    const changed = Object.keys(prints).filter(
      (name) => isChosen(name) && prints[name] !== seen.get(name),
    );
    const gone = [...seen.keys()].filter((name) => isChosen(name) && !(name in prints));
    const current = accountsOf(source);
    const haveOthers = accounts.differ(current);
    const backlog = changed.length + gone.length + Number(haveOthers);
    channel({ backlog, status: "Running", details: "" });
    if (changed.length > 0) {
      await dumpSchemas({ ...task, dump, accounts: [] }, quiet, changed);
      await loadSchemas(dump, target, quiet, true);
      setReadOnly(target, () => true);
    }
    removeSchemas(target, gone);
    // After the schemas, which accounts may have new rights to.
    if (haveOthers) accounts.bring(current);
    for (const name of gone) seen.delete(name);
    for (const name of changed) seen.set(name, prints[name]);
    if (backlog > 0) channel({ backlog: 0, status: "Running", details: "" });
  };
  while (!signal.aborted) {
    let seconds = period.usual;
    try {
      await bringChanges(quiet);
    } catch (error) {
      if (signal.aborted) break;
      const { message } = error as Error;
      copying.log(`ERROR: ${message}`);
      channel({ backlog: 1, status: "Interrupted", details: message });
      seconds = period.afterFailure;
    }
    await pause(seconds * 1000, undefined, { signal }).catch(() => {});
  }
  // Whoever ends this has seen that nothing was waiting, and may have written something since.
  const orphaned = new AbortController();
  const watch = setInterval(() => process.ppid !== parent && orphaned.abort(), 50);
  try {
    // Without its backend nobody keeps others from writing to the target.
    if (process.ppid === parent) await bringChanges({ ...quiet, signal: orphaned.signal });
  } catch (cause) {
    const reason = (cause as Error).message;
    throw new Error(`The last changes have not arrived: ${reason}`, { cause });
  } finally {
    clearInterval(watch);
    rmSync(dump, { recursive: true, force: true });
  }
}

function reading<Result>(folder: string, read: (server: Database.Database) => Result): Result {
  const server = openDatabase(join(folder, serverFile));
  try {
    return read(server);
  } finally {
    server.close();
  }
}

/** While changes follow, nobody else may write to the target: the next copy would take that away. */
export function setReadOnly(target: string, areReadOnly: (name: string) => boolean): void {
  const server = openDatabase(join(target, serverFile));
  const names = server.prepare("SELECT name FROM schemas").pluck().all() as string[];
  const set = server.prepare("UPDATE schemas SET read_only = ? WHERE name = ?");
  server.transaction(() => {
    for (const name of names) set.run(Number(areReadOnly(name)), name);
  })();
  server.close();
}
