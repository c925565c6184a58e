import { RawJson, readExactly, writeJson } from "../../../../../protocol/exact-json";
import { parseMoment } from "../../engines/ostra/types/temporal";
import { Bytes, Day } from "./exact-values";
import {
  geometryOf,
  isGeometry,
  isVector,
  packedGeometry,
  packedVector,
  vectorOf,
} from "./packed-values";
import { Refusal } from "./refusal";

/** As `JSON.parse`, with something of the caller's for each number that would lose digits. */
export function parseExactly(text: string, convert: (digits: string) => unknown): unknown {
  return readExactly(text, (digits) => (isSafe(digits) ? Number(digits) : convert(digits)));
}

function isSafe(digits: string): boolean {
  const number = Number(digits);
  return /e/i.test(digits) ? Number.isFinite(number) : String(number) === digits;
}

/** Numbers whose digits all count. */
export const isNumeric = (datatype: string) =>
  /^((tiny|small|medium|big)?int|integer|decimal|numeric|dec|fixed|year)\b/.test(datatype);

export const holdsNumbers = (datatype: string) =>
  isNumeric(datatype) || /^(float|double|real)\b/.test(datatype);

/** Documents show these as true and false. */
export const isBoolean = (datatype: string) => /^(tinyint|bit)\(1\)/.test(datatype);

const isText = (datatype: string) => /^((var)?char|\w*text|enum|set)\b/.test(datatype);
const isNumber = (text: string) => /^\s*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?\s*$/i.test(text);

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** A column's value as a document holds it. */
export function documentValue(value: unknown, datatype: string): unknown {
  if (value === null || value === undefined) return null;
  if (holdsNumbers(datatype) || isBoolean(datatype)) {
    // ZEROFILL puts zeros before it.
    const digits = String(value).replace(/^0+(?=\d)/, "");
    // A routine can answer something else than was declared.
    if (!/^-?\d+(\.\d+)?(e[-+]?\d+)?$/i.test(digits)) return value;
    return isBoolean(datatype) ? Number(digits) !== 0 : new RawJson(digits);
  }
  if (/^json/.test(datatype) && typeof value === "string")
    return isJson(value) ? new RawJson(value) : value;
  if (value instanceof Bytes && isVector(datatype)) return vectorOf(value);
  if (isGeometry(datatype)) {
    return geometryOf(value instanceof Bytes ? value.base64 : String(value));
  }
  return value;
}

/** What a client has sent, as the server takes it. */
export function columnValue(value: unknown, datatype: string): unknown {
  if (value instanceof Bytes) return value;
  const given = withoutNullMarks(value);
  if (given === null) return null;
  if (/^json/.test(datatype)) return writeJson(given);
  const plain = typeof given === "boolean" ? Number(given) : given;
  // To the server, every text that is no number equals 0.
  if (typeof plain === "number" && isText(datatype)) return String(plain);
  if (typeof plain === "string" && holdsNumbers(datatype) && !isNumber(plain)) {
    throw new Refusal(400, `"${plain}" is no number.`);
  }
  // A column of bits takes the digits of a text for letters.
  const digits = plain instanceof RawJson ? plain.text : String(plain);
  if (/^bit\b/.test(datatype) && /^\d+$/.test(digits)) return new RawJson(digits);
  if (isVector(datatype)) return packedVector(plain);
  if (isGeometry(datatype)) return packedGeometry(plain, datatype);
  if (plain instanceof RawJson && !datatype.startsWith("json")) return plain.text;
  if (/^(\w*blob|(var)?binary)\b/.test(datatype)) {
    if (typeof plain === "string" && isBase64(plain)) return new Bytes(plain);
    throw new Refusal(400, "Bytes must be written in base64.");
  }
  if (typeof plain === "object") return writeJson(plain);
  return /^(date|datetime|timestamp)\b/.test(datatype)
    ? columnTime(String(plain), datatype)
    : plain;
}

const momentWithZone = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?(?:Z|[+-]\d\d:\d\d)$/;

