import type { CellComponent, ColumnComponent, RowComponent, Tabulator } from "tabulator-tables";
import { KeyboardKeys, SelectionType } from "../../base";
import { announce } from "../announce";
import { copyCells, isCommandKey, listenToCopying, pressCell, takeSelectAll } from "./cells";
import { HeaderKeys } from "./header-keys";
import { internalsOf, positionOf, type RowReader } from "./internals";
import type { TreeGridOptions } from "./options";
import type { RowFinder } from "./row-finder";
import { editableParts } from "./wheel";

/** A place in a grid; both numbers count from 0. */
export interface CellPlace {
  row: number;
  column: number;
}

interface GridSize {
  rows: number;
  columns: number;
  /** Rows. */
  page: number;
}

/** Where a key leads from a cell. Nothing when the key means nothing here. */
function nextCell(
  {
    key,
    ctrlKey,
    metaKey,
    shiftKey,
  }: Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "shiftKey">,
  { row, column }: CellPlace,
  { rows, columns, page }: GridSize,
): CellPlace | undefined {
  if (key === KeyboardKeys.Tab) {
    // From the end of a row to the next one, and out of the grid behind the last cell.
    const index = row * columns + column + (shiftKey ? -1 : 1);
    const isCell = index >= 0 && index < rows * columns;
    return isCell ? { row: Math.floor(index / columns), column: index % columns } : undefined;
  }
  const far = ctrlKey || metaKey;
  const place = (
    {
      ArrowLeft: { row, column: far ? 0 : column - 1 },
      ArrowRight: { row, column: far ? columns - 1 : column + 1 },
      ArrowUp: { row: far ? 0 : row - 1, column },
      ArrowDown: { row: far ? rows - 1 : row + 1, column },
      PageUp: { row: row - page, column },
      PageDown: { row: row + page, column },
      Home: { row: far ? 0 : row, column: 0 },
      End: { row: far ? rows - 1 : row, column: columns - 1 },
    } as Record<string, CellPlace>
  )[key];
  return (
    place && {
      row: Math.min(Math.max(place.row, 0), rows - 1),
      column: Math.min(Math.max(place.column, 0), columns - 1),
    }
  );
}

/** The cell that keys act on. With the focus on it, the grid is one stop of the Tab key. */
export class CurrentCell {
  /** By its row, which sorting moves. */
  private current?: { row: RowComponent; column: number };
  /**
   * Without a current cell: above which row the keys are, since their own is gone, or they have left the last one
   * downwards. What is typed there is meant for no row, and only keys up and down lead to those beside it.
   */
  private gap?: CellPlace & { left?: RowComponent };
  /** After Escape, the next Tab leads out of the cells. */
  private isLeaving = false;
  /** The rows' scroll area: the Tab stop while no cell is current. */
  private readonly area: HTMLElement;
  private readonly headers: HeaderKeys;
  /** Where the keys began to select rows. */
  private anchor?: RowComponent;
  /** Rows are picked one by one, and stay selected until the user clicks or types. */
  private isPicking = false;

