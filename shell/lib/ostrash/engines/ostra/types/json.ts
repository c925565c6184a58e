import { isUtf8 } from "node:buffer";
import { RawJson, readExactly, writeJson } from "../../../../../../protocol/exact-json";

export type Json =
  null | boolean | number | bigint | string | Fraction | Json[] | { [key: string]: Json };

/** A number with a fraction of which a float would lose digits: 1.0, 24.90 or 12345678901234567.25. */
export class Fraction extends RawJson {}

/** Whether a float would lose digits that count. */
const isTooLong = (digits: string) =>
  digits.replace(/^[-0.]+|\./g, "").length > 15 && String(Number(digits)) !== digits;

/** Reads JSON without losing digits. */
export const parseJson = (text: string): Json =>
  /[\d.]{16}|\.\d*0(?!\d)|\de\+?\d{3}/i.test(text) ? readExactly(text, numberOf) : JSON.parse(text);

function numberOf(digits: string): Json {
  if (/^-?\d{16,}$/.test(digits)) return BigInt(digits);
  if (Math.abs(Number(digits)) === Number.POSITIVE_INFINITY) {
    throw new SyntaxError("Number too big to be stored in double.");
  }
  const isExact = !/^-?\d+\.\d+$/.test(digits) || !(digits.endsWith("0") || isTooLong(digits));
  return isExact ? Number(digits) : new Fraction(digits);
}

const keysOf = (record: object) => sortedKeys(record as { [key: string]: Json });

/** Writes JSON as the server does, with a blank behind each comma and colon. */
export const formatJson = (value: Json) => writeJson(value, { gap: " ", keysOf });

export const prettyJson = (value: Json) => writeJson(value, { indent: "  ", keysOf });

/** The server keeps the shorter keys first. */
export function sortedKeys(value: { [key: string]: Json }): string[] {
  return Object.keys(value).sort(
    (one, other) => one.length - other.length || (one < other ? -1 : one > other ? 1 : 0),
  );
}

/** Begins what stands in a document for bytes that are no text. */
const bytesMark = "base64:type15:";

export function bytesToJson(bytes: Uint8Array): string {
  const text = isUtf8(bytes) ? Buffer.from(bytes).toString() : bytesMark;
  return text.startsWith(bytesMark) ? bytesMark + Buffer.from(bytes).toString("base64") : text;
}

export function bytesOfJson(text: string): Uint8Array {
  const bytes = Buffer.from(text.slice(bytesMark.length), "base64");
  // Anybody may write such a text, also one that stands for no bytes.
  return text === bytesMark + bytes.toString("base64") ? bytes : Buffer.from(text);
}

export function isObject(value: Json | undefined): value is { [key: string]: Json } {
  return isNested(value) && !Array.isArray(value);
}

/** Whether a value holds others. */
export function isNested(value: Json | undefined): value is Json[] | { [key: string]: Json } {
  return value !== null && typeof value === "object" && !(value instanceof Fraction);
}

/** Whether two values are equal, as 1 and 1.0 are. */
export const isSameJson = (one: Json, other: Json) => orderKey(one) === orderKey(other);

interface Place {
  index: number;
  fromEnd: boolean;
}

type SingleStep = { key: string } | Place;

/** A list stands for a range: its first place and its last. */
export type PathStep = SingleStep | [Place, Place] | "*" | "[*]" | "**";

const isSingle = (step: PathStep): step is SingleStep =>
  typeof step === "object" && !Array.isArray(step);

/** Reads a path such as $.items[0].name; undefined when it is none. */
export function parsePath(path: string): PathStep[] | undefined {
  const text = path.trim();
  if (!text.startsWith("$")) return undefined;
  const steps: PathStep[] = [];
  const part =
    /\s*(?:\.\s*(?:(\*)|"((?:[^"\\]|\\.)*)"|([^\s.[\]*"]+))|\[\s*(?:(\*)|((?:last(?:\s*-\s*\d+)?|\d+)(?:\s+to\s+(?:last(?:\s*-\s*\d+)?|\d+))?))\s*\]|(\*\*))/y;
  part.lastIndex = 1;
  while (part.lastIndex < text.length) {
    const match = part.exec(text);
    if (!match) return undefined;
    const [, allKeys, quoted, key, allItems, places, deep] = match;
    if (allKeys) {
      steps.push("*");
    } else if (quoted !== undefined || key !== undefined) {
      steps.push({ key: quoted !== undefined ? JSON.parse(`"${quoted}"`) : key });
    } else if (allItems) {
      steps.push("[*]");
    } else if (deep) {
      steps.push("**");
    } else {
      const [first, last] = places.split(/\s+to\s+/).map((place) => ({
        index: Number(/\d+$/.exec(place)?.[0] ?? 0),
        fromEnd: place.startsWith("last"),
      }));
      steps.push(last ? [first, last] : first);
    }
  }
  return steps;
}

