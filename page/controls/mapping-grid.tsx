import { Component, createRef, type KeyboardEvent, type ReactNode } from "react";
import { KeyboardKeys, SelectionType, SetDataAction } from "../base";
import { cellControls, keepCellFocus, moveCellFocus } from "./cell-elements";
import { isPressed } from "./pressed";
import { type ColumnDefinition, type RowComponent, TreeGrid } from "./tree-grid/tree-grid";
import "./mapping-grid.css";

export interface MappingGridItem {
  id: string;
  expanded: boolean;
}

export interface MappingGridColumn<Item> {
  title: string;
  field: string;
  widthGrow: number;
  draw(item: Item): HTMLElement;
  /** What can be edited of the cell as text, and what comes of it. */
  edit?: {
    label: string;
    textOf(item: Item): string | undefined;
    accept(item: Item, text: string): void;
    /** All of the text by default. */
    select?(input: HTMLInputElement): void;
  };
}

interface MappingGridProperties<Item> {
  /** The first one shows the tree. */
  columns: ReadonlyArray<MappingGridColumn<Item>>;
  items(): readonly Item[];
  onExpand(item: Item): void;
  onCollapse(item: Item): void;
  /** Tells the styles where an object begins and ends, and how it is linked. */
  classesOf(item: Item): string;
}

/** Shows what the parts of a document are made of, one beside the other. */
export class MappingGrid<Item extends MappingGridItem> extends Component<
  MappingGridProperties<Item>
> {
  private readonly hostRef = createRef<HTMLDivElement>();
  private readonly gridRef = createRef<TreeGrid>();
  private readonly columns = this.props.columns.map((column) => this.definitionOf(column));
  private readonly ownClasses = new WeakMap<HTMLElement, string[]>();
  private nextFrame = 0;

  override componentDidMount(): void {
    const grid = this.gridRef.current;
    if (grid) void keepCellFocus(grid);
  }

  override componentWillUnmount(): void {
    cancelAnimationFrame(this.nextFrame);
  }

  override render(): ReactNode {
    const { items, onCollapse, onExpand } = this.props;
    return (
      <div ref={this.hostRef} className="mappingGrid" onKeyDown={this.handleKey}>
        <TreeGrid
          aria-label="Fields"
          ref={this.gridRef}
          columns={this.columns}
          tableData={[...items()]}
          isRowExpanded={(row) => itemOf<Item>(row).expanded}
          onRowExpanded={(row) => {
            const item: Item = itemOf(row);
            if (!item.expanded) onExpand(item);
          }}
          onRowCollapsed={(row) => {
            const item: Item = itemOf(row);
            if (item.expanded) onCollapse(item);
          }}
          onFormatRow={this.markRow}
          options={{
            treeColumn: this.props.columns[0].field,
            treeChildIndent: 18,
            // Else each row would be measured whenever one of them changes.
            rowHeight: 22,
            selectionType: SelectionType.None,
            showHeader: false,
            layout: "fitColumns",
            horizontalGridLines: false,
            verticalGridLines: false,
            updateDataOnComponentUpdate: false,
          }}
        />
      </div>
    );
  }

  /** Shows the items as they are when the next frame is drawn. */
  refresh(): void {
    cancelAnimationFrame(this.nextFrame);
    this.nextFrame = requestAnimationFrame(() => {
      // New rows would take the pressed control away, and its click with it.
      const grid = this.hostRef.current?.querySelector(".treeGrid");
      if (grid && isPressed(grid)) this.refresh();
      else void this.showItems();
    });
  }

  /** Opens a cell for editing, also of an item that is new. */
  async edit(id: string, field: string): Promise<void> {
    void this.showItems();
    await (await this.gridRef.current?.table)?.getRow(id)?.reformat();
    this.gridRef.current?.getRow(id)?.getCell(field).edit(true);
  }

  /** Leads to an item, also one that is new: its first control gets the focus. */
  async reveal(id: string): Promise<void> {
    await this.showItems();
    await this.gridRef.current?.scrollToRow(id);
    this.hostRef.current
      ?.querySelector<HTMLElement>(`[data-row="${CSS.escape(id)}"] ${cellControls}`)
      ?.focus();
  }

  private async showItems(): Promise<void> {
    await this.gridRef.current?.setData([...this.props.items()], SetDataAction.Replace);
  }

  private definitionOf({
    draw,
    edit,
    field,
    title,
    widthGrow,
  }: MappingGridColumn<Item>): ColumnDefinition {
    return {
      title,
      field,
      widthGrow,
      resizable: field === this.props.columns[0].field,
      hozAlign: "left",
      formatter: (cell) => draw(itemOf(cell.getRow())),
      ...(edit && {
        editor: editorOf(edit),
        editable: (cell) => edit.textOf(itemOf(cell.getRow())) !== undefined,
        cellEdited: (cell) => edit.accept(itemOf(cell.getRow()), String(cell.getValue())),
        // So that a click waits for a second one before it opens or closes the row.
        cellDblClick: () => {},
      }),
    };
  }

  private readonly markRow = (row: RowComponent): void => {
    const item: Item = itemOf(row);
    const element = row.getElement();
    element.dataset.row = item.id;
    element.classList.remove(...(this.ownClasses.get(element) ?? []));
    const classes = this.props.classesOf(item).split(" ").filter(Boolean);
    element.classList.add(...classes);
    this.ownClasses.set(element, classes);
  };

  /** Up and down through the rows, sideways to open and close, F2 to edit. */
  private readonly handleKey = (event: KeyboardEvent): void => {
    const target = event.target as Element;
    const id = target.closest<HTMLElement>("[data-row]")?.dataset.row;
    const row = id === undefined ? undefined : this.gridRef.current?.getRow(id);
    if (!row || target.matches("input, select")) return;
    if (event.key === "F2") row.getCell(this.props.columns[0].field).edit();
    else if (event.key === KeyboardKeys.ArrowRight) row.treeExpand();
    else if (event.key === KeyboardKeys.ArrowLeft) row.treeCollapse();
    else if (!moveCellFocus(event.nativeEvent)) return;
    event.preventDefault();
  };
}

