import { transactionStateAfter } from "../../app/scripting/statement-results";
import { runTask } from "../../app/tasks/tasks";
import { type End, errorText, QueryType, ui } from "../../base";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { symbolsOf } from "../editor/symbols/dynamic-symbol-table";
import { reloadLoaded } from "../side-bar/reloading";
import { type StatementError, sessionLost, statementError } from "./executor/error-texts";
import type { SessionFollower } from "./executor/sql-query-executor";
import { RestSdk } from "./rest-sdk";
import { changesNames, changesRows, commitsUnasked, sessionChange } from "./running/follow-ups";

/**
 * What the documents of a page do with its one session. Their runs take turns: stopping ends whatever
 * the session does, and a transaction takes in whatever is sent meanwhile.
 */
export class PageWork implements SessionFollower {
  /** These belong to the session, and so to all documents of its page. */
  autoCommit = true;
  transactionOpen = false;
  sqlMode: string;
  /** What scripts keep for each other. Without a prototype, which they could change. */
  readonly globals: Record<string, unknown> = Object.create(null);

  /** Who has signed in at the current REST service, and the code for it. */
  readonly rest: RestSdk;

  /** The server has ended the session. The next turn opens another one. */
  isLost = false;

  /** With auto-commit off, the first change opens a transaction without a word. */
  private hasChanges = false;
  private lostTransactions = 0;
  private lastTurn: Promise<unknown> = Promise.resolve();
  private lostSchema = "";
  /** Objects have come or gone in this turn. */
  private hasNewNames = false;
  private readonly listeners = new Set<() => void>();

  constructor(private readonly connection: ConnectionEntryImpl) {
    this.sqlMode = connection.details.sqlMode ?? "";
    this.rest = new RestSdk(connection);
  }

  /** Whether what is sent now can still be taken back with all that came before. */
  get isInTransaction(): boolean {
    return this.transactionOpen || !this.autoCommit;
  }

  /** Whether the end of the session would take something back. */
  get isUncommitted(): boolean {
    return this.transactionOpen || this.hasChanges;
  }

  /** Reads what the session begins with. */
  async readState(): Promise<void> {
    this.autoCommit = (await this.connection.backend.getAutoCommit()) ?? this.autoCommit;
    this.changed();
    void this.rest.refresh();
  }

