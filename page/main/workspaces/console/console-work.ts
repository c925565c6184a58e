import { Turns } from "../../../../protocol/turns";
import { Settings } from "../../../app";
import { runTask } from "../../../app/tasks/tasks";
import { errorText, isShellPromptResult, MessageType, QueryType, ui, uuid } from "../../../base";
import { DBType } from "../../../base/connection-details";
import { quoteIdentifier } from "../../../base/sql-names";
import {
  type DataCallback,
  ShellInterfaceShellSession,
  ShellPromptHandler,
} from "../../../messaging";
import type { ShellSessionEntry } from "../../documents/open-document-entry";
import type { ScriptExecutionOptions } from "../../editor/block-runs";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import { DynamicSymbolTable } from "../../editor/symbols/dynamic-symbol-table";
import type { Origin } from "../../results/result-set";
import { statementError } from "../executor/error-texts";
import { chosenStatements } from "../executor/sql-query-executor";
import { signalStop, stoppable } from "../executor/stoppable";
import { TimedResults } from "../executor/timed-results";
import { ConsoleReplies } from "./replies";

/** What a console says of itself after each command. */
export interface PromptDescriptor {
  mode?: "js" | "py" | "sql";
  user?: string;
  host?: string;
  port?: number;
  socket?: string;
  ssl?: string;
  session?: string;
  schema?: string;
  isProduction?: boolean;
  autoCommit?: boolean;
  inTransaction?: boolean;
  lostTransactions?: number;
}

const modes: Record<string, PromptDescriptor["mode"]> = {
  javascript: "js",
  python: "py",
  sql: "sql",
  ostra: "sql",
};

const origin: Origin = { sql: "", options: {}, schema: "", repeatable: false };

interface Command {
  text: string;
  /** Of a statement in its block. */
  index: number;
  /** Unless the shell itself is meant. */
  language?: string;
}

/** Commands for the shell go as they stand, SQL statement by statement. */
async function commandsOf(
  block: ExecutionContext,
  options: ScriptExecutionOptions,
): Promise<Command[]> {
  const { code, language } = block;
  const text = code.trim();
  if (text.startsWith("\\")) return [{ text, index: -1 }];
  if (!(block instanceof SQLExecutionContext)) return [{ text, index: -1, language }];
  const { statements } = await chosenStatements(block, options);
  // On a line of its own, since the statement may end with a comment.
  return statements.map(({ index, text }) => ({ text: `${text}\n;`, index, language }));
}

/** Sends the blocks of a console to its shell session, one after the other, and shows what that answers. */
export class ConsoleWork {
  prompt?: PromptDescriptor;
  /** What the server has, for suggestions. */
  readonly names = new DynamicSymbolTable({
    getCatalogObjects: (type) => this.suggest(type === "Schema" && "SHOW SCHEMAS"),
    getSchemaObjectNames: (schema, type) =>
      this.suggest(type === "Table" && `SHOW TABLES FROM ${quoteIdentifier(schema)}`),
    getTableObjectNames: (schema, table, type) => {
      const place = `${quoteIdentifier(schema)}.${quoteIdentifier(table)}`;
      return this.suggest(type === "Column" && `SHOW COLUMNS FROM ${place}`);
    },
  });
  private readonly backend = new ShellInterfaceShellSession();
  /** The block that runs, and those that wait for it. */
  private readonly runs = new Set<AbortController>();
  private readonly turns = new Turns();
  private readonly texts = new TimedResults();

  constructor(private readonly place: ShellSessionEntry["details"]) {}

  get isBusy(): boolean {
    return this.runs.size > 0;
  }

  async start(): Promise<void> {
    const { dbConnectionId, sessionId } = this.place;
    this.prompt = undefined;
    await this.backend.startShellSession(sessionId, dbConnectionId);
    if (!this.backend.hasSession) throw new DOMException("No password was given.", "AbortError");
  }

  async run(block: ExecutionContext, options: ScriptExecutionOptions): Promise<void> {
    // As it is now: the user types on while others run.
    const commands = commandsOf(block, options);
    const run = new AbortController();
    this.runs.add(run);
    await this.turns.take(async () => this.runCommands(block, await commands, run.signal));
    this.runs.delete(run);
    // Any command can have changed them, or have gone to another server.
    this.names.clear();
  }

