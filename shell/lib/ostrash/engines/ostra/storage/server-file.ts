import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import type Database from "better-sqlite3";
import { flushFile } from "../../../files";
import { ownZone, zoneName } from "../types/time-zone";
import { openDatabase, openExisting } from "./open-database";

/** Files of schemas are named after them, with a number. */
export const schemaEnding = /-[0-9a-f]{8}\.db$/;

/**
 * What all sessions share beside the schemas themselves: the list of schemas, accounts, settings,
 * locks and statistics. It has a connection of its own, so that a rollback does not touch it.
 */
export class ServerFile {
  private readonly database;
  private readonly statements = new Map<string, Database.Statement>();
  private readonly known = new Map<string, unknown>();
  /** A number that changes whenever something in the file may have changed. */
  state = 0;
  private knownVersion = 0;
  private isSteady = false;
  private needsFlush = false;
  private firstZone?: string;

  constructor(readonly folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const file = join(folder, "server.db");
    const hasSchemas = readdirSync(folder).some((name) => schemaEnding.test(name));
    this.database = hasSchemas
      ? openExisting(file, "move its folder away to begin anew")
      : openDatabase(file);
    this.database.defaultSafeIntegers(false);
    this.database.exec(`
      CREATE TABLE IF NOT EXISTS schemas (
        name TEXT COLLATE NOCASE PRIMARY KEY, file TEXT NOT NULL UNIQUE,
        charset TEXT NOT NULL, collation TEXT NOT NULL, read_only INTEGER NOT NULL DEFAULT 0
      );
      CREATE TABLE IF NOT EXISTS accounts (
        user TEXT, host TEXT COLLATE NOCASE, record TEXT NOT NULL, PRIMARY KEY (user, host)
      );
      CREATE TABLE IF NOT EXISTS settings (
        name TEXT PRIMARY KEY, value ANY, persisted INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS locks (
        session INTEGER, schema TEXT COLLATE NOCASE, object TEXT COLLATE NOCASE, kind TEXT,
        type TEXT, status TEXT, explicit INTEGER NOT NULL DEFAULT 0, since REAL,
        PRIMARY KEY (session, schema, object, kind, type)
      ) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS digests (
        schema TEXT, digest TEXT, record TEXT NOT NULL, PRIMARY KEY (schema, digest)
      );
      CREATE TABLE IF NOT EXISTS events (
        session INTEGER, id INTEGER, record TEXT NOT NULL, PRIMARY KEY (session, id)
      ) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS threads (session INTEGER PRIMARY KEY, record TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS ended_threads (record TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS identity (uuid TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS clock (zone TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS starts (at INTEGER NOT NULL);
      CREATE TABLE IF NOT EXISTS counters (name TEXT PRIMARY KEY, value INTEGER NOT NULL);
      CREATE TABLE IF NOT EXISTS uses (
        user TEXT, host TEXT, resource TEXT, since INTEGER NOT NULL, count INTEGER NOT NULL,
        PRIMARY KEY (user, host, resource)
      ) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS tasks (
        id TEXT NOT NULL UNIQUE, number INTEGER PRIMARY KEY, owner TEXT NOT NULL,
        name TEXT NOT NULL, type TEXT NOT NULL, data TEXT NOT NULL, started_at REAL NOT NULL,
        seconds REAL, killed_at REAL
      );
      CREATE TABLE IF NOT EXISTS task_logs (
        id INTEGER PRIMARY KEY, task TEXT NOT NULL, at REAL NOT NULL, message TEXT NOT NULL,
        progress INTEGER NOT NULL, status TEXT NOT NULL
      );
    `);
  }

  /** Who this server is, wherever its folder lies. */
  get uuid(): string {
    return this.once("identity", randomUUID);
  }

  /** The zone by whose clock all files keep TIMESTAMPs: the machine's at first, wherever it goes. */
  get zone(): string {
    this.firstZone ??= this.once("clock", () => zoneName(ownZone));
    return this.firstZone;
  }

  /** What a table of a single value holds from its first use on. */
  private once(table: string, make: () => string): string {
    const known = () =>
      Object.values(this.get<Record<string, string>>(`SELECT * FROM ${table}`) ?? {})[0];
    if (known() === undefined) {
      this.keep(`INSERT INTO ${table} SELECT ? WHERE NOT EXISTS (SELECT 1 FROM ${table})`, make());
    }
    return known();
  }