const itemOf = <Item,>(row: RowComponent) => row.getData() as Item;

function editorOf<Item>({
  label,
  select = (input) => input.select(),
  textOf,
}: NonNullable<MappingGridColumn<Item>["edit"]>): ColumnDefinition["editor"] {
  return (cell, onRendered, accept, cancel) => {
    const input = document.createElement("input");
    input.value = textOf(itemOf(cell.getRow())) ?? "";
    input.ariaLabel = label;
    // The text stays where it stands.
    const name = cell.getElement().querySelector<HTMLElement>(".mappingName");
    const left =
      (name?.getBoundingClientRect().left ?? 0) - cell.getElement().getBoundingClientRect().left;
    input.style.paddingLeft = `${Math.max(0, left - 5)}px`;
    input.addEventListener("keydown", (event) => {
      if (event.isComposing) return;
      // Behind the last cell that can be edited there is none to go to.
      if (event.key === KeyboardKeys.Tab) setTimeout(() => input.isConnected && input.blur());
      // Both would also mean the dialog.
      if (event.key !== KeyboardKeys.Enter && event.key !== KeyboardKeys.Escape) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === KeyboardKeys.Enter) accept(input.value);
      else cancel(undefined);
    });
    input.addEventListener("blur", () => accept(input.value));
    // Buttons leave the focus where it is, and may close the dialog.
    const pressed = ({ target }: PointerEvent) => {
      if (target === input) return;
      document.removeEventListener("pointerdown", pressed, true);
      input.blur();
    };
    document.addEventListener("pointerdown", pressed, true);
    onRendered(() => {
      // Only with the focus last, the chosen part comes into view.
      select(input);
      input.focus();
    });
    return input;
  };
}
