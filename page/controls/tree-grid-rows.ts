import type { GridInternals } from "./tree-grid-internals";

type GridRows = GridInternals["rowManager"];

/** The component would copy its list of rows for each row that is added. */
export function keepActiveRows(manager: GridRows): void {
  manager.setActiveRows = (rows) => {
    if (rows !== manager.activeRows) manager.activeRows = rows.slice();
    manager.activeRowsCount = manager.activeRows.length;
  };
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
      this.timer = setTimeout(this.flush, Math.max(wait, 0));
    }
    return this.shown.promise;
  }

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
