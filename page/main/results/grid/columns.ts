import { DataType } from "../../../base";
import type { ColumnDefinition, ColumnInfo, RowRecord } from "../../../controls";
import { type ColumnKind, kindOf } from "../../../controls/column-kinds";
import { shownText } from "./cell-texts";

const wideTypes = [DataType.String, DataType.Text, DataType.MediumText, DataType.LongText];
wideTypes.push(DataType.Enum, DataType.Set);
const wideKinds: ColumnKind[] = ["json", "binary", "blob", "vector", "geometry"];
const rightAlignedKinds: ColumnKind[] = ["integer", "number", "year"];

/** How a column stands in the grid. What its cells show and do comes from the view. */
export function columnLayout(column: ColumnInfo): ColumnDefinition {
  const kind = kindOf(column);
  const isWide = wideKinds.includes(kind) || wideTypes.includes(column.dataType.type!);
  return {
    title: column.title,
    field: column.field,
    minWidth: isWide ? 150 : 50,
    ...(rightAlignedKinds.includes(kind) && { hozAlign: "right" }),
  };
}

const picturedKinds: ColumnKind[] = ["binary", "blob", "vector", "geometry"];

/** From this length of a text on, its column gets a width of its own. */
const longText = 300;

/** The fields of columns with long texts. */
export function fieldsWithLongTexts(
  columns: readonly ColumnInfo[],
  rows: readonly RowRecord[],
): string[] {
  const fields = columns.filter((column) => !picturedKinds.includes(kindOf(column)));
  return fields
    .map(({ field }) => field)
    .filter((field) => {
      return rows.some(
        ({ [field]: value }) => typeof value === "string" && value.length >= longText,
      );
    });
}

const wholeKinds: ColumnKind[] = ["integer", "number", "date", "dateTime", "time"];

/** A part of such a value would be read as another value. */
export const hasWholeValues = (column: ColumnInfo) => wholeKinds.includes(kindOf(column));

/** The longest value of each column, by field. */
export function longestValues(
  columns: readonly ColumnInfo[],
  rows: readonly RowRecord[],
): Map<string, string> {
  const longest = new Map<string, string>();
  for (const column of columns) {
    const { field } = column;
    const kind = kindOf(column);
    if (picturedKinds.includes(kind)) continue;
    let found = "";
    for (const { [field]: value } of rows) {
      const text = String(value ?? "");
      if (text.length > found.length) found = text;
    }
    const shown = shownText(found, kind);
    // As a time of the day, 00:00:00 becomes longer than some span of hours that stays as it is.
    const clock = kind === "time" ? shownText("12:00:00", kind) : "";
    longest.set(field, clock.length > shown.length ? clock : shown);
  }
  return longest;
}
