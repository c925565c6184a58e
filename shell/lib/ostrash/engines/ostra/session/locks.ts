import { serverError } from "../errors";
import type { ServerFile } from "../storage/server-file";
import { sameName } from "../types/names";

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

/**
 * A "file" is what a session has in hand while it waits for something else, and a "turn" is for those who
 * wait for a table while transactions on it follow one another.
 */
type Noted = Omit<Lock, "kind"> & { kind: Lock["kind"] | "file" | "turn" };

/** What a session wants of a table: to use it with others, or alone. */
export interface Wanted extends Pick<Lock, "schema" | "object"> {
  type: keyof typeof obstacles;
  /** Who has no table in hand yet lets those go first whose turn it is. */
  isFirst?: boolean;
}

/** Which locks of others forbid a lock. */
const obstacles = {
  SHARED_READ: "type IN ('SHARED_NO_READ_WRITE', 'EXCLUSIVE')",
  SHARED_READ_ONLY: "type IN ('SHARED_WRITE', 'SHARED_NO_READ_WRITE', 'EXCLUSIVE')",
  SHARED_WRITE: "(explicit = 1 OR type = 'EXCLUSIVE')",
  SHARED_UPGRADABLE: "type IN ('SHARED_UPGRADABLE', 'SHARED_NO_READ_WRITE', 'EXCLUSIVE')",
  SHARED_NO_READ_WRITE: "1",
  EXCLUSIVE: "1",
};

/** What LOCK TABLES takes, and only UNLOCK TABLES gives back. */
const explicitTypes: readonly string[] = ["SHARED_READ_ONLY", "SHARED_NO_READ_WRITE"];

const pause = new Int32Array(new SharedArrayBuffer(4));

/** Locks that the files themselves do not know: on tables, by name, and who waits for whom. */
export class Locks {
  /** Schemas whose files nobody else may write to until the session's transaction ends. */
  readonly files = new Set<string>();

  constructor(
    private readonly server: ServerFile,
    private readonly session: number,
    /** The numbers of the sessions that are still there. */
    private readonly living: () => number[],
    private readonly checkStopped: () => void,
  ) {}

  /** Fails when the statement is to stop meanwhile. */
  readonly sleep = (milliseconds: number): void => {
    const end = performance.now() + milliseconds;
    for (let rest = milliseconds; rest > 0; rest = end - performance.now()) {
      Atomics.wait(pause, 0, 0, Math.min(rest, 50));
      this.checkStopped();
    }
  };

  /** All locks of living sessions. */
  list(): Lock[] {
    const living = new Set(this.living());
    return this.server
      .all<Lock>("SELECT * FROM locks WHERE kind NOT IN ('file', 'turn')")
      .filter((lock) => living.has(lock.session));
  }

