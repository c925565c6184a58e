import type { ChildProcess } from "node:child_process";
import type { SessionLine } from "../../../../protocol/backend-lines";
import { readJson, writeJson } from "../../../../protocol/exact-json";
import { Turns } from "../../../../protocol/turns";
import { engines } from "../engines";
import {
  type ConnectionTarget,
  type EngineAccounts,
  type EngineCatalog,
  EngineError,
  type EngineInfo,
  errorCode,
  errorFrom,
  interruption,
  lostError,
  type SessionRecord,
} from "../engines/engine";
import {
  FrameKind,
  FrameReader,
  type HostAnswer,
  type HostCalls,
  type SessionCalls,
  type SessionMessage,
  type SessionState,
} from "./session-channel";
import type { SessionProcessPool } from "./session-pool";
import type { SessionRegistry } from "./session-registry";

export interface SessionTarget extends ConnectionTarget {
  dbType: string;
}

/** What a new session takes over from the one before. */
export type FormerState = Omit<SessionState, "inTransaction">;

const newState: SessionState = {
  currentSchema: "",
  autoCommit: true,
  inTransaction: false,
  sqlMode: "",
};

/** Where sessions come from and meet. */
export interface SessionServices {
  pool: SessionProcessPool;
  registry: SessionRegistry;
  /** The folder for the files of the server that a connection leads to, or of an engine's first one. */
  dataFolder(dbType: string, options?: Record<string, unknown>): string;
}

/** Takes one result packet as JSON text. A promise holds the session back until it settles. */
export type PacketReceiver = (json: Buffer[]) => Promise<void> | undefined;

interface RunningCall {
  name: keyof SessionCalls;
  onPacket?: PacketReceiver;
  settle(outcome: { result?: unknown } | { error: Error }): void;
  stopped: boolean;
  /** What it does now can no longer be undone, so that a stop waits for the end of it. */
  commit?: { over: Promise<void>; end: () => void };
  /** Between two of them it notices a stop. */
  hasSentRows: boolean;
  /** Settled when the call has ended, whatever its outcome. */
  ended: Promise<unknown>;
}

/**
 * How long a statement may take to notice that it is to stop, before its process is ended. One that
 * hands out rows will notice, even on a busy machine, and then its transaction is kept.
 */
const stopGrace = { silent: 300, inTransaction: 2000, withRows: 5000 };

const stopWouldRollBack =
  "Ending the statement now would also end its session and roll back the open transaction. It goes on until it can stop by itself, or until the session is killed.";

/** The backend's end of one database session, which lives in a process of its own. */
export class DatabaseSession {
  info!: EngineInfo;
  /** Stays the same when the session has to open again. */
  readonly connectionId: number;
  /** Tells which server it is on. */
  readonly dataFolder: string;
  private reopens = false;
  /** The user's session, whose attached files are to be found here as well. */
  private leader?: DatabaseSession;
  /** Whether its database is closed between the calls. */
  private opensForCalls = false;
  /** Called when it has ended without its owner's doing. */
  onLost?: () => void;
  private readonly openedAt = Date.now();
  private process?: ChildProcess;
  private running?: RunningCall;
  private statement?: SessionRecord["statement"];
  private state = newState;
  private lostTransactions = 0;
  /** The one that runs, and behind it those that wait. */
  private readonly statements = new Set<{ stopped: boolean }>();
  /** A statement of it has failed or was stopped, so that the rest is not meant any more. */
  private brokenSeries?: string;
  /** Calls wait for the one before, so that a stop meets only the statement that runs. */
  private readonly turns = new Turns();

  private constructor(
    readonly target: SessionTarget,
    private readonly services: SessionServices,
  ) {
    this.connectionId = services.registry.newId();
    this.dataFolder = services.dataFolder(target.dbType, target.options);
  }

