import { extent, ticks } from "d3-array";
import { isRecord } from "../../../../base/values";
import { barsOf, domainFromZero, textFor } from "../../../results/graphs/graph-data";
import type {
  IGraphConfiguration,
  IGraphOptions,
  ILineGraphConfiguration,
  IXYDatum,
  TextSource,
} from "../../../results/graphs/graph-options";

/** Functions cannot leave a worker. What they say of the data goes in their place. */
export function sendableGraph(options: IGraphOptions): IGraphOptions {
  const { series = [] } = options ?? {};
  // A notebook with anything else could not be opened again.
  if (!isRecord(options) || !Array.isArray(series)) {
    throw new Error("Graph.render takes { series: [...] }. Rows can go to PieGraph.render.");
  }
  return { ...options, series: series.map(withTexts) };
}

function withTexts(series: IGraphConfiguration): IGraphConfiguration {
  switch (series.type) {
    case "bar": {
      const bars = barsOf(series.data);
      checkNumbers(bars);
      const categories = bars.map(({ category }) => category);
      return { ...series, xTitle: textsOf(series.xTitle, categories) };
    }
    case "line": {
      const { data = [], tooltip, xTitle } = series;
      // As of rows that come straight from a query, whose dates are texts. Nothing would be drawn.
      const isWrong = ({ xValue, yValue = 0 }: IXYDatum) => isNone(xValue) || isNone(yValue);
      if (data.length > 0 && data.every(isWrong)) {
        throw new Error(
          'Graph.render takes lines as points such as { xValue: new Date("2026-05-17"), yValue: 5, group: "a" }, with a number or date as xValue.',
        );
      }
      return {
        ...series,
        xTitle: textsOf(xTitle, data),
        tooltip: tooltip && { ...tooltip, format: textsOf(tooltip.format, data) },
        yFormat: typeof series.yFormat === "function" ? tickTexts(series) : series.yFormat,
      };
    }
    case "pie": {
      const { data = [], tooltip } = series;
      if (data.length > 0 && data.every((slice) => !Object.hasOwn(slice, "value"))) {
        throw new Error(
          'Graph.render takes pies as slices such as { name: "a", value: 5 }. Rows can go to PieGraph.render.',
        );
      }
      checkNumbers(data);
      return {
        ...series,
        tooltip: tooltip && { ...tooltip, format: textsOf(tooltip.format, data) },
      };
    }
    default:
      return series;
  }
}

const isNone = (value: unknown) => Number.isNaN(Number(value));

/** Of a query that answers shares with a "%", or its columns the other way round, nothing would be drawn. */
function checkNumbers(data: readonly { value: unknown }[]): void {
  if (data.length === 0 || !data.every(({ value }) => isNone(value))) return;
  throw new Error(
    `A graph takes numbers as values, not "${data[0].value}". In rows, the name comes first, then the value.`,
  );
}

function textsOf<Source extends TextSource<Datum> | undefined, Datum>(
  source: Source,
  data: readonly Datum[],
): Source | string[] {
  if (typeof source !== "function") return source;
  return data.map((datum, index) => String(textFor<Datum>(source, datum, index, data) ?? ""));
}

/** More fit on no screen. */
const mostTicks = 60;

/** How many ticks there are follows from the height on the screen: the texts of all that can be. */
function tickTexts({ data = [], yDomain, yFormat, yTickCount }: ILineGraphConfiguration) {
  const [lowest, highest] = extent(data, ({ yValue }) => yValue);
  const [start, end] = yDomain ?? domainFromZero(lowest, highest);
  const counts = yTickCount ? [yTickCount] : Array.from({ length: mostTicks }, (_, i) => i + 1);
  const values = new Set(counts.flatMap((count) => ticks(start, end, count)));
  const format = yFormat as (value: number) => string;
  return Object.fromEntries(Array.from(values, (value) => [value, String(format(value))]));
}
