import { remembered } from "../../../remembered";
import { type ColumnType, familyOf, type Value } from "./column-type";

/** A decimal number as a whole one with a scale: 12.50 is 1250 with two digits behind the point. */
export interface Decimal {
  units: bigint;
  scale: number;
}

/** SQLite's own numbers keep so many digits; decimals that may have more are kept as texts. */
export const exactDigits = 15;

const shortUnits = 10n ** BigInt(exactDigits);

const isShort = ({ units, scale }: Decimal) =>
  units < shortUnits && units > -shortUnits && scale <= 22;

const mostDigits = 65;

const power = remembered((exponent: number) => 10n ** BigInt(exponent));

/** Reads a number in any of its forms; a text that is none at all gives nothing. */
export function readDecimal(value: Value): Decimal | undefined {
  if (typeof value === "bigint") return { units: value, scale: 0 };
  const short = typeof value === "number" ? shortDecimal(value) : undefined;
  if (short) return short;
  const match = /^\s*([+-]?)(\d*)(?:\.(\d*))?(?:e([+-]?\d+))?\s*$/i.exec(String(value ?? ""));
  const [, sign, whole, fraction = "", exponent = "0"] = match ?? [];
  if (!match || whole + fraction === "") return undefined;
  const units = BigInt(whole + fraction) * (sign === "-" ? -1n : 1n);
  const scale = fraction.length - Math.min(Number(exponent), 1000);
  return scale >= 0 ? { units, scale } : { units: units * power(-scale), scale: 0 };
}

const unitsAt = Array.from({ length: exactDigits + 1 }, (_, scale) => Number(`1e${scale}`));

/**
 * A number as a whole one with a scale, where both are exact. No two decimals of up to 15 digits are the
 * same number, so the one that is found here is meant.
 */
export function unitsOf(value: number, scale: number): number | undefined {
  const unit = unitsAt[scale];
  const units = Math.round(value * unit);
  return units / unit === value && Math.abs(units) < unitsAt[exactDigits] ? units : undefined;
}

/** Most numbers have few digits behind the point, and reading their texts would take three times as long. */
function shortDecimal(value: number): Decimal | undefined {
  if (Number.isSafeInteger(value)) return { units: BigInt(value), scale: 0 };
  for (let scale = 1; scale <= 6; scale++) {
    const units = unitsOf(value, scale);
    if (units !== undefined) return { units: BigInt(units), scale };
  }
  return undefined;
}

/** Rounds half away from zero, or with `cut` towards it. A negative scale rounds whole digits. */
export function rounded(decimal: Decimal, wanted: number, cut = false): Decimal {
  const { units, scale } = decimal;
  if (wanted === scale) return decimal;
  if (wanted > scale) return { units: units * power(wanted - scale), scale: wanted };
  const unit = power(scale - wanted);
  const half = cut ? 0n : units < 0n ? -unit / 2n : unit / 2n;
  const kept = (units + half) / unit;
  return wanted >= 0 ? { units: kept, scale: wanted } : { units: kept * power(-wanted), scale: 0 };
}

/** The nearest whole number, half away from zero; 0 for what is no number. */
export function nearestWhole(value: Value): bigint {
  return rounded(readDecimal(value) ?? { units: 0n, scale: 0 }, 0).units;
}

export function writeDecimal({ units, scale }: Decimal): string {
  const digits = String(units < 0n ? -units : units).padStart(scale + 1, "0");
  const text = scale > 0 ? `${digits.slice(0, -scale)}.${digits.slice(-scale)}` : digits;
  return units < 0n ? `-${text}` : text;
}

/** How many digits stand in front of the point. */
export function wholeDigits({ units, scale }: Decimal): number {
  const whole = (units < 0n ? -units : units) / power(scale);
  return whole === 0n ? 0 : String(whole).length;
}

/** The form in which SQLite keeps and compares it: a number while that is exact, else its digits. */
export function packed(decimal: Decimal): number | string {
  // Both are exact as numbers, so that the quotient is the nearest one.
  if (isShort(decimal)) return Number(decimal.units) / Number(power(decimal.scale));
  const text = writeDecimal(decimal);
  const shortest = text.includes(".") ? text.replace(/\.?0+$/, "") : text;
  const digits = shortest.replace(/^-?0?\.?0*|\./g, "").length;
  return digits <= exactDigits ? Number(shortest) : shortest;
}

