import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import Database from "better-sqlite3";
import { isRunning, markStarted, markStopped } from "../../engines/ostra/storage/run-mark";
import { schemaEnding } from "../../engines/ostra/storage/server-file";
import { findNamed } from "../../engines/ostra/types/names";
import { flushFolder, isBusy } from "../../files";
import type { Operation } from "../history";
import type { BackupHome } from "../home";
import { timeText } from "../texts";
import { chainOf, type Manifest, partsOf, readManifest } from "./manifest";
import { restoreTables } from "./restore-tables";
import { type SchemaRow, serverFile, takeSnapshot } from "./snapshot";
import { rebuildFile } from "./stored-files";
import type { Work } from "./work";

/** Where a restore prepares everything, below the server's folder. */
const stagingIn = (folder: string) => join(folder, "restoring");

/** Removes what an interrupted restore has prepared. */
export function clearStaging(folder: string): void {
  rmSync(stagingIn(folder), { recursive: true, force: true });
}

/** How long others may take to close the server's files. */
const patience = 20_000;

const isData = (name: string) => /\.db(-wal|-shm|-journal)?$/.test(name);

/** Why a backup cannot be restored now: the server runs, or has data that nobody wants to lose. */
export function restoreProblem(
  home: BackupHome,
  backup: Operation,
  force: boolean,
): string | undefined {
  const folder = home.server!.datadir;
  if (isRunning(folder) && existsSync(join(folder, serverFile))) {
    return "The Ostra server is running. Stop it with the statement SHUTDOWN before you restore a backup.";
  }
  const isEmpty = !existsSync(folder) || !readdirSync(folder).some(isData);
  if (!isEmpty && force) return undefined;
  const { partial } = readManifest(home.folderOf(backup));
  if (isEmpty) {
    return partial
      ? "A backup of single tables can only be restored to a server that has others."
      : undefined;
  }
  const advice = partial
    ? "Force the restore: all other tables stay"
    : "Empty it, or force the restore";
  return `The data directory ${folder} is not empty. ${advice}.`;
}

/**
 * Puts a backup in the place of a server's files. All of it is made and checked beside them; then the
 * server's own file, which names all others, changes in one step. Whatever happens before that, the
 * old server is still there.
 */
export async function restoreBackup(work: Work, backup: Operation): Promise<void> {
  const { home, operation, signal, log } = work;
  const folder = home.server!.datadir;
  log(`Restoring the backup in ${home.folderOf(backup)} to ${folder}`);
  const manifest = readManifest(home.folderOf(backup));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const staging = stagingIn(folder);
  clearStaging(folder);
  const wasStopped = !isRunning(folder);
  markStopped(folder);
  let isRestored = false;
  try {
    mkdirSync(staging, { mode: 0o700 });
    const prepare = manifest.partial ? prepareTables : prepareServer;
    const replaced = await prepare(work, backup, manifest, staging);
    await replace(folder, staging, signal);
    isRestored = true;
    for (const name of replaced) {
      for (const file of [name, `${name}-wal`, `${name}-shm`]) {
        rmSync(join(folder, file), { force: true });
      }
    }
  } finally {
    clearStaging(folder);
    if (isRestored || !wasStopped) markStarted(folder);
  }
  operation.state = "done";
  operation.detail = `The backup of ${timeText(backup.startedAt)} was restored`;
  log("Restore completed. The server can be used again.");
}

/** Makes all files of the server again. Answers the schemas' files that are not needed any more. */
async function prepareServer(
  { home, signal, log }: Work,
  backup: Operation,
  _: Manifest,
  staging: string,
): Promise<string[]> {
  const names = new Map<string, string>();
  for (const [file, parts] of partsOf(home, chainOf(home, backup))) {
    const isSchema = file.schema !== undefined;
    const name = isSchema ? newName(file.name) : serverFile;
    if (isSchema) names.set(file.name, name);
    await rebuildFile(parts, join(staging, name), signal);
    log(`${isSchema ? `Schema "${file.schema}"` : "Accounts and settings"}: OK`);
  }
  inServerFile(staging, (database) => {
    const rename = database.prepare("UPDATE schemas SET file = ? WHERE file = ?");
    for (const [old, name] of names) rename.run(name, old);
    const files = database.prepare("SELECT file FROM schemas").pluck().all();
    const missing = files.find((file) => ![...names.values()].includes(String(file)));
    if (missing) throw new Error(`The backup lacks the file "${missing}".`);
  });
  return readdirSync(home.server!.datadir).filter((name) => schemaEnding.test(name));
}

