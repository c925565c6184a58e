import type { RowComponent, Tabulator } from "tabulator-tables";
import { type Fields, innerRowOf, internalsOf, type RowId, type RowReader } from "./internals";
import type { TreeGridOptions } from "./options";

export type RowTarget = RowComponent | HTMLElement | RowId;

/** Finds the rows of a grid at any depth. The grid component itself knows only the top level. */
export class RowFinder {
  constructor(
    private readonly grid: Tabulator,
    private readonly options: () => TreeGridOptions,
  ) {
    const { rowManager } = internalsOf(grid);
    const findTopLevelRow = rowManager.findRow.bind(rowManager);
    rowManager.findRow = (target) => {
      const row = findTopLevelRow(target);
      const isId = typeof target === "string" || typeof target === "number";
      if (row || !isId || !this.options().treeColumn) return row;
      const nested = this.get(target);
      return nested ? innerRowOf(nested) : false;
    };
  }

  get count(): number {
    return internalsOf(this.grid).rowManager.getDisplayRows().length;
  }

  /** The row at a position, counted from 1. */
  at(position: number): RowComponent | undefined {
    return internalsOf(this.grid).rowManager.getDisplayRows()[position - 1]?.getComponent();
  }

  get(target: RowTarget): RowComponent | undefined {
    if (target instanceof HTMLElement) {
      const rows = internalsOf(this.grid).rowManager.getDisplayRows();
      return rows.find((row) => row.element === target)?.getComponent();
    }
    return typeof target === "object" ? target : this.resolve(target)[0];
  }

  resolve(target: RowTarget | RowTarget[]): RowComponent[] {
    const targets = Array.isArray(target) ? target : [target];
    const ids = new Set(targets.filter((entry) => typeof entry !== "object").map(String));
    const { index = "id" } = this.options();

    return [
      ...targets.flatMap((entry) => (typeof entry === "object" && this.get(entry)) || []),
      ...(ids.size > 0 ? this.find((data) => ids.has(String(data[index])), ids.size) : []),
    ];
  }

  /** All rows whose data match: a row, then its children. */
  find(matches: (data: Fields) => boolean, limit = Number.POSITIVE_INFINITY): RowComponent[] {
    const found: RowComponent[] = [];
    const holdsMatch = (data: Fields): boolean =>
      matches(data) || this.childrenOf(data).some(holdsMatch);

    const search = (rows: readonly RowReader[]) => {
      for (const row of rows) {
        if (found.length >= limit) return;
        const data = row.getData();
        if (matches(data)) {
          found.push(row.getComponent());
        }
        // Asking for children creates their rows: look into the data first.
        if (this.childrenOf(data).some(holdsMatch)) {
          const children = row.getComponent().getTreeChildren();
          search(
            children.map((child) => ({
              getData: () => child.getData(),
              getComponent: () => child,
            })),
          );
        }
      }
    };
    search(internalsOf(this.grid).rowManager.rows);

    return found;
  }

  async scrollTo(
    row: RowComponent,
    position: "top" | "center" | "nearest",
    evenIfVisible: boolean,
  ): Promise<void> {
    const { element } = internalsOf(this.grid).rowManager;
    const { scrollLeft } = element;
    try {
      const scrolled = this.grid.scrollToRow(row, position, evenIfVisible);
      // While the rows are being exchanged there is nothing that could be scrolled sideways.
      if (element.scrollLeft !== scrollLeft) {
        element.scrollLeft = scrollLeft;
        element.dispatchEvent(new Event("scroll"));
      }
      await scrolled;
    } catch {
      // The row lies in a closed branch.
    }
  }

  /** The grid component's own look-up copies the row with everything below it. */
  idOf(row: RowComponent): RowId | undefined {
    return row.getData()[this.options().index ?? "id"];
  }

  idsOf(rows: RowComponent[]): RowId[] {
    return rows.map((row) => this.idOf(row)).filter((id) => id !== undefined);
  }

  childrenOf(data: Fields): Fields[] {
    const { childKey = "children", treeColumn } = this.options();
    const children = treeColumn ? data[childKey] : undefined;
    return Array.isArray(children) ? children : [];
  }
}
