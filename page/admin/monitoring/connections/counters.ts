import type { ShellInterfaceSqlEditor } from "../../../messaging";
import { queryValues } from "../../../messaging/shell/query-records";

/** What the server counts about its connections as a whole. */
export interface Counters {
  version: string;
  connected: number;
  limit: number;
  mostSeen: number;
  errors: number;
  abortedClients: number;
  abortedConnects: number;
  rejected: number;
  threadPool?: { groups?: number; running: number };
}

const errorCounters = ["accept", "internal", "peer_address", "select", "tcpwrap"].map(
  (cause) => `Connection_errors_${cause}`,
);
const statusNames = [
  ...errorCounters,
  "Connection_errors_max_connections",
  "Aborted_clients",
  "Aborted_connects",
  "Max_used_connections",
  "Threads_connected",
  "Threads_running",
];
const variableNames = ["version_comment", "max_connections", "thread_handling", "thread_pool_size"];

const listOf = (names: readonly string[]) => names.map((name) => `'${name}'`).join(", ");

export async function readCounters(
  backend: Pick<ShellInterfaceSqlEditor, "executeService">,
): Promise<Counters> {
  const [variables, status] = await Promise.all([
    queryValues(backend, `show variables where VARIABLE_NAME in (${listOf(variableNames)})`),
    queryValues(backend, `show global status where VARIABLE_NAME in (${listOf(statusNames)})`),
  ]);
  return countersOf(variables, status);
}

function countersOf(
  variables: ReadonlyMap<string, string>,
  status: ReadonlyMap<string, string>,
): Counters {
  const count = (name: string) => Number(status.get(name) ?? 0);
  const groups = variables.get("thread_pool_size");
  return {
    version: variables.get("version_comment") || "none",
    connected: count("Threads_connected"),
    limit: Number(variables.get("max_connections") ?? 0),
    mostSeen: count("Max_used_connections"),
    errors: errorCounters.reduce((sum, name) => sum + count(name), 0),
    abortedClients: count("Aborted_clients"),
    abortedConnects: count("Aborted_connects"),
    rejected: count("Connection_errors_max_connections"),
    threadPool:
      variables.get("thread_handling") === "loaded-dynamically"
        ? { groups: groups ? Number(groups) : undefined, running: count("Threads_running") }
        : undefined,
  };
}
