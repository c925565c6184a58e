import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { JobRequest } from "./hub-events";
import { RequisitionHub } from "./requisition-hub";
import { Semaphore } from "./semaphore";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it("starts all handlers, the newest first, before it waits for any", async () => {
  const hub = new RequisitionHub();
  const calls: string[] = [];
  const handler = (name: string, answer: boolean) => async () => {
    calls.push(name);
    await Promise.resolve();
    calls.push(`${name} done`);
    return answer;
  };
  const first = handler("first", true);
  hub.register("showAbout", first);
  hub.register("showAbout", handler("second", false));
  hub.register("showAbout", first);
  expect(await hub.execute("showAbout")).toBe(true);
  expect(calls).toEqual(["second", "first", "second done", "first done"]);
  expect(await hub.execute("showError", "nobody listens")).toBe(false);
});

it("offers an event of a job until it is taken, and drops the rest of a job nobody wants", async () => {
  const hub = new RequisitionHub();
  const taken: unknown[] = [];
  let isReady = false;
  hub.register("showPage", (page) => isReady && taken.push(page) > 0);
  hub.register("editConnection", (id) => taken.push(id) > 0);
  const job = (requestType: string, parameter: unknown) =>
    ({ requestType, parameter }) as JobRequest;
  await hub.execute("job", [job("showPage", "a"), job("editConnection", 1)]);
  await hub.execute("job", [job("openSession", 2), job("editConnection", 3)]);
  await hub.execute("job", [job("editConnection", 4)]);

  await vi.advanceTimersByTimeAsync(1000);
  expect(taken).toEqual([]);
  isReady = true;
  await vi.advanceTimersByTimeAsync(1000);
  expect(taken).toEqual(["a", 1]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(taken).toEqual(["a", 1, 4]);
  expect(vi.getTimerCount()).toBe(0);
});

it("wakes the one who waited last, and stays signalled when nobody waits", async () => {
  const semaphore = new Semaphore<string>();
  const waiting = [semaphore.wait(), semaphore.wait(), semaphore.wait(100)];
  semaphore.notify("last");
  expect(await waiting[2]).toBe("last");
  const late = semaphore.wait(100);
  await vi.advanceTimersByTimeAsync(100);
  expect(await late).toBe(false);
  semaphore.notifyAll("all");
  expect(await Promise.all([...waiting.slice(0, 2), semaphore.wait()])).toEqual([
    "all",
    "all",
    true,
  ]);
});
