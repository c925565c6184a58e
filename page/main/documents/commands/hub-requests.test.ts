import { expect, it, vi } from "vitest";
import { hubRequests } from "./hub-requests";

it("opens a connection that somebody chose while the others were still being read", async () => {
  const open = vi.fn(async () => undefined);
  const requests = hubRequests({ opening: { open } } as never, {} as never, () => false);
  const connection = { details: { id: 1 } } as never;
  expect(await requests.openConnectionWorkspace!({ connection })).toBe(true);
  expect(open).toHaveBeenCalledWith({ id: 1 }, expect.anything());
});

it("opens no file of the menu bar behind a dialog", async () => {
  vi.stubGlobal("document", { querySelector: () => ({}) });
  const requests = hubRequests({ opening: {} } as never, {} as never, () => false);
  const resourceId = "desktopOpenSupportedFile 1";
  await requests.fileIsComing!({ resourceId });
  const file = [{ path: "a.sql", content: new Uint8Array() }] as never;
  expect(await requests.selectFile!({ resourceId, file })).toBe(true);
  vi.unstubAllGlobals();
});
