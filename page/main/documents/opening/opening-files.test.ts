import { expect, it, vi } from "vitest";
import { setUi, type UiLayer, ui } from "../../../base";
import type { Workplace } from "../workplace";
import { showFile } from "./opening-files";

it("says why a file cannot be opened", async () => {
  const showErrorMessage = vi.fn(async () => undefined);
  setUi({ ...ui, showErrorMessage } as UiLayer);
  const page = { tabs: [], connection: { details: { dbType: "Sqlite" } } };
  const add = () => Promise.reject(new Error("The notebook file is not valid JSON."));
  const workplace = {
    workspace: { details: {} },
    opening: { userPage: async () => page },
    documents: { opensFiles: () => true },
    add,
  } as unknown as Workplace;

  for (const bytes of [[123], [255]]) {
    expect(await showFile(workplace, "a.ostra-notebook", Uint8Array.from(bytes))).toBe(false);
  }
  expect(showErrorMessage.mock.calls).toEqual([
    ["The notebook file is not valid JSON."],
    ["This file is not in UTF-8: a.ostra-notebook"],
  ]);
});

it.each([
  ["stays when nobody else has written to it", "old", true, ["shown"]],
  ["gives way to what others have written, such as new results", "new", false, ["added", "closed"]],
  ["stays beside that with what is unsaved in it", "new", true, ["added"]],
])("opens a file again whose tab %s", async (_rule, fingerprint, isDirty, expected) => {
  const path = "a.ostra-notebook";
  const file = { fileName: path, fingerprint: "old" };
  const tabs = [{ document: { file, status: { isDirty } } }];
  const page = { tabs, connection: { details: { dbType: "Sqlite" } } };
  const done: string[] = [];
  const workplace = {
    workspace: { details: {} },
    opening: { userPage: async () => page },
    documents: { opensFiles: () => true },
    showPage: () => done.push("shown"),
    add: async () => done.push("added") && { document: {} },
    close: async () => done.push("closed"),
  } as unknown as Workplace;
  await showFile(workplace, path, new TextEncoder().encode("{}"), fingerprint);
  expect(done).toEqual(expected);
});
