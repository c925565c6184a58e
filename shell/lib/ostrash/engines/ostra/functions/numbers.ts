import { crc32 } from "../../../crc32";
import { remembered } from "../../../remembered";
import { serverError } from "../errors";
import { calculateDecimal, calculateWhole } from "../pieces/arithmetic";
import {
  collated,
  isLongDecimal,
  keyReader,
  sortable,
  toNumber,
  unified,
} from "../pieces/comparisons";
import { decimalType, types } from "../pieces/translation";
import { commonType, numberType } from "../pieces/value-types";
import { type ColumnType, familyOf, type Value } from "../types/column-type";
import {
  type Decimal,
  decimalText,
  floatText,
  fromSortKey,
  operations,
  packed,
  readDecimal,
  rounded,
  sortKey,
} from "../types/decimal";
import { asText } from "../types/store";
import { aggregateFunctions } from "./aggregates";
import { convert, toWhole } from "./arguments";
import type { FunctionTable, ServerFunction } from "./function-table";

const { bigint, double, text } = types;

/** A function on floats. What lies outside of its domain gives NULL, what grows too large fails. */
const calculation = (
  run: (...values: number[]) => number,
  count: [number, number?] = [1],
): ServerFunction => ({
  count,
  type: double,
  takes: "number",
  run: (args: number[]) => {
    const result = run(...args);
    if (Math.abs(result) === Number.POSITIVE_INFINITY) {
      throw serverError("outOfRangeResult", "DOUBLE", args.join(", "));
    }
    return result;
  },
});

/** No number is the root of a negative one. */
const powerOf = (base: number, exponent: number) => {
  const power = base ** exponent;
  return Number.isNaN(power) ? Number.POSITIVE_INFINITY : power;
};

const logarithm = (value: number, log = Math.log) => (value > 0 ? log(value) : Number.NaN);

/** Decimals keep all their digits here; anything else counts as the number that it begins with. */
const exact = (value: Value): Decimal => readDecimal(value) ?? readDecimal(toWhole(value))!;

const toSide = (up: boolean): ServerFunction => ({
  type: ([value]) => {
    const type = numberType(value.type);
    if (familyOf(type) !== "decimal") return type;
    const digits = wholeDigits(type);
    return digits > 18 ? decimalType(digits, 0) : bigint;
  },
  sql([value], t, [piece]) {
    const type = numberType(piece.type);
    const family = familyOf(type);
    if (family === "integer") return value;
    const sql = t.call(family === "float" ? "float_to_side" : "to_side", value, flag(up));
    // A decimal is kept as a text from 16 digits on, a whole number only beyond 64 bits.
    return family === "decimal" && wholeDigits(type) <= 18 ? `CAST(${sql} AS INTEGER)` : sql;
  },
  takes: "number",
  run: ([value]) => toSideOf(value, up),
});

/** The most digits that a decimal has once it is rounded to a whole number. */
const wholeDigits = ({ length = 10, scale = 0 }: ColumnType) => length - scale + 1;

const flag = (value: boolean) => (value ? "1" : "0");

const rounding = (cut: boolean): ServerFunction => ({
  count: cut ? [2] : [1, 2],
  takes: ["number", "whole"],
  type: ([value, digits]) => {
    const type = numberType(value.type);
    if (familyOf(type) !== "decimal") return type;
    const known = digits?.constant == null ? type.scale : toWhole(digits.constant);
    const wanted = digits ? Number(known) : 0;
    const scale = Math.max(0, Math.min(wanted, type.scale ?? 0));
    return decimalType((type.length ?? 10) - (type.scale ?? 0) + 1 + scale, scale);
  },
  sql: ([value, digits = "0"], t, [{ type }, places]) => {
    const family = familyOf(numberType(type));
    const isWhole = family === "integer";
    if (isWhole && (!places || Number(places.constant ?? -1) >= 0)) return value;
    const name = isWhole ? "whole_round" : family === "float" ? "float_round" : "decimal_round";
    return t.call(name, value, digits, flag(cut));
  },
  run: ([value, digits = 0]) => packed(rounded(exact(value), limited(digits), cut)),
});

