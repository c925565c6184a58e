import { writeJson } from "../../../protocol/exact-json";
import { snakeToCamelCase, uuidBinary16 } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import { columnRows, parameterRows } from "./field-rows";
import { merge, nestBack, reduceTo } from "./merging";
import {
  columnText,
  currentObject,
  type EditedField,
  type EditedObject,
  isField,
  isLoaded,
  isRoutine,
  isTableLike,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectFieldEditorValues,
  newField,
  newLoadingPlaceholderNode,
  row,
} from "./records";
import { editedObjects, updateKaloObjectFields } from "./write-back";

export type FieldBackend = Pick<
  ShellInterfaceSqlEditor["kalo"],
  | "getObjects"
  | "getObjectFieldsWithReferences"
  | "getTableColumnsWithReferences"
  | "getDbObjectParameters"
  | "getDbFunctionReturnType"
>;

interface Listeners {
  changed(): void;
  failed(error: unknown): void;
}

/** References that want more than to be listed. */
interface Collected {
  merged: KaloFieldTreeItem[];
  reduced: KaloFieldTreeItem[];
}

/** Loads the fields of a REST object and changes them. The tree is what counts until it is written back. */
export class FieldModel {
  /** Outlives its view, which goes with each change of the page in the dialog. */
  private static readonly all = new WeakMap<KaloObjectFieldEditorValues, FieldModel>();

  static of(values: KaloObjectFieldEditorValues, backend: FieldBackend): FieldModel {
    const model = FieldModel.all.get(values) ?? new FieldModel(values, backend);
    FieldModel.all.set(values, model);
    return model;
  }

  listeners: Listeners = { changed: () => {}, failed: () => {} };
  private started?: Promise<void>;
  /** An object that is left before its fields have come would lose them. */
  private lastShown = Promise.resolve();
  /** Whether the tree shows columns that are not stored, or lacks some that are. */
  private hasOtherColumns = false;

  private constructor(
    readonly values: KaloObjectFieldEditorValues,
    private readonly backend: FieldBackend,
  ) {}

  /** Reads the objects as they are stored, or begins new ones. After a failure it tries again. */
  async start(): Promise<void> {
    const { values } = this;
    if (values.load === "failed") {
      this.started = undefined;
      values.kaloObjects = [];
      values.load = "loading";
    }
    this.started ??= this.lastShown = this.load();
    await this.started;
    this.listeners.changed();
  }

  private async load(): Promise<void> {
    const { values } = this;
    try {
      await this.loadObjects();
      if (values.kaloObjects.length === 0) await this.createObjects();
    } catch (error) {
      values.load = "failed";
      this.listeners.failed(error);
    }
    await this.build();
    if (values.load !== "loaded" || values.createDbObject || this.hasOtherColumns) return;
    updateKaloObjectFields(values);
    values.readObjects = writeJson(editedObjects(values));
  }

  /** Builds the tree of the current object. */
  private async build(): Promise<void> {
    const { values } = this;
    const { dbObject } = values;
    const collected: Collected = { merged: [], reduced: [] };
    const items: KaloFieldTreeItem[] = [];
    const hasFailed = values.load === "failed";
    if (!hasFailed) values.load = "loading";
    const isWhole = await this.fill(items, dbObject.schemaName ?? "", dbObject.name, collected);
    values.currentTreeItems = items;
    for (const reference of collected.merged.toReversed()) merge(values, reference);
    for (const reference of collected.reduced) reference.expanded = false;
    values.load = isWhole && !hasFailed ? "loaded" : "failed";
    this.listeners.changed();
  }

  /** Opens a reference, and loads what lies below it the first time. */
  async expand(item: KaloFieldTreeItem): Promise<void> {
    const { field } = item;
    if (!field.objectReference || field.objectReference.unnest) {
      item.expanded = false;
      return;
    }
    item.expanded = true;
    if (item.expandedOnce && isLoaded(item)) return;
    field.isOnlyOpened ||= !field.enabled;
    field.enabled = true;
    item.expandedOnce = true;
    await this.loadBelow(item);
    this.listeners.changed();
  }

