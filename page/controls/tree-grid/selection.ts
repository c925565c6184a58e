import type { RowComponent, Tabulator } from "tabulator-tables";
import { SelectionType } from "../../base";
import type { TreeGridOptions } from "./options";
import type { RowFinder } from "./row-finder";
import { editableParts } from "./wheel";

/** Selects the rows of a grid. What is selected stays so when the grid makes its rows anew. */
export class RowSelection {
  /** Rows that are selected again after the grid made them anew: no news for the owner. */
  private reselectedRows?: Set<unknown>;

  constructor(
    private readonly grid: Tabulator,
    private readonly rows: RowFinder,
    private readonly options: () => TreeGridOptions,
  ) {
    grid.on("renderComplete", this.reselectReplacedRows);
    grid.on("rowMouseDown", this.handleRowPress);
  }

  /** Row ids, or row positions (numbers, counted from 1). */
  selectListed(rows: ReadonlyArray<string | number>): void {
    this.selectAt(rows.filter((row) => typeof row === "number"));
    this.grid.selectRow(this.rows.resolve(rows.filter((row) => typeof row === "string")));
  }

  selectAt(positions: number[]): void {
    const rows = positions.map((position) => this.rows.at(position));
    this.grid.selectRow(rows.filter((row) => row !== undefined));
  }

  /** Replaces the rows, and selects the same ones again: by row object first, by id second. */
  keep(replace: () => void, listedRows?: ReadonlyArray<string | number>): void {
    const selectedRows = this.grid.getSelectedRows();
    const formerData = new Set<unknown>(selectedRows.map((row) => row.getData()));
    const formerIds = new Set(this.rows.idsOf(selectedRows).map(String));
    const { index = "id" } = this.options();
    replace();

    this.reselect(selectedRows, () => {
      if (listedRows) {
        this.selectListed(listedRows);
      } else if (formerData.size > 0) {
        const wasSelected = (row: Record<string, unknown>) =>
          formerData.has(row) || (formerIds.size > 0 && formerIds.has(String(row[index])));
        this.grid.selectRow(this.rows.find(wasSelected, formerData.size));
      }
    });
  }

  isReselected(row: RowComponent): boolean {
    return this.reselectedRows?.has(this.rows.idOf(row) ?? row.getData()) ?? false;
  }

  private reselect(formerRows: RowComponent[], select: () => void): void {
    this.reselectedRows = new Set(formerRows.map((row) => this.rows.idOf(row) ?? row.getData()));
    select();
    this.reselectedRows = undefined;
  }

  /** A branch makes all its rows anew when one is added, removed or updated. */
  private readonly reselectReplacedRows = (): void => {
    if (!this.options().treeColumn) return;

    const childrenOf = new Map<RowComponent, Set<RowComponent>>();
    const isReplaced = (row: RowComponent): boolean => {
      const parent = row.getTreeParent();
      if (!parent) return false;
      const siblings = childrenOf.get(parent) ?? new Set(parent.getTreeChildren());
      childrenOf.set(parent, siblings);
      return !siblings.has(row) || isReplaced(parent);
    };

    const replaced = this.grid.getSelectedRows().filter(isReplaced);
    if (replaced.length > 0) {
      this.reselect(replaced, () => {
        this.grid.deselectRow(replaced);
        this.grid.selectRow(this.rows.resolve(this.rows.idsOf(replaced)));
      });
    }
  };

  private readonly handleRowPress = (event: UIEvent, row: RowComponent): void => {
    const { button, ctrlKey, defaultPrevented, metaKey, shiftKey, target } = event as MouseEvent;
    const { selectOnMouseDown, selectionType = SelectionType.None } = this.options();
    const isPlainPress = button === 0 && !shiftKey && !ctrlKey && !metaKey && !defaultPrevented;
    if (
      selectOnMouseDown &&
      selectionType >= SelectionType.Single &&
      isPlainPress &&
      !(target as Element).closest(interactiveParts)
    ) {
      row.select();
    }
  };
}

/** Parts of a row that a press is meant for, rather than for the row. */
const interactiveParts = `button, [role=button], ${editableParts}, .tabulator-row-resize-handle, .treeToggle`;
