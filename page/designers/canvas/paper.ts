/*
 * Draws the sheet behind the figures and the two rulers, both from the view and the paper alone.
 * The sheet is painted from back to front: the area outside the pages, the grid, then page
 * borders, margins and a caption. Places are kept in diagram units, turned into screen pixels by
 * the view and, for lines, snapped to device pixels. Each call starts by clearing its canvas and
 * resetting what an earlier call may have left in the context.
 */
import type { PageSettings } from "../diagram/page-settings";
import { type Box, multiples, type Point, rulerMarks, type View } from "./geometry";

/** Canvases know no style variables. */
export interface CanvasTheme {
  colors: Readonly<Record<string, string | null | undefined>>;
  fontValues: Readonly<Record<string, string>>;
}

export function getThemeColor({ colors }: CanvasTheme, key: string, fallback: string): string {
  // A colour that is null counts as missing, just like one that is undefined.
  return colors[key] ?? fallback;
}

export interface GridSettings {
  /** Millimetres between the lines. */
  horizontalDistance: number;
  /**
   * Lies between the lines that run across; the horizontal distance lies between the upright ones.
   */
  verticalDistance: number;
  /** Cells of the fine grid in one of the coarse. */
  subCellCount: number;
}

export interface Paper {
  /**
   * Without them there are no pages, borders or caption, and the grid fills the whole view.
   */
  pageSettings?: PageSettings;
  pageCount: { horizontal: number; vertical: number };
  gridSettings: GridSettings;
  theme: CanvasTheme;
}

/** What of the paper is shown. */
export interface PaperMarks {
  showGrid: boolean;
  showMargins: boolean;
  showPageBorders: boolean;
  showRulers: boolean;
}

/** The breadth of a ruler in pixels. */
export const rulerSize = 20;

/** Units of the diagram. */
export function millimetre({ pageSettings }: Pick<Paper, "pageSettings">): number {
  // A scale of 2 makes a millimetre 10 units long, and no settings make it 5.
  return 5 * (pageSettings?.scale ?? 1);
}

/** Everything behind the figures. Tells how many lines the grid has. */
export function drawPaper(
  canvas: HTMLCanvasElement,
  view: View,
  paper: Paper,
  shown: PaperMarks,
): number {
  const sheet = clearedSheet(canvas);
  const unit = millimetre(paper);
  const { x, y } = view;
  // In units of the diagram: 800 pixels at scale 0.5 show 1600 units.
  const visible = { x, y, width: sheet.width / view.scale, height: sheet.height / view.scale };
  // Hidden borders leave no block, so the grid isn't cut off at the pages either.
  const block = shown.showPageBorders ? pageBlock(paper, unit) : undefined;
  if (block) drawOuterArea(sheet, view, block, paper.theme);
  const lines = shown.showGrid ? drawGrid(sheet, view, meet(visible, block), paper, unit) : 0;
  drawPages(sheet, view, paper, shown, unit);
  return lines;
}

interface Sheet {
  context: CanvasRenderingContext2D;
  width: number;
  height: number;
}

/** Cleared, with lines of one device pixel. */
function clearedSheet(canvas: HTMLCanvasElement): Sheet {
  const { clientHeight: height, clientWidth: width } = canvas;
  // Canvas sizes are whole numbers: 301 pixels at a ratio of 1.5 give 451.5, rounded to 452.
  const across = Math.round(width * devicePixelRatio);
  const down = Math.round(height * devicePixelRatio);
  // Setting the size clears, too, but gives all pixels back to the system and asks for new ones.
  if (canvas.width !== across) canvas.width = across;
  if (canvas.height !== down) canvas.height = down;
  const context = canvas.getContext("2d")!;
  // Replaces the transform instead of adding to it, since the context keeps its state from frame
  // to frame. From here on, all drawing counts in CSS pixels.
  context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
  context.clearRect(0, 0, width, height);
  context.lineWidth = 1 / devicePixelRatio;
  // A ruler ends its drawing at 0.5, which stays in force if the size didn't change.
  context.globalAlpha = 1;
  return { context, width, height };
}

/** Snapped to device pixels, or a line would be two pixels wide and pale. */
const snapped = (at: number) => (Math.round(at * devicePixelRatio) + 0.5) / devicePixelRatio;

/**
 * The reverse of toWorld: with the view at -20 and scale 2, place 0 lies at pixel 40.
 */
