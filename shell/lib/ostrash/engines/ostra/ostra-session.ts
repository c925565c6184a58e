import { existsSync } from "node:fs";
import { writeJson } from "../../../../../protocol/exact-json";
import { withoutRest, withoutSecrets } from "../../formatting/secrets";
import {
  type ConnectionTarget,
  EngineError,
  type EngineHost,
  type EngineInfo,
  type EngineSession,
  errorCode,
  interruption,
  type PlanStep,
  type ResultSink,
} from "../engine";
import { AccountManager } from "./managing/account-manager";
import { parseStatement } from "./reading/statement";
import { openSession } from "./running";
import { planFlags, planStatement } from "./running/plan";
import { renewFiles } from "./running/renew-files";
import { changeSchema } from "./running/settings";
import { makeSample } from "./sample/sample";
import { AccountLimits } from "./session/account-limits";
import { Accounts, userOf } from "./session/accounts";
import { addedServer } from "./session/added-server";
import { serverFailure } from "./session/failures";
import type { ServerSession } from "./session/server-session";
import { defaultVersion, Settings, versionComment } from "./session/settings";
import { noPlan, Statistics } from "./session/statistics";
import { isRunning } from "./storage/run-mark";
import { ServerFile } from "./storage/server-file";
import { Catalogue } from "./system/catalogue";
import type { Value } from "./types/column-type";

/** The port on which the embedded server counts as running. */
const ownPort = 3306;

const ownHosts = ["", "localhost", "127.0.0.1", "::1", "[::1]"];

/** A client's session on the embedded server. */
export class OstraSession implements EngineSession {
  readonly info: EngineInfo;
  readonly catalog: Catalogue;
  readonly accounts: AccountManager;
  private readonly session: ServerSession;
  private readonly server: ServerFile;
  private readonly statistics: Statistics;
  private readonly limits = new AccountLimits();

  constructor(target: ConnectionTarget, host: EngineHost) {
    const details = reachable(target.options);
    const added = addedServer(target.options.host);
    const place = `on '${added ?? "localhost"}:${ownPort}'`;
    if (added && !existsSync(host.dataFolder)) throw unreachable(place);
    if (!isRunning(host.dataFolder)) {
      throw unreachable(`${place}. It was shut down, and starts again with Ostra Davenloft.`);
    }
    let server: ServerFile | undefined;
    try {
      server = new ServerFile(host.dataFolder);
      this.server = server;
      this.server.forgetEnded(host.sessions(), host.sessionId);
      const settings = new Settings(this.server, { ...details, sessionId: host.sessionId });
      this.statistics = new Statistics(
        this.server,
        { id: host.sessionId, user: userOf(target.options) },
        settings,
      );
      this.session = this.signIn(target, settings, host);
      server.reach("Max_used_connections", host.sessions().length);
      this.statistics.flushSoon();
    } catch (error) {
      try {
        server?.count("Aborted_connects");
      } catch {
        // On a full disk the reason itself matters more.
      }
      server?.close();
      throw serverFailure(error);
    }
    this.catalog = new Catalogue(this.session);
    this.accounts = new AccountManager(this.session);
    this.info = {
      version: details.version,
      versionComment,
      sqlMode: this.session.settings.mode,
      edition: "",
    };
  }

  private signIn(
    { options, password, newPassword }: ConnectionTarget,
    settings: Settings,
    host: EngineHost,
  ): ServerSession {
    const { server, statistics } = this;
    const accounts = new Accounts(server, settings);
    const parts = { server, settings, accounts, statistics, host };
    makeSample(parts);
    const account = accounts.signIn(userOf(options), password, newPassword);
    const session = openSession({ ...parts, account });
    try {
      renewFiles(session);
      this.limits.checkConnection(session, ({ options }) => userOf(options) === account.user);
      if (text(options.schema)) {
        changeSchema(session, String(options.schema));
      }
      return session;
    } catch (error) {
      session.close();
      throw error;
    }
  }

  execute(sql: string, params: unknown[], sink: ResultSink, forPage = false): void {
    const { session } = this;
    this.statistics.catchUp();
    const counting = new CountingSink(sink);
    const startedAt = Date.now();
    const start = process.hrtime.bigint();
    const cpu = process.cpuUsage();
    const schema = session.currentSchema;
    let failure: { code: number; message: string } | undefined;
    const word = wordOf(sql);
    // All pages of the connection wait behind it, also the one that shows who holds it up. Only what
    // loads data is worth that.
    session.mostPatience = forPage && word !== "call" ? 3 : Number.POSITIVE_INFINITY;
    try {
      this.limits.countStatement(session, word);
      session.execute(sql, params.map(parameter), counting);
    } catch (thrown) {
      const error = serverFailure(thrown);
      const { message } = error as Error;
      failure = { code: error instanceof EngineError ? error.code : 1105, message };
      session.warnings.add(message, failure.code, "Error");
      throw error;
    } finally {
      const used = process.cpuUsage(cpu);
      const sample = {
        schema,
        sql: withoutSecrets(sql),
        event: `statement/sql/${word}`,
        startedAt,
        time: Number(process.hrtime.bigint() - start) * 1000,
        cpuTime: (used.user + used.system) * 1e6,
        lockTime: session.connection.takeWaited() * 1e9,
        rowsSent: counting.rows,
        rowsAffected: counting.affected,
        warnings: session.warnings.list.length,
        error: failure && { ...failure, message: withoutRest(failure.message) },
      };
      this.statistics.note(sample, () => this.flagsOf(sql, params, failure !== undefined));
    }
  }

