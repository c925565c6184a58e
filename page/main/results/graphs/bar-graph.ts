import { extent } from "d3-array";
import { type AxisScale, axisBottom, axisLeft } from "d3-axis";
import { scaleBand, scaleLinear, scaleTime } from "d3-scale";
import { drawAxis, drawingOf, drawYLabel, type Look, ticksOf } from "./drawing";
import { type Bar, barsOf, domainFromZero, textFor } from "./graph-data";
import type { DatumDataType, IBarGraphConfiguration } from "./graph-options";

export function drawBars(element: SVGSVGElement, series: IBarGraphConfiguration, look: Look): void {
  const { colors, height, pixel, width } = look;
  const { marginBottom = 30 * pixel, marginLeft = 0, marginRight = 0, marginTop = 100 } = series;
  const { xDomain, xPadding = 0.1, xTitle, yDomain, yFormat, yLabel } = series;
  const drawing = drawingOf(element);
  const all = barsOf(series.data);
  const categories = all.map(({ category }) => category);

  const x = scaleBand((xDomain ?? categories).map(String), [marginLeft, width - marginRight]);
  x.padding(xPadding);
  const bars = all.filter(({ category }) => x(String(category)) !== undefined);

  const ground = height - marginBottom;
  const isTime = all[0]?.value instanceof Date;
  const [lowest, highest] = extent(all, ({ value }) => Number(value));
  const domain = yDomain ?? (isTime ? [lowest!, highest!] : domainFromZero(lowest, highest));
  const range = [ground, marginTop];
  const y = isTime ? scaleTime(domain, range) : scaleLinear(domain, range);
  const foot = isTime ? ground : y(0);

  const texts = new Map(categories.map((category) => [String(category), categoryText(category)]));
  const nameOf = (name: string) => texts.get(name) ?? name;
  const shorten = shortenerFor(element);
  const roomOf = (bars: number) => bars * x.step() - gap * pixel;
  // Names of narrow bars would run into each other: then only some have room for theirs.
  let namedBars = Math.ceil((leastRoom * pixel) / x.step());
  const names = x.domain().map((name) => shorten(nameOf(name), roomOf(namedBars)));
  // Dates look alike without their ends.
  if (new Set(names).size < names.length) namedBars = Math.ceil((dateRoom * pixel) / x.step());
  const xAxis = axisBottom(x).tickFormat((name) => shorten(nameOf(name), roomOf(namedBars)));
  xAxis.tickValues(x.domain().filter((_, index) => index % namedBars === 0));
  drawAxis(drawing, "x", xAxis, look, { y: ground });
  const yAxis = axisLeft<Date | number>(y as AxisScale<Date | number>).ticks(
    ...ticksOf(height / 40 / pixel, yFormat),
  );
  drawAxis(drawing, "y", yAxis, look, { x: marginLeft }, width - marginLeft - marginRight);
  drawYLabel(drawing, look, yLabel);

  drawing
    .selectAll<SVGRectElement, Bar>(".bar")
    .data(bars)
    .join("rect")
    .attr("class", "bar")
    .attr("x", ({ category }) => x(String(category))!)
    .attr("width", x.bandwidth())
    .attr("y", ({ value }) => Math.min(y(Number(value)), foot))
    .attr("height", ({ value }) => Math.abs(foot - y(Number(value))))
    .attr("fill", (_, position) => colors[position % colors.length])
    .attr("data-tooltip", ({ category, index, value }) =>
      xTitle
        ? textFor(xTitle, category, index, categories)
        : `${english(category)}\n${english(value)}`,
    );
}

/** In pixels, between names and with each. */
const gap = 6;
const leastRoom = 48;
const dateRoom = 80;

/** The tooltips of the bars have the whole names. */
function shortenerFor(element: Element) {
  const { fontFamily, fontSize } = getComputedStyle(element);
  const ruler = document.createElement("canvas").getContext("2d")!;
  ruler.font = `${fontSize} ${fontFamily}`;
  const widthOf = (text: string) => ruler.measureText(text).width;
  return (text: string, room: number) => {
    const part = room / widthOf(text);
    if (part >= 1) return text;
    let length = Math.floor(text.length * part);
    // Its first letters can be wider than the others.
    while (length > 1 && widthOf(`${text.slice(0, length)}…`) > room) length--;
    return `${text.slice(0, length)}…`;
  };
}

function categoryText(category: DatumDataType): string {
  if (!(category instanceof Date)) return String(category);
  return category.toLocaleDateString(undefined, {
    weekday: "short",
    year: "numeric",
    month: "2-digit",
    day: "numeric",
    // As in the rows, whatever the user's own one is.
    calendar: "gregory",
  });
}

const english = (value: DatumDataType) => (value ? value.toLocaleString("en") : "");
