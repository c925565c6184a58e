import { DataType, dataTypeDefaults } from "../../base";
import type { ColumnInfo, RowRecord } from "../../controls";

type Column = Pick<ColumnInfo, "field" | "default" | "nullable" | "dataType" | "ofSqlite">;

/** What the cells of a new row begin with when the user types into them. */
export function newRow(columns: readonly Column[], now = new Date()): RowRecord {
  return Object.fromEntries(columns.map((column) => [column.field, firstValue(column, now)]));
}

function firstValue(
  { dataType, default: byDefault, nullable, ofSqlite }: Column,
  now: Date,
): unknown {
  const type = dataType.type ?? DataType.Unknown;
  if (typeof byDefault === "string" && /^CURRENT_TIMESTAMP\b/i.test(byDefault)) {
    return momentText(type, now, ofSqlite);
  }
  if (byDefault !== undefined && byDefault !== null) return byDefault;
  if (nullable) return null;
  const value = dataTypeDefaults[type];
  return value instanceof Date ? momentText(type, now) : (value ?? null);
}

/** In the user's own time or that of Greenwich, as the columns of the type write it. */
function momentText(type: DataType, now: Date, isUtc = false): string | number {
  const offset = isUtc ? 0 : now.getTimezoneOffset();
  const text = new Date(now.getTime() - offset * 60_000).toISOString();
  const [date, time] = [text.slice(0, 10), text.slice(11, 19)];
  switch (type) {
    case DataType.Date:
      return date;
    case DataType.Time:
      return time;
    case DataType.Year:
      return Number(date.slice(0, 4));
    default:
      return `${date} ${time}`;
  }
}
