import { expect, it, vi } from "vitest";
import { EntityType } from "../../../app";
import { ui } from "../../../base";
import type { ConnectionPage, DocumentTab } from "../open-document";
import { textPlaces } from "./text-places";
import { UnsavedTexts } from "./unsaved-texts";

it("tells once that texts cannot be kept, and keeps them when there is room again", async () => {
  const warn = vi.spyOn(ui, "showWarningMessage").mockResolvedValue(undefined);
  const write = vi.spyOn(textPlaces, "write").mockRejectedValue(new Error("The disk is full."));
  const texts = new UnsavedTexts(async () => true);
  const file = { version: 2, savedVersion: 1, content: () => "SELECT 1" };
  const entry = { id: "1", caption: "Script", type: EntityType.Script };
  const tab = { document: { file }, entry } as unknown as DocumentTab;
  texts.note(tab, { connection: { details: { id: 1 } } } as ConnectionPage);
  await expect.poll(() => write.mock.calls.length).toBeGreaterThan(1);
  expect(warn).toHaveBeenCalledOnce();

  write.mockRestore();
  const kept = async () => [...(await textPlaces.readAll<{ content: unknown }>()).values()];
  await expect.poll(kept).toMatchObject([{ content: { text: "SELECT 1" } }]);
  await texts.close([tab]);
  expect(await kept()).toEqual([]);
});

it("brings a long text back that was copied part by part", async () => {
  const file = {
    version: 2,
    savedVersion: 1,
    content: () => "",
    copy: async () => new Blob(["ü"]),
  };
  const entry = { id: "2", caption: "Dump", type: EntityType.Script };
  const tab = { document: { file }, entry } as unknown as DocumentTab;
  const page = { connection: { details: { id: 1 } }, tabs: [] } as unknown as ConnectionPage;
  const texts = new UnsavedTexts(async () => true);
  texts.note(tab, page);
  await expect.poll(async () => (await textPlaces.readAll()).size).toBe(1);
  const [place, text] = [...(await textPlaces.readAll())][0];
  // As if its window had gone.
  await textPlaces.write(place, { ...text, owner: "gone" });
  const open = vi.fn(async () => ({ document: { file }, changed() {} }) as unknown as DocumentTab);
  const next = new UnsavedTexts(async () => true);
  await next.reopen(page, open);
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ content: { text: "ü" } }));
  await next.forget();
});
