import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setUi, type UiLayer } from "../../base";
import { poll, runTask } from "./tasks";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("shows a failure once, and nothing of what was cancelled", async () => {
  const showErrorMessage = vi.fn();
  setUi({ showErrorMessage } as unknown as UiLayer);
  const cancel = new AbortController();
  const fail = async () => {
    throw new Error("no such table");
  };
  expect(await runTask("The list failed", fail)).toBeUndefined();
  expect(showErrorMessage.mock.calls).toEqual([["The list failed: no such table"]]);
  cancel.abort();
  await runTask("The list failed", fail, cancel);
  expect(showErrorMessage).toHaveBeenCalledTimes(1);
});

it("never reads twice at a time, and once more for all who ask meanwhile", async () => {
  const readings: Array<() => void> = [];
  const polling = poll(5, () => new Promise((resolve) => void readings.push(resolve)));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(readings).toHaveLength(1);
  const asked = [polling.now(), polling.now()];
  readings[0]();
  await vi.advanceTimersByTimeAsync(1000);
  expect(readings).toHaveLength(2);
  readings[1]();
  await Promise.all(asked);
  await vi.advanceTimersByTimeAsync(4000);
  expect(readings).toHaveLength(3);
  polling.end();
  readings[2]();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(readings).toHaveLength(3);
});

it("tells a reading that somebody has asked for from one whose time has come", async () => {
  const seen: boolean[] = [];
  const polling = poll(5, async (_signal, isRepeated) => void seen.push(isRepeated));
  await vi.advanceTimersByTimeAsync(6000);
  await polling.now();
  polling.end();
  expect(seen).toEqual([false, true, false]);
});
