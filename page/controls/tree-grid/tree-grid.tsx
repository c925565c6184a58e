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
import { appParameters, SelectionType, SetDataAction } from "../../base";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Branches } from "./branches";
import { ColumnSet } from "./column-set";
import {
  addDefaultHeaderTooltips,
  applyColumnWidths,
  headerOverflowTooltip,
  prepareColumns,
  showMenuTextsAsText,
} from "./columns";
import { loadGridComponent } from "./component";
import { CurrentCell } from "./current-cell";
import { drawWhatIsInView } from "./in-view";
import { internalsOf, levelOf, setRowHeight } from "./internals";
import { RowLoading } from "./loading";
import { type TreeGridOptions, toGridOptions } from "./options";
import { RowFinder, type RowTarget } from "./row-finder";
import { RowKeys } from "./row-keys";
import { keepPlaces } from "./row-places";
import { RowSelection } from "./selection";
import { scrollWithWheel } from "./wheel";
import "./tree-grid.css";

export type { TreeGridOptions } from "./options";
export type { CellComponent, ColumnComponent, ColumnDefinition, RowComponent };

/** A row as its owner keeps it. The grid reads the fields that columns and options name. */
export type RowData = object;

/** A column that rows are sorted by. */
export interface Sorting {
  column: string;
  dir: "asc" | "desc";
}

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
  /** Gets the position of the first row that is whole in view. */
  onVerticalScroll?(position: number): void;
}

/** The parts that a grid is made of, each with a topic of its own. */
interface GridParts {
  grid: Tabulator;
  rows: RowFinder;
  columns: ColumnSet;
  selection: RowSelection;
  loading: RowLoading;
  currentCell?: CurrentCell;
}

