import { createRef, PureComponent, type ReactNode } from "react";
import { formatBytes, formatCount, SelectionType, SetDataAction } from "../../base";
import {
  Assets,
  type CellComponent,
  cellElement,
  cellIcon,
  IconGlyph,
  type RowComponent,
  TreeGrid,
} from "../../controls";
import type { TarnpoolTable, TarnpoolTask } from "../../messaging/shell/cloud-records";
import {
  endTime,
  loadedText,
  loadState,
  type TableRow,
  type TaskRow,
  type TaskTableRow,
  tableRows,
  taskRows,
  timeText,
} from "./cells";

const rowHeight = 28;

/** A dot in the colour of a state. The word for it stands in a column of its own. */
const statusDot = (state: string) => {
  const dot = cellIcon(IconGlyph.CircleFilled);
  dot.classList.add("statusDot", state);
  return dot;
};

function progressBar(progress: number): HTMLElement {
  const bar = cellElement("animated-progress-indicator progressBar stripesLoader");
  bar.role = "progressbar";
  bar.ariaLabel = "Progress";
  bar.ariaValueNow = String(progress);
  bar.style.backgroundPositionX = `${progress}%`;
  return bar;
}

interface SchemaGridProperties {
  schemas: readonly string[];
  selected?: string;
  onSelect(schema: string): void;
}

export class SchemaGrid extends PureComponent<SchemaGridProperties> {
  private readonly columns = [
    {
      title: "Database Schemas",
      field: "schemaName",
      formatter: (cell: CellComponent) =>
        cellElement(
          "cellContent tableField schemaNameField",
          cellIcon(Assets.db.schemaIcon),
          cellElement("ellipsis", String(cell.getValue())),
        ),
    },
  ];

  override render(): ReactNode {
    const { onSelect, schemas, selected } = this.props;
    return (
      <TreeGrid
        aria-label="Schemas"
        className="schemaList"
        columns={this.columns}
        tableData={schemas.map((schemaName) => ({ schemaName }))}
        selectedRows={selected === undefined ? [] : [selected]}
        onRowSelected={(row) => onSelect((row.getData() as { schemaName: string }).schemaName)}
        options={{
          index: "schemaName",
          layout: "fitColumns",
          rowHeight,
          selectionType: SelectionType.Single,
          scrollToFirstSelected: true,
        }}
      />
    );
  }
}

/** Keeps its selection and place while new figures come. */
export class TableGrid extends PureComponent<{ tables: readonly TarnpoolTable[] }> {
  private readonly gridRef = createRef<TreeGrid>();

  private readonly columns = [
    {
      title: "Tarnpool Table",
      field: "tableName",
      minWidth: 160,
      widthGrow: 1,
      formatter: (cell: CellComponent) => {
        const table = cell.getData() as TableRow;
        const state = loadState(table);
        const name = cellElement("ellipsis", table.tableName);
        name.dataset.tooltip = "expand";
        return cellElement(
          "cellContent",
          statusDot(state),
          cellIcon(Assets.db.tableIcon),
          name,
          state === "itemLoading" && progressBar(table.progress),
        );
      },
    },
    {
      title: "Loaded",
      field: "loaded",
      width: 76,
      formatter: (cell: CellComponent) => loadedText(cell.getData() as TableRow),
    },
    {
      title: "Rows",
      field: "rows",
      width: 76,
      hozAlign: "right" as const,
      formatter: (cell: CellComponent) =>
        cell.getValue() > 0 ? formatCount(cell.getValue()) : "-",
    },
    {
      title: "Size",
      field: "dataLength",
      width: 96,
      hozAlign: "right" as const,
      formatter: (cell: CellComponent) =>
        cell.getValue() > 0 ? formatBytes(cell.getValue()) : "-",
    },
    { title: "Date", field: "lastChange", width: 168, formatter: plainText },
    { title: "Comment", field: "comment", minWidth: 170, widthGrow: 1, formatter: plainText },
  ];

  get selected(): TarnpoolTable[] {
    return selectedIn<TableRow>(this.gridRef.current);
  }

  deselect(): void {
    this.gridRef.current?.deselectRow();
  }

  override componentDidUpdate(): void {
    void this.gridRef.current?.setData(tableRows(this.props.tables), SetDataAction.Replace);
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        aria-label="Tables"
        ref={this.gridRef}
        columns={this.columns}
        tableData={tableRows(this.props.tables)}
        onFormatRow={(row) => {
          const state = loadState(row.getData() as TableRow);
          const { classList } = row.getElement();
          classList.toggle("notLoaded", state === "itemNotLoaded");
          classList.toggle("loading", state === "itemLoading");
          classList.toggle("loaded", state === "itemLoaded");
        }}
        options={{
          layout: "fitColumns",
          rowHeight,
          selectionType: SelectionType.Multi,
          updateDataOnComponentUpdate: false,
        }}
      />
    );
  }
}

