import { afterEach, expect, it, vi } from "vitest";
import { keysAtRest } from "./waiting";

afterEach(() => void vi.useRealTimers());

it("waits for who types on", async () => {
  vi.useFakeTimers();
  const isAtRest = vi.fn();
  void keysAtRest().then(isAtRest);
  for (let i = 0; i < 3; i++) {
    await vi.advanceTimersByTimeAsync(600);
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", bubbles: true }));
  }
  expect(isAtRest).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(700);
  expect(isAtRest).toHaveBeenCalled();
});
