import { DataType, dataTypeDefaults } from "../../base";
import type { ColumnInfo, RowRecord } from "../../controls";

type Column = Pick<ColumnInfo, "field" | "default" | "nullable" | "dataType">;

/** What the cells of a new row begin with when the user types into them. */
export function newRow(columns: readonly Column[], now = new Date()): RowRecord {
  return Object.fromEntries(columns.map((column) => [column.field, firstValue(column, now)]));
}

function firstValue({ dataType, default: byDefault, nullable }: Column, now: Date): unknown {
  const type = dataType.type ?? DataType.Unknown;
  if (typeof byDefault === "string" && /^CURRENT_TIMESTAMP\b/i.test(byDefault)) {
    return momentText(type, now);
  }
  if (byDefault !== undefined && byDefault !== null) return byDefault;
  if (nullable) return null;
  const value = dataTypeDefaults[type];
  return value instanceof Date ? momentText(type, now) : (value ?? null);
}

const twoDigits = (value: number) => String(value).padStart(2, "0");

/** In the user's own time, as the columns of the type write it. */
function momentText(type: DataType, now: Date): string | number {
  const date = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(twoDigits).join("-");
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join(":");
  switch (type) {
    case DataType.Date:
      return date;
    case DataType.Time:
      return time;
    case DataType.Year:
      return now.getFullYear();
    default:
      return `${date} ${time}`;
  }
}
