import { DBType, quoteIdentifier } from "../../base";
import { convertRowsToObjects, type RowRecord } from "../../controls";
import { placeAfter } from "./edit-statements";
import type { RowChange } from "./editing-info";
import { type Edits, readRows } from "./read-edits";
import type { RowId } from "./row-id";

/** Whether a new row has the key of another one. A server takes it then only when a trigger gives it its own. */
export async function isKeyTaken({ backend, dialect, set }: Edits, change: RowChange) {
  const isNew = change.added && dialect.dbType === DBType.Ostra;
  const place = isNew && placeAfter(set, change, dialect);
  if (!place) return false;
  // What is no key is told by the statement itself.
  const rows = await readRows(backend, `SELECT 1 ${place} LIMIT 1`).catch(() => []);
  return rows.length > 0;
}

/**
 * Where a row is that was changed or added just now: by its key, or else by the number that the database gave it.
 * Nothing when nobody can tell it from others.
 */
export async function findPlace(
  { backend, dialect, set }: Edits,
  { added, changes, row }: RowChange,
): Promise<string | undefined> {
  const place = placeAfter(set, { changes, row }, dialect);
  if (place || !added) return place;
  const isFile = dialect.dbType === DBType.Sqlite;
  const lastNumber = isFile ? "last_insert_rowid" : "LAST_INSERT_ID";
  const [[number]] = await readRows<[unknown]>(backend, `SELECT ${lastNumber}()`);
  // In a file each row has one, whatever its key is.
  if (isFile) return `FROM ${set.fullTableName} WHERE _rowid_ = ${number}`;
  const title = set.columns.find(({ autoIncrement }) => autoIncrement)?.title ?? "";
  return placeAfter(set, { row, changes: new Map(changes).set(title, number) }, dialect);
}

/** The rows as they are stored, with what triggers made of them: else that would count as changed by others. */
export async function readTaken(
  { backend, set }: Edits,
  places: ReadonlyMap<RowId, string | undefined>,
): Promise<Map<RowId, RowRecord>> {
  const columns = set.columns.filter(
    ({ inPK, title }) => inPK || !set.readOnlyTitles.includes(title),
  );
  const names = columns.map(({ title }) => quoteIdentifier(title));
  const read = [...places].map(async ([id, place]) => {
    const sql = `SELECT ${names} ${place} LIMIT 2`;
    // A trigger can have moved it on.
    const rows = place ? await readRows<unknown[]>(backend, sql).catch(() => []) : [];
    if (rows.length !== 1) return [];
    const [record] = convertRowsToObjects(columns, rows);
    const values = columns.map(({ field, title }) => [title, record[field]]);
    return [[id, Object.fromEntries(values)] as const];
  });
  return new Map((await Promise.all(read)).flat());
}
