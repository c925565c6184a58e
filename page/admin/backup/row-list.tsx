import { createRef, type MouseEvent, PureComponent, type ReactNode } from "react";
import { SelectionType, SetDataAction } from "../../base";
import {
  type CellComponent,
  type ColumnDefinition,
  cellElement,
  cellIcon,
  IconGlyph,
  type RowComponent,
  TreeGrid,
} from "../../controls";

interface RowListProperties<Row extends object> {
  rows: readonly Row[];
  columns: readonly ColumnDefinition[];
  /** The field that tells the rows apart. */
  index: keyof Row & string;
  selected?: string;
  /** The list is as high as its rows, instead of filling its place. */
  isWhole?: boolean;
  onSelect(row: Row): void;
  /** By double click or Enter. */
  onOpen(row: Row): void;
  hasMenu(row: Row): boolean;
  onShowMenu(row: Row, anchor: DOMRect, byKeyboard: boolean): void;
  /** On the button of each row that has a menu. Without a name there are no buttons. */
  menuTitle?: string;
}

/** Rows of two lines, one of them selected, each with a menu. */
export class RowList<Row extends object> extends PureComponent<RowListProperties<Row>> {
  private readonly gridRef = createRef<TreeGrid>();

  private readonly columns: ColumnDefinition[] = [
    ...this.props.columns.map((column) => ({
      headerSort: false,
      cellDblClick: (_event: unknown, cell: CellComponent) =>
        this.props.onOpen(cell.getData() as Row),
      ...column,
    })),
    ...(this.props.menuTitle
      ? [
          {
            title: "",
            titleFormatter: () => "",
            field: "menu",
            width: 40,
            headerSort: false,
            formatter: this.menuButton(),
          },
        ]
      : []),
  ];

  override componentDidUpdate({ rows }: RowListProperties<Row>): void {
    if (rows !== this.props.rows) void this.replaceRows();
  }

  override render(): ReactNode {
    const { index, isWhole, onSelect, rows, selected } = this.props;
    return (
      <div className="rowList" onContextMenu={this.showMenuOfSelected}>
        <TreeGrid
          ref={this.gridRef}
          height={isWhole ? "auto" : undefined}
          columns={this.columns}
          tableData={rows as Row[]}
          selectedRows={selected === undefined ? [] : [selected]}
          onRowSelected={(row) => onSelect(row.getData() as Row)}
          onRowContext={(event, row) => {
            const { clientX, clientY } = event as PointerEvent;
            this.showMenu(row, new DOMRect(clientX, clientY, 2, 2));
          }}
          options={{
            index,
            layout: "fitColumns",
            rowHeight: 40,
            selectionType: SelectionType.Single,
            selectOnMouseDown: true,
            updateDataOnComponentUpdate: false,
            horizontalGridLines: true,
          }}
        />
      </div>
    );
  }

  /** Rows alone: the selection would be lost with the grid's own rows. */
  private async replaceRows(): Promise<void> {
    await this.gridRef.current?.setData(this.props.rows as Row[], SetDataAction.Replace);
    const { selected } = this.props;
    const grid = this.gridRef.current;
    // One that has just come could not be selected before.
    if (selected && grid?.getSelectedRows().length === 0) grid.selectRow(selected);
  }

  private showMenu(row: RowComponent, anchor: DOMRect, byKeyboard = false): void {
    const data = row.getData() as Row;
    this.gridRef.current?.deselectRow();
    row.select();
    if (this.props.hasMenu(data)) this.props.onShowMenu(data, anchor, byKeyboard);
  }

  /** The menu key means the selected row, wherever the pointer rests. */
  private readonly showMenuOfSelected = (event: MouseEvent): void => {
    event.preventDefault();
    const [row] = this.gridRef.current?.getSelectedRows() ?? [];
    const isByKeyboard = !(event.target as Element).closest(".tabulator-row");
    if (row && isByKeyboard) this.showMenu(row, row.getElement().getBoundingClientRect(), true);
  };

  private menuButton() {
    return (cell: CellComponent): HTMLElement | string => {
      const { hasMenu, menuTitle = "" } = this.props;
      if (!hasMenu(cell.getData() as Row)) return "";
      const button = document.createElement("button");
      Object.assign(button, { type: "button", className: "rowMenu", tabIndex: -1 });
      button.ariaLabel = menuTitle;
      button.dataset.tooltip = menuTitle;
      button.append(cellIcon(IconGlyph.Ellipsis));
      button.addEventListener("click", (event) => {
        event.stopPropagation();
        this.showMenu(cell.getRow(), button.getBoundingClientRect());
      });
      return button;
    };
  }
}

/** What it is, and in small what else there is to say. */
export function twoLines(
  first: Node | string,
  second: Node | string | null | undefined,
): HTMLElement {
  return cellElement("twoLines", first, second && cellElement("second ellipsis", second));
}