/** A value in the form in which SQLite compares those of its type. */
export function comparableValue(value: Value, type?: ColumnType): Value {
  const decimal = type && familyOf(type) === "decimal" ? readDecimal(value) : undefined;
  return decimal ? packed(decimal) : value;
}

type Operation = (one: Decimal, other: Decimal, scale: number) => Decimal | undefined;

const aligned = (one: Decimal, other: Decimal): [bigint, bigint, number] => {
  const scale = Math.max(one.scale, other.scale);
  return [rounded(one, scale).units, rounded(other, scale).units, scale];
};

/** By the operator's mark. A quotient is cut to its scale; nothing comes of a division by zero. */
export const operations: Record<string, Operation> = {
  "+": (one, other) => {
    const [a, b, scale] = aligned(one, other);
    return { units: a + b, scale };
  },
  "-": (one, other) => {
    const [a, b, scale] = aligned(one, other);
    return { units: a - b, scale };
  },
  "*": (one, other) => ({ units: one.units * other.units, scale: one.scale + other.scale }),
  "/": (one, other, scale) => {
    const [a, b] = aligned(one, other);
    return b === 0n ? undefined : { units: (a * power(scale)) / b, scale };
  },
  "%": (one, other) => {
    const [a, b, scale] = aligned(one, other);
    return b === 0n ? undefined : { units: a % b, scale };
  },
  DIV: (one, other) => {
    const [a, b] = aligned(one, other);
    return b === 0n ? undefined : { units: a / b, scale: 0 };
  },
};

export function isTooLong(decimal: Decimal): boolean {
  if (isShort(decimal)) return false;
  return wholeDigits(decimal) + decimal.scale > mostDigits && wholeDigits(decimal) > 0;
}

const reversed = (digits: string) => digits.replace(/\d/g, (digit) => String(9 - Number(digit)));

/** A text that sorts as the number does. */
export function sortKey({ units, scale }: Decimal): string {
  const digits = units === 0n ? "" : String(units < 0n ? -units : units);
  const length = Math.max(0, digits.length - scale);
  let fraction = digits.slice(length).padStart(scale, "0");
  while (fraction.endsWith("0")) fraction = fraction.slice(0, -1);
  const key = `${length < 10 ? "0" : ""}${length}${digits.slice(0, length)}.${fraction}`;
  return units < 0n ? `-${reversed(key)}~` : `0${key}`;
}

export function fromSortKey(key: string): Decimal {
  const isNegative = key.startsWith("-");
  const digits = isNegative ? reversed(key.slice(1, -1)) : key.slice(1);
  return readDecimal(`${isNegative ? "-" : ""}0${digits.slice(2)}`)!;
}

/** A float as text: very large and very small ones have an exponent, without a plus. */
export function floatText(value: number): string {
  const [digits, exponent] = value.toExponential().split("e");
  return Math.abs(Number(exponent)) < 15
    ? writeDecimal(readDecimal(value)!)
    : `${digits}e${Number(exponent)}`;
}

/** A number with all digits of a scale, if it has no more than those: most are so, and quick. */
function fixedText(value: Value, scale: number): string | undefined {
  // Beyond these bounds a number has not all the digits that are asked for.
  if (typeof value !== "number" || Math.abs(value) >= 10 ** (exactDigits - scale)) return undefined;
  const text = value.toFixed(scale);
  return Number(text) === value ? text : undefined;
}

/** Whether a number is one of a decimal type just as it stands. */
export const fitsDecimal = (value: Value, length: number, scale: number): boolean =>
  Math.abs(Number(value)) < 10 ** (length - scale) && fixedText(value, scale) !== undefined;

/** A decimal with all digits of its type. */
export function decimalText(value: Value, scale: number): string {
  const known = fixedText(value, scale);
  if (known !== undefined) return known;
  return writeDecimal(rounded(readDecimal(value) ?? { units: 0n, scale: 0 }, scale));
}
