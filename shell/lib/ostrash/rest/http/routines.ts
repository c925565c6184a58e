import { quoted } from "../../../../../protocol/quoted-names";
import { findNamed, sameName } from "../../engines/ostra/types/names";
import {
  type QueriedResult,
  type QueriedRow,
  queryResults,
  queryRows,
} from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { storedRoutine } from "../offered";
import type { ServedRoutine } from "./catalog";
import { bound, type Condition } from "./filter";
import { columnValue, documentValue } from "./json-text";
import { type MappedColumn, ownerId } from "./mapping";
import { Refusal, refusalOf, somethingGone } from "./refusal";

/** A published routine with its parameters and types as they are now: since then, it can have been made anew. */
export interface CurrentRoutine extends ServedRoutine {
  /** All that it takes and gives, in its order. */
  stored: StoredParameter[];
}

type StoredParameter = Pick<MappedColumn, "column" | "datatype" | "isIn" | "isOut">;

export async function currentRoutine(
  session: WorkingSession,
  routine: ServedRoutine,
): Promise<CurrentRoutine> {
  const { isFunction, name, schema } = routine;
  const type = isFunction ? "FUNCTION" : "PROCEDURE";
  const { parameters, returns } = await storedRoutine(session, type, schema, name);
  const stored = parameters.map((one) => {
    const [isIn, isOut] = ["IN", "OUT"].map((way) => String(one.mode).includes(way));
    return { column: String(one.name), datatype: String(one.datatype).toLowerCase(), isIn, isOut };
  });
  const results = routine.results.map((result) => ({
    ...result,
    columns: result.columns.map((one) => ({
      ...one,
      datatype: returns?.toLowerCase() ?? one.datatype,
    })),
  }));
  const asStored = (one: MappedColumn) => ({ ...one, ...stored.find(isFor(one)) });
  return {
    ...routine,
    ...{ results, stored, parameters: routine.parameters.map(asStored) },
    owner: routine.owner && asStored(routine.owner),
  };
}

const isFor =
  ({ column }: { column: string }) =>
  (other: { column: string }) =>
    sameName(column, other.column);

type Answer = Promise<Record<string, unknown>>;

/** What calls a procedure or function with the parameters that a client has sent. */
export function callOf(
  routine: CurrentRoutine,
  sent: Record<string, unknown>,
  userId?: string,
): (session: WorkingSession) => Answer {
  const given = givenTo(routine, sent, userId);
  const call = routine.isFunction ? callFunction : callProcedure;
  return (session) =>
    call(session, routine, given).catch((error) => {
      throw refusalOf(error, routine.parameters);
    });
}

/** What each parameter takes, in their order. */
function givenTo(
  { leftOut, name, owner, parameters, stored }: CurrentRoutine,
  sent: Record<string, unknown>,
  userId?: string,
): Condition[] {
  // Whatever clients send for the owner, as with rows, it isn't taken.
  const unknown = Object.keys(sent).find(
    (one) => one !== owner?.name && !parameters.some((known) => known.name === one),
  );
  if (unknown !== undefined) throw new Refusal(400, `There is no parameter "${unknown}".`);
  const valueFor = (one: StoredParameter): unknown => {
    if (!one.isIn) return null;
    if (owner && isFor(owner)(one)) return ownerId(owner, userId);
    const shown = parameters.find(isFor(one));
    if (shown) {
      return columnValue(Object.hasOwn(sent, shown.name) ? sent[shown.name] : null, one.datatype);
    }
    if (leftOut.some((column) => sameName(column, one.column))) return null;
    const message = "The routine has a parameter that is not offered here.";
    throw new Refusal(500, message, `It is ${one.column}.`);
  };
  const given = stored.map((one) => bound(valueFor(one)));
  const gone = [...parameters, ...(owner ? [owner] : [])].find((one) => !stored.some(isFor(one)));
  if (gone) throw somethingGone(`${name} has no parameter ${gone.column}.`);
  if (owner?.isIn === false) throw somethingGone(`${name} takes no ${owner.column}.`);
  return given;
}

async function callFunction(
  session: WorkingSession,
  { name, results, schema }: CurrentRoutine,
  given: Condition[],
): Answer {
  const { sql, values } = list(given);
  const call = `SELECT ${quoted(schema, name)}(${sql}) AS result`;
  const [{ result }] = await queryRows(session, call, values);
  const [described] = results;
  if (described?.columns.length === 0) return {};
  return { result: documentValue(result, described?.columns[0].datatype ?? "") };
}

async function callProcedure(
  session: WorkingSession,
  { name, parameters, results, schema, stored }: CurrentRoutine,
  given: Condition[],
): Answer {
  // What comes out needs a variable, and what goes both ways brings its value in it.
  const taken = [...given];
  for (const [index, one] of stored.entries()) {
    if (!one.isOut) continue;
    await queryRows(session, `SET @rest_${index} = ${given[index].sql}`, given[index].values);
    taken[index] = { sql: `@rest_${index}`, values: [] };
  }
  const { sql, values } = list(taken);
  const answered = await queryResults(session, `CALL ${quoted(schema, name)}(${sql})`, values);
  const out = stored.flatMap((one, index) => {
    const shown = one.isOut && parameters.find(isFor(one));
    return shown ? [{ ...shown, column: `rest_${index}` }] : [];
  });
  const read = out.map(({ column }) => `@${column} AS ${column}`);
  const [row = {}] = out.length > 0 ? await queryRows(session, `SELECT ${read}`) : [];
  return {
    resultSets: resultSets(answered, results),
    ...(out.length > 0 && { outParameters: document(row, out) }),
  };
}

const list = (all: Condition[]): Condition => ({
  sql: String(all.map(({ sql }) => sql)),
  values: all.flatMap(({ values }) => values),
});

type Shown = Pick<MappedColumn, "name" | "column" | "datatype">;

/** What is described goes out, and nothing beside it. Without any description, everything does. */
function resultSets(results: QueriedResult[], described: ServedRoutine["results"]): object[] {
  return results.slice(0, described.length || undefined).map(({ rows, types }, index) => {
    const mapping = described[index];
    const all = Object.entries(types).map(([name, datatype]) => ({ name, column: name, datatype }));
    const shown = mapping?.columns.flatMap((one): Shown[] => {
      // The form makes "per_day" up for a field that is called "perDay".
      const found = findNamed(all, one.column) ?? findNamed(all, one.column.replaceAll("_", ""));
      return found ? [{ ...one, column: found.column }] : [];
    });
    const items = rows.map((row) => document(row, shown ?? all));
    return { type: mapping?.name ?? `items${index}`, items };
  });
}

const document = (row: QueriedRow, columns: Shown[]) =>
  Object.fromEntries(
    columns.map(({ column, datatype, name }) => [name, documentValue(row[column], datatype)]),
  );
