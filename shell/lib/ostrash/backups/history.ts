import { closeSync, existsSync, fstatSync, openSync, readdirSync, readSync } from "node:fs";
import { dirname, join } from "node:path";
import { isFilled, openDatabaseFile } from "../files";

export type OperationKind = "full" | "incremental" | "verify" | "apply" | "restore";

/** What a home remembers of one run of the backup program. */
export interface Operation {
  id: string;
  kind: OperationKind;
  /** "pending": the backup is there, and its logs have still to be applied. */
  state: "running" | "done" | "pending" | "failed" | "stopped" | "deleting";
  /** Milliseconds since 1970. */
  startedAt: number;
  endedAt?: number;
  /** How it went, in a sentence. */
  detail: string;
  /** What is wrong with the data that a backup was made of: its logs cannot be applied. */
  damage?: string;
  job: string;
  jobId: string;
  /** The backup that it checks, applies or restores, or that an incremental one builds upon. */
  subject?: string;
  /** A backup's folder, below the home, with "/" between its parts. */
  folder?: string;
  /** Bytes that a backup takes on the disk. */
  size?: number;
}

export const isBackup = ({ kind }: Operation) => kind === "full" || kind === "incremental";

/** A backup that others can build upon. */
export const isUsable = (one: Operation) =>
  isBackup(one) && (one.state === "done" || one.state === "pending");

/** What was read last of each history: the pages ask every other second. */
const known = new Map<string, { version: string; operations: readonly Operation[] }>();

/** The history of a backup home, in a file of its own. Several processes read and write it. */
export class History {
  constructor(private readonly file: string) {}

  /** Newest first. */
  list(): readonly Operation[] {
    if (!this.isThere()) return [];
    const version = versionOf(this.file);
    const last = known.get(this.file);
    if (last?.version === version) return last.operations;
    // A home that cannot be written to can still be looked at.
    const database = openDatabaseFile(this.file, { fileMustExist: true, timeout: 2000 });
    try {
      const records = database
        .prepare("SELECT record FROM operations ORDER BY started DESC, rowid DESC")
        .pluck()
        .all() as string[];
      const operations = records.map((record) => JSON.parse(record));
      known.set(this.file, { version, operations });
      return operations;
    } finally {
      database.close();
    }
  }

  /** Each run leaves a log, so where logs are there was a history. */
  private isThere(): boolean {
    if (isFilled(this.file)) return true;
    const logs = join(dirname(this.file), "logs");
    if (!existsSync(logs) || readdirSync(logs).length === 0) return false;
    throw new Error(
      `The history of the backups is missing or empty: "${this.file}". Put it back from a copy. To begin anew, move the folder "logs" away, too.`,
    );
  }

  find(id: string): Operation {
    const found = this.list().find((one) => one.id === id);
    if (!found || found.state === "deleting") throw new Error("This entry is no longer there.");
    return found;
  }

  save(operation: Operation): void {
    this.write(
      "INSERT INTO operations (id, started, record) VALUES (?, ?, ?) ON CONFLICT (id) DO UPDATE SET record = excluded.record",
      [operation.id, operation.startedAt, JSON.stringify(operation)],
    );
  }

  remove(id: string): void {
    this.write("DELETE FROM operations WHERE id = ?", [id]);
  }

  private write(sql: string, values: unknown[]): void {
    this.isThere();
    const database = openDatabaseFile(this.file, { timeout: 5000 });
    try {
      // With less, a power cut could bring back "running", and the next run clears such a backup away.
      database.pragma("synchronous = extra");
      database.exec(
        "CREATE TABLE IF NOT EXISTS operations (id TEXT UNIQUE, started INTEGER, record TEXT NOT NULL)",
      );
      database.prepare(sql).run(...values);
    } finally {
      database.close();
    }
  }
}

/** SQLite counts the changes of a file in its head. */
function versionOf(file: string): string {
  const count = Buffer.alloc(4);
  const descriptor = openSync(file, "r");
  try {
    readSync(descriptor, count, 0, 4, 24);
    return `${count.toString("hex")} ${fstatSync(descriptor).mtimeMs}`;
  } finally {
    closeSync(descriptor);
  }
}
