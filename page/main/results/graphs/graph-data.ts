import type { DatumDataType, IBarGraphConfiguration, TextSource } from "./graph-options";

export interface Bar {
  category: DatumDataType;
  value: DatumDataType;
  index: number;
}

/** Rows below their headings, or records with the two fields that the first of them begins with. */
export function barsOf(data: IBarGraphConfiguration["data"] = []): Bar[] {
  const [first] = data;
  const rows = Array.isArray(first)
    ? (data as readonly (readonly DatumDataType[])[]).slice(1)
    : (data as readonly Record<string, DatumDataType>[]).map((record) =>
        Object.keys(first)
          .slice(0, 2)
          .map((name) => record[name]),
      );
  return rows.map(([category, value], index) => ({ category, value, index }));
}

/** Bars and lines stand on 0. All zeros lie on the ground, too, rather than half-way up. */
export function domainFromZero(lowest = 0, highest = 0): [number, number] {
  const domain: [number, number] = [Math.min(0, lowest), Math.max(0, highest)];
  return domain[0] === domain[1] ? [0, 1] : domain;
}

export function textFor<Datum>(
  source: TextSource<Datum>,
  datum: Datum,
  index: number,
  data: readonly Datum[],
): string {
  return typeof source === "function" ? source(datum, index, data) : (source[index] ?? "");
}
