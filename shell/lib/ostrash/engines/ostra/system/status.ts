import type { ServerSession } from "../session/server-session";
import { allProcesses } from "./processes";

/** The counters of SHOW STATUS, worked out from what the server knows. */
export function statusValues(session: ServerSession): [string, string][] {
  const { server, statistics } = session.parts;
  const digests = statistics.allDigests();
  const sum = (pick: (digest: (typeof digests)[number]) => number) =>
    digests.reduce((total, digest) => total + pick(digest), 0);
  const count = (words: RegExp) => sum((digest) => (words.test(digest.text) ? digest.count : 0));
  const all = allProcesses(session);
  const waits = session.locks.list().filter((lock) => lock.kind === "row").length;
  const counted = server.all<{ name: string; value: number }>("SELECT name, value FROM counters");
  const values: Record<string, number | string> = {
    Aborted_clients: 0,
    Aborted_connects: 0,
    Com_begin: count(/^(BEGIN|START TRANSACTION)/),
    Com_call_procedure: count(/^CALL/),
    Com_commit: count(/^COMMIT/),
    Com_delete: count(/^DELETE/),
    Com_insert: count(/^INSERT/),
    Com_rollback: count(/^ROLLBACK/),
    Com_select: count(/^SELECT/),
    Com_update: count(/^UPDATE/),
    Connection_errors_accept: 0,
    Connection_errors_internal: 0,
    Connection_errors_max_connections: 0,
    Connection_errors_peer_address: 0,
    Connection_errors_select: 0,
    Connection_errors_tcpwrap: 0,
    Connections: Math.max(0, ...all.map(({ id }) => id)),
    Created_tmp_tables: sum((digest) => digest.temporaryTables),
    Korbe_buffer_pool_bytes_data: process.memoryUsage().external,
    Korbe_page_size: 4096,
    Korbe_redo_log_enabled: "ON",
    Korbe_row_lock_current_waits: waits,
    Last_query_cost: "0.000000",
    Max_used_connections: 0,
    Open_tables: session.connection.schemas.all().length,
    Queries: sum((digest) => digest.count),
    qel_memory_used: heapShare(),
    qel_status: "Active",
    Questions: sum((digest) => digest.count),
    Select_full_join: sum((digest) => digest.joinScans),
    Select_scan: sum((digest) => digest.scans),
    Slow_queries: sum((digest) => (digest.longest > 1e13 ? 1 : 0)),
    Sort_scan: sum((digest) => digest.sorts),
    Ssl_cipher: "",
    Ssl_version: "",
    Threads_cached: 0,
    Threads_connected: all.length,
    Threads_created: all.length,
    Threads_running: all.filter(({ command }) => command === "Query").length,
    Uptime: Math.max(1, Math.round((Date.now() - server.startedAt) / 1000)),
    ...Object.fromEntries(counted.map(({ name, value }) => [name, value])),
  };
  return Object.entries(values).map(([name, value]) => [name, String(value)]);
}

/** Routines in other languages share the heap of the process. In percent. */
function heapShare(): number {
  const { heapTotal, heapUsed } = process.memoryUsage();
  return Math.round((100 * heapUsed) / heapTotal);
}
