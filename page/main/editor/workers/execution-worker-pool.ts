import { WorkerPool, type WorkerReply } from "./worker-pool";

/** The workers that run the scripts of notebooks. Built with the address of their script. */
export class ExecutionWorkerPool<
  Reply extends WorkerReply = WorkerReply,
> extends WorkerPool<Reply> {
  private static workerCount = 0;

  protected override createNewWorker(): Worker {
    const worker = new Worker(this.workerAddress, { type: "module" });
    return Object.assign(worker, { id: `ew${ExecutionWorkerPool.workerCount++}` });
  }

  /** What a script leaves behind, names, timers or a broken `JSON`, goes with its worker. */
  protected override renew(worker: Worker): Worker {
    worker.terminate();
    return this.setupNewWorker();
  }
}
