import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import Database from "better-sqlite3";
import { isBusy, isFilled } from "../../files";

/** A schema as the server's own file lists it. */
export interface SchemaRow {
  name: string;
  file: string;
  charset: string;
  collation: string;
  read_only: number;
}

export const serverFile = "server.db";

/** One of the server's files, as it was at the snapshot's moment. */
export interface SnapshotFile {
  /** Undefined for the server's own file. */
  schema?: SchemaRow;
  name: string;
  /** Reports now and then which part of the file is done, from 0 to 1. */
  copy(target: string, signal: AbortSignal, report?: (part: number) => void): Promise<void>;
}

export interface Snapshot {
  files: SnapshotFile[];
  /** Schemas with a transaction that was still open: its changes are not part of the snapshot. */
  open: string[];
  close(): void;
}

/**
 * Milliseconds after which others' transactions are waited for while their schemas are held, then those
 * that stay open are passed over, and at last nothing is done.
 */
const patience = { polite: 500, firm: 5000, all: 60_000 };

/** How long to wait for another transaction then. */
const waitForLock = 200;

const pagesAtATime = 2000;

/**
 * Keeps all files of a server as they are at one moment, while the server goes on. For that moment
 * nobody can write; with `locked` nobody can until the snapshot is closed.
 */
export async function takeSnapshot(folder: string, locked: boolean): Promise<Snapshot> {
  const start = performance.now();
  let calm = 200;
  for (let waited = 0; waited < patience.all; waited = performance.now() - start) {
    const isFirm = waited > patience.polite && waited < patience.firm;
    const passesOver = waited > patience.firm ? calm : undefined;
    const snapshot = await attempt(folder, locked, isFirm ? waitForLock : 0, passesOver);
    if (snapshot) return snapshot;
    if (passesOver) calm /= 2;
    await pause(20);
  }
  throw new Error("The server writes without a pause. Try again when it is less busy.");
}

/**
 * Answers nothing when somebody writes. With `calm` it is enough that nobody commits for so many
 * milliseconds: whoever writes to several schemas commits them one after the other.
 */
async function attempt(
  folder: string,
  locked: boolean,
  timeout: number,
  calm: number | undefined,
): Promise<Snapshot | undefined> {
  const all: Database.Database[] = [];
  const open = (name: string) => {
    const database = new Database(join(folder, name), { timeout, fileMustExist: true });
    all.push(database);
    return database;
  };
  const close = () => {
    for (const database of all) database.close();
  };
  try {
    const server = open(serverFile);
    if (!holdsOff(server)) return void close();
    const schemas = server
      .prepare("SELECT name, file, charset, collation, read_only FROM schemas ORDER BY name")
      .all() as SchemaRow[];
    // A schema is listed as long as its file is there, so one without a file has lost it.
    for (const { name, file } of schemas) {
      const path = join(folder, file);
      if (isFilled(path)) continue;
      throw new Error(`The file of the schema "${name}" is missing or empty: "${path}".`);
    }
    const parts = [
      { name: serverFile },
      ...schemas.map((schema) => ({ schema, name: schema.file })),
    ];
    const writers = [server, ...parts.slice(1).map(({ name }) => open(name))];
    const busy = writers.filter((writer) => writer !== server && !holdsOff(writer));
    if (busy.length > 0 && calm === undefined) return void close();
    const before = busy.map(versionOf);
    const files = parts.map((part) => ({ ...part, copy: copier(beginReading(open(part.name))) }));
    if (busy.length > 0) {
      if (calm && calm > 1) await pause(calm);
      if (busy.some((writer, index) => versionOf(writer) !== before[index])) return void close();
    }
    if (!locked) {
      for (const writer of writers.filter((one) => one.inTransaction)) writer.exec("ROLLBACK");
    }
    const names = busy.map((writer) => parts[writers.indexOf(writer)].name);
    return {
      files,
      open: schemas.filter(({ file }) => names.includes(file)).map(({ name }) => name),
      close,
    };
  } catch (error) {
    close();
    throw error;
  }
}

function holdsOff(writer: Database.Database): boolean {
  try {
    writer.exec("BEGIN IMMEDIATE");
    return true;
  } catch (error) {
    if (isBusy(error)) return false;
    throw error;
  }
}

const versionOf = (database: Database.Database) =>
  database.pragma("data_version", { simple: true }) as number;

function beginReading(database: Database.Database): Database.Database {
  database.exec("BEGIN");
  database.prepare("SELECT count(*) FROM sqlite_schema").get();
  return database;
}

const copier =
  (database: Database.Database): SnapshotFile["copy"] =>
  async (target, signal, report) => {
    await database.backup(target, {
      progress({ totalPages, remainingPages }) {
        signal.throwIfAborted();
        if (totalPages > 0) report?.(1 - remainingPages / totalPages);
        return pagesAtATime;
      },
    });
  };
