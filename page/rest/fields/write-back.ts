import type { KaloObject } from "../../messaging/shell/kalo-records";
import {
  currentObject,
  type EditedField,
  type EditedObject,
  isRoutine,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectFieldEditorValues,
  type KaloObjectOptions,
} from "./records";

/** Puts the fields of the tree into the current object, each once. */
export function updateKaloObjectFields(values: KaloObjectFieldEditorValues): void {
  const object = currentObject(values);
  if (!object) return;
  const fields = new Set<EditedField>();
  const walk = (items: KaloFieldTreeItem[]) => {
    for (const { children = [], field, type } of items) {
      walk(children);
      if (type !== KaloFieldTreeItemType.Field) continue;
      const { storedDbColumn } = field;
      field.dbColumn = { ...field.dbColumn, ...storedDbColumn } as EditedField["dbColumn"];
      fields.add(field);
    }
  };
  walk(values.currentTreeItems);
  object.fields = [...fields];
}

/** The objects as the backend takes them. */
export const editedObjects = ({ kaloObjects }: KaloObjectFieldEditorValues): KaloObject[] =>
  kaloObjects.map(({ storedFields: _, ...object }) => object);

/**
 * Columns that have come to tables since they were published, what routines give back since then, and tables that
 * somebody has only looked into. They are ticked, though nobody has chosen them.
 */
export function newColumns(objects: EditedObject[]): string[] {
  return objects.flatMap(({ fields = [] }) => {
    const references = fields.filter(({ objectReference }) => objectReference);
    const tables = new Map(references.map((one) => [one.representsReferenceId, one]));
    return fields.flatMap(({ dbColumn, enabled, isNew, objectReference, parentReferenceId }) => {
      const table = tables.get(parentReferenceId);
      const isUnasked = isNew || (table?.isOnlyOpened && !table.objectReference?.unnest);
      const isTakenOnly = dbColumn?.in && !dbColumn.out;
      if (objectReference || !enabled || !isUnasked || isTakenOnly) return [];
      return table ? `${table.name}.${dbColumn?.name}` : String(dbColumn?.name);
    });
  });
}

const writes = ["Insert", "Update", "Delete"] as const;

/** What clients may do with the object, from its own options and those of the tables around it. */
export function updateDbObjectCrudOperations(values: KaloObjectFieldEditorValues): void {
  const object = currentObject(values);
  if (!object) return;
  const allowed = (options: KaloObjectOptions = {}) =>
    writes.filter((write) => options[`dataMappingView${write}`]);
  const operations = [
    isRoutine(values.dbObject) ? "UPDATE" : "READ",
    ...allowed(object.options).map((write) => write.toUpperCase()),
  ];
  const changesOthers = (object.fields ?? []).some(
    ({ objectReference }) => objectReference && allowed(objectReference.options).length > 0,
  );
  if (changesOthers && !operations.includes("UPDATE")) operations.push("UPDATE");
  values.crudOperations = [...new Set(operations)];
}
