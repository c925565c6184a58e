import { createHash } from "node:crypto";
import type { DatabaseSession } from "../sessions/database-session";
import { type QueriedRow, queryRows } from "../sessions/query-rows";

/** Bytes that the analytics engine of this machine has for documents. */
const memoryTotal = 16 * 2 ** 30;

export interface KnownStatus {
  schemaName?: string;
  memoryUsed?: number;
  memoryTotal?: number;
  tablesHash?: string;
  tasksHash?: string;
}

/** Tables with documents and the tasks that load them, without what the page has already. */
export async function tarnpoolStatus(session: DatabaseSession, known: KnownStatus) {
  const all = await queryRows(
    session,
    "SELECT * FROM ostra_tasks.vector_table_i ORDER BY schema_name, table_name",
  );
  const used = all.reduce((sum, one) => sum + (one.loaded ? Number(one.data_length) : 0), 0);
  const isSameMemory = known.memoryUsed === used && known.memoryTotal === memoryTotal;
  const tables = all.filter(({ schema_name }) => schema_name === known.schemaName).map(tableOf);
  const tasks = (await queryRows(session, "SELECT * FROM ostra_tasks.task_i")).map(taskOf);
  const tablesHash = hashOf([known.schemaName, tables]);
  const tasksHash = hashOf(tasks);
  return {
    ...(!isSameMemory && { memory_status: { memory_total: memoryTotal, memory_used: used } }),
    ...(known.schemaName !== undefined &&
      tablesHash !== known.tablesHash && { table_status: { tables, hash: tablesHash } }),
    ...(tasksHash !== known.tasksHash && { task_status: { tasks, hash: tasksHash } }),
  };
}

const hashOf = (value: unknown) =>
  createHash("sha256").update(JSON.stringify(value)).digest("hex").slice(0, 32);

const tableOf = ({ row_count, loaded, ...table }: QueriedRow) => ({
  ...table,
  loaded: Boolean(loaded),
  rows: row_count,
});

function taskOf({ data, type, ...task }: QueriedRow) {
  const { description = "", schema_name, items = [] } = readRecord(data);
  const { progress } = task;
  return {
    ...task,
    description,
    schema_name,
    items: (items as object[]).map((item) => ({ ...item, progress })),
  };
}

/** Tasks of others may hold anything. */
function readRecord(text: unknown): Record<string, unknown> {
  try {
    const record = Object(JSON.parse(String(text)));
    return Array.isArray(record.items ?? []) ? record : {};
  } catch {
    return {};
  }
}
