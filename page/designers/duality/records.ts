import { uuidBinary16 } from "../../base";
import type {
  JdvObject,
  JdvObjectField,
  JdvObjectReference,
  JdvViewInfo,
} from "../../messaging/shell/duality-views";

/** What the builder of JSON duality views keeps while a view is designed. */
export interface JdvEditorValue {
  /** Schema and name that the view had when the dialog opened: its stored fields lie there. */
  jdvSchema: string;
  defaultJdvName: string;
  /** A new design; what is stored doesn't count. */
  createView: boolean;
  /** With schema and name as they are entered now. */
  jdvViewInfo: JdvViewInfo;
  /** Empty until the tree has been started. */
  jdvObjects: JdvObject[];
  rootJdvObjectId?: string;
  /** The fields of the root table, framed by its opening and closing row. */
  currentTreeItems: JdvTreeItem[];
  /** Of the root table. */
  load?: TableLoad;
  /** Of the session that runs the statement. */
  sqlMode?: string;
}

export enum JdvTreeItemType {
  /** Stands for the fields of a table until they are there. */
  Placeholder,
  ObjectStart,
  /** A column, or a nested object: then its field has an `objectReference`. */
  Field,
  ObjectEnd,
}

export interface JdvTreeItem {
  /** Opening and closing rows share a field, so its id alone would not do. */
  id: string;
  type: JdvTreeItemType;
  expanded: boolean;
  expandedOnce: boolean;
  field: JdvObjectField;
  /** Only of nested objects. */
  children?: JdvTreeItem[];
  /** The nested object whose children hold this row. */
  parent?: JdvTreeItem;
  validators: Map<JdvValidationKind, JdvFieldValidation>;
  /** Of the table below a nested object. */
  load?: TableLoad;
  firstItem?: boolean;
  lastItem?: boolean;
}

/** A table whose fields are being read, or have been. */
export interface TableLoad {
  state: "loading" | "loaded" | "failed";
  /** Ends with everything that is stored below the table. */
  done: Promise<void>;
}

/** The checks of a row, in the order in which they are made. */
export enum JdvValidationKind {
  Table,
  Column,
  JsonKeyName,
  ObjectReference,
}

export interface JdvFieldValidation {
  /** The row is in error. */
  invalid?: boolean;
  /** The column can't be chosen or left out by the user. */
  unsupported?: boolean;
  message: string;
  /** Stands before the message and names what is meant. */
  additionalMessage?: string;
  kwargs?: { dupKeyname?: string };
}

export interface TableName {
  schema: string;
  table: string;
}

export const writtenTable = ({ schema, table }: TableName): string => `${schema}.${table}`;

export function treeItem(
  type: JdvTreeItemType,
  field: JdvObjectField,
  more: Partial<JdvTreeItem> = {},
): JdvTreeItem {
  const id = `${field.fieldId}:${type}`;
  return { id, type, expanded: false, expandedOnce: false, field, validators: new Map(), ...more };
}

/** The row that stands for the fields of a table. */
export function placeholder(owner: JdvTreeItem, text = "Loading..."): JdvTreeItem {
  const field: JdvObjectField = {
    fieldId: `${owner.field.fieldId}Loading`,
    jsonKeyname: text,
    dbName: "",
    position: 1,
    lev: 0,
    selected: false,
  };
  return treeItem(JdvTreeItemType.Placeholder, field, { parent: owner });
}

export const newId = uuidBinary16;

export const isNestedObject = ({ field, type }: JdvTreeItem): boolean =>
  type === JdvTreeItemType.Field && field.objectReference !== undefined;

export const isColumn = ({ field, type }: JdvTreeItem): boolean =>
  type === JdvTreeItemType.Field && field.objectReference === undefined;

/** A top-level primary key has a fixed name, and is always there. */
export const isRootKey = (item: JdvTreeItem): boolean =>
  isColumn(item) && item.field.lev === 1 && item.field.dbColumn?.isPrimary === true;

/** The table whose fields stand below a nested object, or the root table. */
export function tableOf(value: JdvEditorValue, owner?: JdvTreeItem): TableName {
  const { rootTableName, rootTableSchema } = value.jdvViewInfo;
  return (
    referencedTable(owner?.field.objectReference) ?? {
      schema: rootTableSchema,
      table: rootTableName,
    }
  );
}

export const referencedTable = (reference?: JdvObjectReference): TableName | undefined =>
  reference && { schema: reference.referencedSchema, table: reference.referencedTable };

/** The list that a row stands in. */
export const listOf = (value: JdvEditorValue, { parent }: JdvTreeItem): JdvTreeItem[] =>
  parent ? (parent.children ?? []) : value.currentTreeItems;
