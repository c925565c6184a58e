import type { Value } from "../reading/syntax";
import { type ColumnType, familyOf } from "../types/column-type";
import { isNumeric, isTemporal } from "./comparisons";
import { decimalType, types } from "./translation";

export function isWhole(type: ColumnType): boolean {
  return ["integer", "bit", "year"].includes(familyOf(type));
}

/** The type that a value takes part in arithmetic with. */
export function numberType(type?: ColumnType): ColumnType {
  if (!type) return types.bigint;
  const family = familyOf(type);
  if (family === "decimal" || family === "float") return type;
  return isWhole(type) || (isTemporal(type) && !type.length) ? types.bigint : types.double;
}

/** The type of a calculation's result. */
export function resultType(operator: string, left: ColumnType, right: ColumnType): ColumnType {
  if (["&", "|", "<<", ">>"].includes(operator)) return types.unsigned;
  if (familyOf(left) === "float" || familyOf(right) === "float") return types.double;
  const [a, b] = [left.scale ?? 0, right.scale ?? 0];
  if (operator === "/") return decimalType(65, a + 4);
  if (isWhole(left) && isWhole(right)) return types.bigint;
  return decimalType(65, operator === "*" ? a + b : Math.max(a, b));
}

export function typeOfValue(value: Value): ColumnType | undefined {
  if (value === null) return undefined;
  if (value instanceof Uint8Array) return types.bytes;
  if (typeof value === "string") return types.text;
  return typeof value === "bigint" || Number.isInteger(value) ? types.bigint : types.double;
}

/** The type that holds all the values, as CASE, IF and UNION need it. */
export function commonType(pieces: { type?: ColumnType }[]): ColumnType | undefined {
  const known = pieces.flatMap(({ type }) => (type ? [type] : []));
  if (known.length === 0) return undefined;
  const families = new Set(known.map(familyOf));
  if (families.size === 1 && !families.has("decimal")) {
    const [first] = known;
    const differs = known.some((type) => type.name !== first.name || type.length !== first.length);
    return differs && families.has("text") ? types.text : first;
  }
  if (known.every(isNumeric)) {
    const scale = Math.max(...known.map((type) => type.scale ?? 0));
    return families.has("float") ? types.double : decimalType(65, scale);
  }
  if (known.every((type) => ["date", "datetime"].includes(familyOf(type)))) return types.datetime;
  return families.has("bytes") ? types.bytes : types.text;
}
