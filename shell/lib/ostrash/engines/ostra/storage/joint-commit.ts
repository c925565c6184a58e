import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import {
  closeSync,
  existsSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmSync,
  statfsSync,
  truncateSync,
} from "node:fs";
import { basename, join } from "node:path";
import Database from "better-sqlite3";
import { Turns } from "../../../../../../protocol/turns";
import { isBusy, isFilled, writeWhole } from "../../../files";
import { serverError } from "../errors";

/** Bytes of one schema that SQLite may write only with the commit: it keeps up to 16 MB in memory. */
const longestRest = 17_000_000;

/** By the names of the files: the marks that they had before. */
type Former = Record<string, unknown>;

/**
 * A commit over several schemas. SQLite writes it to one file after the other, so an end between them would
 * leave half of it. Each file gets a mark in the same transaction, and a note beside them names them all.
 */
export class JointCommit {
  private readonly note: string;

  constructor(
    private readonly database: Database.Database,
    folder: string,
    schemas: { alias: string; path: string }[],
  ) {
    // A disk that is full in the middle of it would leave a half, with no room to take that back.
    const { bavail, blocks, bsize } = statfsSync(folder);
    if (blocks > 0 && bavail * bsize < schemas.length * longestRest)
      throw serverError("diskFull", "schema file");
    const id = randomUUID();
    const former: Former = {};
    for (const { alias, path } of schemas) {
      former[basename(path)] = markOf(database, alias);
      const sql = `INSERT OR REPLACE INTO ${alias}."~objects" VALUES ('commit', '', ?)`;
      database.prepare(sql).run(id);
    }
    this.note = join(folder, `${id}${noteEnding}`);
    writeWhole(this.note, JSON.stringify(former));
  }

  /**
   * Does the work, which ends with all of it on the disk. Meanwhile no log is emptied into its file: what
   * was there before would be gone, and a half could not be taken back.
   */
  run(work: () => void): void {
    this.database.pragma("wal_autocheckpoint = 0");
    try {
      work();
    } finally {
      this.database.pragma("wal_autocheckpoint = 1000");
    }
    this.done();
  }

  done(): void {
    rmSync(this.note, { force: true });
  }
}

const noteEnding = ".commit";

const markOf = (database: Database.Database, schema = "main") =>
  database
    .prepare(`SELECT definition FROM ${schema}."~objects" WHERE kind = 'commit'`)
    .pluck()
    .get() ?? "";

const turns = new Turns();

/** Takes back each commit of which only a half has come to a server's files. Nobody was told of it. */
export function finishCommits(folder: string): Promise<void> {
  return turns.take(async () => {
    if (!existsSync(folder)) return;
    const notes = readdirSync(folder).filter((name) => name.endsWith(noteEnding));
    for (const note of notes) {
      try {
        const former = JSON.parse(readFileSync(join(folder, note), "utf8")) as Former;
        if (!(await finishOne(folder, former, note.slice(0, -noteEnding.length)))) continue;
      } catch (error) {
        // The server is of more use with half a transaction than closed for good.
        console.error(`Half of a transaction may be left in ${folder}: ${error}`);
      }
      rmSync(join(folder, note));
    }
  });
}

/** False while somebody still writes to one of the files: it may be the commit itself. */
async function finishOne(folder: string, former: Former, id: string): Promise<boolean> {
  // A schema can have been dropped since.
  const files = Object.keys(former).map((name) => join(folder, basename(name)));
  const all = files.filter(isFilled).map((file) => new Database(file, { timeout: 0 }));
  try {
    for (const database of all) database.exec("BEGIN IMMEDIATE");
    const isHalf = all.some((one) => markOf(one) === former[basename(one.name)]);
    const written = all.filter((one) => markOf(one) === id);
    if (isHalf) for (const database of written) await takeBack(database, id);
    return true;
  } catch (error) {
    if (isBusy(error)) return false;
    throw error;
  } finally {
    for (const database of all) database.close();
  }
}

/** Gives a file the content that it had before its last commit, which its log still holds. */
async function takeBack(database: Database.Database, id: string): Promise<void> {
  const file = database.name;
  const former = `${file}.former`;
  // Not by this process: whoever closes a file gives away all locks that SQLite has on it.
  for (const ending of ["", "-wal"]) execFileSync("cp", [file + ending, former + ending]);
  truncateSync(`${former}-wal`, endOfFormer(`${former}-wal`));
  const source = new Database(former);
  try {
    const version = () => database.pragma("data_version", { simple: true });
    const before = version();
    database.exec("ROLLBACK");
    await source.backup(file, {
      progress() {
        // By now nobody else can write. What others have built upon the half must stay.
        if (markOf(source) !== id && version() === before) return 1000;
        throw new Error(`Others have changed "${file}" since.`);
      },
    });
  } finally {
    source.close();
    for (const ending of ["", "-wal", "-shm"]) rmSync(former + ending, { force: true });
  }
}

/** Where the last commit but one ends in a log: a head of 32 bytes, then pages with 24 bytes before each. */
function endOfFormer(log: string): number {
  const descriptor = openSync(log, "r");
  try {
    const head = Buffer.alloc(32);
    readSync(descriptor, head, 0, 32, 0);
    const length = 24 + head.readUInt32BE(8);
    const frame = Buffer.alloc(24);
    const ends = [32, 32];
    for (let at = 32; readSync(descriptor, frame, 0, 24, at) === 24; at += length) {
      // What follows is left from earlier rounds.
      if (frame.compare(head, 16, 24, 8, 16) !== 0) break;
      if (frame.readUInt32BE(4) > 0) ends.push(at + length);
    }
    return ends.at(-2)!;
  } finally {
    closeSync(descriptor);
  }
}
