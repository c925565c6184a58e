import type { Axis } from "d3-axis";
import { type Selection, select } from "d3-selection";

/** What a series is drawn with. */
export interface Look {
  width: number;
  height: number;
  /** How much of the drawing makes a pixel. What is given in pixels grows by it, to stay readable. */
  pixel: number;
  colors: readonly string[];
  /** How long the parts take to their new places, in milliseconds. */
  time: number;
}

export type Drawing = Selection<SVGSVGElement, unknown, null, undefined>;

/** Each has a contrast above 3.6 on the dark and on the light backgrounds, and 4.5 to text on it. */
export const palette: readonly string[] = [
  "#3b87d6",
  "#d9601a",
  "#2c965a",
  "#dc5a5a",
  "#9673d6",
  "#a87d1b",
  "#ce5ca1",
  "#2091a0",
  "#7b8794",
  "#6f8f2a",
];

/** The options can come from somebody's file, and the browser fetches an address in place of a colour. */
export const plainColor = (text: string) =>
  /^[\w\s#.,%/()+-]*$/.test(text) && !/url|src/i.test(text) ? text : "currentColor";

/** More would be one grey area, and keep the window busy. */
const maxTicks = 1000;

/** How many ticks an axis gets, and how its numbers are written: with a width, each could take all memory. */
export const ticksOf = (count: number, format?: string): [number, string?] => [
  Math.min(count, maxTicks),
  format && /\d{3}/.test(format) ? undefined : format,
];

/** Draws an axis, or brings it up to date. With a length, its ticks go on as lines across the plot. */
export function drawAxis<Value>(
  drawing: Drawing,
  side: "x" | "y",
  axis: Axis<Value>,
  { pixel }: Look,
  place: { x?: number; y?: number },
  gridLength = 0,
): void {
  axis.tickSizeInner(6 * pixel).tickPadding(3 * pixel);
  const former = drawing.select<SVGGElement>(`.${side}Axis`);
  const group = former.empty() ? drawing.append("g").attr("class", `${side}Axis`) : former;
  group.attr("transform", `translate(${place.x ?? 0},${place.y ?? 0})`).call(axis);
  if (gridLength === 0) return;
  group.selectAll(".gridLine").remove();
  group.selectAll(".tick").append("line").attr("class", "gridLine").attr("x2", gridLength);
  group.select(".domain").remove();
}

/** A label above the values of the y axis. */
export function drawYLabel(drawing: Drawing, { pixel }: Look, text = ""): void {
  const former = drawing.select<SVGTextElement>(".yLabel");
  const label = former.empty() ? drawing.append("text").attr("class", "yLabel") : former;
  label
    .attr("x", 0)
    .attr("y", 10 * pixel)
    .text(text);
}

export const drawingOf = (element: SVGSVGElement): Drawing => select(element);
