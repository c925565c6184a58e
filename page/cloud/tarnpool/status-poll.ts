import { poll } from "../../app/tasks/tasks";
import { errorText } from "../../base";
import type { TarnpoolState } from "./tarnpool-state";

const pollSeconds = 5;

const privilegesProbe = `SELECT * FROM INFORMATION_SCHEMA.TABLES WHERE TABLE_SCHEMA = 'ostra_tasks'
  AND (TABLE_NAME = 'task_i' OR TABLE_NAME = 'task_log_i') AND TABLE_TYPE = 'VIEW'`;

/** Keeps an eye on tables, tasks and memory while the page is shown. */
export class StatusPoll {
  private polling?: ReturnType<typeof poll>;
  private isFirst = true;
  private isShown = false;
  /** The backend leaves out what these tell to be unchanged. */
  private tables = { schema: "", hash: "" };
  private tasksHash?: string;

  constructor(private readonly state: TarnpoolState) {}

  begin(): void {
    this.isShown = true;
    const { schema, tables } = this.state.view;
    if (schema !== undefined || tables) void this.refresh();
  }

  end(): void {
    this.isShown = false;
    this.polling?.end();
  }

  /** Reads now. An answer that is still under way may be older than what has just been done: it is dropped. */
  async refresh(): Promise<void> {
    this.polling?.end();
    if (!this.isShown) return;
    const { refreshesItself } = this.state.view;
    this.polling = poll(refreshesItself ? pollSeconds : 0, this.read);
    await this.polling.now();
  }

  private readonly read = async (signal: AbortSignal): Promise<void> => {
    const { backend, view } = this.state;
    const { moduleSessionId } = backend;
    if (!moduleSessionId) return;
    const { memory, schema = "", tables } = view;
    let isReady = false;
    try {
      if (this.isFirst) {
        this.isFirst = false;
        isReady = (await backend.executeService(privilegesProbe))?.rows?.length === 2;
      }
      const { memoryStatus, tableStatus, taskStatus } = await backend.quor.getVeskGetTarnpoolStatus(
        moduleSessionId,
        schema || undefined,
        memory?.memoryUsed,
        memory?.memoryTotal,
        tables && this.tables.schema === schema ? this.tables.hash : undefined,
        view.tasks && this.tasksHash,
      );
      if (signal.aborted) return;
      if (tableStatus) this.tables = { schema, hash: tableStatus.hash };
      if (taskStatus) this.tasksHash = taskStatus.hash;
      const news = {
        ...(memoryStatus && { memory: memoryStatus }),
        ...(tableStatus && { tables: tableStatus.tables }),
        ...(taskStatus && { tasks: taskStatus.tasks }),
        ...(view.statusError && { statusError: undefined }),
      };
      // Most of the time nothing has happened, and nothing needs to be drawn.
      if (Object.keys(news).length > 0) this.state.change(news);
    } catch (error) {
      if (signal.aborted) return;
      const advice =
        ".\nPlease ensure your Ostra user account as the required privileges assigned.";
      this.state.change({ statusError: errorText(error) + (isReady ? advice : "") });
    }
  };
}