const defaultHeight = "100%";
let headerCount = 0;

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
  private readonly branches = new Branches(
    () => this.props,
    (id) => this.getRow(id),
  );
  private readonly built = Promise.withResolvers<void>();
  private parts?: GridParts;
  private isReady = false;
  private isUnmounted = false;
  /** Heights that the user gave to rows, by their data. */
  private readonly rowHeights = new WeakMap<object, number>();
  /** What the grid shows, when other properties have come that it can't take yet. */
  private outdatedProperties?: TreeGridProperties;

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
      "aria-label",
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
    this.build(host).catch((error) =>
      // For the nearest error boundary.
      this.setState(() => {
        throw error;
      }),
    );
  }

  override componentDidUpdate(previous: TreeGridProperties): void {
    if (!this.parts) return;

    if (!this.isReady || this.parts.columns.isDragged) {
      this.outdatedProperties ??= previous;
    } else if (!this.parts.loading.isEditing) {
      this.applyProperties(previous);
    }
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.isUnmounted = true;
    this.branches.dispose();
    this.hostRef.current?.removeEventListener("wheel", scrollWithWheel);
    this.parts?.loading.end();
    if (this.isReady) {
      this.isReady = false;
      this.parts?.grid.destroy();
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
          rowHeight !== undefined && "evenRows",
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
    return Promise.race([this.built.promise, timeout]).then(() => this.ready?.grid);
  }

  async setData(data: RowData[], action: SetDataAction): Promise<void> {
    await this.table;
    if (action === SetDataAction.Set) {
      this.branches.forget();
    }
    await this.ready?.loading.load(data, action);
  }

  async setColumns(columns: ColumnDefinition[]): Promise<void> {
    await this.table;
    this.ready?.columns.set(columns);
  }

  getColumns(): ColumnComponent[] | undefined {
    return this.ready?.grid.getColumns();
  }

  getRows(range?: RowRangeLookup): RowComponent[] {
    return this.ready?.grid.getRows(range) ?? [];
  }

  /** The row with that id, at any depth. */
  getRow(target: RowTarget): RowComponent | undefined {
    return this.ready?.rows.get(target);
  }

  getSelectedRows(): RowComponent[] {
    return this.ready?.grid.getSelectedRows() ?? [];
  }

  get sorting(): Sorting[] {
    const sorters = this.ready?.grid.getSorters() ?? [];
    return sorters.map(({ dir, field }) => ({ column: field, dir }));
  }

  async sortBy(sorting: readonly Sorting[]): Promise<void> {
    await this.table;
    this.ready?.grid.setSort([...sorting]);
  }

  /** Selects the rows at these positions, counted from 1. */
  selectRows(positions: number[]): void {
    this.ready?.selection.selectAt(positions);
  }

  selectRow(target: RowTarget | RowTarget[]): void {
    this.ready?.grid.selectRow(this.ready.rows.resolve(target));
  }

  /** Deselects these rows, or all. */
  deselectRow(target?: RowTarget | RowTarget[]): void {
    this.ready?.grid.deselectRow(
      target === undefined ? undefined : this.ready.rows.resolve(target),
    );
  }

  /** All rows, at any depth, that hold this very value in the field. */
  searchAllRows(field: string, value: unknown): RowComponent[] {
    return this.ready?.rows.find((data) => data[field] === value) ?? [];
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
    this.ready?.loading.beginUpdate();
  }

  endUpdate(): void {
    this.ready?.loading.endUpdate();
  }

  /** For whoever has changed a branch, which may have brought a scroll bar. */
  fitColumns(): void {
    this.ready?.columns.fitScrollBar();
  }

  /** Scrolls a position to the top of the view, or a row to its middle. */
  async scrollToRow(target: RowTarget): Promise<void> {
    const isPosition = typeof target === "number";
    const row = isPosition ? this.ready?.rows.at(target) : this.getRow(target);
    if (row) {
      await this.ready?.rows.scrollTo(row, isPosition ? "top" : "center", true);
    }
  }

  async scrollToBottom(): Promise<void> {
    await this.scrollToRow(this.ready?.rows.count ?? 0);
  }

  /** Gives a cell the focus, also one so far outside the view that it is not drawn yet. */
  goTo(cell: CellComponent): void {
    this.ready?.currentCell?.goTo(cell);
  }

  /** Gives the focus back to the cell that had it, or else to the first one. */
  enter(): void {
    this.ready?.currentCell?.enter();
  }

  /** Leads the keys a row down. Below the last one, no cell has them. */
  goBelow(cell: CellComponent): void {
    this.ready?.currentCell?.goBelow(cell);
  }

  async addRow(data: RowData): Promise<void> {
    this.ready?.loading.addNow(data);
  }

  private get options(): TreeGridOptions {
    return this.props.options ?? {};
  }

  private get ready(): GridParts | undefined {
    return this.isReady ? this.parts : undefined;
  }

  private get gridOptions(): Options {
    const { columns = [], frozenRows = 0, height = defaultHeight, tableData = [] } = this.props;
    const warn = Boolean(appParameters.inDevelopment);

    return {
      ...toGridOptions(this.options, this.branches.startsExpanded),
      height,
      columns: prepareColumns(columns, this.options.treeColumn),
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

    const options = () => this.options;
    const grid = new GridComponent(host, this.gridOptions);
    const { resizableRows, rowHeight } = this.options;
    drawWhatIsInView(grid, resizableRows ? undefined : rowHeight);
    keepPlaces(grid, options);
    const rows = new RowFinder(grid, options);
    const columns = new ColumnSet(grid, options, this.applyOutdated);
    const selection = new RowSelection(grid, rows, options);
    const { hasCurrentCell, selectionType = SelectionType.None } = this.options;
    const currentCell = hasCurrentCell ? new CurrentCell(grid, rows, options) : undefined;
    if (!currentCell && selectionType >= SelectionType.Single) new RowKeys(grid, rows, options);
    const keepFocus = (draw: () => void) => (currentCell ? currentCell.keepFocus(draw) : draw());
    const loading = new RowLoading({ grid, rows, columns, selection, options, keepFocus });
    this.parts = { grid, rows, columns, selection, loading, currentCell };
    this.connectGrid(this.parts);
  }

  private connectGrid({ columns, grid, selection }: GridParts): void {
    grid.on("tableBuilt", this.handleBuilt);
    grid.on("dataTreeRowExpanded", (row, level) => {
      this.branches.remember(row, true);
      columns.fitScrollBar();
      this.props.onRowExpanded?.(row, level);
    });
    grid.on("dataTreeRowCollapsed", (row, level) => {
      this.branches.remember(row, false);
      columns.fitScrollBar();
      this.props.onRowCollapsed?.(row, level);
    });
    grid.on("rowContext", (event, row) => this.props.onRowContext?.(event, row));
    grid.on("rowClick", this.branches.handleRowClick);
    grid.on("rowSelected", this.handleRowSelected);
    grid.on("rowDeselected", (row) => {
      if (!selection.isReselected(row)) {
        this.props.onRowDeselected?.(row);
      }
    });
    grid.on("cellClick", (event, cell) => this.props.onCellClick?.(event, cell));
    grid.on("cellContext", (event, cell) => this.props.onCellContext?.(event, cell));
    grid.on("columnResized", (column) => this.props.onColumnResized?.(column));
    grid.on("rowResized", (row) =>
      this.rowHeights.set(row.getData(), row.getElement().offsetHeight),
    );
    grid.on("scrollVertical", this.handleScroll);
    grid.on("scrollHorizontal", this.handleScroll);
  }

  private readonly handleBuilt = (): void => {
    const { grid, rows, selection } = this.parts!;
    if (this.isUnmounted) {
      grid.destroy();
      return;
    }

    this.describeGrid(grid);
    this.isReady = true;

    const { selectedRows = [], tableData } = this.outdatedProperties ?? this.props;
    if (tableData) {
      selection.selectListed(selectedRows);
    }
    this.applyOutdated();

    const { topRowIndex } = this.props;
    if (this.props.tableData) {
      const first = this.options.scrollToFirstSelected && this.getSelectedRows()[0];
      if (first) {
        void rows.scrollTo(first, "top", false);
      }
      const top = topRowIndex === undefined ? undefined : rows.at(topRowIndex);
      if (top) {
        void rows.scrollTo(top, "top", false);
      }
    }
    this.built.resolve();
  };

  private readonly applyOutdated = (): void => {
    const { outdatedProperties } = this;
    this.outdatedProperties = undefined;
    if (outdatedProperties && this.isReady) {
      this.applyProperties(outdatedProperties);
    }
  };

  private applyProperties(previous: TreeGridProperties): void {
    const { columns, selectedRows, tableData } = this.props;
    const { preserveColumnWidthsOnDataUpdate = true, updateDataOnComponentUpdate = true } =
      this.options;
    const { columns: columnSet, grid, loading, selection } = this.parts!;

    if (this.props.height !== previous.height) {
      grid.setHeight(this.props.height ?? defaultHeight);
    }

    const selectionChanged = !isSameList(selectedRows, previous.selectedRows);
    if (selectionChanged) {
      grid.deselectRow();
      selection.selectListed(selectedRows ?? []);
    }

    if (tableData) {
      if (!updateDataOnComponentUpdate) return;

      const widths = preserveColumnWidthsOnDataUpdate ? columnSet.widths : new Map();
      loading.replace(tableData, columns && applyColumnWidths(columns, widths), selectedRows);
    } else if (selectionChanged && columns) {
      const sameWidths = applyColumnWidths(columns, columnSet.widths);
      loading.keepPlace(() => columnSet.replace(sameWidths));
    }
  }

  /** The component calls itself a grid, but the focus is on its rows' scroll area or in there. */
  private describeGrid(grid: Tabulator): void {
    const { columnManager, rowManager } = internalsOf(grid);
    const { element: area } = rowManager;
    grid.element.removeAttribute("role");
    grid.element.removeAttribute("aria-owns");
    area.classList.add("fixedScrollbar");
    area.role = this.options.treeColumn ? "treegrid" : "grid";
    area.ariaLabel = this.props["aria-label"] ?? null;
    const header = columnManager.getContentsElement().parentElement!;
    header.id ||= `gridHeader${++headerCount}`;
    area.setAttribute("aria-owns", header.id);
    grid.on("rowSelected", (row) => {
      row.getElement().ariaSelected = "true";
    });
    grid.on("rowDeselected", (row) => {
      row.getElement().ariaSelected = "false";
    });
  }

  private readonly formatRow = (row: RowComponent): void => {
    if (this.options.treeColumn) {
      const element = row.getElement();
      const isExpanded = Boolean(row.isTreeExpanded());
      const isLeaf = !row.getData()[this.options.childKey ?? "children"];
      element.classList.toggle("expanded", isExpanded);
      element.classList.toggle("leaf", isLeaf);
      element.ariaLevel = String(levelOf(row));
      element.ariaExpanded = isLeaf ? null : String(isExpanded);
    }
    const { resizableRows, rowHeight } = this.options;
    if (rowHeight && !resizableRows) setRowHeight(row, rowHeight);
    const height = this.rowHeights.get(row.getData());
    if (height) row.getElement().style.setProperty("--least-height", `${height}px`);
    this.props.onFormatRow?.(row);
  };

  private readonly handleScroll = (): void => {
    const { onVerticalScroll } = this.props;
    const rows = onVerticalScroll ? this.getRows("visible") : [];
    if (rows.length === 0) return;
    // A grid that began with a row that is cut here would push the last one out of view.
    const { scrollTop } = internalsOf(this.parts!.grid).rowManager.element;
    const first = rows.find((row) => row.getElement().offsetTop > scrollTop - 1) ?? rows[0];
    onVerticalScroll?.(first.getPosition() as number);
  };

  private readonly handleRowSelected = (row: RowComponent): void => {
    const { rows, selection } = this.parts!;
    if (selection.isReselected(row)) return;
    if (this.options.autoScrollOnSelect) {
      void rows.scrollTo(this.getSelectedRows()[0], "center", false);
    }
    this.props.onRowSelected?.(row);
  };
}

function isSameList(a: readonly unknown[] = [], b: readonly unknown[] = []): boolean {
  return a.length === b.length && a.every((entry, index) => entry === b[index]);
}
