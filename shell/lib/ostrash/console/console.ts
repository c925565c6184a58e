import { basename } from "node:path";
import { Turns } from "../../../../protocol/turns";
import type { CommandContext } from "../commands/command";
import { isRestStatement, runRestStatement } from "../commands/rest-sql";
import type { Request } from "../request";
import { DatabaseSession } from "../sessions/database-session";
import type { ModuleSession } from "../sessions/module-sessions";
import { openConnection } from "../sessions/open-connection";
import { readPacket } from "../sessions/packet-reader";
import { addressOf, connectionOf } from "./connection-uri";
import { consoleHelp } from "./help";
import { consoleProcessFlag } from "./javascript-process";
import { ConsoleOptions } from "./options";
import { pythonProcess } from "./python-process";
import { reportList, reportStatement } from "./reports";
import { type Question, ScriptProcess } from "./script-process";
import { SqlReplies } from "./sql-replies";

type Mode = "js" | "py" | "sql";

const modeNames: Record<Mode, string> = { js: "JavaScript", py: "Python", sql: "SQL" };

const packetSize = 1000;

const lostText =
  "This session has ended, with all that it had not committed. \\reconnect opens another one.";

/** All that is written for a database may end with semicolons. In an error, they would look like its cause. */
const withoutEnd = (text: string) => text.replace(/[\s;]+$/, "");

/** In characters. A loop that prints would fill the page's memory. */
const mostPrinted = 1_000_000;

/** A console of the user: a process for each language, and one database session for all. */
export class Console {
  private mode: Mode = "js";
  private database?: DatabaseSession;
  /** In which statements on REST services work, since the server itself knows nothing of them. */
  private rest?: ModuleSession;
  /** A second command waits for the first. */
  private readonly commands = new Turns();
  private readonly options = new ConsoleOptions();
  private readonly processes = {
    js: new ScriptProcess(process.execPath, [
      "--max-old-space-size=1000",
      process.argv[1],
      consoleProcessFlag,
    ]),
    py: new ScriptProcess("python3", ["-u", "-c", pythonProcess]),
  };

  constructor(private readonly context: CommandContext) {}

  async connect(
    connection: { db_type: string; options: Record<string, unknown> },
    request: Request,
    password?: string,
  ): Promise<void> {
    const opened = await openConnection({ connection, password }, this.context, request);
    const old = this.database;
    this.database = opened;
    await old?.close();
  }

  /** What a command answers comes in replies; failures of the user's code are replies, too. */
  execute(command: string, request: Request): Promise<{ prompt_descriptor: object }> {
    return this.commands.take(async () => {
      try {
        await this.run(command.trim(), request);
      } catch (error) {
        // Without a text, the user has closed the dialog that asked for the password.
        request.send({ error: (error as Error).message || "Cancelled" });
      }
      return { prompt_descriptor: this.descriptor };
    });
  }

  async stop(): Promise<void> {
    for (const script of Object.values(this.processes)) script.stop();
    await this.database?.stopStatement({ keepsTransaction: true });
  }

  async close(): Promise<void> {
    for (const script of Object.values(this.processes)) script.end();
    if (this.rest) await this.context.moduleSessions.close(this.rest.id);
    await this.database?.close();
  }

  private get descriptor(): object {
    const { database, mode } = this;
    if (!database) return { mode };
    const { auto_commit, in_transaction, is_open, lost_transactions } = database.describe();
    if (!is_open) return { lost_transactions, mode };
    const { db_file, host, port, user } = database.target.options as Record<string, string>;
    const place = db_file ? { host: basename(db_file) } : { host, port, user };
    const schema = db_file ? undefined : database.currentSchema || undefined;
    const state = { schema, auto_commit, in_transaction, lost_transactions, mode };
    return { ...place, session: "classic", is_production: false, ...state };
  }

  private get status(): string {
    const { currentSchema, info, target } = this.session;
    const { db_file: file } = target.options;
    return [
      `Connected to:    ${file ?? addressOf(target.options)}`,
      `Server:          ${info.versionComment} ${info.version}`,
      `Current schema:  ${currentSchema || "none"}`,
      `Language:        ${modeNames[this.mode]}`,
    ].join("\n");
  }