  /** Clears away what sessions have left that were killed, and starts anew when nobody is there. */
  forgetEnded(sessions: { id: number }[], ownId: number): void {
    const others = sessions.map(({ id }) => id).filter((id) => id !== ownId);
    const living = JSON.stringify(others);
    const isEnded = "session NOT IN (SELECT value FROM json_each(?))";
    this.run(`DELETE FROM locks WHERE ${isEnded}`, living);
    // One that has to open again still has its history.
    const known = others.length > 0 ? [...others, ownId] : [];
    this.run(`DELETE FROM events WHERE ${isEnded}`, JSON.stringify(known));
    for (const { session } of this.all<{ session: number }>(
      `SELECT session FROM threads WHERE ${isEnded}`,
      living,
    )) {
      this.endThread(session);
    }
    if (others.length === 0) {
      for (const table of ["ended_threads", "starts", "counters", "digests", "uses"]) {
        this.run(`DELETE FROM ${table}`);
      }
      this.run("INSERT INTO starts VALUES (?)", Date.now());
      this.run("DELETE FROM settings WHERE persisted = 0");
    }
  }

  /** What a session has waited for still counts when it has ended. */
  endThread(session: number): void {
    this.alone(() => {
      this.run("INSERT INTO ended_threads SELECT record FROM threads WHERE session = ?", session);
      this.run("DELETE FROM threads WHERE session = ?", session);
    });
  }

  /** When the first of the sessions was opened, whether it is still there or not. */
  get startedAt(): number {
    return this.get<{ at: number }>("SELECT at FROM starts")?.at ?? Date.now();
  }

  /** Counts something that happens to the server, since its start. */
  count(name: string): void {
    this.run(
      "INSERT INTO counters VALUES (?, 1) ON CONFLICT DO UPDATE SET value = value + 1",
      name,
    );
  }

  /** Remembers the highest value so far. */
  reach(name: string, value: number): void {
    this.run(
      "INSERT INTO counters VALUES (?, ?) ON CONFLICT DO UPDATE SET value = max(value, excluded.value)",
      name,
      value,
    );
  }

  /** Runs a statement, for which accounts, schemas and settings stay as others have left them before. */
  steadily(work: () => void): void {
    const before = this.isSteady;
    this.forgetChanged();
    this.isSteady = true;
    try {
      work();
    } finally {
      this.isSteady = before;
    }
  }

  /** Keeps what is read until the file changes. */
  lookUp<T>(key: string, read: () => T): T {
    if (!this.isSteady) this.forgetChanged();
    if (!this.known.has(key)) this.known.set(key, read());
    return this.known.get(key) as T;
  }

  forget(): void {
    this.known.clear();
    this.state++;
  }

  /** SQLite counts what others have changed; own changes forget by themselves. */
  private forgetChanged(): void {
    const { data_version: version } = this.get<{ data_version: number }>("PRAGMA data_version")!;
    if (version !== this.knownVersion) this.forget();
    this.knownVersion = version;
  }

  all<Row = Record<string, unknown>>(sql: string, ...values: unknown[]): Row[] {
    return this.prepare(sql).all(...values) as Row[];
  }

  get<Row = Record<string, unknown>>(sql: string, ...values: unknown[]): Row | undefined {
    return this.prepare(sql).get(...values) as Row | undefined;
  }

  run(sql: string, ...values: unknown[]): number {
    const { changes } = this.prepare(sql).run(...values);
    this.forget();
    return changes;
  }

  /** The same for what has to last through a power cut. Losing statistics and locks hurts nobody. */
  keep(sql: string, ...values: unknown[]): number {
    const changes = this.run(sql, ...values);
    this.needsFlush = true;
    this.flush();
    return changes;
  }

  private flush(): void {
    if (!this.needsFlush || this.database.inTransaction) return;
    flushFile(`${this.database.name}-wal`);
    this.needsFlush = false;
  }

  /** Runs the work alone: other sessions wait with their writes until it is done. */
  alone<T>(work: () => T): T {
    const transaction = this.database.transaction(() => {
      this.forget();
      return work();
    });
    try {
      const result = transaction.immediate();
      this.flush();
      return result;
    } finally {
      this.forget();
    }
  }

  close(): void {
    this.database.close();
  }

  private prepare(sql: string) {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.database.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }
}
