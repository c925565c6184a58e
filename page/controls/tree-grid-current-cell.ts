import type { ColumnComponent, RowComponent } from "tabulator-tables";

/** A place in a grid; both numbers count from 0. */
export interface CellPlace {
  row: number;
  column: number;
}

/** Where a key leads from a cell. Nothing when the key means nothing here. */
export function nextCell(
  { key, ctrlKey, metaKey }: Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey">,
  { row, column }: CellPlace,
  { rows, columns, page }: { rows: number; columns: number; page: number },
): CellPlace | undefined {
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

/** What the current cell needs of its grid. */
export interface CellsOfGrid {
  /** The rows' scroll area: the Tab stop while no cell is current. */
  area: HTMLElement;
  rowCount(): number;
  columns(): ColumnComponent[];
  rowAt(row: number): RowComponent | undefined;
  /** Draws the row and scrolls it into view. */
  reveal(row: RowComponent): void;
  isEditing(): boolean;
}

/** The cell that keys act on. With the focus on it, the grid is one stop of the Tab key. */
export class CurrentCell {
  private place?: CellPlace;

  constructor(private readonly grid: CellsOfGrid) {
    grid.area.addEventListener("keydown", this.handleKey);
    // The first listener notes what the grid component's own may take away.
    let hadFocus = false;
    const note = () => {
      hadFocus = grid.area.contains(document.activeElement);
    };
    grid.area.addEventListener("scroll", note, { capture: true });
    grid.area.addEventListener("scroll", () => {
      if (hadFocus && !grid.area.contains(document.activeElement)) this.focus();
    });
    // Coming back by Shift+Tab must not meet the area once more.
    grid.area.addEventListener("focusin", ({ target }) => {
      grid.area.tabIndex = target === grid.area ? 0 : -1;
    });
    grid.area.addEventListener("focusout", () => {
      grid.area.tabIndex = 0;
    });
  }

  moveTo(place: CellPlace): void {
    const row = this.grid.rowAt(place.row);
    const column = this.grid.columns()[place.column];
    if (!row || !column) return;
    this.place = place;
    // One direction after the other: the grid component loses cells when both change at once.
    const { area } = this.grid;
    const { offsetLeft, offsetWidth } = column.getElement();
    this.scrollTo({ left: nearest(area.scrollLeft, area.clientWidth, offsetLeft, offsetWidth) });
    if (!row.getElement().isConnected) this.grid.reveal(row);
    const { offsetHeight, offsetTop } = row.getElement();
    this.scrollTo({ top: nearest(area.scrollTop, area.clientHeight, offsetTop, offsetHeight) });
    row.getCell(column).getElement().tabIndex = -1;
    this.focus();
  }

  private scrollTo(target: { left?: number; top?: number }): void {
    const { area } = this.grid;
    area.scrollTo({ ...target, behavior: "instant" });
    // The browser would tell with the next frame only.
    area.dispatchEvent(new Event("scroll"));
  }

  /** Drawing anew takes the focused element away, and with it all further keys. */
  keepFocus(draw: () => void): void {
    const { area } = this.grid;
    const hadFocus = area.contains(document.activeElement);
    draw();
    if (hadFocus && !area.contains(document.activeElement)) this.focus();
  }

  private focus(): void {
    const { area, columns, rowAt } = this.grid;
    const row = this.place && rowAt(this.place.row);
    const isDrawn = row?.getElement().isConnected;
    const cell = isDrawn ? row!.getCell(columns()[this.place!.column]).getElement() : undefined;
    (cell?.isConnected ? cell : area).focus({ preventScroll: true });
  }

  private readonly handleKey = (event: KeyboardEvent): void => {
    const { area } = this.grid;
    if (event.defaultPrevented || this.grid.isEditing()) return;
    const rowHeight = 24;
    const size = {
      rows: this.grid.rowCount(),
      columns: this.grid.columns().length,
      page: Math.max(1, Math.floor(area.clientHeight / rowHeight) - 1),
    };
    const next = this.place ? nextCell(event, this.place, size) : { row: 0, column: 0 };
    if (!next || size.rows === 0 || (!this.place && !event.key.startsWith("Arrow"))) return;
    event.preventDefault();
    this.moveTo(next);
  };
}

/** The least scrolling that brings a part into view. */
function nearest(scrolled: number, room: number, start: number, size: number): number {
  return Math.min(Math.max(scrolled, start + size - room), start);
}