  collapse(item: KaloFieldTreeItem): void {
    item.expanded = false;
  }

  async toggleEnabled(item: KaloFieldTreeItem): Promise<void> {
    const { field } = item;
    const reference = field.objectReference;
    // The whole row is shown again as soon as another of its fields is wanted.
    for (let above = item.parent; above && !field.enabled; above = above.parent) {
      if (above.field.objectReference)
        above.field.objectReference.reduceToValueOfFieldId = undefined;
    }
    if (reference && !reference.reduceToValueOfFieldId && !item.expanded) {
      field.enabled = true;
      await this.expand(item);
      return;
    }
    if (reference && field.enabled) this.leaveOut(item);
    else this.choose(item, !field.enabled);
    this.listeners.changed();
  }

  /** Who ticks a column, or takes its tick off, has seen what else is ticked of its table. */
  choose({ field, parent }: KaloFieldTreeItem, enabled: boolean): void {
    field.enabled = enabled;
    field.isNew = false;
    if (parent) parent.field.isOnlyOpened = false;
  }

  /** A table goes with all that lies below it. */
  private leaveOut(item: KaloFieldTreeItem): void {
    const { field } = item;
    item.expanded = item.expandedOnce = field.enabled = field.isOnlyOpened = false;
    item.children = [newLoadingPlaceholderNode(item)];
  }

  async toggleUnnest(item: KaloFieldTreeItem): Promise<void> {
    if (item.field.objectReference?.unnest) {
      nestBack(this.values, item);
    } else {
      if (!isLoaded(item)) await this.loadBelow(item);
      if (isLoaded(item)) merge(this.values, item);
    }
    this.listeners.changed();
  }

  /** Without a column the whole rows are shown again. */
  reduce(item: KaloFieldTreeItem, column = ""): void {
    const target =
      column && item.children?.find((one) => isField(one) && columnText(one) === column);
    if (target) {
      reduceTo(item, target);
    } else if (item.field.objectReference) {
      item.field.objectReference.reduceToValueOfFieldId = undefined;
      if (item.field.objectReference.unnest) nestBack(this.values, item);
    }
    this.listeners.changed();
  }

  setCurrentKaloObject(object?: EditedObject): Promise<void> {
    this.lastShown = this.lastShown.then(() => this.showObject(object));
    return this.lastShown;
  }

  private async showObject(object?: EditedObject): Promise<void> {
    const { values } = this;
    updateKaloObjectFields(values);
    values.currentTreeItems = [];
    values.currentKaloObjectId = object?.id;
    if (object) await this.build();
    else this.listeners.changed();
  }

  /** One more result set of a procedure. */
  async addKaloObject(): Promise<void> {
    await this.started;
    const { defaultKaloObjectName, kaloObjects } = this.values;
    const count = kaloObjects.length;
    const isTaken = (wanted: string) => kaloObjects.some((one) => one.name === wanted);
    let name = count > 1 ? `${defaultKaloObjectName}${count}` : defaultKaloObjectName;
    // One before it may have gone, and its number with it.
    for (let next = count + 1; isTaken(name); next++) name = `${defaultKaloObjectName}${next}`;
    const object = this.newObject(name, count, "RESULT");
    object.fields = [];
    kaloObjects.push(object);
    await this.setCurrentKaloObject(object);
  }

  async removeCurrentKaloObject(): Promise<void> {
    const { kaloObjects } = this.values;
    const removed = currentObject(this.values);
    // A second press can come before the button has gone.
    if (removed?.kind !== "RESULT") return;
    const place = kaloObjects.indexOf(removed);
    kaloObjects.splice(place, 1);
    for (const object of kaloObjects.slice(place)) object.position--;
    this.values.currentTreeItems = [];
    this.values.currentKaloObjectId = undefined;
    await this.setCurrentKaloObject(kaloObjects.find(({ kind }) => kind === "PARAMETERS"));
  }

