import type { CellComponent, Options, RowComponent } from "tabulator-tables";
import { SelectionType } from "../../base";
import { cellElement } from "../cell-elements";
import { glyphClassNames } from "../icon";

export interface TreeGridOptions {
  /** The field of the column that shows the tree. Rows have children only when it is set. */
  treeColumn?: string;
  /** Pixels for each level. */
  treeChildIndent?: number;
  /** The field that holds a row's children. */
  childKey?: string;
  /** Whether rows start expanded: all of them, or by level. */
  expandedLevels?: boolean | boolean[];
  showHeader?: boolean;
  selectionType?: SelectionType;
  /** The field that identifies a row. */
  index?: string;
  /** "virtual" draws only the rows in view, which needs rows of similar height. */
  renderVertical?: "virtual" | "basic";
  /** Keys move among cells, instead of rows. The Tab key, too, until Escape leads out. */
  hasCurrentCell?: boolean;
  /** With a current cell: what a row is known by when it comes anew, perhaps at another place. */
  rowKey?(data: object): string | undefined;
  /** By their keys, where rows stay when they come again. */
  places?(): ReadonlyMap<string | undefined, number> | undefined;
  /** With a current cell: what is copied of a cell, where that is not its value. */
  copiedText?(cell: CellComponent): string;
  /** With a current cell: a letter was typed while there is none. */
  onLetterLost?(): void;
  /** "virtual" draws only the columns in view: for results with many of them. */
  renderHorizontal?: "virtual" | "basic";
  layoutColumnsOnNewData?: boolean;
  resizableRows?: boolean;
  rowHeight?: number;
  /** False takes field names as they are, with points in them. */
  nestedFieldSeparator?: string | boolean;
  layout?: "fitColumns" | "fitData" | "fitDataStretch";
  selectOnMouseDown?: boolean;
  autoScrollOnSelect?: boolean;
  scrollToFirstSelected?: boolean;
  /** False leaves the rows alone when properties change: the owner loads them with `setData`. */
  updateDataOnComponentUpdate?: boolean;
  preserveColumnWidthsOnDataUpdate?: boolean;
  horizontalGridLines?: boolean;
  verticalGridLines?: boolean;
  alternatingRowBackgrounds?: boolean;
  /** Stands below the header while there are no rows. */
  emptyText?: string;
}

/** Says what the options mean to the data-grid component. */
export function toGridOptions(
  options: TreeGridOptions,
  startsExpanded: (row: RowComponent, level: number) => boolean,
): Options {
  const { index = "id", layout, nestedFieldSeparator, rowHeight, showHeader = true } = options;

  return {
    index,
    headerVisible: showHeader,
    renderVertical: options.renderVertical ?? "virtual",
    resizableRows: options.resizableRows ?? false,
    // The component would draw every row twice for it; `TreeGrid` fits the columns itself.
    layoutColumnsOnNewData: false,
    renderHorizontal: options.renderHorizontal ?? "basic",
    // Handles in every cell would double the number of elements.
    columnDefaults: { resizable: showHeader ? "header" : true },
    editTriggerEvent: "dblclick",
    ...selectionOptions(options.selectionType),
    // The component's own keys would scroll away what the keys are at. It also takes
    // signs for keys: a parenthesis, where that needs no shift key, would lead on to the next editor.
    keybindings: !options.hasCurrentCell && {
      navUp: false,
      navDown: false,
      scrollPageUp: false,
      scrollPageDown: false,
      scrollToStart: false,
      scrollToEnd: false,
    },
    ...(rowHeight && { rowHeight }),
    ...(options.emptyText && { placeholder: cellElement("emptyText", options.emptyText) }),
    layout: (layout === undefined || layout === "fitData"
      ? "measured"
      : layout) as Options["layout"],
    ...(nestedFieldSeparator !== undefined && {
      nestedFieldSeparator: nestedFieldSeparator as string,
    }),
    ...(options.treeColumn && treeOptions(options, startsExpanded)),
  };
}

function treeOptions(
  { childKey = "children", treeChildIndent = 8, treeColumn }: TreeGridOptions,
  startsExpanded: (row: RowComponent, level: number) => boolean,
): Options {
  const toggle = (className: string, glyph: string) => {
    const element = cellElement(`${className} ${glyphClassNames(glyph)}`);
    element.ariaHidden = "true";
    return element;
  };

  return {
    dataTree: true,
    dataTreeElementColumn: treeColumn,
    dataTreeChildField: childKey,
    dataTreeChildIndent: treeChildIndent,
    dataTreeBranchElement: false,
    dataTreeExpandElement: toggle("treeToggle", "chevron-right"),
    dataTreeCollapseElement: toggle("treeToggle expanded", "chevron-down"),
    dataTreeStartExpanded: startsExpanded,
  };
}

function selectionOptions(type = SelectionType.None): Options {
  switch (type) {
    case SelectionType.None:
      return { selectableRows: false };
    case SelectionType.Highlight:
      return { selectableRows: "highlight" };
    case SelectionType.Single:
      return { selectableRows: 1, selectableRowsRangeMode: "click" };
    case SelectionType.Multi:
      return { selectableRows: true, selectableRowsRangeMode: "click" };
  }
}
