import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import { AutoValues } from "../session/auto-values";
import { FollowingFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import type { TranslatedChange } from "../translating/changes";
import type { Translation } from "../translating/translation";
import { formatJson, type Json } from "../types/json";

interface Changed {
  changes: number;
  lastInsertRowid: number | bigint;
}

const none: Changed = { changes: 0, lastInsertRowid: 0 };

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
 * Changes all rows at once where their order makes no difference, else one after the other. With
 * IGNORE it changes what can be changed, and warns of each row that is refused. SQLite names only the
 * first of them, and undoes the statement. So they are tried in ever smaller parts then.
 */
export function changeRows(
  session: ServerSession,
  change: TranslatedChange,
  t: Translation,
): Changed {
  const { connection, warnings } = session;
  if (!change.byRow) return connection.change(change, t.bindings);
  const { candidates, isInTurn, keep, rows, sql, silent } = change.byRow;
  if (!isInTurn) {
    const all = attempt(session, () =>
      connection.change({ ...change, candidates: undefined }, t.bindings),
    );
    if (!("refusal" in all)) return all;
  }
  if (t.counter) session.autoValues = new AutoValues(connection, t.counter);
  if (keep) connection.keep(keep, t.bindings);
  // Those of the new rows' values can be many, and are no longer needed.
  const bindings = Object.fromEntries(
    Object.entries(t.bindings).filter(([name]) => sql.includes(`$${name}`)),
  );
  const run = (sql: string, numbers: Value[]) =>
    connection.change(
      { ...change, sql, candidates: numbers.length === 1 ? candidates : undefined },
      { ...bindings, rows: formatJson(numbers as Json[]) },
    );
  const changeOrWarn = (numbers: Value[]): Changed => {
    const isSingle = numbers.length === 1;
    // Nobody hears of further rows, but those of an UPDATE may have an order.
    const isSilent = warnings.isFull && (isSingle || keep !== undefined);
    const result = attempt(session, () => run(isSilent ? silent! : sql, numbers));
    if (!("refusal" in result)) return result;
    if (!isSingle) {
      const size = Math.ceil(numbers.length / 8);
      const parts = Array.from({ length: Math.ceil(numbers.length / size) }, (_, index) =>
        changeOrWarn(numbers.slice(index * size, (index + 1) * size)),
      );
      return parts.reduce(together);
    }
    if (isSilent) return none;
    const { refusal } = result;
    warnings.add(refusal.message, refusal.code);
    // A row that is left out takes its number along.
    if (change.isCounted) attempt(session, () => run(silent!, numbers));
    return none;
  };
  const numbers = connection.values(rows, t.bindings);
  const parts = isInTurn ? numbers.map((number) => [number]) : numbers.length > 0 ? [numbers] : [];
  const result = parts
    .map((part) => (silent ? changeOrWarn(part) : run(sql, part)))
    .reduce(together, none);
  if (keep) connection.run(`DROP TABLE ${keep.table}`);
  return result;
}

/** The number of the first row is told by the last one and the count. */
function together(first: Changed, rest: Changed): Changed {
  if (first.changes === 0) return rest;
  const lastInsertRowid = BigInt(first.lastInsertRowid) + BigInt(rest.changes);
  return { changes: first.changes + rest.changes, lastInsertRowid };
}

/** A change that is refused leaves no trace: neither warnings nor counts nor variables. */
function attempt(
  { changeNotes, variables, warnings }: ServerSession,
  work: () => Changed,
): Changed | { refusal: EngineError } {
  const { isIdChosen, updated } = changeNotes;
  const user = [...variables.user];
  const known = warnings.list.length;
  const forget = () => Object.assign(changeNotes, { isIdChosen, updated });
  try {
    const result = work();
    if (result.changes === 0) forget();
    return result;
  } catch (error) {
    if (!isIgnorable(error)) throw error;
    forget();
    warnings.list.length = known;
    variables.user.clear();
    for (const [name, value] of user) variables.user.set(name, value);
    return { refusal: error as EngineError };
  }
}
