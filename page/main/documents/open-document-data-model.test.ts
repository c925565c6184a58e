import { beforeEach, expect, it } from "vitest";
import { EntityType } from "../../app/entries/entity-types";
import type { ConnectionDetails } from "../../base";
import { OpenDocumentDataModel } from "./open-document-data-model";

const connection = { id: 4, caption: "Shop" } as ConnectionDetails;
const provider = { caption: "Other Window" };

let model: OpenDocumentDataModel;
let changes: string[][];
beforeEach(() => {
  model = new OpenDocumentDataModel();
  changes = [];
  model.subscribe((notice) => {
    changes.push(notice.map(({ action, entry }) => `${action} ${entry?.caption ?? "all"}`));
  });
});

const openScript = (id: string, pageId = "page") =>
  model.openDocument(undefined, {
    type: EntityType.Script,
    parameters: { pageId, id, caption: `Script ${id}`, connection, language: "ostra" },
  });

it("opens a document once, with the page it belongs to", () => {
  const script = openScript("1");
  expect(openScript("1")).toBe(script);
  expect(script).toMatchObject({ alternativeCaption: "Script 1 (Shop)", language: "ostra" });
  expect(changes).toEqual([["add Shop", "add Script 1"], []]);
  expect(model.findConnectionDocument(undefined, "1", 4)).toBe(script);
});

it("closes a page with its last document", () => {
  openScript("1");
  openScript("2");
  openScript("3", "other page");
  changes = [];
  model.closeDocument(undefined, { pageId: "page", id: "1" });
  model.closeDocument(undefined, { pageId: "page", id: "2" });
  model.closeDocument(undefined, { pageId: "other page" });
  expect(changes).toEqual([
    ["remove Script 1"],
    ["remove Script 2", "remove Shop"],
    ["clear Shop", "remove Shop"],
  ]);
  expect(model.roots).toEqual([model.overview]);
});

it("lists the overview, diagrams, pages and documents, then consoles if there are any", () => {
  const captions = () => model.roots.map(({ caption }) => caption);
  model.openDocument(undefined, {
    type: EntityType.StandaloneDocument,
    parameters: { id: "d", caption: "notes.sql", language: "sql" },
  });
  openScript("1");
  const diagram = { id: "g", caption: "Diagram" };
  model.openDocument(undefined, { type: EntityType.SchemaDiagram, parameters: { diagram } });
  expect(captions()).toEqual(["DB Connection Overview", "Diagram", "Shop", "notes.sql"]);

  model.addShellSession(undefined, { sessionId: "s", caption: "Session 1" });
  expect(captions().at(-1)).toBe("Ostra Shell Consoles");
  model.closeDocument(undefined, { id: "g" });
  model.closeDocument(undefined, { id: "d" });
  expect(captions()).toEqual(["DB Connection Overview", "Shop", "Ostra Shell Consoles"]);
});

it("keeps what other providers have open apart", () => {
  expect(model.createUniqueCaption()).toBe("Ostra Shell");
  model.addConnectionWorkspace(provider, connection, "page");
  model.openProvider({ caption: "Ostra Shell (2)" });
  expect(model.createUniqueCaption()).toBe("Ostra Shell (3)");
  expect(model.isOpen(connection)).toBe(true);
  expect(model.findConnections(undefined, 4)).toEqual([]);
  model.closeDocument(provider, { pageId: "page" });
  expect(model.findProvider(provider)).toBeUndefined();
});

it("takes over the consoles that a provider has now", () => {
  model.addShellSession(provider, { sessionId: "a", caption: "A" });
  model.addShellSession(provider, { sessionId: "b", caption: "B" });
  changes = [];
  model.updateSessions(provider, [
    { sessionId: "b", caption: "B2" },
    { sessionId: "c", caption: "C" },
  ]);
  expect(changes).toEqual([["update Other Window"], ["remove A"], ["update B2"], ["add C"]]);
});
