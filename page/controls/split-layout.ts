/** A pane as the split container keeps it between two drawings. */
export interface PaneRecord {
  id: string;
  minSize: number;
  maxSize: number;
  /** The size at the start of a drag; -1 while the pane has none yet. */
  startSize: number;
  currentSize: number;
  /** The size that it gets back when there is room again, while it has had to give some away. */
  wantedSize?: number;
  /** The size to start from, until the layout has used it. */
  initialSize?: number;
  snap: boolean;
  resizable: boolean;
  stretch: boolean;
  /** "minimum" or "maximum" when the last drag left the pane at a bound. */
  className: string;
}

const defaultSize = 200;

const clampToPane = ({ maxSize, minSize }: PaneRecord, size: number) =>
  Math.max(minSize, Math.min(size, maxSize));

/** Shares the extent of the container among its panes. */
export function layOutPanes(panes: readonly PaneRecord[], extent: number): void {
  const sizes = panes.some((pane) => pane.stretch)
    ? sizesWithStretching(panes, extent)
    : sizesWithoutStretching(panes, extent);

  const wanted = [...sizes];
  fitToExtent(panes, sizes, extent);
  panes.forEach((pane, index) => {
    pane.wantedSize = !pane.stretch && sizes[index] < wanted[index] ? wanted[index] : undefined;
    pane.currentSize = sizes[index];
    pane.startSize = sizes[index];
  });
}

/** Every pane has a size of its own; the stretching ones then share what is left, or missing. */
function sizesWithStretching(panes: readonly PaneRecord[], extent: number): number[] {
  const sizes = panes.map((pane) => {
    const { currentSize, initialSize, startSize } = pane;
    pane.initialSize = undefined;
    if (initialSize !== undefined) {
      return startSize < 0 ? clampToPane(pane, initialSize) : initialSize;
    }
    if (startSize < 0) return clampToPane(pane, defaultSize);
    return pane.wantedSize ?? (currentSize < 0 ? startSize : currentSize);
  });

  let free = extent - sizes.reduce((sum, size) => sum + size, 0);
  let open = panes.map((_, index) => index).filter((index) => panes[index].stretch);
  while (free !== 0 && open.length > 0) {
    const stillOpen: number[] = [];
    open.forEach((index, offered) => {
      const share = free / (open.length - offered);
      const wanted = sizes[index] + share;
      const { maxSize, minSize } = panes[index];
      const size = share < 0 ? Math.max(wanted, minSize) : Math.min(wanted, maxSize);
      const taken = share < 0 ? Math.min(size - sizes[index], 0) : Math.max(size - sizes[index], 0);
      sizes[index] += taken;
      free -= taken;
      if (size === wanted) {
        stillOpen.push(index);
      }
    });
    // Where all took their whole share nothing is left but a rounding error.
    if (stillOpen.length === open.length) break;
    open = stillOpen;
  }

  return sizes;
}

/** Panes with a size keep it; the others get equal shares of the rest. */
function sizesWithoutStretching(panes: readonly PaneRecord[], extent: number): number[] {
  let free = extent;
  const sizes = panes.map((pane) => {
    const { currentSize, initialSize, startSize } = pane;
    if (startSize >= 0) return currentSize < 0 ? startSize : currentSize;
    if (!initialSize) return undefined;
    pane.initialSize = undefined;
    const size = clampToPane(pane, initialSize);
    free -= size;
    return size;
  });

  let waiting = sizes.filter((size) => size === undefined).length;

  return sizes.map((size, index) => {
    if (size !== undefined) return size;
    const { maxSize, minSize } = panes[index];
    const share = free / waiting--;
    const result = share < 0 ? Math.max(share, minSize) : Math.min(share, maxSize);
    free -= result;
    return result;
  });
}

/** Takes what is too much from the last panes first, and from the stretching ones at last. */
function fitToExtent(panes: readonly PaneRecord[], sizes: number[], extent: number): void {
  let excess = sizes.reduce((sum, size) => sum + size, 0) - extent;
  for (const stretch of [false, true]) {
    for (let index = panes.length - 1; index >= 0 && excess > 0; index--) {
      if (panes[index].stretch === stretch) {
        const given = Math.min(excess, Math.max(sizes[index] - panes[index].minSize, 0));
        sizes[index] -= given;
        excess -= given;
      }
    }
  }
}

/**
 * Moves the sash behind a pane, counted from the sizes at the start of the drag. A pane at its bound
 * passes the movement on to its neighbour; the sash stops when one side can follow no further.
 */
export function moveSash(panes: readonly PaneRecord[], sashIndex: number, movement: number): void {
  for (const pane of panes) pane.wantedSize = undefined;
  const before = panes.slice(0, sashIndex + 1).reverse();
  const after = panes.slice(sashIndex + 1);

  const followBefore = resize(before, movement).followed;
  const followAfter = -resize(after, -movement).followed;
  const isAfterShorter = Math.abs(followAfter) <= Math.abs(followBefore);
  const possible = after.length > 0 && isAfterShorter ? followAfter : followBefore;

  resize(before, possible).apply();
  resize(after, -possible).apply();
}

/** Grows the first pane by an amount (or shrinks it), and the next ones by what it can't take. */
function resize(panes: readonly PaneRecord[], amount: number) {
  let left = amount;
  const sizes = panes.map((pane) => {
    const size = clampToPane(pane, pane.startSize + left);
    left -= size - pane.startSize;
    return size;
  });

  return {
    followed: amount - left,
    apply: () => {
      panes.forEach((pane, index) => {
        pane.currentSize = sizes[index];
        pane.className = boundClass(pane);
      });
    },
  };
}

function boundClass({ currentSize, maxSize, minSize }: PaneRecord): string {
  if (currentSize <= minSize) return "minimum";
  return currentSize >= maxSize ? "maximum" : "";
}
