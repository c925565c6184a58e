import { afterEach, beforeEach, expect, it, vi } from "vitest";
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
