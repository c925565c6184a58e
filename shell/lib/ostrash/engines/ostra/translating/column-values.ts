import { serverError } from "../errors";
import {
  asNumber,
  asTextSql,
  constantText,
  isFreeText,
  isLongDecimal,
  isNumeric,
  isTemporal,
} from "../pieces/comparisons";
import { isStamp, kept, stampNow } from "../pieces/stamps";
import { type Piece, type Translation, types, writeValue } from "../pieces/translation";
import { readExpression } from "../reading/expressions";
import type { Expression } from "../reading/syntax";
import { type ColumnType, familyOf, type Value } from "../types/column-type";
import type { ColumnDefinition } from "../types/definitions";
import { emptyValue, highestInteger, type StoreTarget, storedValue } from "../types/store";
import { expression } from "./expressions";
import { Scope } from "./scope";

/** The value as the file keeps it in the column. */
export function stored(
  t: Translation,
  piece: Piece,
  column: ColumnDefinition,
  row: number,
  noZeroDates?: boolean,
): string {
  return kept(t, fitted(t, piece, column, row, noZeroDates), column.type);
}

/** The value in the form that the column's type asks for. */
export function fitted(
  t: Translation,
  piece: Piece,
  column: ColumnDefinition,
  row: number,
  noZeroDates = t.around.noZeroDates,
): string {
  const target: StoreTarget = {
    type: column.type,
    column: column.name,
    nullable: column.nullable || column.autoIncrement === true,
    strict: t.around.strict && !t.lenient,
    noZeroDates,
    replaceNull: t.lenient,
    warn: t.around.warn,
    zone: () => t.around.zone,
  };
  if (isTemporal(piece.type) && isNumeric(column.type)) {
    const isYear = familyOf(column.type) === "year" && familyOf(piece.type!) !== "time";
    const sql = isYear ? `substr(${piece.sql}, 1, 4)` : asNumber(t, piece);
    return fitted(t, { sql, type: types.bigint }, column, row);
  }
  const isWritten =
    isNumeric(piece.type) && (isFreeText(column.type) || familyOf(column.type) === "bytes");
  if (piece.constant !== undefined) {
    const { constant } = piece;
    const given = isWritten && constant !== null ? constantText(constant, piece) : constant;
    let value: Value;
    try {
      value = storedValue(given, target, row);
    } catch (error) {
      // No row may come to the point of being refused.
      if (!t.changes) throw error;
      return t.call("store", writeValue(given), writeValue(JSON.stringify(target)), String(row));
    }
    return typeof value === "string" || value instanceof Uint8Array
      ? longValue(t, value)
      : writeValue(value);
  }
  const isSame = piece.declared && JSON.stringify(piece.type) === JSON.stringify(column.type);
  const mayBeZero = noZeroDates && isTemporal(column.type) && familyOf(column.type) !== "time";
  if (isSame && target.nullable && !mayBeZero) return piece.sql;
  if (!target.strict) t.note({ warns: true });
  const made = t.call(
    "store",
    isWritten ? asTextSql(t, piece) : piece.sql,
    writeValue(JSON.stringify(target)),
    String(row),
  );
  if (!isSame) {
    const plain = isCheap(piece) && isNumeric(column.type) && plainly(piece, column.type);
    return plain ? `CASE WHEN ${plain.fits} THEN ${plain.value} ELSE ${made} END` : made;
  }
  // Only NULL and the date without a day are still to be refused.
  const isRight = mayBeZero ? `${piece.sql} > '0000-00-01'` : `${piece.sql} NOT NULL`;
  return `CASE WHEN ${isRight} THEN ${piece.sql} ELSE ${made} END`;
}

/** Whether SQL is worked out several times in less time than it takes to call a function. */
const isCheap = ({ effects, isOfRow, sql }: Piece) =>
  isOfRow && sql.length < 200 && !effects?.isSlow;

/** A value in the form of a type, and whether it has it already, where SQLite can tell without a function. */
export function plainly({ sql, type, fraction }: Piece, wanted: ColumnType) {
  const { length = 10, scale = 0, unsigned } = wanted;
  const within = (value: string, lowest: string, highest: string) => ({
    value,
    limited: `max(${lowest}, min(${highest}, ${value}))`,
    fits: `${value} BETWEEN ${lowest} AND ${highest}`,
  });
  if (!type) return undefined;
  const isWhole = familyOf(type) === "integer" && !(type.name === "bigint" && type.unsigned);
  if (isWhole && familyOf(wanted) === "integer") {
    const highest = highestInteger(wanted);
    return within(sql, String(unsigned ? 0n : -highest - 1n), String(highest));
  }
  const areDecimals = [type, wanted].every(
    (one) => familyOf(one) === "decimal" && !isLongDecimal(one),
  );
  if (areDecimals && !unsigned) {
    const digits = fraction ?? type.scale ?? 0;
    const [unit, more] = [`1e${scale}`, `1e${digits - scale}`];
    // As whole numbers halves are exact.
    const rounded = digits > scale ? `round(round(${sql} * 1e${digits}) / ${more}) / ${unit}` : sql;
    const highest = `${"9".repeat(length - scale) || "0"}.${"9".repeat(scale) || "0"}`;
    return within(rounded, `-${highest}`, highest);
  }
  return wanted.name === "varchar" && isFreeText(type)
    ? { value: sql, limited: `substr(${sql}, 1, ${length})`, fits: `length(${sql}) <= ${length}` }
    : undefined;
}

/** Long values travel beside the text. */
function longValue(t: Translation, value: string | Uint8Array): string {
  return value.length > 200 && !t.lasting ? t.bind(value) : writeValue(value);
}

/** What a column gets when the statement says nothing about it. */
export function defaultOf(
  t: Translation,
  column: ColumnDefinition,
  row: number,
  explicit: boolean,
  /** Knows the other columns of the new row. */
  scope = new Scope(),
): string {
  const given = column.default;
  if (column.autoIncrement) return "NULL";
  if (given?.kind === "expression") {
    const node = t.around.parse(given.expression, readExpression);
    const piece = t.hostedBy("table", () =>
      t.inside(given.schema ?? t.currentSchema, given.expression.text, () =>
        expression(t, scope, node),
      ),
    );
    return stored(t, piece, column, row);
  }
  if (given?.kind === "now") {
    if (isStamp(column.type)) return stampNow(t, given.digits);
    const now: Expression = { kind: "call", name: "NOW", arguments: [], start: 0, end: 0 };
    now.arguments.push({ kind: "literal", type: "integer", value: given.digits, start: 0, end: 0 });
    return expression(t, new Scope(), now).sql;
  }
  if (given?.kind === "bits") {
    return stored(t, { sql: "", constant: BigInt(`0b${given.value || "0"}`) }, column, row);
  }
  if (given && isStamp(column.type)) {
    // The definition tells it as the file does.
    const target = { type: column.type, column: column.name, nullable: true, strict: false };
    return writeValue(storedValue(given.value, { ...target, zone: () => t.around.home }, row));
  }
  if (given) return stored(t, { sql: "", constant: given.value }, column, row, false);
  if (column.nullable) return "NULL";
  // A required ENUM begins with its first value.
  if (familyOf(column.type) === "enum") return writeValue(emptyValue(column.type));
  const failure = serverError("noDefault", column.name);
  if ((t.around.strict && !t.lenient) || explicit) throw failure;
  t.around.warn(failure.message, failure.code);
  return writeValue(emptyValue(column.type));
}
