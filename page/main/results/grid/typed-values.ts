import {
  base64ToBytes,
  base64ToHex,
  bufferToBase64,
  hexToBase64,
  isNumericValue,
  toNumericValue,
} from "../../../base";
import type { ColumnInfo } from "../../../controls";
import { type ColumnKind, kindOf, kindOfValue } from "../../../controls/column-kinds";
import { isFalse } from "./cell-texts";
import { readDate, writeDate } from "./date-form";

/** A value as its editor shows it. */
export function editedText(value: unknown, kind: ColumnKind): string {
  if (value === null || value === undefined) return "";
  if (kind === "binary") return base64ToHex(value);
  if (kind === "boolean") return isFalse(value) ? "false" : "true";
  return withPlainLineBreaks(String(value));
}

/** Text fields know only this line break. */
const withPlainLineBreaks = (text: string) => text.replace(/\r\n?/g, "\n");

/** What can be typed in place of a value. */
export function typedKind(
  column: Pick<ColumnInfo, "dataType" | "ofSqlite">,
  value: unknown,
): ColumnKind {
  const declared = kindOf(column);
  // An empty text says nothing of what else is wanted there.
  const kind = value === "" && declared !== "blob" ? declared : kindOfValue(column, value);
  return kind === "integer" && column.ofSqlite ? "number" : kind;
}

/**
 * For a file's column of dates, which are texts there: as databases write it, unless most of the column have another
 * form. Words, large numbers and times with a zone stay as they are typed.
 */
export function typedDate(text: string, column: readonly unknown[]): string {
  const known = column.filter(Boolean);
  const usual = known.filter((value) => /^\d{4}-\d\d-\d\d/.test(String(value)));
  if (usual.length < known.length / 2) return text;
  const moment = momentOf(text, "dateTime");
  if (!moment && /^\d{1,3}(\D|$)/.test(plain(text))) throw new Error(`Type ${moments.date}.`);
  return moment?.replace(" ", text.includes("T") ? "T" : " ") ?? text;
}

/** The value that was typed in place of another. Fails when it cannot be meant so. */
export function readTyped(text: string, kind: ColumnKind, previous: unknown): unknown {
  // It would arrive as another character.
  if (!text.isWellFormed()) throw new Error("The text holds half a character.");
  if (kind === "text") {
    return isNumericValue(previous)
      ? readNumber(text, previous)
      : withFormerLineBreaks(text, previous);
  }
  if (text === "") return previous === "" ? previous : null;
  switch (kind) {
    case "binary": {
      if (/^(0x)?([\da-f]{2})*$/i.test(text)) return bytesLike(previous, hexToBase64(text));
      throw new Error("Type two hexadecimal digits for each byte, as in 0x41ff.");
    }
    case "boolean": {
      const names = ["false", "true", "no", "yes"];
      const named = names.findIndex((name) => name.startsWith(text.toLowerCase()));
      // The dialog for whole values shows the number.
      return named < 0 ? readNumber(text, previous, "true or false") : named % 2;
    }
    case "integer":
      // Servers would round it, and some mean 1250 by 1.250.
      if (/[.,]/.test(plain(text))) throw new Error("Type a whole number, as in 1234.");
      return readNumber(text, previous);
    case "number":
    case "year":
      return readNumber(text, previous);
    case "date":
    case "dateTime":
    case "time": {
      const moment = momentOf(text, kind);
      if (!moment) throw new Error(`Type ${moments[kind]}.`);
      return String(previous).includes("T") ? moment.replace(" ", "T") : moment;
    }
    default:
      return text;
  }
}

const moments = {
  date: `a date, as in ${writeDate("2031-12-24")}`,
  dateTime: `a date and time, as in ${writeDate("2031-12-24 15:30")}`,
  time: "a time, as in 15:30",
};

/** As databases write it. Nothing when the text doesn't say one. */
function momentOf(text: string, kind: ColumnKind): string | undefined {
  const typed = plain(text);
  if (kind === "time") return timeOf(typed);
  const [day, clock] = typed.split(/[T ]+(?=\d+:)/);
  const date = readDate(day);
  if (kind === "date" || clock === undefined) return date;
  const time = timeOf(clock) ?? "";
  return date && /^([01]\d|2[0-3]):/.test(time) ? `${date} ${time}` : undefined;
}

/** Of a day's 24 hours, unless the text says which half it means. Spans of time can have more. */
function timeOf(text: string): string | undefined {
  // As browsers have it in their fields. Servers would read 0715 as minutes and seconds.
  const withColons = /^(\d\d){2,3}$/.test(text) ? text.match(/../g)!.join(":") : text;
  const [, sign, hours, rest, half] =
    /^(-?)(\d{1,3})((?::[0-5]\d){1,2}(?:\.\d+)?)(?: ?([ap])m?)?$/i.exec(withColons) ?? [];
  if (!hours) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : hours;
  return sign + String(hour).padStart(2, "0") + rest;
}

