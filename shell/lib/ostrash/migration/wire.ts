/**
 * A record as it travels: with keys in snake case, but for those that end in capitals. Whatever
 * stands in `values` belongs to the page and stays as it is.
 */
export function toWire(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toWire);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, part]) => [
      /[A-Z]s?$/.test(key) ? key : key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
      key === "values" ? part : toWire(part),
    ]),
  );
}
