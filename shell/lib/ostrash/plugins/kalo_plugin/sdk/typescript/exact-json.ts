import * as ExactJson from "../../../../../../../protocol/exact-json";
import type { IKaloObjectMetadata } from "./records";

/** JSON as the service speaks it: with every digit, and with tests for null in its filters. */
export const KaloJSON = {
  /** For filters: a field that holds null, or {not: null}, becomes a test. */
  stringify(value: unknown): string {
    const replace = (member: unknown, name: string) =>
      name !== "" && isNotNull(member) ? { $notnull: null } : withNulls(member, name);
    return ExactJson.writeJson(value, { replace });
  },

  parse(text: string, options: IKaloObjectMetadata = {}): unknown {
    // The built-in reader loses nothing of shorter numbers, but the zeros at their end.
    if (!/[\d.]{16}|\.\d*0(?!\d)/.test(text)) return JSON.parse(text);
    const { bigIntKeys = [], fixedPointKeys = [] } = options;
    return ExactJson.readExactly(text, (digits, name, holder) => {
      if (/e/i.test(digits)) return Number(digits);
      if (bigIntKeys.includes(name)) return integerOf(digits);
      if (fixedPointKeys.includes(name)) return decimalOf(digits);
      return notedNumber(digits, name, holder);
    });
  },
};

/** For what is stored or handed to a routine: {not: null} may be a value there. */
export function bodyText(value: unknown): string {
  const replace = (member: unknown, name: string, holder?: object) => {
    const digits = holder && lostDigits.get(holder)?.get(name);
    const isSame = digits !== undefined && Number(digits) === member;
    return isSame ? new ExactJson.RawJson(digits) : withNulls(member, name);
  };
  return ExactJson.writeJson(value, { replace });
}

/**
 * Long numbers within JSON columns become plain ones. What is stored again as it came has their digits all
 * the same, by the record or list that holds them.
 */
const lostDigits = new WeakMap<object, Map<string, string>>();

function notedNumber(digits: string, name: string, holder?: object): number {
  const number = Number(digits);
  if (!holder || String(number) === digits) return number;
  const others = lostDigits.get(holder) ?? new Map<string, string>();
  lostDigits.set(holder, others.set(Array.isArray(holder) ? String(holder.length) : name, digits));
  return number;
}

function isNotNull(value: unknown): boolean {
  return typeof value === "object" && value !== null && "not" in value && value.not === null;
}

function withNulls(value: unknown, name: string): unknown {
  if (value === null && name !== "$null" && name !== "$notnull") return { $null: null };
  return typeof value === "bigint" ? String(value) : value;
}

function integerOf(digits: string): unknown {
  // A fraction is no integer: the plain number says it best.
  if (digits.includes(".")) return Number(digits);
  const value = BigInt(digits);
  return Number.isSafeInteger(Number(value)) ? Number(value) : value;
}

function decimalOf(digits: string): unknown {
  const text = digits.includes(".") ? digits.replace(/\.?0+$/, "") : digits;
  const number = Number(text);
  return number.toFixed(text.split(".")[1]?.length ?? 0) === text ? number : text;
}
