import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import type { TranslatedChange } from "../translating/changes";
import { triggersOf } from "../translating/new-rows";
import type { Translation } from "../translating/translation";
import { formatJson, type Json } from "../types/json";

interface Changed {
  changes: number;
  lastInsertRowid: number | bigint;
}

const none: Changed = { changes: 0, lastInsertRowid: 0 };

/** What IGNORE makes a warning of. */
const ignorable = [
  serverError("columnNotNull"),
  serverError("duplicateEntry"),
  serverError("hasReferences"),
  serverError("missingParent"),
  serverError("checkViolated"),
].map(({ code }) => code);

/**
 * Changes what can be changed, and warns of each row that is refused. SQLite names only the first of
 * them, and undoes the statement. So all rows are tried at once, and then in ever smaller parts where
 * some are refused.
 */
export function changeIgnoring(
  session: ServerSession,
  change: TranslatedChange,
  t: Translation,
): Changed {
  const { autoValues, connection, warnings } = session;
  const { candidates, keep, rows, sql, silent } = change.ignoring!;
  const { schema, definition } = change.table;
  const hasTriggers = triggersOf(t, schema, definition).length > 0;
  const all = attempt(session, () =>
    connection.change({ ...change, candidates: undefined }, t.bindings),
  );
  if (!("refusal" in all)) return all;
  autoValues.start(t, connection);
  if (keep) {
    connection.run(`CREATE TABLE ${keep.table} (${keep.columns})`);
    connection.run(`INSERT INTO ${keep.table} ${keep.sql}`, t.bindings);
  }
  // Those of the new rows' values can be many, and are no longer needed.
  const bindings = Object.fromEntries(
    Object.entries(t.bindings).filter(([name]) => sql.includes(`$${name}`)),
  );
  const changeRows = (numbers: Value[]): Changed => {
    const isSingle = numbers.length === 1;
    const run = (sql: string) =>
      attempt(session, () =>
        connection.change(
          { ...change, sql, candidates: isSingle ? candidates : undefined },
          { ...bindings, rows: formatJson(numbers as Json[]) },
        ),
      );
    // Nobody hears of further rows, but those of an UPDATE may have an order.
    const isSilent = warnings.isFull && !hasTriggers && (isSingle || keep !== undefined);
    const result = run(isSilent ? silent : sql);
    if (!("refusal" in result)) return result;
    if (!isSingle) {
      const size = Math.ceil(numbers.length / 8);
      const parts = Array.from({ length: Math.ceil(numbers.length / size) }, (_, index) =>
        changeRows(numbers.slice(index * size, (index + 1) * size)),
      );
      return parts.reduce(together);
    }
    if (isSilent) return none;
    warnings.add(result.refusal.message, result.refusal.code);
    // A row that is left out takes its number along.
    const rest = run(silent);
    if ("refusal" in rest) return none;
    // Not the row was refused but what a trigger writes, which SQLite would leave out in silence.
    if (rest.changes > 0) throw result.refusal;
    return rest;
  };
  const numbers = connection.values(rows, t.bindings);
  const result = numbers.length > 0 ? changeRows(numbers) : none;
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
  const { changed, isIdChosen, updated } = changeNotes;
  const user = [...variables.user];
  const known = warnings.list.length;
  const forget = () => Object.assign(changeNotes, { changed, isIdChosen, updated });
  try {
    const result = work();
    if (result.changes === 0) forget();
    return result;
  } catch (error) {
    const refusal = error as EngineError;
    if (!ignorable.includes(refusal.code)) throw error;
    forget();
    warnings.list.length = known;
    variables.user.clear();
    for (const [name, value] of user) variables.user.set(name, value);
    return { refusal };
  }
}