const toScreen = (view: View, { x, y }: Point): Point => ({
  x: (x - view.x) * view.scale,
  y: (y - view.y) * view.scale,
});

/**
 * All pages together, starting at the origin. Two pages of 210 mm side by side are 2100 units wide
 * at 5 units to a millimetre.
 */
function pageBlock({ pageCount, pageSettings }: Paper, unit: number): Box | undefined {
  if (!pageSettings) return undefined;
  return {
    x: 0,
    y: 0,
    width: Math.floor(pageCount.horizontal * pageSettings.pageWidth * unit),
    height: Math.floor(pageCount.vertical * pageSettings.pageHeight * unit),
  };
}

/**
 * Boxes that lie apart give a width or height of 0, never a negative one, and the grid stops at
 * that.
 */
function meet(box: Box, other: Box | undefined): Box {
  if (!other) return box;
  const x = Math.max(box.x, other.x);
  const y = Math.max(box.y, other.y);
  return {
    x,
    y,
    width: Math.max(0, Math.min(box.x + box.width, other.x + other.width) - x),
    height: Math.max(0, Math.min(box.y + box.height, other.y + other.height) - y),
  };
}

function drawOuterArea(
  { context, height, width }: Sheet,
  view: View,
  block: Box,
  theme: CanvasTheme,
) {
  const { x, y } = toScreen(view, block);
  context.fillStyle = getThemeColor(theme, "editorWidget.background", "#202020");
  context.beginPath();
  context.rect(0, 0, width, height);
  context.rect(x, y, block.width * view.scale, block.height * view.scale);
  // With this rule the inner rectangle counts as a hole, so the pages keep their background.
  context.fill("evenodd");
}

function drawGrid(
  { context }: Sheet,
  view: View,
  { height, width, x, y }: Box,
  { gridSettings, theme }: Paper,
  unit: number,
): number {
  if (width === 0 || height === 0) return 0;
  const from = toScreen(view, { x, y });
  const to = toScreen(view, { x: x + width, y: y + height });
  const { horizontalDistance, subCellCount, verticalDistance } = gridSettings;
  // In whole units of the diagram. At 5 units to a millimetre, 10 mm in 5 cells give 10 units.
  // Distances of 1 mm or less are taken as 10 mm, and a result below one unit gives no lines.
  const distance = (millimetres: number, cells: number) =>
    Math.floor(((millimetres > 1 ? millimetres : 10) / cells) * unit);
  const steps = [{ cells: 1, alpha: 0.25 }];
  // The fine lines are put first so that the coarse ones are drawn over them. At scale 0.6 and
  // below they are left out.
  if (view.scale > 0.6) steps.unshift({ cells: subCellCount, alpha: 0.1 });

  context.strokeStyle = getThemeColor(theme, "foreground", "#FFFFFF");
  let count = 0;
  for (const { alpha, cells } of steps) {
    // Multiples count from the origin of the diagram, so the lines move with the figures when the
    // view scrolls.
    const across = multiples(distance(verticalDistance, cells), y, y + height);
    const upright = multiples(distance(horizontalDistance, cells), x, x + width);
    context.globalAlpha = alpha;
    // A path has a single alpha when it is stroked, so each of the two grids needs its own.
    context.beginPath();
    for (const at of across) {
      const place = snapped((at - view.y) * view.scale);
      context.moveTo(from.x, place);
      context.lineTo(to.x, place);
    }
    for (const at of upright) {
      const place = snapped((at - view.x) * view.scale);
      context.moveTo(place, from.y);
      context.lineTo(place, to.y);
    }
    context.stroke();
    count += across.length + upright.length;
  }
  context.globalAlpha = 1;
  return count;
}