export const findsMany = (steps: PathStep[]) => !steps.every(isSingle);

const indexOf = ({ index, fromEnd }: Place, list: Json[]) =>
  fromEnd ? list.length - 1 - index : index;

const membersOf = (value: Json): Json[] =>
  Array.isArray(value) ? value : isObject(value) ? sortedKeys(value).map((key) => value[key]) : [];

export function findAll(value: Json, steps: PathStep[]): Json[] {
  if (steps.length === 0) return [value];
  const [step, ...rest] = steps;
  if (step === "**") {
    return [...findAll(value, rest), ...membersOf(value).flatMap((child) => findAll(child, steps))];
  }
  if (step === "*") {
    return isObject(value) ? membersOf(value).flatMap((child) => findAll(child, rest)) : [];
  }
  if (step === "[*]") {
    return Array.isArray(value) ? value.flatMap((child) => findAll(child, rest)) : [];
  }
  if (Array.isArray(step)) {
    const list = Array.isArray(value) ? value : [value];
    const [first, last] = step.map((place) => indexOf(place, list));
    return list
      .slice(Math.max(0, first), Math.max(0, last + 1))
      .flatMap((one) => findAll(one, rest));
  }
  const child = childAt(value, step);
  return child === undefined ? [] : findAll(child, rest);
}

function childAt(value: Json, step: SingleStep): Json | undefined {
  if ("key" in step) {
    return isObject(value) && Object.hasOwn(value, step.key) ? value[step.key] : undefined;
  }
  if (!Array.isArray(value)) {
    // A single value counts as a list of one.
    return step.index === 0 ? value : undefined;
  }
  return value[indexOf(step, value)];
}

/** Puts a value in place, or takes one out, in a copy. `mode` tells which places count. */
export function changeAt(
  root: Json,
  steps: PathStep[],
  mode: "set" | "insert" | "replace" | "remove",
  value?: Json,
): Json {
  const [step, ...rest] = steps;
  if (step === undefined || !isSingle(step)) {
    return mode === "set" || mode === "replace" ? (value as Json) : root;
  }
  const existing = childAt(root, step);
  if (rest.length > 0) {
    return existing === undefined
      ? root
      : placed(root, step, changeAt(existing, rest, mode, value));
  }
  if (mode === "remove") return existing === undefined ? root : removed(root, step);
  if (
    (existing === undefined && mode === "replace") ||
    (existing !== undefined && mode === "insert")
  ) {
    return root;
  }
  return placed(root, step, value as Json);
}

function placed(root: Json, step: SingleStep, value: Json): Json {
  if ("key" in step) return isObject(root) ? { ...root, [step.key]: value } : root;
  if (!Array.isArray(root)) return step.index === 0 ? value : [root, value];
  const index = step.fromEnd ? root.length - 1 - step.index : Math.min(step.index, root.length);
  return root.toSpliced(Math.max(0, index), index < root.length ? 1 : 0, value);
}

function removed(root: Json, step: SingleStep): Json {
  if ("key" in step) {
    const { [step.key]: _, ...rest } = root as { [key: string]: Json };
    return rest;
  }
  const index = step.fromEnd ? (root as Json[]).length - 1 - step.index : step.index;
  return Array.isArray(root) ? root.toSpliced(index, 1) : root;
}

export function contains(target: Json, candidate: Json): boolean {
  if (Array.isArray(target)) {
    const wanted = Array.isArray(candidate) ? candidate : [candidate];
    return wanted.every((one) => target.some((item) => contains(item, one)));
  }
  if (isObject(target)) {
    return (
      isObject(candidate) &&
      Object.entries(candidate).every(
        ([key, value]) => Object.hasOwn(target, key) && contains(target[key], value),
      )
    );
  }
  return isSameJson(target, candidate);
}

