import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";

/**
 * What the documents of a page do with its one session. Their runs take turns: stopping ends whatever
 * the session does, and a transaction takes in whatever is sent meanwhile.
 */
export class PageWork {
  /** Both belong to the session, and so to all documents of its page. */
  autoCommit = true;
  transactionOpen = false;

  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(private readonly connection: ConnectionEntryImpl) {}

  /** Opens a lost session again, or fails. Never call it within a turn, which would wait for itself. */
  inTurn<Result>(work: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
    let hasBegun = false;
    const turn = this.lastTurn.then(async () => {
      signal?.throwIfAborted();
      hasBegun = true;
      await this.provideSession();
      return work();
    });
    this.lastTurn = turn.catch(() => {});
    if (!signal) return turn;
    // Who gives up while others run need not wait for them.
    const { promise: left, reject } = Promise.withResolvers<never>();
    const leave = () => hasBegun || reject(signal.reason);
    signal.addEventListener("abort", leave);
    return Promise.race([turn, left]).finally(() => signal.removeEventListener("abort", leave));
  }

  /** After the backend was started again, statements would come to nothing, without a word. */
  private async provideSession(): Promise<void> {
    const { connection } = this;
    if (connection.backend.hasSession || (await connection.initialize())) return;
    throw new Error("The connection is closed.");
  }
}
