import { createRef, PureComponent, type ReactNode } from "react";
import { SelectionType, SetDataAction } from "../../../base";
import {
  Assets,
  type CellComponent,
  type ColumnDefinition,
  cellIcon,
  TreeGrid,
} from "../../../controls";
import { idCell } from "./id-pill";
import {
  columnCaptions,
  type IdKind,
  type ListColumn,
  type ThreadRow,
  textOf,
} from "./process-list";

/** Tells nothing from an empty text. */
export const textCell = (cell: CellComponent) =>
  cell.getValue() === null
    ? cellIcon(Assets.data.nullIcon, { width: 30, height: 11 })
    : textOf(cell.getValue());

const id = (kind: IdKind) => (cell: CellComponent) => {
  const { TYPE } = cell.getData() as ThreadRow;
  const isBackground = kind === "connection" && TYPE === "BACKGROUND";
  return idCell(isBackground ? "background" : cell.getValue(), kind);
};

/** Numbers and names are whole where there is room. What a connection does gets the rest. */
const columns: ReadonlyArray<Partial<ColumnDefinition> & { field: ListColumn }> = [
  { field: "PROCESSLIST_ID", width: 60, formatter: id("connection") },
  { field: "PROCESSLIST_USER", minWidth: 96, widthGrow: 1, formatter: textCell },
  { field: "PROCESSLIST_HOST", minWidth: 88, widthGrow: 1, formatter: textCell },
  { field: "PROCESSLIST_DB", minWidth: 98, widthGrow: 1, formatter: textCell },
  { field: "PROCESSLIST_COMMAND", width: 92, formatter: textCell },
  { field: "PROCESSLIST_TIME", width: 60, hozAlign: "right" },
  { field: "PROCESSLIST_STATE", minWidth: 84, widthGrow: 2, formatter: textCell },
  { field: "PROCESSLIST_INFO", minWidth: 68, widthGrow: 6, formatter: textCell },
  { field: "THREAD_ID", width: 100, formatter: id("thread") },
];

interface ConnectionGridProperties {
  rows: readonly ThreadRow[];
  selectedThread?: string;
  /** These have a word in place of their connection id. Fixed while the grid is shown. */
  hasBackgroundThreads: boolean;
  widths: Readonly<Record<string, number>>;
  onSelect(row: ThreadRow): void;
  onResize(field: string, width: number): void;
}

/** The threads in the server's order. */
export class ConnectionGrid extends PureComponent<ConnectionGridProperties> {
  private readonly gridRef = createRef<TreeGrid>();

  /** The grid keeps the widths that the user gives them later. */
  private readonly columns = columns.map((column) => ({
    ...column,
    title: columnCaptions[column.field],
    minWidth: column.minWidth ?? 32,
    width:
      this.props.widths[column.field] ??
      (column.field === "PROCESSLIST_ID" && this.props.hasBackgroundThreads ? 112 : column.width),
  }));

  /** Rows alone: with new columns the grid would lay out each of thousands anew. */
  override componentDidUpdate({ rows }: ConnectionGridProperties): void {
    if (rows === this.props.rows) return;
    void this.gridRef.current?.setData(this.props.rows as ThreadRow[], SetDataAction.Replace);
  }

  override render(): ReactNode {
    const { onResize, onSelect, rows, selectedThread } = this.props;
    return (
      <TreeGrid
        aria-label="Connections"
        ref={this.gridRef}
        columns={this.columns}
        tableData={rows as ThreadRow[]}
        selectedRows={selectedThread ? [selectedThread] : []}
        onRowSelected={(row) => onSelect(row.getData() as ThreadRow)}
        onColumnResized={(column) => onResize(column.getField(), column.getWidth())}
        options={{
          index: "THREAD_ID",
          layout: "fitColumns",
          rowHeight: 28,
          selectionType: SelectionType.Single,
          selectOnMouseDown: true,
          updateDataOnComponentUpdate: false,
          horizontalGridLines: true,
          alternatingRowBackgrounds: true,
        }}
      />
    );
  }
}
