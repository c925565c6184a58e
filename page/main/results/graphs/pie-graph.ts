import { interpolate } from "d3-interpolate";
import { arc, type PieArcDatum, pie } from "d3-shape";
import { drawingOf, type Look, plainColor } from "./drawing";
import { textFor } from "./graph-data";
import type { IPieDatum, IPieGraphConfiguration } from "./graph-options";

type Slice = PieArcDatum<IPieDatum>;
/** Remembers where it was. */
type SliceElement = SVGPathElement & { slice?: Slice; frame?: number };

/** More would be hairs. */
const maxSlices = 100;

const twoDecimals = (value: number) => value.toFixed(2);

/** Slices, labels beside them and lines that lead to these. */
export function drawPie(
  element: SVGSVGElement,
  series: IPieGraphConfiguration,
  { colors, pixel, time }: Look,
): void {
  const { borderColor, borderRadius = 0, borderWidth, padAngle, padRadius } = series;
  const { data = [], endAngle, radius = [0, 450], showValues = true, startAngle } = series;
  const [inner, outer] = radius;
  const layout = pie<IPieDatum>().value(({ value }) => value);
  layout.sort(null);
  if (startAngle !== undefined) layout.startAngle(startAngle);
  if (endAngle !== undefined) layout.endAngle(endAngle);
  if (padAngle !== undefined) layout.padAngle(padAngle);
  // Decimals of a query come as texts.
  const shown = data.slice(0, maxSlices).map((each) => ({ ...each, value: Number(each.value) }));
  const slices = layout(shown);

  const shape = arc<Slice>().innerRadius(inner).outerRadius(outer).cornerRadius(borderRadius);
  if (padRadius !== undefined) shape.padRadius(padRadius);
  const drawing = drawingOf(element);
  drawing
    .selectAll<SliceElement, Slice>(".slice")
    .data(slices)
    .join((entering) => entering.insert<SliceElement>("path", ".label"))
    .attr("class", "slice")
    .attr("fill", (_, index) => colors[index % colors.length])
    .attr("stroke", borderColor === undefined ? null : plainColor(borderColor))
    .attr("stroke-width", borderWidth ?? null)
    .attr("data-tooltip", ({ data: datum, index }) => tooltipOf(series, datum, index))
    .each(function (slice) {
      glide(this, slice, shape, time);
    });

  const labelled = showValues ? slices : [];
  const nameOf = ({ data: { name, value } }: Slice) => name ?? twoDecimals(value);
  const around = arc<Slice>()
    .innerRadius(0.75 * outer)
    .outerRadius(1.5 * outer);
  const sideOf = (slice: Slice) => ((slice.startAngle + slice.endAngle) / 2 < Math.PI ? 1 : -1);
  const heights = new Map<Slice, number>();
  // Beside the pie there is room for labels; above and below it the drawing may end.
  const highest = Math.max(outer - 7 * pixel, 0);
  for (const side of [1, -1]) {
    const own = labelled.filter((slice) => sideOf(slice) === side);
    const wanted = own.map((slice) => around.centroid(slice)[1]);
    for (const [index, height] of spread(wanted, 14 * pixel, highest).entries()) {
      heights.set(own[index], height);
    }
  }
  drawing
    .selectAll<SVGTextElement, Slice>(".label")
    .data(labelled, nameOf)
    .join("text")
    .attr("class", "label")
    .attr("dy", "0.35em")
    .attr("text-anchor", (slice) => (sideOf(slice) > 0 ? "start" : "end"))
    .attr("transform", (slice) => {
      return `translate(${sideOf(slice) * (outer + 30 * pixel)},${heights.get(slice)})`;
    })
    .text(nameOf);
  drawing
    .selectAll<SVGPathElement, Slice>(".leader")
    .data(labelled, nameOf)
    .join("path")
    .attr("class", "leader")
    .attr("d", (slice) => {
      const [x, y] = around.centroid(slice);
      const part = Math.min(1, highest / Math.abs(y));
      return `M${shape.centroid(slice)}L${part * x},${part * y}L${sideOf(slice) * 0.95 * (outer + 30 * pixel)},${heights.get(slice)}`;
    });
}

/**
 * Moves places apart that are closer than a distance, each group around its own middle, and none
 * further from 0 than the limit while there is room.
 */
export function spread(places: readonly number[], distance: number, limit: number): number[] {
  const order = places.map((_, index) => index).sort((one, other) => places[one] - places[other]);
  const groups: { members: number[]; start: number }[] = [];
  for (const index of order) {
    let group = { members: [index], start: places[index] };
    for (let above = groups.at(-1); above; above = groups.at(-1)) {
      if (above.start + above.members.length * distance <= group.start) break;
      groups.pop();
      const members = [...above.members, ...group.members];
      const starts = members.map((member, position) => places[member] - position * distance);
      group = { members, start: starts.reduce((sum, start) => sum + start) / members.length };
    }
    groups.push(group);
  }
  const result = [...places];
  const length = (places.length - 1) * distance;
  const first = -Math.max(limit, length / 2);
  let taken = 0;
  for (const { members, start } of groups) {
    // What the places before and behind this one need of the room stays free.
    const shift = Math.max(first, Math.min(start - taken, -first - length));
    for (const member of members) {
      result[member] = shift + taken;
      taken += distance;
    }
  }
  return result;
}

function tooltipOf(
  { data = [], tooltip }: IPieGraphConfiguration,
  datum: IPieDatum,
  index: number,
): string {
  if (tooltip) return textFor(tooltip.format, datum, index, data);
  const { name, value } = datum;
  const text = Number.isInteger(value) ? value.toLocaleString() : twoDecimals(value);
  return name ? `${name}: ${text}` : text;
}

/** Turns a slice to its new angles. A path by itself would take the short way across the pie. */
function glide(
  element: SliceElement,
  slice: Slice,
  shape: (slice: Slice) => string | null,
  time: number,
): void {
  const between = interpolate(element.slice ?? slice, slice);
  const isNew = element.slice === undefined;
  element.slice = slice;
  cancelAnimationFrame(element.frame ?? 0);
  if (isNew || time === 0) {
    element.setAttribute("d", shape(slice)!);
    return;
  }
  const start = performance.now();
  const step = (now: number) => {
    const passed = Math.min(Math.max(now - start, 0) / time, 1);
    const eased = passed * passed * (3 - 2 * passed);
    element.setAttribute("d", shape({ ...between(eased), data: slice.data })!);
    if (passed < 1) element.frame = requestAnimationFrame(step);
  };
  element.frame = requestAnimationFrame(step);
}
