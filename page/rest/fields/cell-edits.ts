import { camelToSnakeCase, snakeToCamelCase } from "../../base";
import {
  currentObject,
  type EditedField,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectFieldEditorValues,
} from "./records";
import {
  getJsonDatatype,
  getJsonFieldDatatype,
  getKaloObjectName,
  setKaloObjectName,
} from "./sdk-types";

export type EditedCell = "json" | "relational";

const columnTypes: Record<string, string> = {
  number: "integer",
  boolean: "tinyint(1)",
  object: "json",
  unknown: "json",
};

/** What a cell offers for editing; nothing when it can't be edited. */
export function textOfCell(
  values: KaloObjectFieldEditorValues,
  item: KaloFieldTreeItem,
  cell: EditedCell,
): string | undefined {
  const { field, type } = item;
  const object = currentObject(values);
  if (type === KaloFieldTreeItemType.ObjectHeader) {
    if (cell !== "json" || item.parent || !object) return undefined;
    return getKaloObjectName(object, values.showSdkOptions);
  }
  if (type !== KaloFieldTreeItemType.Field) return undefined;
  if (cell === "relational") {
    const { dbColumn, objectReference } = field;
    return dbColumn && !objectReference ? `${dbColumn.name}: ${dbColumn.datatype}` : undefined;
  }
  if (!values.showSdkOptions) return field.name;
  return `${field.name}: ${offeredType(values, field)}`;
}

const offeredType = (values: KaloObjectFieldEditorValues, field: EditedField): string =>
  String(field.sdkOptions?.datatypeName ?? getJsonFieldDatatype(values, field));

/** Takes over what was typed: a name, perhaps with a type behind a colon. */
export function editCell(
  values: KaloObjectFieldEditorValues,
  item: KaloFieldTreeItem,
  cell: EditedCell,
  text: string,
): void {
  const object = currentObject(values);
  if (item.type === KaloFieldTreeItemType.ObjectHeader) {
    if (object) setKaloObjectName(object, text, values.showSdkOptions);
    return;
  }
  const { field } = item;
  const colon = text.indexOf(":");
  const name = (colon < 0 ? text : text.slice(0, colon)).trim();
  const type =
    colon < 0
      ? ""
      : text
          .slice(colon + 1)
          .trim()
          .toLowerCase();
  if (!name) return;
  if (cell === "relational") {
    if (!field.dbColumn) return;
    field.dbColumn.name = name;
    if (type) field.dbColumn.datatype = type;
    if (field.name === "newField") field.name = snakeToCamelCase(name);
    return;
  }
  // It stands there to begin with, for tables as a name that code makes of theirs.
  const isTyped = type !== offeredType(values, field).toLowerCase();
  field.name = name;
  if (type && isTyped && type !== getJsonDatatype(field.dbColumn?.datatype ?? "")) {
    field.sdkOptions = { ...field.sdkOptions, datatypeName: type };
  }
  if (field.dbColumn?.name === "new_field") {
    field.dbColumn.name = camelToSnakeCase(name);
    field.dbColumn.datatype = columnTypes[type] ?? "varchar(255)";
  }
}
