import { uuidBinary16 } from "../../base";
import type {
  KaloDbColumn,
  KaloDbObject,
  KaloObject,
  KaloObjectField,
  KaloObjectReference,
} from "../../messaging/shell/kalo-records";

export type KaloObjectOptions = Partial<
  Record<
    | "dataMappingViewInsert"
    | "dataMappingViewUpdate"
    | "dataMappingViewDelete"
    | "dataMappingViewNoCheck",
    boolean
  >
>;

/** A field as it is edited. */
export interface EditedField extends KaloObjectField {
  /** As it was stored; its members win when the field is written back. */
  storedDbColumn?: KaloDbColumn;
  /** Has come to its table or routine since that was published. */
  isNew?: boolean;
  /** Ticked by the form, to show what its table holds, and not by the user. */
  isOnlyOpened?: boolean;
}

export interface EditedObject extends Omit<KaloObject, "fields"> {
  fields?: EditedField[];
  /** As the backend has them; they don't go back. */
  storedFields?: EditedField[];
}

/** All that belongs to the mapping of one REST object while it is designed. */
export interface KaloObjectFieldEditorValues {
  servicePath: string;
  dbSchemaName: string;
  dbSchemaPath: string;
  dbObject: KaloDbObject;
  defaultKaloObjectName: string;
  crudOperations: string[];
  kaloObjects: EditedObject[];
  /** The stored objects as they were read: accepted like this, they stay what they have become since. */
  readObjects?: string;
  currentKaloObjectId?: string;
  /** The fields of the current object, framed by its opening and closing row. */
  currentTreeItems: KaloFieldTreeItem[];
  createDbObject: boolean;
  showSdkOptions?: string;
  /** A mapping that is not whole must not replace the stored one. */
  load: "loading" | "loaded" | "failed";
}

export enum KaloFieldTreeItemType {
  LoadingPlaceholder,
  ObjectHeader,
  Field,
  /** Stored, but no longer among the object's fields. */
  DeletedField,
  ObjectClosing,
}

export interface KaloFieldTreeItem {
  /** Opening and closing rows share a field, so its id alone would not do. */
  id: string;
  type: KaloFieldTreeItemType;
  field: EditedField;
  expanded: boolean;
  expandedOnce: boolean;
  /** The reference whose nested list holds this row. */
  parent?: KaloFieldTreeItem;
  children?: KaloFieldTreeItem[];
  firstItem?: boolean;
  lastItem?: boolean;
  /** Set while the row stands in the list that holds its reference. */
  unnested?: UnnestedRow;
}

export interface UnnestedRow {
  schemaTable: string;
  referenceFieldName: string;
  /** As it was called before it came into the list. */
  originalFieldName: string;
  /** The list before, where that one is merged as well. */
  before?: UnnestedRow;
}

export const isField = ({ type }: KaloFieldTreeItem) => type === KaloFieldTreeItemType.Field;

/** The column that a row stands for, with its table where that is another one than around it. */
export function columnText({ field, unnested }: KaloFieldTreeItem): string {
  const name = field.objectReference ? undefined : field.dbColumn?.name;
  return name && unnested ? `${unnested.schemaTable}.${name}` : (name ?? "");
}

export const isRoutine = ({ objectType }: KaloDbObject) =>
  objectType === "PROCEDURE" || objectType === "FUNCTION";

export const isTableLike = (dbObject: KaloDbObject) =>
  !isRoutine(dbObject) && dbObject.objectType !== "SCRIPT";

export function currentObject({
  currentKaloObjectId,
  kaloObjects,
}: KaloObjectFieldEditorValues): EditedObject | undefined {
  return kaloObjects.find(({ id }) => id === currentKaloObjectId);
}

export function newField(
  objectId: string,
  name: string,
  more: Partial<EditedField> = {},
): EditedField {
  return {
    id: uuidBinary16(),
    objectId,
    name,
    position: 0,
    enabled: false,
    allowFiltering: false,
    allowSorting: false,
    noCheck: false,
    noUpdate: false,
    lev: 1,
    ...more,
  };
}

export function row(
  type: KaloFieldTreeItemType,
  field: EditedField,
  more: Partial<KaloFieldTreeItem> = {},
): KaloFieldTreeItem {
  const id = `${field.id} ${type}`;
  return { id, type, field, expanded: false, expandedOnce: false, ...more };
}

/** Stands for the fields of a reference until they are there. */
export function newLoadingPlaceholderNode(parent: KaloFieldTreeItem): KaloFieldTreeItem {
  const field = newField("", "Loading...", {
    id: `${parent.field.id}Loading`,
    position: 1,
    allowFiltering: true,
  });
  return row(KaloFieldTreeItemType.LoadingPlaceholder, field, { parent });
}

export const isLoaded = ({ children }: KaloFieldTreeItem) =>
  children !== undefined && children[0]?.type !== KaloFieldTreeItemType.LoadingPlaceholder;

/** The list in which a row stands; a merged one stands in that of its reference, too. */
export function listOf(
  values: KaloObjectFieldEditorValues,
  { parent }: KaloFieldTreeItem,
): KaloFieldTreeItem[] {
  return parent?.children ?? values.currentTreeItems;
}

export const referenceOptions = (reference: KaloObjectReference): KaloObjectOptions => {
  reference.options ??= {};
  return reference.options;
};

export const objectOptions = (object: EditedObject): KaloObjectOptions => {
  object.options ??= {};
  return object.options;
};
