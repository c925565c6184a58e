import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { Translation } from "../pieces/translation";
import { AutoValues } from "../session/auto-values";
import { traceOf } from "../session/change-notes";
import type { Connection } from "../session/connection";
import { FollowingFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import type { RowChange, TranslatedChange } from "../translating/changes";
import type { Value } from "../types/column-type";
import { formatJson, type Json } from "../types/json";
import { sameName } from "../types/names";

/** What IGNORE makes a warning of. */
const ignorable = [
  "hasReferences" as const,
  "missingParent" as const,
  "columnNotNull" as const,
  "duplicateEntry" as const,
  "checkViolated" as const,
].map((error) => serverError(error).code);

export const isIgnorable = (error: unknown) =>
  !(error instanceof FollowingFailure) && ignorable.includes((error as EngineError).code);

/**
 * Changes all rows at once where their order makes no difference and none is refused, and answers how many
 * have changed.
 */
export function changeRows(
  session: ServerSession,
  change: TranslatedChange,
  t: Translation,
): number {
  const { connection } = session;
  const { byRow } = change;
  const changeAll = (isTrial = false) =>
    connection.change(isTrial ? { ...change, isTrial } : change, t.bindings).changes;
  if (!byRow) return changeAll();
  const isInTurn = mustTakeTurns(connection, byRow, t);
  if (!isInTurn) {
    if (!byRow.silent) return changeAll();
    const takeBack = traceOf(session);
    try {
      return changeAll(true);
    } catch (error) {
      if (!isIgnorable(error)) throw error;
      takeBack();
    }
  }
  return changeInParts(session, change, byRow, t, isInTurn);
}

/**
 * Changes the rows one after the other where their order counts. With IGNORE it changes what can be changed,
 * and warns of each row that is refused. SQLite names only the first of them, and undoes the statement. So
 * they are tried in ever smaller parts then.
 */
function changeInParts(
  session: ServerSession,
  change: TranslatedChange,
  { candidates, keep, rows, silent, sql }: RowChange,
  t: Translation,
  isInTurn: boolean,
): number {
  const { changeNotes, connection, warnings } = session;
  if (t.counter) session.autoValues = new AutoValues(connection, t.counter);
  if (keep) connection.keep(keep, t.bindings);
  // Those of the new rows' values can be many, and are no longer needed.
  const bindings = Object.fromEntries(
    Object.entries(t.bindings).filter(([name]) => sql.includes(`$${name}`)),
  );
  const run = (sql: string, numbers: Value[], isTrial = false) =>
    connection.change(
      { ...change, sql, candidates, isTrial },
      { ...bindings, rows: formatJson(numbers as Json[]) },
    ).changes;
  const runSilently = (numbers: Value[]) =>
    connection.atomically([], () => {
      const changes = run(silent!, numbers, true);
      const areSome = changes > 0 && changes < numbers.length;
      // One of them has to tell its number, so that it matters which were refused.
      if (areSome && session.autoValues?.isOpen(numbers)) throw serverError("duplicateEntry");
      return changes;
    });
  const changeOrWarn = (numbers: Value[]): number => {
    const isSingle = numbers.length === 1;
    // Nobody hears of further rows, but those of an UPDATE may have an order.
    const isSilent = warnings.isFull && (isSingle || keep !== undefined);
    const { updated } = changeNotes;
    const leave = () => {
      changeNotes.updated = updated;
      for (const number of numbers) session.autoValues?.leaveRow(number);
    };
    const takeBack = traceOf(session);
    try {
      const changes = isSilent ? runSilently(numbers) : run(sql, numbers, !isSingle);
      if (changes === 0) leave();
      return changes;
    } catch (error) {
      if (!isIgnorable(error)) throw error;
      if (isSingle) {
        leave();
        warnings.tolerate(error as EngineError);
        return 0;
      }
      takeBack();
    }
    const size = Math.ceil(numbers.length / 8);
    let changes = 0;
    for (let start = 0; start < numbers.length; start += size) {
      changes += changeOrWarn(numbers.slice(start, start + size));
    }
    return changes;
  };
  const numbers = connection.values(rows, t.bindings);
  const parts = isInTurn ? numbers.map((number) => [number]) : numbers.length > 0 ? [numbers] : [];
  let changes = 0;
  for (const part of parts) changes += silent ? changeOrWarn(part) : run(sql, part);
  if (keep) connection.run(`DROP TABLE ${keep.table}`);
  return changes;
}

/**
 * Lets all rows go that are in the way of new ones, which then come at once, and answers how many that
 * were. It answers nothing where each new row has to be looked at by itself: one of them is refused, or
 * can be in the way of another.
 */
export function replaceTogether(
  session: ServerSession,
  { passing, table }: TranslatedChange,
  t: Translation,
): number | undefined {
  const { connection } = session;
  const { definition, schema } = table;
  const together = passing?.together;
  const isReferredTo = () =>
    connection.schemas
      .file(schema)
      .referringTables()
      .some(({ foreignKeys }) =>
        foreignKeys.some((key) => sameName(key.table.name, definition.name)),
      );
  // What goes could take along rows that have just come.
  if (!together || (definition.foreignKeys.length > 0 && isReferredTo())) return undefined;
  const { adding, removing } = together;
  const change = (event: TranslatedChange["event"], sql: string) =>
    connection.change({ table, event, sql, isTrial: true }, t.bindings).changes;
  try {
    return connection.atomically([], () => change("DELETE", removing) + change("INSERT", adding));
  } catch (error) {
    if (!isIgnorable(error) && !(error instanceof FollowingFailure)) throw error;
    if (t.counter) session.autoValues = new AutoValues(connection, t.counter);
    return undefined;
  }
}

function mustTakeTurns(
  connection: Connection,
  { isInTurn = false, meets }: RowChange,
  t: Translation,
): boolean {
  if (!meets) return isInTurn;
  try {
    return connection.owner.lookBack(() => connection.values(meets, t.bindings)[0] === 1);
  } catch {
    // A value is refused, and the first row that gets it is to tell.
    return true;
  }
}
