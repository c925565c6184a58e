import { notebookAboutMessage, resultPageSize, Settings, withModifierKey } from "../../../app";
import { MessageType } from "../../../base";
import type { ConnectionPage } from "../../documents/open-document";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import { whileGoing } from "../../results/edit-questions";
import { runChatQuery } from "../chat/chat-query";
import { statementError } from "../executor/error-texts";
import {
  chosenStatements,
  type ExecutionOptions,
  SqlQueryExecutor,
} from "../executor/sql-query-executor";
import { signalStop } from "../executor/stoppable";
import { ScriptRun } from "../scripts/script-run";
import type { RecalledCode } from "./command-history";
import { runNlQuery } from "./nl-query";
import {
  explainError,
  isJavascriptCreateStmt,
  resetRoutineOutput,
  showRoutineOutput,
} from "./routine-errors";
import { confirmExplainAnalyze } from "./run-questions";
import { summaryLine } from "./summary-line";

interface Run {
  stopping: AbortController;
  done: Promise<unknown>;
}

export interface RunnerOwner {
  readonly page: ConnectionPage;
  /** A run has begun or ended. */
  changed(): void;
  /** Keeps what runs. Only notebooks have a history. */
  remember?(code: RecalledCode): Promise<void>;
  /** Adds a block of SQL at the end. */
  insertScript?(sql: string): void;
}

/** Runs the blocks of a document, each by its language, and knows those that are under way. */
export class BlockRunner {
  readonly executor: SqlQueryExecutor;
  /** By their blocks, or by themselves. */
  private readonly runs = new Map<object, Run>();

  constructor(private readonly owner: RunnerOwner) {
    const { connection, work } = owner.page;
    this.executor = new SqlQueryExecutor(connection, work);
  }

  get isBusy(): boolean {
    return this.runs.size > 0;
  }

  isRunning(block: ExecutionContext | undefined): boolean {
    return block !== undefined && this.runs.has(block);
  }

  /** Resolves when the run is over, and what went wrong is shown in the block. */
  readonly run = (block: ExecutionContext, options: ExecutionOptions = {}): Promise<void> => {
    const { sets } = block.presentation;
    const work = (signal: AbortSignal) =>
      whileGoing(sets, () => this.runBlock(block, options, signal));
    return this.follow(block, work, 0);
  };

  /**
   * Does something with the results of a block that its Stop can end. The rows that were there belong to
   * something else when the output (0) is to be shown after that.
   */
  async follow(
    block: ExecutionContext,
    work: (signal: AbortSignal) => Promise<void>,
    shownWhenStopped?: 0,
  ): Promise<void> {
    if (this.runs.has(block)) return;
    const { output } = block.presentation.data;
    block.executionStarts();
    await this.during(work, block).catch((error) => {
      const { text: content, type } = statementError(error, 1);
      const { data } = block.presentation;
      // Nothing has run, say without a connection. Below the last run's texts, it would look like their end.
      if (shownWhenStopped === 0 && type === MessageType.Error && data.output === output) {
        block.presentation.setResult({ ...data, output: [] });
      }
      tell(block, content, type, undefined, shownWhenStopped);
    });
    block.executionEnded();
    this.owner.changed();
  }

  /** Does something that Stop can end. */
  async during<Result>(
    work: (signal: AbortSignal) => Promise<Result>,
    key: object = work,
  ): Promise<Result> {
    const stopping = new AbortController();
    const done = work(stopping.signal);
    this.runs.set(key, { stopping, done });
    this.owner.changed();
    try {
      return await done;
    } finally {
      this.runs.delete(key);
      this.owner.changed();
    }
  }

  /** Tells more of why a routine has failed. */
  readonly explainError = async (block: ExecutionContext): Promise<void> => {
    const { connection, work } = this.owner.page;
    if (!(block instanceof SQLExecutionContext) || !block.getRuntimeErrorData()) return;
    await this.follow(block, async (signal) => {
      await work.inTurn(() => explainError(block, connection), signal);
    });
  };

