import { expect, it, vi } from "vitest";
import { ui } from "../../../base";
import { signalStop, stoppable } from "./stoppable";

it("says once for each stop that the statement goes on", async () => {
  const complain = vi.spyOn(ui, "showErrorMessage").mockResolvedValue(undefined);
  const killQuery = vi.fn(() => Promise.reject(new Error("It goes on.")));
  const stopping = new AbortController();
  await stoppable({ killQuery }, stopping.signal, async () => {
    for (const time of [1, 2]) {
      signalStop(stopping);
      // Nobody has answered the first one yet.
      signalStop(stopping);
      await new Promise(setImmediate);
      expect(complain).toHaveBeenCalledTimes(time);
    }
  });
});
