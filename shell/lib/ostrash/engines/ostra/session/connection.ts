import type Database from "better-sqlite3";
import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { FunctionContext } from "../functions/function-table";
import { CommitFlush } from "../storage/commit-flush";
import { openDatabase } from "../storage/open-database";
import { Schemas } from "../storage/schemas";
import type { ServerFile } from "../storage/server-file";
import type { KeptRows, TranslatedChange } from "../translating/changes";
import type { Value } from "../types/column-type";
import { tableKey } from "../types/names";
import { isBusy, isStale, serverFailure } from "./failures";
import type { Locks } from "./locks";
import { fromSqlite, Natives, toSqlite } from "./natives";
import { brokenKeyOf, refusalOf } from "./refusals";

/** Beyond this number of statements all are forgotten. */
const mostStatements = 500;
/** Longer ones bring many rows, and hardly run again. */
const longestStatement = 10_000;

/** What is to be written, for those who look who waits for whom. */
export interface LockTarget {
  schema: string;
  object: string;
}

/** What a connection asks and tells the session that it belongs to. */
export interface ConnectionOwner {
  readonly functions: FunctionContext;
  /** Whether its account may know of a table. */
  knows(schema: string, table: string): boolean;
  /** Looks at what a change makes of its rows, without a trace in the session. */
  lookBack<T>(look: () => T): T;
  /** Does a commit that keeps something, and the last one of a statement as such. */
  commit(work: () => void, isLast: boolean): void;
  /** Whether a commit must be on the disk at once. */
  isFlushedAtOnce(): boolean;
  /** Whichever way. */
  transactionEnded(milliseconds: number): void;
}

/** One connection to SQLite with the schemas' files, its transaction and its waiting for locks. */
export class Connection {
  readonly database: Database.Database;
  readonly natives: Natives;
  readonly schemas: Schemas;
  readonly flush: CommitFlush;
  /** Schemas that the open transaction has written to. */
  readonly written = new Set<string>();
  /** The tables whose rows it has changed there. */
  readonly changed = new Set<string>();
  /** It has changed rows of temporary tables, which only this session sees. */
  private hasOwnChanges = false;
  /** The names of the open transaction's savepoints, in lower case. */
  readonly savepoints: string[] = [];
  /** How many statements of the open transaction can be taken back by themselves, one within the other. */
  private openStatements = 0;
  /** The open transaction was not asked for: with autocommit off, a statement has begun it. */
  hasBegunByItself = false;
  /** Seconds to wait for somebody else's lock. */
  patience = 50;
  /** What a transaction has read must still be so when it writes. */
  isSerializable = false;
  private waited = 0;
  private began?: number;
  /** A transaction was begun, and has ended neither with COMMIT nor with ROLLBACK. */
  isOpen = false;
  /** By their SQL; undefined for what has run only once. */
  private readonly statements = new Map<string, Database.Statement | undefined>();

  constructor(
    server: ServerFile,
    private readonly locks: Locks,
    readonly owner: ConnectionOwner,
  ) {
    // Waiting is done here, where it can be seen by others, not within SQLite.
    this.database = openDatabase(":memory:", 0);
    this.natives = new Natives(this.database, owner.functions);
    this.schemas = new Schemas(this.database, server, (names) => this.natives.useKnown(names));
    this.flush = new CommitFlush(this.schemas, owner.isFlushedAtOnce);
  }

  get inTransaction(): boolean {
    return this.database.inTransaction;
  }

  /** SQLite itself takes a whole transaction back where it cannot write, as on a full disk. */
  get isLost(): boolean {
    return this.isOpen && !this.inTransaction;
  }

  /** Who goes on after such an error would change things without what came before. */
  requireKept(): void {
    if (this.isLost) throw serverError("transactionLost");
  }

  begin(): void {
    this.requireKept();
    this.commit();
    this.database.exec("BEGIN");
    this.isOpen = true;
    this.hasBegunByItself = false;
    this.began = performance.now();
  }

