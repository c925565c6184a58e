import type { TreeNode } from "../../app/entries/entity-types";
import type { IconGlyph, IconOverlay } from "../../controls";

/** How a row shows its entry. */
export interface EntryLook {
  icon: string | IconGlyph;
  overlays?: readonly IconOverlay[];
  isDimmed?: boolean;
  isMarked?: boolean;
  /** Stands faintly behind the name. */
  detail?: string | number;
}

/** An entry that a search has found, or that leads to one. */
export interface FoundNode<Entry> {
  entry: Entry;
  /** The letters of its caption that match. */
  marks?: readonly number[];
  /** Absent on entries that cannot be opened. */
  children?: readonly FoundNode<Entry>[];
}

/** Another row takes its place when anything in it or below it has changed. */
export interface TreeRow<Entry> {
  readonly id: string;
  readonly caption: string;
  readonly look: EntryLook;
  readonly marks?: readonly number[];
  /** Why there is nothing below it. */
  readonly failure?: string;
  readonly entry: Entry;
  readonly children?: readonly TreeRow<Entry>[];
}

/** Makes the rows of a tree. An entry that has not changed keeps its row, and with it its place. */
export class TreeRows<Entry extends TreeNode> {
  private readonly known = new WeakMap<Entry, TreeRow<Entry>>();

  constructor(
    private readonly lookOf: (entry: Entry) => EntryLook,
    private readonly childrenOf: (entry: Entry) => readonly Entry[],
    private readonly canOpen = ({ state }: Entry) => !state.isLeaf,
  ) {}

  of(entries: readonly Entry[]): TreeRow<Entry>[] {
    return entries.map((entry) => {
      if (!this.canOpen(entry)) return this.rowOf(entry);
      // What nobody has opened yet needs no rows below it.
      return this.rowOf(entry, entry.state.expandedOnce ? this.of(this.childrenOf(entry)) : []);
    });
  }

  found(nodes: readonly FoundNode<Entry>[]): TreeRow<Entry>[] {
    return nodes.map(({ children, entry, marks }) =>
      this.rowOf(entry, children && this.found(children), marks),
    );
  }

  private rowOf(
    entry: Entry,
    children?: readonly TreeRow<Entry>[],
    marks?: readonly number[],
  ): TreeRow<Entry> {
    const { caption, id, state } = entry;
    const { failure } = state;
    const row = { id, caption, look: this.lookOf(entry), marks, failure, entry, children };
    const known = this.known.get(entry);
    if (known && isSameRow(known, row)) return known;
    this.known.set(entry, row);
    return row;
  }
}

export function isSameList<Item>(left?: readonly Item[], right?: readonly Item[]): boolean {
  return (
    left?.length === right?.length && (left ?? []).every((item, index) => item === right?.[index])
  );
}

function isSameRow<Entry>(left: TreeRow<Entry>, right: TreeRow<Entry>): boolean {
  return hasSameLook(left, right) && isSameList(left.children, right.children);
}

function hasSameLook<Entry>(left: TreeRow<Entry>, right: TreeRow<Entry>): boolean {
  const { look } = left;
  return (
    left.caption === right.caption &&
    left.failure === right.failure &&
    look.icon === right.look.icon &&
    look.detail === right.look.detail &&
    look.isMarked === right.look.isMarked &&
    look.isDimmed === right.look.isDimmed &&
    isSameList(look.overlays, right.look.overlays) &&
    isSameList(left.marks, right.marks)
  );
}

/** A row that has changed, with the way that leads to it: a place on each level. */
export interface ChangedRow<Entry> {
  way: readonly number[];
  row: TreeRow<Entry>;
}

/** The smallest branches that hold all that is new. Nothing when rows have come or gone at the top. */
export function changedRows<Entry>(
  shown: readonly TreeRow<Entry>[],
  next: readonly TreeRow<Entry>[],
  above: readonly number[] = [],
): ChangedRow<Entry>[] | undefined {
  const isSameEntry = ({ entry }: TreeRow<Entry>, index: number) => entry === next[index]?.entry;
  if (shown.length !== next.length || !shown.every(isSameEntry)) return undefined;
  return next.flatMap((row, index) => {
    const former = shown[index];
    if (row === former) return [];
    const way = [...above, index];
    const inner =
      hasSameLook(former, row) && former.children && row.children
        ? changedRows(former.children, row.children, way)
        : undefined;
    return inner ?? [{ way, row }];
  });
}

/**
 * Where one goes on when a row has gone: at the one that follows, else at the one before, else at the branch
 * that held them. Nothing when the row is still there.
 */
export function rowInPlaceOf<Entry>(
  id: string,
  shown: readonly TreeRow<Entry>[],
  next: readonly TreeRow<Entry>[],
): string | undefined {
  const way = wayTo(id, shown);
  if (!way || wayTo(id, next)) return undefined;
  const staying = new Set(idsOf(next));
  return way
    .reverse()
    .flatMap(({ index, level }) => [...level.slice(index), ...level.slice(0, index).reverse()])
    .find((row) => staying.has(row.id))?.id;
}

function idsOf<Entry>(rows: readonly TreeRow<Entry>[]): string[] {
  return rows.flatMap(({ children = [], id }) => [id, ...idsOf(children)]);
}

/** On each level from the top, the place of the row or of the branch that leads to it. */
function wayTo<Entry>(
  id: string,
  level: readonly TreeRow<Entry>[],
): Array<{ level: readonly TreeRow<Entry>[]; index: number }> | undefined {
  for (const [index, row] of level.entries()) {
    if (row.id === id) return [{ level, index }];
    const inner = row.children && wayTo(id, row.children);
    if (inner) return [{ level, index }, ...inner];
  }
  return undefined;
}

/** The branches that can be opened from the top until so many rows are in view. */
export function firstBranches<Entry>(rows: readonly TreeRow<Entry>[], most: number): Set<Entry> {
  const opened = new Set<Entry>();
  let count = rows.length;
  const open = (level: readonly TreeRow<Entry>[]): void => {
    for (const { children = [], entry } of level) {
      if (children.length === 0) continue;
      if (count > most) return;
      opened.add(entry);
      count += children.length;
      open(children);
    }
  };
  open(rows);
  return opened;
}
