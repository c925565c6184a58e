import { serverError } from "../errors";
import type { Connection } from "./connection";
import type { Locks } from "./locks";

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

  lock(schema: string, table: string, write: boolean): void {
    const type = write ? "SHARED_NO_READ_WRITE" : "SHARED_READ_ONLY";
    const lock = { schema, object: table, type } as const;
    this.locks.await(lock, this.connection.patience);
    this.locks.note({ ...lock, kind: "table", status: "GRANTED", explicit: 1 });
    this.locked.set(`${schema}.${table}`.toLowerCase(), write);
  }

  /** Who changes a table's definition waits until nobody's open transaction has used it. */
  awaitAlone(schema: string, table: string, seconds: number): void {
    this.locks.await({ schema, object: table, type: "EXCLUSIVE" }, seconds);
  }

  get isLocking(): boolean {
    return this.locked.size > 0;
  }

  unlock(): void {
    this.locked.clear();
    this.locks.release(true);
  }

  endTransaction(): void {
    this.noted.clear();
    if (!this.isLocking) {
      this.locks.release(false);
    }
  }

  /** Answers how a statement may go on to use its tables: at once, or after others' LOCK TABLES. */
  forStatement(): (schema: string, table: string, write: boolean) => void {
    const anyLocked = this.locks.anyExplicit();
    return (schema, table, write) => this.use(schema, table, write, anyLocked);
  }

  private use(schema: string, table: string, write: boolean, anyLocked: boolean): void {
    if (this.isLocking) {
      const own = this.locked.get(`${schema}.${table}`.toLowerCase());
      if (own === undefined) throw serverError("tableNotLocked", table);
      if (write && !own) throw serverError("tableReadLocked", table);
      return;
    }
    const type = write ? "SHARED_WRITE" : "SHARED_READ";
    if (anyLocked) this.locks.await({ schema, object: table, type }, this.connection.patience);
    const key = `${type} ${schema}.${table}`;
    if (this.connection.inTransaction && !this.noted.has(key)) {
      this.noted.add(key);
      this.locks.note({
        schema,
        object: table,
        kind: "table",
        type,
        status: "GRANTED",
        explicit: 0,
      });
    }
  }
}
