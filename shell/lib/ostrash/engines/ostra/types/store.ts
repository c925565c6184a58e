import { isUtf8 } from "node:buffer";
import { cut } from "../../../characters";
import { serverError } from "../errors";
import { type ColumnType, familyOf, longDigits, textLengths, type Value } from "./column-type";
import { fitsDecimal, nearestWhole, packed, readDecimal, rounded, wholeDigits } from "./decimal";
import { formatJson, parseJson } from "./json";
import {
  formatDate,
  formatDuration,
  formatOf,
  longestDuration,
  type Moment,
  parseDuration,
  parseMoment,
  roundMoment,
  utcMicros,
} from "./temporal";
import { ownZone } from "./time-zone";

/** The column that takes a value, for the error that refuses it. */
export interface StoreTarget {
  type: ColumnType;
  column: string;
  nullable: boolean;
  /** Refuse what does not fit, instead of cutting it. */
  strict: boolean;
  /** Refuse 0000-00-00. */
  noZeroDates?: boolean;
  /** Put the type's empty value where NULL is not allowed. */
  replaceNull?: boolean;
  warn?: (message: string, code: number) => void;
  /** The zone of the session's clock. */
  zone?: () => string;
}

const integerBits: Record<string, bigint> = {
  tinyint: 8n,
  smallint: 16n,
  mediumint: 24n,
  int: 32n,
  bigint: 64n,
};

export const largestStored = 2n ** 63n - 1n;

/** The end of an integer type. */
export const highestOf = ({ name, unsigned }: ColumnType) =>
  2n ** (integerBits[name] - (unsigned ? 0n : 1n)) - 1n;

/** The end of an integer type, as far as the number of a row can go. */
export function highestInteger(type: ColumnType): bigint {
  const highest = highestOf(type);
  return highest > largestStored ? largestStored : highest;
}

/** Brings a value into the form in which a column of the type keeps it. */
export function storedValue(value: Value, target: StoreTarget, row: number): Value {
  if (value === null) {
    if (target.nullable) return null;
    const failure = serverError("columnNotNull", target.column);
    if (!target.replaceNull) throw failure;
    target.warn?.(failure.message, failure.code);
    return emptyValue(target.type);
  }
  switch (familyOf(target.type)) {
    case "integer":
      return storedInteger(value, target, row);
    case "decimal":
      return storedDecimal(value, target, row);
    case "float":
      return storedFloat(value, target, row);
    case "text":
      return storedText(
        value instanceof Uint8Array ? readText(value, target, row) : asText(value),
        target,
        row,
      );
    case "bytes":
      return storedBytes(value, target, row);
    case "enum":
      return storedEnum(value, target, row);
    case "set":
      return storedSet(value, target, row);
    case "bit":
      return storedBits(value, target, row);
    case "year":
      return storedYear(value, target, row);
    case "json":
      return storedJson(value, target);
    case "date":
    case "datetime":
    case "time":
      return storedTemporal(value, target, row);
    default:
      return value;
  }
}

/** What the server puts where nothing is given and NULL is not allowed. */
export function emptyValue(type: ColumnType): Value {
  const family = familyOf(type);
  const time = `00:00:00${type.length ? `.${"0".repeat(type.length)}` : ""}`;
  const zeros: Record<string, string> = {
    date: "0000-00-00",
    datetime: `0000-00-00 ${time}`,
    time,
    enum: type.values?.[0] ?? "",
    json: "null",
    text: "",
    set: "",
  };
  if (["bytes", "spatial", "vector"].includes(family)) {
    return new Uint8Array(type.name === "binary" ? (type.length ?? 1) : 0);
  }
  return zeros[family] ?? 0;
}

function refuse(
  error: "outOfRange" | "dataTruncated" | "dataTooLong",
  { column, strict, warn }: StoreTarget,
  row: number,
): void {
  const failure = serverError(error, column, row);
  if (strict) throw failure;
  warn?.(failure.message, failure.code);
}

function refuseKind(
  kind: string,
  value: Value,
  { column, strict, warn }: StoreTarget,
  row: number,
) {
  const isTemporal = ["date", "datetime", "time"].includes(kind);
  const errorOfColumn = isTemporal ? "incorrectTemporal" : "incorrectValue";
  const failure = serverError(
    column ? errorOfColumn : "incorrectCast",
    kind,
    cut(asText(value), 64),
    column,
    row,
  );
  if (strict) throw failure;
  warn?.(failure.message, failure.code);
}

export function asText(value: Value): string {
  return value instanceof Uint8Array ? Buffer.from(value).toString() : String(value ?? "");
}

