import { Component, createRef, type ReactNode } from "react";
import { CheckState, KeyboardKeys, SelectionType, SetDataAction } from "../base";
import { cellElement } from "./cell-elements";
import type { CheckListEntry } from "./dialogs/dialog-values";
import { type CellComponent, type ColumnDefinition, TreeGrid } from "./tree-grid/tree-grid";

type EntryData = CheckListEntry["data"];

interface CheckListProperties {
  entries: CheckListEntry[];
  onToggle(data: EntryData): void;
}

/** A list of check boxes of any length. The entries keep the states. */
export class CheckList extends Component<CheckListProperties> {
  private readonly gridRef = createRef<TreeGrid>();

  /** The boxes in view. They stay when a state changes, and with them the focus. */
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
        height="100%"
        columns={this.columns}
        tableData={this.props.entries}
        options={{
          layout: "fitColumns",
          horizontalGridLines: false,
          verticalGridLines: false,
          alternatingRowBackgrounds: false,
          selectionType: SelectionType.Highlight,
          showHeader: false,
          updateDataOnComponentUpdate: false,
        }}
      />
    );
  }

  private formatCell = (cell: CellComponent): HTMLElement => {
    const data = cell.getValue() as EntryData;
    const mark = document.createElement("span");
    mark.className = "checkMark";

    const box = cellElement("checkbox stretch", mark, data.caption);
    box.id = data.id;
    box.tabIndex = 0;
    box.role = "checkbox";
    showState(box, data);
    this.boxes.set(data, box);

    const toggle = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
      data.checkState =
        data.checkState === CheckState.Checked ? CheckState.Unchecked : CheckState.Checked;
      showState(box, data);
      this.props.onToggle(data);
    };
    box.addEventListener("click", toggle);
    box.addEventListener("keydown", (event) => {
      if (event.key === KeyboardKeys.Space || event.key === KeyboardKeys.Enter) {
        toggle(event);
      }
    });

    return cellElement("checkListEntry", box);
  };

  private readonly columns: ColumnDefinition[] = [
    { title: "", field: "data", formatter: this.formatCell, headerSort: false, resizable: false },
  ];
}

function showState(box: HTMLElement | undefined, { checkState }: EntryData): void {
  if (box) {
    const isChecked = checkState === CheckState.Checked;
    box.classList.toggle("checked", isChecked);
    box.classList.toggle("unchecked", !isChecked);
    box.ariaChecked = String(isChecked);
  }
}
