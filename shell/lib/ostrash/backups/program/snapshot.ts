import { existsSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import Database from "better-sqlite3";
import { isBusy } from "../files";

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
  copy(target: string, signal: AbortSignal): Promise<void>;
}

export interface Snapshot {
  files: SnapshotFile[];
  /** Schemas with a transaction that was still open: its changes are not part of the snapshot. */
  open: string[];
  close(): void;
}

/** How long to wait for others' transactions. */
const patience = 5000;

/** A transaction that commits in these milliseconds counts as one that was about to. */
const commitTime = 200;

const pagesAtATime = 2000;

/**
 * Keeps all files of a server as they are at one moment, while the server goes on. For that moment
 * nobody can write; with `locked` nobody can until the snapshot is closed.
 */
export async function takeSnapshot(folder: string, locked: boolean): Promise<Snapshot> {
  const end = Date.now() + patience;
  for (;;) {
    const snapshot = await attempt(folder, locked, Date.now() > end);
    if (snapshot) return snapshot;
    await pause(20);
  }
}

/** Answers nothing when somebody writes, unless `withOpen` allows for transactions that stay open. */
async function attempt(
  folder: string,
  locked: boolean,
  withOpen: boolean,
): Promise<Snapshot | undefined> {
  const all: Database.Database[] = [];
  const open = (name: string) => {
    const database = new Database(join(folder, name), { timeout: 0, fileMustExist: true });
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
    // A schema that is being made is listed after its file is there.
    const parts = [
      { name: serverFile },
      ...schemas
        .filter(({ file }) => existsSync(join(folder, file)))
        .map((schema) => ({ schema, name: schema.file })),
    ];
    const writers = [server, ...parts.slice(1).map(({ name }) => open(name))];
    const busy = writers.filter((writer) => writer !== server && !holdsOff(writer));
    if (busy.length > 0 && !withOpen) return void close();
    const before = busy.map(versionOf);
    const files = parts.map((part) => ({ ...part, copy: copier(beginReading(open(part.name))) }));
    if (busy.length > 0) {
      // Whoever writes to several schemas commits them one after the other.
      await pause(commitTime);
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
  async (target, signal) => {
    await database.backup(target, {
      progress() {
        signal.throwIfAborted();
        return pagesAtATime;
      },
    });
  };
