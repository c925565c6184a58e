import type { ColumnType } from "../types/column-type";
import type { ColumnDefinition } from "../types/definitions";
import { again, cutClock, movedStamp } from "../types/temporal";
import { type Piece, quoteText, type Translation } from "./translation";

/**
 * A TIMESTAMP is a moment. The files keep it as the clock of the server's own zone has shown it, so only
 * sessions of other zones have to turn it when they read and write. What lasts can meet any session.
 */
function isTurned(t: Translation, type?: ColumnType): boolean {
  return isStamp(type) && (t.lasting || t.around.home !== t.around.zone);
}

export const isStamp = (type?: ColumnType) => type?.name === "timestamp";

/** What makes of a file's value what the session sees, where that is something else. */
export function stampReader(t: Translation, type?: ColumnType) {
  return isTurned(t, type) ? (sql: string) => t.call("stamp_here", sql) : undefined;
}

export const shown = (t: Translation, sql: string, type?: ColumnType) =>
  stampReader(t, type)?.(sql) ?? sql;

/** A value of the session as the file keeps it. */
export function kept(t: Translation, sql: string, type: ColumnType): string {
  return isTurned(t, type) ? t.call("stamp_kept", sql) : sql;
}

/** The statement's own time as the file keeps it, also in the hour that the clock shows twice. */
export function stampNow(t: Translation, digits: number): string {
  if (!t.isForLater) return quoteText(cutClock(t.around.stampNow, digits));
  const now = t.call("stamp_now", String(digits));
  // SQLite asks once for all rows of a statement, which it cannot do in a table.
  return t.lasting ? now : `(SELECT ${now})`;
}

/** Columns whose fixed defaults are TIMESTAMPs, with these on the clock of another zone. */
export function withDefaultsMoved<Column extends Pick<ColumnDefinition, "type" | "default">>(
  columns: Column[],
  from: string,
  to: string,
): Column[] {
  return columns.map((column) => {
    const given = column.default;
    if (!isStamp(column.type) || given?.kind !== "value" || given.value === null) return column;
    return { ...column, default: { ...given, value: movedStamp(given.value, from, to) } };
  });
}

/** The piece as people write it. */
export const readable = ({ sql, type }: Piece) =>
  isStamp(type) ? `replace(${sql}, '${again}', ':')` : sql;