  /** With the state of a former session, the new one goes on as that was. */
  static async open(
    target: SessionTarget,
    services: SessionServices,
    former?: FormerState,
  ): Promise<DatabaseSession> {
    const session = new DatabaseSession(target, services);
    try {
      await session.connect(former);
      return session;
    } catch (error) {
      void session.end();
      throw error;
    }
  }

  get currentSchema(): string {
    return this.state.currentSchema;
  }

  get autoCommit(): boolean {
    return this.state.autoCommit;
  }

  /** Whether statements about certain objects can only run here. */
  get hasObjectsOfItsOwn(): boolean {
    return this.state.hasObjectsOfItsOwn ?? false;
  }

  /** Lists of the catalogue are quick, and those asked for together belong to the same session. */
  get isBusy(): boolean {
    const isWorking = this.running !== undefined && this.running.name !== "catalog";
    return isWorking || this.statements.size > 0;
  }

  get isOpen(): boolean {
    return this.process !== undefined;
  }

  /** Says that it holds nothing of the user: it opens again by itself, also when it was lost. */
  async serve(leader?: DatabaseSession): Promise<void> {
    this.reopens = true;
    this.leader = leader;
    if (!engines[this.target.dbType].opensForCalls) return;
    await this.inTurn(() => this.send("close", []));
    this.opensForCalls = true;
  }

  call<Name extends keyof SessionCalls>(
    name: Name,
    ...args: Parameters<SessionCalls[Name]>
  ): Promise<Awaited<ReturnType<SessionCalls[Name]>>> {
    return this.inTurn(() => this.send(name, args)) as never;
  }

  catalog<Name extends keyof EngineCatalog>(
    name: Name,
    ...args: Parameters<EngineCatalog[Name]>
  ): Promise<ReturnType<EngineCatalog[Name]>> {
    return this.inTurn(() => this.send("catalog", [name, ...args])) as never;
  }

  accounts<Name extends keyof EngineAccounts>(
    name: Name,
    ...args: Parameters<EngineAccounts[Name]>
  ): Promise<ReturnType<EngineAccounts[Name]>> {
    return this.inTurn(() => this.send("accounts", [name, ...args])) as never;
  }

  /** Of a `series`, none runs behind one that has failed or was stopped. */
  async execute(
    sql: string,
    params: unknown[],
    packetSize: number,
    onPacket: PacketReceiver,
    { series, forPage = false }: { series?: string; forPage?: boolean } = {},
  ): Promise<void> {
    const statement = { stopped: false };
    this.statements.add(statement);
    const done = this.inTurn(async () => {
      try {
        if (statement.stopped || (series && series === this.brokenSeries)) throw interruption();
        this.statement = { sql, startedAt: Date.now() };
        await this.send("execute", [sql, params, packetSize, forPage], onPacket).finally(() => {
          this.statement!.endedAt = Date.now();
        });
        // Too late for this one, but not for the rest.
        if (series && statement.stopped) this.brokenSeries = series;
      } catch (error) {
        if (series) this.brokenSeries = series;
        throw error;
      }
    });
    await done.finally(() => this.statements.delete(statement));
  }

  /**
   * Stops the running statement. Between two rows it stops by itself and the session goes on; one
   * that is deep in the engine can only be ended with its process, and the session opens anew. A user's
   * transaction is worth more than the stop: then the statement goes on.
   */
  async stopStatement({ keepsTransaction = false } = {}): Promise<void> {
    const call = this.running;
    // A stop can overtake the statement that it is meant for.
    const [meant] = this.statements;
    if (meant && call?.name !== "explain") meant.stopped = true;
    if (call?.name !== "execute" && call?.name !== "explain") return;
    if (call.commit) await Promise.race([call.ended, call.commit.over]);
    if (this.running !== call) return;
    call.stopped = true;
    const isKept = keepsTransaction && this.state.inTransaction;
    const { inTransaction, silent, withRows } = stopGrace;
    const grace = isKept ? inTransaction : call.hasSentRows ? withRows : silent;
    await Promise.race([call.ended, new Promise((resolve) => setTimeout(resolve, grace))]);
    if (this.running !== call) return;
    if (isKept) throw new EngineError(stopWouldRollBack, 1105);
    this.abandon();
    const { statement } = this;
    const reopened = this.reopen().then(async () => {
      // Nobody else can tell how long it ran.
      if (statement && call.name === "execute") {
        await this.send("noteStopped", [statement.sql, statement.startedAt]);
      }
    });
    // The statement's error waits for the new process, so that the next one finds it.
    await reopened.catch(() => {});
    call.settle({ error: interruption(this.isOpen ? ". The session has begun anew." : undefined) });
  }

