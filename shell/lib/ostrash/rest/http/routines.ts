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
import type { Bytes } from "./exact-values";
import { bound, ownerId } from "./filter";
import { columnValue, documentValue } from "./json-text";
import type { MappedColumn } from "./mapping";
import { Refusal, somethingGone } from "./refusal";

/** A parameter as it is now. */
interface Parameter {
  /** Under which clients know it. Without one it takes null, and what it gives is kept back. */
  name?: string;
  datatype: string;
  isIn: boolean;
  isOut: boolean;
  /** What it takes, whatever clients send. */
  userId?: Bytes;
}

interface CurrentRoutine extends Omit<ServedRoutine, "parameters"> {
  parameters: Parameter[];
}

/** A routine with its parameters as they are now: by their place, it takes their values. */
export async function currentRoutine(
  session: WorkingSession,
  routine: ServedRoutine,
  userId?: string,
): Promise<CurrentRoutine> {
  const { owner } = routine;
  const type = routine.isFunction ? "FUNCTION" : "PROCEDURE";
  const current = await routineParameters(session, type, routine.schema, routine.name);
  const parameters = current.map(({ datatype, mode, name }): Parameter => {
    const isThis = ({ column }: { column: string }) => sameName(column, String(name));
    const [isIn, isOut] = ["IN", "OUT"].map((way) => String(mode).includes(way));
    const one = { datatype: String(datatype).toLowerCase(), isIn, isOut };
    if (isIn && owner && isThis(owner)) {
      return { ...one, userId: ownerId({ ...owner, ...one, userId }) };
    }
    const mapped = routine.parameters.find(isThis);
    if (isIn && !mapped && !routine.leftOut.some((column) => isThis({ column }))) {
      throw new Refusal(500, "The routine has a parameter that is not offered here.");
    }
    return { ...one, name: mapped?.name };
  });
  const offered = parameters.filter(({ name }) => name !== undefined);
  const hasOwner = parameters.some(({ userId }) => userId);
  if (offered.length < routine.parameters.length || (owner && !hasOwner)) throw somethingGone();
  return { ...routine, parameters };
}

/** Calls a procedure or function with the parameters that a client has sent. */
export async function callRoutine(
  session: WorkingSession,
  routine: CurrentRoutine,
  parameters: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  // Whatever clients send for the owner, as with rows, it isn't taken.
  const known = [...routine.parameters, routine.owner].map((one) => one?.name);
  const unknown = Object.keys(parameters).find((name) => !known.includes(name));
  if (unknown !== undefined) throw new Refusal(400, `There is no parameter "${unknown}".`);
  const sent = ({ datatype, name = "", userId }: Parameter) =>
    bound(userId ?? columnValue(parameters[name] ?? null, datatype));
  const target = quoted(routine.schema, routine.name);

  if (routine.isFunction) {
    const given = routine.parameters.map(sent);
    const sql = `SELECT ${target}(${given.map((one) => one.sql)}) AS result`;
    const values = given.flatMap((one) => one.values);
    const [{ result }] = await queryRows(session, sql, values);
    const [described] = routine.results;
    if (described?.hasFields && described.columns.length === 0) return {};
    return { result: documentValue(result, described?.columns[0]?.datatype ?? "") };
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
  const out = routine.parameters.flatMap(({ datatype, isOut, name }, index) =>
    isOut && name !== undefined ? [{ name, column: `rest_${index}`, datatype }] : [],
  );
  const variablesRead = out.map(({ column }) => `@${column} AS ${column}`);
  const [read = {}] = out.length > 0 ? await queryRows(session, `SELECT ${variablesRead}`) : [];
  return {
    resultSets: resultSets(results, routine.results),
    ...(out.length > 0 && { outParameters: document(read, out) }),
  };
}

type Shown = Pick<MappedColumn, "name" | "column" | "datatype">;

/** Of a result with fields, only these go out. One that nobody has described goes out whole. */
function resultSets(results: QueriedResult[], described: ServedRoutine["results"]): object[] {
  return results.map(({ rows, types }, index) => {
    const mapping = described[index];
    const find = (wanted: string) => Object.keys(types).find((name) => sameName(name, wanted));
    const shown = mapping?.hasFields
      ? mapping.columns.flatMap((one): Shown[] => {
          // The form makes up the column from the field's name.
          const column = find(one.column) ?? find(one.name);
          return column === undefined ? [] : [{ ...one, column }];
        })
      : Object.entries(types).map(([name, datatype]) => ({ name, column: name, datatype }));
    const items = rows.map((row) => document(row, shown));
    return { type: mapping?.name ?? `items${index}`, items };
  });
}

const document = (row: QueriedRow, columns: Shown[]) =>
  Object.fromEntries(
    columns.map(({ column, datatype, name }) => [name, documentValue(row[column], datatype)]),
  );
