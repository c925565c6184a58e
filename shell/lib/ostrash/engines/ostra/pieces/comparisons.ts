import { isUtf8 } from "node:buffer";
import { serverError } from "../errors";
import {
  type ColumnType,
  familyOf,
  filledLength,
  isTextual,
  type TypeFamily,
  type Value,
} from "../types/column-type";
import { decimalText, exactDigits, floatText, readDecimal, sortKey } from "../types/decimal";
import { asText, bytesToInteger } from "../types/store";
import {
  formatDate,
  formatDuration,
  formatMoment,
  formatOf,
  movedStamp,
  parseDuration,
  parseMoment,
} from "../types/temporal";
import { kept as inFile, isStamp, readable } from "./stamps";
import { type Piece, quoteText, type Translation, writeValue } from "./translation";

const numeric = new Set<TypeFamily>(["integer", "decimal", "float", "bit", "year"]);

export function isNumeric(type?: ColumnType): boolean {
  return type !== undefined && numeric.has(familyOf(type));
}

export function isTemporal(type?: ColumnType): boolean {
  return type !== undefined && ["date", "datetime", "time"].includes(familyOf(type));
}

/** A text of any content: those of enums and sets have numbers of their own. */
export function isFreeText(type?: ColumnType): boolean {
  return type !== undefined && isTextual(type) && !type.values;
}

