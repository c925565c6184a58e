import { readPacket, uniqueNames } from "../console/sql-replies";
import type { DatabaseSession } from "./database-session";

export type QueriedRow = Record<string, unknown>;

/** Runs a statement for the backend itself. Its rows come as records. */
export async function queryRows(
  session: DatabaseSession,
  sql: string,
  params: unknown[] = [],
): Promise<QueriedRow[]> {
  const found: QueriedRow[] = [];
  let names: string[] = [];
  await session.execute(sql, params, 10_000, (json) => {
    const { columns, rows = [] } = readPacket(json);
    if (columns) names = uniqueNames(columns.map(({ name }) => name));
    for (const values of rows) {
      found.push(Object.fromEntries(names.map((name, index) => [name, values[index]])));
    }
    return undefined;
  });
  return found;
}
