import type { ColumnDefinition, Tabulator } from "tabulator-tables";
import { SetDataAction } from "../../base";
import { isPressed } from "../pressed";
import type { ColumnSet } from "./column-set";
import { type Fields, internalsOf } from "./internals";
import type { TreeGridOptions } from "./options";
import type { RowFinder } from "./row-finder";
import { appendRows, keepActiveRows, keepRowsInPlace, replaceInPlace, WaitingRows } from "./rows";
import type { RowSelection } from "./selection";

/** How far the rows are scrolled. */
interface Place {
  left: number;
  top: number;
}

/** What loading rows has to go round. */
interface LoadedGrid {
  grid: Tabulator;
  rows: RowFinder;
  columns: ColumnSet;
  selection: RowSelection;
  options(): TreeGridOptions;
  /** Draws anew and keeps the focus in the grid. */
  keepFocus(draw: () => void): void;
}

/** Brings rows into a grid while the user keeps seeing the same place. */
export class RowLoading {
  private readonly waitingRows = new WaitingRows((rows) => this.addRows(rows));
  /** Came while a cell was edited: new rows would have closed its editor. */
  private rowsAfterEdit?: object[];
  /** Came while a row was pressed: new ones would have taken it away, and its click with it. */
  private afterPress?: () => void;
  private updateLocks = 0;
  private lockedPlace: Place = { left: 0, top: 0 };
  private isEnded = false;

  constructor(private readonly parts: LoadedGrid) {
    const { grid } = parts;
    const { modules, rowManager } = internalsOf(grid);
    keepActiveRows(rowManager);
    // No column has any, but the component would look for them in every row.
    modules.mutator.enabled = false;
    grid.on("tableBuilt", () => keepRowsInPlace(rowManager));
    grid.on("cellEdited", this.showRowsAfterEdit);
    grid.on("cellEditCancelled", this.showRowsAfterEdit);
  }

  end(): void {
    this.isEnded = true;
  }

  get isEditing(): boolean {
    return internalsOf(this.parts.grid).modules.edit.getCurrentCell() !== false;
  }

  async load(data: object[], action: SetDataAction): Promise<void> {
    if (action === SetDataAction.Replace) {
      if (this.isEditing) this.rowsAfterEdit = data;
      else this.replace(data);
      return;
    }

    // What comes now is meant for the rows that still wait.
    this.afterPress?.();
    switch (action) {
      case SetDataAction.Update: {
        this.update(data);
        break;
      }

      case SetDataAction.Set: {
        this.waitingRows.flush();
        await this.parts.grid.setData(data);
        this.parts.columns.fit();
        break;
      }

      default: {
        await this.waitingRows.add(data);
      }
    }
  }

  /** Waits for no others, as packets do: the next key may be meant for this row. */
  addNow(row: object): void {
    this.afterPress?.();
    void this.waitingRows.add([row]);
    this.waitingRows.flush();
  }

  /** Selects the listed rows then, or those that were selected before. Waits while a row is pressed. */
  replace(data: object[], columns?: ColumnDefinition[], listedRows?: Array<string | number>): void {
    const isWaiting = this.afterPress !== undefined;
    this.afterPress = () => {
      this.afterPress = undefined;
      this.replaceNow(data, columns, listedRows);
    };
    if (!isWaiting) this.showAfterPress();
  }

  private readonly showAfterPress = (): void => {
    if (this.isEnded) return;
    if (isPressed(internalsOf(this.parts.grid).rowManager.element)) {
      requestAnimationFrame(this.showAfterPress);
    } else this.afterPress?.();
  };

  private replaceNow(
    data: object[],
    columns?: ColumnDefinition[],
    listedRows?: Array<string | number>,
  ): void {
    this.waitingRows.flush();
    this.parts.selection.keep(
      () =>
        this.keepPlace(() => {
          const { grid } = this.parts;
          const show = () => void grid.setData(data);
          if (columns) {
            this.parts.columns.replace(columns);
            show();
          } else replaceInPlace(internalsOf(grid).rowManager, this.evenHeight, show);
        }),
      listedRows,
    );
    this.parts.columns.fitScrollBar();
  }

  /** Lets the grid draw anew, which scrolls it to the start, and takes it back to where it was. */
  keepPlace(change: () => void): void {
    const { place } = this;
    this.parts.keepFocus(() => {
      change();
      this.returnTo(place);
    });
  }

  beginUpdate(): void {
    if (this.updateLocks++ === 0) {
      this.lockedPlace = this.place;
      this.parts.grid.blockRedraw();
    }
  }

  endUpdate(): void {
    if (this.updateLocks > 0 && --this.updateLocks === 0) {
      this.parts.keepFocus(() => {
        this.parts.grid.restoreRedraw();
        this.returnTo(this.lockedPlace);
      });
    }
  }

  /** Writes new values into the rows of the same ids. */
  private update(data: object[]): void {
    const { options, rows } = this.parts;
    const { index = "id" } = options();
    const changes = new Map(data.map((row) => [String((row as Fields)[index]), row]));
    this.beginUpdate();
    for (const row of rows.resolve([...changes.keys()])) {
      void row.update(changes.get(String(rows.idOf(row)))!);
    }
    this.endUpdate();
  }

  private addRows(data: object[]): void {
    const { columns, grid, options } = this.parts;
    const { rowManager } = internalsOf(grid);
    if (this.isEnded) return;
    if (rowManager.rows.length > 0) {
      const isSorted = grid.getSorters().length > 0 || options().places?.() !== undefined;
      appendRows(rowManager, data, !isSorted && !options().treeColumn);
    } else {
      void grid.setData(data);
      columns.fit();
    }
  }

  /** With the next turn: until then the owner hears of the edit, and may open the next cell. */
  private readonly showRowsAfterEdit = (): void => {
    setTimeout(() => {
      const { rowsAfterEdit } = this;
      if (!rowsAfterEdit || this.isEnded || this.isEditing) return;
      this.rowsAfterEdit = undefined;
      this.replace(rowsAfterEdit);
    });
  };

  private get evenHeight(): number | undefined {
    const { resizableRows, rowHeight, treeColumn } = this.parts.options();
    return resizableRows || treeColumn ? undefined : rowHeight;
  }

  private get place(): Place {
    const { scrollLeft, scrollTop } = internalsOf(this.parts.grid).rowManager.element;
    return { left: scrollLeft, top: scrollTop };
  }

  private returnTo(place: Place): void {
    const { columnManager, rowManager } = internalsOf(this.parts.grid);
    rowManager.element.scrollTo({ ...place, behavior: "instant" });
    columnManager.getContentsElement().scrollLeft = place.left;
    // The browser would tell only with the next frame, and the rows would be missing until then.
    rowManager.element.dispatchEvent(new Event("scroll"));
  }
}
