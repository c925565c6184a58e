import { snakeToCamelCase, toPascalCaseName, uuidBinary16 } from "../../base";
import type {
  KaloReferenceMapping,
  KaloRoutineParameter,
  KaloTableColumn,
} from "../../messaging/shell/kalo-records";
import {
  type EditedField,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  newField,
  newLoadingPlaceholderNode,
  row,
} from "./records";

interface Level {
  objectId: string;
  /** The reference whose nested list is built. */
  parent?: KaloFieldTreeItem;
  /** What is stored of this level. */
  stored: readonly EditedField[];
  isPublished: boolean;
  /** Tables that no reference of this level may lead to. */
  excluded: ReadonlyArray<{ schema: string; table: string }>;
}

/** The rows for the columns of a table and for the tables around it. */
export function columnRows(entries: KaloTableColumn[], level: Level): KaloFieldTreeItem[] {
  const names = new Set<string>();
  const unique = (name: string) => {
    let free = name;
    for (let number = 1; names.has(free); number++) free = `${name}${number}`;
    names.add(free);
    return free;
  };
  return entries.flatMap((entry) => {
    const { referenceMapping } = entry;
    if (!referenceMapping) return [columnRow(entry, level, unique)];
    const isExcluded = level.excluded.some(
      ({ schema, table }) =>
        referenceMapping.referencedSchema === schema && referenceMapping.referencedTable === table,
    );
    const built = referenceRow(entry, referenceMapping, level, unique);
    return isExcluded ? [] : [built];
  });
}

/** Whether one value stands for the row around a field: then no other one is wanted. */
function isReduced(item?: KaloFieldTreeItem): boolean {
  if (!item) return false;
  return Boolean(item.field.objectReference?.reduceToValueOfFieldId) || isReduced(item.parent);
}

function columnRow(
  { dbColumn, jsonSchemaDef, name, position }: KaloTableColumn,
  { isPublished, objectId, parent, stored }: Level,
  unique: (name: string) => string,
): KaloFieldTreeItem {
  const match = stored.find((field) => !field.objectReference && field.dbColumn?.name === name);
  const field = newField(objectId, unique(match?.name ?? snakeToCamelCase(name)), {
    id: match?.id ?? uuidBinary16(),
    parentReferenceId: parent?.field.representsReferenceId,
    position: match?.position ?? position,
    dbColumn,
    storedDbColumn: match?.dbColumn,
    isNew: isPublished && !match,
    enabled: match?.enabled ?? !isReduced(parent),
    allowFiltering: match?.allowFiltering ?? true,
    allowSorting: match?.allowSorting ?? dbColumn?.isPrimary ?? dbColumn?.isUnique ?? false,
    noCheck: match?.noCheck ?? false,
    noUpdate: match?.noUpdate ?? false,
    sdkOptions: match?.sdkOptions,
    comments: match?.comments,
    jsonSchemaDef: match?.jsonSchemaDef ?? jsonSchemaDef,
  });
  return row(KaloFieldTreeItemType.Field, field, { parent });
}

function referenceRow(
  { dbColumn, name, position, refColumnNames }: KaloTableColumn,
  mapping: KaloReferenceMapping,
  { objectId, parent, stored }: Level,
  unique: (name: string) => string,
): KaloFieldTreeItem {
  const text = JSON.stringify(mapping);
  const match = stored.find(
    ({ objectReference }) => JSON.stringify(objectReference?.referenceMapping) === text,
  );
  // The columns belong to derived names only, or they would be added with each storing.
  const derived = snakeToCamelCase(name) + (refColumnNames ? toPascalCaseName(refColumnNames) : "");
  const held = match?.objectReference;
  const id = match?.representsReferenceId ?? uuidBinary16();
  const enabled = match?.enabled ?? false;
  const field = newField(objectId, unique(match?.name ?? derived), {
    id: match?.id ?? uuidBinary16(),
    representsReferenceId: id,
    parentReferenceId: parent?.field.representsReferenceId,
    position: match?.position ?? position,
    dbColumn,
    enabled,
    allowFiltering: match?.allowFiltering ?? true,
    allowSorting: match?.allowSorting ?? false,
    noCheck: match?.noCheck ?? false,
    noUpdate: match?.noUpdate ?? false,
    sdkOptions: match?.sdkOptions,
    comments: match?.comments,
    objectReference: {
      ...held,
      id,
      referenceMapping: { ...(held?.referenceMapping ?? mapping) },
      unnest: held?.unnest ?? false,
    },
  });
  const built = row(KaloFieldTreeItemType.Field, field, {
    parent,
    expanded: enabled,
    expandedOnce: enabled,
  });
  built.children = [newLoadingPlaceholderNode(built)];
  return built;
}

/** The rows for the parameters of a routine. */
export function parameterRows(
  parameters: KaloRoutineParameter[],
  { isPublished, objectId, parent, stored }: Level,
): KaloFieldTreeItem[] {
  return parameters.map(({ charset, collation, datatype, mode, name, position }) => {
    const match = stored.find(({ dbColumn }) => dbColumn?.name === name);
    const field = newField(objectId, match?.name ?? snakeToCamelCase(name), {
      id: match?.id ?? uuidBinary16(),
      position: match?.position ?? position,
      parentReferenceId: parent?.field.representsReferenceId,
      dbColumn: {
        ...{ name, datatype, charset, collation },
        in: mode.includes("IN"),
        out: mode.includes("OUT"),
        notNull: false,
        isGenerated: false,
        isPrimary: false,
        isUnique: false,
      },
      storedDbColumn: match?.dbColumn,
      isNew: isPublished && !match,
      enabled: match?.enabled ?? true,
      allowFiltering: match?.allowFiltering ?? true,
      allowSorting: match?.allowSorting ?? false,
      noCheck: match?.noCheck ?? false,
      noUpdate: match?.noUpdate ?? false,
      sdkOptions: match?.sdkOptions,
      comments: match?.comments,
    });
    return row(KaloFieldTreeItemType.Field, field, { parent });
  });
}
