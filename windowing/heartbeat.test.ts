import { expect, it, vi } from "vitest";
import { Heartbeat } from "./heartbeat";

it("takes a page for hanging that neither answers nor hears any keys for ten seconds", () => {
  vi.useFakeTimers();
  const hangs = vi.fn();
  const heartbeat = new Heartbeat(() => new Promise(() => {}), { hangs, answers: () => {} });
  void heartbeat.start();
  for (let second = 0; second < 30; second++) {
    vi.advanceTimersByTime(1000);
    heartbeat.noteLife();
  }
  expect(hangs).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10_000);
  expect(hangs).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
