import { createRef, type ReactNode } from "react";
import type {
  CellComponent,
  ColumnComponent,
  ColumnDefinition,
  Options,
  RowComponent,
  RowContextMenuSignature,
  RowRangeLookup,
  Tabulator,
} from "tabulator-tables";
import { appParameters, classNames, KeyboardKeys, SelectionType, SetDataAction } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import {
  addDefaultHeaderTooltips,
  applyColumnWidths,
  type ColumnWidths,
  headerOverflowTooltip,
  showMenuTextsAsText,
  showTextsAsText,
} from "./tree-grid-columns";
import { loadGridComponent } from "./tree-grid-component";
import { CurrentCell } from "./tree-grid-current-cell";
import { type TreeGridOptions, toGridOptions } from "./tree-grid-options";
import { appendRows, type GridRows, keepActiveRows, WaitingRows } from "./tree-grid-rows";
import { editableParts, scrollWithWheel } from "./tree-grid-wheel";
import "./tree-grid.css";

export type { TreeGridOptions } from "./tree-grid-options";
export type { CellComponent, ColumnComponent, ColumnDefinition, RowComponent };

/** A row as its owner keeps it. The grid reads the fields that columns and options name. */
export type RowData = object;

export interface TreeGridProperties extends ComponentProperties {
  height?: string | number;
  columns?: ColumnDefinition[];
  tableData?: RowData[];
  options?: TreeGridOptions;

  /** Row ids, or row positions (numbers, counted from 1). */
  selectedRows?: Array<string | number>;
  /** The position of the row that the grid starts with at its top. */
  topRowIndex?: number;
  frozenRows?: number;
  rowContextMenu?: RowContextMenuSignature;

  isRowExpanded?(row: RowComponent, level: number): boolean;
  onFormatRow?(row: RowComponent): void;
  onRowExpanded?(row: RowComponent, level: number): void;
  onRowCollapsed?(row: RowComponent, level: number): void;
  onRowContext?(event: Event, row: RowComponent): void;
  onCellClick?(event: Event, cell: CellComponent): void;
  onCellContext?(event: Event, cell: CellComponent): void;
  onRowSelected?(row: RowComponent): void;
  onRowDeselected?(row: RowComponent): void;
  onColumnResized?(column: ColumnComponent): void;
  /** Gets the position of the first row in view. */
  onVerticalScroll?(position: number): void;
}

type RowId = string | number;
/** How far the rows are scrolled. */
interface Place {
  left: number;
  top: number;
}

type RowTarget = RowComponent | HTMLElement | RowId;

const defaultHeight = "100%";

/** A second click within this time makes a double click of the first. */
const doubleClickTime = 200;

/**
 * The table control of all pages, and the only door to the data-grid component. It shows the row
 * objects it is given, edits them in place and hands out the same objects. Scroll position, column
 * widths, sorting, selection and expansion outlast a reload of the rows.
 */
export class TreeGrid extends ComponentBase<TreeGridProperties> {
  static readonly applyColumnWidths = applyColumnWidths;
  static readonly addDefaultHeaderTooltips = addDefaultHeaderTooltips;
  static readonly headerOverflowTooltip = headerOverflowTooltip;

  private readonly hostRef = createRef<HTMLDivElement>();
  private grid?: Tabulator;
  private readonly built = Promise.withResolvers<void>();
  private isReady = false;
  private isUnmounted = false;
  /** The properties that the grid is built from, when others came in the meantime. */
  private outdatedProperties?: TreeGridProperties;

  private updateLocks = 0;
  private lockedPlace: Place = { left: 0, top: 0 };
  /** Rows that are selected again after the grid made them anew: no news for the owner. */
  private reselectedRows?: Set<unknown>;
  private toggleTimer?: ReturnType<typeof setTimeout>;