  constructor(
    private readonly grid: Tabulator,
    private readonly rows: RowFinder,
    private readonly options: () => TreeGridOptions,
  ) {
    const area = internalsOf(grid).rowManager.element;
    this.area = area;
    area.addEventListener("keydown", this.handleKey);
    this.headers = new HeaderKeys(grid, (header) => {
      const column = this.columns.findIndex((each) => each.getElement() === header);
      this.moveTo({ row: 0, column });
    });
    listenToCopying(area, this.handleCopy);
    grid.on("cellClick", (_event, cell) => {
      this.isPicking = false;
      this.remember(cell);
      this.moveTo(this.place!);
    });
    grid.on("cellContext", (_event, cell) => {
      this.remember(cell);
      this.focus();
    });
    // A press in a header takes the focus from the cell, and would end the way of the keys.
    grid.on("headerClick", (_event, column) => {
      if (column.getElement() !== document.activeElement) this.focus();
    });
    // The row may have been replaced by another one at its place, which is the one to follow now.
    grid.on("dataSorting", () => {
      const { cell } = this;
      if (cell) this.remember(cell);
    });
    grid.on("cellEditing", (cell) => this.remember(cell));
    // From a cell that cannot be edited, the grid component takes the focus.
    grid.on("cellDblClick", () => {
      setTimeout(() => document.activeElement === document.body && this.focus());
    });

    // Scrolling, or in a new size, the grid component draws its rows anew, and the focus goes.
    let hadFocus = false;
    const isOnCell = () => {
      return document.activeElement !== area && area.contains(document.activeElement);
    };
    const note = () => {
      hadFocus = isOnCell() || this.cellOutOfView !== undefined;
    };
    const restore = () => {
      if (hadFocus && !isOnCell()) this.focus();
    };
    area.addEventListener("scroll", note, { capture: true });
    // The grid component listens to the area later than this, and draws then.
    grid.on("scrollVertical", restore);
    grid.on("scrollHorizontal", restore);
    grid.on("renderStarted", note);
    grid.on("renderComplete", restore);
    // Coming back by Shift+Tab must not meet the area once more.
    area.addEventListener("focusin", ({ target }) => {
      area.tabIndex = target === area ? 0 : -1;
      if (target === area) this.focus();
      else this.adopt(target as Element);
    });
    area.addEventListener("focusout", () => {
      area.tabIndex = 0;
    });
    // The keys may have been in other rows here. They go on in none of the new cells.
    grid.on("tableBuilt", () => {
      const { activeElement, body } = document;
      if (activeElement !== body && activeElement?.contains(area)) this.focus();
    });
  }

  goTo(cell: CellComponent): void {
    this.isPicking = false;
    this.remember(cell);
    this.moveAlone(this.place!);
  }

  /** Behind the last row, too, where nothing can be typed over. */
  goBelow(cell: CellComponent): void {
    this.remember(cell);
    const { column, row } = this.place!;
    this.gap = { row: row + 1, column, left: cell.getRow() };
    this.current = undefined;
    this.moveAlone(this.gap);
    if (!this.current) this.focus();
  }

  /** Back to where the keys were, or else to the first cell. */
  enter(): void {
    if (this.gap && !this.current) this.focus();
    else this.moveTo(this.place ?? { row: 0, column: 0 });
  }

  /** With its row as the only one selected, as by a click. */
  private moveAlone(place: CellPlace): void {
    const { selectionType = SelectionType.None } = this.options();
    const isSelecting = selectionType >= SelectionType.Single && !this.isPicking;
    if (isSelecting) this.grid.deselectRow();
    this.moveTo(place);
    if (isSelecting) this.current?.row.select();
  }

  private moveTo(place: CellPlace): void {
    const row = this.rows.at(place.row + 1);
    const column = this.columns[place.column];
    if (!row || !column) return;
    this.current = { row, column: place.column };
    // One direction after the other: the grid component loses cells when both change at once.
    const { area } = this;
    const { offsetLeft, offsetWidth } = column.getElement();
    this.scrollTo({ left: nearest(area.scrollLeft, area.clientWidth, offsetLeft, offsetWidth) });
    if (!row.getElement().isConnected) void this.rows.scrollTo(row, "center", true);
    const { offsetHeight, offsetTop } = row.getElement();
    this.scrollTo({ top: nearest(area.scrollTop, area.clientHeight, offsetTop, offsetHeight) });
    this.focus();
    // The grid can itself stand in something that scrolls, such as a notebook.
    this.cell?.getElement().scrollIntoView({ block: "nearest", inline: "nearest" });
  }

  private scrollTo(target: { left?: number; top?: number }): void {
    const { area } = this;
    area.scrollTo({ ...target, behavior: "instant" });
    // The browser would tell with the next frame only.
    area.dispatchEvent(new Event("scroll"));
  }

  /** Drawing anew takes the focused element away, and with it all further keys. */
  keepFocus(draw: () => void): void {
    const { area, key, place } = this;
    const hadFocus = area.contains(document.activeElement);
    const former = internalsOf(this.grid).rowManager.getDisplayRows();
    const isSelected = this.cell?.getRow().isSelected();
    draw();
    const hasMoved = key !== undefined && key !== this.key;
    if (hasMoved) this.follow(former, place!);
    if (isSelected) this.cell?.getRow().select();
    if (hadFocus && (hasMoved || !area.contains(document.activeElement))) this.focus();
  }

