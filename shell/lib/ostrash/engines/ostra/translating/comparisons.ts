import type { Value } from "../reading/syntax";
import { type ColumnType, familyOf, isTextual, type TypeFamily } from "../types/column-type";
import { asText, bytesToInteger } from "../types/store";
import {
  formatDate,
  formatDuration,
  formatMoment,
  parseDuration,
  parseMoment,
} from "../types/temporal";
import { type Piece, type Translation, writeValue } from "./translation";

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

/** The piece with the server's way of comparing texts, for sorting, grouping and comparing. */
export function collated(piece: Piece): string {
  return !piece.column && ignoresCase(piece.type) && piece.constant === undefined
    ? `${piece.sql} COLLATE NOCASE`
    : piece.sql;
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
  if (piece.constant !== undefined && piece.constant !== null) {
    return writeValue(toNumber(piece.constant));
  }
  if (piece.type && familyOf(piece.type) === "json") return t.call("json_scalar", piece.sql);
  if (isTemporal(piece.type)) return t.call("temporal_number", piece.sql);
  return !piece.type || isNumeric(piece.type) ? piece.sql : `(${piece.sql} + 0)`;
}

/** Brings both sides of a comparison to what SQLite compares in the server's way. */
export function comparable(t: Translation, left: Piece, right: Piece): [string, string] {
  const [one, other] = [adapted(t, left, right), adapted(t, right, left)];
  const texts = ignoresCase(left.type) && ignoresCase(right.type) && !left.column && !right.column;
  return texts ? [`${one} COLLATE NOCASE`, other] : [one, other];
}

function adapted(t: Translation, piece: Piece, other: Piece): string {
  if (!piece.type || !other.type) return piece.sql;
  const family = familyOf(piece.type);
  const otherFamily = familyOf(other.type);
  if (family === "json" && otherFamily !== "json") return t.call("json_scalar", piece.sql);
  if (isTemporal(other.type) && piece.constant !== undefined) {
    return asTemporalConstant(piece, other.type);
  }
  if (family === "date" && otherFamily === "datetime") return `(${piece.sql} || ' 00:00:00')`;
  if (isNumeric(other.type) && !isNumeric(piece.type)) return asNumber(t, piece);
  if (family === "bytes" && isTextual(other.type)) {
    return piece.constant !== undefined
      ? writeValue(asText(piece.constant))
      : `CAST(${piece.sql} AS TEXT)`;
  }
  if (otherFamily === "bytes" && isTextual(piece.type) && !other.constant) {
    return `CAST(${piece.sql} AS BLOB)`;
  }
  if (
    family === "decimal" &&
    !piece.column &&
    piece.constant === undefined &&
    piece.type.scale !== undefined
  ) {
    return `round(${piece.sql}, ${piece.type.scale})`;
  }
  return piece.sql;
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
  if (piece.constant !== undefined && piece.constant !== null) {
    return writeValue(asText(piece.constant));
  }
  const family = piece.type && familyOf(piece.type);
  if (family === "decimal") {
    return t.call("decimal_text", piece.sql, String(piece.type!.scale ?? 0));
  }
  if (family === "float") return t.call("number_text", piece.sql);
  return piece.sql;
}
