import type { ColumnType } from "../types/column-type";
import type { RoutineDefinition } from "../types/definitions";

const text: ColumnType = { name: "text", charset: "utf8mb4", collation: "utf8mb4_0900_ai_ci" };
const number: ColumnType = { name: "bigint", unsigned: true };

const routine = (
  name: string,
  parameter: string,
  type: ColumnType,
  returns: ColumnType,
): RoutineDefinition => ({
  name,
  type: "FUNCTION",
  language: "SQL",
  parameters: [{ name: parameter, mode: "IN", type }],
  returns,
  parameterText: `${parameter} ${type.name}`,
  returnsText: returns.name,
  body: { text: "", sqlMode: "" },
  deterministic: true,
  dataAccess: "NO SQL",
  security: "INVOKER",
  comment: "",
  definer: "ostra.sys@localhost",
  createdAt: "2024-10-15 00:00:00",
  changedAt: "2024-10-15 00:00:00",
});

/** The functions that the schema "sys" offers. */
export const systemRoutines: RoutineDefinition[] = [
  routine("format_bytes", "bytes", text, text),
  routine("format_time", "picoseconds", text, text),
  routine("ps_thread_id", "in_connection_id", number, number),
];
