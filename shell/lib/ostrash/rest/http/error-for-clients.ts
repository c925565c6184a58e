import { EngineError } from "../../engines/engine";
import { sameName } from "../../engines/ostra/types/names";
import type { MappedColumn } from "./mapping";

/** What a routine or trigger says by itself, for whoever has called it. */
const signalled = 1644;

/**
 * An error of the database in the names that clients know. What it quotes besides, they have sent: all else could
 * be something that is left out.
 */
export function errorForClients(
  error: unknown,
  columns: ReadonlyArray<Pick<MappedColumn, "name" | "column">>,
  sent: unknown,
): unknown {
  if (!(error instanceof EngineError) || error.code === signalled) return error;
  const values = valuesIn(sent);
  let isKnown = true;
  // Behind a constraint stands which other tables hold to it.
  const [problem] = error.message.split(" (`");
  const message = problem.replaceAll(/(['`"])(.*?)\1/gs, (whole, _, text: string) => {
    const column = columns.find((one) => sameName(one.column, text));
    if (column) return `'${column.name}'`;
    // Long ones are cut.
    isKnown &&= values.some((value) => value.startsWith(text));
    return whole;
  });
  const told = isKnown ? message : "The database has refused this request.";
  return new EngineError(told, error.code, { cause: error });
}

const valuesIn = (sent: unknown): string[] =>
  typeof sent === "object" && sent !== null
    ? Object.values(sent).flatMap(valuesIn)
    : [String(sent)];