  /** Opens the session again, as after a lost connection. An open transaction is rolled back. */
  async reconnect(): Promise<void> {
    this.lose();
    await this.inTurn(async () => {
      if (!this.isOpen) await this.reopen();
    });
  }

  /** Forgets what its user has left: variables, settings, temporary tables, an open transaction. */
  async renew(): Promise<void> {
    const renewed = this.inTurn(async () => {
      await this.send("close", []);
      await this.begin();
    });
    // Nobody may go on with the old state.
    await renewed.catch(() => this.end());
  }

  /** Lets the engine close its files, then ends the process. */
  async close(): Promise<void> {
    const hasFiles = this.process && !this.running && !this.opensForCalls;
    if (hasFiles) await this.call("close").catch(() => {});
    void this.end();
  }

  /** Ends the session at once; a running statement fails. Resolves when its process is gone. */
  async end(): Promise<void> {
    this.services.registry.remove(this.connectionId);
    const { process } = this;
    const gone = process && new Promise((resolve) => process.once("exit", resolve));
    this.lose();
    this.onLost?.();
    await gone;
  }

  /** What its user is told of it. */
  describe(): Omit<SessionLine, "module_session_id" | "number"> {
    const { autoCommit, currentSchema, inTransaction, sqlMode } = this.state;
    return {
      is_open: this.isOpen,
      current_schema: currentSchema,
      auto_commit: autoCommit,
      in_transaction: inTransaction,
      sql_mode: sqlMode,
      lost_transactions: this.lostTransactions,
    };
  }

  record(): SessionRecord {
    const { currentSchema, inTransaction } = this.state;
    return {
      id: this.connectionId,
      options: this.target.options,
      currentSchema,
      inTransaction,
      openedAt: this.openedAt,
      statement: this.statement,
    };
  }

  private async connect(former?: FormerState): Promise<void> {
    const { pool, registry } = this.services;
    await engines[this.target.dbType]?.prepare?.(this.dataFolder);
    registry.put(this);
    const process = pool.take();
    this.process = process;
    const frames = new FrameReader((kind, content) => this.receive(process, kind, content));
    process.stdout?.on("data", (piece: Buffer) => frames.push(piece));
    process.once("exit", () => {
      if (this.process !== process) return;
      this.lose();
      this.onLost?.();
    });
    await this.begin(former);
  }

  private async begin(former?: FormerState): Promise<void> {
    const { dataFolder, target } = this;
    // Without the former schema there is none: statements must not go to another one.
    const options = former ? { ...target.options, schema: undefined } : target.options;
    const { attached } = former ?? this.leader?.state ?? {};
    const state = { attached, settings: former?.settings };
    const start = { ...target, ...state, options, sessionId: this.connectionId, dataFolder };
    this.info = ((await this.send("open", [start])) as { info: EngineInfo }).info;
    if (former) await this.restore(former);
  }

  private async reopen(): Promise<void> {
    try {
      await this.connect(this.state);
    } catch (error) {
      void this.end();
      throw error;
    }
  }

