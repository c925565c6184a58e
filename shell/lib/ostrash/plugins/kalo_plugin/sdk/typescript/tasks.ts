import { KaloJSON } from "./exact-json";
import type { IKaloProcedureResult, IKaloRoutineMetadata } from "./records";
import { sendWrite } from "./requests";
import type { KaloBaseSchema } from "./service";
import { encodedPath } from "./session";

export interface IKaloTaskStartOptions {
  /** Milliseconds from one look at the task to the next. */
  refreshRate?: number;
  /** Milliseconds after which nobody waits any longer. */
  timeout?: number;
}

export interface IKaloTaskRunOptions<Status = unknown> extends IKaloTaskStartOptions {
  progress?(report: IKaloRunningReport<Status>): Promise<void>;
}

export interface IKaloTaskOptions<Status = unknown>
  extends IKaloTaskRunOptions<Status>,
    IKaloRoutineMetadata {
  routineType: "FUNCTION" | "PROCEDURE";
}

export interface IKaloTaskStartResponse {
  taskId: string;
  message: string;
  statusUrl: string;
}

export interface IKaloTaskStatusUpdateResponse {
  /** The result once the task is completed, before that what it tells of its work. */
  data: unknown;
  status: string;
  message: string;
  progress: number;
}

export interface IKaloRunningReport<Status> {
  status: "RUNNING";
  data: Status;
  message: string;
  progress: number;
}

export type IKaloTaskReport<Status, Result> =
  | IKaloRunningReport<Status>
  | { status: "COMPLETED"; data: Result; message: string }
  | { status: "SCHEDULED" | "ERROR" | "CANCELLED" | "TIMEOUT"; message: string };

const defaultRefreshRate = 2000;

/** Has the service begin a routine without waiting for its end. */
export class KaloBaseTaskStart {
  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    private readonly parameters?: object,
    { refreshRate = defaultRefreshRate }: IKaloTaskStartOptions = {},
  ) {
    if (typeof refreshRate !== "number" || !(refreshRate >= 500)) {
      throw new Error("Refresh rate needs to be a number greater than or equal to 500ms.");
    }
  }

  async submit(): Promise<IKaloTaskStartResponse> {
    const { parameters, requestPath, schema } = this;
    const request = { path: requestPath, body: parameters, errorMsg: "Failed to start task." };
    return (await sendWrite(schema, request)) as unknown as IKaloTaskStartResponse;
  }
}

/** A routine that the service works on. */
export class KaloTask<Status, Result> {
  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    readonly id: string,
    readonly options: IKaloTaskOptions<Status> = {
      refreshRate: defaultRefreshRate,
      routineType: "FUNCTION",
    },
  ) {}

  async kill(): Promise<void> {
    const input = `${encodedPath(this.schema.requestPath, this.requestPath)}/${this.id}`;
    const errorMsg = "Failed to kill the task.";
    await this.schema.service.session.doFetch({ input, errorMsg, method: "DELETE" });
  }

  async *watch(): AsyncGenerator<IKaloTaskReport<Status, Result>, void, undefined> {
    yield* new KaloBaseTaskWatch(this.schema, this.requestPath, this).submit();
  }
}

/** Tells of a task until it has ended. */
export class KaloBaseTaskWatch<Status, Result> {
  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    protected readonly task: KaloTask<Status, Result>,
  ) {}

  async *submit(): AsyncGenerator<IKaloTaskReport<Status, Result>, void, undefined> {
    const { progress, refreshRate = defaultRefreshRate, timeout } = this.task.options;
    const start = Date.now();
    for (let isLate = false; ; ) {
      if (!isLate && timeout !== undefined && Date.now() - start > timeout) {
        isLate = true;
        const message = `The timeout of ${timeout} ms has been exceeded.`;
        yield { status: "TIMEOUT", message };
      }
      const report = await this.report();
      if (isRunning(report)) await progress?.(report);
      yield report;
      if (isFinal(report)) return;
      await new Promise((resolve) => setTimeout(resolve, refreshRate));
    }
  }

  private async report(): Promise<IKaloTaskReport<Status, Result>> {
    const { id, options } = this.task;
    const input = `${encodedPath(this.schema.requestPath, this.requestPath)}/${id}`;
    const errorMsg = "Failed to retrieve the task status report.";
    const response = await this.schema.service.session.doFetch(input, errorMsg);
    const reply = KaloJSON.parse(await response.text(), options) as IKaloTaskStatusUpdateResponse;
    const { data, message, status } = reply;
    if (status === "SCHEDULED" || status === "ERROR" || status === "CANCELLED") {
      return { status, message };
    }
    if (status !== "COMPLETED") return reply as IKaloRunningReport<Status>;
    // A procedure that ran as a task hands back no result sets.
    const result: IKaloProcedureResult<unknown, never> = { outParameters: data, resultSets: [] };
    return {
      status,
      message,
      data: (options.routineType === "FUNCTION" ? data : result) as Result,
    };
  }
}

/** Waits for a task's result. */
export class KaloBaseTaskRun<Status, Result> extends KaloBaseTaskWatch<Status, Result> {
  async execute(): Promise<Result> {
    for await (const report of this.submit()) {
      if (report.status === "COMPLETED") return report.data;
      if (report.status === "TIMEOUT") await this.task.kill();
      if (report.status !== "SCHEDULED" && !isRunning(report)) throw new Error(report.message);
    }
    throw new Error("The task has ended without a result.");
  }
}

const otherStates = ["SCHEDULED", "COMPLETED", "ERROR", "CANCELLED", "TIMEOUT"];

/** In whatever words the service says so. */
function isRunning<Status>(
  report: IKaloTaskReport<Status, unknown>,
): report is IKaloRunningReport<Status> {
  return !otherStates.includes(report.status);
}

function isFinal({ status }: IKaloTaskReport<unknown, unknown>): boolean {
  return status === "COMPLETED" || status === "ERROR" || status === "CANCELLED";
}
