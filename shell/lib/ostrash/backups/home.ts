import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, realpathSync } from "node:fs";
import { join, relative, resolve, sep } from "node:path";
import Database from "better-sqlite3";
import type { BackupMode } from "../../../../protocol/backup-records";
import { isBusy, lockFile, pathWithin, writeWhole } from "../files";
import { userPath } from "../user-path";
import { History, type Operation } from "./history";
import { type Job, Jobs, ownFolder } from "./jobs";
import { serverFile } from "./program/snapshot";
import { secondsText } from "./texts";

/** The server that a home belongs to, as it was when the home was set up. */
export interface HomeServer {
  uuid: string;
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

  /** Names the server. Without it the home can be set up for another one, and keeps its backups. */
  get ownerFile(): string {
    return this.own("server.json");
  }

  /** Undefined as long as the home is not set up. */
  get server(): HomeServer | undefined {
    const file = this.ownerFile;
    if (!existsSync(file)) return undefined;
    try {
      return JSON.parse(readFileSync(file, "utf8"));
    } catch (error) {
      const advice = "Move it away and set up the backups again: they stay as they are.";
      throw new Error(`"${file}" is damaged. ${advice}`, { cause: error });
    }
  }

  /**
   * Whether the home is that of a server: of the one in the same place, also when it was made anew, or of
   * one that has moved. A copy is another server as long as the first one is still there.
   */
  belongsTo({ uuid, datadir }: Pick<HomeServer, "uuid" | "datadir">): boolean {
    const { server } = this;
    if (!server) return false;
    if (realPath(server.datadir) === realPath(datadir)) return true;
    return this.isAbandoned && server.uuid === uuid;
  }

  /** Whether its server is no longer where it was. Another one may then go on with the backups. */
  get isAbandoned(): boolean {
    const { server } = this;
    return server !== undefined && !existsSync(join(server.datadir, serverFile));
  }

  /** Enters where its server lies by now. False when that is another one. */
  follow(place: Pick<HomeServer, "uuid" | "datadir">): boolean {
    const { server } = this;
    if (!server || !this.belongsTo(place)) return false;
    const datadir = resolve(place.datadir);
    if (realPath(server.datadir) === realPath(datadir)) return true;
    const basedir = resolve(datadir, relative(server.datadir, server.basedir));
    this.saveServer({ ...server, datadir, basedir });
    return true;
  }

  /** False when it has moved, or its disk is away: that can leave an empty folder. */
  get isThere(): boolean {
    return existsSync(join(this.path, ownFolder));
  }

  saveServer({ uuid, datadir, basedir, version, edition, account, options }: HomeServer): void {
    const text = JSON.stringify(
      { uuid, datadir, basedir, version, edition, account, options },
      undefined,
      2,
    );
    const file = this.ownerFile;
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
    return pathWithin(this.path, folder);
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
    this.history.save(operation);
    writeWhole(this.logOf(operation), `${secondsText(now)} ERROR: ${detail}\n`);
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
    return pathWithin(this.path, [ownFolder, ...names].join("/"));
  }
}

/** The same for all links that lead to a place. */
const realPath = (path: string) => (existsSync(path) ? realpathSync(path) : resolve(path));
