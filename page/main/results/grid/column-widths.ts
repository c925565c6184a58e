import { Settings } from "../../../app";
import type { ColumnComponent, RowRecord, TreeGrid } from "../../../controls";
import { kindOf } from "../../../controls/column-kinds";
import type { ResultSet } from "../result-set";
import { fieldsWithLongTexts, hasWholeValues, longestValues } from "./columns";

/** Gives the columns of a result room for what they hold, unless the user has chosen their widths. */
export class ColumnWidths {
  private readonly wideColumnWidth = Settings.get("editor.wideColumnsWidth", 800);
  /** Of the longest figure so far that a column has been widened for, by field. */
  private readonly measuredLengths: Map<string, number>;

  constructor(
    private readonly set: ResultSet,
    private readonly grid: () => TreeGrid | null,
  ) {
    const known = Array.from(set.columnWidths, ([field, { longest }]) => [field, longest] as const);
    this.measuredLengths = new Map(known);
  }

  /** The grid fits its columns to the rows that come first; others may hold longer values. */
  widenFor(rows: readonly RowRecord[], ofTexts = true): void {
    const { drawn } = this;
    // Out of sight it waits for all of them.
    if (drawn.length === 0 || drawn.some((column) => !column.getWidth())) return;
    const columns = this.set.columns.filter((column) => {
      return hasWholeValues(column) || (ofTexts && !this.isChosen(column.field));
    });
    const longest = longestValues(columns, rows);
    for (const [field, text] of longest) {
      if (text.length <= (this.measuredLengths.get(field) ?? 0)) longest.delete(field);
      else this.measuredLengths.set(field, text.length);
    }
    if (longest.size === 0) return;
    const { fontFamily, fontSize } = getComputedStyle(drawn[0].getElement());
    const ruler = document.createElement("canvas").getContext("2d")!;
    ruler.font = `${fontSize} ${fontFamily}`;
    const wider = drawn.flatMap((column) => {
      const { width } = ruler.measureText(longest.get(column.getField()) ?? "");
      const wanted = Math.min(Math.floor(width) + cellPadding, widestValues);
      return wanted > column.getWidth() ? [[column, wanted] as const] : [];
    });
    if (wider.length === 0) return;
    // Each width alone would lay out all columns anew.
    this.grid()?.beginUpdate();
    for (const [column, width] of wider) column.setWidth(width);
    this.grid()?.endUpdate();
  }

  /** For the rows of a page. */
  widenForLongTexts(rows: readonly RowRecord[]): void {
    const longFields = fieldsWithLongTexts(this.set.columns, rows);
    for (const column of this.drawn) {
      const field = column.getField();
      if (longFields.includes(field) && !this.isChosen(field))
        column.setWidth(this.wideColumnWidth);
    }
  }

  /** For the first row: columns without a value are as narrow as their titles. */
  widenForTyping(): void {
    const texts = this.set.columns.filter((column) => kindOf(column) === "text");
    for (const column of this.drawn) {
      const isText = texts.some(({ field }) => field === column.getField());
      if (isText && !this.isChosen(column.getField()) && column.getWidth() < roomForText)
        column.setWidth(roomForText);
    }
  }

  readonly choose = (column: ColumnComponent): void => this.keep(column, true);

  /** For the next grid. */
  keepAll(): void {
    for (const column of this.drawn) {
      // Out of sight it may never have got one.
      const hasWidth = column.getWidth() > 0;
      if (hasWidth && !this.isChosen(column.getField())) this.keep(column, false);
    }
  }

  private get drawn(): ColumnComponent[] {
    return this.grid()?.getColumns() ?? [];
  }

  private isChosen(field: string): boolean {
    return this.set.columnWidths.get(field)?.isChosen ?? false;
  }

  private keep(column: ColumnComponent, isChosen: boolean): void {
    const field = column.getField();
    const longest = this.measuredLengths.get(field) ?? 0;
    this.set.columnWidths.set(field, { width: column.getWidth(), longest, isChosen });
  }
}

/** In pixels. */
const cellPadding = 18;
const widestValues = 400;
const roomForText = 150;