  note(lock: Omit<Noted, "session" | "since">): void {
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
  isHeld(wanted: Wanted): boolean {
    const found = this.holdersOf(wanted, this.session);
    return found.length > 0 && found.some((one) => this.living().includes(one));
  }

  private holdersOf({ isFirst, object, schema, type }: Wanted, waiting: number): number[] {
    const kinds = isFirst ? "('table', 'turn')" : "('table')";
    const found = this.server.all<{ session: number }>(
      `SELECT session FROM locks WHERE schema = ? AND object = ? AND kind IN ${kinds}
       AND status = 'GRANTED' AND session <> ? AND ${obstacles[type]}`,
      schema,
      object,
      waiting,
    );
    return found.map(({ session }) => session);
  }

  /** Tells others what this session waits for, and what it has in hand meanwhile. */
  wait(lock: Pick<Lock, "schema" | "object" | "kind" | "type">): void {
    const status = "PENDING";
    this.server.alone(() => {
      this.note({ ...lock, explicit: 0, status });
      for (const schema of this.files) {
        this.note({ schema, object: "", kind: "file", type: "EXCLUSIVE", explicit: 0, status });
      }
    });
  }

  /**
   * Whether it is for this session to give way: of those who wait for one another in a circle, the
   * youngest does.
   */
  mustGiveWay(): boolean {
    const all = this.server.all<Noted>("SELECT * FROM locks WHERE status = 'PENDING'");
    if (!this.isLastInCircle(all)) return false;
    // Sessions that were killed leave what they have waited for.
    const living = new Set(this.living());
    return this.isLastInCircle(all.filter(({ session }) => living.has(session)));
  }

  private isLastInCircle(all: Noted[]): boolean {
    const before = (session: number): number[] =>
      all
        .filter((lock) => lock.session === session && lock.kind !== "file")
        .flatMap((lock) =>
          lock.kind === "row"
            ? all.flatMap((one) =>
                one.kind === "file" && sameName(one.schema, lock.schema) ? one.session : [],
              )
            : this.holdersOf(lock as Noted & Wanted, session),
        );
    const inCircle = (path: number[]): boolean =>
      before(path.at(-1)!).some(
        (next) =>
          next === this.session ||
          (next < this.session && !path.includes(next) && inCircle([...path, next])),
      );
    return inCircle([this.session]);
  }

  /** Takes all of the tables or none. Of several sessions that find them free, one gets them. */
  take(wanted: Wanted[]): boolean {
    return this.server.alone(() => {
      if (wanted.some((one) => this.isHeld(one))) return false;
      this.grant(wanted, "table");
      return true;
    });
  }

  private grant(wanted: Wanted[], kind: "table" | "turn"): void {
    for (const one of wanted) {
      const explicit = Number(explicitTypes.includes(one.type));
      this.note({ ...one, kind, explicit, status: "GRANTED" });
    }
  }

  /** Holds off new transactions while the session waits for tables that others use. */
  inTurn(wanted: Wanted[], work: () => void): void {
    if (!wanted.some((one) => this.isHeld(one))) {
      work();
      return;
    }
    this.grant(wanted, "turn");
    try {
      work();
    } finally {
      this.server.run("DELETE FROM locks WHERE session = ? AND kind = 'turn'", this.session);
    }
  }

  /** Waits until a table is free. Most of the time nobody holds any, and this is one quick look. */
  await(wanted: Wanted, seconds: number): void {
    if (!this.isHeld(wanted)) return;
    const end = performance.now() + seconds * 1000;
    try {
      // Of those who want a table alone, one waits for its users, and the others for that one.
      if (wanted.type === "EXCLUSIVE") {
        const weaker: Wanted = { ...wanted, type: "SHARED_UPGRADABLE" };
        this.waitUntil(weaker, end, () => this.take([weaker]));
      }
      this.waitUntil(wanted, end, () => !this.isHeld(wanted));
    } finally {
      this.stopWaiting();
    }
  }

  private waitUntil(wanted: Wanted, end: number, isDone: () => boolean): void {
    if (isDone()) return;
    this.wait({ ...wanted, kind: "table" });
    do {
      if (performance.now() >= end) throw serverError("lockWaitTimeout");
      if (this.mustGiveWay()) throw serverError("deadlock");
      this.sleep(20);
    } while (!isDone());
  }

  /** Forgets what the session was waiting for. */
  stopWaiting(): void {
    this.server.run(
      "DELETE FROM locks WHERE session = ? AND (status = 'PENDING' OR type = 'SHARED_UPGRADABLE')",
      this.session,
    );
  }

  /** Whether another session held any table, when the statement began, that others have to wait for. */
  any(): boolean {
    return this.server.lookUp("taken tables", () => this.findAny());
  }

  /** The same as it is now. */
  anyByNow(): boolean {
    const isAny = this.findAny();
    // The statement begins anew, and then has to know it from the start.
    if (isAny) this.server.forget();
    return isAny;
  }

  private findAny(): boolean {
    const sql =
      "SELECT 1 FROM locks WHERE (explicit = 1 OR type = 'EXCLUSIVE') AND session <> ? LIMIT 1";
    return this.server.get(sql, this.session) !== undefined;
  }

  named(action: "get" | "release" | "holder", name: string, seconds = 0): number | null {
    const end = seconds < 0 ? Number.POSITIVE_INFINITY : performance.now() + seconds * 1000;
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
        const taken = this.takeNamed(name.toLowerCase());
        if (taken) return 1;
      }
      if (performance.now() >= end) return 0;
      this.sleep(20);
    }
  }

  /** Two sessions may find the lock free at once; only one of them gets it. */
  private takeNamed(object: string): boolean {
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
