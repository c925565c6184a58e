import type { RowComponent } from "tabulator-tables";
import type { TreeGridProperties } from "./tree-grid";

/** A second click within this time makes a double click of the first. */
const doubleClickTime = 200;

/** Opens and closes the branches of a tree, and remembers what the user did with them. */
export class Branches {
  /** By id, so that new data comes back the same way. */
  private readonly toggledRows = new Map<unknown, boolean>();
  private toggleTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly properties: () => TreeGridProperties) {}

  dispose(): void {
    clearTimeout(this.toggleTimer);
  }

  forget(): void {
    this.toggledRows.clear();
  }

  remember(row: RowComponent, isExpanded: boolean): void {
    const id = this.idOf(row);
    if (id !== undefined) {
      this.toggledRows.set(id, isExpanded);
    }
  }

  /** Asked twice for every row that is made, so it takes the shortest way. */
  readonly startsExpanded = (row: RowComponent, level: number): boolean => {
    const { isRowExpanded, options = {} } = this.properties();
    if (isRowExpanded) {
      return Array.isArray(row.getData()[options.childKey ?? "children"])
        ? isRowExpanded(row, level)
        : false;
    }

    const { expandedLevels = false } = options;
    const toggled = this.toggledRows.size > 0 ? this.toggledRows.get(this.idOf(row)) : undefined;
    const byLevel = Array.isArray(expandedLevels) ? expandedLevels[level] : expandedLevels;
    return toggled ?? byLevel ?? false;
  };

  readonly handleRowClick = (event: Event, row: RowComponent): void => {
    const { columns, options = {} } = this.properties();
    const children = options.treeColumn && row.getData()[options.childKey ?? "children"];
    if (!Array.isArray(children) || children.length === 0) return;

    if (this.toggleTimer !== undefined) {
      clearTimeout(this.toggleTimer);
      this.toggleTimer = undefined;
    } else if (columns?.[0]?.cellDblClick) {
      this.toggleTimer = setTimeout(() => {
        this.toggleTimer = undefined;
        if (!event.defaultPrevented) {
          row.treeToggle();
        }
      }, doubleClickTime);
    } else {
      row.treeToggle();
    }
  };

  private idOf(row: RowComponent): unknown {
    return row.getData()[this.properties().options?.index ?? "id"];
  }
}
