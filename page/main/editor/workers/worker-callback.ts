export type ResultCallback<Reply> = (taskId: number, reply: Reply) => void;
export type ErrorCallback = (taskId: number, error: unknown) => void;

/**
 * Where the caller of a task says what to do with its replies. It reads like a promise, but a task
 * may have many replies: never `await` it.
 */
export class WorkerCallback<Reply> {
  private onResultCallback?: ResultCallback<Reply>;
  private onErrorCallback?: ErrorCallback;

  constructor(
    /** Known before the first reply, so that a silent task can be stopped. */
    readonly taskId: number,
    executor: (onResult: ResultCallback<Reply>, onError: ErrorCallback) => void,
  ) {
    executor(
      (taskId, reply) => this.onResultCallback?.(taskId, reply),
      (taskId, error) => this.onErrorCallback?.(taskId, error),
    );
  }

  // biome-ignore lint/suspicious/noThenProperty: the callers' chains read well, see above.
  then(callback: ResultCallback<Reply>): this {
    this.onResultCallback = callback;
    return this;
  }

  catch(callback: ErrorCallback): void {
    this.onErrorCallback = callback;
  }
}
