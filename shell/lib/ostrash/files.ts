import {
  closeSync,
  constants,
  fdatasyncSync,
  fstatSync,
  fsyncSync,
  lstatSync,
  openSync,
  readdirSync,
  readlinkSync,
  readSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import Database from "better-sqlite3";

/** Whether a full path is a folder or lies below it. */
export function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return !isAbsolute(way) && way.split(sep)[0] !== "..";
}

/**
 * The place in a folder that a path stands for which a file, a database or an answer names, with "/"
 * between its parts. Somebody else may have written it, so it must not lead out, nor may a link on its way.
 */
export function pathWithin(folder: string, path: string): string {
  const place = join(folder, ...path.split("/"));
  const isBelow = place !== join(folder) && isInside(place, folder);
  if (isBelow && isInside(realPlace(place), realPlace(folder))) return place;
  throw new Error(`"${path}" leads out of the folder "${folder}".`);
}

/** Where a path leads to, also if nothing is there yet. */
export function realPlace(path: string): string {
  try {
    return realpathSync(path);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code !== "ENOENT" && code !== "ENOTDIR") throw error;
    const isLink =
      code === "ENOENT" && lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink();
    if (isLink) return realPlace(resolve(dirname(path), readlinkSync(path)));
  }
  return join(realPlace(dirname(path)), basename(path));
}

/** What a user asked for can be read by all whom the system lets. */
export const userFile = 0o666;

/** Whether there is something in a file. SQLite takes an empty one for new, like one that is missing. */
export function isFilled(file: string): boolean {
  return (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > 0;
}

/** Opens a database file. Somebody else may have written it, and what lies beside it. */
export function openDatabaseFile(file: string, options?: Database.Options): Database.Database {
  checkLog(file);
  return new Database(file, options);
}

/**
 * The log of a change in several databases ends with the name of one more file, which SQLite deletes after it
 * has undone the change. Any name will do there. Rejects those that SQLite itself does not give.
 */
export function checkLog(file: string): void {
  const name = nameInLog(file);
  if (name === undefined || /-mj[\dA-F]{9}$/.test(name)) return;
  throw new Error(`The log "${file}-journal" would delete "${name}".`);
}

function nameInLog(file: string): string | undefined {
  let descriptor: number | undefined;
  try {
    // It comes and goes with each change that another program makes.
    descriptor = openSync(`${realpathSync(file)}-journal`, "r");
    const { size } = fstatSync(descriptor);
    const bytes = Buffer.alloc(Math.min(size, 5000));
    readSync(descriptor, bytes, 0, bytes.length, size - bytes.length);
    // The name, its length and sum in 4 bytes each, and 8 that are the same in all logs.
    const end = bytes.length - 16;
    if (bytes.toString("hex", end + 8) !== "d9d505f920a163d7") return undefined;
    const start = Math.max(0, end - bytes.readUInt32BE(end));
    // SQLite reads it up to the first NUL.
    return bytes.toString("utf8", start, end).split("\0")[0];
  } catch {
    return undefined;
  } finally {
    if (descriptor !== undefined) closeSync(descriptor);
  }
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
    // A link of this name would lead to somebody else's file.
    const flags = constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC;
    const descriptor = openSync(unfinished, flags | (constants.O_NOFOLLOW ?? 0), mode);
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
 * Brings into the database files of a folder what still lies in the logs beside them. Then each can be copied
 * or replaced by itself: SQLite would write such a log over an earlier file that is put in its place. With
 * `rest`, those are left alone that somebody has written to in so many milliseconds.
 */
export function completeFiles(folder: string, rest = 0): void {
  for (const name of readdirSync(folder).filter((one) => one.endsWith("-wal"))) {
    const log = statSync(join(folder, name), { throwIfNoEntry: false });
    if (!log || (rest > 0 && (log.size === 0 || Math.abs(Date.now() - log.mtimeMs) < rest)))
      continue;
    let database: Database.Database | undefined;
    try {
      const file = join(folder, name.slice(0, -4));
      database = openDatabaseFile(file, { fileMustExist: true, timeout: 0 });
      // The first does the work and holds nobody up.
      for (const mode of ["passive", "truncate"]) database.pragma(`wal_checkpoint(${mode})`);
    } catch {
      // Whoever opens it next is told what is wrong with it.
    } finally {
      database?.close();
    }
  }
}

/**
 * Takes a lock that goes with its process, whatever becomes of that. Answers nothing when somebody else
 * has it.
 */
export function lockFile(file: string, timeout = 1000): { release(): void } | undefined {
  const database = openDatabaseFile(file, { timeout });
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
