import { serverError } from "../errors";
import { tableKey } from "../types/names";
import type { Connection, LockTarget } from "./connection";
import type { Locks, Wanted } from "./locks";

/** The session's own locks on tables: those of LOCK TABLES, and those of its open transaction. */
export class TableLocks {
  /** Tables locked with LOCK TABLES, and whether for writing. */
  private readonly locked = new Map<string, boolean>();
  /** Locks of the open transaction that others can see already. */
  private readonly noted = new Set<string>();

  constructor(
    private readonly locks: Locks,
    private readonly connection: Connection,
  ) {}

  /** Takes all the tables together, so that nobody waits for one who holds another. */
  lock(tables: { schema: string; object: string; write: boolean }[]): void {
    const wanted = tables.map(({ object, schema, write }): Wanted => {
      return { schema, object, type: write ? "SHARED_NO_READ_WRITE" : "SHARED_READ_ONLY" };
    });
    // Who writes right now holds the file.
    const files = tables.filter(({ write }) => write);
    this.takeWith(files, wanted, this.connection.patience);
    for (const { object, schema, write } of tables)
      this.locked.set(tableKey(schema, object), write);
  }

  /** Who changes a table's definition waits until nobody's open transaction has used it. */
  alone(targets: LockTarget[], seconds: number, work: () => void): void {
    const tables = targets.filter(({ object }) => object !== "");
    const wanted = tables.map((table): Wanted => ({ ...table, type: "EXCLUSIVE" }));
    this.takeWith(targets, wanted, seconds, work);
  }

  /** Takes tables while their files are at rest, and never waits for one with the other in hand. */
  private takeWith(files: LockTarget[], wanted: Wanted[], seconds: number, work = () => {}): void {
    const take = () => {
      for (const one of wanted) this.locks.await(one, seconds);
      return this.connection.atomically(files, () => {
        if (wanted.length > 0 && !this.locks.take(wanted)) return false;
        for (const one of wanted) this.noted.add(tableKey(one.schema, one.object));
        work();
        return true;
      });
    };
    for (let isDone = false; !isDone; ) {
      this.locks.inTurn(wanted, () => {
        isDone = take();
      });
    }
  }

  get isLocking(): boolean {
    return this.locked.size > 0;
  }

  unlock(): void {
    this.locks.release(true);
    this.locked.clear();
  }

  endTransaction(): void {
    if (this.noted.size === 0) return;
    try {
      this.locks.release(false);
      this.noted.clear();
    } catch {
      // On a full disk the transaction has ended all the same. The next one gives them back.
    }
  }

  /** How a statement may go on to use its tables: at once, or after others' locks. */
  forStatement() {
    const anyHeld = this.locks.any();
    const use = (schema: string, table: string, write: boolean) =>
      this.use(schema, table, write, anyHeld);
    return { anyHeld, use };
  }

  /** Waits for tables that are changed without being named, which LOCK TABLES need not name either. */
  awaitAll(tables: LockTarget[]): void {
    const wait = (one: LockTarget) =>
      this.locks.await({ ...one, type: "SHARED_WRITE" }, this.connection.patience);
    this.connection.givingWay(() => tables.forEach(wait));
  }

  /** Whether nobody has taken tables since the statement looked: its file is in hand by now. */
  areFree(tables: () => LockTarget[]): boolean {
    if (!this.locks.anyByNow()) return true;
    return !tables().some((one) => this.locks.isHeld({ ...one, type: "SHARED_WRITE" }));
  }

  private use(schema: string, table: string, write: boolean, anyHeld: boolean): void {
    if (this.isLocking) {
      const own = this.locked.get(tableKey(schema, table));
      if (own === undefined) throw serverError("tableNotLocked", table);
      if (write && !own) throw serverError("tableReadLocked", table);
      return;
    }
    const type = write ? "SHARED_WRITE" : "SHARED_READ";
    const isFirst = this.connection.inTransaction && this.noted.size === 0;
    const wanted: Wanted = { schema, object: table, type, isFirst };
    const { inTransaction, patience } = this.connection;
    if (!inTransaction) {
      if (anyHeld) this.locks.await(wanted, patience);
      return;
    }
    const key = `${wanted.type} ${tableKey(schema, table)}`;
    if (this.noted.has(key)) return;
    while (!this.locks.take([wanted])) {
      this.connection.givingWay(() => this.locks.await(wanted, patience));
    }
    this.noted.add(key);
  }
}
