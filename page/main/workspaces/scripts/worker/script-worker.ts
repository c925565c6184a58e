// The host lets this file alone turn text into code: keep its name.
import type { WorkerTaskMessage } from "../../../../../protocol/worker-messages";
import { Run } from "./run";
import type { RunMessage, SqlAnswer } from "./script-messages";

let current: Run | undefined;

const receive = ({
  data: message,
  ports: [line],
}: MessageEvent<WorkerTaskMessage<RunMessage | SqlAnswer> | undefined>) => {
  // The page's own line, which leads past whoever has started this worker.
  if (line) line.onmessage = receive;
  if (!message) return;
  const { data, taskId } = message;
  if ("code" in data) {
    current = new Run(taskId, data);
    void current.start();
  } else if ("final" in data) {
    current?.receive(data);
  }
};
self.addEventListener("message", receive);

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
