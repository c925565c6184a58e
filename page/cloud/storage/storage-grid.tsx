import { Component, createRef, type ReactNode } from "react";
import { type CheckState, type End, formatBytes, SelectionType, SetDataAction } from "../../base";
import {
  Assets,
  type CellComponent,
  cellButton,
  cellCheckbox,
  cellElement,
  cellIcon,
  IconGlyph,
  type RowComponent,
  TreeGrid,
} from "../../controls";
import type { StorageItem, StorageKind } from "./storage-items";
import type { StorageTree } from "./storage-tree";

/** What can be ticked, and is. */
export interface StorageChoice {
  /** Nothing for rows that cannot be chosen. */
  checkOf(item: StorageItem): CheckState | undefined;
  onToggle(item: StorageItem): void;
}

interface StorageGridProperties extends StorageChoice {
  tree: StorageTree;
  onDelete(item: StorageItem): void;
}

export const storageIcons: Readonly<Record<StorageKind, IconGlyph>> = {
  compartment: IconGlyph.Folder,
  bucket: IconGlyph.Inbox,
  folder: IconGlyph.Folder,
  object: IconGlyph.File,
  loading: IconGlyph.Loading,
  error: IconGlyph.Error,
};

const itemOf = (row: RowComponent) => row.getData() as StorageItem;

const timeFormat = new Intl.DateTimeFormat(undefined, {
  year: "2-digit",
  month: "2-digit",
  day: "2-digit",
  hour: "2-digit",
  minute: "2-digit",
  hour12: false,
});

/** The tree of compartments, buckets, folders and objects. It hears of changes from the tree itself. */
export class StorageGrid extends Component<StorageGridProperties> {
  private readonly gridRef = createRef<TreeGrid>();
  private stopListening?: End;
  /** The boxes that were drawn. The grid keeps its rows, also those that are out of view. */
  private readonly boxes = new Map<StorageItem, { state: CheckState; element: HTMLElement }>();

  override componentDidMount(): void {
    this.stopListening = this.props.tree.subscribe(this.showChange);
  }

  override componentDidUpdate(): void {
    for (const [item, { element, state }] of this.boxes) {
      if (this.props.checkOf(item) === state) continue;
      const hadFocus = element === document.activeElement;
      const box = this.drawBox(item);
      if (!box) continue;
      element.replaceWith(box);
      if (hadFocus) box.focus();
    }
  }

  override componentWillUnmount(): void {
    this.stopListening?.();
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        aria-label="Object Storage"
        ref={this.gridRef}
        columns={this.columns}
        tableData={this.props.tree.roots}
        isRowExpanded={(row) => this.props.tree.isOpen(itemOf(row))}
        onRowExpanded={(row) => void this.props.tree.open(itemOf(row))}
        onRowCollapsed={(row) => this.props.tree.close(itemOf(row))}
        options={{
          treeColumn: "caption",
          treeChildIndent: 10,
          layout: "fitColumns",
          rowHeight: 24,
          selectionType: SelectionType.Multi,
          updateDataOnComponentUpdate: false,
        }}
      />
    );
  }

  private readonly showChange = (changed?: StorageItem): void => {
    const grid = this.gridRef.current;
    const row = changed && grid?.getRow(changed.id);
    // A bucket can hold thousands of objects: they stay as they are while another one opens.
    if (row?.getElement().isConnected && itemOf(row) === changed) {
      grid?.beginUpdate();
      void row.update({ children: changed!.children });
      grid?.endUpdate();
      grid?.fitColumns();
      return;
    }
    this.boxes.clear();
    void grid?.setData(this.props.tree.roots, SetDataAction.Replace);
  };

  private readonly columns = [
    {
      title: "Object Storage Item",
      field: "caption",
      formatter: (cell: CellComponent) => this.drawCaption(itemOf(cell.getRow())),
    },
    {
      title: "Size",
      field: "size",
      width: 92,
      minWidth: 80,
      formatter: (cell: CellComponent) => {
        const { size } = itemOf(cell.getRow());
        return size === undefined ? "-" : formatBytes(size, true);
      },
    },
    {
      title: "Modified",
      field: "timeModified",
      width: 132,
      minWidth: 110,
      formatter: (cell: CellComponent) => {
        const { timeModified } = itemOf(cell.getRow());
        return timeModified ? timeFormat.format(new Date(timeModified)) : "-";
      },
    },
  ];

  private drawCaption(item: StorageItem): HTMLElement {
    const { caption, isCurrent, kind } = item;
    const name = cellElement("ellipsis", caption);
    name.dataset.tooltip = "expand";
    const icon = cellIcon(isCurrent ? Assets.file.folderCurrentIcon : storageIcons[kind]);
    return cellElement(
      `cellContent storageItem ${isCurrent ? "current-compartment" : kind}`,
      this.drawBox(item),
      icon,
      name,
      (kind === "folder" || kind === "object") &&
        cellButton({
          icon: IconGlyph.Trash,
          label: `Delete ${caption}`,
          tooltip: kind === "folder" ? "Delete Folder" : "Delete Object",
          onPress: () => this.props.onDelete(item),
        }),
    );
  }

  private drawBox(item: StorageItem): HTMLElement | undefined {
    const state = this.props.checkOf(item);
    if (state === undefined) return undefined;
    const element = cellCheckbox({
      state,
      label: item.caption,
      onToggle: () => this.props.onToggle(item),
    });
    this.boxes.set(item, { state, element });
    return element;
  }
}
