import { readPacket, uniqueNames } from "./packet-reader";
import type { WorkingSession } from "./working-session";

export type QueriedRow = Record<string, unknown>;

export interface QueriedResult {
  rows: QueriedRow[];
  /** The type of each column by its name. */
  types: Record<string, string>;
}

/** Runs a statement for the backend itself. Its rows come as records. */
export async function queryResults(
  session: WorkingSession,
  sql: string,
  params: unknown[] = [],
): Promise<QueriedResult[]> {
  const results: QueriedResult[] = [];
  let names: string[] = [];
  await session.execute(sql, params, 10_000, (json) => {
    const { columns, rows = [] } = readPacket(json);
    if (columns) {
      names = uniqueNames(columns.map(({ name }) => name));
      const types = columns.map(({ type }, index) => [names[index], type.toLowerCase()]);
      results.push({ rows: [], types: Object.fromEntries(types) });
    }
    for (const values of rows) {
      results
        .at(-1)
        ?.rows.push(Object.fromEntries(names.map((name, index) => [name, values[index]])));
    }
    return undefined;
  });
  return results;
}

/** Answers how many rows a statement has changed. */
export async function changeRows(
  session: WorkingSession,
  sql: string,
  params: unknown[],
): Promise<number> {
  let count = 0;
  await session.execute(sql, params, 10_000, (json) => {
    count += readPacket(json).rows_affected ?? 0;
    return undefined;
  });
  return count;
}

/** For a statement with one result at most. */
export async function queryRows(
  session: WorkingSession,
  sql: string,
  params?: unknown[],
): Promise<QueriedRow[]> {
  return (await queryResults(session, sql, params))[0]?.rows ?? [];
}
