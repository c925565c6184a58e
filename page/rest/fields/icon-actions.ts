import type { FieldModel } from "./field-model";
import {
  currentObject,
  isTableLike,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  objectOptions,
  referenceOptions,
} from "./records";
import { updateDbObjectCrudOperations } from "./write-back";

export enum KaloFieldIconAction {
  ToggleCrudOperation,
  ToggleUnnest,
  ToggleRowOwnership,
  ToggleFiltering,
  ToggleSorting,
  ToggleNoUpdate,
  ToggleNoCheck,
  SelectAll,
  DeselectAll,
  DeleteField,
  ToggleKey,
}

export type CrudOperation = "INSERT" | "UPDATE" | "DELETE";

const optionNames = {
  INSERT: "dataMappingViewInsert",
  UPDATE: "dataMappingViewUpdate",
  DELETE: "dataMappingViewDelete",
} as const;

/** Of the object for the first row, else of the reference that the row stands for. */
function optionsOf({ values }: FieldModel, { field, type }: KaloFieldTreeItem) {
  const reference = type === KaloFieldTreeItemType.Field ? field.objectReference : undefined;
  if (reference) return referenceOptions(reference);
  const object = currentObject(values);
  return object && objectOptions(object);
}

export function isOperationAllowed(
  model: FieldModel,
  item: KaloFieldTreeItem,
  operation: CrudOperation,
): boolean {
  return Boolean(optionsOf(model, item)?.[optionNames[operation]]);
}

export async function performIconClick(
  model: FieldModel,
  item: KaloFieldTreeItem,
  action: KaloFieldIconAction,
  operation?: CrudOperation,
): Promise<void> {
  const { values } = model;
  const object = currentObject(values);
  if (!object) return;
  const { field, parent } = item;
  const reference = field.objectReference;
  const isHeader = item.type === KaloFieldTreeItemType.ObjectHeader;
  switch (action) {
    case KaloFieldIconAction.ToggleCrudOperation: {
      if (!operation || reference?.reduceToValueOfFieldId) return;
      const options = optionsOf(model, item);
      if (options) options[optionNames[operation]] = !options[optionNames[operation]];
      updateDbObjectCrudOperations(values);
      return;
    }
    case KaloFieldIconAction.ToggleUnnest:
      await model.toggleUnnest(item);
      return;
    case KaloFieldIconAction.ToggleRowOwnership: {
      const owner = parent?.field.objectReference ?? object;
      owner.rowOwnershipFieldId = owner.rowOwnershipFieldId === field.id ? undefined : field.id;
      return;
    }
    case KaloFieldIconAction.ToggleFiltering:
      field.allowFiltering = !field.allowFiltering;
      return;
    case KaloFieldIconAction.ToggleSorting:
      field.allowSorting = !field.allowSorting;
      return;
    case KaloFieldIconAction.ToggleNoUpdate:
      field.noUpdate = !field.noUpdate;
      return;
    case KaloFieldIconAction.ToggleNoCheck: {
      const options = isHeader || reference ? optionsOf(model, item) : undefined;
      if (options) options.dataMappingViewNoCheck = !options.dataMappingViewNoCheck;
      else field.noCheck = !field.noCheck;
      return;
    }
    case KaloFieldIconAction.SelectAll:
    case KaloFieldIconAction.DeselectAll: {
      const isTop = isHeader && !parent;
      const below = isTop ? values.currentTreeItems : item.expanded ? (item.children ?? []) : [];
      for (const one of below) {
        if (one.type !== KaloFieldTreeItemType.Field || one.field.objectReference) continue;
        model.choose(one, action === KaloFieldIconAction.SelectAll);
      }
      return;
    }
    case KaloFieldIconAction.DeleteField:
      model.deleteField(item);
      return;
    case KaloFieldIconAction.ToggleKey:
      if (field.storedDbColumn) field.storedDbColumn.isPrimary = !field.storedDbColumn.isPrimary;
  }
}

/** A field that stands for a column or parameter, not for a table or a result. */
export function isPlainField({ values }: FieldModel, { field }: KaloFieldTreeItem): boolean {
  if (field.objectReference) return false;
  return isTableLike(values.dbObject) || currentObject(values)?.kind === "PARAMETERS";
}