  /** Rows the user opened or closed, by id, so that new data comes back the same way. */
  private readonly toggledRows = new Map<unknown, boolean>();
  private hasResizedColumns = false;
  private isUnfitted = false;
  private readonly waitingRows = new WaitingRows((rows) => this.addRows(rows));
  /** Came while a cell was edited: new rows would have closed its editor. */
  private rowsAfterEdit?: RowData[];
  private currentCell?: CurrentCell;
  /** Heights that the user gave to rows, by their data. */
  private readonly rowHeights = new WeakMap<object, number>();

  constructor(props: TreeGridProperties) {
    super(props);

    this.addHandledProperties(
      "height",
      "columns",
      "tableData",
      "options",
      "selectedRows",
      "topRowIndex",
      "frozenRows",
      "rowContextMenu",
      "style",
      "isRowExpanded",
      "onFormatRow",
      "onRowExpanded",
      "onRowCollapsed",
      "onRowContext",
      "onCellClick",
      "onCellContext",
      "onRowSelected",
      "onRowDeselected",
      "onColumnResized",
      "onVerticalScroll",
    );
  }

  override componentDidMount(): void {
    const host = this.hostRef.current!;
    host.addEventListener("wheel", scrollWithWheel, { passive: false });
    host.addEventListener("keydown", this.handleRowKeys);
    host.addEventListener("scroll", this.forgetDrawnRows, { capture: true });

    this.build(host).catch((error) =>
      // For the nearest error boundary.
      this.setState(() => {
        throw error;
      }),
    );
  }

  override componentDidUpdate(previous: TreeGridProperties): void {
    if (!this.grid) return;

    if (!this.isReady) {
      this.outdatedProperties ??= previous;
    } else if (!this.internals.modules.edit.getCurrentCell()) {
      this.applyProperties(previous);
    }
  }

  override componentWillUnmount(): void {
    this.isUnmounted = true;
    clearTimeout(this.toggleTimer);
    this.hostRef.current?.removeEventListener("wheel", scrollWithWheel);
    if (this.isReady) {
      this.isReady = false;
      this.grid?.destroy();
    }
    this.built.resolve();
  }

  override render(): ReactNode {
    const { horizontalGridLines, verticalGridLines, alternatingRowBackgrounds } = this.options;
    const { rowHeight, treeColumn } = this.options;
    const rowStyle = rowHeight && { "--row-height": `${rowHeight}px` };

    return (
      <div
        ref={this.hostRef}
        className={this.getEffectiveClassNames([
          "treeGrid",
          // The grid component sets this one itself, and would lose it at the next change.
          "tabulator",
          horizontalGridLines && "horizontalGrid",
          verticalGridLines && "verticalGrid",
          alternatingRowBackgrounds && "alternatingRows",
          treeColumn && "tree",
        ])}
        style={{ ...this.props.style, ...rowStyle }}
        {...this.unhandledProperties}
      />
    );
  }

  /** The grid component once it is ready; nothing when it doesn't get so within a second. */
  get table(): Promise<Tabulator | undefined> {
    const timeout = loadGridComponent().then(
      () => new Promise((resolve) => setTimeout(resolve, 1000)),
    );

    return Promise.race([this.built.promise, timeout]).then(() => this.readyGrid);
  }

  async setData(data: RowData[], action: SetDataAction): Promise<void> {
    const grid = await this.table;
    switch (grid && action) {
      case undefined: {
        break;
      }

      case SetDataAction.Replace: {
        if (this.internals.modules.edit.getCurrentCell()) this.rowsAfterEdit = data;
        else this.replaceRows(data);
        break;
      }

      case SetDataAction.Update: {
        this.updateRows(data);
        break;
      }

      case SetDataAction.Set: {
        this.waitingRows.flush();
        this.toggledRows.clear();
        await grid!.setData(data);
        this.fitColumns();
        break;
      }

      default: {
        await this.waitingRows.add(data);
      }
    }
  }

  async setColumns(columns: ColumnDefinition[]): Promise<void> {
    await this.table;
    if (this.isReady) {
      this.hasResizedColumns = false;
      this.replaceColumns(this.grid!, columns);
      this.isUnfitted = this.internals.rowManager.element.offsetParent === null;
    }
  }

  getColumns(): ColumnComponent[] | undefined {
    return this.readyGrid?.getColumns();
  }

