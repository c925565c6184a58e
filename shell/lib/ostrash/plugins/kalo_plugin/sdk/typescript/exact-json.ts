import type { IKaloObjectMetadata } from "./records";

/** JSON as the service speaks it: with every digit, and with tests for null in its filters. */
export const KaloJSON = {
  /** For filters: a field that holds null, or {not: null}, becomes a test. */
  stringify(value: unknown): string {
    return JSON.stringify(value, (name, member: unknown) =>
      name !== "" && isNotNull(member) ? { $notnull: null } : withNulls(name, member),
    );
  },

  parse(text: string, options: IKaloObjectMetadata = {}): unknown {
    const { bigIntKeys = [], fixedPointKeys = [] } = options;
    const keys = [...bigIntKeys, ...fixedPointKeys].map((name) => JSON.stringify(name));
    const pieces: string[] = [];
    let end = 0;
    for (const { index, 0: match, 1: number = "" } of text.matchAll(longNumber)) {
      if (!keys.some((key) => isKeyAt(text, key, index))) continue;
      const start = index + match.length - number.length;
      pieces.push(text.slice(end, start), `"${exactMark}${number}"`);
      end = start + number.length;
    }
    if (end === 0) return parseNoted(text);
    pieces.push(text.slice(end));
    return withExactValues(parseNoted(pieces.join("")), new Set(bigIntKeys));
  },
};

/** For what is stored or handed to a routine: {not: null} may be a value there. */
export function bodyText(value: unknown): string {
  return JSON.stringify(value, function (this: object, name: string, member: unknown) {
    const digits = lostDigits.get(this)?.get(name);
    const isSame = digits !== undefined && Number(digits) === member;
    return isSame ? rawJSON?.(digits) : withNulls(name, member);
  });
}

/**
 * Long integers within JSON columns become plain numbers. What is stored again as it came has their
 * digits all the same, by the record or list that holds them.
 */
const lostDigits = new WeakMap<object, Map<string, string>>();

/** Engines that cannot write digits as they stand don't tell them either. */
const { rawJSON } = JSON as unknown as { rawJSON?: (text: string) => unknown };

function parseNoted(text: string): unknown {
  if (!rawJSON || !/\d{16}/.test(text)) return JSON.parse(text);
  function note(this: object, name: string, value: unknown, { source = "" } = {}): unknown {
    if (typeof value !== "number" || Number.isSafeInteger(value)) return value;
    if (!/^-?\d+$/.test(source)) return value;
    const others = lostDigits.get(this) ?? new Map<string, string>();
    lostDigits.set(this, others.set(name, source));
    return value;
  }
  return JSON.parse(text, note);
}

function isNotNull(value: unknown): boolean {
  return typeof value === "object" && value !== null && "not" in value && value.not === null;
}

function withNulls(name: string, value: unknown): unknown {
  if (value === null && name !== "$null" && name !== "$notnull") return { $null: null };
  return typeof value === "bigint" ? String(value) : value;
}

/**
 * With the colon before it. Up to 15 digits the built-in reader loses none, so that only longer numbers
 * are given to it as marked texts. One with an exponent is left to it.
 */
const longNumber = /:[ \t\r\n]*(-?(?=[\d.]{16})\d+(?:\.\d+)?)(?![\deE.])/g;

/** No service sends it. In JSON it stands as it is. */
const exactMark = "\u{10FFFF}";

/** Whether a colon follows this key. A quote within a text has a backslash before it. */
function isKeyAt(text: string, key: string, colon: number): boolean {
  let end = colon;
  while (text.charCodeAt(end - 1) <= 32) end--;
  const start = end - key.length;
  return text.startsWith(key, start) && text[start - 1] !== "\\";
}

function withExactValues(value: unknown, bigIntKeys: Set<string>): unknown {
  if (Array.isArray(value)) {
    for (const one of value) if (typeof one === "object") withExactValues(one, bigIntKeys);
  } else if (value !== null) {
    const record = value as Record<string, unknown>;
    for (const name in record) {
      const member = record[name];
      if (typeof member === "object") withExactValues(member, bigIntKeys);
      else if (typeof member === "string" && member.startsWith(exactMark)) {
        const digits = member.slice(exactMark.length);
        record[name] = bigIntKeys.has(name) ? integerOf(digits) : decimalOf(digits);
      }
    }
  }
  return value;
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
