/** Rules about the values of result sets, and fixed values of the result views. */

/** Stands in an edited cell for the column's DEFAULT. */
export const defaultCellValue: unique symbol = Symbol("defaultCellValue");

export function isDefaultCellValue(value: unknown): value is typeof defaultCellValue {
  return value === defaultCellValue;
}

/** True when a value is so long that all rows must be laid out at once to get their heights. */
export function hasLongCellText(
  resultSet: { data: { rows: readonly object[] } },
  lineLimit = 20,
  lengthLimit = 4000,
): boolean {
  const isLong = (value: unknown): boolean => {
    const text = typeof value === "object" && value !== null ? jsonText(value) : value;
    if (typeof text !== "string") return false;
    return text.length >= lengthLimit || text.split("\n", lineLimit).length >= lineLimit;
  };
  return resultSet.data.rows.some((row) => Object.values(row).some(isLong));
}

function jsonText(value: object): string | undefined {
  try {
    return JSON.stringify(value, undefined, 2);
  } catch {
    return undefined;
  }
}

export interface VisualExplainOptions {
  analyze: boolean;
  compact: boolean;
  darkMode: boolean;
  showQuery: boolean;
  showDescription: boolean;
  layout: string;
  topDown: boolean;
}

export const defaultVisualExplainOptions: Readonly<VisualExplainOptions> = {
  analyze: false,
  compact: false,
  darkMode: false,
  showQuery: false,
  showDescription: false,
  layout: "bottomUp",
  topDown: false,
};

/** The colours of costs in the visual explain view, from cheapest to most expensive. */
export const costColorScale: readonly string[] = [
  "#2dc937",
  "#99c140",
  "#e7b416",
  "#db7b2b",
  "#cc3232",
  "#9b2226",
  "#641220",
];

/** The least distance in pixels of the visual explain minimap from the edges of its view. */
export const minimapMargin = 12;
