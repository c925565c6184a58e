import type { GridInternals } from "./internals";

type GridRows = GridInternals["rowManager"];

/** The component would copy its list of rows for each row that is added. */
export function keepActiveRows(manager: GridRows): void {
  manager.setActiveRows = (rows) => {
    if (rows !== manager.activeRows) manager.activeRows = rows.slice();
    manager.activeRowsCount = manager.activeRows.length;
  };
}

/**
 * After a jump the component guesses where the drawn rows begin. Then they would stand up to a row
 * beside their place, the last one below the edge, and move with the next reload.
 */
export function keepRowsInPlace(manager: GridRows): void {
  const { element, renderer, tableElement } = manager;
  const fill = renderer._virtualRenderFill?.bind(renderer);
  if (!fill) return;

  renderer._virtualRenderFill = (position, isMove, offset) => {
    const wanted = element.scrollTop;
    fill(position, isMove, offset);

    const { vDomBottom, vDomRowHeight: height, vDomTop } = renderer;
    const first = tableElement.firstElementChild as HTMLElement | null;
    const last = tableElement.lastElementChild as HTMLElement | null;
    const drawnHeight = first && last ? last.offsetTop + last.offsetHeight - first.offsetTop : 0;
    // Rows of different heights have no place that could be known without drawing them all.
    if (!position || drawnHeight !== (vDomBottom - vDomTop + 1) * height) return;

    const top = vDomTop * height;
    const place = isMove ? renderer.scrollTop + top - renderer.vDomTopPad : wanted;
    renderer.vDomTopPad = top;
    renderer.vDomBottomPad = (manager.displayRowsCount - vDomBottom - 1) * height;
    renderer.vDomScrollHeight = manager.displayRowsCount * height - element.clientHeight;
    tableElement.style.paddingTop = `${top}px`;
    tableElement.style.paddingBottom = `${renderer.vDomBottomPad}px`;
    element.scrollTop = place;
    renderer.scrollTop = element.scrollTop;
    renderer.vDomScrollPosTop = element.scrollTop;
    renderer.vDomScrollPosBottom = element.scrollTop;
  };
}

/**
 * New rows leave the size of the grid as it is: to find that out, the component would lay it out anew.
 * It would also draw it at its start, twice, before it is taken back to where it was. Rows of one
 * height have a place that is known before.
 */
export function replaceInPlace(manager: GridRows, rowHeight = 0, replace: () => void): void {
  const { element, renderer } = manager;
  const { scrollTop } = element;
  const former = [manager.adjustTableSize, manager.resetScroll, renderer.renderRows] as const;
  manager.adjustTableSize = () => false;
  if (rowHeight > 0 && scrollTop >= rowHeight && renderer._virtualRenderFill) {
    manager.resetScroll = () => {};
    const [position, offset] = [Math.floor(scrollTop / rowHeight), scrollTop % rowHeight];
    renderer.renderRows = () => renderer._virtualRenderFill?.(position, true, offset);
  }
  replace();
  [manager.adjustTableSize, manager.resetScroll, renderer.renderRows] = former;
  manager.scrollBarCheck();
}

/** Adds rows at the end. What is drawn stays as it is, when the end is out of view. */
export function appendRows(manager: GridRows, data: readonly object[], isPlain: boolean): void {
  const { renderer } = manager;
  const reachesEnd = !(renderer.vDomBottom < manager.displayRowsCount - 1);
  for (const row of data) manager.addRow(row, false, undefined, true);
  if (reachesEnd || !isPlain) {
    manager.refreshActiveData(false, false, true);
    return;
  }
  manager.regenerateRowPositions();
  const height = data.length * renderer.vDomRowHeight;
  renderer.vDomScrollHeight += height;
  renderer.vDomBottomPad += height;
  manager.tableElement.style.paddingBottom = `${renderer.vDomBottomPad}px`;
}

/** Every showing lays out what is drawn: four a second look as smooth as sixty, and cost less. */
const timeBetweenShowings = 250;

/** More would keep the page from drawing for longer than one notices. */
const mostAtOnce = 2000;

/** Collects rows that come in packets: the first are shown at once, the others a few times a second. */
export class WaitingRows {
  private rows: object[] = [];
  private shown?: PromiseWithResolvers<void>;
  private timer?: ReturnType<typeof setTimeout>;
  private lastShowing = Number.NEGATIVE_INFINITY;

  constructor(private readonly show: (rows: object[]) => void) {}

  /** Resolves when the rows are in the grid. */
  add(rows: readonly object[]): Promise<void> {
    for (const row of rows) this.rows.push(row);
    if (!this.shown) {
      this.shown = Promise.withResolvers();
      const wait = this.lastShowing + timeBetweenShowings - performance.now();
      this.timer = setTimeout(this.showSome, Math.max(wait, 0));
    }
    return this.shown.promise;
  }

  private readonly showSome = (): void => {
    if (this.rows.length <= mostAtOnce) {
      this.flush();
      return;
    }
    this.show(this.rows.splice(0, mostAtOnce));
    this.timer = setTimeout(this.showSome);
  };

  /** For whoever replaces all rows: those that wait belong to the former ones. */
  readonly flush = (): void => {
    clearTimeout(this.timer);
    const { rows, shown } = this;
    this.rows = [];
    this.shown = undefined;
    if (rows.length > 0) {
      this.show(rows);
      this.lastShowing = performance.now();
    }
    shown?.resolve();
  };
}
