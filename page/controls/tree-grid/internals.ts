import type { CellComponent, RowComponent, Tabulator } from "tabulator-tables";
import type { GridColumn } from "./in-view";

/** A row's data as the grid reads it. */
export type Fields = Record<string, unknown>;

/** What a row is known by in its grid. */
export type RowId = string | number;

export interface RowReader {
  getData(): Fields;
  getComponent(): RowComponent;
}

interface InnerRow extends RowReader {
  /** Makes its cells, if they are missing. */
  initialize(): void;
  data: object;
  element: HTMLElement | false;
}

/** Parts of the data-grid component that its interface hides, or takes a search for each row for. */
export interface GridInternals {
  rowManager: {
    element: HTMLElement;
    tableElement: HTMLElement;
    rows: InnerRow[];
    activeRows: object[];
    activeRowsCount: number;
    displayRowsCount: number;
    renderer: {
      vDomTop: number;
      vDomTopPad: number;
      vDomBottom: number;
      vDomBottomPad: number;
      vDomRowHeight: number;
      vDomScrollHeight: number;
      vDomScrollPosTop: number;
      vDomScrollPosBottom: number;
      vDomWindowBuffer: number;
      scrollTop: number;
      /** Draws the rows around a position. Missing where all rows are drawn. */
      _virtualRenderFill?(position?: number, isMove?: boolean, offset?: number): void;
      scrollRows(top: number, isUp: boolean): void;
      visibleRows(withMargins: boolean): InnerRow[];
      renderRows(): void;
    };
    getDisplayRows(): InnerRow[];
    registerDataPipelineHandler(handle: (rows: InnerRow[]) => InnerRow[], priority: number): void;
    findRow(target: unknown): unknown;
    setActiveRows(rows: object[]): void;
    addRow(data: object, atTop: boolean, beside: undefined, withoutDrawing: boolean): void;
    regenerateRowPositions(): void;
    adjustTableSize(): boolean;
    scrollBarCheck(): void;
    resetScroll(): void;
    refreshActiveData(handler: false, skipStage: false, inPosition: boolean): void;
  };
  columnManager: {
    getContentsElement(): HTMLElement;
    columnsByIndex: GridColumn[];
    generateCells(row: object): unknown[];
    /** Whether the drawn columns alone can tell if the rows need to be drawn anew. */
    redrawBlockUpdate: boolean | null;
    restoreRedraw(): void;
    renderer: {
      /** In pixels, to both sides of the view. Columns in there are drawn. */
      windowBuffer?: number;
      calcWindowBuffer?(): void;
      clearVisRowCache?(): void;
    };
  };
  modules: {
    edit: {
      getCurrentCell(): CellComponent | false;
      updateCellClass(cell: { element: unknown }): void;
    };
    layout: { layout(isForced: boolean): void };
    mutator: { enabled: boolean };
  };
}

export function internalsOf(grid: Tabulator): GridInternals {
  return grid as unknown as GridInternals;
}

/** Sizes that the component would measure, row by row, and write into every cell. */
export function setRowHeight(row: RowComponent, height: number): void {
  const heights = { height, heightStyled: `${height}px`, outerHeight: height };
  Object.assign(innerRowOf(row) as object, heights, { heightInitialized: true });
}

/** From 1. Unlike the component's own answer, this one outlives the row. */
export function positionOf(row: RowComponent): number {
  return (innerRowOf(row) as { position: number }).position || 1;
}

/** Of a tree's row, from 1. */
export function levelOf(row: RowComponent): number {
  return (
    (innerRowOf(row) as { modules: { dataTree: { index: number } } }).modules.dataTree.index + 1
  );
}

/** The component's own row behind the one it hands out. */
export function innerRowOf(row: RowComponent): unknown {
  return (row as unknown as { _getSelf(): unknown })._getSelf();
}
