import type { Tabulator } from "tabulator-tables";
import { type GridInternals, internalsOf } from "./internals";

/** Pixels to both sides of the view where columns are drawn, too. */
const sideMargin = 400;

/**
 * Keeps the work of a turn of the wheel to what comes into view, however many columns there are. The
 * component would make an element for every cell of a row, draw the columns of five screens, and lay
 * out all of them anew for each row, to measure it.
 */
export function drawWhatIsInView(grid: Tabulator, rowHeight?: number): void {
  const { columnManager, modules, rowManager } = internalsOf(grid);
  makeCellsWhenAsked(columnManager);
  // At the end of each edit it would draw all rows anew, and take away the cell that is being pressed.
  const restoreRedraw = columnManager.restoreRedraw.bind(columnManager);
  columnManager.restoreRedraw = () => {
    columnManager.redrawBlockUpdate ??= true;
    restoreRedraw();
  };
  const markEditable = modules.edit.updateCellClass.bind(modules.edit);
  modules.edit.updateCellClass = (cell) => cell.element && markEditable(cell);
  grid.on("tableBuilt", () => {
    const { renderer } = columnManager;
    renderer.calcWindowBuffer = () => {
      renderer.windowBuffer = sideMargin;
    };
    if (rowHeight) scrollEvenRows(rowManager, rowHeight);
  });
}

function scrollEvenRows(manager: GridInternals["rowManager"], height: number): void {
  const { element, renderer } = manager;
  // Missing where all rows are drawn.
  if (!renderer._virtualRenderFill) return;

  const scrollRows = renderer.scrollRows.bind(renderer);
  renderer.scrollRows = (top, isUp) => {
    const { vDomBottom, vDomScrollPosBottom, vDomScrollPosTop, vDomTop, vDomWindowBuffer } =
      renderer;
    const way = isUp ? vDomScrollPosTop - top : top - vDomScrollPosBottom;
    if (way > 0 && way <= vDomWindowBuffer * 2) {
      const count = Math.floor(way / height);
      const first = isUp ? Math.max(vDomTop - count, 0) : vDomBottom + 1;
      // Rows that have their cells are not measured.
      for (const row of manager.getDisplayRows().slice(first, first + count)) row.initialize();
    }
    scrollRows(top, isUp);
  };

  const { visibleRows } = renderer;
  renderer.visibleRows = (withMargins) => {
    if (withMargins) return visibleRows.call(renderer, withMargins);
    const { clientHeight, scrollTop } = element;
    const first = Math.max(Math.floor(scrollTop / height), renderer.vDomTop);
    const last = Math.min(Math.floor((scrollTop + clientHeight) / height), renderer.vDomBottom);
    return manager.getDisplayRows().slice(first, last + 1);
  };
}

/** The component's own cell, as far as it goes by its element. */
interface Cell {
  element: HTMLElement | false | null;
  value: unknown;
  initialValue: unknown;
  /** Its content has to follow its value. */
  loaded: boolean;
  column: GridColumn;
  row: { data: object; heightInitialized: boolean; deleteCell(cell: Cell): void };
  generateElement(): void;
  _configureCell(): void;
  layoutElement(): void;
  getElement(containerOnly?: boolean): HTMLElement;
  setWidth(): void;
  setHeight(): void;
  delete(): void;
}

type CellClass = new (column: GridColumn, row: object) => Cell;

export interface GridColumn {
  cells: Cell[];
  getFieldValue(data: object): unknown;
  generateCell(row: object): Cell;
  deleteCell(cell: Cell): void;
}

let lateCell: CellClass | undefined;

function makeCellsWhenAsked(columnManager: GridInternals["columnManager"]): void {
  columnManager.generateCells = (row) =>
    columnManager.columnsByIndex.map((column) => {
      if (!lateCell) {
        // The component keeps the class of its cells to itself, until there is one.
        const cell = column.generateCell(row);
        lateCell = withLateElement(cell.constructor as CellClass);
        return cell;
      }
      const cell = new lateCell(column, row);
      column.cells.push(cell);
      return cell;
    });
}

/** What means nothing before there is an element, which takes it over when it is made. */
const looks = [
  "setWidth",
  "clearWidth",
  "getWidth",
  "setMinWidth",
  "setMaxWidth",
  "setHeight",
  "clearHeight",
  "getHeight",
  "show",
  "hide",
  "cellRendered",
];

function withLateElement(BuiltCell: CellClass): CellClass {
  class LateCell extends BuiltCell {
    /** Called by the constructor, which leaves the rest to `getElement`. */
    build(): void {
      this.value = this.column.getFieldValue(this.row.data);
      this.initialValue = this.value;
    }

    override getElement(containerOnly?: boolean): HTMLElement {
      if (this.element === null) {
        this.generateElement();
        this.setWidth();
        this._configureCell();
        if (this.row.heightInitialized) this.setHeight();
        this.loaded = true;
        this.layoutElement();
      }
      return super.getElement(containerOnly);
    }

    override delete(): void {
      if (this.element) {
        super.delete();
        return;
      }
      this.element = false;
      this.column.deleteCell(this);
      this.row.deleteCell(this);
    }
  }

  const own = LateCell.prototype as unknown as Record<string, (this: Cell) => unknown>;
  for (const name of looks) {
    const change = own[name];
    own[name] = function () {
      return this.element ? change.call(this) : 0;
    };
  }
  return LateCell;
}
