import { expect, it } from "vitest";
import { EntityType } from "../entries/entity-types";
import { type CaptionedDocument, documentTabCaption, pageCaptionIndex } from "./document-captions";

const state = (type: EntityType, fileName?: string, language?: string): CaptionedDocument => ({
  fileName,
  document: { type, caption: "Server Status", language },
});

it.each([
  [state(EntityType.Script, "C:\\sql\\orders.sql"), "Prod", "orders.sql"],
  [state(EntityType.Script, "/srv/sql/"), "Prod", "/srv/sql/"],
  [state(EntityType.Script), "Prod (1)", "Untitled.sql"],
  [state(EntityType.Script, undefined, "typescript"), "Prod (10)", "Untitled-9.ts"],
  [state(EntityType.Notebook), "Prod (3)", "Untitled-2.ostra-notebook"],
  [state(EntityType.AdminPage), "Prod (3)", "Server Status"],
  [state(EntityType.AdminPage, ""), "Prod", "Untitled"],
])("captions %j in the page %s", (document, pageCaption, caption) => {
  expect(documentTabCaption(document, { connectionCaption: "Prod", pageCaption })).toBe(caption);
});

it("counts only pages that are numbered", () => {
  const index = (page: string) => pageCaptionIndex("Prod", page);
  expect(["Prod", "Prod (x)", "Prod 2 (3)", "Prod (0)"].map(index)).toEqual([0, 0, 0, 0]);
});