  getRows(range?: RowRangeLookup): RowComponent[] {
    return this.readyGrid?.getRows(range) ?? [];
  }

  /** The row with that id, at any depth. */
  getRow(target: RowTarget): RowComponent | undefined {
    if (!this.readyGrid) return undefined;

    if (target instanceof HTMLElement) {
      const rows = this.internals.rowManager.getDisplayRows();
      return rows.find((row) => row.element === target)?.getComponent();
    }
    return typeof target === "object" ? target : this.resolveRows(target)[0];
  }

  getSelectedRows(): RowComponent[] {
    return this.readyGrid?.getSelectedRows() ?? [];
  }

  /** Selects the rows at these positions, counted from 1. */
  selectRows(positions: number[]): void {
    const rows = positions.map((position) => this.getRowAt(position));
    this.readyGrid?.selectRow(rows.filter((row) => row !== undefined));
  }

  selectRow(target: RowTarget | RowTarget[]): void {
    this.readyGrid?.selectRow(this.resolveRows(target));
  }

  /** Deselects these rows, or all. */
  deselectRow(target?: RowTarget | RowTarget[]): void {
    this.readyGrid?.deselectRow(target === undefined ? undefined : this.resolveRows(target));
  }

  /** All rows, at any depth, that hold this very value in the field. */
  searchAllRows(field: string, value: unknown): RowComponent[] {
    return this.readyGrid ? this.findRows((data) => data[field] === value) : [];
  }

  /** Follows a list of indexes from the top level down. */
  getRowFromIndex(path: number[]): RowComponent | undefined {
    let level = this.getRows();
    let row: RowComponent | undefined;
    for (const index of path) {
      row = level[index];
      if (!row) return undefined;
      level = row.getTreeChildren();
    }
    return row;
  }

  /** Keeps the grid from redrawing until `endUpdate` was called as often. */
  beginUpdate(): void {
    if (this.readyGrid && this.updateLocks++ === 0) {
      this.lockedPlace = this.place;
      this.readyGrid.blockRedraw();
    }
  }

  endUpdate(): void {
    if (this.readyGrid && this.updateLocks > 0 && --this.updateLocks === 0) {
      this.readyGrid.restoreRedraw();
      this.returnTo(this.lockedPlace);
    }
  }

  /** Scrolls a position to the top of the view, or a row to its middle. */
  async scrollToRow(target: RowTarget): Promise<void> {
    const isPosition = typeof target === "number";
    const row = isPosition ? this.getRowAt(target) : this.getRow(target);
    if (row) {
      await this.scrollTo(row, isPosition ? "top" : "center", true);
    }
  }

  async scrollToBottom(): Promise<void> {
    const row = this.getRowAt(
      this.readyGrid ? this.internals.rowManager.getDisplayRows().length : 0,
    );
    if (row) {
      await this.scrollTo(row, "top", true);
    }
  }

  async addRow(data: RowData): Promise<void> {
    await this.readyGrid?.addRow(data);
  }

  private get options(): TreeGridOptions {
    return this.props.options ?? {};
  }

  private get readyGrid(): Tabulator | undefined {
    return this.isReady ? this.grid : undefined;
  }

  private get gridOptions(): Options {
    const { columns = [], frozenRows = 0, height = defaultHeight, tableData = [] } = this.props;
    const warn = Boolean(appParameters.inDevelopment);

    return {
      ...toGridOptions(this.options, this.startsExpanded),
      height,
      columns: this.prepareColumns(columns),
      data: tableData,
      frozenRows,
      rowFormatter: this.formatRow,
      rowContextMenu: showMenuTextsAsText(this.props.rowContextMenu),
      debugInvalidOptions: warn,
      debugInvalidComponentFuncs: warn,
      debugInitialization: warn,
    };
  }

  private async build(host: HTMLElement): Promise<void> {
    const GridComponent = await loadGridComponent();
    if (this.isUnmounted) return;

    this.grid = new GridComponent(host, this.gridOptions);
    keepActiveRows(this.internals.rowManager);
    this.connectGrid(this.grid);
    this.findNestedRows();
  }

