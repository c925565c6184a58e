import type { RowComponent, Tabulator } from "tabulator-tables";
import { KeyboardKeys, SelectionType } from "../../base";
import { nextEntry, TypedText } from "../current-entry";
import { copyCells, isCommandKey, listenToCopying, pressCell, takeSelectAll } from "./cells";
import { HeaderKeys } from "./header-keys";
import { internalsOf } from "./internals";
import type { TreeGridOptions } from "./options";
import type { RowFinder } from "./row-finder";
import { editableParts } from "./wheel";

/** Lets keys go through the rows of a list or tree. The row they are at is the selected one. */
export class RowKeys {
  private readonly area: HTMLElement;
  private readonly typed = new TypedText();
  private readonly headers: HeaderKeys;

  constructor(
    private readonly grid: Tabulator,
    private readonly rows: RowFinder,
    private readonly options: () => TreeGridOptions,
  ) {
    this.area = internalsOf(grid).rowManager.element;
    this.area.addEventListener("keydown", this.handleKey);
    this.headers = new HeaderKeys(grid, () => this.area.focus());
    listenToCopying(this.area, this.handleCopy);
    grid.on("rowSelectionChanged", this.tellRow);
    grid.on("renderComplete", this.tellRow);
  }

  private get current(): RowComponent | undefined {
    return this.grid.getSelectedRows().at(-1);
  }

  private readonly handleKey = (event: KeyboardEvent): void => {
    const isTaken = event.defaultPrevented || (event.target as Element).closest(editableParts);
    if (isTaken || takeSelectAll(event) || isCommandKey(event)) return;

    const { current } = this;
    if (event.key === KeyboardKeys.Enter && current) {
      event.preventDefault();
      if (!event.repeat) pressCell(this.mainCellOf(current));
      return;
    }

    const isFirst = event.key === KeyboardKeys.ArrowUp && current?.getPosition() === 1;
    if (isFirst && !event.shiftKey && this.headers.enter()) {
      event.preventDefault();
      return;
    }

    const next = this.followKey(event, current);
    if (!next && event.key === KeyboardKeys.Space) {
      const box = current?.getElement().querySelector<HTMLElement>("[role=checkbox]");
      if (box) event.preventDefault();
      if (!event.repeat) box?.click();
    }
    if (!next) return;

    event.preventDefault();
    if (next === current) return;

    const isAdded = event.shiftKey && this.options().selectionType === SelectionType.Multi;
    if (!isAdded) this.grid.deselectRow();
    next.select();
    if (next.getElement().isConnected) {
      next.getElement().scrollIntoView({ block: "nearest" });
    } else {
      void this.rows.scrollTo(next, "nearest", true).then(this.tellRow);
    }
  };

  /** The row that a key leads to; the row itself when the key opened or closed it. */
  private followKey(event: KeyboardEvent, row?: RowComponent): RowComponent | undefined {
    const { treeColumn } = this.options();
    const isSideways =
      event.key === KeyboardKeys.ArrowLeft || event.key === KeyboardKeys.ArrowRight;
    if (isSideways) return row && treeColumn ? this.followBranch(event.key, row) : undefined;

    const { count } = this.rows;
    const position = row ? Number(row.getPosition()) - 1 : -1;
    const rowHeight = row?.getElement().offsetHeight || 24;
    const page = Math.max(1, Math.floor(this.area.clientHeight / rowHeight) - 1);
    const captionOf = (index: number) =>
      String(this.mainCellOf(this.rows.at(index + 1)!).getValue() ?? "");
    const next =
      nextEntry(event.key, position, { count, page }) ??
      this.typed.find(event, position, { count, captionOf });
    return next === undefined ? undefined : this.rows.at(next + 1);
  }

  private followBranch(key: string, row: RowComponent): RowComponent | undefined {
    const hasChildren = !row.getElement().matches(".leaf");
    const isExpanded = row.isTreeExpanded();
    if (key === KeyboardKeys.ArrowRight) {
      if (!hasChildren) return undefined;
      if (isExpanded) return row.getTreeChildren()[0];
      row.treeExpand();
      return row;
    }

    if (!hasChildren || !isExpanded) return row.getTreeParent() || undefined;
    row.treeCollapse();
    return row;
  }

  private mainCellOf(row: RowComponent) {
    const { treeColumn } = this.options();
    return treeColumn ? row.getCell(treeColumn) : row.getCells()[0];
  }

  private readonly handleCopy = (event: ClipboardEvent): void =>
    copyCells(event, () => {
      const rows = this.grid.getSelectedRows();
      const { treeColumn } = this.options();
      return rows.map((row) => (treeColumn ? [row.getCell(treeColumn)] : row.getCells()));
    });

  /** The focus stays on the area, so screen readers must be told which row the keys are at. */
  private readonly tellRow = (): void => {
    const row = this.current?.getElement();
    const box = row?.querySelector("[role=checkbox]");
    if (box) box.ariaExpanded = row!.ariaExpanded;
    this.area.ariaActiveDescendantElement = box ?? row ?? null;
  };
}
