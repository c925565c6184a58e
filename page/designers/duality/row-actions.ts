import type { JdvObjectField, JdvObjectOptions } from "../../messaging/shell/duality-views";
import { checkLink } from "./checks";
import type { MappingTree } from "./mapping-tree";
import {
  isColumn,
  isNestedObject,
  isRootKey,
  type JdvEditorValue,
  type JdvTreeItem,
  JdvTreeItemType,
  JdvValidationKind,
  listOf,
  newId,
  type TableName,
  tableOf,
  writtenTable,
} from "./records";
import { nestedRow } from "./rows";

export type Operation = "INSERT" | "UPDATE" | "DELETE";

export const operationFlags: Readonly<Record<Operation, keyof JdvObjectOptions>> = {
  INSERT: "dataMappingViewInsert",
  UPDATE: "dataMappingViewUpdate",
  DELETE: "dataMappingViewDelete",
};

/** The check box of a row. That of a closed table opens it first. */
export function toggleSelected(tree: MappingTree, row: JdvTreeItem): void {
  if (isNestedObject(row) && !row.expanded) {
    expand(tree, row);
    return;
  }
  if (isColumn(row)) {
    tree.selectColumn(row, !row.field.selected);
  } else {
    row.field.selected = !row.field.selected;
    if (!row.field.selected) tree.unload(row);
    else void tree.load(row);
  }
  tree.changed();
}

/** The first time, a table is chosen and read. */
export function expand(tree: MappingTree, row: JdvTreeItem): void {
  row.expanded = true;
  if (isNestedObject(row) && !row.expandedOnce && row.children) {
    row.field.selected = true;
    row.expandedOnce = true;
    void tree.load(row);
  }
  tree.changed();
}

export function collapse(tree: MappingTree, row: JdvTreeItem): void {
  row.expanded = false;
  tree.changed();
}

export const canRename = (row: JdvTreeItem): boolean =>
  row.type === JdvTreeItemType.Field && row.field.selected && !isRootKey(row);

export function rename(tree: MappingTree, row: JdvTreeItem, key: string): void {
  row.field.jsonKeyname = key.trim();
  tree.changed();
}

/** What may be offered for the rows of a table: one that others refer to is not theirs to delete. */
export function getAvailableCrudOp({ field }: JdvTreeItem): readonly Operation[] {
  return field.dbReference?.kind === "n:1" ? ["INSERT", "UPDATE"] : ["INSERT", "UPDATE", "DELETE"];
}

/** Of the root table for its opening row, else of the row's own table. */
export function optionsOf(value: JdvEditorValue, row: JdvTreeItem): JdvObjectOptions | undefined {
  return isNestedObject(row) ? row.field.options : rootObject(value)?.options;
}

export const rootObject = ({ jdvObjects, rootJdvObjectId }: JdvEditorValue) =>
  jdvObjects.find(({ id }) => id === rootJdvObjectId);

export function toggleOperation(tree: MappingTree, row: JdvTreeItem, operation: Operation): void {
  if (!getAvailableCrudOp(row).includes(operation)) return;
  const owner = isNestedObject(row) ? row.field : rootObject(tree.value);
  if (!owner) return;
  const flag = operationFlags[operation];
  owner.options = { ...owner.options, [flag]: !owner.options?.[flag] };
  tree.changed();
}

/** All columns of a table, but for those that leave no choice. */
export function selectAll(tree: MappingTree, row: JdvTreeItem, selected: boolean): void {
  for (const one of rowsBelow(tree.value, row)) {
    const isFixed = one.validators.get(JdvValidationKind.Column)?.unsupported;
    if (isColumn(one) && !isFixed) tree.selectColumn(one, selected);
  }
  tree.changed();
}

/** The root's opening row stands for the whole list. */
function rowsBelow(value: JdvEditorValue, row: JdvTreeItem): readonly JdvTreeItem[] {
  if (!isNestedObject(row)) return value.currentTreeItems;
  return row.expanded ? (row.children ?? []) : [];
}

export function deleteTable(tree: MappingTree, row: JdvTreeItem): void {
  const list = listOf(tree.value, row);
  const index = list.indexOf(row);
  if (index < 0) return;
  tree.unload(row);
  list.splice(index, 1);
  tree.changed();
}

/**
 * Adds a table below a nested object, or below the root for its opening row. Resolves with the new row,
 * whose fields are still to come.
 */
export async function addTable(
  tree: MappingTree,
  row: JdvTreeItem,
  { schema, table }: TableName,
): Promise<JdvTreeItem | undefined> {
  const { facts, value } = tree;
  const owner = isNestedObject(row) ? row : undefined;
  // What still loads there would take the new row away.
  if (owner) {
    expand(tree, owner);
    await owner.load?.done;
  }
  const parentTable = tableOf(value, owner);
  const known = (await facts.columnsOf(parentTable)).find(
    ({ referenceMapping: link }) =>
      link?.referencedSchema === schema && link.referencedTable === table,
  )?.referenceMapping;
  const list = owner ? (owner.children ?? []) : value.currentTreeItems;
  if (list.at(-1)?.type !== JdvTreeItemType.ObjectEnd) return undefined;
  const field: JdvObjectField = {
    fieldId: newId(),
    parentReferenceId: owner?.field.objectReferenceId,
    jsonKeyname: table,
    dbName: writtenTable({ schema, table }),
    position: list.length - 1,
    objectReferenceId: newId(),
    objectReference: known
      ? { ...known }
      : {
          kind: "",
          baseColumn: "",
          referencedColumn: "",
          referencedSchema: schema,
          referencedTable: table,
        },
    dbReference: known,
    lev: (owner?.field.lev ?? 0) + 1,
    selected: true,
  };
  const added = nestedRow(owner, field);
  added.expandedOnce = true;
  list.splice(-1, 0, added);
  void tree.load(added);
  tree.changed();
  return added;
}

/** `row` is the opening row of a nested table, whose two columns its owner holds. */
export function chooseLinkColumn(
  tree: MappingTree,
  { parent: owner }: JdvTreeItem,
  side: "baseColumn" | "referencedColumn",
  column: string,
): void {
  const reference = owner?.field.objectReference;
  if (!reference) return;
  reference[side] = column;
  const child = owner.children?.find(
    (one) => isColumn(one) && one.field.dbName === reference.referencedColumn,
  );
  reference.kind = child?.field.dbColumn?.isPrimary ? "1:1" : "1:n";
  checkLink(tree.value, owner);
  tree.changed();
}

/** Begins a new design; what was stored for another table is of no use. */
export function updateJdvObjectRootTable(tree: MappingTree, root: Partial<TableName>): void {
  const { value } = tree;
  const { jdvViewInfo: info } = value;
  const isSame =
    (root.schema ?? info.rootTableSchema) === info.rootTableSchema &&
    (root.table ?? info.rootTableName) === info.rootTableName;
  if (isSame) {
    // Chosen once more: either nothing has changed, or it is to be tried again.
    if (value.load?.state === "failed") void tree.load();
    return;
  }
  info.rootTableSchema = root.schema ?? info.rootTableSchema;
  info.rootTableName = root.table ?? info.rootTableName;
  info.objects = undefined;
  value.rootJdvObjectId = undefined;
  value.jdvObjects = [];
  value.createView = true;
  void tree.start();
  tree.changed();
}