  private connectGrid(grid: Tabulator): void {
    grid.on("tableBuilt", this.handleBuilt);
    grid.on("dataTreeRowExpanded", (row, level) => {
      this.rememberToggle(row, true);
      this.props.onRowExpanded?.(row, level);
    });
    grid.on("dataTreeRowCollapsed", (row, level) => {
      this.rememberToggle(row, false);
      this.props.onRowCollapsed?.(row, level);
    });
    grid.on("rowContext", (event, row) => this.props.onRowContext?.(event, row));
    grid.on("rowMouseDown", this.handleRowPress);
    grid.on("rowClick", this.handleRowClick);
    grid.on("rowSelected", this.handleRowSelected);
    grid.on("rowDeselected", (row) => {
      if (!this.isReselected(row)) {
        this.props.onRowDeselected?.(row);
      }
    });
    grid.on("renderComplete", this.reselectReplacedRows);
    grid.on("renderComplete", () => this.isUnfitted && this.fitColumns());
    grid.on("cellEdited", this.showRowsAfterEdit);
    grid.on("cellEditCancelled", this.showRowsAfterEdit);
    grid.on("cellClick", (event, cell) => this.props.onCellClick?.(event, cell));
    grid.on("cellContext", (event, cell) => this.props.onCellContext?.(event, cell));
    grid.on("columnResized", this.handleColumnResized);
    grid.on("rowResized", (row) =>
      this.rowHeights.set(row.getData(), row.getElement().offsetHeight),
    );
    grid.on("scrollVertical", this.handleScroll);
    grid.on("scrollHorizontal", this.handleScroll);
  }

  /** By itself the grid component knows only top-level rows by their ids. */
  private findNestedRows(): void {
    const { rowManager } = this.internals;
    const findTopLevelRow = rowManager.findRow.bind(rowManager);
    rowManager.findRow = (target) => {
      const row = findTopLevelRow(target);
      const isId = typeof target === "string" || typeof target === "number";
      if (row || !isId || !this.options.treeColumn) return row;
      return (this.getRow(target) as unknown as OwnRow | undefined)?._getSelf() ?? false;
    };
  }

  private readonly handleBuilt = (): void => {
    if (this.isUnmounted) {
      this.grid?.destroy();
      return;
    }

    this.hostRef.current?.lastElementChild?.classList.add("fixedScrollbar");
    this.isReady = true;
    if (this.options.hasCurrentCell) this.addCurrentCell();

    const { outdatedProperties } = this;
    const { selectedRows = [], tableData } = outdatedProperties ?? this.props;
    if (tableData) {
      this.selectListed(selectedRows);
    }
    if (outdatedProperties) {
      this.applyProperties(outdatedProperties);
    }

    const { topRowIndex } = this.props;
    if (this.props.tableData) {
      const first = this.options.scrollToFirstSelected && this.getSelectedRows()[0];
      if (first) {
        void this.scrollTo(first, "top", false);
      }
      const top = topRowIndex === undefined ? undefined : this.getRowAt(topRowIndex);
      if (top) {
        void this.scrollTo(top, "top", false);
      }
    }
    this.built.resolve();
  };

  private addCurrentCell(): void {
    const grid = this.grid!;
    const { modules, rowManager } = this.internals;
    this.currentCell = new CurrentCell({
      area: rowManager.element,
      rowCount: () => rowManager.getDisplayRows().length,
      columns: () => grid.getColumns().filter((column) => column.isVisible()),
      rowAt: (row) => this.getRowAt(row + 1),
      reveal: (row) => void this.scrollTo(row, "center", true),
      isEditing: () => modules.edit.getCurrentCell() !== false,
    });
    grid.on("cellClick", (_event, cell) => {
      const column = grid.getColumns().indexOf(cell.getColumn());
      this.currentCell!.moveTo({ row: (cell.getRow().getPosition() || 1) - 1, column });
    });
  }

