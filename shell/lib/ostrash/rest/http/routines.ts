import { quoted } from "../../../../../protocol/quoted-names";
import { sameName } from "../../engines/ostra/types/names";
import {
  type QueriedResult,
  type QueriedRow,
  queryResults,
  queryRows,
} from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { routineParameters } from "../offered";
import type { ServedRoutine } from "./catalog";
import { bound } from "./filter";
import { columnValue, documentValue } from "./json-text";
import type { MappedColumn } from "./mapping";
import { Refusal, somethingGone } from "./refusal";

/** A routine with its parameters as they are now: by their place, it takes their values. */
export async function currentRoutine(
  session: WorkingSession,
  routine: ServedRoutine,
): Promise<ServedRoutine> {
  const type = routine.isFunction ? "FUNCTION" : "PROCEDURE";
  const current = await routineParameters(session, type, routine.schema, routine.name);
  const parameters = current.map(({ datatype, mode, name }) => {
    const mapped = routine.parameters.find(({ column }) => sameName(column, String(name)));
    if (!mapped) throw new Refusal(500, "The routine has a parameter that is not offered here.");
    const [isIn, isOut] = ["IN", "OUT"].map((way) => String(mode).includes(way));
    return { ...mapped, datatype: String(datatype).toLowerCase(), isIn, isOut };
  });
  if (parameters.length < routine.parameters.length) throw somethingGone();
  return { ...routine, parameters };
}

/** Calls a procedure or function with the parameters that a client has sent. */
export async function callRoutine(
  session: WorkingSession,
  routine: ServedRoutine,
  parameters: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const known = routine.parameters.map(({ name }) => name);
  const unknown = Object.keys(parameters).find((name) => !known.includes(name));
  if (unknown !== undefined) throw new Refusal(400, `There is no parameter "${unknown}".`);
  const sent = ({ datatype, name }: MappedColumn) =>
    bound(columnValue(parameters[name] ?? null, datatype));
  const target = quoted(routine.schema, routine.name);

  if (routine.isFunction) {
    const given = routine.parameters.map(sent);
    const sql = `SELECT ${target}(${given.map((one) => one.sql)}) AS result`;
    const values = given.flatMap((one) => one.values);
    const [{ result }] = await queryRows(session, sql, values);
    const type = routine.results[0]?.columns[0]?.datatype ?? "";
    return { result: documentValue(result, type) };
  }

  // What comes out needs a variable, and what goes both ways brings its value in it.
  const variables = routine.parameters.map((one, index) =>
    one.isOut ? { sql: `@rest_${index}`, values: [] } : sent(one),
  );
  for (const [index, parameter] of routine.parameters.entries()) {
    if (!parameter.isOut) continue;
    const { sql, values } = parameter.isIn ? sent(parameter) : bound(null);
    await queryRows(session, `SET @rest_${index} = ${sql}`, values);
  }
  const call = `CALL ${target}(${variables.map(({ sql }) => sql)})`;
  const values = variables.flatMap((one) => one.values);
  const results = await queryResults(session, call, values);
  const out = routine.parameters.flatMap(({ isOut, name }, index) =>
    isOut ? [`@rest_${index} AS ${quoted(name)}`] : [],
  );
  const [read = {}] = out.length > 0 ? await queryRows(session, `SELECT ${out}`) : [];
  return {
    resultSets: results.map((result, index) => resultSet(result, routine.results[index], index)),
    ...(out.length > 0 && { outParameters: document(read, routine.parameters, "name") }),
  };
}

function resultSet(
  { rows, types }: QueriedResult,
  described: ServedRoutine["results"][number] | undefined,
  index: number,
): object {
  const columns = described?.columns ?? [];
  return {
    type: described?.name ?? `items${index}`,
    items: rows.map((row) => document(row, columns, "column", types)),
  };
}

/** Under the names that were designed, where there are some. */
function document(
  row: QueriedRow,
  columns: MappedColumn[],
  by: "name" | "column",
  types: Record<string, string> = {},
) {
  return Object.fromEntries(
    Object.entries(row).map(([name, value]) => {
      const column = columns.find((one) => one[by] === name);
      return [column?.name ?? name, documentValue(value, column?.datatype ?? types[name] ?? "")];
    }),
  );
}
