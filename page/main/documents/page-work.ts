import { Turns } from "../../../protocol/turns";
import { reloadLoaded } from "../../app/entries/reloading";
import { runTask } from "../../app/tasks/tasks";
import { errorText, Listeners, QueryType, ResponseError, ui } from "../../base";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { symbolsOf } from "../editor/symbols/dynamic-symbol-table";
import { RestSdk } from "./rest-sdk";

/** Reads anew which objects there are, for the tree and for suggestions. */
export async function readNames(connection: ConnectionEntryImpl): Promise<void> {
  symbolsOf(connection.backend).clear();
  await reloadLoaded<CdmEntry>(connection);
}

/** The server's errors for a password that is wrong or has expired. */
const passwordCodes = [1045, 1862];

const isPasswordRefused = (error: unknown): boolean =>
  error instanceof ResponseError && passwordCodes.includes(error.info.requestState.code ?? 0);

/**
 * What the documents of a page do with its one session, and what that is like: the backend tells with
 * each answer. Their runs take turns: stopping ends whatever the session does, and a transaction takes
 * in whatever is sent meanwhile.
 */
export class PageWork {
  /** What scripts keep for each other. Without a prototype, which they could change. */
  readonly globals: Record<string, unknown> = Object.create(null);

  /** Who has signed in at the current REST service, and the code for it. */
  readonly rest: RestSdk;

  private readonly turns = new Turns();
  private lostTransactions = 0;
  /** Objects have come or gone in this turn. */
  private hasNewNames = false;
  /** The REST services, or the one in use, may be others since this turn. */
  private hasNewServices = false;
  private signingIn?: Promise<void>;
  /** The user has given no password, or a wrong one. */
  private isSignedOut = false;
  private readonly listeners = new Listeners();
  /** Tells when something has changed that the documents share. */
  readonly subscribe = this.listeners.add;

  /** `page` has the name that the user knows: a connection can have several pages, and be renamed. */
  constructor(
    private readonly connection: ConnectionEntryImpl,
    private readonly page: { caption: string } = connection,
    private readonly onChange = () => {},
  ) {
    this.rest = new RestSdk(connection);
    connection.backend.onSessionChange = (former) => {
      const { lostTransactions } = connection.backend.session;
      if (lostTransactions > former.lostTransactions) {
        this.lostTransactions++;
        if (this.isLost) {
          // It may come up over the page of another one.
          const session = `The session of "${page.caption}"`;
          const text = `${session} was lost, and all that it had not committed was rolled back.`;
          void ui.showWarningMessage(text);
        }
      }
      this.changed();
    };
  }

  get autoCommit(): boolean {
    return this.connection.backend.session.autoCommit;
  }

  get sqlMode(): string {
    return this.connection.backend.session.sqlMode;
  }

  /** The session has ended. The next turn opens another one. */
  get isLost(): boolean {
    return !this.connection.backend.session.isOpen;
  }

  /** Whether the end of the session would take something back. */
  get isUncommitted(): boolean {
    return this.connection.backend.session.inTransaction;
  }

  /** Opens a lost session again, or fails. Never call it within a turn, which would wait for itself. */
  inTurn<Result>(work: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
    if (signal?.aborted) return Promise.reject(signal.reason);
    let hasBegun = false;
    const turn = this.turns.take(async () => {
      signal?.throwIfAborted();
      hasBegun = true;
      await this.provideSession();
      try {
        return await work();
      } finally {
        // What scripts have created is in the tree when they are over.
        const { connection, hasNewNames, isUncommitted } = this;
        const isAtStake = connection.hasNamesAtStake;
        if (hasNewNames || (isAtStake && !isUncommitted))
          void readNames(connection).catch(() => {});
        connection.hasNamesAtStake = isUncommitted && (isAtStake || hasNewNames);
        this.hasNewNames = false;
        // Scripts are written with the classes of the service.
        if (this.hasNewServices) void this.rest.refresh();
        this.hasNewServices = false;
      }
    });
    if (!signal) return turn;
    // Who gives up while others run need not wait for them.
    const { promise: left, reject } = Promise.withResolvers<never>();
    const leave = () => hasBegun || reject(signal.reason);
    signal.addEventListener("abort", leave);
    return Promise.race([turn, left]).finally(() => signal.removeEventListener("abort", leave));
  }

  /**
   * As `inTurn`, for what can change something. Meant for a transaction that is lost by then, it would be
   * committed at once, without all that came before.
   */
  async change<Result>(work: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
    const { lostTransactions } = this;
    return this.inTurn(async () => {
      if (lostTransactions !== this.lostTransactions) {
        throw new Error("Not run: the transaction that it was meant for was rolled back.");
      }
      return work();
    }, signal);
  }

