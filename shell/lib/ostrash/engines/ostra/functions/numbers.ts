import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import { decimalType, types } from "../translating/translation";
import { commonType, numberType } from "../translating/value-types";
import { familyOf } from "../types/column-type";
import { asText, roundDecimal } from "../types/store";
import type { FunctionTable, ServerFunction } from "./function-table";

const { bigint, double, text, unsigned } = types;

const calculation = (
  run: (...values: number[]) => number,
  count: [number, number?] = [1],
): ServerFunction => ({
  count,
  type: double,
  takes: "numbers",
  run: (args) => {
    const result = run(...args.map(Number));
    return Number.isFinite(result) ? result : null;
  },
});

const wholeNumber = (round: (value: number) => number): ServerFunction => ({
  type: ([value]) => (value.type && familyOf(value.type) === "float" ? double : bigint),
  takes: "numbers",
  run: ([value]) => (typeof value === "bigint" ? value : round(Number(value))),
});

const bits = (value: Value): bigint =>
  BigInt.asUintN(64, typeof value === "bigint" ? value : BigInt(Math.round(Number(value))));

/** Rounds or cuts on the digits themselves, so that 1.005 becomes 1.01. */
function rounded(value: Value, digits: number, cut: boolean): Value {
  if (typeof value === "bigint" && digits >= 0) return value;
  const plain = /^-?[\d.]+$/.test(String(value))
    ? String(value)
    : Number(value).toLocaleString("en-US", { useGrouping: false, maximumFractionDigits: 20 });
  if (digits < 0) {
    const unit = 10 ** -digits;
    return (cut ? Math.trunc(Number(value) / unit) : Math.round(Number(value) / unit)) * unit;
  }
  if (cut) {
    const [whole, fraction = ""] = plain.split(".");
    return Number(digits > 0 ? `${whole}.${fraction.slice(0, digits)}` : whole);
  }
  return Number(roundDecimal(plain, digits));
}

const rounding = (cut: boolean): ServerFunction => ({
  count: cut ? [2] : [1, 2],
  takes: "numbers",
  type: ([value, digits]) => {
    const type = numberType(value.type);
    if (familyOf(type) !== "decimal") return type;
    const scale = digits === undefined ? 0 : Number(digits.constant ?? type.scale);
    return decimalType(65, Math.max(0, Math.min(scale, type.scale ?? 0)));
  },
  run: ([value, digits]) => rounded(value, Number(digits ?? 0), cut),
});

