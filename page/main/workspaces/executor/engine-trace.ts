import type { SqlExecutionResult } from "../../../messaging/shell/db";

type Execute = (sql: string) => Promise<SqlExecutionResult | undefined>;

const saveSettings =
  'SET @old_optimizer_trace = @@optimizer_trace, @old_optimizer_trace_offset = @@optimizer_trace_offset, @@optimizer_trace = "enabled=on", @@optimizer_trace_offset = -2;';
const readTrace =
  "SELECT QUERY, TRACE->'$**.Swale_Offload_Fails', TRACE->'$**.secondary_engine_not_used' FROM INFORMATION_SCHEMA.OPTIMIZER_TRACE;";
const restoreSettings =
  "SET @@optimizer_trace = @old_optimizer_trace, @@optimizer_trace_offset = @old_optimizer_trace_offset;";

/** Asks the server why a statement cannot run on the secondary engine. It does not always say. */
export async function reasonAgainstOffload(
  sql: string,
  isExplained: boolean,
  execute: Execute,
): Promise<string | undefined> {
  await execute(saveSettings);
  try {
    await execute(isExplained ? sql : `explain ${sql}`);
    const [row] = (await execute(readTrace))?.rows ?? [];
    return reasonIn(row?.[1] ?? row?.[2]);
  } finally {
    await execute(restoreSettings);
  }
}

/** The trace lists records, whose first value is the reason. */
function reasonIn(trace: unknown): string | undefined {
  if (typeof trace !== "string") return undefined;
  const [first] = JSON.parse(trace) as object[];
  const [reason] = Object.values(first ?? {});
  return reason === undefined ? undefined : String(reason);
}