  /** Tells when something has changed that the documents share. */
  subscribe(listener: () => void): End {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Opens a lost session again, or fails. Never call it within a turn, which would wait for itself. */
  inTurn<Result>(work: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
    let hasBegun = false;
    const { lostTransactions } = this;
    const turn = this.lastTurn.then(async () => {
      signal?.throwIfAborted();
      if (signal && lostTransactions !== this.lostTransactions) {
        throw new Error("Not run: the transaction that it was meant for was rolled back.");
      }
      hasBegun = true;
      await this.provideSession();
      return this.followTurn(work);
    });
    this.lastTurn = turn.catch(() => {});
    if (!signal) return turn;
    // Who gives up while others run need not wait for them.
    const { promise: left, reject } = Promise.withResolvers<never>();
    const leave = () => hasBegun || reject(signal.reason);
    signal.addEventListener("abort", leave);
    return Promise.race([turn, left]).finally(() => signal.removeEventListener("abort", leave));
  }

  /** Takes back what is not committed. */
  async reconnect(): Promise<void> {
    await this.inTurn(() => this.connection.backend.reconnect());
    this.transactionEnded();
  }

  async toggleAutoCommit(): Promise<void> {
    try {
      await this.inTurn(async () => {
        await this.connection.backend.setAutoCommit(!this.autoCommit);
        await this.followTransaction(QueryType.SetAutoCommit);
      });
    } catch (error) {
      void ui.showErrorMessage(`Cannot Switch Auto Commit Mode.${errorText(error)}`);
    }
  }

  commit(): Promise<void> {
    const failure = "Error while committing changes";
    return this.endTransaction("commit", QueryType.Commit, "Commit successful.", failure);
  }

  rollback(): Promise<void> {
    const failure = "Error while rolling back changes";
    return this.endTransaction("rollback", QueryType.RollbackWork, "Rollback successful.", failure);
  }

  /** Follows what a statement has changed for those that come after it. Called in its turn. */
  async statementRan(sql: string, queryType: QueryType): Promise<void> {
    const { backend, details } = this.connection;
    if (changesNames(queryType)) {
      symbolsOf(backend).clear();
      this.hasNewNames = true;
    }
    await runTask("The state of the session could not be read", async () => {
      switch (sessionChange(queryType, sql)) {
        case "transaction":
          await this.followTransaction(queryType);
          break;
        case "schema":
          await this.setCurrentSchema((await backend.getCurrentSchema()) ?? "");
          break;
        case "sqlMode":
          this.sqlMode = String((await backend.execute("SELECT @@SESSION.sql_mode"))?.rows?.[0][0]);
          this.changed();
          break;
        case "end":
          this.isLost = true;
          this.transactionEnded();
          break;
        default:
          if (commitsUnasked(queryType, sql, details.dbType)) {
            if (this.isUncommitted) this.transactionEnded();
          } else if (!this.autoCommit && (changesRows(queryType) || changesNames(queryType))) {
            this.hasChanges = true;
            this.changed();
          }
      }
    });
  }

  statementFailed({ code, endsTransaction }: StatementError): void {
    this.isLost ||= code === sessionLost;
    if (endsTransaction && this.isUncommitted) this.lostTransactions++;
    if (endsTransaction) this.transactionEnded();
  }

  transactionEnded(): void {
    this.transactionOpen = false;
    this.hasChanges = false;
    this.changed();
  }

  async setCurrentSchema(name: string): Promise<void> {
    await this.connection.setCurrentSchema(name);
    this.changed();
  }

  private async endTransaction(
    sql: string,
    queryType: QueryType,
    success: string,
    failure: string,
  ): Promise<void> {
    await runTask(failure, async () => {
      await this.inTurn(async () => {
        await this.connection.backend.execute(sql);
        await this.followTransaction(queryType);
      });
      void ui.showInformationMessage(success);
    });
  }

  private async followTransaction(queryType: QueryType): Promise<void> {
    this.autoCommit = (await this.connection.backend.getAutoCommit()) ?? this.autoCommit;
    const { autoCommit, transactionOpen } = this;
    // Switching auto-commit off once more commits nothing.
    if (autoCommit || queryType !== QueryType.SetAutoCommit) this.hasChanges = false;
    this.transactionOpen = transactionStateAfter(transactionOpen, autoCommit, { queryType });
    this.changed();
  }

  /**
   * Whatever meets the loss of the session, the next turn gets a new one. What scripts have created is
   * in the tree when they are over.
   */
  private async followTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    try {
      return await work();
    } catch (error) {
      const causes = [error, (error as Error).cause];
      this.isLost ||= causes.some((cause) => statementError(cause, 1).code === sessionLost);
      throw error;
    } finally {
      if (this.hasNewNames) void reloadLoaded<CdmEntry>(this.connection).catch(() => {});
      this.hasNewNames = false;
    }
  }

  private async provideSession(): Promise<void> {
    const { connection } = this;
    const { backend } = connection;
    if (!backend.hasSession) {
      // After the backend was started again, statements would come to nothing, without a word.
      this.lostSchema = connection.currentSchema || this.lostSchema;
      if (!(await connection.initialize())) throw new Error("The connection is closed.");
      // And then go to another schema, or be committed at once.
      if (this.lostSchema) await connection.setCurrentSchema(this.lostSchema);
      if (!this.autoCommit) await backend.setAutoCommit(false);
    } else if (this.isLost) {
      await backend.reconnect();
      if (connection.currentSchema) await backend.setCurrentSchema(connection.currentSchema);
    } else {
      return;
    }
    this.isLost = false;
    this.transactionEnded();
  }

  private changed(): void {
    for (const listener of this.listeners) listener();
  }
}
