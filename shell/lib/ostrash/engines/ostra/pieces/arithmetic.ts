import { serverError } from "../errors";
import { type ColumnType, familyOf, type Value } from "../types/column-type";
import {
  type Decimal,
  exactDigits,
  isTooLong,
  operations,
  packed,
  readDecimal,
  rounded,
  wholeDigits,
  writeDecimal,
} from "../types/decimal";
import { asNumber, certainNumber, isBytes } from "./comparisons";
import {
  decimalType,
  type Piece,
  quoteText,
  type Translation,
  types,
  writeValue,
} from "./translation";
import { isWhole, numberType } from "./value-types";

interface Operand {
  sql: string;
  type: ColumnType;
  /** The most digits in front of the point. */
  digits: number;
  /** The most digits behind it. */
  fraction: number;
  constant?: Decimal;
}

const integerDigits: Record<string, number> = {
  tinyint: 3,
  smallint: 5,
  mediumint: 8,
  int: 10,
  year: 4,
  date: 8,
  time: 7,
  datetime: 14,
  timestamp: 14,
};

function operand(t: Translation, piece: Piece): Operand {
  const type = numberType(piece.type);
  const isKnown = piece.constant !== undefined && piece.constant !== null && isExact(type);
  const constant = isKnown ? readDecimal(piece.constant!) : undefined;
  const declared =
    familyOf(type) === "decimal"
      ? (type.length ?? 10) - (piece.fraction ?? type.scale ?? 0)
      : (integerDigits[piece.type?.name ?? ""] ?? 20);
  const digits = constant ? wholeDigits(constant) : (piece.digits ?? declared);
  const fraction = piece.fraction ?? type.scale ?? 0;
  return { sql: certainNumber(t, piece), type, digits, fraction, constant };
}

const isExact = (type: ColumnType) => familyOf(type) !== "float";
const scaleOf = ({ type }: Operand) => (familyOf(type) === "decimal" ? (type.scale ?? 0) : 0);

/** Works out two values joined by an operator, exactly unless one of them is a float. */
export function calculate(t: Translation, operator: string, left: Piece, right: Piece): Piece {
  const mark = operator === "MOD" ? "%" : operator;
  if (["&", "|", "^", "<<", ">>"].includes(mark)) return joinedBits(t, mark, left, right);
  const one = operand(t, left);
  const other = ["/", "%", "DIV"].includes(mark)
    ? divisor(t, operand(t, right))
    : operand(t, right);
  if (mark === "DIV") return wholeResult(t, mark, one, other);
  if (!isExact(one.type) || !isExact(other.type)) return floating(t, mark, one, other);
  const whole = mark !== "/" && isWhole(one.type) && isWhole(other.type);
  return whole ? wholeResult(t, mark, one, other) : decimalResult(t, mark, one, other);
}

/** Bytes are joined as such, unless all that is known of them are literals: those are numbers. */
function joinedBits(t: Translation, mark: string, left: Piece, right: Piece): Piece {
  const isShift = mark === "<<" || mark === ">>";
  const pieces = isShift ? [left] : [left, right];
  const areBytes =
    pieces.every(({ type, constant }) => isBytes(type) || constant === null) &&
    pieces.some(({ constant }) => constant === undefined);
  return areBytes
    ? {
        sql: t.call(
          "bits_of_bytes",
          quoteText(mark),
          left.sql,
          isShift ? asNumber(t, right) : right.sql,
        ),
        type: types.bytes,
      }
    : {
        sql: t.call("bits", quoteText(mark), asNumber(t, left), asNumber(t, right)),
        type: types.unsigned,
      };
}

/** A change can be told to fail where a query would answer NULL. */
function divisor(t: Translation, other: Operand): Operand {
  const isChecked = t.changes && !t.lenient && t.around.noZeroDivisors;
  return !isChecked || other.constant?.units
    ? other
    : { ...other, sql: t.call("divisor", other.sql), constant: undefined };
}

function floating(t: Translation, mark: string, one: Operand, other: Operand): Piece {
  switch (mark) {
    case "/":
      return { sql: `(${one.sql} * 1.0 / ${other.sql})`, type: types.double };
    case "%":
      return { sql: t.call("float_remainder", one.sql, other.sql), type: types.double };
    default:
      return { sql: `(${one.sql} * 1.0 ${mark} ${other.sql})`, type: types.double };
  }
}

const resultDigits: Record<string, (one: Operand, other: Operand) => number> = {
  "*": (one, other) => one.digits + other.digits,
  "/": (one, other) => one.digits + scaleOf(other),
  DIV: (one, other) => one.digits + scaleOf(other),
  "%": (one, other) => Math.min(one.digits, other.digits),
};

const digitsOf = (mark: string, one: Operand, other: Operand) =>
  resultDigits[mark]?.(one, other) ?? Math.max(one.digits, other.digits) + 1;

