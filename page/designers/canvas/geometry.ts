/** What the canvas decides, from values to values: no element, no event. */

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export type Box = Point & Size;

/** The place (x, y) of the diagram lies at the canvas's top left corner, `scale` pixels to a unit. */
export interface View extends Point {
  scale: number;
}

export function toWorld({ x, y }: Point, view: View): Point {
  return { x: view.x + x / view.scale, y: view.y + y / view.scale };
}

/** Moves the view by pixels of the screen. */
export function scrollBy(view: View, { x, y }: Point): View {
  return { ...view, x: view.x + x / view.scale, y: view.y + y / view.scale };
}

/** Zooms within the limits; what lies under the given place of the screen stays there. */
export function zoomAt(view: View, at: Point, factor: number): View {
  const scale = Math.min(2, Math.max(0.1, view.scale * factor));
  const fixed = toWorld(at, view);
  return { x: fixed.x - at.x / scale, y: fixed.y - at.y / scale, scale };
}

/** A notch of a wheel zooms by a tenth, the many small steps of a touch pad by less. */
export function wheelFactor(deltaY: number): number {
  return 1.1 ** Math.min(1, Math.max(-1, -deltaY / 50));
}

export function boxBetween(a: Point, b: Point): Box {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, width: Math.abs(a.x - b.x), height: Math.abs(a.y - b.y) };
}

/** Boxes that only touch do not overlap. */
export function overlap(a: Box, b: Box): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

/**
 * Whether a figure is selected after a rubber band has moved. What enters is selected and what leaves
 * is not; with a toggle key both change over. All others stay as they are.
 */
export function sweep(
  selected: boolean,
  wasInside: boolean,
  isInside: boolean,
  toggles: boolean,
): boolean {
  if (wasInside === isInside) return selected;
  return toggles ? !selected : isInside;
}

/** By how many pixels the view moves in a frame while something is dragged near the edge. */
export function edgeScroll({ x, y }: Point, { width, height }: Size): Point {
  const along = (at: number, end: number) =>
    at < 20 ? (at - 20) / 2 : at > end - 20 ? (at - end + 20) / 2 : 0;
  return { x: along(x, width), y: along(y, height) };
}

/** Millimetres between two labels, and between two marks, of the rulers. */
export function rulerSteps(scale: number): { major: number; minor: number } {
  let major = 10;
  while (major * scale < 5) major *= 2;
  while (major * scale > 20) major /= 2;
  return { major, minor: Math.max(1, Math.round(major / 10)) };
}

export interface RulerMark {
  /** On the screen. */
  at: number;
  /** Only longer marks have one. */
  label?: string;
}

/** The marks of a ruler; `unit` is a millimetre. The first 20 pixels belong to the other ruler. */
export function rulerMarks(
  start: number,
  length: number,
  scale: number,
  unit: number,
): RulerMark[] {
  const { major, minor } = rulerSteps(scale);
  return multiples(minor, start / unit, (start + length / scale) / unit)
    .map((millimetres) => ({
      at: (millimetres * unit - start) * scale,
      ...(millimetres % major === 0 && { label: `${millimetres}` }),
    }))
    .filter(({ at }) => at >= 20);
}

/** The multiples of a distance between two places. Finer than one unit there are none. */
export function multiples(distance: number, start: number, end: number): number[] {
  if (!(distance >= 1)) return [];
  const first = Math.ceil(start / distance);
  const count = Math.max(0, Math.floor(end / distance) - first + 1);
  return Array.from({ length: count }, (_, index) => (first + index) * distance || 0);
}

/** What the user has chosen, and what is in force while keys are held. */
export type Tool = "normal" | "move" | "zoom";
export type Mode = Tool | "move-zoom" | "zoom-move";

export interface HeldKeys {
  space: boolean;
  alt: boolean;
  meta: boolean;
}

export const noKeys: HeldKeys = { space: false, alt: false, meta: false };

/** Space lends the hand to the other tools. Alt and Meta lend the magnifier to the hand. */
export function modeOf(tool: Tool, { alt, meta, space }: HeldKeys): Mode {
  if (tool === "zoom") return space ? "zoom-move" : "zoom";
  if (tool === "normal" && !space) return "normal";
  return alt || meta ? "move-zoom" : "move";
}

export function cursorOf(mode: Mode, alt: boolean, isDragging: boolean): string {
  if (isDragging) return "grabbing";
  if (mode === "normal") return "default";
  if (mode === "zoom" || mode === "move-zoom") return alt ? "zoom-out" : "zoom-in";
  return "grab";
}

/** What a press begins. Figures take it in every mode; what they have no use for falls through. */
export function pressOf(
  mode: Mode,
  figure: { selectable: boolean; isDraggable: boolean } | undefined,
  locked: boolean,
): "drag" | "select" | "band" | "zoom" | "pan" {
  if (figure?.isDraggable && !locked) return "drag";
  if (figure?.selectable) return "select";
  if (mode === "normal") return "band";
  return mode === "zoom" || mode === "move-zoom" ? "zoom" : "pan";
}