  private applyProperties(previous: TreeGridProperties): void {
    const { columns, selectedRows, tableData } = this.props;
    const { preserveColumnWidthsOnDataUpdate = true, updateDataOnComponentUpdate = true } =
      this.options;

    if (this.props.height !== previous.height) {
      this.grid!.setHeight(this.props.height ?? defaultHeight);
    }

    const selectionChanged = !isSameList(selectedRows, previous.selectedRows);
    if (selectionChanged) {
      this.deselectRow();
      this.selectListed(selectedRows ?? []);
    }

    if (tableData) {
      if (!updateDataOnComponentUpdate) return;

      const widths = preserveColumnWidthsOnDataUpdate ? this.currentWidths : new Map();
      this.replaceRows(tableData, columns && applyColumnWidths(columns, widths), selectedRows);
    } else if (selectionChanged && columns) {
      const sameWidths = applyColumnWidths(columns, this.currentWidths);
      this.keepPlace((grid) => this.replaceColumns(grid, sameWidths));
    }
  }

  /** With the next turn: until then the owner hears of the edit, and may open the next cell. */
  private readonly showRowsAfterEdit = (): void => {
    setTimeout(() => {
      const { rowsAfterEdit } = this;
      if (!rowsAfterEdit || !this.isReady || this.internals.modules.edit.getCurrentCell()) return;
      this.rowsAfterEdit = undefined;
      this.replaceRows(rowsAfterEdit);
    });
  };

  private addRows(rows: RowData[]): void {
    const { rowManager } = this.internals;
    if (!this.isReady) return;
    if (rowManager.rows.length > 0) {
      const isSorted = this.grid!.getSorters().length > 0;
      appendRows(rowManager, rows, !isSorted && !this.options.treeColumn);
    } else {
      void this.grid!.setData(rows);
      this.fitColumns();
    }
  }

  /** Cells have a width only on the screen: a hidden grid waits until it is drawn there. */
  private readonly fitColumns = (): void => {
    if (!(this.options.layoutColumnsOnNewData ?? true)) return;
    this.isUnfitted = this.internals.rowManager.element.offsetParent === null;
    if (!this.isUnfitted) this.internals.modules.layout.layout(true);
  };

  /** Writes new values into the rows of the same ids. */
  private updateRows(data: RowData[]): void {
    const { index = "id" } = this.options;
    const changes = new Map(data.map((row) => [String((row as Fields)[index]), row]));
    this.beginUpdate();
    for (const row of this.resolveRows([...changes.keys()])) {
      void row.update(changes.get(String(this.idOf(row)))!);
    }
    this.endUpdate();
  }

  /**
   * Puts other rows, and perhaps columns, in place while the user keeps seeing the same place. The
   * listed rows are selected then, or those that were selected before.
   */
  private replaceRows(
    data: RowData[],
    columns?: ColumnDefinition[],
    listedRows?: Array<string | number>,
  ): void {
    this.waitingRows.flush();
    const selectedRows = this.getSelectedRows();
    const formerData = new Set<unknown>(selectedRows.map((row) => row.getData()));
    const formerIds = new Set(this.idsOf(selectedRows).map(String));
    const { index = "id" } = this.options;

    this.keepPlace((grid) => {
      if (columns) {
        this.replaceColumns(grid, columns);
      }
      void grid.setData(data);
    });

    this.reselect(selectedRows, () => {
      if (listedRows) {
        this.selectListed(listedRows);
      } else {
        const wasSelected = (row: Fields) =>
          formerData.has(row) || (formerIds.size > 0 && formerIds.has(String(row[index])));
        this.selectRow(formerData.size > 0 ? this.findRows(wasSelected, formerData.size) : []);
      }
    });
  }

  private reselect(formerRows: RowComponent[], select: () => void): void {
    this.reselectedRows = new Set(formerRows.map((row) => this.idOf(row) ?? row.getData()));
    select();
    this.reselectedRows = undefined;
  }

  private isReselected(row: RowComponent): boolean {
    return this.reselectedRows?.has(this.idOf(row) ?? row.getData()) ?? false;
  }