function drawPages(
  { context, height, width }: Sheet,
  view: View,
  { pageCount, pageSettings, theme }: Paper,
  { showMargins, showPageBorders, showRulers }: PaperMarks,
  unit: number,
): void {
  if (!pageSettings) return;
  const { name, pageHeight, pageWidth } = pageSettings;
  const { bottom, left, right, top } = pageSettings.getMargins();
  const margins = { left, top, right, bottom };
  // A single margin of 0 is enough to hide the whole frame.
  const hasMargins = showMargins && Object.values(margins).every((margin) => margin > 0);

  /** Millimetres of a page. */
  const frame = (column: number, row: number, inset: typeof margins, color: string) => {
    const start = toScreen(view, {
      x: (column * pageWidth + inset.left) * unit,
      y: (row * pageHeight + inset.top) * unit,
    });
    const across = (pageWidth - inset.left - inset.right) * unit * view.scale;
    const down = (pageHeight - inset.top - inset.bottom) * unit * view.scale;
    // Pages out of sight cost no stroke, however many there are.
    const isVisible =
      start.x < width && start.y < height && start.x + across > 0 && start.y + down > 0;
    if (!isVisible) return;
    const x = snapped(start.x);
    const y = snapped(start.y);
    context.strokeStyle = color;
    // The far edges are snapped and the size follows from them. A snapped size could leave those
    // edges between two pixels.
    context.strokeRect(x, y, snapped(start.x + across) - x, snapped(start.y + down) - y);
  };

  const border = getThemeColor(theme, "dropdown.foreground", "#C0C0C0");
  const margin = getThemeColor(theme, "focusBorder", "#57A0E5");
  for (let column = 0; column < pageCount.horizontal; column++) {
    for (let row = 0; row < pageCount.vertical; row++) {
      if (showPageBorders) frame(column, row, { left: 0, top: 0, right: 0, bottom: 0 }, border);
      if (hasMargins) frame(column, row, margins, margin);
    }
  }
  if (!showPageBorders) return;
  const { family, size } = rulerFont(theme);
  // The caption starts 15 units above the first page and grows with the zoom.
  const { x, y } = toScreen(view, { x: 0, y: -15 });
  // It would shine through the ruler.
  if (showRulers && y + size * view.scale <= rulerSize) return;
  context.font = `${size * view.scale}px ${family}`;
  context.fillStyle = getThemeColor(theme, "descriptionForeground", "#C0C0C0");
  context.textBaseline = "top";
  context.fillText(`Page size: ${pageWidth} mm x ${pageHeight} mm (${name})`, x, y);
}

function rulerFont({ fontValues }: CanvasTheme): { family: string; size: number } {
  // Reads "12px" as 12. Text without a number gives NaN, which falls back to 10, as 0 does.
  const size = Number.parseFloat(fontValues["vyr-monospace-font-size"] ?? "10px");
  return { family: fontValues["vyr-monospace-font-family"] ?? "monospace", size: size || 10 };
}

/** Each ruler has a small canvas of its own: one over the whole view costs as much as all figures. */
export function drawRuler(canvas: HTMLCanvasElement, view: View, paper: Paper): void {
  const { context, height, width } = clearedSheet(canvas);
  const { theme } = paper;
  // The shape of the canvas tells which ruler it is.
  const isTop = width > height;
  context.globalAlpha = 0.9;
  context.fillStyle = getThemeColor(theme, "quickInput.background", "#222222");
  // The left ruler leaves its first 20 pixels empty, where the top one covers the corner.
  context.fillRect(0, isTop ? 0 : 20, width, height);

  const { family, size } = rulerFont(theme);
  context.font = `${size}px ${family}`;
  context.fillStyle = getThemeColor(theme, "tab.activeForeground", "#FFFFFF");
  context.strokeStyle = getThemeColor(theme, "foreground", "#FFFFFF");
  context.textBaseline = "top";
  // Turned by a quarter to the left, text that is aligned right ends at its mark and hangs below
  // it.
  context.textAlign = isTop ? "left" : "right";
  const [start, length] = isTop ? [view.x, width] : [view.y, height];
  context.beginPath();
  context.globalAlpha = 1;
  for (const { at, label } of rulerMarks(start, length, view.scale, millimetre(paper))) {
    const place = snapped(at);
    // Marks end at 20, so those with a label are 10 pixels long and the others 5. The label "0" is
    // a text and counts as present.
    const from = label ? 10 : 15;
    context.moveTo(isTop ? place : from, isTop ? from : place);
    context.lineTo(isTop ? place : 20, isTop ? 20 : place);
    if (label === undefined) continue;
    // Otherwise the shift and the turn of one label would add to the next and bend the marks that
    // follow.
    context.save();
    context.translate(isTop ? at + 2 : 2, isTop ? 2 : at + 2);
    if (!isTop) context.rotate(-Math.PI / 2);
    context.fillText(label, 0, 0);
    context.restore();
  }
  context.globalAlpha = 0.5;
  // All marks are stroked at once, paler than the labels. Writing text in between leaves the path
  // as it is.
  context.stroke();
}