  private get key(): string | undefined {
    return this.keyOf(this.cell?.getRow());
  }

  private readonly keyOf = (row?: Pick<RowReader, "getData">): string | undefined =>
    row && this.options().rowKey?.(row.getData());

  /** To where the row is now, or into the gap that it has left below the nearest one above. */
  private follow(former: readonly RowReader[], { column, row }: CellPlace): void {
    const { keyOf } = this;
    const rows = internalsOf(this.grid).rowManager.getDisplayRows();
    const places = new Map(rows.map((each, index) => [keyOf(each), index]));
    const found = former.slice(0, row + 1).findLastIndex((each) => places.has(keyOf(each)));
    const place = found < 0 ? -1 : places.get(keyOf(former[found]))!;
    this.current = found === row ? { row: this.rows.at(place + 1)!, column } : undefined;
    this.gap = { row: place + 1, column };
  }

  private get columns(): ColumnComponent[] {
    return this.grid.getColumns().filter((column) => column.isVisible());
  }

  private get place(): CellPlace | undefined {
    return this.current && { row: positionOf(this.current.row) - 1, column: this.current.column };
  }

  /** Where keys lead that find no current cell: from the gap, if that is in view, or else to the first row there. */
  private nextWithoutCell(event: KeyboardEvent, size: GridSize): CellPlace | undefined {
    const { gap } = this;
    const isUpOrDown = /Up|Down/.test(event.key);
    // Whoever fills in a new row like a form goes on in it after Enter.
    if (gap?.left && !isUpOrDown && this.keyOf(gap.left) === this.keyOf(this.rows.at(size.rows)))
      return nextCell(event, { ...gap, row: size.rows - 1 }, size);
    // There can be fewer by now.
    if (gap) gap.row = Math.min(gap.row, size.rows);
    const rows = this.grid.getRows("visible").map((row) => positionOf(row) - 1);
    const [first = 0, last = first] = [rows[0], rows.at(-1)];
    if (!gap || gap.row < first || gap.row > last + 1) {
      return event.key.startsWith("Arrow") ? { row: first, column: 0 } : undefined;
    }
    // As if its row was still there: whoever goes on sideways without a look would type over another one.
    const next = nextCell(event, gap, { ...size, rows: size.rows + 1 });
    if (next?.row === gap.row) return Object.assign(gap, next);
    if (event.key === KeyboardKeys.Tab) return undefined;
    if (next && next.row > gap.row) next.row--;
    return next;
  }

  /** The cell that scrolling has taken out of view, while the rows have its focus. */
  private get cellOutOfView(): CellComponent | undefined {
    const cell = document.activeElement === this.area ? this.cell : undefined;
    return cell?.getElement().isConnected ? undefined : cell;
  }

  private get cell(): CellComponent | undefined {
    const { place } = this;
    const row = place && this.rows.at(place.row + 1);
    const column = place && this.columns[place.column];
    // A column that is just being replaced has no cells.
    return (row && column && row.getCell(column)) || undefined;
  }

  private remember(cell: CellComponent): void {
    this.current = { row: cell.getRow(), column: this.columns.indexOf(cell.getColumn()) };
  }

  private focus(): void {
    this.isLeaving = false;
    const { cell } = this;
    const isDrawn = cell?.getRow().getElement().isConnected && cell.getElement().isConnected;
    const element = isDrawn ? cell.getElement() : this.area;
    if (isDrawn) element.tabIndex = -1;
    element.focus({ preventScroll: true });
  }

  /** Keys go on from a cell that others have given the focus. */
  private adopt(target: Element): void {
    const element = target.closest(".tabulator-cell");
    if (!element || element === this.cell?.getElement()) return;
    const row = this.grid.getRows("visible").find((each) => each.getElement().contains(element));
    const cell = row?.getCells().find((each) => each.getElement() === element);
    if (cell) this.remember(cell);
  }

