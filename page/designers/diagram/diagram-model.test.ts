import { expect, it } from "vitest";
import type { DiagramContainerEntry, DiagramTableEntry } from "./diagram-entries";
import { DiagramDataModel } from "./diagram-model";
import { PageSettings } from "./page-settings";

it("shares nothing between pages, nor between a table and its copy", () => {
  const { document: changed } = new DiagramDataModel();
  const { document: other } = new DiagramDataModel();
  expect(changed).toEqual(other);
  changed.state.locked = true;
  const [actor, , audit] = changed.entries;
  actor.diagramValues.x = 1;
  (actor as DiagramTableEntry).columns[0].name = "changed";
  expect(other).toEqual(new DiagramDataModel().document);
  const [users] = (audit as DiagramContainerEntry).children as DiagramContainerEntry[];
  expect((users.children[0] as DiagramTableEntry).columns[0].name).toBe("id");
});

it("adds new entries to their container, else to the diagram", () => {
  const model = new DiagramDataModel();
  const { entries } = model.document;
  const [actor, film, audit] = entries as [DiagramTableEntry, object, DiagramContainerEntry];
  const nested = model.createEntry(actor, audit);
  const added = model.createEntry(actor);
  expect(entries).toEqual([actor, film, audit, added]);
  expect(audit.children.at(-1)).toBe(nested);
  expect(nested).toMatchObject({ caption: "Actor", parent: audit, state: { expanded: false } });
  expect(new Set([actor.id, nested.id, added.id]).size).toBe(3);
});

it.each([
  ["Legal", "portrait", ["Legal", 216, 356]],
  ["A4", "landscape", ["A4", 297, 210]],
  ["toString", "sideways", ["A4", 210, 297]],
])("paper %s, %s, is %j", (format, orientation, expected) => {
  const { name, pageHeight, pageWidth } = new PageSettings(format, orientation);
  expect([name, pageWidth, pageHeight]).toEqual(expected);
});

it.each([0, -1, Number.NaN])("refuses the scale %f", (factor) => {
  const settings = new PageSettings();
  expect(() => {
    settings.scale = factor;
  }).toThrow("Scale factor must be greater than zero.");
  expect(settings.scale).toBe(2);
});