  noteStopped(sql: string, startedAt: number): void {
    const { code, message } = interruption();
    const sample = {
      schema: this.session.currentSchema,
      sql: withoutSecrets(sql),
      event: `statement/sql/${wordOf(sql)}`,
      startedAt,
      time: (Date.now() - startedAt) * 1e9,
      cpuTime: 0,
      lockTime: 0,
      rowsSent: 0,
      rowsAffected: 0,
      warnings: 0,
      error: { code, message },
    };
    this.statistics.note(sample, () => noPlan);
  }

  private flagsOf(sql: string, params: unknown[], failed: boolean) {
    // A dump can have a million rows in one statement: only queries are worth reading again.
    if (failed || /^(insert|replace)$/.test(wordOf(sql))) return noPlan;
    try {
      const statement = parseStatement(sql, this.session.settings.readingMode());
      const run = { sql, parameters: params.map((value) => ({ value: parameter(value) })) };
      return statement.kind === "query" ? planFlags(this.session, statement, run) : noPlan;
    } catch {
      return noPlan;
    }
  }

  get hasEnded(): boolean {
    return this.session.hasEnded;
  }

  explain(sql: string, analyze: boolean): PlanStep {
    return planStatement(this.session, { sql, parameters: [] }, analyze).step;
  }

  currentSchema(): string {
    return this.session.currentSchema;
  }

  setCurrentSchema(name: string): void {
    this.session.rights.renew();
    changeSchema(this.session, name);
  }

  autoCommit(): boolean {
    return this.session.settings.get("", "autocommit") === true;
  }

  setAutoCommit(on: boolean): void {
    this.session.execute(`SET autocommit = ${Number(on)}`);
  }

  /** With autocommit off, reading alone begins a transaction in which there is nothing to lose. */
  inTransaction(): boolean {
    const { hasBegunByItself, inTransaction, isLost, written } = this.session.connection;
    // One that is lost still has to be ended with ROLLBACK.
    return isLost || (inTransaction && (!hasBegunByItself || written.size > 0));
  }

  sqlMode(): string {
    return String(this.session.settings.get("", "sql_mode"));
  }

  startTransaction(): void {
    this.session.execute("START TRANSACTION");
  }

  commit(): void {
    this.session.execute("COMMIT");
  }

  rollback(): void {
    this.session.execute("ROLLBACK");
  }

  close(): void {
    this.session.close();
    this.statistics.close();
    this.server.close();
  }
}

/** By which statements count. */
const wordOf = (sql: string) => /[a-z]+/i.exec(sql)?.[0].toLowerCase() ?? "error";

const text = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" ? value : undefined;

/** Only addresses of this machine and the server's own port lead here; nothing answers anywhere else. */
function reachable(options: Record<string, unknown>): {
  port: number;
  version: string;
  sqlMode?: string;
} {
  if (options.ssh) {
    throw new EngineError("This version cannot connect through an SSH tunnel yet.", 1235);
  }
  const host = String(options.host ?? "").trim();
  const port = Number(options.port ?? ownPort);
  const isOwn = ownHosts.includes(host.toLowerCase()) || addedServer(host) !== undefined;
  const elsewhere = !isOwn || port !== ownPort;
  if (elsewhere || options.socket) {
    const place = options.socket
      ? `through socket '${options.socket}'`
      : `on '${host || "localhost"}:${port}'`;
    throw unreachable(place);
  }
  const extra = (options["extra-options"] as Record<string, unknown>) ?? {};
  return {
    port,
    version: text(extra["server-version"]) ?? defaultVersion,
    sqlMode: text(options["sql-mode"]) ?? text(extra["sql-mode"]),
  };
}

const unreachable = (place: string) =>
  new EngineError(`Can't connect to Ostra server ${place}`, errorCode.cannotConnect);

function parameter(value: unknown): Value {
  if (typeof value === "boolean") return Number(value);
  if (value === undefined || value === null) return null;
  return typeof value === "object" && !(value instanceof Uint8Array)
    ? writeJson(value)
    : (value as Value);
}

/** Counts what passes on its way to the page. */
class CountingSink implements ResultSink {
  rows = 0;
  affected = 0;

  constructor(private readonly sink: ResultSink) {}

  columns(columns: Parameters<ResultSink["columns"]>[0]): void {
    this.sink.columns(columns);
  }

  row(values: unknown[]): void {
    this.rows++;
    this.sink.row(values);
  }

  end(totals: Parameters<ResultSink["end"]>[0]): void {
    this.affected += totals.rowsAffected;
    this.sink.end(totals);
  }
}
