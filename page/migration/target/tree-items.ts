export interface TreeItem {
  id: string;
  /** The id of the item above. */
  parent?: string | null;
  label: string;
}

export interface TreeRow {
  item: TreeItem;
  depth: number;
  hasChildren: boolean;
  isExpanded: boolean;
  /** Where the filter text stands in the label. */
  match?: [start: number, end: number];
}

/** Items as a tree: what has no parent among them stands at its root. */
export class ItemTree {
  readonly roots: TreeItem[] = [];
  private readonly byId: ReadonlyMap<string, TreeItem>;
  private readonly children = new Map<string, TreeItem[]>();

  constructor(items: readonly TreeItem[]) {
    this.byId = new Map(items.map((item) => [item.id, item]));
    for (const item of items) {
      const parent = this.parentOf(item);
      if (!parent) {
        this.roots.push(item);
      } else {
        const siblings = this.children.get(parent.id);
        if (siblings) siblings.push(item);
        else this.children.set(parent.id, [item]);
      }
    }
  }

  /** The ids of the items that can be expanded. */
  get parents(): string[] {
    return [...this.children.keys()];
  }

  /** The way from the top to an item. The top itself is left out above others: all share it. */
  pathLabel(id: string | null | undefined): string | undefined {
    const path: string[] = [];
    for (let item = this.byId.get(id ?? ""); item; item = this.parentOf(item)) {
      path.unshift(item.label);
    }
    return path.length > 0 ? path.slice(path.length > 1 ? 1 : 0).join(" / ") : undefined;
  }

  /** The rows in view. With a filter, what matches and all that leads there. */
  rows(expanded: ReadonlySet<string>, filter = ""): TreeRow[] {
    const searched = filter.toLowerCase();
    const rowsOf = (items: readonly TreeItem[], depth: number): TreeRow[] =>
      items.flatMap((item) => {
        const start = searched ? item.label.toLowerCase().indexOf(searched) : -1;
        const children = this.children.get(item.id) ?? [];
        const isExpanded = expanded.has(item.id);
        // Also a closed item has to know whether anything below it matches.
        const below = isExpanded || searched ? rowsOf(children, depth + 1) : [];
        if (searched && start < 0 && below.length === 0) return [];

        const row: TreeRow = {
          item,
          depth,
          hasChildren: searched ? below.length > 0 : children.length > 0,
          isExpanded,
          ...(start >= 0 && { match: [start, start + searched.length] }),
        };
        return [row, ...(isExpanded ? below : [])];
      });
    return rowsOf(this.roots, 0);
  }

  /** Items that are above each other in a circle have no parent. */
  private parentOf(item: TreeItem): TreeItem | undefined {
    const parent = this.byId.get(item.parent ?? "");
    const seen = new Set<TreeItem>();
    for (let above = parent; above && !seen.has(above); above = this.byId.get(above.parent ?? "")) {
      if (above === item) return undefined;
      seen.add(above);
    }
    return parent;
  }
}
