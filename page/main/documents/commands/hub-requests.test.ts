import { expect, it, vi } from "vitest";
import { hubRequests } from "./hub-requests";

it("opens a connection that somebody chose while the others were still being read", async () => {
  const open = vi.fn(async () => undefined);
  const requests = hubRequests({ opening: { open } } as never, {} as never, () => false);
  const connection = { details: { id: 1 } } as never;
  expect(await requests.openConnectionWorkspace!({ connection })).toBe(true);
  expect(open).toHaveBeenCalledWith({ id: 1 }, expect.anything());
});
