import { errorText, isShellPromptResult, QueryType, ui, uuid } from "../../../base";
import { DBType } from "../../../base/connection-details";
import { type ShellInterfaceShellSession, ShellPromptHandler } from "../../../messaging";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import { askLanguageWorker } from "../../editor/services/worker-requests";
import type { Origin } from "../../results/result-set";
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
}

const modes: Record<string, PromptDescriptor["mode"]> = {
  javascript: "js",
  python: "py",
  sql: "sql",
  ostra: "sql",
};

const origin: Origin = { sql: "", options: {}, schema: "", repeatable: false };

/** Sends the blocks of a console to its shell session, and shows what that answers. */
export class ConsoleWork {
  prompt?: PromptDescriptor;
  /** There while the console is on the screen. */
  onPromptChange?: () => void;
  private readonly texts = new TimedResults();

  constructor(private readonly backend: ShellInterfaceShellSession) {}

  /** Commands for the shell go as they stand, SQL statement by statement. */
  async run(block: ExecutionContext, signal: AbortSignal): Promise<void> {
    await block.clearResult();
    const command = block.code.trim();
    if (!command.startsWith("\\") && !(await this.switchTo(block.language))) return;
    if (command.startsWith("\\") || !(block instanceof SQLExecutionContext)) {
      await this.execute(command, block, -1, signal);
      return;
    }
    for (const { index, text } of await block.getExecutableStatements()) {
      if (signal.aborted) return;
      const { query } = await askLanguageWorker("addSemicolon", block.dialect, { sql: text });
      await this.execute(query, block, index, signal);
    }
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
  async listSchemas(): Promise<string[]> {
    const names: string[] = [];
    await this.backend.execute("\\sql SHOW SCHEMAS", undefined, ({ result }) => {
      const { rows = [] } = (result ?? {}) as { rows?: Record<string, unknown>[] };
      names.push(...rows.map((row) => String(Object.values(row)[0])));
      return true;
    });
    return names;
  }

  private async execute(
    command: string,
    block: ExecutionContext,
    index: number,
    signal: AbortSignal,
  ): Promise<void> {
    const { backend } = this;
    const replies = new ConsoleReplies(DBType.Ostra, index);
    const stop = () => void backend.killTask();
    signal.addEventListener("abort", stop);
    try {
      const last = await backend.execute(command, undefined, ({ result }, requestId) => {
        if (result === undefined) return false;
        if (isShellPromptResult(result)) {
          return ShellPromptHandler.handleShellPrompt(result, requestId, backend.interactive);
        }
        const record = replies.read(result);
        const resultId = uuid();
        if (record) {
          void this.texts.add(block.id, () =>
            block.addResultData(record, { resultId, origin }, {}, QueryType.Select),
          );
        }
        return true;
      });
      this.follow(last);
    } catch (error) {
      void ui.showErrorMessage(`Shell Execution Error: ${errorText(error)}`);
    } finally {
      signal.removeEventListener("abort", stop);
      // Behind all that the command has answered.
      await this.texts.add(block.id, () => {});
    }
  }

  private follow(last: Record<string, unknown> | undefined): void {
    if (!last?.promptDescriptor) return;
    this.prompt = last.promptDescriptor as PromptDescriptor;
    this.onPromptChange?.();
  }
}
