import { existsSync } from "node:fs";
import type Database from "better-sqlite3";
import { writeJson } from "../../../../../protocol/exact-json";
import { checkLog } from "../../files";
import {
  type ConnectionTarget,
  EngineError,
  type EngineInfo,
  type EngineSession,
  errorCode,
  type PlanStep,
  type ResultSink,
} from "../engine";
import { reportedColumns } from "./column-types";
import { checkAttached, withFileNamed } from "./named-file";
import { openFile } from "./open-file";
import { OpenedFiles } from "./opened-files";
import { parametersFor } from "./parameters";
import { beginningOf, isWord } from "./pieces";
import { planOf } from "./query-plan";
import { SqliteCatalog } from "./sqlite-catalog";
import { type Run, UnreadLetters } from "./unread-letters";

/** A session on one SQLite file. */
export class SqliteSession implements EngineSession {
  readonly info: EngineInfo;
  private database!: Database.Database;
  private files!: OpenedFiles;
  private objects!: SqliteCatalog;
  private unreadLetters!: UnreadLetters;
  private implicitTransactions = false;

  constructor(private target: ConnectionTarget) {
    this.open();
    const version = this.database.prepare("select sqlite_version()").pluck().get() as string;
    this.info = { version, versionComment: "SQLite", sqlMode: "", edition: "" };
  }

  get catalog(): SqliteCatalog {
    this.follow();
    return this.objects;
  }

  /** The file that has taken the place of the opened one could not be opened. */
  get hasEnded(): boolean {
    return !this.database.open;
  }

  execute(sql: string, params: unknown[], sink: ResultSink, forPage = false): void {
    this.follow();
    const wasInTransaction = this.inTransaction();
    try {
      if (forPage) this.runForPage(sql, params, sink);
      else this.run(sql, params, sink, this.implicitTransactions);
    } catch (error) {
      if (!wasInTransaction || this.inTransaction()) throw error;
      // As INSERT OR ROLLBACK does, RAISE(ROLLBACK) in a trigger, and a full disk.
      const consequence = "The open transaction was rolled back.";
      throw new EngineError(`${(error as Error).message}. ${consequence}`, errorCode.rolledBack);
    }
  }

  explain(sql: string, analyze: boolean): PlanStep {
    this.follow();
    return planOf(this.database, sql, analyze);
  }

  /** Names without a schema always mean the file itself, so there is nothing to choose. */
  currentSchema(): string {
    return "main";
  }

  setCurrentSchema(name: string): void {
    if (name.toLowerCase() !== "main") {
      throw new Error(`SQLite has no current schema: write "${name}" before the names instead.`);
    }
  }

  autoCommit(): boolean {
    return !this.implicitTransactions;
  }

  setAutoCommit(on: boolean): void {
    this.follow();
    this.implicitTransactions = !on;
    if (on && this.database.inTransaction) this.commit();
  }

  inTransaction(): boolean {
    return this.database.inTransaction;
  }

  /** A transaction locks the file for others, and they know neither attached nor temporary schemas. */
  hasObjectsOfItsOwn(): boolean {
    return this.database.inTransaction || this.schemas().length > 1;
  }

  attached(): Record<string, string> {
    const others = this.schemas().filter(({ file, name }) => file && name !== "main");
    return Object.fromEntries(others.map(({ file, name }) => [name, file]));
  }

  /** Those that can be read without the file, which could be locked. */
  settings(): string[] {
    const names = [
      "foreign_keys",
      "ignore_check_constraints",
      "legacy_alter_table",
      "query_only",
      "recursive_triggers",
      "secure_delete",
    ];
    const read = (name: string) => this.database.pragma(name, { simple: true });
    return names.map((name) => `pragma ${name} = ${read(name)}`);
  }

  startTransaction(): void {
    this.follow();
    this.requirePlace();
    this.database.exec("begin");
  }

  /** As on a server, a commit or rollback without a transaction is no error. */
  commit(): void {
    if (!this.database.inTransaction) return;
    this.requirePlace();
    this.database.exec("commit");
  }

  rollback(): void {
    if (this.database.inTransaction) this.database.exec("rollback");
  }

  /**
   * Completes the file, for those who copy or replace it. It stays open: with it would go what
   * last_insert_rowid() and changes() answer, and the next INSERT may be written with them.
   */
  rest(): void {
    this.letGo();
    if (!this.database.open || this.database.inTransaction) return;
    const patience = this.database.pragma("busy_timeout", { simple: true });
    // While others are at work in the file, it has time until the next rest.
    this.database.pragma("busy_timeout = 0");
    try {
      this.files.emptyLogs();
    } finally {
      this.database.pragma(`busy_timeout = ${patience}`);
    }
  }

  close(): void {
    try {
      this.rollback();
      if (this.files.movedFrom) this.files.emptyLogs();
      // Sessions that close at the same moment leave it to each other to complete the file.
      else this.database.pragma("wal_checkpoint");
    } catch {
      // What the file lacks stays in the log beside it, and every reader takes it from there.
    } finally {
      this.database.close();
    }
  }

  /** With foreign keys on, SQLite deletes a table's rows before it drops it, and what refers to them. */
  private runForPage(sql: string, params: unknown[], sink: ResultSink): void {
    const hasForeignKeys = this.database.pragma("foreign_keys", { simple: true }) === 1;
    if (hasForeignKeys && this.database.inTransaction && this.dropsReferredTable(sql)) {
      // They cannot be switched off here.
      throw new Error(
        "Foreign keys are on in your open transaction, so rows of other tables could go with this one. Commit or roll back first.",
      );
    }
    if (hasForeignKeys) this.database.pragma("foreign_keys = off");
    try {
      this.run(sql, params, sink, false);
    } finally {
      if (hasForeignKeys) this.database.pragma("foreign_keys = on");
    }
  }

