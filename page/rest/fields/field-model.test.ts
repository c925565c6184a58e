import { expect, it } from "vitest";
import type { KaloTableColumn } from "../../messaging/shell/kalo-records";
import { editCell, textOfCell } from "./cell-edits";
import { type FieldBackend, FieldModel } from "./field-model";
import { KaloFieldIconAction, performIconClick } from "./icon-actions";
import {
  type EditedField,
  type EditedObject,
  isField,
  type KaloFieldTreeItem,
  type KaloObjectFieldEditorValues,
} from "./records";
import { newColumns, updateKaloObjectFields } from "./write-back";

const unreadable = new Set<string>();
const next: Record<string, string> = { branches: "cities", cities: "countries" };

/** Branches lie in cities, and those in countries. */
function open(stored?: EditedObject, objectType = "TABLE"): Promise<FieldModel> {
  const columns = (table = ""): KaloTableColumn[] => {
    const flags = { notNull: true, isPrimary: false, isUnique: false, isGenerated: false };
    const plain = ["id", "name"].map((name, position) => ({
      ...{ name, position, dbColumn: { name, datatype: "int", ...flags } },
    }));
    const referencedTable = next[table];
    const referenceMapping = { kind: "n:1" as const, referencedSchema: "geo", referencedTable };
    const relation = { name: referencedTable, position: 3, referenceMapping };
    return referencedTable ? [...plain, relation] : plain;
  };
  const backend: Partial<FieldBackend> = {
    getObjects: async () => (stored ? [{ ...stored, fields: undefined }] : []),
    getObjectFieldsWithReferences: async () => structuredClone(stored?.fields ?? []),
    getTableColumnsWithReferences: async (_path, table = "") => {
      if (unreadable.has(table)) throw new Error("The connection is closed.");
      return columns(table);
    },
    getDbObjectParameters: async () => [
      { name: "secret", position: 1, mode: "OUT", datatype: "int" },
      { name: "asked", position: 2, mode: "IN", datatype: "int" },
    ],
  };
  const dbObject = { id: "1", name: "branches", schemaName: "geo", objectType };
  const values = {
    ...{ dbObject, dbSchemaName: "geo", kaloObjects: [], defaultKaloObjectName: "B" },
    createDbObject: !stored,
  };
  const model = FieldModel.of(
    { ...values, currentTreeItems: [] } as unknown as KaloObjectFieldEditorValues,
    backend as FieldBackend,
  );
  return model.start().then(() => model);
}

const names = (items: KaloFieldTreeItem[] = []) =>
  items.filter(isField).map((one) => one.field.name);
const named = (items: KaloFieldTreeItem[] = [], name: string) =>
  items.find((one) => isField(one) && one.field.name === name)!;

it.each(["inner", "outer"])("merges tables within tables, the %s one first", async (first) => {
  const model = await open();
  const { values } = model;
  const before = names(values.currentTreeItems);
  const city = named(values.currentTreeItems, "cities");
  await model.expand(city);
  const country = named(city.children, "countries");
  const order = first === "inner" ? [country, city] : [city, country];
  for (const one of order) await model.toggleUnnest(one);

  const merged = names(values.currentTreeItems);
  expect(merged).toHaveLength(8);
  expect(new Set(merged).size).toBe(8);
  expect(named(values.currentTreeItems, merged[6])).toMatchObject({
    unnested: { schemaTable: "geo.countries", referenceFieldName: "countries" },
  });

  updateKaloObjectFields(values);
  expect(values.kaloObjects[0].fields).toHaveLength(8);
  const reopened = await open(values.kaloObjects[0]);
  expect(names(reopened.values.currentTreeItems)).toEqual(merged);

  for (const one of order) await model.toggleUnnest(one);
  expect(names(values.currentTreeItems)).toEqual(before);
  expect(names(city.children)).toEqual(["id", "name", "countries"]);
  expect(names(country.children)).toEqual(["id", "name"]);
});

it("leaves out what is new in a table of which one value is shown", async () => {
  const model = await open();
  const { values } = model;
  const city = named(values.currentTreeItems, "cities");
  await model.expand(city);
  model.reduce(city, "id");
  updateKaloObjectFields(values);
  const [object] = values.kaloObjects;
  const isNew = ({ dbColumn, parentReferenceId }: EditedField) =>
    parentReferenceId && dbColumn?.name === "name";
  object.fields = object.fields?.filter((field) => !isNew(field));
  const reopened = await open(object);
  updateKaloObjectFields(reopened.values);
  const [{ fields = [] }] = reopened.values.kaloObjects;
  expect(fields.filter(isNew)).toMatchObject([{ enabled: false }]);
  expect(newColumns(reopened.values.kaloObjects)).toEqual([]);
});

it("keeps left out what was left out of a merged table that is nested again", async () => {
  const model = await open();
  const city = named(model.values.currentTreeItems, "cities");
  await model.toggleUnnest(city);
  await model.toggleEnabled(named(city.children, "name2"));
  await model.toggleUnnest(city);
  const ticked = city.children?.filter((one) => isField(one) && one.field.enabled);
  expect(names(ticked)).toEqual(["id"]);
});