interface TaskGridProperties {
  tasks: readonly TarnpoolTask[];
  /** The task that does what the user has asked for last. */
  chosen?: string;
  topRow?: number;
  onScroll(position: number): void;
}

export class TaskGrid extends PureComponent<TaskGridProperties> {
  private readonly gridRef = createRef<TreeGrid>();

  private readonly columns = [
    {
      title: "Task",
      field: "name",
      minWidth: 200,
      widthGrow: 1,
      formatter: (cell: CellComponent) => drawTask(cell.getData() as TaskRow | TaskTableRow),
    },
    { title: "Alias", field: "alias", width: 60, formatter: plainText },
    {
      title: "Status",
      field: "status",
      width: 112,
      formatter: ofRow(
        ({ status }) => status ?? "-",
        ({ done }) => done,
      ),
    },
    {
      title: "Start Time",
      field: "startingTime",
      width: 144,
      formatter: ofRow(({ startingTime }) => timeText(startingTime)),
    },
    {
      title: "End Time",
      field: "estimatedCompletionTime",
      width: 200,
      formatter: ofRow(endTime),
    },
    {
      title: "Message",
      field: "message",
      minWidth: 140,
      widthGrow: 1,
      formatter: ofRow(({ message }) => message ?? ""),
    },
  ];

  private readonly firstChosen = this.props.chosen === undefined ? [] : [this.props.chosen];

  get selected(): TaskRow[] {
    return selectedIn<TaskRow>(this.gridRef.current);
  }

  override async componentDidUpdate({ chosen: former }: TaskGridProperties): Promise<void> {
    const { chosen, tasks } = this.props;
    await this.gridRef.current?.setData(taskRows(tasks), SetDataAction.Replace);
    if (chosen === undefined || chosen === former) return;
    this.gridRef.current?.deselectRow();
    this.gridRef.current?.selectRow(chosen);
  }

  override render(): ReactNode {
    const { onScroll, tasks, topRow } = this.props;
    return (
      <TreeGrid
        aria-label="Tasks"
        ref={this.gridRef}
        columns={this.columns}
        tableData={taskRows(tasks)}
        selectedRows={this.firstChosen}
        topRowIndex={topRow}
        onVerticalScroll={onScroll}
        onFormatRow={(row) =>
          row.getElement().classList.toggle("error", (row.getData() as TaskRow).status === "ERROR")
        }
        options={{
          treeColumn: "name",
          childKey: "tables",
          treeChildIndent: 10,
          layout: "fitColumns",
          rowHeight,
          selectionType: SelectionType.Multi,
          updateDataOnComponentUpdate: false,
        }}
      />
    );
  }
}

function drawTask(row: TaskRow | TaskTableRow): HTMLElement {
  if ("table" in row) {
    const name = cellElement("ellipsis", row.table);
    if (row.uri) name.dataset.tooltip = row.uri;
    return cellElement("cellContent", cellIcon(Assets.db.tableIcon), name);
  }
  const { description, name, progress = 0, status = "" } = row;
  const icon = cellIcon(Assets.misc.shellTaskIcon);
  if (description) icon.dataset.tooltip = description;
  return cellElement(
    "cellContent",
    statusDot(status.toLowerCase()),
    icon,
    cellElement("ellipsis", name ?? "Task"),
    status === "RUNNING" && progress > 0 && progressBar(progress),
  );
}

/** What a column says of a task, and of a table that a task works on. */
function ofRow(
  textOf: (task: TaskRow) => string,
  textOfTable: (table: TaskTableRow) => string = () => "",
): (cell: CellComponent) => string | HTMLElement {
  return (cell) => {
    const row = cell.getData() as TaskRow | TaskTableRow;
    return cellElement("ellipsis", "table" in row ? textOfTable(row) : textOf(row));
  };
}

function plainText(cell: CellComponent): HTMLElement {
  const text = cellElement("ellipsis", (cell.getValue() as string | undefined) ?? "");
  text.dataset.tooltip = "expand";
  return text;
}

function selectedIn<Row>(grid: TreeGrid | null): Row[] {
  return (grid?.getSelectedRows() ?? []).map((row: RowComponent) => row.getData() as Row);
}
