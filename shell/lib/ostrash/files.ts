import {
  closeSync,
  fdatasyncSync,
  fsyncSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, isAbsolute, join, relative, sep } from "node:path";
import Database from "better-sqlite3";

/** Whether a full path is a folder or lies below it. */
export function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return !isAbsolute(way) && way.split(sep)[0] !== "..";
}

/** What a user asked for can be read by all whom the system lets. */
export const userFile = 0o666;

/** Whether there is something in a file. SQLite takes an empty one for new, like one that is missing. */
export function isFilled(file: string): boolean {
  return (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > 0;
}

/** Waits until all that was written to a file is on the disk. One that has gone needs nothing. */
export function flushFile(file: string): void {
  let descriptor: number;
  try {
    descriptor = openSync(file, "r+");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return;
    throw error;
  }
  try {
    fdatasyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/**
 * The same for the names in a folder: after a power cut, new ones could be missing and old ones back. Not
 * every file system can do it.
 */
export function flushFolder(folder: string): void {
  try {
    const descriptor = openSync(folder, "r");
    try {
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
  } catch {
    // Then it writes them by itself.
  }
}

/** Writes a file so that a crash leaves the old or the new one, never half of it. */
export function writeWhole(file: string, content: string | Uint8Array, mode = 0o600): void {
  const unfinished = `${file}.new`;
  try {
    const descriptor = openSync(unfinished, "w", mode);
    try {
      writeFileSync(descriptor, content);
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
    renameSync(unfinished, file);
    flushFolder(dirname(file));
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
}

/**
 * Brings into the database files of a folder what still lies in the logs beside them, as those do that
 * nobody could close. Then each can be copied or replaced by itself.
 */
export function completeFiles(folder: string): void {
  for (const name of readdirSync(folder).filter((one) => one.endsWith("-wal"))) {
    try {
      const database = new Database(join(folder, name.slice(0, -4)), { fileMustExist: true });
      database.pragma("schema_version");
      database.close();
    } catch {
      // Whoever opens it next is told what is wrong with it.
    }
  }
}

/**
 * Takes a lock that goes with its process, whatever becomes of that. Answers nothing when somebody else
 * has it.
 */
export function lockFile(file: string, timeout = 1000): { release(): void } | undefined {
  const database = new Database(file, { timeout });
  try {
    database.exec("BEGIN EXCLUSIVE");
    return { release: () => database.close() };
  } catch (error) {
    database.close();
    if (isBusy(error)) return undefined;
    throw error;
  }
}

/** Whether an error says that another connection holds the file's lock. */
export function isBusy(error: unknown): boolean {
  return String((error as { code?: string }).code).startsWith("SQLITE_BUSY");
}