  commit(isLast = false): void {
    if (this.isLost) {
      // On a full disk this can fail as well, and who tries again must still be told.
      this.ended();
      this.isOpen = false;
      throw serverError("transactionLost");
    }
    if (this.inTransaction) {
      if (this.flush.isNeeded) this.owner.commit(() => this.commitFiles(), isLast);
      else this.commitFiles();
    }
    this.ended();
  }

  private commitFiles(): void {
    const commit = () => {
      this.attempt(undefined, () => this.database.exec("COMMIT"));
      this.isOpen = false;
    };
    if (this.written.size > 1) {
      this.schemas.joinCommit(this.locks.files).run(() => {
        commit();
        this.flush.now();
      });
    } else {
      commit();
      this.flush.committed();
    }
    this.schemas.emptyLogs(this.written);
  }

  rollback(): void {
    if (this.inTransaction) {
      this.database.exec("ROLLBACK");
    }
    this.isOpen = false;
    this.ended();
  }

  private ended(): void {
    this.savepoints.length = 0;
    this.written.clear();
    this.changed.clear();
    this.hasOwnChanges = false;
    this.locks.files.clear();
    if (this.began !== undefined) {
      const milliseconds = performance.now() - this.began;
      this.began = undefined;
      this.owner.transactionEnded(milliseconds);
    }
  }

  /**
   * The road of every change. It locks what is written before anything is read, so that nobody comes
   * between, and lets all of it happen or none.
   */
  atomically<T>(targets: LockTarget[], work: () => T): T {
    if (!this.inTransaction) return this.inOwnTransaction(targets, work);
    this.lockAll(targets);
    this.database.exec('SAVEPOINT "~statement"');
    this.openStatements++;
    try {
      const result = work();
      this.requireKept();
      this.database.exec('RELEASE "~statement"');
      return result;
    } catch (error) {
      if (this.inTransaction) {
        this.database.exec('ROLLBACK TO "~statement"; RELEASE "~statement"');
      }
      throw error;
    } finally {
      this.openStatements--;
    }
  }

  private inOwnTransaction<T>(targets: LockTarget[], work: () => T): T {
    this.begin();
    try {
      this.lockAll(targets);
      const result = work();
      this.commit(true);
      return result;
    } catch (error) {
      this.rollback();
      throw error;
    }
  }

  /** In one order for all sessions, so that none waits for another that waits for it. */
  private lockAll(targets: LockTarget[]): void {
    const sorted = targets.toSorted((one, other) => (keyOf(one) < keyOf(other) ? -1 : 1));
    for (const target of sorted) this.lockForWriting(target);
  }

  /**
   * Runs something that may meet another session's lock, and waits for it as long as the session's
   * patience lasts. The work is repeated from its start, so it must not have handed out anything.
   */
  attempt<T>(target: LockTarget | undefined, work: () => T): T {
    const end = performance.now() + this.patience * 1000;
    let waiting = false;
    try {
      for (let pause = 2; ; pause = Math.min(50, pause * 2)) {
        try {
          return work();
        } catch (error) {
          if (isStale(error) && this.inTransaction) {
            this.renewSnapshot();
          } else if (!isBusy(error)) {
            throw error;
          } else if (performance.now() >= end) {
            throw serverError("lockWaitTimeout");
          }
        }
        if (!waiting && target) {
          waiting = true;
          this.locks.wait({ kind: "row", type: "SHARED_WRITE", ...target });
        }
        if (waiting && this.inTransaction && this.locks.mustGiveWay())
          throw serverError("deadlock");
        this.locks.sleep(pause);
        this.waited += pause;
      }
    } finally {
      if (waiting) {
        this.locks.stopWaiting();
      }
    }
  }

  /** A transaction that has only read may go on with the newest state, as a server's would. */
  private renewSnapshot(): void {
    const isBound = this.hasOwnChanges || this.written.size + this.locks.files.size > 0;
    if (isBound || this.isSerializable) {
      throw serverError("deadlock");
    }
    this.database.exec("COMMIT; BEGIN");
    // Nothing has changed since the first of them.
    for (const index of this.savepoints.keys()) this.database.exec(`SAVEPOINT "point ${index}"`);
    this.database.exec('SAVEPOINT "~statement";'.repeat(this.openStatements));
  }