/** A hexadecimal literal counts as a number where a number is wanted. */
export function bytesToInteger(bytes: Uint8Array): bigint {
  return bytes.length === 0 ? 0n : BigInt(`0x${Buffer.from(bytes).toString("hex")}`);
}

/** The value if it is a number, else the number that it begins with, where that may pass. */
function storedNumber(kind: string, value: Value, target: StoreTarget, row: number): Value {
  const given = value instanceof Uint8Array ? bytesToInteger(value) : value;
  if (readDecimal(given)) return given;
  refuseKind(kind, value, target, row);
  return Number.parseFloat(asText(given)) || 0;
}

function storedInteger(value: Value, target: StoreTarget, row: number): Value {
  let whole = nearestWhole(storedNumber("integer", value, target, row));
  const bits = integerBits[target.type.name];
  const lowest = target.type.unsigned ? 0n : -(2n ** (bits - 1n));
  const highest = target.type.unsigned ? 2n ** bits - 1n : 2n ** (bits - 1n) - 1n;
  if (whole < lowest || whole > highest) {
    refuse("outOfRange", target, row);
    whole = whole < lowest ? lowest : highest;
  }
  return whole > largestStored ? longDigits(whole) : whole;
}

function storedDecimal(value: Value, target: StoreTarget, row: number): Value {
  const { length = 10, scale = 0, unsigned } = target.type;
  if (!unsigned && fitsDecimal(value, length, scale)) return value;
  const decimal = rounded(readDecimal(storedNumber("decimal", value, target, row))!, scale);
  if (unsigned && decimal.units < 0n) {
    refuse("outOfRange", target, row);
    return 0;
  }
  if (wholeDigits(decimal) <= length - scale) return packed(decimal);
  refuse("outOfRange", target, row);
  const largest = 10n ** BigInt(length) - 1n;
  return packed({ units: decimal.units < 0n ? -largest : largest, scale });
}

function storedFloat(value: Value, target: StoreTarget, row: number): Value {
  const number =
    value instanceof Uint8Array ? Number(bytesToInteger(value)) : Number(asText(value).trim());
  if (Number.isNaN(number) || asText(value).trim() === "") {
    refuseKind("double", value, target, row);
    return Number.parseFloat(asText(value)) || 0;
  }
  const { name, length = 0, scale, unsigned } = target.type;
  const kept = name === "float" ? Number(Math.fround(number).toPrecision(7)) : number;
  const unit = 10 ** (scale ?? 0);
  const result = scale === undefined ? kept : Math.round(kept * unit) / unit;
  const widest = name === "float" ? largestFloat : Number.MAX_VALUE;
  const limit = scale === undefined ? widest : (10 ** length - 1) / unit;
  if (Math.abs(result) <= limit && !(unsigned && result < 0)) return result;
  refuse("outOfRange", target, row);
  return result > 0 ? limit : unsigned ? 0 : -limit;
}

const largestFloat = 3.402823e38;

/** Refuses bytes that are no text; what is cut without strict mode ends before the first of them. */
function readText(bytes: Uint8Array, target: StoreTarget, row: number): string {
  const text = asText(bytes);
  if (isUtf8(bytes)) return text;
  const start = text.indexOf("\ufffd");
  const wrong = Buffer.from(bytes).subarray(Buffer.byteLength(text.slice(0, start)));
  const shown = wrong.toString("hex", 0, 6).toUpperCase().replace(/../g, "\\x$&");
  refuseKind("string", shown, target, row);
  return text.slice(0, start);
}

function storedText(text: string, target: StoreTarget, row: number): string {
  const { name, length } = target.type;
  const fixed = name === "char" || name === "varchar";
  const longest = (fixed ? length : undefined) ?? textLengths[name] ?? Number.POSITIVE_INFINITY;
  const trimmed = name === "char" ? text.replace(/ +$/, "") : text;
  if (trimmed.length <= longest / 4) return trimmed;
  const size = fixed ? [...trimmed].length : Buffer.byteLength(trimmed);
  if (size <= longest) return trimmed;
  refuse("dataTooLong", target, row);
  return fixed ? cut(trimmed, longest) : cutBytes(trimmed, longest);
}

/** As many whole characters as fit into the bytes. */
export function cutBytes(text: string, longest: number): string {
  const bytes = Buffer.from(text);
  let end = longest;
  while ((bytes[end] & 0xc0) === 0x80) end--;
  return bytes.toString("utf8", 0, end);
}

function storedBytes(value: Value, target: StoreTarget, row: number): Uint8Array {
  const bytes = value instanceof Uint8Array ? value : Buffer.from(asText(value));
  const { name, length } = target.type;
  const longest = length ?? textLengths[name] ?? Number.POSITIVE_INFINITY;
  if (bytes.length > longest) {
    refuse("dataTooLong", target, row);
    return bytes.subarray(0, longest);
  }
  if (name === "binary" && length && bytes.length < length) {
    return Buffer.concat([bytes, Buffer.alloc(length - bytes.length)]);
  }
  return bytes;
}

