import {
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectFieldEditorValues,
  listOf,
} from "./records";

/** Puts the fields of a reference among those around it. They stay among its children, too. */
export function merge(values: KaloObjectFieldEditorValues, reference: KaloFieldTreeItem): void {
  const list = listOf(values, reference);
  const { name, objectReference } = reference.field;
  if (!objectReference) return;
  const { referencedSchema, referencedTable } = objectReference.referenceMapping;
  const taken = new Set(list.filter((one) => one !== reference).map(({ field }) => field.name));
  const own = (reference.children ?? []).filter(({ type }) => type === KaloFieldTreeItemType.Field);
  for (const child of own) {
    const { field } = child;
    child.unnested = {
      schemaTable: `${referencedSchema}.${referencedTable}`,
      referenceFieldName: name,
      originalFieldName: field.name,
    };
    const wanted = field.name;
    for (let number = 2; taken.has(field.name); number++) field.name = `${wanted}${number}`;
    taken.add(field.name);
  }
  list.splice(list.indexOf(reference) + 1, 0, ...own);
  reference.expanded = false;
  objectReference.unnest = true;
}

export function nestBack(values: KaloObjectFieldEditorValues, reference: KaloFieldTreeItem): void {
  const list = listOf(values, reference);
  const { field } = reference;
  for (const child of reference.children ?? []) {
    if (!child.unnested) continue;
    const place = list.indexOf(child);
    if (place >= 0) list.splice(place, 1);
    child.field.name = child.unnested.originalFieldName;
    child.field.enabled = true;
    child.unnested = undefined;
  }
  reference.expanded = true;
  field.enabled = true;
  if (field.objectReference) field.objectReference.unnest = false;
}

/** Shows the value of one field in place of the whole row. */
export function reduceTo(reference: KaloFieldTreeItem, target: KaloFieldTreeItem): void {
  const { objectReference } = reference.field;
  if (!objectReference) return;
  objectReference.reduceToValueOfFieldId = target.field.id;
  objectReference.unnest = true;
  for (const { field, type } of reference.children ?? []) {
    if (type === KaloFieldTreeItemType.Field && !field.objectReference) {
      field.enabled = field === target.field;
    }
  }
  reference.expanded = false;
}
