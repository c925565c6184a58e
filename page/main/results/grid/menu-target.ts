import {
  DialogType,
  defaultCellValue,
  errorText,
  isDefaultCellValue,
  pluralize,
  ui,
} from "../../../base";
import type { CellComponent, RowRecord, TreeGrid } from "../../../controls";
import { type ColumnKind, kindOfValue } from "../../../controls/column-kinds";
import type { FieldEditor } from "../field-editor/field-editor";
import type { ResultSet } from "../result-set";
import { canChange, type MenuTarget } from "./cell-commands";
import { type CopyFormat, copiedRows, copiedText } from "./cell-texts";
import type { ResultCells } from "./result-cells";
import { bytesOfValue, typedKind, valueOfBytes } from "./typed-values";

/** Where the menu of a cell belongs to. */
interface MenuPlace {
  set: ResultSet;
  cells: ResultCells;
  grid: TreeGrid;
  dialog: FieldEditor;
  /** Rows have got other marks. */
  refresh(): void;
}

/** What the commands of the menu do with a cell, and with the rows that are selected beside it. */
export function menuTarget(cell: CellComponent, place: MenuPlace): MenuTarget {
  const { cells, dialog, grid, refresh, set } = place;
  const column = cells.infoOf(cell.getField());
  const data = cell.getData() as RowRecord;
  // In the order that the user sees, which sorting may have changed.
  const shown = grid.getRows("active");
  const selected = shown.filter((row) => row.isSelected());
  const rows = selected.length > 0 ? selected.map((row) => row.getData() as RowRecord) : [data];
  const valueIn = (row: RowRecord, field: string) =>
    cells.isDefaultIn(row, field) ? defaultCellValue : row[field];
  const target: MenuTarget = {
    column,
    // What DEFAULT stands for is not there yet.
    value: cells.isDefault(cell) ? null : cell.getValue(),
    isEditable: set.updatable && !set.isCommitting && !set.isGoing,
    isReadOnly: set.readOnlyTitles.includes(column.title),
    isDeleted: cells.changeOf(cell)?.deleted ?? false,
    selectedRowCount: selected.length,
    copied: (isQuoted) => {
      const value = valueIn(data, column.field);
      return copiedText(value, kindOfValue(column, value), isQuoted);
    },
    copiedRows: (format: CopyFormat, ofAll = false) => {
      const { columns, hasOtherPages } = set;
      const all = () => shown.map((row) => row.getData() as RowRecord);
      const copied = (ofAll ? all() : rows).map((row) =>
        columns.map(({ field }) => valueIn(row, field)),
      );
      if (ofAll && hasOtherPages) {
        const text = `Copied the ${pluralize("row", copied.length)} of this page. The result has more.`;
        void ui.showInformationMessage(text);
      }
      return copiedRows(copied, columns, format);
    },
    set: (value) => {
      const former = data[column.field];
      // Others can have come in place of the rows while the menu or a dialog was open.
      const row = grid.getRows("active").find((each) => each.getData() === data);
      if (!isDefaultCellValue(value)) row?.getCell(column.field).setValue(value, true);
      set.editField(data, column.title, value, former);
    },
    openEditor: () => {
      editInDialog(target, dialog).catch((error) => ui.showErrorMessage(errorText(error)));
    },
    toggleDeleted: () => {
      set.toggleDeleted(rows);
      // While others are on their way, news of the result are drawn a little later.
      refresh();
    },
  };
  return target;
}

const fieldNames: Partial<Record<ColumnKind, string>> = {
  blob: "Blob",
  geometry: "Geometry",
  json: "JSON",
};

async function editInDialog(target: MenuTarget, dialog: FieldEditor): Promise<void> {
  const { column, set, value } = target;
  const kind = kindOfValue(column, value);
  const bytes = bytesOfValue(value, kind);
  const isReadOnly = !canChange(target);
  const parameters = { dataType: column.dataType.type, value: bytes, isReadOnly };
  const title = `Edit ${fieldNames[kind] ?? "String"} Data`;
  const result = await dialog.show({
    id: "fieldEditor",
    type: DialogType.Prompt,
    title,
    parameters,
  });
  if (typeof result !== "object" || isReadOnly || result.value === bytes) return;
  set(valueOfBytes(result.value!, typedKind(column, value), value));
}
