import { ScriptingApi } from "../../../app";
import type { CompiledScript } from "../../../app/code-editor/typescript-worker";
import { errorText, MessageType, type ShellReply } from "../../../base";
import type { DataCallback } from "../../../messaging";
import type { SqlExecutionResult } from "../../../messaging/shell/db";
import { ServiceLanguage } from "../../../parsing/common/service-enums";
import type { ConnectionPage } from "../../documents/open-document";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { ScriptFile } from "../../editor/services/script-file";
import { askLanguageWorker } from "../../editor/services/worker-requests";
import { ExecutionWorkerPool } from "../../editor/workers";
import { stoppable } from "../executor/stoppable";
import { IsolatedWorker, WorkerFrame } from "./isolated-worker";
import { answerRestRequest } from "./rest-requests";
import { scriptCode } from "./script-code";
import { SqlRecords, SqlReplies } from "./sql-records";
import type { ScriptMessage } from "./worker/script-messages";
import workerAddress from "./worker/script-worker?worker&url";

class ScriptWorkerPool extends ExecutionWorkerPool<ScriptMessage> {
  protected override createNewWorker(): Worker {
    // Before the build, its script is in many files, which a frame without origin cannot load.
    if (import.meta.env.DEV) return super.createNewWorker();
    return new IsolatedWorker(String(this.workerAddress)) as unknown as Worker;
  }

  override stopTask(taskId: number): void {
    super.stopTask(taskId);
    WorkerFrame.leave();
  }
}

let pool: ScriptWorkerPool | undefined;

/** In characters. A loop that prints, or all rows of a large table, would fill the page's memory. */
const mostOutput = 5_000_000;

/** Short texts take room, too. */
const leastRoom = 500;

const leftOut = "More output is left out";

/** Runs a block of JavaScript or TypeScript in a worker, and does for it what only the page can do. */
export class ScriptRun {
  private taskId = -1;
  /** Statements whose answers the script has not dealt with yet. */
  private openRequests = 0;
  private hasEnded = false;
  private room = mostOutput;
  private hasLeftOut = false;
  private printed = "";
  private timer?: ReturnType<typeof setTimeout>;
  private readonly stopping = new AbortController();

  constructor(
    private readonly block: ExecutionContext,
    /** The block's, when its run was asked for. */
    private readonly text: string,
    private readonly page: ConnectionPage,
  ) {}

  /** Resolves when the script has ended and all its statements have been answered. */
  async run(signal: AbortSignal): Promise<void> {
    const { block, page, stop, text } = this;
    signal.addEventListener("abort", stop);
    await page.work.rest.refresh();
    const { code, linesBefore } = await scriptCode(
      text,
      block.language === "typescript" ? this.compile : undefined,
      page.work.rest.code,
    );
    if (signal.aborted) return stop();
    await new Promise<void>((resolve) => {
      this.stopping.signal.addEventListener("abort", () => resolve());
      pool ??= new ScriptWorkerPool(workerAddress);
      const task = pool.runTask({
        api: ScriptingApi.Request,
        code,
        contextId: block.id,
        libCodeLineNumbers: linesBefore,
        globalScriptingObject: { ...page.work.globals },
      });
      this.taskId = task.taskId;
      task
        .then((_, message) => {
          this.receive(message);
          if (this.hasEnded && this.openRequests === 0) resolve();
        })
        .catch((_, error) => {
          this.show(errorText(error), MessageType.Error);
          resolve();
        });
    });
    signal.removeEventListener("abort", stop);
    this.flush();
  }

  private readonly stop = (): void => {
    if (this.stopping.signal.aborted) return;
    this.stopping.abort();
    pool?.stopTask(this.taskId);
    this.show("Stopped", MessageType.Warning);
  };

  /** With the service that also checks the block while it is written. */
  private readonly compile = async (text: string, library: string): Promise<CompiledScript> => {
    const service = await ScriptFile.of(this.block)?.service();
    type Compiler = { compileScript(text: string, library: string): Promise<CompiledScript> };
    return (service as unknown as Compiler).compileScript(text, library);
  };

