/** A message between one of the page's worker pools and a background worker, both ways. */
export interface WorkerTaskMessage<Data = object> {
  /** The task it belongs to, numbered by the pool. */
  taskId: number;
  data: Data;
}
