import type { RowComponent } from "tabulator-tables";
import type { RowId } from "./internals";
import type { TreeGridProperties } from "./tree-grid";

/** A second click within this time makes a double click of the first. */
const doubleClickTime = 200;

/** Opens and closes the branches of a tree, and remembers what the user did with them. */
export class Branches {
  /** By id, so that new data comes back the same way. */
  private readonly toggledRows = new Map<unknown, boolean>();
  /** The row whose click may still become a double click. */
  private clicked?: { id: unknown; at: number; toggle(): void; timer: number };

  constructor(
    private readonly properties: () => TreeGridProperties,
    private readonly rowOf: (id: RowId) => RowComponent | undefined,
  ) {}

  dispose(): void {
    clearTimeout(this.clicked?.timer);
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

    if (!columns?.[0]?.cellDblClick) {
      row.treeToggle();
      return;
    }

    const id = this.idOf(row);
    const { clicked } = this;
    this.dispose();
    this.clicked = undefined;
    if (clicked) {
      // By the time of the click itself: a busy page hears of several at once.
      if (clicked.id === id && event.timeStamp - clicked.at < doubleClickTime) return;
      clicked.toggle();
    }
    const toggle = () => {
      this.clicked = undefined;
      if (event.defaultPrevented) return;
      // New data may have come meanwhile, and other rows with it.
      const shown = row.getElement().isConnected ? row : this.rowOf(id as RowId);
      shown?.treeToggle();
    };
    this.clicked = {
      id,
      at: event.timeStamp,
      toggle,
      timer: window.setTimeout(toggle, doubleClickTime),
    };
  };

  private idOf(row: RowComponent): unknown {
    return row.getData()[this.properties().options?.index ?? "id"];
  }
}