/** Copies the server as it is, and gives the backup's tables their old rows. */
async function prepareTables(
  { home, signal, log }: Work,
  backup: Operation,
  { schemas, withDefinitions }: Manifest,
  staging: string,
): Promise<string[]> {
  const snapshot = await takeSnapshot(home.server!.datadir, false);
  const changes: { schema: SchemaRow; file: string }[] = [];
  const replaced: string[] = [];
  try {
    const server = snapshot.files.find(({ schema }) => !schema)!;
    await server.copy(join(staging, serverFile), signal);
    for (const [file, parts] of partsOf(home, chainOf(home, backup))) {
      const schema = schemas.find((one) => one.file === file.name)!;
      const name = newName(file.name);
      const called = findNamed(
        snapshot.files.flatMap((one) => one.schema ?? []),
        schema.name,
      );
      const known = called && snapshot.files.find((one) => one.schema === called);
      if (!known && !withDefinitions) {
        throw new Error(
          `The schema "${schema.name}" no longer exists, and the backup was made without transportable tablespaces.`,
        );
      }
      const rebuilt = join(staging, known ? `${name}.backup` : name);
      await rebuildFile(parts, rebuilt, signal);
      if (known) {
        await known.copy(join(staging, name), signal);
        const warnings = restoreTables(join(staging, name), rebuilt, withDefinitions);
        for (const warning of warnings) log(`WARNING: ${warning}`);
        rmSync(rebuilt);
        replaced.push(known.name);
      }
      changes.push({ schema: called ?? schema, file: name });
      log(`${file.tables.map((table) => `${schema.name}.${table}`).join(", ")}: OK`);
    }
  } finally {
    snapshot.close();
  }
  inServerFile(staging, (database) => {
    const write = database.prepare(
      `INSERT INTO schemas (name, file, charset, collation, read_only)
       VALUES ($name, $file, $charset, $collation, $read_only)
       ON CONFLICT (name) DO UPDATE SET file = excluded.file`,
    );
    for (const { schema, file } of changes) write.run({ ...schema, file });
    // The backup can be of an older server, whose files had another form.
    database.pragma("user_version = 0");
  });
  return replaced;
}

/** Schemas get new files, so that the old ones stay as they are until the last step. */
function newName(old: string): string {
  return `${old.replace(schemaEnding, "")}-${randomBytes(4).toString("hex")}.db`;
}

function inServerFile(staging: string, change: (database: Database.Database) => void): void {
  const database = new Database(join(staging, serverFile), { fileMustExist: true });
  try {
    database.pragma("journal_mode = delete");
    database.transaction(change)(database);
  } finally {
    database.close();
  }
}

/** Takes over what was prepared, the server's own file last. */
async function replace(folder: string, staging: string, signal: AbortSignal): Promise<void> {
  const old = join(folder, serverFile);
  const release = existsSync(old) ? await holdServer(old, signal) : () => {};
  const schemas = readdirSync(staging).filter((name) => name !== serverFile);
  try {
    for (const name of schemas) renameSync(join(staging, name), join(folder, name));
    flushFolder(folder);
    renameSync(join(staging, serverFile), join(folder, serverFile));
    flushFolder(folder);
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
async function holdServer(file: string, signal: AbortSignal): Promise<() => void> {
  const end = performance.now() + patience;
  for (;;) {
    signal.throwIfAborted();
    const database = tryToHold(file);
    if (database) return () => database.close();
    if (performance.now() > end) {
      throw new Error(
        "Another program uses the server's files. Close it before you restore a backup.",
      );
    }
    await pause(50);
  }
}

function tryToHold(file: string): Database.Database | undefined {
  const database = new Database(file, { timeout: 0 });
  try {
    database.pragma("locking_mode = exclusive");
    // Nothing is left beside the file, where it would be taken for a part of the new one.
    database.pragma("journal_mode = delete");
    database.exec("BEGIN EXCLUSIVE");
    return database;
  } catch (error) {
    database.close();
    if (isBusy(error)) return undefined;
    throw error;
  }
}
