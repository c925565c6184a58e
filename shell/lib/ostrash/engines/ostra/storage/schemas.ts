import { randomBytes } from "node:crypto";
import { rmSync, statSync } from "node:fs";
import { join } from "node:path";
import type Database from "better-sqlite3";
import { flushFolder } from "../../../files";
import { serverError } from "../errors";
import { quoteName } from "../pieces/translation";
import type { ObjectKind, SchemaObjects, SchemaOptions } from "../types/definitions";
import { findNamed, nameKey } from "../types/names";
import { JointCommit } from "./joint-commit";
import { keptLog, openDatabase } from "./open-database";
import { SchemaFile } from "./schema-file";
import type { ServerFile } from "./server-file";

/** SQLite takes no more attached databases. */
const mostAttached = 10;

/** Bytes that a schema's log may have before a commit takes the time to empty it. */
const longLog = 4 * keptLog;

interface Attached {
  name: string;
  alias: string;
  /** The version for which the functions that the file calls are ready. */
  readyVersion: bigint;
  lastUse: number;
  /** The length at which its log is to be emptied. */
  longLog: number;
}

export interface SchemaRow extends SchemaOptions {
  name: string;
  file: string;
}

/** Schemas with the version of their definitions from which these were read. */
export type NotedFiles = Map<string, { file: SchemaFile; version: bigint }>;

/** Others were quicker than a statement that has done nothing yet. */
class BeginAnew extends Error {}

const columns = "name, file, charset, collation, read_only AS readOnly";

/** The schemas as one session sees them: files that are attached when a statement needs them. */
export class Schemas {
  private readonly attached = new Map<string, Attached>();
  private readonly files = new Map<string, SchemaFile>();
  private uses = 0;
  /** The keys of those that stay attached. */
  private held: readonly string[] = [];
  /** The state of the definitions that the running statement has read, as long as it can begin anew. */
  private seen?: Map<SchemaFile, bigint>;
  private noted?: NotedFiles;
  /** Those whose definitions the running statement changes. */
  private changing: { alias: string; file: SchemaFile }[] = [];

  constructor(
    private readonly database: Database.Database,
    private readonly server: ServerFile,
    /** Called with the functions that SQL within a file needs. */
    private readonly prepareFunctions: (names: string[]) => void,
  ) {}

  all(): SchemaRow[] {
    // In a server's folder from elsewhere, a name could lead out of it, and DROP SCHEMA to any file.
    const where = "WHERE file NOT GLOB '*[/\\]*'";
    return this.server.all<SchemaRow>(`SELECT ${columns} FROM schemas ${where} ORDER BY name`);
  }

  find(name: string): SchemaRow | undefined {
    return this.server.lookUp(`schema ${name}`, () => findNamed(this.all(), name));
  }

