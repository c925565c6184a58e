import { existsSync, mkdirSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { BackupMode } from "../../../../../protocol/backup-records";
import { flushFile, flushFolder } from "../../files";
import { isUsable, type Operation } from "../history";
import type { BackupHome } from "../home";
import { scopeText, tableFilter } from "../job-texts";
import type { Job } from "../jobs";
import { secondsText, sizeText } from "../texts";
import type { CompressionMethod } from "./compression";
import { chainOf, type Manifest, readManifest, sameFile, writeManifest } from "./manifest";
import { type SnapshotFile, takeSnapshot } from "./snapshot";
import { knownPages, type StoredFile, storeFile } from "./stored-files";
import { keepTables, problemsIn, tablesIn } from "./tables";
import type { Work } from "./work";

/** The backup that an incremental one of a job builds upon. */
export function baseFor(home: BackupHome, job: Job): Operation {
  const onFull = job.incrementalBase === "history:last_full_backup";
  const base = home.history
    .list()
    .filter((one) => isUsable(one) && one.jobId === job.uuid && isWhole(home, one))
    .find(({ kind }) => kind === "full" || !onFull);
  if (base) return base;
  throw new Error(
    `"${job.label}" has no full backup yet that an incremental one could build upon.`,
  );
}

/** Whether a backup is still there with all that it builds upon. */
const isWhole = (home: BackupHome, backup: Operation) =>
  chainOf(home, backup).every((one) => existsSync(home.folderOf(one)));

function readBase(home: BackupHome, id: string): Manifest & { folder: string } {
  const folder = home.folderOf(home.history.find(id));
  return { ...readManifest(folder), folder };
}

/** Makes the folder of a new backup, named after its time. */
export function newFolder({ destination }: Job, startedAt: number): string {
  mkdirSync(destination, { recursive: true, mode: 0o700 });
  const name = secondsText(startedAt).replace(" ", "_").replaceAll(":", "-");
  for (let number = 1; ; number++) {
    const folder = join(destination, number === 1 ? name : `${name}_${number}`);
    if (existsSync(folder)) continue;
    mkdirSync(folder, { mode: 0o700 });
    flushFolder(destination);
    return folder;
  }
}

/** Copies all that a job selects, as it is at one moment. */
export async function makeBackup(work: Work, job: Job, mode: BackupMode): Promise<void> {
  const { home, operation, signal, log } = work;
  const { datadir, version } = home.server!;
  const folder = home.folderOf(operation);
  const base = operation.subject ? readBase(home, operation.subject) : undefined;
  log(`Making ${mode === "full" ? "a full" : "an incremental"} backup of ${datadir}`);
  log(`Job "${job.label}": ${scopeText(job)}`);
  if (base) log(`It builds upon the backup in ${base.folder}`);

  const snapshot = await takeSnapshot(datadir, mode === "full" && job.usingTts === "2");
  const warnings = snapshot.open.map(
    (name) => `"${name}" had an open transaction. Its changes are not part of the backup.`,
  );
  const files: StoredFile[] = [];
  try {
    for (const source of snapshot.files) {
      signal.throwIfAborted();
      const file = await copyOne(source);
      if (file) files.push(file);
    }
  } finally {
    snapshot.close();
  }
  if (files.length === 0) throw new Error("The job's expressions select no table.");
  warnings.forEach(log);
  // The history will say that they are there, also after a power cut.
  for (const name of await readdir(folder)) flushFile(join(folder, name));
  const isCopied = new Set(files.map(({ name }) => name));
  writeManifest(folder, {
    mode,
    scope: scopeText(job),
    partial: job.partial,
    // Incremental backups are made without them; the full one below has them.
    withDefinitions: base ? base.withDefinitions : job.usingTts !== "0",
    version,
    startedAt: operation.startedAt,
    endedAt: Date.now(),
    schemas: snapshot.files.flatMap(({ schema, name }) =>
      schema && isCopied.has(name) ? schema : [],
    ),
    files,
    warnings,
  });
  operation.state = job.applyLog && !operation.damage ? "done" : "pending";
  operation.size = await sizeOf(folder);
  const schemas = files.filter(({ schema }) => schema !== undefined).length;
  const only = job.partial ? ": only tables, no views, routines or events" : "";
  operation.detail = `${schemas} ${schemas === 1 ? "schema" : "schemas"}${only}`;
  log(`Done: ${operation.detail}, ${sizeText(operation.size)}`);

  async function copyOne({ schema, name, copy }: SnapshotFile): Promise<StoredFile | undefined> {
    if (job.partial && !schema) return undefined;
    const temporary = join(folder, `${name}.copy`);
    await copy(temporary, signal);
    const isSelected = tableFilter(job);
    const isPart = (table: string) => isSelected(`${schema?.name}.${table}`);
    if (job.partial) {
      if (!tablesIn(temporary).some(isPart)) {
        await rm(temporary);
        return undefined;
      }
      keepTables(temporary, isPart);
    }
    const title = schema ? `Schema "${schema.name}"` : "Accounts and settings";
    if (job.applyLog) {
      const problems = problemsIn(temporary);
      if (problems.length > 0) {
        const damage = `${title} is damaged: ${problems[0]}`;
        warnings.push(damage);
        operation.damage ??= damage;
      }
    }
    const byLogOnly = mode === "incremental" && job.incrementalWithRedoLogOnly;
    const method =
      job.compress && !byLogOnly ? (job.compressMethod as CompressionMethod) : undefined;
    const known = base && sameFile(base.files, schema?.name);
    const tables = schema ? tablesIn(temporary) : [];
    const file = await storeFile(temporary, folder, name, {
      former: known && (await knownPages(base.folder, known)),
      skipUnused: job.skipUnusedPages,
      compress: method && { method, level: Number(job.compressLevel) },
      signal,
    });
    log(
      `${title}: ${sizeText(file.size)}${file.form === "changed" ? ", of which the changes are kept" : ""}`,
    );
    return { ...file, schema: schema?.name, tables };
  }
}

/** The bytes that the files of a folder take. */
async function sizeOf(folder: string): Promise<number> {
  const names = await readdir(folder);
  const sizes = await Promise.all(names.map(async (name) => (await stat(join(folder, name))).size));
  return sizes.reduce((sum, size) => sum + size, 0);
}
