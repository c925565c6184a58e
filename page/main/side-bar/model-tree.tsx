import { Component, createRef, type KeyboardEvent, type ReactNode } from "react";
import { CommandMenu, type MenuEntry } from "../../app/commands/command-menu";
import { type Command, isEnabled, type TreeCommand } from "../../app/commands/commands";
import type { DataModel } from "../../app/entries/data-model";
import type { TreeNode } from "../../app/entries/entity-types";
import { reloadLoaded } from "../../app/entries/reloading";
import { errorText, Lifetime, SelectionType, SetDataAction, ui } from "../../base";
import {
  type CellComponent,
  cellElement,
  cellIcon,
  isPressed,
  type RowComponent,
  TreeGrid,
} from "../../controls";
import {
  type ChangedRow,
  changedRows,
  type EntryLook,
  type FoundNode,
  firstBranches,
  isSameList,
  rowInPlaceOf,
  type TreeRow,
  TreeRows,
} from "./tree-rows";
import "./model-tree.css";

export interface ModelTreeProperties<Entry extends TreeNode> {
  className?: string;
  model: DataModel<Entry>;
  /** The top rows. Asked again whenever the model or the owner has changed. */
  roots(): readonly Entry[];
  /** What the entries at the top have below them, and so on; as they say themselves when left out. */
  childrenOf?(entry: Entry): readonly Entry[];
  /** Whether an entry can be opened; as it says itself when left out. */
  canOpen?(entry: Entry): boolean;
  lookOf(entry: Entry): EntryLook;
  /** What a search has found, in place of the whole tree. */
  found?: readonly FoundNode<Entry>[];
  /** The row that is selected at first, and whenever none is and this one has come back. */
  selected?: string;
  /** The row of what is on the screen. Its selection follows. */
  current?: string;
  menuOf?(entry: Entry): readonly MenuEntry<Entry>[];
  /** Buttons at the end of a row, seen under the pointer. */
  buttonsOf?(entry: Entry): readonly Command<Entry>[];
  onSelect?(entry: Entry): void;
  /** The entry was clicked. */
  onUse?(entry: Entry): unknown;
  /** The entry was clicked twice, or chosen by Enter. */
  onOpen?(entry: Entry): void;
  /** Tells the user that something loads. */
  track?<Result>(work: Promise<Result>): Promise<Result>;
}

/** So many rows a search opens. Nobody reads thousands, and each takes its time to make. */
const mostFound = 500;

/** Shows the entries of a model. A branch loads when it is first opened. */
export class ModelTree<Entry extends TreeNode> extends Component<ModelTreeProperties<Entry>> {
  private readonly hostRef = createRef<HTMLDivElement>();
  private readonly gridRef = createRef<TreeGrid>();
  private readonly menuRef = createRef<CommandMenu<Entry>>();
  private readonly lifetime = new Lifetime();
  private readonly rows = new TreeRows<Entry>(
    (entry) => this.props.lookOf(entry),
    (entry) => this.childrenOf(entry),
    this.props.canOpen,
  );
  private shownRows = this.currentRows;
  private showsSearch = this.props.found !== undefined;
  private openedBySearch = this.branchesToOpen;
  private readonly startRows = [this.props.selected ?? this.props.current ?? ""];
  private nextFrame = 0;

  override componentDidMount(): void {
    this.lifetime.own(this.props.model.subscribe(this.showSoon), () =>
      cancelAnimationFrame(this.nextFrame),
    );
  }

  override componentDidUpdate({ current }: ModelTreeProperties<Entry>): void {
    this.showRows();
    if (this.props.current !== current) this.selectCurrent();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { className, menuOf } = this.props;
    return (
      <div ref={this.hostRef} className="modelTree" onKeyDown={this.handleKey}>
        <TreeGrid
          ref={this.gridRef}
          className={className}
          columns={this.columns}
          tableData={this.shownRows}
          selectedRows={this.startRows}
          isRowExpanded={this.isExpanded}
          options={{
            treeColumn: "caption",
            selectionType: SelectionType.Single,
            showHeader: false,
            layout: "fitColumns",
            rowHeight: 22,
            scrollToFirstSelected: true,
            updateDataOnComponentUpdate: false,
            // The one column always fills the grid. Laying it out again would draw all closed rows.
            layoutColumnsOnNewData: false,
          }}
          onRowExpanded={(row) => void this.expand(row)}
          onRowCollapsed={(row) => {
            if (!this.props.found) entryOf(row).state.expanded = false;
          }}
          onRowSelected={(row) => this.props.onSelect?.(entryOf(row))}
          onRowContext={(event, row) => {
            const { clientX, clientY } = event as MouseEvent;
            this.gridRef.current?.deselectRow();
            row.select();
            this.menuRef.current?.open(entryOf(row), new DOMRect(clientX, clientY, 2, 2));
          }}
          onCellClick={this.handleClick}
        />
        {menuOf && <CommandMenu ref={this.menuRef} entriesOf={menuOf} run={this.run} />}
      </div>
    );
  }

