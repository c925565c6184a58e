// The host lets this file alone turn text into code: keep its name.
import type { WorkerTaskMessage } from "../../../../../protocol/worker-messages";
import { Run } from "./run";
import type { RunMessage, SqlAnswer } from "./script-messages";

let current: Run | undefined;

self.addEventListener(
  "message",
  ({ data: { data, taskId } }: MessageEvent<WorkerTaskMessage<RunMessage | SqlAnswer>>) => {
    if ("code" in data) {
      current = new Run(taskId, data);
      void current.start();
    } else if ("final" in data) {
      current?.receive(data);
    }
  },
);

self.addEventListener("error", (event) => {
  event.preventDefault();
  void current?.fail(event.error);
});
self.addEventListener("unhandledrejection", (event) => {
  event.preventDefault();
  void current?.fail(event.reason);
});

// A worker that has closed itself would tell nobody.
self.close = () => {};
