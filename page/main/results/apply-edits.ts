import { DBType, errorText, pluralize } from "../../base";
import type { RowRecord } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { EditedSet, RowStatement } from "./edit-statements";
import type { Refusal } from "./editing-info";
import { findOthers } from "./others-changes";
import { type Connection, type Edits, readEdits, readRows } from "./read-edits";
import type { RowId } from "./row-id";
import { findPlace, isKeyTaken, readTaken } from "./taken-rows";

export interface CommitResult {
  affectedRows: number;
  /** A row to delete was not there: it is gone already, or has another key. */
  isRowMissing?: true;
  /**
   * What the table has made of changed rows, by the titles of their columns: numbers, defaults, 5.00 of 5. Those are
   * missing that nobody could tell from others.
   */
  taken?: ReadonlyMap<RowId, RowRecord>;
  /** Nothing was changed. */
  refusal?: Refusal;
  /** The connection was lost before the answer to the commit came. */
  isUnknown?: boolean;
  /** Nothing was changed, since other rows have the keys by now, or others have changed them. */
  otherRows?: string;
}

/**
 * Writes the changes of a result set into its table: all of them, or none. To be called in a turn of
 * the session, since that is where the statements go. Inside the user's own transaction they become
 * part of it, and it is committed with them.
 */
export async function applyEdits(connection: Connection, set: EditedSet): Promise<CommitResult> {
  const { backend, details } = connection;
  const isInTransaction = backend.session.inTransaction;
  if (details.dbType === DBType.Ostra || isInTransaction) {
    return applyAll(connection, set, isInTransaction);
  }
  // SQLite looks after foreign keys only when asked to, and cannot begin with it in a transaction.
  const [[isOn] = [1]] = await readRows<[number]>(backend, "PRAGMA foreign_keys");
  if (isOn) return applyAll(connection, set, false);
  await backend.execute("PRAGMA foreign_keys = ON");
  try {
    const result = await applyAll(connection, set, false);
    if (!leadsNowhere.test(result.refusal?.reason ?? "")) return result;
  } finally {
    // A session that was lost has them off again.
    await backend.execute("PRAGMA foreign_keys = OFF").catch(() => {});
  }
  return applyAll(connection, set, false);
}

/** Files can have foreign keys that refuse every change, since no table fits them. */
const leadsNowhere = /foreign key mismatch|no such table/;

async function applyAll(
  connection: Connection,
  set: EditedSet,
  isInTransaction: boolean,
): Promise<CommitResult> {
  const { backend } = connection;
  const edits = await readEdits(connection, set);
  const { dialect, statements } = edits;
  if (isInTransaction) await backend.execute("SAVEPOINT applied_edits");
  else await backend.startTransaction();
  let affectedRows = 0;
  let running = 0;
  try {
    const first = statements.find(({ place }) => place);
    // From its first change on, nobody else writes to a file. Who has read already would not wait for others.
    if (dialect.dbType === DBType.Sqlite && first) await backend.execute(`${first.sql} AND 0`);
    const { isRowMissing, otherRows } = set.isAgreed ? {} : await findOthers(edits);
    if (otherRows !== undefined) {
      await undo(backend, isInTransaction, undefined);
      return { affectedRows: 0, otherRows };
    }
    const places = new Map<RowId, string | undefined>();
    for (; running < statements.length; running++) {
      const { change, id } = statements[running];
      const isOther = await isKeyTaken(edits, change);
      affectedRows += await changeRow(edits, statements[running]);
      if (!change.deleted) places.set(id, isOther ? undefined : await findPlace(edits, change));
    }
    const taken = await readTaken(edits, places);
    await backend.commitTransaction();
    return { affectedRows, isRowMissing, taken };
  } catch (error) {
    const isCommit = running === statements.length;
    const isLost = !backend.hasSession || !backend.session.isOpen;
    if (isCommit && isLost) return { affectedRows: 0, isUnknown: true };
    // With the session went all that it had changed.
    if (!isLost) await undo(backend, isInTransaction, error);
    // There is no statement that the failure of the commit itself could stand under.
    if (isCommit) throw error;
    return { affectedRows: 0, refusal: { id: statements[running].id, reason: errorText(error) } };
  }
}

async function changeRow(
  { backend, dialect: { dbType, sqlMode = "" } }: Edits,
  { change: { deleted }, place, sql }: RowStatement,
): Promise<number> {
  // SQLite sessions keep letters that they could not read, but one that was opened since has read none.
  if (dbType === DBType.Sqlite && place && sql.includes("\uFFFD")) {
    await backend.execute(`SELECT * ${place}`);
  }
  const { rowsAffected = 0 } = (await backend.execute(sql)) ?? {};
  // Without strict mode, servers cut what is too long and take 0 for what is no number.
  if (dbType === DBType.Ostra && !sqlMode.includes("STRICT_")) {
    type Warning = [level: string, code: number, text: string];
    const warnings = await readRows<Warning>(backend, "SHOW WARNINGS");
    const warning = warnings.find(([level]) => level !== "Note");
    if (warning) throw new Error(warning[2]);
  }
  if (rowsAffected > 1) {
    throw new Error(`This would change ${pluralize("row", rowsAffected)} instead of one.`);
  }
  // A row that is to go can be gone by now, also with another one.
  if (rowsAffected === 1 || deleted) return rowsAffected;
  // Servers don't count rows that had the new values already.
  const [[found]] = place ? await readRows<[number]>(backend, `SELECT COUNT(*) ${place}`) : [[0]];
  if (found === 1) return 0;
  throw new Error("The row was not found. It may have been changed or deleted meanwhile.");
}

async function undo(
  backend: ShellInterfaceSqlEditor,
  isInTransaction: boolean,
  cause: unknown,
): Promise<void> {
  try {
    if (isInTransaction) await backend.execute("ROLLBACK TO SAVEPOINT applied_edits");
    else await backend.rollbackTransaction();
  } catch (error) {
    throw new Error(`The changes could not be taken back: ${errorText(error)}`, { cause });
  }
}
