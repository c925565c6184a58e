import { isNumericValue, toNumericValue } from "../../../base";
import type { ColumnKind } from "../../../controls/column-kinds";

/** Sorts as databases do: NULL first, then numbers, then texts. */
export function compareValues(a: unknown, b: unknown, kind: ColumnKind): number {
  const first = orderOf(a, kind);
  const second = orderOf(b, kind);
  if (typeof first === "string" && typeof second === "string") {
    return texts.compare(first, second);
  }
  const ranks = rankOf(first) - rankOf(second);
  // A difference would lose the last digits of big numbers.
  const order = ranks || Number(first! > second!) - Number(first! < second!);
  return order === 0 && isLongDecimal(a) && isLongDecimal(b) ? compareDigits(a, b) : order;
}

/** Of more digits than a number can tell apart. */
const isLongDecimal = (value: unknown): value is string =>
  typeof value === "string" && value.length > 15 && /^-?\d+\.\d+$/.test(value);

function compareDigits(a: string, b: string): number {
  const length = Math.max(a.length, b.length);
  const scaled = [a, b].map((text) => {
    const [whole, fraction] = text.split(".");
    return BigInt(whole + fraction.padEnd(length, "0"));
  });
  return Number(scaled[0] > scaled[1]) - Number(scaled[0] < scaled[1]);
}

const texts = new Intl.Collator();

const rankOf = (value?: number | bigint | string) => {
  if (value === undefined) return 0;
  return typeof value === "string" ? 2 : 1;
};

function orderOf(value: unknown, kind: ColumnKind): number | bigint | string | undefined {
  if (value === null || value === undefined) return undefined;
  if (isNumericValue(value)) return value;
  if (typeof value === "boolean") return Number(value);
  // Bytes that are shown as a picture are all the same.
  if (typeof value === "object") return "";
  const text = String(value);
  switch (kind) {
    case "integer":
    case "number":
    case "year":
    case "boolean":
      return toNumericValue(text, true) ?? text;
    case "binary":
      return atob(text);
    case "time":
      return secondsOf(text) ?? text;
    default:
      return text;
  }
}

/** Of a span of time, which can be negative and longer than a day. */
function secondsOf(text: string): number | undefined {
  const [, sign, hours, minutes, seconds] = /^(-?)(\d+):(\d\d):(\d\d(?:\.\d+)?)$/.exec(text) ?? [];
  if (hours === undefined) return undefined;
  const length = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
  return sign ? -length : length;
}