  private dropsReferredTable(sql: string): boolean {
    const [, quoted, plain] = /^drop table .*?(?:`((?:[^`]|``)+)`|(\w+))$/is.exec(sql) ?? [];
    const table = quoted?.replaceAll("``", "`") ?? plain;
    const others = this.database.prepare(
      `select 1 from pragma_table_list as other, pragma_foreign_key_list(other.name, other.schema)
       where "table" = :table collate nocase and other.name <> :table collate nocase`,
    );
    return table !== undefined && others.get({ table }) !== undefined;
  }

  private run(text: string, params: unknown[], sink: ResultSink, beginsTransaction: boolean): void {
    // SQLite reads up to the first NUL, and half of a statement can do harm.
    if (text.includes("\0")) throw new Error("The statement contains a NUL character.");
    const command = commandOf(text);
    const sql = withFileNamed(this.database, text);
    const statement = this.database.prepare(sql);
    const values = parametersFor(sql, params.map(bindable));
    const run: Run = { statement, params, values };
    this.unreadLetters.check(run);
    // With a log beside the file, SQLite itself does not look. Nor does it at the end of a transaction.
    const isWriting = !statement.readonly || /^(commit|end|release)$/.test(command);
    if (isWriting) this.requirePlace();
    if (beginsTransaction && !this.database.inTransaction && changesData(statement)) {
      this.database.exec("begin");
    }
    if (!statement.reader) {
      const { changes } = statement.run(...values);
      // What this has changed is known, but not what came during a transaction that it ends.
      if (changesData(statement) && !this.inTransaction()) this.files.haveChanged();
      checkAttached(this.database, sql);
      if (/^(at|de)tach$/.test(command)) this.files.list();
      // Tables that a dump has written into the schema would be missing until the file is opened again.
      if (writesSchemaNoMore(sql)) this.database.pragma("writable_schema = reset");
      sink.end({ rowsAffected: changes });
      return;
    }
    this.readRows(run, sink);
    sink.end({ rowsAffected: changesData(statement) ? this.changes() : 0 });
  }

  private readRows(run: Run, sink: ResultSink): void {
    const { statement, values } = run;
    // All whole numbers arrive as big integers: ordinary ones would lose digits beyond 2^53.
    const rows = statement
      .raw()
      .safeIntegers()
      .iterate(...values) as IterableIterator<unknown[]>;
    const letters = this.unreadLetters.reader(run);
    let isFirst = true;
    try {
      for (const row of rows) {
        letters.look(row);
        // The first row shows what undeclared columns hold.
        if (isFirst) sink.columns(reportedColumns(statement.columns(), row));
        isFirst = false;
        sink.row(row);
      }
    } finally {
      letters.end();
    }
    if (isFirst) sink.columns(reportedColumns(statement.columns(), []));
  }

  private open(): void {
    const { attached = {}, options, settings = [] } = this.target;
    this.database = openFile(options);
    for (const [name, file] of Object.entries(attached)) this.attach(name, file);
    this.files = new OpenedFiles(this.database);
    this.objects = new SqliteCatalog(this.database);
    this.unreadLetters = new UnreadLetters(this.database);
    for (const sql of settings) this.database.exec(sql);
  }

  /** Without a file that has gone since: it would be made anew. */
  private attach(name: string, file: string): void {
    if (!existsSync(file)) return;
    try {
      checkLog(file);
      this.database.prepare("attach ? as ?").run(file, name);
    } catch {
      // Statements that name it will say that it is missing.
    }
  }

  /** Outside of a transaction, a statement is meant for the file that lies at the path by now. */
  private follow(): void {
    this.letGo();
    if (!this.database.open) this.open();
  }

  /** While a replaced file is open, SQLite reads the new one as if it were as long, also for others. */
  private letGo(): void {
    if (!this.database.open || this.database.inTransaction || !this.files.areOutdated()) return;
    this.target = { ...this.target, attached: this.attached(), settings: this.settings() };
    this.close();
  }

  private requirePlace(): void {
    const path = this.files.movedFrom;
    if (!path) return;
    const wayOut = this.database.inTransaction ? " Roll back the open transaction." : "";
    throw new Error(`"${path}" was replaced, moved or deleted since it was opened.${wayOut}`);
  }

  private schemas(): { name: string; file: string }[] {
    return this.database.pragma("database_list") as { name: string; file: string }[];
  }

  private changes(): number {
    return this.database.prepare("select changes()").pluck().get() as number;
  }
}

/** Statements that cannot run inside a transaction or that control it themselves. */
const outsideTransactions =
  /^(begin|commit|end|rollback|savepoint|release|vacuum|attach|detach|pragma)$/;

const commandOf = (sql: string) => beginningOf(sql)[0]?.text.toLowerCase() ?? "";

function writesSchemaNoMore(sql: string): boolean {
  const [pragma, name, , value] = beginningOf(sql);
  const isSchema = isWord(pragma, "pragma") && isWord(name, "writable_schema");
  return isSchema && /^(off|0|no|false)$/i.test(value?.text ?? "");
}

function changesData(statement: Database.Statement): boolean {
  return !statement.readonly && !outsideTransactions.test(commandOf(statement.source));
}

function bindable(value: unknown): unknown {
  if (typeof value === "boolean") return value ? 1n : 0n;
  if (typeof value === "number" && Number.isSafeInteger(value)) return BigInt(value);
  const isRecord = typeof value === "object" && value !== null && !(value instanceof Uint8Array);
  return isRecord ? writeJson(value) : value;
}
