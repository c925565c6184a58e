import { getHeapStatistics } from "node:v8";
import { parentPort, workerData } from "node:worker_threads";

// Runs the page's language worker, whose built file is the worker data, in a thread of Node: gives
// it the functions through which a worker of the page talks.
globalThis.self = {
  postMessage: (message) => parentPort.postMessage(message),
  addEventListener: (name, listener) => {
    parentPort.on(name, (data) => {
      if (data === "memory") parentPort.postMessage(getHeapStatistics().total_heap_size);
      else listener({ data });
    });
  },
};
await import(workerData);
