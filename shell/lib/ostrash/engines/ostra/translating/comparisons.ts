import type { Value } from "../reading/syntax";
import { type ColumnType, familyOf, isTextual, type TypeFamily } from "../types/column-type";
import { decimalText, exactDigits, floatText, readDecimal, sortKey } from "../types/decimal";
import { asText, bytesToInteger } from "../types/store";
import {
  formatDate,
  formatDuration,
  formatMoment,
  parseDuration,
  parseMoment,
} from "../types/temporal";
import { type Piece, quoteText, type Translation, writeValue } from "./translation";

const numeric = new Set<TypeFamily>(["integer", "decimal", "float", "bit", "year"]);

export function isNumeric(type?: ColumnType): boolean {
  return type !== undefined && numeric.has(familyOf(type));
}

export function isTemporal(type?: ColumnType): boolean {
  return type !== undefined && ["date", "datetime", "time"].includes(familyOf(type));
}

/** Whether texts of the type are compared without regard to case. */
export function ignoresCase(type?: ColumnType): boolean {
  return (
    type !== undefined &&
    isTextual(type) &&
    !/_(bin|cs|as_cs)$/.test(type.collation ?? "") &&
    type.charset !== "binary"
  );
}

/** The piece with the server's way of comparing texts, where SQLite itself finds equal ones. */
export function collated(piece: Piece): string {
  return !piece.column && ignoresCase(piece.type) ? `${piece.sql} COLLATE NOCASE` : piece.sql;
}

/** The piece as something that SQLite sorts in the server's order. */
export function sortable(t: Translation, piece: Piece): string {
  return sortsByItself(piece.type) ? collated(piece) : sortKeyOf(t, piece);
}

/** Enums go by the places of their values, and SQLite cannot compare long decimals. */
export function sortsByItself(type?: ColumnType): boolean {
  return !type || !(type.values || isLongDecimal(type));
}

function sortKeyOf(t: Translation, piece: Piece): string {
  if (piece.type!.values) return asNumber(t, piece);
  return t.call("decimal_key", piece.sql);
}

export function isLongDecimal(type?: ColumnType): boolean {
  return type !== undefined && familyOf(type) === "decimal" && (type.length ?? 10) > exactDigits;
}

/** Reads the number at the start of a text, as the server does when it needs one. */
export function toNumber(value: Value): number | bigint {
  if (value instanceof Uint8Array) {
    const whole = bytesToInteger(value);
    return whole <= BigInt(Number.MAX_SAFE_INTEGER) ? Number(whole) : whole;
  }
  if (typeof value === "string") {
    const text = /^\s*[+-]?(\d+\.?\d*|\.\d+)([eE][+-]?\d+)?/.exec(value)?.[0] ?? "0";
    return /^\s*[+-]?\d{16,}$/.test(text) ? BigInt(text.trim()) : Number(text);
  }
  return value ?? 0;
}

export function asNumber(t: Translation, piece: Piece): string {
  if (isNumeric(piece.type)) return piece.sql;
  if (isTemporal(piece.type)) return t.call("temporal_number", piece.sql);
  if (piece.constant !== undefined && piece.constant !== null) {
    return writeValue(toNumber(piece.constant));
  }
  if (piece.type?.values) {
    return t.call(
      `${piece.type.name}_number`,
      piece.sql,
      quoteText(JSON.stringify(piece.type.values)),
    );
  }
  if (piece.type && familyOf(piece.type) === "json") return t.call("json_scalar", piece.sql);
  return piece.type ? `(${piece.sql} + 0)` : piece.sql;
}

