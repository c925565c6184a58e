import { base64ToHex, isDefaultCellValue } from "../../../base";
import type { ColumnInfo } from "../../../controls";
import { type ColumnKind, kindOfValue } from "../../../controls/column-kinds";
import { writeDate } from "./date-form";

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
      return writeDate(text.replace(/(?<=^[\d-]{10})[ T].*/s, ""));
    case "dateTime":
      // With the time: moments of one day would all look the same.
      return writeDate(text.replace(/(?<=^[\d-]{10})T/, " "));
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

/**
 * With 12 or 24 hours, as in the user's language, but in English like all around it: what is shown can be typed.
 * Made once, which takes much longer than to write a time: a grid has many of them.
 */
const times = new Intl.DateTimeFormat("en", {
  timeStyle: "medium",
  hourCycle: new Intl.DateTimeFormat(undefined, { hour: "numeric" }).resolvedOptions().hourCycle,
});

function timeText(text: string): string {
  const [, hours, minutes, seconds] = /^(\d\d):(\d\d)(?::(\d\d))?$/.exec(text)?.map(Number) ?? [];
  // As a span of time it can have more hours than a day.
  if (!(hours < 24)) return text;
  return times.format(new Date(1970, 0, 1, hours, minutes, seconds || 0));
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