export function isBytes(type?: ColumnType): boolean {
  return type !== undefined && ["bytes", "spatial", "vector"].includes(familyOf(type));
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

/** Whether texts of the type differ when letters do so in case alone. */
export function tellsCase(type?: ColumnType): boolean {
  return type !== undefined && isTextual(type) && !ignoresCase(type);
}

/** The piece with the server's way of comparing texts, where SQLite itself finds equal ones. */
export function collated({ sql, type, column }: Piece): string {
  if (column) return sql;
  if (ignoresCase(type)) return `${sql} COLLATE NOCASE`;
  // SQLite would go by what an argument of a function is told.
  return tellsCase(type) ? `${sql} COLLATE BINARY` : sql;
}

/** The piece as something that SQLite sorts in the server's order. */
export function sortable(t: Translation, piece: Piece): string {
  // Moments have one order by all clocks.
  if (piece.kept !== undefined) return piece.kept;
  return sortsByItself(piece.type) ? collated(piece) : sortKeyOf(t, piece);
}

/** Enums go by the places of their values; long decimals, times and documents are kept as texts. */
export function sortsByItself(type?: ColumnType): boolean {
  return !type || !(type.values || isLongDecimal(type) || isTime(type) || isJson(type));
}

function sortKeyOf(t: Translation, piece: Piece): string {
  if (isJson(piece.type)) return t.call("json_key", piece.sql);
  return isLongDecimal(piece.type) ? t.call("decimal_key", piece.sql) : asNumber(t, piece);
}

/** Finds the value of a sort key again; undefined for types whose values are their own keys. */
export function keyReader(
  t: Translation,
  type: ColumnType | undefined,
): ((key: string) => string) | undefined {
  if (isLongDecimal(type)) return (key) => t.call("decimal_from_key", key);
  if (isJson(type)) return (key) => t.call("json_from_key", key);
  const digits = String(type?.length ?? 0);
  return isTime(type) ? (key) => t.call("time_from_number", key, digits) : undefined;
}

const isTime = (type?: ColumnType) => type?.name === "time";
const isJson = (type?: ColumnType) => type?.name === "json";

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

/** The same to reckon with: a strict change refuses a text without a number, as in SET name = name || '!'. */
export function certainNumber(t: Translation, piece: Piece): string {
  return t.isStrictChange && isFreeText(piece.type)
    ? `(${t.call("certain_number", piece.sql)} + 0)`
    : asNumber(t, piece);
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
  if (isJson(left.type) && isJson(right.type)) {
    const key = isOrdered ? "json_key" : "json_order";
    return [t.call(key, left.sql), t.call(key, right.sql)];
  }
  if (isTemporal(left.type) && isTemporal(right.type) && isTime(left.type) !== isTime(right.type)) {
    const type: ColumnType = { name: "datetime" };
    return [unified(t, left, type), unified(t, right, type)];
  }
  const found = keptBeside(t, left, right) ?? keptBeside(t, right, left)?.reverse();
  if (found) return found as [string, string];
  // Of two columns, that on the left can be found by its key.
  const beside = left.column ? { ...right, column: false } : right;
  const [one, other] = [adapted(t, left, beside), adapted(t, beside, left)];
  if (left.type && right.type && isTextual(left.type) && isTextual(right.type)) {
    const both = ignoresCase(left.type) && ignoresCase(right.type);
    // SQLite goes by the column on the left, and has no rule for those of sub-queries.
    const isKnown = left.column && ignoresCase(left.type) === both;
    return [isKnown ? one : `${one} COLLATE ${both ? "NOCASE" : "BINARY"}`, other];
  }
  const isClock = isTime(left.type) || isTime(right.type);
  return isOrdered && isClock && !isLongDecimal(left.type) && !isLongDecimal(right.type)
    ? [t.call("temporal_number", one), t.call("temporal_number", other)]
    : [one, other];
}

/** Whether two values are told apart as larger and smaller, not only as equal and different. */
export const asksForOrder = (operator: string) => /^[<>]=?$/.test(operator);

/** The comparison of two values, in as many ways as it takes to find each column by its key. */
export function comparison(t: Translation, operator: string, left: Piece, right: Piece): string {
  const isOrdered = asksForOrder(operator);
  const sides = [left, right];
  const areMoments = sides.every((one) => isBare(one) && isTemporal(one.type));
  const forms = areMoments
    ? [comparable(t, right, left, isOrdered).reverse()]
    : isOrdered || operator === "<>"
      ? []
      : [sides, sides.toReversed()].flatMap(([column, other]) => roughForm(column, other));
  const tests = [...forms, comparable(t, left, right, isOrdered)].map((form) =>
    form.join(` ${operator} `),
  );
  return `(${[...new Set(tests)].join(" AND ")})`;
}

/** A column and one of another type, so that the first is found by its key and nothing equal is lost. */
function roughForm(column: Piece, { column: isColumn, effects, sql, type }: Piece): string[][] {
  const own = column.type;
  // COLLATE can stand behind anything, and what has to be worked out must not be so twice.
  const isPlain = isColumn && !effects?.isSlow;
  if (!isBare(column) || !isPlain || !own || !type) return [];
  if (ignoresCase(own) && tellsCase(type)) return [[column.sql, `${sql} COLLATE NOCASE`]];
  // In the file it has no type, and SQLite would bring it to that of the other.
  const isUntyped = isLongInteger(own) && familyOf(type) === "integer" && !isLongInteger(type);
  if (isUntyped) return [[column.sql, `+${sql}`]];
  if (isLongDecimal(own) || isLongInteger(own) || !isLongDecimal(type)) return [];
  const kept = { decimal: "REAL", integer: "INTEGER" }[familyOf(own) as string];
  return kept ? [[column.sql, `CAST(${sql} AS ${kept})`]] : [];
}

const isLongInteger = ({ name, unsigned }: ColumnType) => name === "bigint" && unsigned === true;

/** A column as its file holds it. */
export const isBare = ({ column, kept, sql }: Piece) =>
  column && kept === undefined && sql.endsWith('"');

/** A TIMESTAMP column and what it is compared with as the file holds them, for the sake of its keys. */
function keptBeside(t: Translation, stamp: Piece, other: Piece): string[] | undefined {
  if (stamp.kept === undefined) return undefined;
  if (other.kept !== undefined) {
    return stamp.type!.length === other.type!.length ? [stamp.kept, other.kept] : undefined;
  }
  if (t.lasting) return undefined;
  if (other.constant == null) {
    // Sub-queries tell TIMESTAMPs as the session sees them.
    const isSame = isStamp(other.type) && stamp.type!.length === other.type!.length;
    return isSame ? [stamp.kept, inFile(t, other.sql, other.type!)] : undefined;
  }
  const { home, zone } = t.around;
  const text = temporalText(asText(other.constant), stamp.type!, zone);
  const moved = text && movedStamp(text, zone, home);
  // The session's clock may leave this time out, and then nothing is equal to it.
  const isThere = moved && movedStamp(moved, home, zone) === text;
  return isThere ? [stamp.kept, quoteText(moved)] : undefined;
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
  if (family === "json" && otherFamily !== "json") {
    return t.call("json_compared", piece.sql, String(Number(isNumeric(other.type))));
  }
  if (isShortColumn(piece, other)) return piece.sql;
  if (isTemporal(other.type) && piece.constant !== undefined) {
    const isLonger = family === "datetime" && otherFamily === "date" && !other.column;
    const wanted = isLonger ? piece.type : other.type;
    return temporalConstant(t, piece, wanted) ?? sortedText(piece, wanted);
  }
  if (isTemporal(other.type)) {
    if (isShortColumn(other, piece)) return withoutZeros(piece, other.type);
    if (isTemporal(piece.type)) return lengthened(piece, other.type);
    const { name, length = 0 } = other.type;
    if (isFreeText(piece.type)) {
      return t.call("temporal_text", piece.sql, quoteText(name), String(length));
    }
  }
  if (isLongDecimal(piece.type) || isLongDecimal(other.type)) {
    // Documents tell their numbers as such, and no keys.
    const isFloating = [family, otherFamily].some((one) => one === "float" || one === "json");
    if (!isFloating) return decimalKey(t, piece);
    return family === "float" ? piece.sql : `CAST(${asNumber(t, piece)} AS REAL)`;
  }
  const isDateOfNumber =
    isTemporal(piece.type) && temporalConstant(t, other, piece.type) !== undefined;
  if (isNumeric(other.type) && !isNumeric(piece.type) && !isDateOfNumber) {
    // Whole numbers beyond 64 bits are kept as texts of one length, which SQLite cannot make.
    const isLong = other.type.unsigned && other.type.name === "bigint" && isFreeText(piece.type);
    return isLong && piece.constant === undefined
      ? t.call("text_number", piece.sql)
      : asNumber(t, piece);
  }
  // Whole numbers beyond 64 bits are texts, which SQLite takes for larger than any float.
  if (otherFamily === "float" && piece.type.unsigned) return `CAST(${piece.sql} AS REAL)`;
  if (family === "bytes" && isTextual(other.type) && piece.constant !== undefined) {
    const { constant } = piece;
    return writeValue(
      constant instanceof Uint8Array && isUtf8(constant) ? asText(constant) : constant,
    );
  }
  if (otherFamily === "bytes" && isTextual(piece.type) && !other.constant) {
    return `CAST(${piece.sql} AS BLOB)`;
  }
  return piece.sql;
}

/** A constant that is no date, if it has a place among them: '31.1.2024' would come behind them all. */
function sortedText({ constant, sql, type }: Piece, { name }: ColumnType): string {
  const text = asText(constant ?? "");
  // An empty text is meant as none, and '2024-02-31' stands where it should.
  const isSorted = name === "time" || /^(\d{4}(-\d\d.*)?)?$/.test(text);
  if (isSorted || !isFreeText(type)) return sql;
  throw serverError("incorrectLiteral", name.toUpperCase(), text);
}

/** A key finds the moments of a column as they are kept, though others tell theirs more exactly. */
function isShortColumn({ column, type }: Piece, other: Piece): boolean {
  const isBesideMoment = other.type !== undefined && familyOf(other.type) === "datetime";
  if (!column || !type || other.column || !isBesideMoment) return false;
  return type.name === "date" || (familyOf(type) === "datetime" && !type.length);
}

/** A moment as a shorter type tells it, when only zeros are missing; all others come between two of those. */
function withoutZeros({ sql, type }: Piece, wanted: ColumnType): string {
  const fraction = type?.length ? `.${"0".repeat(type.length)}` : "";
  const zeros = wanted.name === "date" ? ` 00:00:00${fraction}` : fraction;
  return zeros ? `replace(${sql}, '${zeros}', '')` : sql;
}

function decimalKey(t: Translation, piece: Piece): string {
  const known = piece.constant === undefined ? undefined : readDecimal(piece.constant);
  return known ? quoteText(sortKey(known)) : t.call("decimal_key", asNumber(t, piece));
}

/** A date or time with as many digits as another type has, since both are compared as texts. */
function lengthened({ sql, type }: Piece, wanted: ColumnType): string {
  const clock = type!.name === "date" && familyOf(wanted) === "datetime" ? " 00:00:00" : "";
  const digits = type!.length ?? 0;
  const missing = Math.max(0, (wanted.length ?? 0) - digits);
  const fraction = (missing > 0 && digits === 0 ? "." : "") + "0".repeat(missing);
  return clock + fraction ? `(${sql} || '${clock}${fraction}')` : sql;
}

function temporalConstant(
  t: Translation,
  { constant }: Piece,
  type: ColumnType,
): string | undefined {
  const value = constant == null ? undefined : temporalText(asText(constant), type, t.around.zone);
  return value && writeValue(value);
}

/** The text as a column of the type keeps it, if it can be read as a date or time. */
export function temporalText(text: string, type: ColumnType, zone: string): string | undefined {
  if (type.name === "time") {
    const micros = parseDuration(text, zone);
    return micros === null ? undefined : formatDuration(micros, type.length ?? 0);
  }
  const moment = parseMoment(text, false, zone);
  if (!moment) return undefined;
  if (type.name === "date") {
    // A time of day makes the text differ from every bare date, but not its order.
    const isMidnight = moment.hour + moment.minute + moment.second + moment.micro === 0;
    return isMidnight ? formatDate(moment) : formatMoment(moment);
  }
  return formatOf(type.name)(moment, type.length ?? (moment.micro ? 6 : 0));
}

/** A time where a date is wanted is one of today. */
export function today(t: Translation, { sql, type }: Piece): string {
  const date = t.isForLater
    ? t.call("now_at_run", "0", "-1", "0")
    : quoteText(t.around.now.slice(0, 10));
  return t.call("timestamp", date, sql, String(type?.length ?? 0));
}

/** The piece in the form that the common type asks for. */
export function unified(t: Translation, piece: Piece, type?: ColumnType): string {
  if (!type || !piece.type) return piece.sql;
  if (isTextual(type) && !isTextual(piece.type)) return asTextSql(t, piece);
  if (isTemporal(type) && isTemporal(piece.type)) {
    if (!isTime(piece.type) || isTime(type)) {
      return lengthened(isStamp(type) ? piece : { ...piece, sql: readable(piece) }, type);
    }
    return lengthened({ sql: today(t, piece), type: { ...piece.type, name: "datetime" } }, type);
  }
  if (isBytes(type) && !isBytes(piece.type)) return `CAST(${asTextSql(t, piece)} AS BLOB)`;
  const wanted = familyOf(type);
  if (wanted === "float" && isLongDecimal(piece.type)) return `CAST(${piece.sql} AS REAL)`;
  return wanted === "decimal" && piece.type.name === "bigint"
    ? t.call("decimal_round", piece.sql, "0", "0")
    : piece.sql;
}

/** A constant as the server writes it into a text. */
export function constantText(constant: Value, { type }: Piece): string {
  const family = type && familyOf(type);
  if (family === "decimal") return decimalText(constant, type!.scale ?? 0);
  return family === "float" ? floatText(Number(constant)) : asText(constant);
}

/** The piece as the server writes it into a text. */
export function asTextSql(t: Translation, piece: Piece): string {
  if (isBytes(piece.type)) return piece.sql;
  const family = piece.type && familyOf(piece.type);
  if (piece.constant !== undefined && piece.constant !== null) {
    return writeValue(constantText(piece.constant, piece));
  }
  if (family === "float") return t.call("number_text", piece.sql);
  // Whole numbers beyond 64 bits are kept with zeros in front.
  if (family === "decimal" || piece.type?.unsigned) {
    const { scale = 0 } = piece.type!;
    const length = filledLength(piece.type!);
    return t.call("decimal_text", piece.sql, String(scale), ...(length ? [String(length)] : []));
  }
  return family === "integer" ? `CAST(${piece.sql} AS TEXT)` : readable(piece);
}
