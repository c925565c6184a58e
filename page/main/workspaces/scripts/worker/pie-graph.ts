import { uuid } from "../../../../base/ids-and-bytes";
import type { IGraphOptions } from "../../../results/graphs/graph-options";

export enum PieGraphLayout {
  Donut,
  ThickDonut,
  ThinDonut,
  Pie,
}

/** Inner and outer. */
const radii: Record<PieGraphLayout, [number, number]> = {
  [PieGraphLayout.Donut]: [120, 200],
  [PieGraphLayout.ThickDonut]: [80, 200],
  [PieGraphLayout.ThinDonut]: [150, 200],
  [PieGraphLayout.Pie]: [0, 200],
};

type Row = Record<string, unknown>;

/** A pie of the rows of a query. The keys tell which fields hold the names and values. */
export function pieGraph(
  data: readonly Row[],
  layout: PieGraphLayout = PieGraphLayout.Pie,
  keys?: { name: string; value: string },
): IGraphOptions {
  const pie = {
    // The drawing uses it as the id of an element, which begins with a letter.
    id: `m${uuid()}`,
    type: "pie" as const,
    data: data.map((row) => pieDatum(row, keys)),
    radius: radii[layout],
  };
  return { series: [pie] };
}

function pieDatum(row: Row, keys?: { name: string; value: string }) {
  const fields = Object.keys(row);
  const isNamed = "name" in row && "value" in row;
  if (!keys && !isNamed && fields.length > 2) {
    throw new Error(
      "PieGraph: if there are more than 2 fields in a result entry, a field mapping is required ",
    );
  }
  if (!keys && fields.length < 2) throw new Error("PieGraph.render: Not enough parameters");
  const own = isNamed ? { name: "name", value: "value" } : { name: fields[0], value: fields[1] };
  const { name, value } = keys ?? own;
  return { name: row[name] as string, value: row[value] as number };
}
