import { randomUUID } from "node:crypto";
import type { WorkingSession } from "../../sessions/working-session";

/** For how long a result waits for whoever has started the task. */
const keepTime = 10 * 60_000;

interface Task {
  path: string;
  /** Who has started it. Nobody else sees it. */
  userId?: string;
  status: "SCHEDULED" | "RUNNING" | "COMPLETED" | "ERROR" | "CANCELLED";
  message: string;
  data?: unknown;
  session?: WorkingSession;
}

/** Routines that nobody waits for. */
export class Tasks {
  private readonly all = new Map<string, Task>();

  start(
    path: string,
    userId: string | undefined,
    run: (began: (session: WorkingSession) => void) => Promise<Record<string, unknown>>,
  ): object {
    const taskId = randomUUID();
    const task: Task = {
      path,
      userId,
      status: "SCHEDULED",
      message: "The task waits for its turn.",
    };
    this.all.set(taskId, task);
    const began = (session: WorkingSession) => {
      if (task.status === "CANCELLED") throw new Error(task.message);
      Object.assign(task, { session, status: "RUNNING", message: "The task is running." });
    };
    run(began)
      .then((data) => ({ status: "COMPLETED", message: "The task has ended.", data }))
      .catch((error: Error) => ({ status: "ERROR", message: error.message }))
      .then((end) => {
        if (task.status !== "CANCELLED") Object.assign(task, end);
        task.session = undefined;
        setTimeout(() => this.all.delete(taskId), keepTime).unref();
      });
    return { taskId, message: task.message, statusUrl: `${path}/${taskId}` };
  }

  status(path: string, id: string, userId?: string): object | undefined {
    const task = this.find(path, id, userId);
    if (!task) return undefined;
    const { data, message, status } = task;
    return { status, message, progress: status === "COMPLETED" ? 100 : 0, data };
  }

  async kill(path: string, id: string, userId?: string): Promise<boolean> {
    const task = this.find(path, id, userId);
    if (!task) return false;
    if (task.status !== "SCHEDULED" && task.status !== "RUNNING") return true;
    Object.assign(task, { status: "CANCELLED", message: "The task has been cancelled." });
    await task.session?.stopStatement();
    return true;
  }

  private find(path: string, id: string, userId?: string): Task | undefined {
    const task = this.all.get(id);
    return task?.path === path && task.userId === userId ? task : undefined;
  }
}