/** Puts a value into a list in front of another one. */
export function insertAt(root: Json, steps: PathStep[], value: Json): Json {
  const place = steps.at(-1);
  const [list] = findAll(root, steps.slice(0, -1));
  if (!Array.isArray(list) || !place || !isSingle(place) || !("index" in place)) return root;
  const index = Math.max(0, Math.min(indexOf(place, list), list.length));
  return changeAt(root, steps.slice(0, -1), "set", list.toSpliced(index, 0, value));
}

/** Whether two documents have a member, an entry or all of a single value in common. */
export function overlaps(one: Json, other: Json): boolean {
  if (isObject(one) && isObject(other)) {
    return Object.keys(one).some(
      (key) => Object.hasOwn(other, key) && isSameJson(one[key], other[key]),
    );
  }
  const [items, others] = [one, other].map((value) => (Array.isArray(value) ? value : [value]));
  return items.some((item) => others.some((another) => isSameJson(item, another)));
}

const orderedBytes = Buffer.alloc(8);

/** A text that sorts as the number does. */
function numberKey(value: number | bigint): string {
  orderedBytes.writeDoubleBE(Number(value));
  const bits = orderedBytes.readBigUInt64BE();
  const ordered = bits >> 63n ? ~bits : bits | (1n << 63n);
  const key = BigInt.asUintN(64, ordered).toString(16).padStart(16, "0");
  // Floats tell large whole numbers apart no longer.
  const isLarge = Number.isInteger(Number(value)) && Math.abs(Number(value)) < 1e20;
  return isLarge ? key + (BigInt(value) + 10n ** 20n).toString().padStart(21, "0") : key;
}

/** A text that sorts as the server sorts documents: by kind, then by value. */
export function orderKey(value: Json): string {
  if (value === null) return "0";
  if (typeof value === "number" || typeof value === "bigint") return `1${numberKey(value)}`;
  if (typeof value === "boolean") return value ? "51" : "50";
  if (Array.isArray(value)) return `4${value.map((item) => `${orderKey(item)}\u0001`).join("")}`;
  if (value instanceof Fraction) {
    const digits = value.text.replace(/\.?0+$/, "");
    const key = `1${numberKey(Number(digits))}`;
    if (!isTooLong(digits)) return key;
    // The more there is of a negative number, the earlier it comes.
    const below = () => `${digits.replace(/\d/g, (digit) => `${9 - Number(digit)}`)}~`;
    return key + (digits.startsWith("-") ? below() : digits);
  }
  if (isObject(value)) {
    const members = sortedKeys(value).map((key) => `${orderKey(key)}\u0001${orderKey(value[key])}`);
    return `3${members.join("\u0001")}`;
  }
  return `2${value.replace(/\p{Cc}/gu, "\u0002$&")}`;
}

/** Merges as JSON_MERGE_PATCH does: the second wins, and null removes. */
export function patch(target: Json, change: Json): Json {
  if (!isObject(change)) return change;
  const result: { [key: string]: Json } = isObject(target) ? { ...target } : {};
  for (const [key, value] of Object.entries(change)) {
    if (value === null) {
      delete result[key];
    } else {
      result[key] = patch(result[key] ?? null, value);
    }
  }
  return result;
}

/** Merges as JSON_MERGE_PRESERVE does: nothing is lost. */
export function merge(one: Json, other: Json): Json {
  if (isObject(one) && isObject(other)) {
    const result = { ...one };
    for (const [key, value] of Object.entries(other)) {
      result[key] = Object.hasOwn(result, key) ? merge(result[key], value) : value;
    }
    return result;
  }
  return [...(Array.isArray(one) ? one : [one]), ...(Array.isArray(other) ? other : [other])];
}

export function jsonType(value: Json): string {
  if (value === null) return "NULL";
  if (Array.isArray(value)) return "ARRAY";
  if (value instanceof Fraction) return "DOUBLE";
  const types: Record<string, string> = {
    boolean: "BOOLEAN",
    string: "STRING",
    object: "OBJECT",
    bigint: typeof value === "bigint" && value >= 2n ** 63n ? "UNSIGNED INTEGER" : "INTEGER",
    number: Number.isInteger(value) ? "INTEGER" : "DOUBLE",
  };
  return types[typeof value];
}
