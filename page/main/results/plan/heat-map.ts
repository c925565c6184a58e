import { costColorScale } from "../../../base";
import { costOf, ownParts, planNodes } from "./plan-nodes";

export interface HeatMap {
  /** The address of an image, where nothing runs or loads. */
  source: string;
  highestCost: number;
}

const unknownCost = "#f0f0f0";
const painted = "rect, path, circle, ellipse, polygon, polyline, line";

/** A copy of the picture in which each step has the colour of its cost. */
export function heatMapOf(picture: SVGSVGElement): HeatMap | undefined {
  const copy = picture.cloneNode(true) as SVGSVGElement;
  copy.setAttribute("xmlns", "http://www.w3.org/2000/svg");
  const nodes = planNodes(copy).map((node) => ({ node, cost: costOf(node) }));
  const costs = nodes.flatMap(({ cost }) => cost ?? []);
  if (costs.length === 0) return undefined;
  const highestCost = costs.reduce((a, b) => Math.max(a, b));
  const lowest = heightOf(costs.reduce((a, b) => Math.min(a, b)));
  const highest = heightOf(highestCost);
  for (const { cost, node } of nodes) {
    const part = highest > lowest ? (heightOf(cost ?? 0) - lowest) / (highest - lowest) : 0;
    paint(node, cost === undefined ? unknownCost : colorAt(part));
  }
  const source = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(copy.outerHTML)}`;
  return { source, highestCost };
}

const heightOf = (cost: number) => Math.log10(Math.max(0, cost) + 1);

function paint(node: SVGElement, color: string): void {
  const outline = toColor(channelsOf(color).map((channel) => channel * 0.62));
  for (const shape of ownParts(node).filter((part) => part.matches(painted))) {
    shape.style.stroke = outline;
    const fill = shape.getAttribute("fill") ?? shape.style.fill;
    const isFilled = !shape.matches("line, polyline") && !/^\s*(none|transparent)\s*$/i.test(fill);
    if (isFilled) shape.style.fill = color;
  }
}

/** The colour at a place on the scale, from 0 to 1. */
export function colorAt(part: number): string {
  const last = costColorScale.length - 1;
  const place = Math.min(Math.max(part, 0), 1) * last;
  const from = Math.min(Math.floor(place), last - 1);
  const next = channelsOf(costColorScale[from + 1]);
  const mixed = channelsOf(costColorScale[from]).map(
    (channel, index) => channel + (next[index] - channel) * (place - from),
  );
  return toColor(mixed);
}

const channelsOf = (color: string) =>
  [1, 3, 5].map((index) => Number.parseInt(color.slice(index, index + 2), 16));

const toColor = (channels: number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`;

/** "1.2M", "1.5K", "999", "12.3", "0.05" */
export function costLabel(cost: number): string {
  if (cost >= 1_000_000) return `${(cost / 1_000_000).toFixed(1)}M`;
  if (cost >= 1000) return `${(cost / 1000).toFixed(1)}K`;
  if (cost >= 100) return cost.toFixed(0);
  return cost >= 10 ? cost.toFixed(1) : String(Number(cost.toFixed(2)));
}
