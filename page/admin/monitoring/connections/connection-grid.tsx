import type { ReactNode } from "react";
import { SelectionType } from "../../../base";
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

const text = (cell: CellComponent) =>
  cell.getValue() === null
    ? cellIcon(Assets.data.nullIcon, { width: 30, height: 11 })
    : textOf(cell.getValue());

const id = (kind: IdKind) => (cell: CellComponent) => {
  const { TYPE } = cell.getData() as ThreadRow;
  const isBackground = kind === "connection" && TYPE === "BACKGROUND";
  return idCell(isBackground ? "background" : cell.getValue(), kind);
};

/** Numbers are always whole; texts share the rest by what they tell. */
const columns: ReadonlyArray<Partial<ColumnDefinition> & { field: ListColumn }> = [
  { field: "PROCESSLIST_ID", width: 92, formatter: id("connection") },
  { field: "PROCESSLIST_USER", widthGrow: 4, formatter: text },
  { field: "PROCESSLIST_HOST", widthGrow: 4, formatter: text },
  { field: "PROCESSLIST_DB", widthGrow: 3, formatter: text },
  { field: "PROCESSLIST_COMMAND", widthGrow: 3, formatter: text },
  { field: "PROCESSLIST_TIME", width: 64, hozAlign: "right" },
  { field: "PROCESSLIST_STATE", widthGrow: 3, formatter: text },
  { field: "PROCESSLIST_INFO", widthGrow: 5, formatter: text },
  { field: "THREAD_ID", width: 92, formatter: id("thread") },
];

interface ConnectionGridProperties {
  rows: readonly ThreadRow[];
  selectedThread?: string;
  widths: Readonly<Record<string, number>>;
  onSelect(row: ThreadRow): void;
  onResize(field: string, width: number): void;
}

/** The threads in the server's order. */
export function ConnectionGrid(properties: ConnectionGridProperties): ReactNode {
  const { onResize, onSelect, rows, selectedThread, widths } = properties;
  return (
    <TreeGrid
      columns={columns.map((column) => ({
        ...column,
        title: columnCaptions[column.field],
        minWidth: 32,
        width: widths[column.field] ?? column.width,
      }))}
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
        horizontalGridLines: true,
        alternatingRowBackgrounds: true,
      }}
    />
  );
}