  /**
   * For what a page asks on its own account, beside the turns. It opens a session by itself, but cannot
   * ask for the password when the known one is refused. Here the user is asked, once for all that waits.
   */
  async signedIn<Result>(ask: () => Promise<Result>): Promise<Result> {
    const isClosed = this.isSignedOut && !this.connection.backend.hasSession;
    if (isClosed || this.signingIn) await this.signInOnce();
    try {
      return await ask();
    } catch (error) {
      // To sign in ends the session of the user's statements, with all that it holds.
      const isRefused = isPasswordRefused(error) && this.isLost;
      // It also cuts off what else was asked meanwhile.
      if (!isRefused && !this.signingIn) throw error;
      await this.signInOnce();
      return ask();
    }
  }

  /** Runs something in the schema of a result. Called in its turn. */
  async inSchema<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const { connection } = this;
    const { backend, currentSchema } = connection;
    if (!name || name === currentSchema) return work();
    connection.ownSchema = currentSchema;
    await backend.setCurrentSchema(name);
    try {
      return await work();
    } finally {
      // If the session is lost, the next one goes there.
      if (!this.isLost) await this.returnToSchema();
    }
  }

  /** Takes back what is not committed. */
  async reconnect(): Promise<void> {
    await this.inTurn(() => this.openAgain());
  }

  async toggleAutoCommit(): Promise<void> {
    const isWanted = !this.autoCommit;
    try {
      // What still runs can have begun a transaction. Off, it counts for all that is run from now on.
      if (isWanted) await this.inTurn(async () => {});
      if (isWanted && this.isUncommitted) {
        // What ran before can have taken long, and the user is on another page by now.
        const question = `A transaction is open in "${this.page.caption}" and will be committed. Do you want to switch auto-commit on?`;
        if ((await ui.confirm(question, "Switch On", "Cancel")) !== "Switch On") return;
      }
      await this.change(() => this.connection.backend.setAutoCommit(isWanted));
    } catch (error) {
      void ui.showErrorMessage(`Cannot Switch Auto Commit Mode.${errorText(error)}`);
    }
  }

  commit(): Promise<void> {
    return this.endTransaction("commit", "Commit successful.", "Error while committing changes");
  }

  rollback(): Promise<void> {
    const failure = "Error while rolling back changes";
    return this.endTransaction("rollback", "Rollback successful.", failure);
  }

  /** Follows what a statement has changed for those that come after it. Called in its turn. */
  statementRan(queryType: QueryType): void {
    this.hasNewServices ||= queryType === QueryType.Rest || queryType === QueryType.RestUse;
    // Objects may have come, gone or changed their names.
    const isOfObjects = queryType >= QueryType.AlterDatabase && queryType <= QueryType.RenameTable;
    if (!isOfObjects && queryType !== QueryType.Attach && queryType !== QueryType.Detach) return;
    symbolsOf(this.connection.backend).clear();
    this.hasNewNames = true;
  }

  async setCurrentSchema(name: string): Promise<void> {
    await this.connection.setCurrentSchema(name);
  }

  private async endTransaction(sql: string, success: string, failure: string): Promise<void> {
    await runTask(failure, async () => {
      await this.change(() => this.connection.backend.execute(sql));
      void ui.showInformationMessage(success);
    });
  }

  /** The new session is what the last one was. */
  private async provideSession(): Promise<void> {
    const { connection } = this;
    // After the backend was started again, statements would come to nothing, without a word.
    if (!connection.backend.hasSession) {
      await this.signIn();
    } else if (this.isLost) {
      await this.openAgain();
      // A backup may have been restored meanwhile.
      this.hasNewNames = true;
    }
    await this.returnToSchema();
  }

  private async openAgain(): Promise<void> {
    try {
      await this.connection.backend.reconnect();
    } catch (error) {
      if (!isPasswordRefused(error)) throw error;
      await this.signIn();
    }
  }

  /** Asks for the password when the known one does not hold any more. */
  private async signIn(): Promise<void> {
    this.isSignedOut = true;
    if (!(await this.connection.resume())) throw new Error("The connection is closed.");
    this.isSignedOut = false;
    this.changed();
  }

  private signInOnce(): Promise<void> {
    // A turn provides the session that it needs.
    this.signingIn ??= this.inTurn(async () => {}).finally(() => {
      this.signingIn = undefined;
    });
    return this.signingIn;
  }

  private async returnToSchema(): Promise<void> {
    const { connection } = this;
    try {
      if (connection.ownSchema) await connection.backend.setCurrentSchema(connection.ownSchema);
    } finally {
      connection.ownSchema = undefined;
    }
  }

  private changed(): void {
    this.onChange();
    this.listeners.tell();
  }
}
