import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import Database from "better-sqlite3";
import type { BackupMode } from "../../../../protocol/backup-records";
import { isBusy, lockFile, writeWhole } from "../files";
import { userPath } from "../user-path";
import { History, type Operation } from "./history";
import { type Job, Jobs, ownFolder } from "./jobs";
import { secondsText } from "./texts";

/** The server that a home belongs to, as it was when the home was set up. */
export interface HomeServer {
  datadir: string;
  basedir: string;
  version: string;
  edition: string;
  /** The account that backups are made with, as "user@host". */
  account: string;
  /** How it connects. */
  options: Record<string, unknown>;
}

/**
 * A folder with the backups of one server. `ostrabackup/` in it has what belongs to them: `server.json`,
 * the jobs, the logs and the history. Each backup is a folder below its job's own, named after its time,
 * and tells in `backup.json` what it holds.
 */
export class BackupHome {
  readonly path: string;
  readonly history: History;
  readonly jobs: Jobs;

  constructor(path: string) {
    this.path = userPath(path.trim()).replace(/(?<=.)[/\\]+$/, "");
    this.history = new History(this.own("history.db"));
    this.jobs = new Jobs(this.path);
  }

  /** Undefined as long as the home is not set up. */
  get server(): HomeServer | undefined {
    const file = this.own("server.json");
    return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : undefined;
  }

  saveServer({ datadir, basedir, version, edition, account, options }: HomeServer): void {
    const text = JSON.stringify(
      { datadir, basedir, version, edition, account, options },
      undefined,
      2,
    );
    const file = this.own("server.json");
    if (existsSync(file) && readFileSync(file, "utf8") === text) return;
    mkdirSync(this.own("logs"), { recursive: true, mode: 0o700 });
    mkdirSync(this.own("jobs"), { recursive: true, mode: 0o700 });
    writeWhole(file, text);
  }

  logOf({ id }: Operation): string {
    return this.own("logs", `${id}.log`);
  }

  folderOf({ folder }: Operation): string {
    if (!folder) throw new Error("This entry has no backup.");
    return join(this.path, ...folder.split("/"));
  }

  /** Enters a run that could not even start. */
  noteFailure({ label, uuid }: Job, kind: BackupMode, detail: string): void {
    const now = Date.now();
    const run = {
      id: randomUUID(),
      kind,
      state: "failed",
      job: label,
      jobId: uuid,
      detail,
    } as const;
    const operation = { ...run, startedAt: now, endedAt: now };
    writeWhole(this.logOf(operation), `${secondsText(now)} ERROR: ${detail}\n`);
    this.history.save(operation);
  }

  /** The part of a path below the home, as the history keeps it. */
  below(path: string): string {
    return relative(this.path, path).split(sep).join("/");
  }

  /** Only one run of the program works in a home at a time. */
  lock(): { release(): void } | undefined {
    return lockFile(this.own("lock"));
  }

  get isLocked(): boolean {
    if (!existsSync(this.own("lock"))) return false;
    const database = new Database(this.own("lock"), { readonly: true, timeout: 0 });
    try {
      database.prepare("SELECT 1 FROM sqlite_schema").all();
      return false;
    } catch (error) {
      return isBusy(error);
    } finally {
      database.close();
    }
  }

  private own(...names: string[]): string {
    return join(this.path, ownFolder, ...names);
  }
}