it("tells a table that was only looked into from one that was ticked", async () => {
  const model = await open();
  const city = named(model.values.currentTreeItems, "cities");
  const ticked = () => {
    updateKaloObjectFields(model.values);
    return newColumns(model.values.kaloObjects);
  };
  await model.expand(city);
  model.collapse(city);
  expect(ticked()).toEqual(["cities.id", "cities.name"]);
  await model.expand(city);
  await model.toggleEnabled(city);
  await model.toggleEnabled(city);
  expect(ticked()).toEqual([]);
  await model.toggleEnabled(city);
  await model.toggleUnnest(city);
  await model.toggleUnnest(city);
  expect(ticked()).toEqual(["cities.id", "cities.name"]);
  model.reduce(city, "name");
  expect(ticked()).toEqual([]);
  model.reduce(city);
  const country = named(city.children, "countries");
  await model.expand(country);
  await model.toggleEnabled(named(country.children, "name"));
  expect(ticked()).toEqual(["cities.name"]);
  await model.toggleEnabled(country);
  await model.toggleEnabled(country);
  expect(ticked()).toEqual(["cities.name"]);
  await performIconClick(model, city, KaloFieldIconAction.SelectAll);
  expect(ticked()).toEqual([]);

  const reopened = await open(model.values.kaloObjects[0]);
  const stored = named(reopened.values.currentTreeItems, "cities");
  await reopened.toggleEnabled(stored);
  await reopened.expand(stored);
  updateKaloObjectFields(reopened.values);
  expect(newColumns(reopened.values.kaloObjects)).toEqual(["cities.id", "cities.name"]);
});

it("leaves out a table that cannot be read, until it can", async () => {
  const model = await open();
  const city = named(model.values.currentTreeItems, "cities");
  unreadable.add("cities");
  await model.toggleEnabled(city);
  await model.toggleUnnest(city);
  expect([model.values.load, city.field.enabled, city.expanded]).toEqual(["loaded", false, false]);
  unreadable.clear();
  await model.toggleEnabled(city);
  expect(names(city.children)).toEqual(["id", "name", "countries"]);
});

it("knows what a routine gives back since it was published, also after a look at its results", async () => {
  const stored = { id: "p", dbObjectId: "1", name: "BParams", position: 0, kind: "PARAMETERS" };
  const model = await open({ ...stored, fields: [] }, "PROCEDURE");
  const { values } = model;
  await model.addKaloObject();
  model.addNewField(values.currentTreeItems[1]);
  await model.setCurrentKaloObject(values.kaloObjects[0]);
  updateKaloObjectFields(values);
  expect(newColumns(values.kaloObjects)).toEqual(["secret"]);
});

it("gives each result of a procedure a name of its own", async () => {
  const model = await open(undefined, "PROCEDURE");
  const { kaloObjects } = model.values;
  for (let count = 0; count < 3; count++) await model.addKaloObject();
  await model.setCurrentKaloObject(kaloObjects[2]);
  const presses = [model.removeCurrentKaloObject(), model.removeCurrentKaloObject()];
  await Promise.all(presses);
  await model.addKaloObject();
  expect(kaloObjects.map(({ name, position }) => [name, position])).toEqual([
    ["BParams", 0],
    ["B", 1],
    ["B3", 2],
    ["B4", 3],
  ]);
});

it("changes the type in client code only when another one is typed", async () => {
  const { values } = await open();
  values.showSdkOptions = "TypeScript";
  const types = ["id", "cities"].map((name) => {
    const item = named(values.currentTreeItems, name);
    const edit = (change: (text: string) => string) => {
      editCell(values, item, "json", change(textOfCell(values, item, "json")!));
      return textOfCell(values, item, "json");
    };
    return [edit((text) => `my${text}`), edit((text) => text.replace(/: .*/, ": date"))];
  });
  expect(types).toEqual([
    ["myid: number", "myid: date"],
    ["mycities: IBMycities", "mycities: date"],
  ]);
});

it("switches a field off and on again, and one that stands for a row with all that lies below", async () => {
  const model = await open();
  const enabled = () => {
    updateKaloObjectFields(model.values);
    const fields = model.values.kaloObjects[0].fields ?? [];
    return fields.filter((field) => field.enabled).map(({ name }) => name);
  };
  const [name, city] = ["name", "cities"].map((one) => named(model.values.currentTreeItems, one));
  await model.toggleEnabled(name);
  expect(enabled()).toEqual(["id"]);
  await model.toggleEnabled(name);
  await model.toggleEnabled(city);
  expect(city.expanded).toBe(true);
  expect(enabled()).toEqual(["id", "name", "id", "name", "cities"]);
  await model.toggleEnabled(city);
  expect(city.expanded).toBe(false);
  expect(enabled()).toEqual(["id", "name"]);
});

it("keeps the parameters of a routine that is left before they have come", async () => {
  const dbColumn = { name: "secret", datatype: "int", in: false, out: true };
  const fields = [{ id: "s", name: "secret", enabled: false, position: 1, dbColumn }];
  const stored = { id: "p", kind: "PARAMETERS", name: "BParams", position: 0, fields };
  const model = await open(stored as unknown as EditedObject, "PROCEDURE");
  await model.addKaloObject();
  const [parameters, result] = model.values.kaloObjects;
  await Promise.all([parameters, result].map((one) => model.setCurrentKaloObject(one)));
  expect(parameters.fields).toMatchObject([{ name: "secret", enabled: false }, { name: "asked" }]);
});