  /** Ends what runs, and what waits behind it: that was meant to find its work done. */
  stop(): void {
    for (const { stopping } of this.runs.values()) signalStop(stopping);
  }

  async end(): Promise<void> {
    this.stop();
    await Promise.allSettled(Array.from(this.runs.values(), ({ done }) => done));
  }

  private async runBlock(
    block: ExecutionContext,
    options: ExecutionOptions,
    signal: AbortSignal,
  ): Promise<void> {
    // All as it is now: the user types on while others run.
    const { code, language } = block;
    const chosen = block instanceof SQLExecutionContext && chosenStatements(block, options);
    const meant = (options.sourceText ?? code).trimStart();
    if (meant === "") return;
    if (await this.runCommand(block, meant, signal)) return;
    const { explainAnalyze, visualExplainAnalyze } = options;
    if ((explainAnalyze || visualExplainAnalyze) && !(await confirmExplainAnalyze())) return;
    await this.owner.remember?.({ code, language });
    if (chosen) return this.runSql(block as SQLExecutionContext, options, signal, chosen);
    await block.clearResult();
    const { page } = this.owner;
    if (language === "text") await runChatQuery(block, code, page, signal);
    else await new ScriptRun(block, code, page).run(signal);
  }

  /** True when the block holds a command of its own. */
  private async runCommand(
    block: ExecutionContext,
    code: string,
    signal: AbortSignal,
  ): Promise<boolean> {
    const { executor, owner } = this;
    const { insertScript = () => {}, page, remember } = owner;
    const [word] = code.split(/\s/, 1);
    switch (word.toLowerCase()) {
      case "\\nl": {
        if (!(block instanceof SQLExecutionContext)) return false;
        const query = code.slice(word.length + 1);
        await runNlQuery(block, query, { executor, insertScript, page }, signal);
        await remember?.({ code: `\\nl ${query}`, language: "sql" });
        return true;
      }
      case "\\about":
        await block.clearResult();
        if (page.connection.details.vantorAvailable) {
          block.addResultData({ type: "about", title: "Vantor Chat" }, { resultId: "" });
        } else {
          tell(block, withModifierKey(notebookAboutMessage));
        }
        return true;
      case "\\reconnect":
        // Behind the rows of an earlier run, nobody would see that it is done.
        await block.clearResult();
        tell(block, "Reconnecting the current DB connection ...\n");
        await page.work.reconnect();
        tell(block, "Reconnection done", MessageType.Info, 0);
        return true;
      default:
        return false;
    }
  }

  private async runSql(
    block: SQLExecutionContext,
    options: ExecutionOptions,
    signal: AbortSignal,
    chosen: ReturnType<typeof chosenStatements>,
  ): Promise<void> {
    const { executor } = this;
    const { connection, work } = this.owner.page;
    const { qelAvailable, version = 0 } = connection.details;
    const isForRoutines = options.is3rdLanguage || isJavascriptCreateStmt(block.code);
    const stopOnErrors = Settings.get("editor.stopOnErrors", true);
    const settings = { pageSize: resultPageSize(), stopOnErrors };
    const summary = await work.change(async () => {
      if (options.visualExplain) {
        await executor.runVisualExplain(block, options, signal, chosen);
        return undefined;
      }
      if (!qelAvailable || !isForRoutines) {
        return executor.runSQLCode(block, options, settings, signal, chosen);
      }
      await resetRoutineOutput(connection.backend, version);
      const outcome = await executor.runSQLCode(block, options, settings, signal, chosen);
      await showRoutineOutput(block, connection, outcome);
      return outcome;
    }, signal);
    if (!summary || this.owner.remember || signal.aborted) return;
    const line = summaryLine(summary);
    if (line) block.addText(line);
  }
}

function tell(
  block: ExecutionContext,
  content: string,
  type = MessageType.Info,
  index?: number,
  // Behind the rows of an earlier run, a failure would look like success.
  currentSet = type === MessageType.Error ? 0 : undefined,
): void {
  block.addText({ type, index, content, language: "ansi" }, { currentSet });
}
