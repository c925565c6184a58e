import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { WorkerTaskMessage } from "../../../../protocol/worker-messages";
import { registerSettingsSource, setUi, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import { WorkerPool } from "./worker-pool";

const settings: Record<string, number> = {};
registerSettingsSource({
  get: <T>(path: string, value: T) => (settings[path] as T | undefined) ?? value,
});

/** A worker that writes down what it is sent, and answers when the test says so. */
class FakeWorker extends EventTarget {
  readonly received: WorkerTaskMessage<{ api?: string }>[] = [];
  isTerminated = false;

  postMessage(message: WorkerTaskMessage): void {
    this.received.push(structuredClone(message));
  }

  reply(data: object): void {
    const { taskId } = this.received.at(-1)!;
    this.dispatchEvent(new MessageEvent("message", { data: { taskId, data } }));
  }

  die(): void {
    this.dispatchEvent(Object.assign(new Event("error"), { message: "out of memory" }));
  }

  terminate(): void {
    this.isTerminated = true;
  }
}

class FakePool extends WorkerPool<{ final?: boolean; error?: unknown; text?: string }> {
  static workers: FakeWorker[] = [];

  protected override createNewWorker(): Worker {
    const worker = new FakeWorker();
    FakePool.workers.push(worker);
    return worker as unknown as Worker;
  }
}

const living = () => FakePool.workers.filter((worker) => !worker.isTerminated);

let pool: FakePool;
let heard: string[];

function start(name: string): void {
  pool
    .runTask({ name })
    .then((_, { text }) => heard.push(`${name}: ${text}`))
    .catch((_, error) => heard.push(`${name} failed: ${error}`));
}

beforeEach(() => {
  vi.useFakeTimers();
  setUi({ ...ui, showErrorMessage: async () => undefined });
  Object.assign(settings, { "workers.minWorkerCount": 1, "workers.maxWorkerCount": 2 });
  FakePool.workers = [];
  heard = [];
  pool = new FakePool();
});

afterEach(() => {
  pool.dispose();
  expect(living()).toEqual([]);
  vi.useRealTimers();
});

it("gives a task all its replies, and its worker to the next one after the last", () => {
  for (const name of ["a", "b", "c"]) start(name);
  const [first, second] = living();
  first.reply({ text: "1" });
  first.reply({ text: "2", final: true });
  first.reply({ text: "3", final: true });
  second.reply({ error: "no", final: true });
  expect(heard).toEqual(["a: 1", "a: 2", "c: 3", "b failed: no"]);
  expect(first.received.map(({ taskId, data }) => [taskId, data.api])).toEqual([
    [0, undefined],
    [0, "cleanup"],
    [2, undefined],
    [2, "cleanup"],
  ]);
  expect(living()).toHaveLength(2);
});

it("keeps a retained task until it is released", () => {
  start("a");
  const [worker] = living();
  expect(pool.retainTask(0)).toBe(true);
  worker.reply({ text: "ask", final: true });
  pool.continueTask(0, { answer: 1 });
  expect(worker.received.at(-1)).toEqual({ taskId: 0, data: { answer: 1 } });
  worker.reply({ text: "done", final: true });
  expect([pool.releaseTask(0), heard]).toEqual([false, ["a: ask", "a: done"]]);
});

it("loses no worker to a hundred that die or to requests that cannot be sent", async () => {
  for (let i = 0; i < 100; i++) {
    start("a");
    living()
      .find((worker) => worker.received.length > 0)!
      .die();
    pool.runTask({ notToBeSent: () => 0 }).catch(() => heard.push("not sent"));
    await Promise.resolve();
  }
  expect(new Set(heard)).toEqual(
    new Set(["a failed: Worker error encountered: out of memory", "not sent"]),
  );
  expect([heard.length, living().length]).toEqual([200, 1]);
  start("b");
  living()[0].reply({ text: "1", final: true });
  expect(heard.at(-1)).toBe("b: 1");
});

it("frees the worker of a task once, however often its messages cannot be sent", async () => {
  start("a");
  pool.continueTask(0, { notToBeSent: () => 0 });
  pool.continueTask(0, { notToBeSent: () => 0 });
  await Promise.resolve();
  for (const name of ["b", "c"]) start(name);
  expect(living().map(({ received }) => received.at(-1)?.taskId)).toEqual([1, 2]);
});

it("refuses a task when too many wait", async () => {
  settings["workers.maxPendingTaskCount"] = 1;
  await requisitions.execute("settingsChanged", { key: "workers.maxPendingTaskCount", value: 1 });
  for (const name of ["a", "b", "c"]) start(name);
  expect(() => start("d")).toThrow("Reached maximum number of pending tasks in worker pool");
});

it("ends one surplus idle worker at a time", () => {
  start("a");
  start("b");
  for (const worker of living()) worker.reply({ final: true });
  vi.advanceTimersByTime(60_000);
  expect(living()).toHaveLength(1);
  vi.advanceTimersByTime(120_000);
  expect(living()).toHaveLength(1);
});

it("takes no answer from a worker that has another task", () => {
  start("a");
  start("b");
  const [first, second] = living();
  const data = { text: "not mine" };
  const { taskId } = first.received[0];
  second.dispatchEvent(new MessageEvent("message", { data: { taskId, data } }));
  first.reply({ text: "1" });
  expect(heard).toEqual(["a: 1"]);
});
