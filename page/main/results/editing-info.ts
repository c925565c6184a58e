import { pluralize } from "../../base";
import type { RowRecord } from "../../controls";
import type { RowId } from "./row-id";

/** What the user did to one row. Columns are known by their titles: they can come again at other places. */
export interface RowChange {
  /** As it was seen before. */
  row: RowRecord;
  /** Position in the shown page. New rows stand behind all others. */
  rowIndex: number;
  /** The value is `defaultCellValue` where the column's default shall be taken. */
  changes: ReadonlyMap<string, unknown>;
  deleted: boolean;
  added: boolean;
}

export type RowChanges = ReadonlyMap<RowId, RowChange>;

/** Why a commit has failed, and at which row. */
export interface Refusal {
  id: RowId;
  reason: string;
}

/** The changes of a result set that are not yet applied. The functions below answer new ones. */
export interface EditingInfo {
  rowChanges: RowChanges;
  /** Of the last commit. */
  refusal?: Refusal;
  /** The statements are shown over the rows. */
  previewActive: boolean;
}

export const noEdits: EditingInfo = { rowChanges: new Map(), previewActive: false };

/** What the last commit had to say no longer fits: its statements are others now. */
export function withChanges(
  { previewActive, rowChanges }: EditingInfo,
  changed: readonly (readonly [RowId, RowChange])[],
): EditingInfo {
  const all = new Map([...rowChanges, ...changed]);
  for (const [id, { added, changes, deleted }] of changed) {
    if (!added && !deleted && changes.size === 0) all.delete(id);
  }
  return { previewActive, rowChanges: all };
}

/** "Editing, 2 rows affected (4 fields changed, 1 row added)" */
export function summaryOf({ rowChanges }: EditingInfo): string {
  const rows = [...rowChanges.values()];
  const fields = rows.reduce((count, { changes }) => count + changes.size, 0);
  const deleted = rows.filter((row) => row.deleted).length;
  const added = rows.filter((row) => row.added).length;
  const details = [
    `${pluralize("field", fields)} changed`,
    deleted > 0 && `${pluralize("row", deleted)} deleted`,
    added > 0 && `${pluralize("row", added)} added`,
  ];
  return `Editing, ${pluralize("row", rows.length)} affected (${details.filter(Boolean).join(", ")})`;
}
