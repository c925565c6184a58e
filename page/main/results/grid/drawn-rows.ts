import {
  Assets,
  type CellComponent,
  cellIcon,
  type RowComponent,
  type RowRecord,
} from "../../../controls";
import type { ColumnKind } from "../../../controls/column-kinds";
import type { RowChange } from "../editing-info";
import type { ResultSet } from "../result-set";
import { shownText } from "./cell-texts";
import type { ResultCells } from "./result-cells";

const momentKinds: ColumnKind[] = ["date", "dateTime", "time"];

const pictures: Partial<Record<ColumnKind, string>> = {
  blob: Assets.data.blobIcon,
  vector: Assets.data.vectorIcon,
  geometry: Assets.data.geometryIcon,
};

/** Draws the rows of a result with the marks of what is not applied yet. */
export class DrawnRows {
  /** What the grid has drawn so far, by what it shows, and with which changes. */
  private rows = new WeakMap<RowRecord, RowComponent>();
  private readonly changes = new WeakMap<RowRecord, RowChange | undefined>();

  constructor(
    private readonly set: ResultSet,
    private readonly cells: ResultCells,
  ) {}

  /** To be called when all rows come anew. */
  forget(): void {
    this.rows = new WeakMap();
  }

  /** Draws what has changed since, and leaves all other rows alone. */
  refresh(): void {
    for (const data of this.set.edited.touched) {
      const row = this.rows.get(data);
      const former = this.changes.get(data);
      if (!row || former === this.set.edited.changeOf(data)) continue;
      // It is about to go.
      if (former?.deleted && !this.set.rows.includes(data)) continue;
      this.formatRow(row);
      for (const cell of row.getCells()) {
        const isEdited = cell.getElement().querySelector(".cellEditorHost");
        // The table can have made something else of it.
        if (!isEdited) cell.setValue(data[cell.getField()] as never);
      }
    }
  }

  readonly formatRow = (row: RowComponent): void => {
    const data = row.getData() as RowRecord;
    this.rows.set(data, row);
    const change = this.set.edited.changeOf(data);
    this.changes.set(data, change);
    const { added = false, deleted = false } = change ?? {};
    row.getElement().classList.toggle("added", added);
    row.getElement().classList.toggle("deleted", deleted && !added);
  };

  readonly formatCell = (cell: CellComponent): HTMLElement | string => {
    const change = this.cells.changeOf(cell);
    const element = cell.getElement();
    const isChanged = change?.changes.has(this.cells.infoOf(cell.getField()).title) ?? false;
    element.classList.toggle("changed", isChanged && !change?.added);

    const value = cell.getValue();
    const kind = this.cells.kindOf(cell);
    delete element.dataset.tooltip;
    const [picture, name] = this.cells.isDefault(cell)
      ? [Assets.data.defaultValueIcon, "DEFAULT"]
      : value === null || value === undefined
        ? [Assets.data.nullIcon, "NULL"]
        : [pictures[kind], kind];
    // On the cell: where texts can be typed, screen readers pass over pictures.
    element.ariaLabel = picture ? name : null;
    if (picture) return cellIcon(picture, { width: 30, height: 11 });
    const text = shownText(value, kind);
    // JSON, markup and paths are read from the left, whatever their first letter is.
    element.classList.toggle("code", /^\s*[[{</\\]/.test(text));
    // A date stands there in the user's own form, and without its time.
    const isOwnForm = momentKinds.includes(kind) && text !== value;
    element.dataset.tooltip = isOwnForm ? String(value) : "expand";
    if (kind === "json") element.dataset.tooltipLang = "json";
    return text;
  };
}
