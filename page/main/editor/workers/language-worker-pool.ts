import { WorkerPool, type WorkerReply } from "./worker-pool";

/** The workers that read SQL for the code editors. */
export class LanguageWorkerPool<Reply extends WorkerReply = WorkerReply> extends WorkerPool<Reply> {
  private static workerCount = 0;

  protected override createNewWorker(): Worker {
    // The build finds the worker's file by this very form.
    const worker = new Worker(new URL("../../../parsing/language-worker.ts", import.meta.url), {
      type: "module",
    });
    return Object.assign(worker, { id: `lw${LanguageWorkerPool.workerCount++}` });
  }
}