  private selectCurrent(): void {
    this.gridRef.current?.deselectRow();
    if (this.props.current) this.gridRef.current?.selectRow(this.props.current);
  }

  /** A search shows what it has found, however the user has left the tree. */
  private isExpanded = (row: RowComponent): boolean => {
    const entry = entryOf<Entry>(row);
    return this.props.found ? this.openedBySearch.has(entry) : entry.state.expanded;
  };

  /** Loads what is known below an entry again, and keeps it open. */
  reload(entry: Entry): Promise<void> {
    return this.load(entry, () => reloadLoaded(entry, (each) => this.childrenOf(each)));
  }

  private async load(entry: Entry, work: () => Promise<unknown> | undefined): Promise<void> {
    const { state } = entry;
    state.failure = undefined;
    try {
      await this.track(Promise.resolve(work()));
    } catch (error) {
      state.failure = errorText(error);
      void ui.showErrorMessage(state.failure);
    }
    this.showRows();
  }

  private readonly run = async (command: Command<Entry>, entry: Entry): Promise<void> => {
    if (!isEnabled(command, entry)) return;
    const { failure = "Error while executing the command:" } = command as TreeCommand<Entry>;
    try {
      const changed = await (command as TreeCommand<Entry>).run(entry);
      for (const each of changed ?? []) await this.reload(each);
    } catch (error) {
      void ui.showErrorMessage(`${failure} ${errorText(error)}`);
    }
  };

  private async expand(row: RowComponent): Promise<void> {
    const entry = entryOf<Entry>(row);
    const { state } = entry;
    state.expanded = true;
    if (state.expandedOnce && !state.failure) return;
    state.expandedOnce = true;
    await this.load(entry, () => entry.refresh?.());
  }

  /** The grid opens a row by a click only when it has children already. */
  private handleClick = (_event: Event, cell: CellComponent): void => {
    const row = cell.getRow();
    const entry = entryOf<Entry>(row);
    const { expandedOnce, failure, isLeaf } = entry.state;
    const canOpen = this.props.canOpen?.(entry) ?? !isLeaf;
    if (canOpen && (!expandedOnce || failure)) row.treeExpand();
    void this.use(entry);
  };

  /** Where the selection follows the screen, it goes back when nothing has come of it. */
  private async use(entry: Entry): Promise<void> {
    await this.props.onUse?.(entry);
    if ("current" in this.props) this.selectCurrent();
  }

  private handleKey = (event: KeyboardEvent): void => {
    const row = this.gridRef.current?.getSelectedRows().at(-1);
    if (!row) return;
    if (event.key === "ContextMenu" || (event.shiftKey && event.key === "F10")) {
      event.preventDefault();
      this.menuRef.current?.open(entryOf(row), row.getElement().getBoundingClientRect(), true);
    }
  };

  private childrenOf(entry: Entry): readonly Entry[] {
    return this.props.childrenOf?.(entry) ?? ((entry.getChildren?.() ?? []) as Entry[]);
  }

  private track<Result>(work: Promise<Result>): Promise<Result> {
    return this.props.track?.(work) ?? work;
  }

  /** Loading a schema brings many notices at once. */
  private showSoon = (): void => {
    cancelAnimationFrame(this.nextFrame);
    this.nextFrame = requestAnimationFrame(() => {
      this.closeRows();
      this.showRows();
    });
  };

  /** An entry at the top can be closed from elsewhere, too. */
  private closeRows(): void {
    if (this.props.found) return;
    for (const row of this.gridRef.current?.getRows() ?? []) {
      if (row.isTreeExpanded() && !entryOf(row).state.expanded) row.treeCollapse();
    }
  }

  private get currentRows(): TreeRow<Entry>[] {
    const { found, roots } = this.props;
    return found ? this.rows.found(found) : this.rows.of(roots());
  }

  private get branchesToOpen(): ReadonlySet<Entry> {
    return this.showsSearch ? firstBranches(this.shownRows, mostFound) : new Set();
  }

