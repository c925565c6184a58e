import { base64ToHex, isDefaultCellValue } from "../../../base";
import type { ColumnInfo } from "../../../controls";
import { type ColumnKind, kindOfValue } from "../../../controls/column-kinds";

/** More than the widest column shows. */
const longestText = 1000;

/** A value as a cell shows it, in one line. */
export function shownText(value: unknown, kind: ColumnKind): string {
  const text = String(value);
  switch (kind) {
    case "binary":
      return value === "" ? "" : base64ToHex(value, 64);
    case "boolean":
      return isFalse(value) ? "false" : "true";
    case "date":
      return dateText(text);
    case "dateTime":
      // With the time: moments of one day would all look the same.
      return text.replace(/^[\d-]{10}(?=[ T])/, dateText).replace("T", " ");
    case "time":
      return timeText(text);
    default:
      // With the focus, a cell would show the first line alone. Of several blanks, a line of the page shows one.
      return (text.length > longestText ? `${text.slice(0, longestText)}…` : text)
        .replace(/[\t\r\n]+/g, " ")
        .replace(/^ | (?= |$)/g, "\u00a0");
  }
}

/** Whether a text has more lines or letters than a field can show at once: laying out takes time for each. */
export function isLongText(value: unknown, longest = { lines: 1000, letters: 50_000 }): boolean {
  if (typeof value !== "string") return false;
  if (value.length > longest.letters) return true;
  let end = -1;
  for (let line = 0; line < longest.lines; line++) {
    end = value.indexOf("\n", end + 1);
    if (end < 0) return false;
  }
  return true;
}

export const isFalse = (value: unknown) => value === 0 || value === false || value === "0";

/** Taken apart rather than read as a moment, which could be the day before in another time zone. */
function dateText(text: string): string {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text)?.map(Number) ?? [];
  const date = new Date(year, month - 1, day);
  // Servers know dates that no calendar has, as 0000-00-00.
  if (!(date.getMonth() === month - 1 && date.getDate() === day)) return text;
  date.setFullYear(year);
  if (year > 1582 || dates.resolvedOptions().calendar !== "buddhist") return dates.format(date);
  // The browser counts the days of this calendar as people did until 1582, and later years rightly.
  date.setFullYear(year + 2000);
  const parts = dates.formatToParts(date);
  return parts.map(({ type, value }) => (type === "year" ? Number(value) - 2000 : value)).join("");
}

/** Made once, which takes much longer than to write a date: a grid has many of them. */
const dates = new Intl.DateTimeFormat(undefined, {
  year: "numeric",
  month: "2-digit",
  day: "2-digit",
});

function timeText(text: string): string {
  const [, hours, minutes, seconds] = /^(\d\d):(\d\d)(?::(\d\d))?$/.exec(text)?.map(Number) ?? [];
  // As a span of time it can have more hours than a day.
  if (!(hours < 24)) return text;
  return new Date(1970, 0, 1, hours, minutes, seconds || 0).toLocaleTimeString();
}

/** A value as it is copied. */
export function copiedText(value: unknown, kind: ColumnKind, isQuoted: boolean): string {
  if (isDefaultCellValue(value)) return "DEFAULT";
  if (value === null || value === undefined) return "NULL";
  switch (kind) {
    case "blob":
    case "binary":
      return base64ToHex(value);
    case "integer":
    case "boolean":
      return String(value);
    default:
      return isQuoted ? `'${value}'` : String(value);
  }
}

export interface CopyFormat {
  withNames?: boolean;
  unquoted?: boolean;
  separator?: string;
}

/** A line for each row, which are lists of values, perhaps below one with the names. */
export function copiedRows(
  rows: readonly (readonly unknown[])[],
  columns: readonly Pick<ColumnInfo, "title" | "dataType">[],
  { separator = ", ", unquoted = false, withNames = false }: CopyFormat,
): string {
  const lines = rows.map((row) =>
    row
      .map((value, index) => copiedText(value, kindOfValue(columns[index], value), !unquoted))
      .join(separator),
  );
  if (withNames && rows.length > 0) {
    lines.unshift(`# ${columns.map(({ title }) => title).join(separator)}`);
  }
  return lines.map((line) => `${line}\n`).join("");
}

/**
 * What is meant by a copied text: a spreadsheet puts a line break behind a single cell, which nobody would
 * see in this one, and quotes around several lines.
 */
export function pastedText(copied: string): string {
  const text = copied.replace(/\r?\n$/, "");
  const inner = text.slice(1, -1);
  const isQuoted = text === `"${inner}"` && !inner.replaceAll('""', "").includes('"');
  if (text !== copied && isQuoted && /[\t\n]/.test(inner)) return inner.replaceAll('""', '"');
  return text.includes("\n") ? copied : text;
}