function storedEnum(value: Value, target: StoreTarget, row: number): string {
  const values = target.type.values ?? [];
  const text = asText(value);
  const isText = typeof value === "string" || value instanceof Uint8Array;
  const named = isText ? values.find((one) => one.toLowerCase() === text.toLowerCase()) : undefined;
  // A number stands for the place of a value, also as a text that is no value itself.
  const found = named ?? (/^\d+$/.test(text) ? values[Number(text) - 1] : undefined);
  if (found === undefined) {
    refuse("dataTruncated", target, row);
  }
  return found ?? "";
}

function storedSet(value: Value, target: StoreTarget, row: number): string {
  const values = target.type.values ?? [];
  if (typeof value === "number" || typeof value === "bigint") {
    const bits = typeof value === "number" ? BigInt(Math.round(value)) : value;
    if (bits >> BigInt(values.length)) refuse("dataTruncated", target, row);
    return values.filter((_, index) => (bits >> BigInt(index)) & 1n).join(",");
  }
  const wanted = new Set(
    asText(value)
      .toLowerCase()
      .split(",")
      .filter((part) => part !== ""),
  );
  const found = values.filter((one) => wanted.has(one.toLowerCase()));
  if (found.length < wanted.size) {
    refuse("dataTruncated", target, row);
  }
  return found.join(",");
}

function storedBits(value: Value, target: StoreTarget, row: number): Value {
  const number =
    typeof value === "string"
      ? // No text of so many letters fits: these are the digits of a number beyond 63 bits.
        /^\d{20}$/.test(value)
        ? BigInt(value)
        : bytesToInteger(Buffer.from(value))
      : value instanceof Uint8Array
        ? bytesToInteger(value)
        : nearestWhole(value);
  const highest = 2n ** BigInt(target.type.length ?? 1) - 1n;
  if (number > highest || number < 0n) {
    refuse("dataTooLong", target, row);
    return highest;
  }
  return number > largestStored ? longDigits(number) : number;
}

function storedYear(value: Value, target: StoreTarget, row: number): Value {
  const year = Number(asText(value));
  // 0 is a year of its own, but the text '0' is one of two digits.
  const short = asText(value).length <= 2 && year >= 0 && (year > 0 || typeof value === "string");
  const full = short ? year + (year < 70 ? 2000 : 1900) : year;
  if (full !== 0 && !(full >= 1901 && full <= 2155)) {
    refuse("outOfRange", target, row);
    return 0;
  }
  return full;
}

function storedJson(value: Value, { column }: StoreTarget): string {
  const text = asText(value);
  try {
    return formatJson(parseJson(text));
  } catch (error) {
    throw serverError("invalidJson", (error as Error).message, column);
  }
}

/** A TIMESTAMP counts the seconds since 1970 in 31 bits; its zero stands for none. */
function fitsTimestamp(moment: Moment, zone?: string): boolean {
  const seconds = Number(utcMicros(moment, zone ?? ownZone)) / 1e6;
  return moment.month === 0 || (seconds >= 1 && seconds < 2 ** 31);
}

/** The moment that a value tells, as exactly as the type does. */
export function momentFor(value: Value, { name, length = 0 }: ColumnType, zone?: string) {
  const moment = parseMoment(asText(value), false, zone);
  return moment && name !== "date" ? roundMoment(moment, length) : moment;
}

function storedTemporal(value: Value, target: StoreTarget, row: number): Value {
  const { name, length = 0 } = target.type;
  const zone = target.zone?.();
  if (name === "time") {
    const micros = parseDuration(asText(value), zone);
    const isTooLong = micros !== null && (micros > longestDuration || micros < -longestDuration);
    if (micros === null || isTooLong) {
      refuseKind("time", value, target, row);
      if (micros === null) return emptyValue(target.type);
    }
    const unit = 10n ** BigInt(6 - length);
    return formatDuration(((micros + (micros < 0n ? -unit : unit) / 2n) / unit) * unit, length);
  }
  const moment = momentFor(value, target.type, zone);
  const isBeyond = name === "timestamp" && moment !== null && !fitsTimestamp(moment, zone);
  if (!moment || isBeyond || (target.noZeroDates && moment.month === 0)) {
    refuseKind(name === "date" ? "date" : "datetime", value, target, row);
    return emptyValue(target.type);
  }
  return name === "date" ? formatDate(moment) : formatOf(name)(moment, length);
}