/** The largest or smallest of several values. */
const outermost = (name: "max" | "min"): ServerFunction => ({
  count: [2, 99],
  type: (pieces) => commonType(pieces),
  sql(_, t, pieces) {
    const type = commonType(pieces);
    const values = pieces.map((piece) => ({ sql: unified(t, piece, type), type }));
    // Of texts that differ in case alone the first counts, where SQLite's min() takes the last.
    if (name === "min") values.reverse();
    const read = keyReader(t, type);
    if (read) return read(`${name}(${values.map((value) => sortable(t, value)).join(", ")})`);
    return `${name}(${values.map(collated).join(", ")})`;
  },
});

export const numberFunctions: FunctionTable = {
  ABS: {
    type: ([value]) => numberType(value.type),
    takes: "number",
    sql: ([value], t, [{ type }]) => {
      if (type?.unsigned) return value;
      return isLongDecimal(type) ? t.call("decimal_size", value) : `abs(${value})`;
    },
  },
  ACOS: calculation(Math.acos),
  ASIN: calculation(Math.asin),
  ATAN: calculation((y, x) => (x === undefined ? Math.atan(y) : Math.atan2(y, x)), [1, 2]),
  ATAN2: calculation(Math.atan2, [2]),
  BIT_COUNT: {
    type: bigint,
    run: ([value]) => {
      const bits = value instanceof Uint8Array ? bitsOf(value) : convert.bits(value);
      return bits!.toString(2).replace(/0/g, "").length;
    },
  },
  CEIL: toSide(true),
  CEILING: toSide(true),
  CONV: {
    count: [3],
    type: text,
    takes: ["text", "whole", "whole"],
    run: ([value, from, to]: [string, number, number]) => {
      const [base, wanted] = [Math.abs(from), Math.abs(to)];
      if ([base, wanted].some((one) => one < 2 || one > 36)) return null;
      const [, sign, digits] = /^\s*(-?)(\w*)/.exec(value)!;
      let number = 0n;
      for (const digit of digits) {
        const next = Number.parseInt(digit, base);
        if (Number.isNaN(next)) break;
        number = number * BigInt(base) + BigInt(next);
      }
      const size = number < 2n ** 64n ? number : 2n ** 64n - 1n;
      const bits = BigInt.asUintN(64, sign ? -size : size);
      return (to < 0 ? BigInt.asIntN(64, bits) : bits).toString(wanted).toUpperCase();
    },
  },
  COS: calculation(Math.cos),
  COT: calculation((value) => 1 / Math.tan(value)),
  CRC32: { type: bigint, takes: "bytes", run: ([value]) => crc32(value as Uint8Array) },
  DEGREES: calculation((value) => (value * 180) / Math.PI),
  EXP: calculation(Math.exp),
  FLOOR: toSide(false),
  GREATEST: outermost("max"),
  INTERVAL: {
    count: [2, 99],
    type: bigint,
    takes: "number",
    nulls: true,
    run: ([value, ...steps]) => {
      const index = steps.findIndex((step) => step !== null && Number(value) < Number(step));
      return value === null ? -1 : index < 0 ? steps.length : index;
    },
  },
  LEAST: outermost("min"),
  LN: calculation((value) => logarithm(value)),
  LOG: calculation(
    (base, value) =>
      value === undefined
        ? logarithm(base)
        : base === 1
          ? Number.NaN
          : logarithm(value) / logarithm(base),
    [1, 2],
  ),
  LOG10: calculation((value) => logarithm(value, Math.log10)),
  LOG2: calculation((value) => logarithm(value, Math.log2)),
  PI: { count: [0], type: double, sql: () => String(Math.PI) },
  POW: calculation(powerOf, [2]),
  POWER: calculation(powerOf, [2]),
  RADIANS: calculation((value) => (value * Math.PI) / 180),
  RAND: {
    count: [0, 1],
    type: double,
    takes: "whole",
    varies: true,
    nulls: true,
    run: ([seed]) => (seed == null ? Math.random() : seeded(Number(seed))),
  },
  ROUND: rounding(false),
  SIGN: { type: bigint, takes: "number", run: ([value]) => Math.sign(value as number) },
  SIN: calculation(Math.sin),
  SQRT: calculation(Math.sqrt),
  TAN: calculation(Math.tan),
  TRUNCATE: rounding(true),
};

