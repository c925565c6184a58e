import type { ColumnComponent, ColumnDefinition, Tabulator } from "tabulator-tables";
import { type ColumnWidths, prepareColumns } from "./columns";
import { internalsOf } from "./internals";
import type { TreeGridOptions } from "./options";

/** The columns of a grid and their widths: those of the user outlast new columns and new rows. */
export class ColumnSet {
  private hasResizedColumns = false;
  private isUnfitted = false;
  private isHeld = false;

  constructor(
    private readonly grid: Tabulator,
    private readonly options: () => TreeGridOptions,
    /** The user has let go of a column's edge. */
    private readonly onReleased: () => void,
  ) {
    grid.on("renderComplete", () => this.isUnfitted && this.fit());
    grid.on("columnResized", this.handleResized);
    grid.element.addEventListener("mousedown", this.handlePress, { capture: true });
    grid.element.addEventListener("scroll", this.forgetDrawnRows, { capture: true });
  }

  /** The user is dragging the edge of a column, which new columns would take away. */
  get isDragged(): boolean {
    return this.isHeld;
  }

  /** For columns that the owner has laid out anew. */
  set(columns: readonly ColumnDefinition[]): void {
    this.hasResizedColumns = false;
    this.replace(columns);
    this.isUnfitted = this.isHidden;
  }

  /** New columns come unsorted: the grid sorts by the same fields again. */
  replace(columns: readonly ColumnDefinition[]): void {
    // Scrolled sideways, the component would look for the new columns in the rows as they were.
    const { element } = internalsOf(this.grid).rowManager;
    if (element.scrollLeft > 0) {
      element.scrollLeft = 0;
      element.dispatchEvent(new Event("scroll"));
    }

    const sorters = this.grid.getSorters().map(({ dir, field }) => ({ column: field, dir }));
    this.grid.setColumns(prepareColumns(columns, this.options().treeColumn));
    if (sorters.length > 0) {
      this.grid.setSort(sorters);
    }
  }

  /** Cells have a width only on the screen: a hidden grid waits until it is drawn there. */
  fit(): void {
    if (!(this.options().layoutColumnsOnNewData ?? true)) return;
    this.isUnfitted = this.isHidden;
    if (!this.isUnfitted) internalsOf(this.grid).modules.layout.layout(true);
  }

  /** A scroll bar comes and goes with rows, and takes room from columns that share the width. */
  fitScrollBar(): void {
    const { element, tableElement } = internalsOf(this.grid).rowManager;
    if (this.isShared && tableElement.offsetWidth !== element.clientWidth) this.fit();
  }

  get widths(): ColumnWidths {
    if (this.isShared) return new Map();

    return new Map(
      this.grid.getColumns().flatMap((column) => {
        const field = column.getField();
        return field === undefined ? [] : [[field, column.getWidth()]];
      }),
    );
  }

  /** Columns that share the width of the grid go on doing so until the user sets one. */
  private get isShared(): boolean {
    return this.options().layout === "fitColumns" && !this.hasResizedColumns;
  }

  private get isHidden(): boolean {
    return internalsOf(this.grid).rowManager.element.offsetParent === null;
  }

  private readonly handleResized = (column: ColumnComponent): void => {
    // The definition's width is what the grid component goes back to with new data.
    column.getDefinition().width = column.getWidth();
    this.hasResizedColumns = true;
  };

  /** Drawing other columns, the grid component takes rows for drawn that a jump has replaced. */
  private readonly forgetDrawnRows = (): void =>
    internalsOf(this.grid).columnManager.renderer?.clearVisRowCache?.();

  private readonly handlePress = (event: Event): void => {
    if (!(event.target as Element).matches(".tabulator-col-resize-handle")) return;

    // The next keys are meant for the cell that has them.
    event.preventDefault();
    this.isHeld = true;
    const release = () => {
      this.isHeld = false;
      this.onReleased();
    };
    // The grid component has to hear of it first.
    document.addEventListener("mouseup", () => setTimeout(release), { capture: true, once: true });
  };
}
