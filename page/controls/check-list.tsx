import { Component, createRef, type ReactNode } from "react";
import { CheckState, SelectionType, SetDataAction } from "../base";
import { cellElement } from "./cell-elements";
import type { CheckListEntry } from "./dialogs/dialog-values";
import { type CellComponent, type ColumnDefinition, TreeGrid } from "./tree-grid/tree-grid";

type EntryData = CheckListEntry["data"];

interface CheckListProperties {
  "aria-label"?: string;
  entries: CheckListEntry[];
  onToggle(data: EntryData): void;
}

/** A list of check boxes of any length, and one stop of the Tab key. The entries keep the states. */
export class CheckList extends Component<CheckListProperties> {
  private readonly gridRef = createRef<TreeGrid>();

  /** The boxes in view. They stay when a state changes. */
  private readonly boxes = new WeakMap<EntryData, HTMLElement>();

  override componentDidUpdate(previous: CheckListProperties): void {
    const { entries } = this.props;
    if (entries !== previous.entries) {
      void this.gridRef.current?.setData(entries, SetDataAction.Replace);
    }
    for (const { data } of entries) {
      showState(this.boxes.get(data), data);
    }
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        ref={this.gridRef}
        className="checkList"
        aria-label={this.props["aria-label"]}
        height="100%"
        columns={this.columns}
        tableData={this.props.entries}
        options={{
          layout: "fitColumns",
          horizontalGridLines: false,
          verticalGridLines: false,
          alternatingRowBackgrounds: false,
          selectionType: SelectionType.Single,
          showHeader: false,
          updateDataOnComponentUpdate: false,
        }}
      />
    );
  }

  private formatCell = (cell: CellComponent): HTMLElement => {
    const data = entryOf(cell);
    const mark = document.createElement("span");
    mark.className = "checkMark";

    const box = cellElement("checkbox stretch", mark, data.caption);
    box.id = data.id;
    box.role = "checkbox";
    showState(box, data);
    this.boxes.set(data, box);

    return cellElement("checkListEntry", box);
  };

  private handleClick = (event: UIEvent, cell: CellComponent): void => {
    // A second click would deselect the row, and keys would start from the top again.
    event.stopPropagation();
    cell.getRow().select();

    const data = entryOf(cell);
    data.checkState =
      data.checkState === CheckState.Checked ? CheckState.Unchecked : CheckState.Checked;
    showState(this.boxes.get(data), data);
    this.props.onToggle(data);
  };

  private readonly columns: ColumnDefinition[] = [
    {
      title: "",
      // What typed letters find.
      field: "data.caption",
      formatter: this.formatCell,
      cellClick: this.handleClick,
      headerSort: false,
      resizable: false,
    },
  ];
}

function entryOf(cell: CellComponent): EntryData {
  return (cell.getData() as CheckListEntry).data;
}

function showState(box: HTMLElement | undefined, { checkState }: EntryData): void {
  if (box) {
    const isChecked = checkState === CheckState.Checked;
    box.classList.toggle("checked", isChecked);
    box.classList.toggle("unchecked", !isChecked);
    box.ariaChecked = String(isChecked);
  }
}
