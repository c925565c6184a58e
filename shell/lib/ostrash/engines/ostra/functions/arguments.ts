import { toNumber } from "../pieces/comparisons";
import type { Value } from "../types/column-type";
import { nearestWhole } from "../types/decimal";
import { asText } from "../types/store";
import { formatMoment, parseMoment } from "../types/temporal";

/**
 * What a function wants an argument to be. "letters" are those of a text; where one of the arguments is
 * binary, they are the bytes of all of them, and what comes of them are bytes again. A "moment" that names
 * its own zone is told by the session's clock. So is a "date", and a strict change refuses a text that is
 * neither that nor a time, instead of storing NULL.
 */
export type Kind =
  "any" | "date" | "moment" | "text" | "letters" | "bytes" | "number" | "whole" | "bits";

/** What names its own zone, as the session's clock tells it. */
function momentHere(value: Value, zone?: () => string): Value {
  const isElsewhere = typeof value === "string" && /(Z|[+-]\d\d:\d\d)$/.test(value);
  const moment = isElsewhere && parseMoment(value, false, zone?.());
  return moment ? formatMoment(moment) : value;
}

/** Turns any value but NULL into one of a kind, so that no function meets anything else. */
export const convert: Record<Kind, (value: Value, zone?: () => string) => Value> = {
  any: (value) => value,
  date: momentHere,
  moment: momentHere,
  text: asText,
  letters: asText,
  bytes: (value) => (value instanceof Uint8Array ? value : Buffer.from(asText(value))),
  number: (value) => (typeof value === "number" ? value : Number(toNumber(value))),
  whole: (value) => {
    if (Number.isSafeInteger(value)) return value || 0;
    const whole = Number(toWhole(value));
    return Math.max(-Number.MAX_SAFE_INTEGER, Math.min(Number.MAX_SAFE_INTEGER, whole));
  },
  bits: (value) => BigInt.asUintN(64, toWhole(value)),
};

/** Numbers are rounded, half away from zero; a text counts as far as its first digits go. */
export function toWhole(value: Value): bigint {
  const isLongDecimal = typeof value === "string" && /^-?\d+\.\d+$/.test(value);
  return nearestWhole(typeof value === "number" || isLongDecimal ? value : toNumber(value));
}

export const kindOf = (takes: Kind | Kind[] | undefined, index: number): Kind =>
  Array.isArray(takes) ? takes[Math.min(index, takes.length - 1)] : (takes ?? "any");
