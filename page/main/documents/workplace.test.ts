import { expect, it } from "vitest";
import { EntityType } from "../../app/entries/entity-types";
import type { ConnectionDetails } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { OpenDocumentDataModel } from "./open-document-data-model";
import { Workplace } from "./workplace";

it("takes a document off the screen, ends it, and ends the session with the last one", async () => {
  const heard: string[] = [];
  const note = (text: string) => async () => void heard.push(text);
  const status = { isDirty: false, isBusy: false, canExecute: true };
  const open = async () => ({ status, render: () => null, end: note("document ended") });
  const kinds = [EntityType.Script, EntityType.Notebook].map((type) => ({ type, open }));
  const workplace = new Workplace(kinds, new OpenDocumentDataModel(), note("drawn"));
  const connection = {
    details: { id: 1, caption: "Shop" } as ConnectionDetails,
    close: note("session ended"),
  } as unknown as ConnectionEntryImpl;

  await workplace.openPage(connection, [EntityType.Script, EntityType.Notebook]);
  const [page] = workplace.pages;
  heard.length = 0;
  await workplace.closeTab(page, page.tabs[0]);
  await workplace.closePage(page);
  const closed = ["drawn", "document ended"];
  expect(heard).toEqual([...closed, ...closed, "session ended"]);
});
