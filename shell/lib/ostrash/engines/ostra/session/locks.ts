import { serverError } from "../errors";
import type { ServerFile } from "../storage/server-file";

export interface Lock {
  session: number;
  schema: string;
  object: string;
  /** "row" is only ever waited for: the files themselves know who may write. */
  kind: "table" | "row" | "named";
  /** As the metadata locks are called: "SHARED_READ", "SHARED_WRITE", "EXCLUSIVE", … */
  type: string;
  status: "GRANTED" | "PENDING";
  explicit: number;
  since: number;
}

/** What a session wants of a table: to use it with others, or alone. */
export interface Wanted extends Pick<Lock, "schema" | "object"> {
  type: keyof typeof obstacles;
}

/** Which locks of others forbid a lock. */
const obstacles = {
  SHARED_READ: "type = 'SHARED_NO_READ_WRITE'",
  SHARED_READ_ONLY: "type = 'SHARED_NO_READ_WRITE'",
  SHARED_WRITE: "explicit = 1",
  SHARED_UPGRADABLE: "type IN ('SHARED_UPGRADABLE', 'SHARED_NO_READ_WRITE')",
  SHARED_NO_READ_WRITE: "1",
  EXCLUSIVE: "1",
};

const pause = new Int32Array(new SharedArrayBuffer(4));

export function sleep(milliseconds: number): void {
  Atomics.wait(pause, 0, 0, milliseconds);
}

/** Locks that the files themselves do not know: on tables, by name, and who waits for whom. */
export class Locks {
  constructor(
    private readonly server: ServerFile,
    private readonly session: number,
    /** The numbers of the sessions that are still there. */
    private readonly living: () => number[],
  ) {}

  /** All locks of living sessions. */
  list(): Lock[] {
    const living = new Set(this.living());
    return this.server.all<Lock>("SELECT * FROM locks").filter((lock) => living.has(lock.session));
  }

  note(lock: Omit<Lock, "session" | "since">): void {
    this.server.run(
      "INSERT OR REPLACE INTO locks (session, schema, object, kind, type, status, explicit, since) " +
        "VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
      this.session,
      lock.schema,
      lock.object,
      lock.kind,
      lock.type,
      lock.status,
      lock.explicit,
      Date.now(),
    );
  }

  /** Forgets what ended with the transaction, or with `explicit` the locks of LOCK TABLES. */
  release(explicit: boolean): void {
    this.server.run(
      "DELETE FROM locks WHERE session = ? AND kind = 'table' AND explicit = ?",
      this.session,
      Number(explicit),
    );
  }

  releaseAll(): void {
    this.server.run("DELETE FROM locks WHERE session = ?", this.session);
  }

  /** Whether another session's LOCK TABLES, or its open changes, forbid the use of a table. */
  private isHeld({ object, schema, type }: Wanted): boolean {
    const found = this.server.all<{ session: number }>(
      `SELECT session FROM locks WHERE schema = ? AND object = ? AND kind = 'table'
       AND status = 'GRANTED' AND session <> ? AND ${obstacles[type]}`,
      schema,
      object,
      this.session,
    );
    return found.length > 0 && found.some((lock) => this.living().includes(lock.session));
  }

  /** Waits until a table is free. Most of the time nobody holds any, and this is one quick look. */
  await(wanted: Wanted, seconds: number): void {
    if (!this.isHeld(wanted)) return;
    const end = Date.now() + seconds * 1000;
    try {
      // Of those who want a table alone, one waits for its users, and the others for that one.
      if (wanted.type === "EXCLUSIVE") {
        const weaker: Wanted = { ...wanted, type: "SHARED_UPGRADABLE" };
        this.waitUntil(weaker, end, () =>
          this.server.alone(() => {
            if (this.isHeld(weaker)) return false;
            this.note({ ...weaker, kind: "table", explicit: 0, status: "GRANTED" });
            return true;
          }),
        );
      }
      this.waitUntil(wanted, end, () => !this.isHeld(wanted));
    } finally {
      this.stopWaiting();
    }
  }

  private waitUntil(wanted: Wanted, end: number, isDone: () => boolean): void {
    if (isDone()) return;
    this.note({ ...wanted, kind: "table", explicit: 0, status: "PENDING" });
    do {
      if (Date.now() >= end) throw serverError("lockWaitTimeout");
      sleep(20);
    } while (!isDone());
  }

  /** Forgets what the session was waiting for. */
  stopWaiting(): void {
    this.server.run(
      "DELETE FROM locks WHERE session = ? AND (status = 'PENDING' OR type = 'SHARED_UPGRADABLE')",
      this.session,
    );
  }

  anyExplicit(): boolean {
    return (
      this.server.get(
        "SELECT 1 FROM locks WHERE explicit = 1 AND session <> ? LIMIT 1",
        this.session,
      ) !== undefined
    );
  }

  named(action: "get" | "release" | "holder", name: string, seconds = 0): number | null {
    const end = seconds < 0 ? Number.POSITIVE_INFINITY : Date.now() + seconds * 1000;
    for (;;) {
      const holder = this.list().find(
        (lock) => lock.kind === "named" && lock.object === name.toLowerCase(),
      );
      if (action === "holder") return holder?.session ?? null;
      if (action === "release") {
        if (holder?.session !== this.session) return holder ? 0 : null;
        this.server.run(
          "DELETE FROM locks WHERE session = ? AND kind = 'named' AND object = ?",
          this.session,
          name.toLowerCase(),
        );
        return 1;
      }
      if (!holder || holder.session === this.session) {
        const taken = this.take(name.toLowerCase());
        if (taken) return 1;
      }
      if (Date.now() >= end) return 0;
      sleep(20);
    }
  }

  /** Two sessions may find the lock free at once; only one of them gets it. */
  private take(object: string): boolean {
    return this.server.alone(() => {
      const holder = this.list().find((lock) => lock.kind === "named" && lock.object === object);
      if (holder && holder.session !== this.session) return false;
      this.note({
        schema: "",
        object,
        kind: "named",
        type: "EXCLUSIVE",
        status: "GRANTED",
        explicit: 0,
      });
      return true;
    });
  }
}