/** Programs write a moment with its zone. The server turns it to that of its session, not of this machine. */
function columnTime(text: string, datatype: string): unknown {
  // What is no moment is left for the server to refuse.
  if (!momentWithZone.test(text) || !parseMoment(text)) return text;
  const moment = text.replace("T", " ").replace("Z", "+00:00");
  return datatype === "date" ? new Day(moment) : moment;
}

const isBase64 = (text: string) => text.length % 4 === 0 && /^[A-Za-z\d+/]*={0,2}$/.test(text);

/** Clients write each null so, at any depth. */
export function withoutNullMarks(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNullMarks);
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof RawJson || value instanceof Bytes) return value;
  const entries = Object.entries(value);
  if (entries.length === 1 && entries[0][0] === "$null" && entries[0][1] === null) return null;
  return Object.fromEntries(entries.map(([name, member]) => [name, withoutNullMarks(member)]));
}

/** Whether what a client has sent is what it has read. Only the fields that it has sent count. */
export function isSame(sent: unknown, held: unknown): boolean {
  if (held instanceof RawJson && typeof sent === "object" && !(sent instanceof RawJson)) {
    // Of a column with JSON, everything counts.
    return writeJson(sent) === writeJson(parseExactly(held.text, (digits) => new RawJson(digits)));
  }
  if (Array.isArray(sent)) {
    return (
      Array.isArray(held) &&
      sent.length === held.length &&
      sent.every((one, index) => isSame(one, held[index]))
    );
  }
  // Numbers come back with other zeros at their end, and long ones as texts.
  if (held instanceof RawJson)
    return (
      withoutZeros(sent instanceof RawJson ? sent.text : String(sent)) === withoutZeros(held.text)
    );
  if (held instanceof Bytes) return sent === held.base64;
  // Texts take a number by its digits.
  if (typeof sent === "number") return String(sent) === String(held);
  if (typeof sent !== "object" || sent === null) return sent === held;
  if (typeof held !== "object" || held === null || Array.isArray(held)) return false;
  const fields = held as Record<string, unknown>;
  return Object.entries(sent).every(([name, member]) => isSame(member, fields[name]));
}

/**
 * Most programs round long numbers when they read JSON. Written as they come back, they would change values that
 * nobody has touched, and rows of lists would go for others with a rounded key.
 */
export function refuseRounded(sent: unknown, read: unknown): void {
  const long = longIn(read);
  const back = long.length > 0 ? numbersIn(sent) : [];
  const short = new Set(back.filter((digits) => !isLong(digits)).map(Number));
  // Who sends a long number keeps the digits of all of its kind. Python's own JSON rounds fractions alone.
  const exact = new Set(back.filter(isLong).map(isFraction));
  const rounded = long.find(
    (digits) => short.has(Number(digits)) && !exact.has(isFraction(digits)),
  );
  if (rounded === undefined) return;
  const what = `The number ${rounded} has come back as ${Number(rounded)}.`;
  throw new Refusal(400, `${what} Send it as a text, or leave out what has not changed.`);
}

/** Fractions within JSON columns are doubles, which some programs write with more digits than count. */
function longIn(read: unknown): string[] {
  if (typeof read !== "object" || read === null) return [];
  if (!(read instanceof RawJson)) return Object.values(read).flatMap(longIn);
  const isJson = /^[[{]/.test(read.text);
  return numbersIn(read).filter((digits) => isLong(digits) && !(isJson && isFraction(digits)));
}

const isFraction = (digits: string) => digits.includes(".");

function numbersIn(value: unknown): string[] {
  const found: string[] = [];
  readExactly(writeJson(value), (digits) => found.push(digits));
  return found;
}

/** Whether a usual program would round it. */
function isLong(digits: string): boolean {
  const shown = (text: string) => text.replace(/e.*|[-.]/gi, "").replace(/^0+|0+$/g, "");
  return shown(digits) !== shown(String(Number(digits)));
}

/** Zeros at the end of a fraction say nothing. */
export const withoutZeros = (number: string) =>
  number.replace(/(\.\d*?)0+$/, "$1").replace(/\.$/, "");
