import { extent, leastIndex } from "d3-array";
import { axisBottom, axisLeft } from "d3-axis";
import { type ScaleTime, scaleLinear, scaleTime } from "d3-scale";
import {
  type CurveFactory,
  curveBasis,
  curveBundle,
  curveLinear,
  curveNatural,
  curveStep,
  curveStepAfter,
  curveStepBefore,
  line,
} from "d3-shape";
import { type Drawing, drawAxis, drawingOf, drawYLabel, type Look, ticksOf } from "./drawing";
import { domainFromZero, textFor } from "./graph-data";
import type { ILineGraphConfiguration, IXYDatum, LineGraphCurve } from "./graph-options";
import { thin } from "./thin";

const curves: Record<LineGraphCurve, CurveFactory> = {
  Basis: curveBasis,
  // It closes gaps and takes no others: a curve for lines alone, which these are.
  Bundle: curveBundle as unknown as CurveFactory,
  Linear: curveLinear,
  Natural: curveNatural,
  Step: curveStep,
  StepBefore: curveStepBefore,
  StepAfter: curveStepAfter,
};

type Place = [x: number, y: number | undefined];

/** Made anew each time: a line that moves sideways would not glide, but writhe. */
export function drawLines(
  element: SVGSVGElement,
  given: ILineGraphConfiguration,
  look: Look,
): void {
  const series = { ...given, data: given.data?.map(withNumbers) };
  const { colors, height, pixel, width } = look;
  const { marginBottom = 30 * pixel, marginLeft = 40 * pixel } = series;
  const { marginRight = 30 * pixel, marginTop = 20 * pixel } = series;
  const { curve = "Basis", data = [], xDomain, xTickCount, yDomain, yTickCount } = series;
  const { strokeLinecap = "round", strokeLinejoin = "round", strokeWidth = 1.5 * pixel } = series;
  const { yFormat, yLabel } = series;
  element.replaceChildren();
  const drawing = drawingOf(element);

  const xValues = data.map(({ xValue }) => Number(xValue));
  const [first = 0, last = 0] = extent(xValues);
  const domain = xDomain ?? [first, last];
  const areTimes = areMoments(data, domain);
  const scale = areTimes ? scaleTime() : scaleLinear();
  const x = scale as ScaleTime<number, number>;
  x.domain(domain)
    .range([marginLeft, width - marginRight])
    .clamp(true);
  const [lowest, highest] = extent(data, ({ yValue }) => yValue);
  const range = [height - marginBottom, marginTop];
  const y = scaleLinear(yDomain ?? domainFromZero(lowest, highest), range);

  // Up to four digits can be a year, which has no comma.
  const xFormat = !areTimes && Number(domain[1]) < 10_000 ? "f" : undefined;
  let [xTicks] = ticksOf(xTickCount ?? width / 80 / pixel);
  // Long numbers, such as the days of astronomers, would run into each other.
  const isCrowded = () => {
    const texts = x.ticks(xTicks).map(x.tickFormat(xTicks, xFormat));
    return texts.join("  ").length * 6 * pixel > width;
  };
  while (xTickCount === undefined && xTicks > 1 && isCrowded()) xTicks *= 0.8;
  const xAxis = axisBottom(x).ticks(xTicks, xFormat);
  drawAxis(drawing, "x", xAxis.tickSizeOuter(0), look, { y: height - marginBottom });
  const yAxis = axisLeft(y).ticks(
    ...ticksOf(
      yTickCount ?? height / 40 / pixel,
      typeof yFormat === "string" ? yFormat : undefined,
    ),
  );
  if (typeof yFormat === "function") yAxis.tickFormat((value) => yFormat(Number(value)));
  if (typeof yFormat === "object") {
    yAxis.tickFormat((value) => yFormat[Number(value)] ?? String(value));
  }
  drawAxis(drawing, "y", yAxis, look, { x: marginLeft }, width - marginLeft - marginRight);
  drawYLabel(drawing, look, yLabel);

  const shape = line<Place>(
    ([left]) => left,
    ([, top]) => top!,
  ).defined(([, top]) => top !== undefined);
  for (const [index, points] of groupsOf(data).entries()) {
    const places = points.map(({ xValue, yValue }): Place => {
      return [x(xValue), yValue === undefined ? undefined : y(yValue)];
    });
    const kept = thin(places);
    // Curves would flatten the peaks of a thinned line.
    shape.curve(kept === places ? (curves[curve] ?? curveBasis) : curveLinear);
    drawing
      .append("path")
      .attr("class", "line")
      .attr("stroke", colors[index] ?? "currentColor")
      .attr("stroke-width", strokeWidth)
      .attr("stroke-linejoin", strokeLinejoin)
      .attr("stroke-linecap", strokeLinecap)
      .attr("d", shape(kept as Place[]));
  }

  const tooltip = addTooltip(drawing, look);
  drawing
    .attr("pointer-events", "bounding-box")
    .on("touchstart", (event: TouchEvent) => event.preventDefault())
    .on("pointerleave", () => tooltip.hide())
    .on("pointermove", (event: PointerEvent) => {
      const pointer = new DOMPoint(event.clientX, event.clientY);
      const { x: left, y: top } = pointer.matrixTransform(element.getScreenCTM()!.inverse());
      const wanted = Number(x.invert(left));
      // Not sorted: one group may follow the other.
      const across = ({ xValue }: IXYDatum) => Math.abs(Number(xValue) - wanted);
      const down = ({ yValue = 0 }: IXYDatum) => Math.abs(y(yValue) - top);
      const index = leastIndex(data, (a, b) => across(a) - across(b) || down(a) - down(b));
      if (index === undefined) return;
      const datum = data[index];
      const { position } = series.tooltip ?? {};
      const place = position
        ? [position.left, position.top]
        : [x(datum.xValue), y(datum.yValue ?? 0)];
      tooltip.show(pointText(series, datum, index), place as [number, number], !position);
    });
}

