import { afterEach, expect, it, vi } from "vitest";
import { DataModel } from "./data-model";

afterEach(() => vi.useRealTimers());

it("announces what long work changes once a second, and at its end whatever that is", async () => {
  vi.useFakeTimers({ toFake: ["performance"] });
  const model = new DataModel<string>();
  const announced: unknown[] = [];
  model.subscribe((changes) => announced.push(changes.map(({ entry }) => entry)));
  const work = model.changeEach(["a", "b", "c", "d", "e"], async (entry, changes) => {
    if (entry === "e") throw new Error("No.");
    vi.advanceTimersByTime(400);
    changes.push({ action: "add", entry });
  });
  await expect(work).rejects.toThrow("No.");
  expect(announced).toEqual([["a", "b", "c"], ["d"]]);
});