  /** A branch makes all its rows anew when one is added, removed or updated. */
  private readonly reselectReplacedRows = (): void => {
    const childrenOf = new Map<RowComponent, Set<RowComponent>>();
    const isReplaced = (row: RowComponent): boolean => {
      const parent = row.getTreeParent();
      if (!parent) return false;
      const siblings = childrenOf.get(parent) ?? new Set(parent.getTreeChildren());
      childrenOf.set(parent, siblings);
      return !siblings.has(row) || isReplaced(parent);
    };

    const replaced = this.options.treeColumn ? this.getSelectedRows().filter(isReplaced) : [];
    if (replaced.length > 0) {
      this.reselect(replaced, () => {
        this.deselectRow(replaced);
        this.selectRow(this.idsOf(replaced));
      });
    }
  };

  /** New columns come unsorted: the grid sorts by the same fields again. */
  private replaceColumns(grid: Tabulator, columns: readonly ColumnDefinition[]): void {
    const sorters = grid.getSorters().map(({ dir, field }) => ({ column: field, dir }));
    grid.setColumns(this.prepareColumns(columns));
    if (sorters.length > 0) {
      grid.setSort(sorters);
    }
  }

  private prepareColumns(columns: readonly ColumnDefinition[]): ColumnDefinition[] {
    const { treeColumn } = this.options;
    const prepared = showTextsAsText(addDefaultHeaderTooltips(columns));
    for (const column of prepared) {
      column.headerHozAlign ??= column.hozAlign;
      if (treeColumn && column.field === treeColumn) {
        column.cssClass = classNames(column.cssClass, "treeCell");
      }
    }
    return prepared;
  }

  /** Lets the grid draw anew, which scrolls it to the start, and takes it back to where it was. */
  private keepPlace(change: (grid: Tabulator) => void): void {
    const { place } = this;
    const draw = () => {
      change(this.grid!);
      this.returnTo(place);
    };
    if (this.currentCell) this.currentCell.keepFocus(draw);
    else draw();
  }

  private get place(): Place {
    const { scrollLeft, scrollTop } = this.internals.rowManager.element;
    return { left: scrollLeft, top: scrollTop };
  }

  private returnTo(place: Place): void {
    const { columnManager, rowManager } = this.internals;
    rowManager.element.scrollTo({ ...place, behavior: "instant" });
    columnManager.getContentsElement().scrollLeft = place.left;
    // The browser would tell only with the next frame, and the rows would be missing until then.
    rowManager.element.dispatchEvent(new Event("scroll"));
  }

  private get currentWidths(): ColumnWidths {
    // Columns that share the width of the grid go on doing so until the user sets one.
    if (this.options.layout === "fitColumns" && !this.hasResizedColumns) return new Map();

    return new Map(
      this.getColumns()?.flatMap((column) => {
        const field = column.getField();
        return field === undefined ? [] : [[field, column.getWidth()]];
      }),
    );
  }

  /** The grid component's own parts, where its interface would take a search for each row. */
  private get internals(): GridInternals {
    return this.grid as unknown as GridInternals;
  }

  private getRowAt(position: number): RowComponent | undefined {
    return (
      this.readyGrid && this.internals.rowManager.getDisplayRows()[position - 1]?.getComponent()
    );
  }

  /** The grid component's own look-up copies the row with everything below it. */
  private idOf(row: RowComponent): RowId | undefined {
    return row.getData()[this.options.index ?? "id"];
  }

  private idsOf(rows: RowComponent[]): RowId[] {
    return rows.map((row) => this.idOf(row)).filter((id) => id !== undefined);
  }

  private resolveRows(target: RowTarget | RowTarget[]): RowComponent[] {
    const targets = Array.isArray(target) ? target : [target];
    const ids = new Set(targets.filter((entry) => typeof entry !== "object").map(String));
    const { index = "id" } = this.options;

    return [
      ...targets.flatMap((entry) => (typeof entry === "object" && this.getRow(entry)) || []),
      ...(ids.size > 0 ? this.findRows((data) => ids.has(String(data[index])), ids.size) : []),
    ];
  }