/** Databases send decimals as texts, and long integers as big ones. An empty text is no number, and no 0. */
function withNumbers(datum: IXYDatum): IXYDatum {
  const { xValue, yValue } = datum;
  return {
    ...datum,
    xValue: xValue instanceof Date ? xValue : Number(xValue),
    yValue: String(yValue ?? "").trim() ? Number(yValue) : undefined,
  };
}

/** Numbers are milliseconds since 1970, unless they all lie in the first year after it. */
function areMoments(data: readonly IXYDatum[], domain: readonly (number | Date)[]): boolean {
  const year = 365 * 24 * 3600 * 1000;
  const isDate = [...domain, data[0]?.xValue].some((value) => value instanceof Date);
  return isDate || domain.some((value) => Math.abs(Number(value)) > year);
}

/** In the order in which they first appear. */
function groupsOf(data: readonly IXYDatum[]): IXYDatum[][] {
  const groups = new Map<string | undefined, IXYDatum[]>();
  for (const datum of data) {
    const group = groups.get(datum.group);
    if (group) group.push(datum);
    else groups.set(datum.group, [datum]);
  }
  return [...groups.values()];
}

function pointText(
  { data = [], tooltip, xTitle }: ILineGraphConfiguration,
  datum: IXYDatum,
  index: number,
): string {
  const source = tooltip?.format ?? xTitle;
  if (source) return textFor(source, datum, index, data);
  const { xValue, yValue } = datum;
  if (!yValue) return "";
  const day = { month: "short", day: "numeric", year: "numeric" } as const;
  const name =
    typeof xValue === "number" ? xValue.toFixed(2) : xValue.toLocaleDateString("en", day);
  return `${name}\n${yValue.toFixed(2)}`;
}

function addTooltip(drawing: Drawing, { height: ground, pixel }: Look) {
  const box = drawing.append("g").attr("class", "graphTooltip").attr("display", "none");
  const frame = box.append("path");
  const text = box.append("text");
  return {
    hide: () => void box.attr("display", "none"),
    /** The notch points at the place, unless the box would stand below the drawing. */
    show: (content: string, [left, top]: [number, number], hasNotch: boolean) => {
      box.attr("display", content ? null : "none");
      if (!content) return;
      text
        .selectAll("tspan")
        .data(content.split("\n"))
        .join("tspan")
        .attr("x", 0)
        .attr("y", (_, index) => (index === 0 ? 0 : `${index + 1.01}em`))
        .text(String);
      const { height, width } = text.node()!.getBBox();
      text.attr("transform", "translate(0,25)");
      const lowest = ground - (height + 25) * pixel;
      box.attr("transform", `translate(${left},${Math.min(top, lowest)}) scale(${pixel})`);
      const half = width / 2 + 10;
      const notch = hasNotch && top <= lowest ? "H-5L0,0L5,5" : "";
      frame.attr("d", `M${-half},5${notch}H${half}v${height + 20}H${-half}z`);
    },
  };
}
