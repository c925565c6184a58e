import {
  isColumn,
  isRootKey,
  type JdvEditorValue,
  type JdvFieldValidation,
  type JdvTreeItem,
  JdvTreeItemType,
  JdvValidationKind,
  listOf,
  referencedTable,
  type TableName,
  tableOf,
  writtenTable,
} from "./records";

export const unsupportedColumnDataTypes: readonly string[] = [
  "json",
  "vector",
  "geometry",
  "point",
  "linestring",
  "polygon",
  "multipoint",
  "multilinestring",
  "multipolygon",
  "geometrycollection",
];

/** Chooses or leaves out the columns that leave the user no choice. */
export function checkColumn({ field, validators }: JdvTreeItem): void {
  const { datatype = "", isGenerated, isPrimary } = field.dbColumn ?? {};
  const fix = (selected: boolean, message: string) => {
    field.selected = selected;
    validators.set(JdvValidationKind.Column, { unsupported: true, message });
  };
  if (isPrimary) {
    if (field.lev === 1) field.jsonKeyname = "_id";
    fix(true, "Primary key should always be selected.");
  }
  if (isGenerated) fix(false, "Generated columns are not supported.");
  else if (unsupportedColumnDataTypes.includes(datatype)) {
    fix(false, `Column datatype '${datatype}' is not supported.`);
  }
}

export function keyProblem(key: string): string | undefined {
  if (key === "_id" || key === "_metadata") return `Cannot use ${key} as json key.`;
  return key === "" ? "Key name cannot be empty." : undefined;
}

/**
 * Checks the keys of all fields, table by table. Only chosen fields are part of the documents, so whatever
 * is chosen, left out or renamed concerns also those that had, or now have, the same key.
 */
export function checkKeys(
  value: JdvEditorValue,
  rows: readonly JdvTreeItem[] = value.currentTreeItems,
  table: TableName = tableOf(value),
): void {
  const fields = rows.filter(({ type }) => type === JdvTreeItemType.Field);
  const counts = new Map<string, number>();
  for (const { field } of fields) {
    if (field.selected) counts.set(field.jsonKeyname, (counts.get(field.jsonKeyname) ?? 0) + 1);
  }
  for (const row of fields) {
    checkKeys(value, row.children ?? [], tableOf(value, row));
    const key = row.field.jsonKeyname;
    const isDuplicate = row.field.selected && counts.get(key)! > 1;
    const message =
      keyProblem(key) ??
      (isDuplicate ? "Cannot use duplicate json keys in the same table." : undefined);
    if (!message || isRootKey(row)) {
      row.validators.delete(JdvValidationKind.JsonKeyName);
      continue;
    }
    const target = referencedTable(row.field.objectReference);
    const name = target ? writtenTable(target) : `${writtenTable(table)}.${row.field.dbName}`;
    row.validators.set(JdvValidationKind.JsonKeyName, {
      invalid: true,
      message,
      additionalMessage: `Json keyname for ${name} is not valid: `,
      ...(!keyProblem(key) && { kwargs: { dupKeyname: key } }),
    });
  }
}

/** Checks the columns that link a nested object to the table around it. */
export function checkLink(value: JdvEditorValue, row: JdvTreeItem): void {
  const reference = row.field.objectReference;
  const children = row.children ?? [];
  if (!reference || children[0]?.type !== JdvTreeItemType.ObjectStart) return;
  const find = (rows: readonly JdvTreeItem[], column: string) =>
    rows.find((one) => isColumn(one) && one.field.dbName === column)?.field.dbColumn;
  const base = find(listOf(value, row), reference.baseColumn);
  const child = find(children, reference.referencedColumn);
  if (base && child && (base.isPrimary || child.isPrimary)) {
    row.validators.delete(JdvValidationKind.ObjectReference);
    return;
  }
  reference.kind = "";
  const tables = [tableOf(value, row.parent), tableOf(value, row)].map(writtenTable);
  row.validators.set(JdvValidationKind.ObjectReference, {
    invalid: true,
    message:
      base && child
        ? "The primary key for at least one of the two tables must be selected."
        : "Parent and child columns must be selected.",
    additionalMessage: `Link between ${tables.join(" and ")} is not valid: `,
  });
}

export const isRefused = (
  { validators }: JdvTreeItem,
  kind: JdvValidationKind,
): JdvFieldValidation | undefined => {
  const found = validators.get(kind);
  return found?.invalid ? found : undefined;
};

export const loadMessages = {
  failed: "The fields could not be loaded.",
  loading: "The fields are still being loaded.",
};

/** Why the design cannot be accepted; empty when it can. */
export function validateJdvObjectFields(
  value: Pick<JdvEditorValue, "currentTreeItems" | "load">,
): string[] {
  const messages: string[] = [];
  // A statement without the missing fields would take them out of the stored view.
  const states = new Set([value.load?.state]);
  const visit = (rows: readonly JdvTreeItem[]) => {
    for (const row of rows) {
      visit(row.children ?? []);
      const { field, type, validators } = row;
      const isChosen = type === JdvTreeItemType.Field && field.selected;
      if (isChosen && row.children?.[0]?.type === JdvTreeItemType.Placeholder) {
        states.add(row.load?.state ?? "loading");
      }
      if (!isChosen && type !== JdvTreeItemType.ObjectStart) continue;
      for (const { additionalMessage = "", invalid, message } of validators.values()) {
        if (invalid) messages.push(additionalMessage + message);
      }
    }
  };
  visit(value.currentTreeItems);
  for (const state of ["loading", "failed"] as const) {
    if (states.has(state)) messages.unshift(loadMessages[state]);
  }
  return messages;
}
