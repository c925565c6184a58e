import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import { TriggerFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import type { TranslatedChange } from "../translating/changes";
import { triggersOf } from "../translating/new-rows";
import { sameName } from "../translating/scope";
import type { FoundTable, Translation } from "../translating/translation";
import { formatJson, type Json } from "../types/json";
import { reachedTables } from "./reached-tables";
import { dropTriggers } from "./triggers";

export interface Changed {
  changes: number;
  lastInsertRowid: number | bigint;
}

export const none: Changed = { changes: 0, lastInsertRowid: 0 };

const codesOf = (...errors: Parameters<typeof serverError>[0][]) =>
  errors.map((error) => serverError(error).code);

const keyRefusals = codesOf("hasReferences", "missingParent");

/** What IGNORE makes a warning of. */
const ignorable = [...keyRefusals, ...codesOf("columnNotNull", "duplicateEntry", "checkViolated")];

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
  const { candidates, finish, isOrdered, keep, rows, sql, silent } = change.ignoring!;
  const { schema, definition } = change.table;
  const hasTriggers = triggersOf(t, schema, definition).length > 0;
  if (!isOrdered) {
    const all = attempt(session, () =>
      connection.change({ ...change, candidates: undefined }, t.bindings),
    );
    if (!("refusal" in all)) return all;
  }
  autoValues.start(t, connection);
  if (keep) connection.keep(keep, t.bindings);
  // Those of the new rows' values can be many, and are no longer needed.
  const bindings = Object.fromEntries(
    Object.entries(t.bindings).filter(([name]) => sql.includes(`$${name}`)),
  );
  let triggersMeetKeys: boolean | undefined;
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
    const { refusal } = result;
    if (hasTriggers && keyRefusals.includes(refusal.code)) {
      triggersMeetKeys ??= writesBesideKeys(session, t, change.table);
      if (triggersMeetKeys && !isOfRow(session, change.table, () => run(sql))) throw refusal;
    }
    warnings.add(refusal.message, refusal.code);
    // A row that is left out takes its number along.
    if (change.generatesId) run(silent);
    return none;
  };
  const numbers = connection.values(rows, t.bindings);
  const parts = isOrdered ? numbers.map((number) => [number]) : numbers.length > 0 ? [numbers] : [];
  const changePart = (part: Value[]) => {
    if (finish) connection.change({ ...change, sql: finish }, { ...t.bindings, row: part[0] });
    return changeRows(part);
  };
  const result = parts.map(changePart).reduce(together, none);
  if (keep) connection.run(`DROP TABLE ${keep.table}`);
  return result;
}

/** Whether triggers write to tables that have foreign keys or are referred to by some. */
function writesBesideKeys(session: ServerSession, t: Translation, table: FoundTable): boolean {
  const referring = session.connection.schemas.file(table.schema).referringTables();
  const linked = referring.flatMap(({ name, foreignKeys }) => [
    name,
    ...foreignKeys.map((key) => key.table.name),
  ]);
  return reachedTables(session, t).some(
    ({ object }) =>
      !sameName(object, table.definition.name) && linked.some((name) => sameName(name, object)),
  );
}

/** Whether a foreign key refuses the row itself, and not what a trigger writes: SQLite does not tell. */
function isOfRow(
  session: ServerSession,
  { schema, definition }: FoundTable,
  again: () => ReturnType<typeof attempt>,
): boolean {
  const { database } = session.connection;
  database.exec('SAVEPOINT "~alone"');
  try {
    dropTriggers(session, schema, definition.name);
    return "refusal" in again();
  } finally {
    database.exec('ROLLBACK TO "~alone"; RELEASE "~alone"');
  }
}

/** The number of the first row is told by the last one and the count. */
function together(first: Changed, rest: Changed): Changed {
  if (first.changes === 0) return rest;
  const lastInsertRowid = BigInt(first.lastInsertRowid) + BigInt(rest.changes);
  return { changes: first.changes + rest.changes, lastInsertRowid };
}

/** A change that is refused leaves no trace: neither warnings nor counts nor variables. */
export function attempt(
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
    if (error instanceof TriggerFailure || !ignorable.includes(refusal.code)) throw error;
    forget();
    warnings.list.length = known;
    variables.user.clear();
    for (const [name, value] of user) variables.user.set(name, value);
    return { refusal };
  }
}
