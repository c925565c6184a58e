import {
  isField,
  type KaloFieldTreeItem,
  type KaloObjectFieldEditorValues,
  listOf,
} from "./records";

/**
 * The lists that show what is merged from a reference, from the inside out: the one that holds it,
 * and where that one is merged itself, those around it.
 */
function listsAround(
  values: KaloObjectFieldEditorValues,
  reference: KaloFieldTreeItem,
): KaloFieldTreeItem[][] {
  const { parent } = reference;
  const around = parent && isMerged(parent) ? listsAround(values, parent) : [];
  return [listOf(values, reference), ...around];
}

const isMerged = ({ field: { objectReference } }: KaloFieldTreeItem) =>
  Boolean(objectReference?.unnest && !objectReference.reduceToValueOfFieldId);

/** Puts the fields of a reference among those around it. They stay among its children, too. */
export function merge(values: KaloObjectFieldEditorValues, reference: KaloFieldTreeItem): void {
  const { objectReference } = reference.field;
  if (!objectReference) return;
  const { referencedSchema, referencedTable } = objectReference.referenceMapping;
  const own = {
    schemaTable: `${referencedSchema}.${referencedTable}`,
    referenceFieldName: reference.field.name,
  };
  const rows = (reference.children ?? []).filter(isField);
  for (const list of listsAround(values, reference)) {
    const taken = new Set(list.filter((one) => one !== reference).map(({ field }) => field.name));
    for (const row of rows) {
      const { field, unnested } = row;
      // Rows that were merged before keep telling where they come from.
      row.unnested = { ...(unnested ?? own), originalFieldName: field.name, before: unnested };
      const wanted = field.name;
      for (let number = 2; taken.has(field.name); number++) field.name = `${wanted}${number}`;
      taken.add(field.name);
    }
    list.splice(list.indexOf(reference) + 1, 0, ...rows);
  }
  reference.expanded = false;
  objectReference.unnest = true;
}

export function nestBack(values: KaloObjectFieldEditorValues, reference: KaloFieldTreeItem): void {
  const { field } = reference;
  const rows = (reference.children ?? []).filter(isField);
  for (const list of listsAround(values, reference)) {
    for (const row of rows) {
      const place = list.indexOf(row);
      if (place < 0 || !row.unnested) continue;
      list.splice(place, 1);
      row.field.name = row.unnested.originalFieldName;
      row.unnested = row.unnested.before;
    }
  }
  reference.expanded = true;
  field.isOnlyOpened ||= !field.enabled;
  field.enabled = true;
  if (field.objectReference) field.objectReference.unnest = false;
}

/** Shows the value of one field in place of the whole row. */
export function reduceTo(reference: KaloFieldTreeItem, target: KaloFieldTreeItem): void {
  const { objectReference } = reference.field;
  if (!objectReference) return;
  objectReference.reduceToValueOfFieldId = target.field.id;
  objectReference.unnest = true;
  for (const row of reference.children ?? []) {
    if (isField(row) && !row.field.objectReference) row.field.enabled = row === target;
  }
  reference.expanded = false;
}
