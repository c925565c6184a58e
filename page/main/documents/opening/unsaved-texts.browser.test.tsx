import { expect, it, vi } from "vitest";
import { EntityType } from "../../../app";
import { ui } from "../../../base";
import type { ConnectionPage, DocumentTab } from "../open-document";
import { textPlaces } from "./text-places";
import { UnsavedTexts } from "./unsaved-texts";

/** Other tests leave texts in the same browser. */
const connectionId = 4711;
const kept = async () =>
  [...(await textPlaces.readAll<{ id: string; connectionId: number }>())]
    .filter(([, text]) => text.connectionId === connectionId)
    .sort(([, one], [, other]) => one.id.localeCompare(other.id));

it("tells once that there is no room for a text, and keeps it when there is", async () => {
  const warn = vi.spyOn(ui, "showWarningMessage").mockResolvedValue(undefined);
  const { write } = textPlaces;
  const refuse = vi.spyOn(textPlaces, "write").mockImplementation((place, text) => {
    const isLong = "id" in text && text.id === "long";
    return isLong ? Promise.reject(new Error("The disk is full.")) : write(place, text);
  });
  const texts = new UnsavedTexts(async () => "Shop");
  const page = { connection: { details: { id: connectionId } } } as ConnectionPage;
  const script = (id: string) => {
    const file = { version: 2, savedVersion: 1, content: () => id };
    const entry = { id, caption: "Script", type: EntityType.Script };
    return { document: { file }, entry } as unknown as DocumentTab;
  };
  const tabs = [script("long"), script("short")];
  for (const tab of tabs) texts.note(tab, page);
  await expect.poll(() => refuse.mock.calls.length).toBeGreaterThan(3);
  expect(warn).toHaveBeenCalledOnce();

  refuse.mockRestore();
  const ids = async () => (await kept()).map(([, { id }]) => id);
  await expect.poll(ids).toEqual(["long", "short"]);
  await texts.close(tabs);
  expect(await ids()).toEqual([]);
});

it("brings a long text back that was copied part by part, and tells where", async () => {
  const file = {
    version: 2,
    savedVersion: 1,
    content: () => "",
    copy: async () => new Blob(["ü"]),
  };
  const entry = { id: "2", caption: "Dump", type: EntityType.Script };
  const tab = { document: { file }, entry } as unknown as DocumentTab;
  const details = { id: connectionId };
  const page = { connection: { details }, tabs: [] } as unknown as ConnectionPage;
  const texts = new UnsavedTexts(async () => "Shop");
  texts.note(tab, page);
  await expect.poll(kept).toHaveLength(1);
  const [[place, text]] = await kept();
  // As if its window had gone.
  await textPlaces.write(place, { ...text, owner: "gone" });
  const open = vi.fn(async () => ({ document: { file }, changed() {} }) as unknown as DocumentTab);
  const next = new UnsavedTexts(async () => "Shop, renamed");
  const tell = vi.spyOn(ui, "showInformationMessage").mockResolvedValue(undefined);
  await next.announce();
  const [message, options] = tell.mock.calls[0];
  expect(message).toContain('Open "Shop, renamed" to');
  expect(options?.until?.aborted).toBe(false);
  await next.reopen(page, open);
  // It has stayed on the screen until then.
  expect(options?.until?.aborted).toBe(true);
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ content: { text: "ü" } }));
  await next.forget();
});

it("offers the text of a connection that does not open once with the next one, and names its own", async () => {
  const page = (id: number) =>
    ({ connection: { details: { id, caption: "Other" } }, tabs: [] }) as unknown as ConnectionPage;
  const content = { text: "SELECT 1" };
  const text = { id: "3", connectionId, caption: "Script", content, userId: -1, owner: "gone" };
  await textPlaces.write(textPlaces.newName(), text);
  const texts = new UnsavedTexts(async () => "Shop");
  const other = connectionId + 1;
  expect(await texts.hasLost(other)).toBe(false);

  const open = vi.fn(async () => ({ document: {}, changed() {} }) as unknown as DocumentTab);
  const ask = vi.spyOn(ui, "confirm").mockResolvedValueOnce("Cancel").mockResolvedValue("Open");
  texts.notOpened(connectionId);
  // The second one asks no more.
  for (const _ of [1, 2]) await texts.reopen(page(other), open);
  const question = 'Unsaved texts of "Shop" were kept. Do you want to open them in "Other"?';
  expect(ask.mock.calls).toEqual([[question, "Open", "Cancel"]]);
  expect(open).not.toHaveBeenCalled();
  texts.notOpened(connectionId);
  await texts.reopen(page(other), open);
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ content }));
  await texts.forget();
});