  private async restore({ autoCommit, currentSchema, sqlMode }: FormerState): Promise<void> {
    if (currentSchema && currentSchema !== this.state.currentSchema) {
      // The schema may be gone by now; the session is of use without it.
      await this.send("setCurrentSchema", [currentSchema]).catch(() => {});
    }
    if (autoCommit !== this.state.autoCommit) await this.send("setAutoCommit", [autoCommit]);
    if (sqlMode !== this.state.sqlMode) {
      await this.send("execute", ["SET SESSION sql_mode = ?", [sqlMode], 1]);
    }
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.turns.take(async () => {
      if (this.reopens && !this.isOpen) await this.reopen();
      else if (this.opensForCalls) await this.begin();
      if (!this.opensForCalls) return work();
      try {
        return await work();
      } finally {
        await this.send("close", []).catch(() => {});
      }
    });
  }

  private send(name: keyof SessionCalls, args: unknown[], onPacket?: PacketReceiver) {
    const { process } = this;
    if (!process) return Promise.reject(lostError());
    const { promise, resolve, reject } = withResolvers<unknown>();
    const call: RunningCall = {
      name,
      onPacket,
      stopped: false,
      hasSentRows: false,
      ended: promise.catch(() => {}),
      settle: (outcome) => {
        if (this.running === call) this.running = undefined;
        if ("error" in outcome) reject(outcome.error);
        else resolve(outcome.result);
      },
    };
    this.running = call;
    process.stdin?.write(`${writeJson({ call: name, args })}\n`);
    return promise;
  }

  private receive(process: ChildProcess, kind: FrameKind, content: Buffer[]): void {
    if (process !== this.process) return;
    if (kind === FrameKind.Packet) {
      if (this.running) this.running.hasSentRows = true;
      const slowReader = this.running?.onPacket?.(content);
      if (slowReader) {
        process.stdout?.pause();
        slowReader.finally(() => process.stdout?.resume());
      }
      return;
    }
    const message = readJson(Buffer.concat(content).toString()) as SessionMessage;
    if ("ask" in message) {
      this.answer(process, message.ask, message.args);
      return;
    }
    const { running, state } = this;
    if ("error" in message) {
      const { code } = message.error;
      if (code === errorCode.rolledBack && state.inTransaction) this.lostTransactions++;
    }
    if (message.state) this.state = message.state;
    if ("error" in message) running?.settle({ error: errorFrom(message.error) });
    else running?.settle({ result: message.result });
    // A statement has ended the session.
    if (!message.state && running?.name === "execute") this.lose();
  }

  private async answer(process: ChildProcess, name: keyof HostCalls, args: unknown[]) {
    const answers: { [Name in keyof HostCalls]: (...args: never[]) => unknown } = {
      isStopped: () => this.running?.stopped ?? false,
      mayCommit: () => {
        const { running } = this;
        if (!running || running.stopped) return false;
        const { promise: over, resolve: end } = withResolvers<void>();
        running.commit = { over, end };
        return true;
      },
      hasCommitted: () => {
        this.state = { ...this.state, inTransaction: false };
        this.running?.commit?.end();
        return true;
      },
      sessions: () => this.services.registry.list(this.dataFolder),
      kill: (id: number, what: "session" | "statement") =>
        this.services.registry.kill(this.dataFolder, id, what),
    };
    const work = async (): Promise<HostAnswer> => ({
      result: await answers[name](...(args as never[])),
    });
    const answer = await work().catch(({ code, message }) => ({ error: { code, message } }));
    (process.stdio[3] as NodeJS.WritableStream).write(`${JSON.stringify(answer)}\n`);
  }

  /** Ends the process without telling the running call, which its caller settles. */
  private abandon(): void {
    const { process } = this;
    this.process = undefined;
    this.running = undefined;
    process?.kill("SIGKILL");
    if (this.state.inTransaction) this.lostTransactions++;
    this.state = { ...this.state, inTransaction: false };
  }

  private lose(): void {
    const { running } = this;
    this.abandon();
    running?.settle({ error: lostError() });
  }
}

/** As `Promise.withResolvers`, which Node 20 lacks. */
function withResolvers<Value>() {
  let resolve!: (value: Value) => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue;
    reject = onError;
  });
  return { promise, resolve, reject };
}
