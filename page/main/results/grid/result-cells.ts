import type { ReactNode } from "react";
import { Settings } from "../../../app";
import { isDefaultCellValue } from "../../../base";
import type { CellComponent, ColumnInfo, RowRecord } from "../../../controls";
import { type ColumnKind, kindOfValue } from "../../../controls/column-kinds";
import { isClosed, mayEdit, tellTyping } from "../edit-questions";
import type { RowChange } from "../editing-info";
import type { ResultSet } from "../result-set";
import type { ControlView, EditedCells } from "./cell-editor";
import { isLongText } from "./cell-texts";
import { areEqualValues, editedText, readTyped, typedDate, typedKind } from "./typed-values";
import { valueControl } from "./value-editors";

/** What the cells of a result hold, and what can be typed into them. */
export class ResultCells implements EditedCells {
  private readonly layout: string;
  private knownColumns?: readonly ColumnInfo[];
  private infos: ReadonlyMap<string, ColumnInfo> = new Map();

  constructor(private readonly set: ResultSet) {
    this.layout = set.layout;
  }

  /** As of the last answer: every page brings columns of its own. Other ones get another grid. */
  infoOf(field: string): ColumnInfo {
    const { columns, layout } = this.set;
    if (columns !== this.knownColumns && layout === this.layout) {
      this.infos = new Map(columns.map((column) => [column.field, column]));
      this.knownColumns = columns;
    }
    return this.infos.get(field)!;
  }

  kindOf(cell: CellComponent): ColumnKind {
    return kindOfValue(this.infoOf(cell.getField()), cell.getValue());
  }

  changeOf(cell: CellComponent): RowChange | undefined {
    return this.set.edited.changeOf(cell.getData() as RowRecord);
  }

  isDefault(cell: CellComponent): boolean {
    return this.isDefaultIn(cell.getData() as RowRecord, cell.getField());
  }

  /** What stands there by default is known when the row is read again. */
  isDefaultIn(row: RowRecord, field: string): boolean {
    const { title } = this.infoOf(field);
    return isDefaultCellValue(this.set.edited.changeOf(row)?.changes.get(title));
  }

  get isEditingOn(): boolean {
    return this.set.editing !== undefined || Settings.get("editor.editOnDoubleClick", true);
  }

  canChange(cell: CellComponent): boolean {
    const { title } = this.infoOf(cell.getField());
    return (
      this.set.updatable &&
      !isClosed(this.set) &&
      this.isEditingOn &&
      !this.changeOf(cell)?.deleted &&
      !this.set.readOnlyTitles.includes(title) &&
      this.kindOf(cell) !== "blob"
    );
  }

  /** A field in the cell is for what can be read there. */
  hasField(cell: CellComponent): boolean {
    return this.canChange(cell) && !isLongText(cell.getValue());
  }

  canType(cell: CellComponent): boolean {
    if (!mayEdit(this.set)) return false;
    if (this.hasField(cell)) return true;
    // It can be in a row that is marked as deleted.
    if (!this.isEditingOn) tellTyping("Press Start Editing before you change anything.");
    else if (!this.canChange(cell)) tellTyping("Nothing can be typed into this cell.");
    else tellTyping("This text is too long for its cell. Press Enter to change it.");
    return false;
  }

  renderControl(view: ControlView): ReactNode {
    return valueControl(this.kindOf(view.cell), view);
  }

  textOf(cell: CellComponent): string {
    // Where the column has no default, the row holds a value that nobody gave, and that is not stored.
    const isMissing =
      this.isDefault(cell) && (this.infoOf(cell.getField()).default ?? null) === null;
    return isMissing ? "" : editedText(cell.getValue(), this.kindOf(cell));
  }

  read(text: string, cell: CellComponent): unknown {
    const info = this.infoOf(cell.getField());
    const shown = cell.getValue();
    const isDate = text !== shown && /date|timestamp/i.test(info.declaredType ?? "");
    const typed = isDate
      ? typedDate(
          text,
          this.set.rows.map((row) => row[info.field]),
        )
      : text;
    const value = readTyped(typed, typedKind(info, shown), shown);
    // 30 in place of 40 is the former 30.00 again.
    const former = this.changeOf(cell)?.row[info.title];
    return areEqualValues(value, former, info) ? former : value;
  }

  isSame(value: unknown, cell: CellComponent, isConfirmed: boolean): boolean {
    return this.isDefault(cell)
      ? !isConfirmed && (value === null || value === "")
      : areEqualValues(value, cell.getValue(), this.infoOf(cell.getField()));
  }
}