  /** Takes a schema's write lock without changing anything. */
  lockForWriting(target: LockTarget): void {
    if (this.locks.files.has(keyOf(target))) return;
    const alias = this.schemas.attach(target.schema);
    this.givingWay(() =>
      this.attempt(target, () => this.database.exec(`DELETE FROM ${alias}."~objects" WHERE false`)),
    );
    if (this.inTransaction) this.locks.files.add(keyOf(target));
  }

  /** Who has to give way to another session loses the whole transaction, and with it all locks. */
  givingWay(work: () => void): void {
    try {
      work();
    } catch (error) {
      if ((error as EngineError).code === serverError("deadlock").code) this.rollback();
      throw error;
    }
  }

  /** Milliseconds spent on other sessions' locks since the last call. */
  takeWaited(): number {
    const { waited } = this;
    this.waited = 0;
    return waited;
  }

  /** A statement that runs again is kept, as long as there are not too many. */
  prepare(sql: string): Database.Statement {
    if (sql.length > longestStatement) return this.database.prepare(sql);
    const known = this.statements.get(sql);
    if (known && !known.busy) return known;
    const statement = this.database.prepare(sql);
    const isRepeated = this.statements.has(sql);
    if (this.statements.size >= mostStatements) this.statements.clear();
    this.statements.set(sql, isRepeated ? statement : undefined);
    return statement;
  }

  values(sql: string, bindings: Record<string, Value> = {}): Value[] {
    return this.prepare(sql).pluck().all(toBindings(bindings)).map(fromSqlite);
  }

  rows(sql: string, bindings: Record<string, Value> = {}): Value[][] {
    const rows = this.prepare(sql).raw().all(toBindings(bindings)) as Value[][];
    for (const row of rows) {
      for (let index = 0; index < row.length; index++) row[index] = fromSqlite(row[index]);
    }
    return rows;
  }

  /** Works out SQL that reads nothing; undefined where it fails. */
  valueOf(sql: string, bindings: Record<string, Value>): Value | undefined {
    try {
      return this.values(`SELECT ${sql}`, bindings)[0];
    } catch {
      return undefined;
    }
  }

  run(sql: string, bindings: Record<string, Value> = {}): void {
    this.prepare(sql).run(toBindings(bindings));
  }

  /** Fills a table with the rows that a change is to begin with. */
  keep({ table, columns, sql }: KeptRows, bindings: Record<string, Value>): void {
    this.run(`CREATE TABLE ${table} ${columns}`);
    this.run(`INSERT OR IGNORE INTO ${table} ${sql}`, bindings);
  }

  /** Runs a change and answers how many rows it has changed. */
  change(change: TranslatedChange, bindings: Record<string, Value>): Database.RunResult {
    const { schema } = change.table;
    this.requireKept();
    try {
      const target = { schema, object: change.table.definition.name };
      const result = this.attempt(target, () => this.prepare(change.sql).run(toBindings(bindings)));
      if (change.table.definition.temporary) {
        this.hasOwnChanges = true;
      } else {
        this.flush.note(schema);
        this.written.add(schema);
        if (result.changes > 0) this.changed.add(tableKey(schema, target.object));
      }
      return result;
    } catch (error) {
      const refused = { change, bindings: toBindings(bindings) };
      throw serverFailure(error, change, {
        refusal: (message) => refusalOf(this, refused, message),
        brokenKey: () => brokenKeyOf(this, refused),
      });
    }
  }

  close(): void {
    this.flush.now();
    this.schemas.close();
    this.database.close();
  }
}

const keyOf = ({ schema }: LockTarget) => schema;

export function toBindings(bindings: Record<string, Value>): Record<string, unknown> {
  const result: Record<string, unknown> = {};
  for (const name of Object.keys(bindings)) result[name] = toSqlite(bindings[name]);
  return result;
}
