import { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { GivenValue, Translation } from "../pieces/translation";
import type { Change, Expression, Query, Target } from "../reading/syntax";
import { AutoValues, lastNumber } from "../session/auto-values";
import { ChangeNotes } from "../session/change-notes";
import { type Connection, toBindings } from "../session/connection";
import { serverFailure, usedUp } from "../session/failures";
import { fromSqlite } from "../session/natives";
import type { Run, ServerSession, StatementText } from "../session/server-session";
import { requireWriter } from "../session/table-rights";
import { fitted } from "../session/variables";
import { whileSet } from "../session/while-set";
import { rowNumberColumn, type TranslatedChange } from "../translating/changes";
import { translateDelete } from "../translating/deletes";
import { condition, expression } from "../translating/expressions";
import { translateInsert } from "../translating/inserts";
import { translateQuery } from "../translating/queries";
import { type OutputColumn, Scope } from "../translating/scope";
import { translateUpdate } from "../translating/updates";
import {
  type ColumnType,
  familyOf,
  filledLength,
  isTextual,
  type Value,
} from "../types/column-type";
import { decimalText } from "../types/decimal";
import { isSystemSchema, tableKey } from "../types/names";
import { resultColumn, valueReader } from "../types/result-columns";
import { largestStored } from "../types/store";
import { withAnswers } from "./functions-first";
import { PassingChange } from "./passing-change";
import { changeRows, replaceTogether } from "./row-changes";

/** Runs a query and hands its rows to the sink, or to the variables behind INTO. */
export function runQuery(session: ServerSession, query: Query, run: Run): void {
  const { t, made } = session.steps.translate(query, run, (t) => translateQuery(t, query));
  const { columns } = made;
  session.enterTransaction();
  session.prepare(t);
  const isOpen = lockRows(session, query, t);
  const sql = isOpen ? made.sql : `SELECT * FROM (${made.sql}) WHERE false`;
  if (query.into) {
    const count = fillVariables(session, query.into, readRows(session, t, sql, columns), columns);
    Object.assign(session.variables, { foundRows: count, rowCount: count });
    run.sink.end({ rowsAffected: count });
    return;
  }
  const describe = () =>
    run.sink.columns(columns.map(({ name, type }) => resultColumn(name, type)));
  const lengths = columns.map(({ type }) => (type ? filledLength(type) : 0));
  const isFilled = lengths.some((length) => length > 0);
  let count = 0;
  for (const row of readRows(session, t, sql, columns)) {
    // A query that fails on its first row has no result, not an empty one.
    if (count++ === 0) {
      describe();
    }
    run.sink.row(isFilled ? row.map((value, index) => filled(value, lengths[index])) : row);
  }
  if (count === 0) {
    describe();
  }
  session.variables.foundRows =
    query.kind === "select" && query.countsAll && query.limit
      ? countWithoutLimit(session, query, run)
      : count;
  session.variables.rowCount = -1;
  run.sink.end({ rowsAffected: 0 });
}

const filled = (value: unknown, length: number) =>
  length === 0 || value === null ? value : String(value).padStart(length, "0");

/** The query with the limit that the session sets for those without; stored programs have none. */
export function shortened(session: ServerSession, query: Query): Query {
  const most = session.settings.get("", "sql_select_limit") as number | bigint;
  if (query.limit || session.depth > 0 || most > Number.MAX_SAFE_INTEGER) return query;
  const at = { start: 0, end: 0 };
  const count: Expression = { kind: "literal", type: "integer", value: Number(most), ...at };
  return { ...query, limit: { count } };
}

function countWithoutLimit(session: ServerSession, query: Query, run: Run): number {
  const t = session.translation(run);
  const { sql } = translateQuery(t, { ...query, limit: undefined, order: undefined });
  return Number(session.connection.values(`SELECT count(*) FROM (${sql})`, t.bindings)[0]);
}

/**
 * FOR UPDATE and FOR SHARE hold off all other writers of the schemas that are read. Which rows others have
 * locked is not known: SKIP LOCKED waits for them, and skips all rows where that takes too long.
 */
function lockRows(session: ServerSession, { lock }: Query, t: Translation): boolean {
  const { connection } = session;
  if (lock && !lock.share) requireWriter(session, t);
  if (!lock || !(connection.inTransaction || lock.noWait)) return true;
  try {
    whileSet(connection, { patience: lock.noWait ? 0 : connection.patience }, () => {
      for (const { table } of t.tables.values()) {
        if (isSystemSchema(table.schema)) continue;
        connection.lockForWriting({ schema: table.schema, object: table.definition.name });
      }
      connection.schemas.check();
    });
    return true;
  } catch (error) {
    const isHeld =
      error instanceof EngineError && error.code === serverError("lockWaitTimeout").code;
    if (isHeld && lock.skips) return false;
    throw isHeld && lock.noWait ? serverError("lockedByOthers") : error;
  }
}

/** Reads rows in the form in which they leave the server. */
export function* readRows(
  session: ServerSession,
  t: Translation,
  sql: string,
  columns: OutputColumn[],
): Generator<unknown[]> {
  const readers = columns.map(({ type }) => valueReader(type));
  try {
    const statement = session.connection.attempt(undefined, () =>
      session.connection.prepare(sql).raw(),
    );
    const rows = statement.iterate(toBindings(t.bindings)) as IterableIterator<unknown[]>;
    for (const row of rows) {
      for (let index = 0; index < row.length; index++) {
        if (row[index] !== null) {
          row[index] = readers[index](row[index]);
        }
      }
      yield row;
    }
  } catch (error) {
    throw serverFailure(error);
  }
}

/** The same for SQL that answers exactly one row, as the steps of programs do again and again. */
function readRow(
  { connection }: ServerSession,
  t: Translation,
  sql: string,
  types: (ColumnType | undefined)[],
): unknown[] {
  try {
    const row = connection.attempt(undefined, () =>
      connection.prepare(sql).raw().get(toBindings(t.bindings)),
    ) as unknown[];
    return row.map((value, index) => (value === null ? null : valueReader(types[index])(value)));
  } catch (error) {
    throw serverFailure(error);
  }
}

/** Answers whether there was a row to fill them from: 1 or 0. */
function fillVariables(
  session: ServerSession,
  targets: Target[],
  rows: Generator<unknown[]>,
  columns: OutputColumn[],
): number {
  if (targets.length !== columns.length) throw serverError("intoVariables");
  const first = rows.next();
  if (first.done) {
    session.warnings.tolerate(serverError("noData"));
    return 0;
  }
  if (!rows.next().done) {
    rows.return(undefined);
    throw new EngineError("Result consisted of more than one row", 1172);
  }
  for (const [index, target] of targets.entries()) {
    assign(session, target, first.value[index] as Value, columns[index].type);
  }
  return 1;
}

/** Gives a value to a variable of the user or of the stored program that runs. */
export function assign(
  session: ServerSession,
  target: Target,
  value: Value,
  type?: ColumnType,
): void {
  if ("variable" in target) {
    session.variables.setUser(target.variable, { value, type });
    return;
  }
  const local = session.variables.findLocal(target.local);
  if (!local) throw serverError("undeclaredVariable", target.local);
  // As a text a decimal has all the digits of its type.
  const isWritten = value !== null && type && familyOf(type) === "decimal" && isTextual(local.type);
  const given = isWritten ? decimalText(value, type.scale ?? 0) : value;
  const name = target.local.slice(target.local.indexOf(".") + 1);
  local.value = fitted(session, { name, ...local }, given);
}

/** Works out expressions that stand outside of any query. */
export function evaluate(
  session: ServerSession,
  nodes: Expression[],
  run: StatementText,
): GivenValue[] {
  return withAnswers(session, nodes, run, (forms) => workedOut(session, forms, run));
}

/** The same without a look at the functions that are called. */
export function workedOut(
  session: ServerSession,
  nodes: Expression[],
  run: StatementText,
): GivenValue[] {
  const { t, made } = session.steps.translate(nodes.length === 1 ? nodes[0] : nodes, run, (t) => {
    const pieces = nodes.map((node) => expression(t, new Scope(), node));
    return { pieces, sql: `SELECT ${pieces.map(({ sql }) => sql).join(", ")}` };
  });
  const { pieces, sql } = made;
  if (pieces.every((piece) => piece.constant !== undefined)) {
    return pieces.map(({ constant, type }) => ({ value: constant!, type }));
  }
  session.prepare(t);
  const types = pieces.map(({ type }) => type);
  const row = readRow(session, t, sql, types);
  return row.map((value, index) => ({ value: value as Value, type: types[index] }));
}

export function isTrue(session: ServerSession, node: Expression, run: StatementText): boolean {
  return withAnswers(session, [node], run, ([form]) => {
    const { t, made: sql } = session.steps.translate(
      form,
      run,
      (t) => `SELECT (${condition(t, new Scope(), form)}) IS TRUE`,
    );
    session.prepare(t);
    return session.connection.values(sql, t.bindings)[0] === 1;
  });
}

const translators = { insert: translateInsert, update: translateUpdate, delete: translateDelete };

export const translateChange = (t: Translation, node: Change): TranslatedChange =>
  (translators[node.kind] as (t: Translation, node: Change) => TranslatedChange)(t, node);

export function runChange(session: ServerSession, node: Change, run: Run): void {
  const { t, made: change } = session.steps.translate(node, run, (t) => translateChange(t, node));
  session.enterTransaction();
  session.prepare(t);
  if (node.kind !== "insert" && !node.limit && session.settings.get("", "sql_safe_updates")) {
    requireKey(session, change, t);
  }
  const rowsAffected = session.change(t, () => {
    session.autoValues = t.counter && new AutoValues(session.connection, t.counter);
    session.changeNotes = new ChangeNotes();
    return changeAll(session, change, t);
  });
  session.variables.rowCount = rowsAffected;
  run.sink.end({ rowsAffected });
}

/** Functions in the statement itself read its table for each row as it was before the first. */
function changeAlike(session: ServerSession, change: TranslatedChange, t: Translation): number {
  const { definition, schema } = change.table;
  const key = tableKey(schema, definition.name);
  if (session.isInTrigger || session.connection.changed.has(key)) {
    return changeOnce(session, change, t);
  }
  return whileSet(session, { changing: key }, () => changeOnce(session, change, t));
}

/** A statement can change several tables, one after the other. */
function partsOf(change: TranslatedChange): TranslatedChange[] {
  return [change, ...(change.next ? partsOf(change.next) : [])];
}

/** Refuses to change rows that would be found by reading the whole table. */
function requireKey(session: ServerSession, change: TranslatedChange, t: Translation): void {
  for (const one of partsOf(change)) {
    const { schema, definition } = one.table;
    const lines = session.connection.database
      .prepare(`EXPLAIN QUERY PLAN ${(one.keep ?? one).sql}`)
      .all(toBindings(t.bindings)) as { detail: string }[];
    const isScanned = lines.some(({ detail }) => {
      const table = t.named.get(/^SCAN (.+?)(?: USING .*)?$/.exec(detail)?.[1] ?? "");
      return table?.schema === schema && table.definition.name === definition.name;
    });
    if (isScanned || lines.length === 0) throw serverError("unsafeChange");
  }
}

function changeOnce(session: ServerSession, change: TranslatedChange, t: Translation): number {
  const rowsAffected = change.passing
    ? (replaceTogether(session, change, t) ?? new PassingChange(session, change, t).run())
    : changeTogether(session, change, t);
  const { autoValues, changeNotes, variables } = session;
  const found = changeNotes.isIdChosen ? null : changeNotes.updated.last;
  variables.lastInsertId = autoValues?.firstKept ?? found ?? variables.lastInsertId;
  return rowsAffected;
}

function changeTogether(session: ServerSession, change: TranslatedChange, t: Translation): number {
  const { changeNotes, connection, variables } = session;
  if (change.isCounted) {
    checkCounter(connection, change);
    const { changes, lastInsertRowid } = connection.change(change, t.bindings);
    if (changes > 0) {
      variables.lastInsertId = fromSqlite(BigInt(lastInsertRowid) - BigInt(changes) + 1n);
    }
    return changes;
  }
  const changes = changeRows(session, change, t);
  // A row counts twice when it was updated instead of inserted.
  return changes + changeNotes.updated.count;
}

/** SQLite would say that the disk is full, and take back all that the transaction has done. */
function checkCounter(connection: Connection, { table }: TranslatedChange): void {
  const isLong = rowNumberColumn(table.definition)?.type.name === "bigint";
  if (isLong && lastNumber(connection, table) === largestStored) throw usedUp(table.definition);
}

/** Rows of several joined tables are found before the first of them goes or changes. */
function changeAll(session: ServerSession, first: TranslatedChange, t: Translation): number {
  const all = partsOf(first);
  const { connection } = session;
  const found = all.flatMap(({ keep }) => keep ?? []);
  for (const keep of found) connection.keep(keep, t.bindings);
  const counts = all.map((change) => changeAlike(session, change, t));
  for (const { table } of found) connection.run(`DROP TABLE ${table}`);
  return counts.reduce((sum, count) => sum + count);
}
