import { type ColumnType, familyOf, isTextual, type Value } from "../types/column-type";
import { isBytes, isFreeText, isNumeric, isTemporal, tellsCase } from "./comparisons";
import { decimalType, types } from "./translation";

export function isWhole(type: ColumnType): boolean {
  return ["integer", "bit", "year"].includes(familyOf(type));
}

/** The type that a value takes part in arithmetic with. */
export function numberType(type?: ColumnType): ColumnType {
  if (!type) return types.bigint;
  const family = familyOf(type);
  if (family === "decimal" || family === "float") return type;
  if (isWhole(type)) return type.unsigned || family === "bit" ? types.unsigned : types.bigint;
  const isCounted = family === "enum" || family === "set" || (isTemporal(type) && !type.length);
  return isCounted ? types.bigint : types.double;
}

export function typeOfValue(value: Value): ColumnType | undefined {
  if (value === null) return undefined;
  if (value instanceof Uint8Array) return types.bytes;
  if (typeof value === "string") return types.text;
  if (typeof value === "bigint" && value >= 2n ** 63n) return types.unsigned;
  return typeof value === "bigint" || Number.isInteger(value) ? types.bigint : types.double;
}

/** The type that a value has in a user's variable, which knows no others than numbers, texts and bytes. */
export function variableType(type: ColumnType): ColumnType {
  if (isNumeric(type)) return { ...numberType(type), zerofill: false };
  return isBytes(type) || isFreeText(type) ? type : textOf([{ type }]);
}

/** The type that holds all the values, as CASE, IF and UNION need it. */
export function commonType(pieces: { type?: ColumnType }[]): ColumnType | undefined {
  const known = pieces.flatMap(({ type }) => (type ? [type] : []));
  // Beside other numbers, what a condition answers is a number, too.
  const first = known.find((type) => type !== types.flag) ?? known[0];
  if (!first) return undefined;
  const isSame = (["name", "length", "scale", "unsigned", "collation"] as const).every((key) =>
    known.every((type) => type[key] === first[key]),
  );
  if (isSame && !first.values) return first;
  const families = new Set(known.map(familyOf));
  if (families.size === 1 && families.has("integer")) {
    if (known.every(({ unsigned }) => unsigned)) return types.unsigned;
    const isWide = known.some(({ name, unsigned }) => unsigned && name === "bigint");
    return isWide ? decimalType(20, 0) : types.bigint;
  }
  if (known.every(isTemporal)) {
    const length = Math.max(...known.map((type) => type.length ?? 0)) || undefined;
    return { name: families.size === 1 ? familyOf(first) : "datetime", length };
  }
  if (families.size === 1 && !isTextual(first) && !families.has("decimal")) return first;
  if (known.every(isNumeric)) {
    if (families.has("float")) return types.double;
    const scale = Math.max(...known.map((type) => type.scale ?? 0));
    const digits = known.map((type) =>
      familyOf(type) === "decimal" ? (type.length ?? 10) - (type.scale ?? 0) : 20,
    );
    return decimalType(Math.max(...digits) + scale, scale);
  }
  return families.has("bytes") ? types.bytes : textOf(pieces);
}

/** The type of a text made of others: one that tells letters' case apart decides for all. */
export function textOf(pieces: { type?: ColumnType }[], type: ColumnType = types.text): ColumnType {
  const exact = pieces.find((piece) => tellsCase(piece.type));
  return exact ? { ...type, collation: exact.type!.collation } : type;
}
