/** Wider than this no column becomes by itself. */
const widestColumn = 400;

/** More text than the widest column can show. */
const enoughText = 300;

/** A page of a result. */
const enoughRows = 1000;

/** Those of most letters need not be the widest. */
const enoughValues = 20;

/**
 * Fits columns without a width of their own to what the rows hold, in view or not. The grid component does it
 * column by column, with a layout of all cells for each. Here the longest values of all columns are
 * laid out side by side, once.
 */
export function fitToLongest(
  this: { table: GridOfColumns },
  columns: GridColumn[],
  isForced?: boolean,
) {
  const open = columns.filter((column) => !column.isGroup && column.visible && !column.widthFixed);
  if (!isForced || open.length === 0) return;

  const { columnManager, rowManager } = this.table;
  if (rowManager.element.offsetParent === null) return;
  const isRow = ({ type }: GridRow) => type === "row";
  const drawn = rowManager.getVisibleRows().filter(isRow);
  const rows = rowManager.getDisplayRows().slice(0, enoughRows).filter(isRow);
  const { fontFamily, fontSize } = getComputedStyle(rowManager.element);
  const widthOf = rulerFor(`${fontSize} ${fontFamily}`);
  const samples = document.createElement("div");
  samples.className = "tabulator-row widthSamples";
  for (const column of open) {
    column.element.style.width = "";
    samples.append(sampleOf([...drawn, ...longestIn(rows, column)], column, widthOf));
  }
  rowManager.element.append(samples);
  const widths = open.map(({ element }, index) =>
    Math.max(element.offsetWidth, (samples.children[index] as HTMLElement).offsetWidth),
  );
  samples.remove();
  for (const [index, column] of open.entries()) {
    column.setWidthActual(Math.min(widths[index] + 1, widestColumn));
  }
  // Which columns are in view may have changed.
  columnManager.rerenderColumns(true);
}

/** The rows with the longest values of a column. */
function longestIn(rows: GridRow[], { field }: GridColumn): GridRow[] {
  const lengths = rows.map(({ data: { [field]: value } }) =>
    typeof value === "object" ? 0 : String(value).length,
  );
  const least = 0.8 * Math.max(0, ...lengths);
  const longest = [...rows.keys()].filter((place) => lengths[place] > least);
  longest.sort((a, b) => lengths[b] - lengths[a]);
  return longest.slice(0, enoughValues).map((place) => rows[place]);
}

/** A copy of the column's cell with the longest value. */
function sampleOf(rows: GridRow[], column: GridColumn, widthOf: (text: string) => number): Node {
  let longest: GridRow | undefined;
  let length = -1;
  for (const row of rows) {
    const value = row.data[column.field];
    const own = typeof value === "object" ? 0 : widthOf(String(value));
    if (own > length) [longest, length] = [row, own];
  }
  const cell = longest?.getCell(column);
  if (!cell) return document.createElement("div");
  const isEndless = length === Infinity;
  const sample = cell.getElement().cloneNode(!isEndless) as HTMLElement;
  if (isEndless) sample.textContent = "m".repeat(enoughText);
  sample.style.width = "";
  return sample;
}

/** Letters one by one. Those that join are narrower in their word. */
const parts = /[\p{Script=Arabic}\p{M}]+|./gsu;

/** Adds up letters, each measured once: whole texts take too long where there are many columns. */
function rulerFor(font: string): (text: string) => number {
  const context = document.createElement("canvas").getContext("2d")!;
  context.font = font;
  const widths = new Map<string, number>();
  return (text) => {
    if (text.length > enoughText) return Infinity;
    let sum = 0;
    for (const part of text.match(parts) ?? []) {
      let width = widths.get(part);
      if (width === undefined) {
        width = context.measureText(part).width;
        widths.set(part, width);
      }
      sum += width;
    }
    return sum;
  };
}

interface GridRow {
  type: string;
  data: Record<string, unknown>;
  getCell(column: GridColumn): { getElement(): HTMLElement } | undefined;
}

interface GridColumn {
  element: HTMLElement;
  field: string;
  isGroup: boolean;
  visible: boolean;
  /** Set by the user or by the column's definition. */
  widthFixed: boolean;
  setWidthActual(width: number): void;
}

interface GridOfColumns {
  rowManager: {
    element: HTMLElement;
    getDisplayRows(): GridRow[];
    getVisibleRows(): GridRow[];
  };
  columnManager: { rerenderColumns(update: boolean): void };
}