  /** What waits was meant to find the work of the others done. */
  stop(): void {
    for (const run of this.runs) signalStop(run);
  }

  async end(): Promise<void> {
    this.stop();
    await this.backend.closeShellSession();
    await this.turns.take(async () => {});
  }

  private async runCommands(
    block: ExecutionContext,
    commands: readonly Command[],
    signal: AbortSignal,
  ): Promise<void> {
    await block.clearResult();
    if (signal.aborted) {
      // It was still waiting for its turn.
      const { text: content, type } = statementError(signal.reason, 1);
      block.addText({ type, content, language: "ansi" });
      return;
    }
    if (!this.backend.hasSession && !(await this.startAgain())) return;
    for (const { index, language, text } of commands) {
      if ((language && !(await this.switchTo(language))) || signal.aborted) return;
      const isDone = await this.execute(text, block, index, signal);
      if (!isDone && Settings.get("editor.stopOnErrors", true)) return;
    }
  }

  /** The session has gone with the backend. */
  private async startAgain(): Promise<boolean | undefined> {
    return runTask("The console could not be started again", async () => {
      await this.start();
      void ui.showInformationMessage("This console was started again: its variables are gone.");
      return true;
    });
  }

  /** The shell has a language of its own, which commands in another block may have changed. */
  async switchTo(language: string): Promise<boolean> {
    const mode = modes[language];
    if (!mode || mode === this.prompt?.mode) return true;
    try {
      this.follow(await this.backend.execute(`\\${mode}`, undefined, () => true));
      return true;
    } catch (error) {
      void ui.showErrorMessage(`Shell Language Switch Error: ${errorText(error)}`);
      return false;
    }
  }

  /** Those of the server that the console is connected to. */
  listSchemas(): Promise<string[]> {
    return this.list("SHOW SCHEMAS");
  }

  /** Nothing during a command: the shell would answer behind it, and all suggestions would wait. */
  private async suggest(sql: string | false): Promise<string[]> {
    const { host, socket } = this.prompt ?? {};
    return sql && (host || socket) && !this.isBusy ? this.list(sql) : [];
  }

  /** The first column of what a statement answers. */
  private async list(sql: string): Promise<string[]> {
    const names: string[] = [];
    await this.backend.execute(`\\sql ${sql}`, undefined, ({ result }) => {
      const { rows = [] } = (result ?? {}) as { rows?: Record<string, unknown>[] };
      names.push(...rows.map((row) => String(Object.values(row)[0])));
      return true;
    });
    return names;
  }

  /** False when the command has failed. */
  private async execute(
    command: string,
    block: ExecutionContext,
    index: number,
    signal: AbortSignal,
  ): Promise<boolean> {
    const { backend } = this;
    const killQuery = () => backend.killTask();
    let hasFailed = false;
    const replies = new ConsoleReplies(DBType.Ostra, index);
    const show: DataCallback = ({ result }, requestId) => {
      if (result === undefined) return false;
      if (isShellPromptResult(result)) {
        return ShellPromptHandler.handleShellPrompt(result, requestId, backend.interactive);
      }
      const record = replies.read(result);
      const resultId = uuid();
      if (record) {
        const isError = record.executionInfo?.type === MessageType.Error;
        hasFailed ||= isError;
        // Behind the rows of other statements, an error would look like success.
        const render = isError ? { currentSet: 0 } : {};
        void this.texts.add(block.id, () =>
          block.addResultData(record, { resultId, origin }, render, QueryType.Select),
        );
      }
      return true;
    };
    try {
      const work = () => backend.execute(command, undefined, show);
      this.follow(await stoppable({ killQuery }, signal, work));
    } catch (error) {
      hasFailed = true;
      this.stop();
      void ui.showErrorMessage(`Shell Execution Error: ${errorText(error)}`);
    }
    // Behind all that the command has answered.
    await this.texts.add(block.id, () => {});
    return !hasFailed;
  }

  private follow(last: Record<string, unknown> | undefined): void {
    if (!last?.promptDescriptor) return;
    const { lostTransactions = 0 } = this.prompt ?? {};
    this.prompt = last.promptDescriptor as PromptDescriptor;
    // What was sent for a transaction that has gone would be committed without it.
    if ((this.prompt.lostTransactions ?? 0) > lostTransactions) this.stop();
  }
}