/** Brings both sides of a comparison to what SQLite compares in the server's way. */
export function comparable(
  t: Translation,
  left: Piece,
  right: Piece,
  isOrdered = false,
): [string, string] {
  if (isOrdered) {
    const [place, otherPlace] = [placeIn(left, right), placeIn(right, left)];
    if (place) return [String(place), asNumber(t, right)];
    if (otherPlace) return [asNumber(t, left), String(otherPlace)];
  }
  const [one, other] = [adapted(t, left, right), adapted(t, right, left)];
  // SQLite goes by its rule for the left side, which is none for columns of sub-queries.
  const texts = ignoresCase(left.type) && ignoresCase(right.type) && !left.column;
  return texts ? [`${one} COLLATE NOCASE`, other] : [one, other];
}

/** The place of a constant among the values of an enum. */
function placeIn({ constant }: Piece, { type }: Piece): number | undefined {
  if (type?.name !== "enum" || typeof constant !== "string") return undefined;
  const places = type.values!.map((value) => value.toLowerCase());
  return places.indexOf(constant.toLowerCase()) + 1 || undefined;
}

function adapted(t: Translation, piece: Piece, other: Piece): string {
  if (!piece.type || !other.type) return piece.sql;
  const family = familyOf(piece.type);
  const otherFamily = familyOf(other.type);
  if (family === "json" && otherFamily !== "json") return t.call("json_scalar", piece.sql);
  if (isTemporal(other.type) && piece.constant !== undefined) {
    return asTemporalConstant(piece, family === "datetime" ? piece.type : other.type);
  }
  if (family === "date" && otherFamily === "datetime") return `(${piece.sql} || ' 00:00:00')`;
  if (isLongDecimal(piece.type) || isLongDecimal(other.type)) {
    const isFloating = [piece, other].some(({ type }) => familyOf(type!) === "float");
    return isFloating ? `CAST(${asNumber(t, piece)} AS REAL)` : decimalKey(t, piece);
  }
  if (isNumeric(other.type) && !isNumeric(piece.type)) return asNumber(t, piece);
  if (family === "bytes" && isTextual(other.type) && piece.constant !== undefined) {
    return writeValue(asText(piece.constant));
  }
  if (otherFamily === "bytes" && isTextual(piece.type) && !other.constant) {
    return `CAST(${piece.sql} AS BLOB)`;
  }
  return piece.sql;
}

function decimalKey(t: Translation, piece: Piece): string {
  const known = piece.constant === undefined ? undefined : readDecimal(piece.constant);
  return known ? quoteText(sortKey(known)) : t.call("decimal_key", asNumber(t, piece));
}

function asTemporalConstant({ constant, sql }: Piece, type: ColumnType): string {
  if (constant === null || constant === undefined) return sql;
  const text = asText(constant);
  if (type.name === "time") {
    const micros = parseDuration(text);
    return micros === null ? sql : writeValue(formatDuration(micros, type.length ?? 0));
  }
  const moment = parseMoment(text);
  if (!moment) return sql;
  if (type.name === "date") {
    // A time of day makes the constant differ from every bare date, but not its order.
    const isMidnight = moment.hour + moment.minute + moment.second + moment.micro === 0;
    return writeValue(isMidnight ? formatDate(moment) : formatMoment(moment));
  }
  return writeValue(formatMoment(moment, type.length ?? (moment.micro ? 6 : 0)));
}

/** The piece as the server writes it into a text. */
export function asTextSql(t: Translation, piece: Piece): string {
  const family = piece.type && familyOf(piece.type);
  const { constant } = piece;
  if (constant !== undefined && constant !== null) {
    const isRounded = family === "decimal" && piece.fraction !== undefined;
    if (isRounded) return writeValue(decimalText(constant, piece.type!.scale ?? 0));
    return writeValue(family === "float" ? floatText(Number(constant)) : asText(constant));
  }
  if (family === "float") return t.call("number_text", piece.sql);
  // Whole numbers beyond 64 bits are kept with zeros in front.
  if (family === "decimal" || piece.type?.unsigned) {
    return t.call("decimal_text", piece.sql, String(piece.type!.scale ?? 0));
  }
  return family === "integer" ? `CAST(${piece.sql} AS TEXT)` : piece.sql;
}