  /** Finds rows at any depth: a row, then its children. */
  private findRows(matches: (data: Fields) => boolean, limit = Infinity): RowComponent[] {
    const found: RowComponent[] = [];
    const holdsMatch = (data: Fields): boolean =>
      matches(data) || this.childrenOf(data).some(holdsMatch);

    const search = (rows: readonly RowReader[]) => {
      for (const row of rows) {
        if (found.length >= limit) return;
        const data = row.getData();
        if (matches(data)) {
          found.push(row.getComponent());
        }
        // Asking for children creates their rows: look into the data first.
        if (this.childrenOf(data).some(holdsMatch)) {
          const children = row.getComponent().getTreeChildren();
          search(
            children.map((child) => ({
              getData: () => child.getData(),
              getComponent: () => child,
            })),
          );
        }
      }
    };
    search(this.internals.rowManager.rows);

    return found;
  }

  private childrenOf(data: Fields): Fields[] {
    const { childKey = "children", treeColumn } = this.options;
    const children = treeColumn ? data[childKey] : undefined;
    return Array.isArray(children) ? children : [];
  }

  private selectListed(rows: ReadonlyArray<string | number>): void {
    this.selectRows(rows.filter((row) => typeof row === "number"));
    this.selectRow(rows.filter((row) => typeof row === "string"));
  }

  private async scrollTo(
    row: RowComponent,
    position: "top" | "center",
    evenIfVisible: boolean,
  ): Promise<void> {
    try {
      await this.grid?.scrollToRow(row, position, evenIfVisible);
    } catch {
      // The row lies in a closed branch.
    }
  }

  /** Asked twice for every row that is made, so it takes the shortest way. */
  private readonly startsExpanded = (row: RowComponent, level: number): boolean => {
    const { childKey = "children", expandedLevels = false } = this.options;
    if (this.props.isRowExpanded) {
      return Array.isArray(row.getData()[childKey]) && this.props.isRowExpanded(row, level);
    }

    const toggled = this.toggledRows.size > 0 ? this.toggledRows.get(this.idOf(row)) : undefined;
    const byLevel = Array.isArray(expandedLevels) ? expandedLevels[level] : expandedLevels;
    return toggled ?? byLevel ?? false;
  };

  private rememberToggle(row: RowComponent, isExpanded: boolean): void {
    const id = this.idOf(row);
    if (id !== undefined) {
      this.toggledRows.set(id, isExpanded);
    }
  }

  private readonly formatRow = (row: RowComponent): void => {
    if (this.options.treeColumn) {
      const { classList } = row.getElement();
      classList.toggle("expanded", Boolean(row.isTreeExpanded()));
      classList.toggle("leaf", !row.getData()[this.options.childKey ?? "children"]);
    }
    const height = this.rowHeights.get(row.getData());
    if (height) row.getElement().style.setProperty("--least-height", `${height}px`);
    this.props.onFormatRow?.(row);
  };

  private readonly handleColumnResized = (column: ColumnComponent): void => {
    // The definition's width is what the grid component goes back to with new data.
    column.getDefinition().width = column.getWidth();
    this.hasResizedColumns = true;
    this.props.onColumnResized?.(column);
  };

  /** Drawing other columns, the grid component takes rows for drawn that a jump has replaced. */
  private readonly forgetDrawnRows = (): void => {
    if (this.isReady) this.internals.columnManager.renderer.clearVisRowCache?.();
  };

  private readonly handleScroll = (): void => {
    const position = this.props.onVerticalScroll && this.getRows("visible")[0]?.getPosition();
    if (position) {
      this.props.onVerticalScroll?.(position);
    }
  };

  private readonly handleRowSelected = (row: RowComponent): void => {
    if (this.isReselected(row)) return;
    if (this.options.autoScrollOnSelect) {
      void this.scrollTo(this.getSelectedRows()[0], "center", false);
    }
    this.props.onRowSelected?.(row);
  };