  /** Adds a field before the closing row of a list, and answers its row. */
  addNewField(closing: KaloFieldTreeItem): KaloFieldTreeItem {
    const list = closing.parent?.children ?? this.values.currentTreeItems;
    const object = currentObject(this.values);
    const field = newField(object?.id ?? "", "newField", {
      position: list.length,
      enabled: true,
      allowFiltering: true,
      dbColumn: plainColumn("new_field", "VARCHAR(255)"),
    });
    const item = row(KaloFieldTreeItemType.Field, field, { parent: closing.parent });
    list.splice(list.indexOf(closing), 0, item);
    object?.fields?.push(field);
    this.listeners.changed();
    return item;
  }

  deleteField(item: KaloFieldTreeItem): void {
    const object = currentObject(this.values);
    if (!object) return;
    object.fields = object.fields?.filter((field) => field !== item.field);
    this.values.currentTreeItems = this.values.currentTreeItems.filter((one) => one !== item);
    this.listeners.changed();
  }

  private async loadObjects(): Promise<void> {
    const { values } = this;
    const { id, objectType } = values.dbObject;
    if (!id) return;
    const objects: EditedObject[] = await this.backend.getObjects(id);
    for (const object of objects) {
      object.storedFields = await this.backend.getObjectFieldsWithReferences(object.id);
      const isResult = object.kind === "RESULT" && !isTableLike({ ...values.dbObject, objectType });
      if (isResult) object.fields = structuredClone(object.storedFields);
    }
    values.kaloObjects = objects;
    values.currentKaloObjectId = objects[0]?.id;
  }

  private async createObjects(): Promise<void> {
    const { values } = this;
    const { dbObject, defaultKaloObjectName: name } = values;
    const first = isTableLike(dbObject)
      ? this.newObject(name, 0, "RESULT")
      : this.newObject(`${name}Params`, 0, "PARAMETERS");
    values.kaloObjects = [first];
    values.currentKaloObjectId = first.id;
    if (dbObject.objectType !== "FUNCTION") return;
    const schema = dbObject.schemaName ?? "";
    const datatype = await this.backend.getDbFunctionReturnType(dbObject.name, schema);
    const result = this.newObject(`${name}Result`, 1, "RESULT");
    const dbColumn = plainColumn("result", datatype);
    result.fields = [
      newField(result.id, "result", { enabled: true, allowFiltering: true, dbColumn }),
    ];
    values.kaloObjects.push(result);
  }

  private newObject(name: string, position: number, kind: string): EditedObject {
    return { id: uuidBinary16(), dbObjectId: this.values.dbObject.id, name, position, kind };
  }

  private async loadBelow(item: KaloFieldTreeItem): Promise<void> {
    const mapping = item.field.objectReference?.referenceMapping;
    if (!mapping) return;
    const children: KaloFieldTreeItem[] = [];
    const { referencedSchema, referencedTable } = mapping;
    const collected: Collected = { merged: [], reduced: [] };
    const isWhole = await this.fill(children, referencedSchema, referencedTable, collected, item);
    if (!isWhole) {
      this.leaveOut(item);
      return;
    }
    item.children = children;
    for (const reference of collected.merged.toReversed()) merge(this.values, reference);
    for (const reference of collected.reduced) reference.expanded = false;
  }