/** What the translator itself calls. */
export const numberHelpers: FunctionTable = {
  BITS: {
    takes: ["text", "bits", "bits"],
    run: ([mark, one, other]) => joinBits(mark, one, other),
  },
  BITS_OF_BYTES: {
    takes: ["text", "bytes", "any"],
    run: ([mark, one, other]: [string, Uint8Array, Value]) => {
      const isShift = !(other instanceof Uint8Array);
      if (!isShift && other.length !== one.length) throw serverError("unequalBits");
      const size = one.length * 8;
      const bits = joinBits(
        mark,
        bitsOf(one),
        isShift ? (convert.bits(other) as bigint) : bitsOf(other),
        size,
      );
      return Buffer.from(bits.toString(16).padStart(size / 4, "0"), "hex");
    },
  },
  INVERTED_BYTES: { takes: "bytes", run: ([bytes]: Uint8Array[]) => bytes.map((byte) => ~byte) },
  BIT_NOT: { takes: "bits", run: ([value]) => BigInt.asUintN(64, ~(value as bigint)) },
  CALCULATE_DECIMAL: {
    run: ([mark, one, other, scale]) => {
      const value = calculateDecimal(asText(mark), exact(one), exact(other), Number(scale));
      return value ? packed(value) : null;
    },
  },
  CALCULATE_WHOLE: {
    run: ([mark, one, other, isUnsigned]) =>
      calculateWhole(asText(mark), exact(one), exact(other), isUnsigned === 1),
  },
  CAST_INTEGER: {
    run: ([value, isUnsigned], { warn }) => {
      if (Number.isSafeInteger(value) && (value >= 0 || !isUnsigned)) return value;
      const whole = toWhole(value);
      // Whole numbers change their sign, floats stop at the end of the range.
      const highest = isUnsigned || typeof value !== "number" ? 2n ** 64n : 2n ** 63n;
      if (whole < -(2n ** 63n) || whole >= highest) {
        warn(`Truncated incorrect INTEGER value: '${value}'`, 1292);
        return whole < 0n ? -(2n ** 63n) : isUnsigned ? 2n ** 64n - 1n : 2n ** 63n - 1n;
      }
      return isUnsigned ? BigInt.asUintN(64, whole) : BigInt.asIntN(64, whole);
    },
  },
  CERTAIN_NUMBER: {
    run: ([value]) => {
      // SQLite knows fewer blanks: a hard one before a number would make 0 of it.
      const text = asText(value).trim();
      if (/^([+-]?\.?\d|$)/.test(text)) return text;
      throw serverError("incorrectNumber", text);
    },
  },
  DECIMAL_FROM_KEY: { run: ([key]) => packed(fromSortKey(asText(key))) },
  DECIMAL_KEY: { run: ([value]) => sortKey(exact(value)) },
  DECIMAL_ROUND: {
    run: ([value, digits, cut]) => packed(rounded(exact(value), limited(digits), cut === 1)),
  },
  /** A sum in its smallest unit, divided by the number of its values. */
  DECIMAL_SHARE: {
    run: ([sum, count, digits, scale]) => {
      const total = { units: toWhole(sum), scale: Number(digits) };
      const share = operations["/"](total, exact(count), Number(scale) + 9)!;
      return packed(rounded(share, Number(scale)));
    },
  },
  DECIMAL_SIZE: {
    run: ([value]) => {
      const { units, scale } = exact(value);
      return packed({ units: units < 0n ? -units : units, scale });
    },
  },
  DECIMAL_TEXT: {
    run: ([value, scale, length = 0]) =>
      decimalText(value, Number(scale)).padStart(Number(length), "0"),
  },
  ENUM_NUMBER: { run: ([value, values]) => valuesOf(values).indexOf(asText(value)) + 1 },
  FLOAT_REMAINDER: { takes: "number", run: ([value, divisor]) => Number(value) % Number(divisor) },
  FLOAT_ROUND: {
    takes: ["number", "whole", "whole"],
    run: ([value, digits, cut]: [number, number, number]) => {
      const unit = 10 ** Math.abs(limited(digits));
      const scaled = digits < 0 ? value / unit : value * unit;
      if (!Number.isFinite(scaled)) return value;
      const whole = cut ? Math.trunc(scaled) : toEven(scaled);
      return digits < 0 ? whole * unit : whole / unit;
    },
  },
  FLOAT_TO_SIDE: {
    takes: "number",
    run: ([value, up]) => (up ? Math.ceil(Number(value)) : Math.floor(Number(value))),
  },
  /** The whole number that a text begins with. */
  LEADING_INTEGER: {
    run: ([value]) =>
      value instanceof Uint8Array ? value : BigInt(/^\s*([+-]?\d+)/.exec(asText(value))?.[1] ?? 0),
  },
  LIMIT: { run: ([value]) => limitOf(value) },
  LIST_AVG: { run: ([list, scale]) => ofList(list, "DECIMAL_AVG", scale) },
  LIST_SUM: { run: ([list, scale]) => ofList(list, "DECIMAL_SUM", scale) },
  MOD: { takes: "number", run: ([value, divisor]) => Number(value) % Number(divisor) },
  NUMBER_TEXT: { run: ([value]) => floatText(Number(value)) },
  SET_NUMBER: {
    run: ([value, values]) => {
      const chosen = asText(value).split(",");
      const bits = valuesOf(values).map((one, bit) =>
        chosen.includes(one) ? 1n << BigInt(bit) : 0n,
      );
      return bits.reduce((sum, bit) => sum | bit, 0n);
    },
  },
  WHOLE_ROUND: {
    run: ([value, digits, cut]) =>
      rounded(exact(value), Math.min(0, limited(digits)), cut === 1).units,
  },
  TEXT_NUMBER: { run: ([value]) => toNumber(value) },
  TO_SIDE: { run: ([value, up]) => toSideOf(value, up === 1) },
};