  private readonly handleRowPress = (event: UIEvent, row: RowComponent): void => {
    const { button, ctrlKey, defaultPrevented, metaKey, shiftKey, target } = event as MouseEvent;
    const { selectOnMouseDown, selectionType = SelectionType.None } = this.options;
    const isPlainPress = button === 0 && !shiftKey && !ctrlKey && !metaKey && !defaultPrevented;
    if (
      selectOnMouseDown &&
      selectionType >= SelectionType.Single &&
      isPlainPress &&
      !(target as Element).closest(interactiveParts)
    ) {
      row.select();
    }
  };

  private readonly handleRowClick = (event: UIEvent, row: RowComponent): void => {
    if (this.childrenOf(row.getData()).length === 0) return;

    if (this.toggleTimer !== undefined) {
      clearTimeout(this.toggleTimer);
      this.toggleTimer = undefined;
    } else if (this.props.columns?.[0]?.cellDblClick) {
      this.toggleTimer = setTimeout(() => {
        this.toggleTimer = undefined;
        if (!event.defaultPrevented) {
          row.treeToggle();
        }
      }, doubleClickTime);
    } else {
      row.treeToggle();
    }
  };

  /** Arrow keys move the selection, and open and close branches, while the rows have the focus. */
  private readonly handleRowKeys = (event: KeyboardEvent): void => {
    const { selectionType = SelectionType.None } = this.options;
    const isOnRows = event.target === this.internals.rowManager.element;
    if (
      !isOnRows ||
      event.defaultPrevented ||
      selectionType < SelectionType.Single ||
      this.currentCell
    ) {
      return;
    }

    const row = this.getSelectedRows().at(-1);
    const next = row ? this.followKey(event.key, row) : this.getRowAt(1);
    if (!next || !/^Arrow/.test(event.key)) return;

    event.preventDefault();
    if (next !== row) {
      this.deselectRow();
      next.select();
      if (next.getElement().isConnected) {
        next.getElement().scrollIntoView({ block: "nearest" });
      } else {
        void this.scrollTo(next, "center", true);
      }
    }
  };

  /** The row that an arrow key leads to; the row itself when the key opened or closed it. */
  private followKey(key: string, row: RowComponent): RowComponent | false | undefined {
    const isTree = this.options.treeColumn !== undefined;
    const hasChildren = isTree && !row.getElement().matches(".leaf");
    switch (key) {
      case KeyboardKeys.ArrowDown:
        return row.getNextRow();
      case KeyboardKeys.ArrowUp:
        return row.getPrevRow();
      case KeyboardKeys.ArrowRight:
        if (hasChildren && !row.isTreeExpanded()) {
          row.treeExpand();
          return row;
        }

        return hasChildren && row.getTreeChildren()[0];
      case KeyboardKeys.ArrowLeft:
        if (hasChildren && row.isTreeExpanded()) {
          row.treeCollapse();
          return row;
        }
        return isTree && row.getTreeParent();
    }
  }
}

type Fields = Record<string, unknown>;

/** What the grid component hides in the rows it hands out. */
interface OwnRow {
  _getSelf(): GridRow;
}

interface RowReader {
  getData(): Fields;
  getComponent(): RowComponent;
}

interface GridRow extends RowReader {
  data: object;
  element: HTMLElement | false;
}

interface GridInternals {
  rowManager: GridRows & {
    element: HTMLElement;
    rows: GridRow[];
    getDisplayRows(): GridRow[];
    findRow(target: unknown): unknown;
  };
  columnManager: {
    getContentsElement(): HTMLElement;
    renderer: { clearVisRowCache?(): void };
  };
  modules: {
    edit: { getCurrentCell(): CellComponent | false };
    layout: { layout(isForced: boolean): void };
  };
}

/** Parts of a row that a press is meant for, rather than for the row. */
const interactiveParts = `button, [role=button], ${editableParts}, .tabulator-row-resize-handle, .treeToggle`;

function isSameList(a: readonly unknown[] = [], b: readonly unknown[] = []): boolean {
  return a.length === b.length && a.every((entry, index) => entry === b[index]);
}
