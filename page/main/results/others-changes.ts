import { DBType, pluralize, quoteIdentifier } from "../../base";
import { type ColumnInfo, convertRowsToObjects } from "../../controls";
import { kindOf } from "../../controls/column-kinds";
import type { RowChange } from "./editing-info";
import { copiedText } from "./grid/cell-texts";
import { areEqualValues } from "./grid/typed-values";
import { type Edits, readRows } from "./read-edits";
import { whereClause } from "./statements";

/**
 * What stands by now in changed rows that others have written to, and whether one to delete is gone. Others also
 * replace SQLite files, and give the keys of rows that are gone to their own: all that the user saw counts there. On
 * servers several people write to one row: only what would be lost counts, which is all of a row that is deleted.
 */
export async function findOthers({
  backend,
  dialect,
  set: { columns, readOnlyTitles },
  statements,
}: Edits): Promise<{ isRowMissing?: true; otherRows?: string }> {
  const isServer = dialect.dbType === DBType.Ostra;
  let isRowMissing: true | undefined;
  const found = statements.map(async ({ change, place }) => {
    if (!place) return [];
    const { changes, deleted, row } = change;
    const isLost = (title: string) => deleted || changes.has(title);
    const seen = columns
      .filter(({ inPK, title }) => !inPK && !readOnlyTitles.includes(title))
      .filter(({ title }) => isLegible(row[title]) && (!isServer || isLost(title)));
    // Where all columns are the key, a row that is found is as it was.
    if (seen.length === 0 && !deleted) return [];
    // Accounts may have no right to read more than they have seen.
    const read = columns.filter((column) => column.inPK || seen.includes(column));
    const names = read.map(({ title }) => quoteIdentifier(title));
    // Without a lock, a transaction goes on reading what was there when it began.
    const sql = `SELECT ${names} ${place}${isServer ? " FOR SHARE" : ""}`;
    const latest = await readRows<unknown[]>(backend, sql);
    const [record] = convertRowsToObjects(read, latest);
    if (!record && deleted) isRowMissing = true;
    const isOther = (column: ColumnInfo) =>
      !areEqualValues(record[column.field], row[column.title], column);
    const others = record ? seen.filter(isOther) : [];
    if (others.length === 0) return [];
    // A price that was typed as 5.999 is 6.00 there, which is not shown before it is read again.
    const compared = others.map((column) => ({ ...column, inPK: true }));
    const values = others.map(({ title }) => row[title]);
    const asSeen = `FROM (${sql}) AS latest ${whereClause(compared, values, dialect)}`;
    const isText = others.some((column) => kindOf(column) === "text");
    if (!isText && (await readRows(backend, `SELECT 1 ${asSeen}`)).length > 0) return [];
    // What is not shown tells whose row it is.
    const whole = isServer ? latest : await readRows<unknown[]>(backend, `SELECT * ${place}`);
    return whole.map((values) => ({ change, values }));
  });
  // All at once: one after the other, a thousand rows would take twice as long to apply.
  const others = (await Promise.all(found)).flat();
  return { isRowMissing, otherRows: others.length > 0 ? describe(others) : undefined };
}

/** By now, and what the user has made of it. */
interface OtherRow {
  values: unknown[];
  change: RowChange;
}

function describe([{ change, values }, ...others]: readonly OtherRow[]): string {
  const quote = (texts: unknown[]) => `"${texts.join(", ").slice(0, 200)}"`;
  const typed = [...change.changes.values()].filter(isLegible);
  const yours = quote(typed.map((value) => copiedText(value, "text", false)));
  const more = others.length > 0 ? ` (and ${pluralize("more row", others.length)})` : "";
  const latest = quote(values.filter((value) => typeof value !== "object"));
  return `${latest}${more}. Yours: ${change.deleted ? "deleted" : yours}`;
}

/** Nobody sees bytes, and letters that could not be read cannot be compared. */
const isLegible = (value: unknown) =>
  value !== undefined && !(value instanceof ArrayBuffer) && !String(value).includes("\uFFFD");