function wholeResult(t: Translation, mark: string, one: Operand, other: Operand): Piece {
  const isUnsigned = Boolean(one.type.unsigned || (mark !== "%" && other.type.unsigned));
  const type = isUnsigned ? types.unsigned : types.bigint;
  const digits = digitsOf(mark, one, other);
  if (one.constant && other.constant) {
    const value = calculateWhole(mark, one.constant, other.constant, isUnsigned);
    return { sql: writeValue(value), type, constant: value };
  }
  const isPositive = ({ type, constant }: Operand) =>
    type.unsigned || (constant !== undefined && constant.units >= 0n);
  const isFraction = mark === "DIV" && !(isWhole(one.type) && isWhole(other.type));
  const fits =
    !isFraction &&
    Math.max(digits, one.digits, other.digits) <= 18 &&
    scaleOf(one) + scaleOf(other) === 0 &&
    (!isUnsigned || (mark !== "-" && isPositive(one) && isPositive(other)));
  const sql = fits
    ? `(${one.sql} ${mark === "DIV" ? "/" : mark} ${other.sql})`
    : t.call("calculate_whole", quoteText(mark), one.sql, other.sql, String(Number(isUnsigned)));
  return { sql, type, digits };
}

export const longestFraction = 30;

/** Digits behind the point that a quotient has beyond those of what is divided. */
export const quotientDigits = (t: Translation) =>
  Number(t.around.setting("", "div_precision_increment"));

/** Quotients are worked out in groups of nine digits, and rounded only when they are shown. */
function fractionOf(mark: string, one: Operand, other: Operand, more: number): number {
  if (mark === "*") return one.fraction + other.fraction;
  if (mark !== "/") return Math.max(one.fraction, other.fraction);
  const inGroups = (digits: number) => Math.ceil(digits / 9) * 9;
  const [a, b] = [inGroups(one.fraction), inGroups(other.fraction)];
  const missing = Math.max(0, more - (a - one.fraction) - (b - other.fraction));
  return inGroups(a + b + missing);
}

function decimalResult(t: Translation, mark: string, one: Operand, other: Operand): Piece {
  const [a, b] = [scaleOf(one), scaleOf(other)];
  const more = quotientDigits(t);
  const scale = mark === "/" ? a + more : mark === "*" ? a + b : Math.max(a, b);
  const fraction = Math.min(longestFraction, fractionOf(mark, one, other, more));
  // Sums take shorter decimals to have no other digits than their type shows, and a quotient has more.
  const typeOf = (length: number) =>
    decimalType(fraction > scale ? Math.max(length, exactDigits) : length, scale);
  const type = typeOf(digitsOf(mark, one, other) + fraction);
  if (one.constant && other.constant) {
    const value = calculateDecimal(mark, one.constant, other.constant, fraction);
    if (!value) return { sql: "NULL", type, constant: null };
    const known = decimalConstant(writeDecimal(value));
    return { ...known, type: typeOf(known.type!.length!), fraction };
  }
  // SQLite's own numbers are exact up to this length once they are rounded again.
  const fits = type.length! <= exactDigits && ["+", "-", "*"].includes(mark);
  const sql = fits
    ? // SQLite is quick to round to whole numbers alone.
      `(round((${one.sql} ${mark} ${other.sql}) * 1e${fraction}) / 1e${fraction})`
    : t.call("calculate_decimal", quoteText(mark), one.sql, other.sql, String(fraction));
  return { sql, type, fraction };
}

/** A decimal that is known before the statement runs. */
export function decimalConstant(text: string): Piece {
  const [whole, fraction = ""] = text.replace("-", "").split(".");
  const length = whole.replace(/^0+(?=\d)/, "").length + fraction.length;
  return {
    sql: length <= exactDigits ? text : quoteText(text),
    type: decimalType(length, fraction.length),
    constant: text,
  };
}

export function calculateWhole(
  mark: string,
  one: Decimal,
  other: Decimal,
  isUnsigned: boolean,
): Value {
  const result = operations[mark](one, other, 0);
  if (!result) return null;
  // A variable can hold a fraction where a whole number was expected.
  if (result.scale > 0) return packed(result);
  const { units } = result;
  const fits = isUnsigned ? BigInt.asUintN(64, units) : BigInt.asIntN(64, units);
  if (units !== fits) {
    throw outOfRange(isUnsigned ? "BIGINT UNSIGNED" : "BIGINT", mark, one, other);
  }
  return Number.isSafeInteger(Number(units)) ? Number(units) : units;
}

export function calculateDecimal(
  mark: string,
  one: Decimal,
  other: Decimal,
  scale: number,
): Decimal | undefined {
  const result = operations[mark](one, other, scale);
  const value = result && rounded(result, scale);
  if (value && isTooLong(value)) throw outOfRange("DECIMAL", mark, one, other);
  return value;
}

function outOfRange(type: string, mark: string, one: Decimal, other: Decimal) {
  return serverError(
    "outOfRangeResult",
    type,
    `(${writeDecimal(one)} ${mark} ${writeDecimal(other)})`,
  );
}