  private receive({ api, ...message }: ScriptMessage): void {
    switch (api) {
      case ScriptingApi.Print:
        if (message.value !== undefined) this.print(String(message.value));
        break;
      case ScriptingApi.Done:
        this.openRequests--;
        break;
      case ScriptingApi.Result: {
        this.hasEnded = true;
        const { isError, result } = message;
        if (result && result !== "PENDING") {
          const text = String(result);
          // The last value is often a sum of all that was printed, and has room behind it.
          const room = isError ? text.length : Math.max(this.room, leastRoom);
          this.show(text.slice(0, room), isError ? MessageType.Error : MessageType.Info);
          if (text.length > room) this.show(leftOut, MessageType.Warning);
        }
        break;
      }
      case ScriptingApi.SetGlobalObjectProperty:
        this.page.work.globals[String(message.name)] = message.value;
        break;
      case ScriptingApi.Graph: {
        this.flush();
        const options = message.options as object;
        this.block.addResultData({ type: "graphData", options }, { resultId: "" });
        break;
      }
      case ScriptingApi.RunSql:
      case ScriptingApi.RunSqlIterative: {
        // Else the end of the script would take the worker away from its answer.
        pool?.retainTask(this.taskId);
        const isIterative = api === ScriptingApi.RunSqlIterative;
        this.openRequests++;
        void this.answer(String(message.code), message.params as unknown[], isIterative);
        break;
      }
      default:
        void answerRestRequest({ api, ...message }, this.page, this.block);
    }
  }

  private async answer(sql: string, params: unknown[] | undefined, isIterative: boolean) {
    const reply = (fields: object) =>
      pool?.continueTask(this.taskId, {
        ...{ api: ScriptingApi.Request, contextId: this.block.id, final: true },
        ...fields,
      });
    try {
      if (!isIterative) return reply({ result: await this.query(sql, params) });
      const replies = new SqlReplies();
      const summary = await this.query(sql, params, (packet) =>
        reply({ result: replies.read(packet, packet.result ?? {}), final: false }),
      );
      const last = { requestState: { type: "OK", msg: "" }, ...(summary as SqlExecutionResult) };
      reply({ result: replies.read(last, last) });
    } catch (error) {
      reply({ failure: errorText(error) });
    }
  }

  private async query(
    sql: string,
    params: unknown[] | undefined,
    onPacket?: (packet: ShellReply) => unknown,
  ): Promise<unknown> {
    const { connection, work } = this.page;
    const { backend, details } = connection;
    const { signal } = this.stopping;
    const isSqlite = details.dbType === "Sqlite";
    const values = isSqlite ? params?.map(asSqliteTime) : params;
    const records = new SqlRecords();
    return work.change(async () => {
      const { version = 0 } = details;
      const language = isSqlite ? ServiceLanguage.Sqlite : ServiceLanguage.Ostra;
      const dialect = { language, version, sqlMode: work.sqlMode };
      // Found out while the server works.
      const found = askLanguageWorker("queryType", dialect, { sql });
      const take: DataCallback = (packet) => {
        if (onPacket) onPacket(packet);
        else records.add(packet.result as SqlExecutionResult);
        return true;
      };
      const summary = await stoppable(backend, signal, () =>
        backend.execute(sql, values, undefined, take, undefined, true),
      );
      if (!summary) throw new Error("The connection is closed.");
      work.statementRan((await found).queryType);
      return onPacket ? summary : records.rows;
    }, signal);
  }

  /** Many small texts become one. */
  private print(text: string): void {
    // The script itself goes on: its work would else be half done.
    if (this.hasLeftOut) return;
    const { room } = this;
    if (room > 0) this.printed += text.slice(0, room) + (text.endsWith("\n") ? "" : "\n");
    this.room = Math.max(room - Math.max(text.length, leastRoom), 0);
    this.timer ??= setTimeout(() => this.flush(), 50);
    this.hasLeftOut = room === 0 || text.length > room;
    if (this.hasLeftOut) this.show(`${leftOut}\n`, MessageType.Warning);
  }

  private flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const content = this.printed;
    this.printed = "";
    if (content) this.addText(content, MessageType.Info);
  }

  private show(content: string, type: MessageType): void {
    this.flush();
    this.addText(content, type);
  }

  private addText(content: string, type: MessageType): void {
    const language = type === MessageType.Info ? undefined : "ansi";
    this.block.addText({ type, content, language });
  }
}

/** As CURRENT_TIMESTAMP writes it, so that both compare. */
const asSqliteTime = (value: unknown) =>
  value instanceof Date
    ? value
        .toISOString()
        .replace("T", " ")
        .replace(/(\.000)?Z$/, "")
    : value;