  private readonly handleKey = (event: KeyboardEvent): void => {
    // The key that ends an edit gets here too.
    if (event.defaultPrevented || (event.target as Element).closest(editableParts)) return;

    if (event.key === KeyboardKeys.Enter && !isCommandKey(event) && this.cell) {
      event.preventDefault();
      if (!event.repeat) pressCell(this.cell);
      return;
    }

    const { key, shiftKey } = event;
    if (key === KeyboardKeys.Space && shiftKey && this.current && !isCommandKey(event)) {
      event.preventDefault();
      if (event.repeat) return;
      this.current.row[this.isPicking ? "toggleSelect" : "select"]();
      this.isPicking = true;
      this.tellSelection();
      return;
    }

    if (takeSelectAll(event)) {
      if (this.options().selectionType !== SelectionType.Multi) return;
      this.grid.selectRow("active");
      this.tellSelection();
      return;
    }

    // What is typed or pasted is meant for the cell, which takes it from here.
    const isText = key.length === 1 && (!isCommandKey(event) || key === "v");
    if (isText && this.cellOutOfView) this.goTo(this.cellOutOfView);
    else if (isText && !this.cell && key !== KeyboardKeys.Space && !event.altKey)
      this.options().onLetterLost?.();

    // In the gap a blank is meant for no row either, and would scroll them away.
    if (key === KeyboardKeys.Space && this.gap && !this.current) event.preventDefault();

    if (key === KeyboardKeys.Escape) this.isLeaving = true;

    const rowHeight = this.cell?.getElement().offsetHeight || 24;
    const size = {
      rows: this.rows.count,
      columns: this.columns.length,
      page: Math.max(1, Math.floor(this.area.clientHeight / rowHeight) - 1),
    };
    const { place } = this;
    // With Alt, arrows lead to the text around a result.
    const isOut = event.altKey || (key === KeyboardKeys.Tab && this.isLeaving);
    const next = place ? nextCell(event, place, size) : this.nextWithoutCell(event, size);
    if (!next || isOut || size.rows === 0) {
      // The headers come before the cells.
      const isBack = key === KeyboardKeys.Tab && shiftKey && place;
      if (isBack && this.enterHeader()) event.preventDefault();
      return;
    }
    event.preventDefault();
    if (next === this.gap) return;
    if (shiftKey && key !== KeyboardKeys.Tab && place) {
      this.selectRows(place.row, next.row);
      this.moveTo(next);
    } else {
      this.anchor = undefined;
      this.moveAlone(next);
    }
  };

  private enterHeader(): boolean {
    return this.headers.enter(this.columns[this.current!.column]?.getElement());
  }

  /** The rows from where the keys began. Those that they come back from are let go again. */
  private selectRows(from: number, to: number): void {
    if (this.options().selectionType !== SelectionType.Multi || from === to) return;
    this.anchor ??= this.current!.row;
    const anchor = positionOf(this.anchor) - 1;
    const rowsTo = (end: number) => {
      const [first, last] = [Math.min(anchor, end), Math.max(anchor, end)];
      return Array.from(
        { length: last - first + 1 },
        (_, index) => this.rows.at(first + index + 1)!,
      );
    };
    const rows = new Set(rowsTo(to));
    this.grid.deselectRow(rowsTo(from).filter((row) => !rows.has(row)));
    this.grid.selectRow([...rows]);
    this.tellSelection();
  }

  /** Readers tell the cell only, which stays what it was. */
  private tellSelection(): void {
    const { length: count } = this.grid.getSelectedRows();
    announce(`${count} ${count === 1 ? "row" : "rows"} selected`);
  }

  private readonly handleCopy = (event: ClipboardEvent): void =>
    copyCells(event, () => this.copiedCells, this.options().copiedText);

  /** Several selected rows, or else the cell. */
  private get copiedCells(): CellComponent[][] {
    const { cell, grid } = this;
    if (grid.getSelectedRows().length < 2) return cell ? [[cell]] : [];
    // In the order that the user sees.
    const rows = grid.getRows("active").filter((row) => row.isSelected());
    return rows.map((row) => row.getCells());
  }
}

/** The least scrolling that brings a part into view. */
function nearest(scrolled: number, room: number, start: number, size: number): number {
  return Math.min(Math.max(scrolled, start + size - room), start);
}
