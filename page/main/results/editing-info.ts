import { isDefaultCellValue, pluralize } from "../../base";
import type { RowRecord } from "../../controls";
import { areEqualValues } from "./grid/typed-values";

/** A changed field. The value is `defaultCellValue` where the column's default shall be taken. */
export interface FieldChange {
  field: string;
  value: unknown;
  /** Before the first change. Who enters it again takes the change back. */
  former?: unknown;
}

/** What the user did to one row. */
export interface RowChange {
  /** One for each changed field. */
  changes: readonly FieldChange[];
  deleted: boolean;
  added: boolean;
  /** In column order, as they were before the first change. New rows have a number of their own instead. */
  pkValues: readonly unknown[];
  /** The new row itself: no page has it. */
  row?: RowRecord;
}

/** The changes of a result set that are not yet applied. The functions below answer new ones. */
export interface EditingInfo {
  /** By position in the shown page, from 0. The numbers of new rows lie behind all of these. */
  rowChanges: ReadonlyMap<number, RowChange>;
  /** Why the last commit failed, by the position of the row. */
  errors?: readonly string[];
  /** The statements are shown in place of the rows. */
  previewActive: boolean;
  /** Where the grid begins when it comes back from the preview. */
  selectedRowIndex?: number;
}

export const noEdits: EditingInfo = { rowChanges: new Map(), previewActive: false };

export function recordEdit(
  editing: EditingInfo,
  rowIndex: number,
  change: FieldChange,
  pkValues: readonly unknown[],
): EditingInfo {
  const row = editing.rowChanges.get(rowIndex) ?? unchanged(pkValues);
  const { value } = change;
  const last = row.changes.find(({ field }) => field === change.field);
  const first = last ?? change;
  const isFormer = "former" in first && areEqualValues(value, first.former);
  const changes = isFormer
    ? row.changes.filter((each) => each !== last)
    : last
      ? row.changes.map((each) => (each === last ? { ...last, value } : each))
      : [...row.changes, change];
  return withRows(editing, [[rowIndex, { ...row, changes }]]);
}

/** Marks rows as deleted, or takes the mark back. */
export function toggleDeleted(
  editing: EditingInfo,
  rows: readonly (readonly [rowIndex: number, pkValues: readonly unknown[]])[],
): EditingInfo {
  const toggled = rows.map(([rowIndex, pkValues]) => {
    const row = editing.rowChanges.get(rowIndex) ?? unchanged(pkValues);
    return [rowIndex, { ...row, deleted: !row.deleted }] as const;
  });
  return withRows(editing, toggled);
}

/** Every field of a new row begins with the default of its column. */
export function addRow(
  editing: EditingInfo,
  rowIndex: number,
  changes: readonly FieldChange[],
  row?: RowRecord,
): EditingInfo {
  const added = { ...unchanged([`+${rowIndex}`]), changes, added: true, row };
  return withRows(editing, [[rowIndex, added]]);
}

/** What is left when the others are applied or wait for their rows. Nothing when there are none. */
export function newRowsOf(editing?: EditingInfo, applied = noEdits): EditingInfo | undefined {
  const rows = [...(editing?.rowChanges ?? [])].filter(([rowIndex, { added }]) => {
    return added && !applied.rowChanges.has(rowIndex);
  });
  return editing && rows.length > 0 ? { ...editing, rowChanges: new Map(rows) } : undefined;
}

/** The rows of a page with the changes in them. */
export function withEdits(rows: RowRecord[], editing?: EditingInfo): RowRecord[] {
  for (const [rowIndex, { added, changes }] of editing?.rowChanges ?? []) {
    if (!added) writeChanges(rows[rowIndex], changes);
  }
  return rows;
}

export function writeChanges(row: RowRecord, changes: readonly FieldChange[]): RowRecord {
  for (const { field, value } of changes) if (!isDefaultCellValue(value)) row[field] = value;
  return row;
}

/** "Editing, 2 rows affected (4 fields changed, 1 row added)" */
export function summaryOf({ rowChanges }: EditingInfo): string {
  const rows = [...rowChanges.values()];
  const fields = rows.reduce((count, { changes }) => count + changes.length, 0);
  const deleted = rows.filter((row) => row.deleted).length;
  const added = rows.filter((row) => row.added).length;
  const details = [
    `${pluralize("field", fields)} changed`,
    deleted > 0 && `${pluralize("row", deleted)} deleted`,
    added > 0 && `${pluralize("row", added)} added`,
  ];
  return `Editing, ${pluralize("row", rows.length)} affected (${details.filter(Boolean).join(", ")})`;
}

const unchanged = (pkValues: readonly unknown[]): RowChange => ({
  changes: [],
  deleted: false,
  added: false,
  pkValues,
});

/** What the last commit had to say no longer fits: its statements are others now. */
function withRows(
  { previewActive, rowChanges }: EditingInfo,
  rows: readonly (readonly [number, RowChange])[],
): EditingInfo {
  const changed = new Map([...rowChanges, ...rows]);
  for (const [rowIndex, { added, changes, deleted }] of rows) {
    if (!added && !deleted && changes.length === 0) changed.delete(rowIndex);
  }
  return { rowChanges: changed, previewActive };
}
