import { DatabaseSession, type SessionServices, type SessionTarget } from "./database-session";

/** For how long a session waits for the next piece of work. */
const idleTime = 60_000;

interface Idle {
  key: string;
  session: DatabaseSession;
  timer: NodeJS.Timeout;
}

/**
 * Sessions for pieces of work that must not meet in one transaction. A few are open at most; who comes
 * when all are busy waits.
 */
export class SessionLeases {
  private readonly idle: Idle[] = [];
  private readonly waiting: Array<() => void> = [];
  private busy = 0;

  constructor(
    private readonly services: SessionServices,
    private readonly limit = 4,
  ) {}

  async use<Result>(
    target: SessionTarget,
    work: (session: DatabaseSession) => Promise<Result>,
  ): Promise<Result> {
    if (this.busy >= this.limit) await new Promise<void>((resolve) => this.waiting.push(resolve));
    this.busy++;
    try {
      const key = JSON.stringify(target);
      const session = this.takeIdle(key) ?? (await DatabaseSession.open(target, this.services));
      try {
        return await work(session);
      } finally {
        await this.giveBack(key, session);
      }
    } finally {
      this.busy--;
      this.waiting.shift()?.();
    }
  }

  /** Ends what waits for work. */
  async close(): Promise<void> {
    const ended = this.idle.splice(0).map(({ session, timer }) => {
      clearTimeout(timer);
      return session.close();
    });
    await Promise.all(ended);
  }

  private takeIdle(key: string): DatabaseSession | undefined {
    const index = this.idle.findIndex((one) => one.key === key && one.session.isOpen);
    if (index < 0) return undefined;
    const [{ session, timer }] = this.idle.splice(index, 1);
    clearTimeout(timer);
    return session;
  }

  private async giveBack(key: string, session: DatabaseSession): Promise<void> {
    if (!session.isOpen) return;
    // Work that has failed may have left a transaction behind.
    if (session.record().inTransaction) await session.call("rollback");
    const timer = setTimeout(() => {
      this.idle.splice(this.idle.indexOf(entry), 1);
      void session.close();
    }, idleTime).unref();
    const entry: Idle = { key, session, timer };
    this.idle.push(entry);
  }
}