  /** A grid with ten thousand rows takes its time to draw, so it hears of real changes only. */
  private showRows(): void {
    const rows = this.currentRows;
    if (isSameList(rows, this.shownRows)) return;
    // New rows would take the pressed one away, and its click with it.
    if (this.hostRef.current && isPressed(this.hostRef.current)) {
      this.showSoon();
      return;
    }
    const isSearch = this.props.found !== undefined;
    const isOther = isSearch || this.showsSearch;
    const changed = isOther ? undefined : changedRows(this.shownRows, rows);
    const selected = this.gridRef.current?.getSelectedRows().at(-1);
    // Where the selection follows the screen, that knows what comes next.
    const isFree = !isOther && this.props.current === undefined;
    const successor = selected
      ? isFree && rowInPlaceOf(entryOf(selected).id, this.shownRows, rows)
      : this.props.selected;
    this.showsSearch = isSearch;
    this.shownRows = rows;
    this.openedBySearch = this.branchesToOpen;
    const isUpdated = changed !== undefined && this.updateRows(changed);
    const drawn = isUpdated || this.gridRef.current?.setData(rows, SetDataAction.Replace);
    // The keys go on from there, rather than from the top of the tree.
    if (successor) {
      void Promise.resolve(drawn).then(() => this.gridRef.current?.selectRow(successor));
    }
  }

  /** Leaves all other rows as they are. Answers false when some of these are out of view. */
  private updateRows(changed: readonly ChangedRow<Entry>[]): boolean {
    const grid = this.gridRef.current;
    const shown = changed.map(({ way }) => grid?.getRowFromIndex([...way]));
    const canUpdate = shown.every(
      (row, index) =>
        row?.getElement().isConnected &&
        // The grid would keep the arrow of a row that cannot be opened any more.
        (row.getData().children === undefined) === (changed[index].row.children === undefined),
    );
    if (!canUpdate) return false;
    grid!.beginUpdate();
    for (const [index, { row }] of changed.entries()) {
      void shown[index]!.update(row);
      shown[index]!.reformat();
    }
    grid!.endUpdate();
    return true;
  }

  private readonly columns = [
    {
      title: "",
      field: "caption",
      resizable: false,
      formatter: (cell: CellComponent) => this.drawRow(cell.getRow().getData() as TreeRow<Entry>),
      // Without it a click opens a branch at once, and Enter does what a click does.
      ...(this.props.onOpen && {
        cellDblClick: (_event: Event, cell: CellComponent) =>
          this.props.onOpen?.(entryOf(cell.getRow())),
      }),
    },
  ];

  private drawRow({ caption, entry, failure, look, marks }: TreeRow<Entry>): HTMLElement {
    const { detail, icon, isDimmed, isMarked, overlays } = look;
    const image = cellIcon(icon, { overlays: overlays && [...overlays] });
    if (isDimmed) image.classList.add("dim");
    const name = cellElement("ellipsis", ...captionParts(caption, marks));
    name.dataset.tooltip = "expand";
    const problem = failure && cellElement("loadFailure", "not loaded");
    if (problem) problem.dataset.tooltip = failure;
    return cellElement(
      `cellContent sidebarTreeEntry${isMarked ? " marked" : ""}`,
      image,
      name,
      problem ?? (detail !== undefined && cellElement("subCaption", detail)),
      this.drawButtons(entry),
    );
  }

  private drawButtons(entry: Entry): HTMLElement | undefined {
    const commands = this.props.buttonsOf?.(entry) ?? [];
    if (commands.length === 0) return undefined;
    const buttons = commands.map((command) => {
      const button = cellElement("button imageOnly actionButton", cellIcon(command.icon ?? ""));
      button.role = "button";
      button.ariaLabel = button.dataset.tooltip = command.title;
      button.addEventListener("click", (event) => {
        event.stopPropagation();
        void this.run(command, entry);
      });
      return button;
    });
    const box = cellElement("actionBox", ...buttons);
    // For the pointer: the row's menu has them, too, and they are no part of its name.
    box.ariaHidden = "true";
    return box;
  }
}

function entryOf<Entry>(row: RowComponent): Entry & TreeNode {
  return (row.getData() as TreeRow<Entry & TreeNode>).entry;
}

function captionParts(caption: string, marks: readonly number[] = []): Array<Node | string> {
  if (marks.length === 0) return [caption];
  return Array.from(caption, (letter, index) => {
    if (!marks.includes(index)) return letter;
    const mark = document.createElement("span");
    mark.className = "schemaSearchMatch";
    mark.textContent = letter;
    return mark;
  });
}
