/** How a box with scrollbars of its own behaves, from values to values. */

export enum ScrollbarOverflow {
  None = 0,
  /** Always a bar. */
  Scroll = 1,
  /** Never a bar. */
  Hidden = 2,
  /** A bar when the content is larger than the box. */
  Auto = 3,
}

/** A box in one direction. */
export interface ScrollAxis {
  box: number;
  content: number;
  /** The first visible place of the content. */
  at: number;
  /** Room that the other bar takes from the end of the box; 0 without one. */
  otherBar: number;
}

export interface Thumb {
  start: number;
  length: number;
}

export function hasBar(overflow: ScrollbarOverflow, box: number, content: number): boolean {
  if (overflow === ScrollbarOverflow.Auto) return content > box;
  return overflow === ScrollbarOverflow.Scroll;
}

export function thumbOf({ at, box, content, otherBar }: ScrollAxis): Thumb {
  const total = Math.max(box, content + otherBar);
  const start = Math.max(0, (at / total) * box);
  return { start, length: Math.min((box / total) * box, box - start) };
}

/** A place that the content can be scrolled to: it never leaves its box. */
export function clampScroll(at: number, { box, content, otherBar }: ScrollAxis): number {
  return Math.max(0, Math.min(at, content + otherBar - box));
}

/** Where a thumb that was moved by the user takes the content. */
export function scrollOfThumb(start: number, { box, content, otherBar }: ScrollAxis): number {
  return (start / box) * (content + otherBar);
}

/** A press on the bar: by a page towards the pointer, or nowhere when the thumb itself is taken. */
export function pageOfPress(place: number, axis: ScrollAxis): -1 | 0 | 1 {
  const { length, start } = thumbOf(axis);
  if (place < start) return -1;
  return place > start + length ? 1 : 0;
}