export const numberFunctions: FunctionTable = {
  ABS: {
    type: ([value]) => numberType(value.type),
    takes: "numbers",
    sql: ([value]) => `abs(${value})`,
  },
  ACOS: calculation(Math.acos),
  ASIN: calculation(Math.asin),
  ATAN: calculation((y, x) => (x === undefined ? Math.atan(y) : Math.atan2(y, x)), [1, 2]),
  ATAN2: calculation(Math.atan2, [2]),
  BIT_COUNT: { type: bigint, run: ([value]) => bits(value).toString(2).replace(/0/g, "").length },
  CEIL: wholeNumber(Math.ceil),
  CEILING: wholeNumber(Math.ceil),
  CONV: {
    count: [3],
    type: text,
    run: ([value, from, to]) => {
      const digits = asText(value).toLowerCase();
      const number = [...digits].reduce((sum, digit) => {
        const next = Number.parseInt(digit, Math.abs(Number(from)));
        return Number.isNaN(next) ? sum : sum * BigInt(Math.abs(Number(from))) + BigInt(next);
      }, 0n);
      return number.toString(Math.abs(Number(to))).toUpperCase();
    },
  },
  COS: calculation(Math.cos),
  COT: calculation((value) => 1 / Math.tan(value)),
  CRC32: { type: bigint, takes: "text", run: ([value]) => crc32(Buffer.from(asText(value))) },
  DEGREES: calculation((value) => (value * 180) / Math.PI),
  EXP: calculation(Math.exp),
  FLOOR: wholeNumber(Math.floor),
  GREATEST: {
    count: [2, 99],
    type: (pieces) => commonType(pieces),
    sql: (args) => `max(${args.join(", ")})`,
  },
  INTERVAL: {
    count: [2, 99],
    type: bigint,
    nulls: true,
    run: ([value, ...steps]) => {
      const index = steps.findIndex((step) => Number(value) < Number(step));
      return value === null ? -1 : index < 0 ? steps.length : index;
    },
  },
  LEAST: {
    count: [2, 99],
    type: (pieces) => commonType(pieces),
    sql: (args) => `min(${args.join(", ")})`,
  },
  LN: calculation(Math.log),
  LOG: calculation(
    (base, value) => (value === undefined ? Math.log(base) : Math.log(value) / Math.log(base)),
    [1, 2],
  ),
  LOG10: calculation(Math.log10),
  LOG2: calculation(Math.log2),
  MOD: {
    count: [2],
    takes: "numbers",
    type: ([one, other]) =>
      commonType([{ type: numberType(one.type) }, { type: numberType(other.type) }]),
    run: ([value, divisor]) => {
      if (Number(divisor) === 0) return null;
      return typeof value === "bigint" || typeof divisor === "bigint"
        ? BigInt(value as number) % BigInt(divisor as number)
        : Number((Number(value) % Number(divisor)).toPrecision(15));
    },
  },
  PI: { count: [0], type: double, sql: () => String(Math.PI) },
  POW: calculation((base, exponent) => base ** exponent, [2]),
  POWER: calculation((base, exponent) => base ** exponent, [2]),
  RADIANS: calculation((value) => (value * Math.PI) / 180),
  RAND: {
    count: [0, 1],
    type: double,
    varies: true,
    nulls: true,
    run: ([seed]) => (seed == null ? Math.random() : seeded(Number(seed))),
  },
  ROUND: rounding(false),
  SIGN: { type: bigint, takes: "numbers", run: ([value]) => Math.sign(Number(value)) },
  SIN: calculation(Math.sin),
  SQRT: calculation(Math.sqrt),
  TAN: calculation(Math.tan),
  TRUNCATE: rounding(true),

  // What the translator itself calls.
  BIT_NOT: { type: unsigned, run: ([value]) => BigInt.asUintN(64, ~bits(value)) },
  BIT_XOR_VALUES: { count: [2], type: unsigned, run: ([one, other]) => bits(one) ^ bits(other) },
  CAST_INTEGER: {
    count: [2],
    type: bigint,
    run: ([value, isUnsigned]) => {
      const whole = typeof value === "bigint" ? value : BigInt(Math.round(Number(value)));
      if (whole >= 2n ** 64n || whole < -(2n ** 63n)) {
        throw serverError("outOfRangeResult", "BIGINT", String(value));
      }
      return isUnsigned ? BigInt.asUintN(64, whole) : BigInt.asIntN(64, whole);
    },
  },
  DECIMAL_TEXT: {
    count: [2],
    type: text,
    run: ([value, scale]) => decimalText(value, Number(scale)),
  },
  NUMBER_TEXT: { type: text, run: ([value]) => numberText(Number(value)) },
};

export function decimalText(value: Value, scale: number): string {
  if (typeof value === "number") {
    const fixed = value.toFixed(scale);
    // Values of columns have the right digits already; the rest is rounded as decimals are.
    if (Number(fixed) === value && !fixed.includes("e")) return fixed;
  }
  const source = typeof value === "number" ? value.toPrecision(15) : String(value);
  const plain = /e/i.test(source)
    ? Number(source).toLocaleString("en-US", { useGrouping: false, maximumFractionDigits: 30 })
    : source;
  return roundDecimal(plain, scale);
}

/** Very large and very small numbers are written with an exponent, without a plus. */
function numberText(value: number): string {
  return String(value).replace("e+", "e");
}

function seeded(seed: number): number {
  const value = Math.sin(seed * 12.9898 + 78.233) * 43758.5453;
  return value - Math.floor(value);
}

function crc32(data: Uint8Array): number {
  let crc = ~0;
  for (const byte of data) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) {
      crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
    }
  }
  return ~crc >>> 0;
}
