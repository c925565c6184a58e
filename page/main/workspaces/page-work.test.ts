import { expect, it, vi } from "vitest";
import { ResponseError } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { PageWork } from "./page-work";

it("opens a new session after any work has met the loss of the old one", async () => {
  const reconnect = vi.fn(async () => {});
  const connection = { details: {}, backend: { hasSession: true, reconnect } };
  const work = new PageWork(connection as unknown as ConnectionEntryImpl);
  const lost = new ResponseError({
    requestState: { type: "ERROR", msg: "Lost connection", code: 2013 },
  } as never);

  for (const failure of [lost, new Error("Not taken back", { cause: lost })]) {
    reconnect.mockClear();
    await expect(work.inTurn(() => Promise.reject(failure))).rejects.toBe(failure);
    expect(work.isLost).toBe(true);
    expect(await work.inTurn(async () => reconnect.mock.calls.length)).toBe(1);
    expect(work.isLost).toBe(false);
  }
});
