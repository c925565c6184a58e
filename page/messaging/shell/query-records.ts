import type { ShellInterfaceDb } from "./db";

/** For pages that show what the server says of itself: a record for each row. */
export async function queryRecords<Row extends object>(
  backend: Pick<ShellInterfaceDb, "executeService">,
  sql: string,
  params?: unknown[],
): Promise<Row[]> {
  const result = await backend.executeService(sql, params);
  // Without a session there is no answer, which must not look like an empty list.
  if (!result) throw new Error("The connection is closed.");
  const { columns = [], rows = [] } = result;
  // There may be thousands every second: this way costs a fifth of `Object.fromEntries`.
  return rows.map((row) => {
    const record: Record<string, unknown> = {};
    for (let index = 0; index < columns.length; index++) record[columns[index].name] = row[index];
    return record as Row;
  });
}

/** For listings of names with their values. A name that comes twice keeps its last value. */
export async function queryValues(
  backend: Pick<ShellInterfaceDb, "executeService">,
  sql: string,
): Promise<Map<string, string>> {
  const result = await backend.executeService(sql);
  if (!result) throw new Error("The connection is closed.");
  return new Map((result.rows ?? []).map(([name, value]) => [String(name), String(value ?? "")]));
}
