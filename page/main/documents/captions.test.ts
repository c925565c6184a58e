import { expect, it } from "vitest";
import { EntityType } from "../../app/entries/entity-types";
import { freeNumber, pageCaption, tabCaption } from "./captions";
import type { ConnectionPage, DocumentTab } from "./open-document";

it.each([
  [[], "Shop"],
  [["Shop"], "Shop (2)"],
  // The first has closed.
  [["Shop (2)"], "Shop (3)"],
  [["Shop", "Shop (3)"], "Shop (4)"],
])("calls the next page beside %j %s", (open, caption) => {
  expect(pageCaption("Shop", open)).toBe(caption);
});

it("gives each document of a page a name that it keeps", () => {
  const tabs: DocumentTab[] = [];
  const page = {
    connection: { details: { caption: "Shop" } },
    entry: { caption: "Shop (2)" },
    tabs,
  } as unknown as ConnectionPage;
  const add = (type: EntityType, fileName?: string, language?: string) => {
    const document = { file: { fileName } };
    tabs.push({
      entry: { type, language },
      document,
      number: freeNumber(page),
    } as unknown as DocumentTab);
  };
  add(EntityType.Script);
  add(EntityType.Script);
  add(EntityType.Notebook);
  tabs.splice(1, 1);
  add(EntityType.Script, "/home/ann/orders.sql");
  add(EntityType.Script, undefined, "typescript");
  expect(tabs.map((tab) => tabCaption(tab))).toEqual([
    "Untitled-1.sql",
    "Untitled-3.ostra-notebook",
    "orders.sql",
    "Untitled-4.ts",
  ]);
});