  /** Lists one level with its frame. False when something of it could not be read. */
  private async fill(
    list: KaloFieldTreeItem[],
    schema: string,
    table: string,
    collected: Collected,
    parent?: KaloFieldTreeItem,
  ): Promise<boolean> {
    const object = currentObject(this.values);
    if (!object) return true;
    const frame = newField(object.id, snakeToCamelCase(table), {
      objectReference: parent?.field.objectReference,
    });
    list.push(row(KaloFieldTreeItemType.ObjectHeader, frame, { parent, firstItem: true }));
    let isWhole = true;
    try {
      list.push(...(await this.levelRows(object, schema, table, parent)));
    } catch (error) {
      isWhole = false;
      this.listeners.failed(error);
    }
    list.push(row(KaloFieldTreeItemType.ObjectClosing, frame, { parent, lastItem: true }));
    for (const item of list) {
      const reference = item.type === KaloFieldTreeItemType.Field && item.field.objectReference;
      if (!reference || !item.children || !(item.field.enabled || reference.unnest)) continue;
      const { referencedSchema, referencedTable } = reference.referenceMapping;
      const children: KaloFieldTreeItem[] = [];
      const isLevelWhole = await this.fill(
        ...([children, referencedSchema, referencedTable, collected, item] as const),
      );
      isWhole &&= isLevelWhole;
      item.children = children;
      if (reference.reduceToValueOfFieldId) collected.reduced.push(item);
      else if (reference.unnest) collected.merged.push(item);
    }
    return isWhole;
  }

  private async levelRows(
    object: EditedObject,
    schema: string,
    table: string,
    parent?: KaloFieldTreeItem,
  ): Promise<KaloFieldTreeItem[]> {
    const { dbObject, dbSchemaName } = this.values;
    const all = object.storedFields ?? [];
    const referenceId = parent?.field.representsReferenceId;
    const stored = parent
      ? all.filter(({ parentReferenceId }) => parentReferenceId === referenceId)
      : all.filter(({ lev, parentReferenceId }) => lev === 1 || !parentReferenceId);
    const above = parent?.parent?.field.objectReference?.referenceMapping;
    const excluded = [
      { schema: dbSchemaName || (dbObject.schemaName ?? ""), table: dbObject.name },
      ...(above ? [{ schema: above.referencedSchema, table: above.referencedTable }] : []),
    ];
    const isPublished = parent ? stored.length > 0 : !this.values.createDbObject;
    const level = { objectId: object.id, parent, stored, isPublished, excluded };
    const rowOf = (field: EditedField) => row(KaloFieldTreeItemType.Field, field, { parent });
    if (isRoutine(dbObject) && object.kind === "PARAMETERS") {
      // Chosen again, they are as they were left.
      if (object.fields) return object.fields.map(rowOf);
      const { name, objectType } = dbObject;
      const found = await this.backend.getDbObjectParameters(name, schema, undefined, objectType);
      return this.inStoredOrder(parameterRows(found, level), stored);
    }
    if (isTableLike(dbObject)) {
      const type = dbObject.objectType;
      const columns = await this.backend.getTableColumnsWithReferences(
        ...([undefined, table, undefined, undefined, schema, type] as const),
      );
      return this.inStoredOrder(columnRows(columns, level), stored);
    }
    const fields = isRoutine(dbObject) ? (object.fields ?? []) : stored;
    const gone = isRoutine(dbObject)
      ? all.filter(({ id }) => !fields.some((field) => field.id === id))
      : [];
    return [
      ...fields.map(rowOf),
      ...gone.map((field) => row(KaloFieldTreeItemType.DeletedField, field, { parent })),
    ];
  }

  /** Answers of the service name their members in this order. */
  private inStoredOrder(rows: KaloFieldTreeItem[], stored: EditedField[]): KaloFieldTreeItem[] {
    this.hasOtherColumns ||= columnNames(rows.map(({ field }) => field)) !== columnNames(stored);
    return rows.toSorted(({ field: one }, { field: other }) => one.position - other.position);
  }
}

function plainColumn(name: string, datatype: string) {
  const flags = { notNull: false, isPrimary: false, isUnique: false, isGenerated: false };
  return { name, datatype, ...flags };
}

/** The same for the same columns. One can stand for several fields. */
function columnNames(fields: EditedField[]): string {
  const columns = fields.filter(({ objectReference }) => !objectReference);
  return writeJson([...new Set(columns.map(({ dbColumn }) => dbColumn?.name))].toSorted());
}