/** Some keyboards write wide digits, and what comes from elsewhere brings blanks. */
const plain = (text: string) => text.normalize("NFKC").trim();

const number = /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i;

const ownDecimalSign = (0.5).toLocaleString().includes(",") ? "," : ".";

/** A number with decimals as the user's language writes them, with a point instead. */
export const withDecimalPoint = (text: string, decimalSign = ownDecimalSign) =>
  decimalSign === "," ? text.replace(/^([-+]?\d*),(\d+)$/, "$1.$2") : text;

/**
 * SQLite has columns that keep a number or a text as what they were given: a number stays one, and so
 * does a text. Servers send decimals as texts, which can have more digits than a number.
 */
function readNumber(text: string, previous: unknown, wanted = "a number, as in 1234.5"): unknown {
  const typed = withDecimalPoint(plain(text));
  const wasText = typeof previous === "string" && previous !== "";
  if (!number.test(typed)) {
    if (wasText && !number.test(previous)) return text;
    // SQLite would keep "1,75" as a text, which no sum counts.
    throw new Error(`Type ${wanted}.`);
  }
  if (wasText) return typed;
  const isExact = /^\D?\d+$/.test(typed) || typed.replace(/\D/g, "").length <= 15;
  return isExact || isNumericValue(previous) ? toNumericValue(typed.replace(/^\+/, "")) : typed;
}

/** The bytes of a value, whatever form it has in its row. */
export function bytesOfValue(value: unknown, kind: ColumnKind): Bytes | undefined {
  if (value === null || value === undefined) return undefined;
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  return kind === "binary" ? base64ToBytes(String(value)) : new TextEncoder().encode(String(value));
}

/** The value of a row that has these bytes. */
export function valueOfBytes(bytes: Bytes, kind: ColumnKind, previous: unknown): unknown {
  if (kind === "binary") return bytesLike(previous, bufferToBase64(bytes));
  if (kind === "blob") return bytes.buffer;
  const text = new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes);
  return readTyped(kind === "text" ? withPlainLineBreaks(text) : text, kind, previous);
}

type Bytes = Uint8Array<ArrayBuffer>;

/** In the form that the row has them in: as a text in base 64, where all of the column are bytes. */
const bytesLike = (previous: unknown, base64: string) =>
  previous instanceof ArrayBuffer ? base64ToBytes(base64).buffer : base64;

/** Lines that weren't touched keep the breaks they had. */
export function withFormerLineBreaks(text: string, previous: unknown): string {
  if (typeof previous !== "string" || !previous.includes("\r")) return text;
  const former = previous.split(/(\r\n|\r|\n)/);
  const lines = text.split("\n");
  const formerLines = former.filter((_, index) => index % 2 === 0);
  let start = 0;
  while (start < lines.length && lines[start] === formerLines[start]) start++;
  const shift = formerLines.length - lines.length;
  return lines
    .map((line, index) => {
      if (index === lines.length - 1) return line;
      // Before the change the lines are those of old, and behind it they are counted from the end.
      const lineBreak = former[2 * (index < start ? index : index + shift) + 1];
      return line + (lineBreak ?? former[1]);
    })
    .join("");
}

/**
 * To a database, 5 and "5" are one value. Servers send decimals and times as texts, where "5.00" is so, too, and 08:15
 * the time 08:15:00. SQLite keeps a text as it is.
 */
export function areEqualValues(
  a: unknown,
  b: unknown,
  column?: Pick<ColumnInfo, "dataType" | "ofSqlite">,
): boolean {
  if (Object.is(a, b)) return true;
  const kind = !column || column.ofSqlite ? "text" : kindOf(column);
  const isPlain = (value: unknown) =>
    value !== null && ["boolean", "bigint", "number", "string"].includes(typeof value);
  const textOf = (value: unknown) => withoutZeros(String(value), kind);
  return isPlain(a) && isPlain(b) && textOf(a) === textOf(b);
}

/** Without those that say nothing. As numbers, long decimals would lose their last digits. */
function withoutZeros(text: string, kind: ColumnKind): string {
  if (kind === "time" || kind === "dateTime") return text.replace(/(?<=:\d\d):00(\.0+)?$/, "");
  if (kind !== "number") return text;
  return text.replace(/^(?=.*\d)\+?(-?)0*(\d*)(?:\.(\d*?)0*)?$/, "$1$2.$3");
}
