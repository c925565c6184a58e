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
