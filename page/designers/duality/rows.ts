import type {
  JdvColumnEntry,
  JdvObjectField,
  JdvObjectReference,
} from "../../messaging/shell/duality-views";
import {
  isColumn,
  type JdvTreeItem,
  JdvTreeItemType,
  newId,
  placeholder,
  type TableName,
  treeItem,
  writtenTable,
} from "./records";

interface TableContent {
  /** In the order of the table. */
  entries: readonly JdvColumnEntry[];
  /** The fields that the stored view has of it. */
  stored: readonly JdvObjectField[];
  /** The rows of the same table elsewhere in the tree: its columns are chosen alike everywhere. */
  earlier?: readonly JdvTreeItem[];
  /** The nested object that the table belongs to; none for the root table. */
  owner?: JdvTreeItem;
}

/** The rows for the fields of one table. */
export function fieldRows({ earlier, entries, owner, stored }: TableContent): JdvTreeItem[] {
  const place = {
    parentReferenceId: owner?.field.objectReferenceId,
    lev: (owner?.field.lev ?? 0) + 1,
  };
  const left = stored.filter(({ objectReference }) => objectReference);
  const rows = entries.map(({ dbColumn, name, position, referenceMapping }) => {
    const common = { ...place, fieldId: newId(), jsonKeyname: name, position };
    if (referenceMapping) {
      // A table can be linked twice, so only a link with the same columns is the stored one.
      const index = left.findIndex((one) => isSameLink(one.objectReference, referenceMapping));
      const [match] = index < 0 ? [] : left.splice(index, 1);
      return nestedRow(owner, {
        ...common,
        ...(match ? takenOver(match) : proposed(referenceMapping)),
        objectReference: { ...(match?.objectReference ?? referenceMapping) },
        dbReference: referenceMapping,
        selected: match !== undefined,
      });
    }
    const match = stored.find((one) => !one.objectReference && one.dbName === name);
    const sameColumn = earlier?.find((one) => isColumn(one) && one.field.dbName === name);
    const field = {
      ...common,
      ...(match && { jsonKeyname: match.jsonKeyname }),
      dbName: name,
      dbColumn,
      selected: earlier ? (sameColumn?.field.selected ?? false) : match !== undefined,
    };
    return treeItem(JdvTreeItemType.Field, field, { parent: owner });
  });
  // Tables that the user had linked by hand.
  const byHand = left.map((field) =>
    nestedRow(owner, {
      ...field,
      ...place,
      ...takenOver(field),
      objectReference: { ...field.objectReference! },
    }),
  );
  return [...rows, ...byHand];
}

export function nestedRow(owner: JdvTreeItem | undefined, field: JdvObjectField): JdvTreeItem {
  const item = treeItem(JdvTreeItemType.Field, field, { expanded: field.selected, parent: owner });
  item.children = [placeholder(item)];
  return item;
}

const proposed = ({ referencedSchema: schema, referencedTable: table }: JdvObjectReference) => ({
  dbName: writtenTable({ schema, table }),
  objectReferenceId: newId(),
});

const takenOver = ({ dbName, jsonKeyname, objectReferenceId, options }: JdvObjectField) => ({
  dbName,
  jsonKeyname,
  objectReferenceId,
  options: options && { ...options },
});

/** The kind is left out: it follows from the keys, which may have changed. */
function isSameLink(one: JdvObjectReference | undefined, other: JdvObjectReference): boolean {
  return (
    one?.baseColumn === other.baseColumn &&
    one.referencedColumn === other.referencedColumn &&
    one.referencedSchema === other.referencedSchema &&
    one.referencedTable === other.referencedTable
  );
}

/** Puts the opening and closing row of a table around its fields. */
export function framed(
  table: TableName,
  owner: JdvTreeItem | undefined,
  rows: readonly JdvTreeItem[],
): JdvTreeItem[] {
  const field: JdvObjectField = {
    fieldId: newId(),
    jsonKeyname: table.table,
    dbName: writtenTable(table),
    position: 0,
    objectReferenceId: owner?.field.objectReferenceId,
    objectReference: owner?.field.objectReference,
    dbReference: owner?.field.dbReference,
    lev: (owner?.field.lev ?? 0) + 1,
    selected: false,
  };
  const start = treeItem(JdvTreeItemType.ObjectStart, field, { parent: owner, firstItem: true });
  const { validators } = start;
  const end = treeItem(JdvTreeItemType.ObjectEnd, field, {
    parent: owner,
    validators,
    lastItem: true,
  });
  return [start, ...rows, end];
}