/** How many rows a LIMIT means or passes over, which programs can work out. */
export function limitOf(value: Value): bigint {
  const whole = toWhole(value);
  // SQLite would take it for no limit at all, and DELETE would leave nothing.
  if (whole < 0n) throw serverError("parameterCount", "LIMIT");
  // 18446744073709551615 is how people write "all the rest", and more than SQLite can read.
  const most = 2n ** 62n;
  return whole > most ? most : whole;
}

function toSideOf(value: Value, up: boolean): Value {
  const decimal = exact(value);
  const cut = rounded(decimal, 0, true).units;
  const isWhole = cut * 10n ** BigInt(decimal.scale) === decimal.units;
  const isMoved = !isWhole && up === decimal.units > 0n;
  return packed({ units: isMoved ? cut + (up ? 1n : -1n) : cut, scale: 0 });
}

/** Sums up the different values of a group, which SQLite hands over as a JSON list. */
function ofList(list: Value, name: string, scale: Value): Value {
  const { start, step, result } = aggregateFunctions[name];
  const values = JSON.parse(asText(list)) as (string | null)[];
  return result(values.reduce((state, value) => step(state, value, scale), start()));
}

const limited = (digits: Value) => Math.max(-65, Math.min(65, Number(toWhole(digits))));

const toEven = (value: number) => {
  const whole = Math.round(value);
  return Math.abs(value % 1) === 0.5 && whole % 2 !== 0 ? whole - 1 : whole;
};

/** The words of an ENUM or SET, which come with every row. */
const valuesOf = remembered((list: Value) => JSON.parse(asText(list)) as string[]);

const bitsOf = (bytes: Uint8Array) => BigInt(`0x0${Buffer.from(bytes).toString("hex")}`);

function joinBits(mark: string, a: bigint, b: bigint, size = 64): bigint {
  const results: Record<string, () => bigint> = {
    "&": () => a & b,
    "|": () => a | b,
    "^": () => a ^ b,
    "<<": () => (b >= size ? 0n : a << b),
    ">>": () => (b >= size ? 0n : a >> b),
  };
  return BigInt.asUintN(size, results[mark]());
}

function seeded(seed: number): number {
  const value = Math.sin(seed * 12.9898 + 78.233) * 43758.5453;
  return value - Math.floor(value);
}