  /** Answers whether it is new: another session may make it at the same time. */
  create(name: string, options: SchemaOptions): boolean {
    const slug = name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, "-")
      .slice(0, 40);
    const file = `${slug}-${randomBytes(4).toString("hex")}.db`;
    const database = openDatabase(join(this.server.folder, file));
    database.exec(
      `CREATE TABLE "~objects" (
        kind TEXT, name TEXT COLLATE NOCASE, definition TEXT NOT NULL, PRIMARY KEY (kind, name)
      ) WITHOUT ROWID`,
    );
    database.close();
    flushFolder(this.server.folder);
    const added = this.server.keep(
      "INSERT OR IGNORE INTO schemas (name, file, charset, collation, read_only) VALUES (?, ?, ?, ?, ?)",
      name,
      file,
      options.charset,
      options.collation,
      Number(options.readOnly),
    );
    if (added === 0) rmSync(join(this.server.folder, file));
    return added > 0;
  }

  change(name: string, { charset, collation, readOnly }: SchemaOptions): void {
    this.server.keep(
      "UPDATE schemas SET charset = ?, collation = ?, read_only = ? WHERE name = ?",
      charset,
      collation,
      Number(readOnly),
      name,
    );
  }

  /** Others may have made a new one of its name by now. */
  drop({ file }: SchemaRow): void {
    this.server.keep("DELETE FROM schemas WHERE file = ?", file);
  }

  /** Removes what a dropped schema leaves behind, once no transaction holds it. */
  clearAway(row: SchemaRow): void {
    this.files.get(row.file)?.close();
    this.files.delete(row.file);
    const path = join(this.server.folder, row.file);
    this.detach(path);
    for (const ending of ["", "-wal", "-shm"]) rmSync(path + ending, { force: true });
  }

  /** Runs a statement, from its start again where its definitions have changed before it did anything. */
  upToDate<T>(work: () => T, onAnew: () => void): T {
    const before = this.seen;
    try {
      for (;;) {
        this.seen = new Map();
        try {
          return work();
        } catch (error) {
          if (!(error instanceof BeginAnew)) throw error;
          this.server.forget();
          onAnew();
        }
      }
    } finally {
      this.seen = before;
    }
  }

  /** Lets the statement begin anew unless all definitions are still those that it has read. */
  check(): void {
    for (const [file, version] of this.seen ?? []) {
      const isThere = () => this.all().some((row) => this.files.get(row.file) === file);
      if (file.version !== version || !this.server.lookUp(`file ${file.path}`, isThere)) {
        throw new BeginAnew();
      }
    }
  }

  /** The same for the last time: from now on the statement does something. */
  settle(isFree = true): void {
    this.check();
    if (this.seen && !isFree) throw new BeginAnew();
    this.seen = undefined;
  }

  /** Whether the running statement changes definitions. */
  get isChanging(): boolean {
    return this.changing.length > 0;
  }

  /** Changes definitions, each step with those that the steps before it have made. */
  changeDefinitions(names: Iterable<string>, work: () => void): void {
    this.changing = [...names].map((name) => ({ alias: this.attach(name), file: this.file(name) }));
    this.seeChanges(true);
    try {
      work();
    } finally {
      this.seeChanges(false);
      // A rollback gives away numbers of versions that others will use for theirs.
      for (const attached of this.attached.values()) attached.readyVersion = -1n;
      this.changing = [];
    }
  }

  /** Looks at what all sessions see by now, for the server's own lists. */
  withoutChanges(work: () => void): void {
    this.seeChanges(false);
    try {
      work();
    } finally {
      this.seeChanges(true);
    }
  }

  private seeChanges(on: boolean): void {
    for (const { alias, file } of this.changing) {
      file.see(on ? { database: this.database, alias } : undefined);
    }
  }

  /** Collects the schemas whose definitions are read meanwhile. */
  noting<T>(files: NotedFiles, work: () => T): T {
    const before = this.noted;
    this.noted = files;
    try {
      return work();
    } finally {
      this.noted = before;
    }
  }

  /** The definitions of a schema's objects. */
  file(name: string): SchemaFile {
    const row = this.find(name);
    if (!row) throw serverError("unknownSchema", name);
    let file = this.files.get(row.file);
    if (!file) {
      const path = join(this.server.folder, row.file);
      const own = () => {
        const attached = this.attached.get(path);
        // A transaction would from then on see the state in which it was asked.
        if (!attached || this.database.inTransaction) return undefined;
        return { database: this.database, alias: quoteName(attached.alias) };
      };
      file = new SchemaFile(path, own, (asked) => this.seen?.get(asked));
      this.files.set(row.file, file);
    }
    if (this.seen && !this.seen.has(file)) this.seen.set(file, file.version);
    if (this.noted && !this.noted.has(row.name)) {
      // Asked before anything is read: what comes later is newer, and never taken for this.
      this.noted.set(row.name, { file, version: this.seen?.get(file) ?? file.version });
    }
    return file;
  }

  /** Makes a schema's tables reachable and answers its quoted name in SQLite. */
  attach(name: string): string {
    const file = this.file(name);
    const attached = this.attached.get(file.path) ?? this.add(file.path, name);
    attached.lastUse = ++this.uses;
    const version = this.seen?.get(file) ?? file.version;
    if (attached.readyVersion !== version) {
      attached.readyVersion = version;
      this.prepareFunctions(file.names("native"));
    }
    return quoteName(attached.alias);
  }

  /** Undefined when others have dropped the schema. */
  pathOf(schema: string): string | undefined {
    const row = this.find(schema);
    return row && join(this.server.folder, row.file);
  }

  /** Called before a commit that has changed several schemas, and has locked them. */
  joinCommit(names: Iterable<string>): JointCommit {
    const schemas = [...names].flatMap((name) => {
      const path = this.pathOf(name);
      return path ? { alias: this.attach(name), path } : [];
    });
    return new JointCommit(this.database, this.server.folder, schemas);
  }

  /**
   * Empties the logs that have become long with a commit. SQLite does so only in a moment without readers,
   * which may never come; here new ones are kept off the log until the others are done.
   */
  emptyLogs(names: Iterable<string>): void {
    for (const name of names) {
      const path = this.pathOf(name) ?? "";
      const size = () => statSync(`${path}-wal`, { throwIfNoEntry: false })?.size ?? 0;
      const attached = this.attached.get(path);
      const length = size();
      if (attached && length < longLog) attached.longLog = longLog;
      if (!attached || length < attached.longLog) continue;
      this.database.pragma("busy_timeout = 1000");
      try {
        this.database.pragma(`${quoteName(attached.alias)}.wal_checkpoint(truncate)`);
      } catch {
        // The commit holds, whatever becomes of its log.
      }
      this.database.pragma("busy_timeout = 0");
      // Whoever reads for longer is not waited for each time.
      attached.longLog = Math.max(longLog, 2 * size());
    }
  }

  /** A schema in memory whose tables the server fills when they are read. */
  attachMemory(name: string): { sql: string; isNew: boolean } {
    const isNew = !this.attached.has(name);
    const attached = this.attached.get(name) ?? this.add(name, name, ":memory:");
    attached.lastUse = ++this.uses;
    return { sql: quoteName(attached.alias), isNew };
  }

  /** Lets schemas that a statement reads stay attached while others are looked into. */
  holding(names: readonly string[], work: () => void): void {
    const before = this.held;
    this.held = [...before, ...names.map(nameKey)];
    try {
      work();
    } finally {
      this.held = before;
    }
  }

  private add(key: string, name: string, path = key): Attached {
    if (this.attached.size >= mostAttached) this.makeRoom();
    // "main" and "temp" mean something else to SQLite, and a dropped schema may still be there.
    const taken = [
      "main",
      "temp",
      ...[...this.attached.values()].map((one) => one.alias.toLowerCase()),
    ];
    const alias = taken.includes(name.toLowerCase()) ? `${name}~${++this.uses}` : name;
    this.database.prepare(`ATTACH ? AS ${quoteName(alias)}`).run(path);
    this.database.pragma(`${quoteName(alias)}.journal_size_limit = ${keptLog}`);
    const attached = { name, alias, readyVersion: -1n, lastUse: 0, longLog };
    this.attached.set(key, attached);
    return attached;
  }

  /** Begins to read all files at hand, so that a transaction sees them as they are now. */
  readAttached(): void {
    for (const { alias } of this.attached.values()) {
      this.database.prepare(`SELECT 1 FROM ${quoteName(alias)}.sqlite_schema`).all();
    }
  }

  /** Lets the schema go that was not used for the longest time. Those of the open transaction stay. */
  private makeRoom(): void {
    const isHeld = ({ name }: Attached) => Number(this.held.includes(nameKey(name)));
    const all = [...this.attached].sort(
      ([, one], [, other]) => isHeld(one) - isHeld(other) || one.lastUse - other.lastUse,
    );
    for (const [key] of all) {
      try {
        this.detach(key);
        return;
      } catch (error) {
        if (!this.database.inTransaction) throw error;
      }
    }
    throw serverError("tooManyAttached", mostAttached);
  }

  private detach(key: string): void {
    const attached = this.attached.get(key);
    if (attached) {
      this.database.exec(`DETACH ${quoteName(attached.alias)}`);
      this.attached.delete(key);
    }
  }

  /** Keeps a definition. The caller has a transaction open, so that table and definition agree. */
  save<Kind extends ObjectKind>(schema: string, kind: Kind, definition: SchemaObjects[Kind]): void {
    const former = this.file(schema).object(kind, definition.name);
    if (former && former.name !== definition.name) this.remove(schema, kind, former.name);
    const text = JSON.stringify(definition);
    this.write(schema, "INSERT OR REPLACE INTO # (kind, name, definition) VALUES (?, ?, ?)", [
      kind,
      definition.name,
      text,
    ]);
  }

  remove(schema: string, kind: ObjectKind, name: string): void {
    this.write(schema, "DELETE FROM # WHERE kind = ? AND name = ?", [kind, name]);
  }

  /** Remembers functions of the server that SQL within the file calls. */
  saveNatives(schema: string, names: Iterable<string>): void {
    for (const name of names) {
      this.write(
        schema,
        "INSERT OR IGNORE INTO # (kind, name, definition) VALUES ('native', ?, '')",
        [name],
      );
    }
  }

  private write(schema: string, sql: string, values: string[]): void {
    const alias = this.attach(schema);
    this.database.prepare(sql.replace("#", `${alias}."~objects"`)).run(...values);
    const version = this.database.prepare(`PRAGMA ${alias}.user_version`).pluck().get() as bigint;
    this.database.exec(`PRAGMA ${alias}.user_version = ${version + 1n}`);
  }

  close(): void {
    for (const file of this.files.values()) {
      file.close();
    }
    this.files.clear();
    this.attached.clear();
  }
}