  private async run(command: string, request: Request): Promise<void> {
    const text = withoutEnd(command);
    const [, word = "", rest = ""] = /^\\(\S+)\s*(.*)$/s.exec(text) ?? [];
    if (word) return this.runCommand(word.toLowerCase(), rest, request);
    if (this.mode === "sql") return this.runSql(text, request);
    const value = await this.runScript(this.processes[this.mode], command, request);
    if (value !== undefined && value !== null) request.send({ value });
  }

  /** What is printed line by line goes on in larger pieces: a page takes its time for each. */
  private async runScript(
    process: ScriptProcess,
    code: string,
    request: Request,
  ): Promise<string | undefined> {
    let printed = "";
    let length = 0;
    let timer: NodeJS.Timeout | undefined;
    const flush = () => {
      clearTimeout(timer);
      timer = undefined;
      if (printed) request.send({ info: printed });
      printed = "";
    };
    let value: string | undefined;
    try {
      value = await process.run(code, {
        print: (text) => {
          if (length > mostPrinted) return;
          printed += text.slice(0, mostPrinted - length);
          length += text.length;
          timer ??= setTimeout(flush, 50);
          if (length > mostPrinted) process.stop();
        },
        answer: (question) => {
          flush();
          return this.answer(question, request);
        },
      });
    } catch (error) {
      if (length <= mostPrinted) throw error;
    } finally {
      flush();
    }
    if (length > mostPrinted) throw new Error("Stopped: this prints too much to be shown.");
    return value;
  }

  private async runCommand(word: string, rest: string, request: Request): Promise<void> {
    switch (word) {
      case "sql":
        // With a statement behind it, the language stays.
        if (rest) return this.runSql(rest, request);
        break;
      case "js":
      case "py":
        break;
      case "connect":
      case "c": {
        const connection = connectionOf(rest);
        const { options, password } = connection;
        const address = addressOf(options);
        request.send({ info: `Creating a classic session to '${address}'` });
        return this.connect(connection, request, password);
      }
      case "use":
      case "u":
        await this.session.call("setCurrentSchema", rest.replace(/^`(.*)`$/s, "$1"));
        request.send({ info: `Default schema set to \`${this.session.currentSchema}\`.` });
        return;
      case "disconnect":
        await this.session.close();
        request.send({ info: "The connection has ended." });
        return;
      case "reconnect":
        await this.connected.reconnect();
        request.send({ info: "Connected anew." });
        return;
      case "option":
        request.send({ info: this.options.run(rest) });
        return;
      case "show":
        if (rest) return this.runSql(reportStatement(rest), request);
        request.send({ info: reportList });
        return;
      case "status":
      case "s":
        request.send({ info: this.status });
        return;
      case "help":
      case "h":
      case "?":
        request.send({ info: consoleHelp });
        return;
      default:
        throw new Error(`Unknown command: \\${word}`);
    }
    this.mode = word;
    request.send({ info: `Switching to ${modeNames[word]} mode...` });
  }

  private async runSql(sql: string, request: Request): Promise<void> {
    const replies = new SqlReplies((reply) => request.send(reply), this.options.maxRows);
    await this.query(sql, [], replies, request);
  }

  private async query(
    sql: string,
    params: unknown[],
    replies: SqlReplies,
    request: Request,
  ): Promise<void> {
    const add = (json: Buffer[]) => {
      replies.add(readPacket(json));
      return undefined;
    };
    const { session } = this;
    const { target } = session;
    if (target.dbType !== "Ostra" || !isRestStatement(sql)) {
      return session.execute(sql, params, packetSize, add);
    }
    if (this.rest?.serviceSession.target !== target) {
      const { moduleSessions, sessions } = this.context;
      const service = await DatabaseSession.open(target, sessions);
      if (this.rest) await moduleSessions.close(this.rest.id);
      this.rest = moduleSessions.start();
      await this.rest.attach({ service });
    }
    const answered: Request = Object.assign(Object.create(request), { sendJson: add });
    await runRestStatement(sql, this.rest, this.context, answered);
  }

  private async answer({ params = [], prompt, sql, type = "text" }: Question, request: Request) {
    if (sql === undefined) return (await request.ask({ type, prompt: prompt ?? "" })) ?? null;
    const replies = new SqlReplies();
    await this.query(sql, params, replies, request);
    return replies.rows;
  }

  private get connected(): DatabaseSession {
    if (!this.database) throw new Error("Not connected.");
    return this.database;
  }

  /** For all that needs it to be there still. */
  private get session(): DatabaseSession {
    if (!this.connected.isOpen) throw new Error(lostText);
    return this.connected;
  }
}
