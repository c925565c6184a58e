import type { WorkerTaskMessage } from "../../../../protocol/worker-messages";
import { Lifetime, readSetting, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import { type ErrorCallback, type ResultCallback, WorkerCallback } from "./worker-callback";

/** What a pool reads of a reply. */
export interface WorkerReply {
  error?: unknown;
  /** Whether it is the last one of its task. */
  final?: boolean;
}

interface WorkerTask<Reply> {
  taskId: number;
  /** The task ends when nobody holds it any more. */
  refCount: number;
  onResult: ResultCallback<Reply>;
  onError: ErrorCallback;
  data: object;
  assignedWorker?: Worker;
}

const settingsKeys = {
  minWorkerCount: "workers.minWorkerCount",
  maxWorkerCount: "workers.maxWorkerCount",
  maxPendingTaskCount: "workers.maxPendingTaskCount",
  removeIdleTime: "workers.removeIdleTime",
};

/**
 * Hands tasks to background workers, one to each at a time. A task is a conversation: it can get
 * many replies, and further messages.
 */
export abstract class WorkerPool<Reply extends WorkerReply = WorkerReply> {
  private nextTaskId = 0;
  /** The one that has been idle longest comes first. */
  private readonly idleWorkers: Worker[] = [];
  private readonly runningTasks = new Map<number, WorkerTask<Reply>>();
  private readonly pendingTasks: WorkerTask<Reply>[] = [];
  private minWorkerCount = 0;
  private maxWorkerCount = 0;
  private maxPendingTaskCount = 0;
  private timer?: ReturnType<typeof setInterval>;

  private readonly lifetime = new Lifetime();

  /** The workers' script, where the pool's owner knows it. */
  constructor(protected readonly workerAddress: string | URL = "") {
    this.setup();
    this.lifetime.own(requisitions.register("settingsChanged", this.settingsChanged));
  }

  protected abstract createNewWorker(): Worker;

  /** Throws when too many tasks wait already. */
  runTask(data: object): WorkerCallback<Reply> {
    const taskId = this.nextTaskId++;
    return new WorkerCallback(taskId, (onResult, onError) => {
      this.scheduleTask({ taskId, refCount: 1, onResult, onError, data });
    });
  }

  /** Sends a further message to the worker of a running task. */
  continueTask(taskId: number, data: object): void {
    const task = this.runningTasks.get(taskId);
    if (!task) return;
    task.data = data;
    this.post(task);
  }

  /** Keeps a task running beyond its worker's final reply, until it is released once more. */
  retainTask(taskId: number): boolean {
    const task = this.runningTasks.get(taskId);
    if (task) task.refCount++;
    return task !== undefined;
  }

  releaseTask(taskId: number): boolean {
    const task = this.runningTasks.get(taskId);
    if (!task) return false;
    if (--task.refCount <= 0) this.endTask(task);
    return true;
  }

  /** Ends a task at once, with its worker: a loop without end hears no message. */
  stopTask(taskId: number): void {
    const waiting = this.pendingTasks.findIndex((task) => task.taskId === taskId);
    if (waiting >= 0) this.pendingTasks.splice(waiting, 1);
    const worker = this.runningTasks.get(taskId)?.assignedWorker;
    if (!worker) return;
    this.runningTasks.delete(taskId);
    worker.terminate();
    this.employ(this.setupNewWorker());
  }

  dispose(): void {
    clearInterval(this.timer);
    this.lifetime.end();
    const busy = [...this.runningTasks.values()].map((task) => task.assignedWorker!);
    for (const worker of [...this.idleWorkers.splice(0), ...busy]) worker.terminate();
    this.runningTasks.clear();
    this.pendingTasks.length = 0;
  }

  private setup(): void {
    this.maxWorkerCount = Math.max(readSetting(settingsKeys.maxWorkerCount, 10), 1);
    const minWorkerCount = readSetting(settingsKeys.minWorkerCount, 3);
    this.minWorkerCount = Math.max(Math.min(minWorkerCount, this.maxWorkerCount), 1);
    this.maxPendingTaskCount = readSetting(settingsKeys.maxPendingTaskCount, 1000);
    while (this.idleWorkers.length < this.minWorkerCount) {
      this.idleWorkers.push(this.setupNewWorker());
    }

    clearInterval(this.timer);
    const removeIdleTime = readSetting(settingsKeys.removeIdleTime, 60);
    if (removeIdleTime > 0) this.timer = setInterval(this.trimIdleWorkers, removeIdleTime * 1000);
  }

  private readonly settingsChanged = async (change?: { key: string }): Promise<boolean> => {
    const concernsPool = Object.values(settingsKeys).includes(change?.key ?? "");
    if (concernsPool) this.setup();
    return concernsPool;
  };

  private readonly trimIdleWorkers = (): void => {
    if (this.idleWorkers.length > this.minWorkerCount) this.idleWorkers.shift()?.terminate();
  };

  protected setupNewWorker(): Worker {
    const worker = this.createNewWorker();
    worker.addEventListener("message", this.handleWorkerMessage);
    worker.addEventListener("error", (event) => this.replaceWorker(worker, event.message));
    worker.addEventListener("messageerror", () => this.replaceWorker(worker, "unreadable reply"));
    return worker;
  }

  private scheduleTask(task: WorkerTask<Reply>): void {
    const isBusy = this.idleWorkers.length === 0 && this.runningTasks.size >= this.maxWorkerCount;
    if (!isBusy) {
      // The one that has worked last knows most: what it has loaded and learned serves the next task.
      this.startTask(task, this.idleWorkers.pop() ?? this.setupNewWorker());
    } else if (this.pendingTasks.length < this.maxPendingTaskCount) {
      this.pendingTasks.push(task);
    } else {
      throw new Error("Reached maximum number of pending tasks in worker pool");
    }
  }

  private startTask(task: WorkerTask<Reply>, worker: Worker): void {
    task.assignedWorker = worker;
    this.runningTasks.set(task.taskId, task);
    this.post(task);
  }

  private post(task: WorkerTask<Reply>): void {
    const { taskId, data } = task;
    try {
      task.assignedWorker!.postMessage({ taskId, data });
    } catch (error) {
      // The request cannot be copied. The caller hears of it once its callbacks are in place.
      queueMicrotask(() => {
        this.endTask(task);
        task.onError(taskId, error);
      });
    }
  }

  private endTask({ taskId, assignedWorker }: WorkerTask<Reply>): void {
    if (!this.runningTasks.delete(taskId)) return;
    assignedWorker!.postMessage({ taskId, data: { api: "cleanup" } });
    this.employ(this.renew(assignedWorker!));
  }

  /** What serves the next task after one has ended. */
  protected renew(worker: Worker): Worker {
    return worker;
  }

  /** Gives a free worker the next task that waits, if any. */
  private employ(worker: Worker): void {
    const next = this.pendingTasks.shift();
    if (next) this.startTask(next, worker);
    else this.idleWorkers.push(worker);
  }

  private readonly handleWorkerMessage = (event: MessageEvent<WorkerTaskMessage<Reply>>): void => {
    const { taskId, data } = event.data;
    const task = this.runningTasks.get(taskId);
    // A script could speak for the task of another worker.
    if (task?.assignedWorker !== event.target) return;
    try {
      if (data.error) task.onError(taskId, data.error);
      else task.onResult(taskId, data);
    } finally {
      if (data.final) this.releaseTask(taskId);
    }
  };

  /** A worker that has failed answers no more: its task ends with the error. */
  private replaceWorker(worker: Worker, reason: string): void {
    worker.terminate();
    const message = `Worker error encountered: ${reason}`;
    void ui.showErrorMessage(message);

    const task = [...this.runningTasks.values()].find((each) => each.assignedWorker === worker);
    if (!task) {
      // One that fails while idle may not even load. The next task starts another.
      const index = this.idleWorkers.indexOf(worker);
      if (index >= 0) this.idleWorkers.splice(index, 1);
      return;
    }
    this.runningTasks.delete(task.taskId);
    try {
      task.onError(task.taskId, message);
    } finally {
      if (this.pendingTasks.length > 0 || this.idleWorkers.length < this.minWorkerCount) {
        this.employ(this.setupNewWorker());
      }
    }
  }
}
