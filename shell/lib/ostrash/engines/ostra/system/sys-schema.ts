import { formatBytes, formatTime } from "../functions/server";
import type { ServerSession } from "../session/server-session";
import { versionComment } from "../session/settings";
import { type EventTotals, rowsExamined } from "../session/statistics";
import type { Row, SystemSchema, SystemTable } from "../session/system-tables";
import { threadId } from "../session/variables";
import type { Value } from "../types/column-type";
import { addTotals, moment } from "./performance-schema";
import { type Process, processes, seenDigests, seenEvents, transactionStart } from "./processes";

/** A view for people beside the one with bare numbers, which has the same name behind "x$". */
function withRaw(
  name: string,
  table: SystemTable,
  formats: Record<string, (value: Value) => string>,
): SystemSchema {
  const columns = table.columns
    .split(", ")
    .map((column) => (formats[column.split(" ")[0]] ? column.split(" ")[0] : column))
    .join(", ");
  const formatted = (row: Row) =>
    Object.fromEntries(
      Object.entries(row).map(([key, value]) => [
        key,
        formats[key] && value !== null && value !== undefined ? formats[key](value) : value,
      ]),
    );
  return {
    [`x$${name}`]: table,
    [name]: { columns, rows: (session) => table.rows(session).map(formatted) },
  };
}

const memoryColumns =
  "current_count_used unsigned, current_allocated unsigned, current_avg_alloc unsigned, current_max_alloc unsigned, " +
  "total_allocated unsigned";

const memoryFormats = {
  current_allocated: formatBytes,
  current_avg_alloc: formatBytes,
  current_max_alloc: formatBytes,
  total_allocated: formatBytes,
};

function memoryRow(sizes: number[]): Row {
  const total = sizes.reduce((sum, size) => sum + size, 0);
  return {
    current_count_used: sizes.length,
    current_allocated: total,
    current_avg_alloc: sizes.length > 0 ? Math.round(total / sizes.length) : 0,
    current_max_alloc: Math.max(0, ...sizes),
    total_allocated: total,
  };
}

/** Each session is a process of its own, so its memory is that of the process. */
function memoryOf(session: ServerSession): { process: Process; size: number }[] {
  const threads = session.parts.statistics.allThreads();
  return processes(session)
    .map((one) => ({
      process: one,
      size: one.isOwn ? process.memoryUsage.rss() : (threads.get(one.id)?.memory ?? 0),
    }))
    .sort((one, other) => other.size - one.size);
}

const memoryBy = (key: "user" | "host"): SystemTable => ({
  columns: `${key}, ${memoryColumns}`,
  rows: (session) => {
    const groups = new Map<string, number[]>();
    for (const { process: one, size } of memoryOf(session)) {
      groups.set(one[key], [...(groups.get(one[key]) ?? []), size]);
    }
    return [...groups].map(([name, sizes]) => ({ [key]: name, ...memoryRow(sizes) }));
  },
});

const waitColumns =
  "total unsigned, total_latency unsigned, avg_latency unsigned, max_latency unsigned";

function waitRow({ count, time, longest }: EventTotals): Row {
  return {
    total: count,
    total_latency: Math.round(time),
    avg_latency: count > 0 ? Math.round(time / count) : 0,
    max_latency: Math.round(longest),
  };
}

const latencies = {
  total_latency: formatTime,
  min_latency: formatTime,
  avg_latency: formatTime,
  max_latency: formatTime,
};

/** All waits since the server's start, summed up by a key. */
function waits(
  session: ServerSession,
  keyOf: (event: string, user: string) => string,
): [string, EventTotals][] {
  const sums = new Map<string, EventTotals>();
  for (const thread of session.parts.statistics.allWaits()) {
    for (const [event, totals] of Object.entries(thread.waits)) {
      const key = keyOf(event, thread.user);
      sums.set(key, addTotals(sums.get(key), totals));
    }
  }
  return [...sums].sort(([, one], [, other]) => other.time - one.time);
}

const waitsBy = (key: "user" | "host"): SystemTable => ({
  columns: `${key}, event, ${waitColumns}`,
  rows: (session) =>
    waits(session, (event, user) => `${key === "user" ? user : "localhost"}\n${event}`).map(
      ([name, totals]) => {
        const [owner, event] = name.split("\n");
        return { [key]: owner, event, ...waitRow(totals) };
      },
    ),
});

/** Readers hold no rows, nor does who still waits to have a table alone. */
const writingLocks: readonly string[] = ["SHARED_WRITE", "SHARED_NO_READ_WRITE"];

function lockWaitRows(session: ServerSession): Row[] {
  const all = new Map(processes(session).map((process) => [process.id, process]));
  const locks = session.locks.list();
  return locks
    .filter((lock) => lock.kind === "row")
    .flatMap((waiting) => {
      const holders = locks.filter(
        (lock) =>
          lock.session !== waiting.session &&
          lock.kind === "table" &&
          lock.status === "GRANTED" &&
          lock.schema.toLowerCase() === waiting.schema.toLowerCase() &&
          writingLocks.includes(lock.type),
      );
      const blockers = [...new Map(holders.map((lock) => [lock.session, lock])).values()];
      return blockers.map((blocking) => {
        const blocker = all.get(blocking.session);
        const started = blocker ? transactionStart(session, blocker) : blocking.since;
        const age = (since: number) => Math.max(0, Math.floor((Date.now() - since) / 1000));
        return {
          wait_started: moment(waiting.since),
          wait_age: clock(age(waiting.since)),
          wait_age_secs: age(waiting.since),
          locked_table: `\`${blocking.schema}\`.\`${waiting.object || blocking.object}\``,
          locked_table_schema: blocking.schema,
          locked_table_name: waiting.object || blocking.object,
          locked_index: "PRIMARY",
          locked_type: "TABLE",
          waiting_trx_id: waiting.session,
          waiting_pid: waiting.session,
          waiting_query: all.get(waiting.session)?.statement ?? null,
          waiting_lock_mode: "X",
          blocking_trx_id: blocking.session,
          blocking_pid: blocking.session,
          blocking_query: blocker?.statement ?? null,
          blocking_lock_mode: "X",
          blocking_trx_started: moment(started),
          blocking_trx_age: clock(age(started)),
          sql_kill_blocking_query: `KILL QUERY ${blocking.session}`,
          sql_kill_blocking_connection: `KILL ${blocking.session}`,
        };
      });
    });
}

const clock = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19);

const lockWaits: SystemTable = {
  columns:
    "wait_started datetime, wait_age, wait_age_secs bigint, locked_table, locked_table_schema, locked_table_name, locked_index, " +
    "locked_type, waiting_trx_id unsigned, waiting_pid unsigned, waiting_query longtext, waiting_lock_mode, blocking_trx_id unsigned, " +
    "blocking_pid unsigned, blocking_query longtext, blocking_lock_mode, blocking_trx_started datetime, blocking_trx_age, " +
    "sql_kill_blocking_query, sql_kill_blocking_connection",
  rows: lockWaitRows,
};

const processTable: SystemTable = {
  columns:
    "thd_id unsigned, conn_id unsigned, user, db, command, state, time bigint, current_statement longtext, execution_engine, " +
    "statement_latency unsigned, progress double, lock_latency unsigned, rows_examined unsigned, rows_sent unsigned, " +
    "rows_affected unsigned, last_statement longtext, last_statement_latency unsigned, current_memory unsigned, trx_state, pid, " +
    "program_name",
  rows: (session) => {
    const last = new Map(seenEvents(session).map((event) => [event.session, event]));
    return memoryOf(session).map(({ process: one, size }) => ({
      thd_id: one.thread,
      conn_id: one.id,
      user: `${one.user}@${one.host}`,
      db: one.schema,
      command: one.command,
      state: one.state,
      time: one.seconds,
      current_statement: one.statement ?? last.get(one.id)?.sql ?? null,
      execution_engine: "PRIMARY",
      statement_latency: one.statement
        ? (Date.now() - one.record.statement!.startedAt) * 1e9
        : null,
      last_statement: one.statement ? null : (last.get(one.id)?.sql ?? null),
      last_statement_latency: last.get(one.id)?.time ?? null,
      current_memory: size,
      trx_state: one.record.inTransaction ? "ACTIVE" : null,
      program_name: "ostrash",
    }));
  },
};

const processFormats = {
  statement_latency: formatTime,
  lock_latency: formatTime,
  last_statement_latency: formatTime,
  current_memory: formatBytes,
};

const statementAnalysis: SystemTable = {
  columns:
    "query longtext, db, full_scan, exec_count unsigned, err_count unsigned, warn_count unsigned, total_latency unsigned, " +
    "max_latency unsigned, avg_latency unsigned, lock_latency unsigned, cpu_latency unsigned, rows_sent unsigned, " +
    "rows_sent_avg unsigned, rows_examined unsigned, rows_examined_avg unsigned, rows_affected unsigned, " +
    "rows_affected_avg unsigned, tmp_tables unsigned, tmp_disk_tables unsigned, rows_sorted unsigned, sort_merge_passes unsigned, " +
    "max_controlled_memory unsigned, max_total_memory unsigned, digest, first_seen timestamp, last_seen timestamp",
  rows: (session) =>
    seenDigests(session)
      .sort((one, other) => other.time - one.time)
      .map((digest) => ({
        query: digest.text,
        db: digest.schema || null,
        full_scan: digest.scans > 0 ? "*" : "",
        exec_count: digest.count,
        err_count: digest.errors,
        warn_count: digest.warnings,
        total_latency: Math.round(digest.time),
        max_latency: Math.round(digest.longest),
        avg_latency: Math.round(digest.time / digest.count),
        lock_latency: Math.round(digest.lockTime),
        cpu_latency: Math.round(digest.cpuTime),
        rows_sent: digest.rowsSent,
        rows_sent_avg: Math.round(digest.rowsSent / digest.count),
        rows_examined: rowsExamined(digest),
        rows_examined_avg: Math.round(rowsExamined(digest) / digest.count),
        rows_affected: digest.rowsAffected,
        rows_affected_avg: Math.round(digest.rowsAffected / digest.count),
        tmp_tables: digest.temporaryTables,
        tmp_disk_tables: 0,
        rows_sorted: 0,
        sort_merge_passes: 0,
        max_controlled_memory: digest.memory,
        max_total_memory: digest.memory,
        digest: digest.digest,
        first_seen: moment(digest.firstSeen),
        last_seen: moment(digest.lastSeen),
      })),
};

export const sysTables: SystemSchema = {
  ...withRaw(
    "io_by_thread_by_latency",
    {
      columns:
        "user, total unsigned, total_latency unsigned, min_latency unsigned, avg_latency unsigned, max_latency unsigned, " +
        "thread_id unsigned, processlist_id unsigned",
      rows: (session) => {
        const all = new Map(processes(session).map((process) => [process.id, process]));
        return [...session.parts.statistics.allThreads()].flatMap(([id, { waits: own }]) => {
          const totals = own["wait/io/table/sql/handler"];
          const user = all.get(id);
          return totals && user
            ? [
                {
                  user: `${user.user}@${user.host}`,
                  ...waitRow(totals),
                  min_latency: Math.round(totals.shortest),
                  thread_id: threadId(id),
                  processlist_id: id,
                },
              ]
            : [];
        });
      },
    },
    latencies,
  ),
  korbe_lock_waits: lockWaits,
  x$korbe_lock_waits: lockWaits,
  ...withRaw("memory_by_host_by_current_bytes", memoryBy("host"), memoryFormats),
  ...withRaw("memory_by_user_by_current_bytes", memoryBy("user"), memoryFormats),
  ...withRaw(
    "memory_by_thread_by_current_bytes",
    {
      columns: `thread_id unsigned, user, ${memoryColumns}`,
      rows: (session) =>
        memoryOf(session).map(({ process: one, size }) => ({
          thread_id: one.thread,
          user: `${one.user}@${one.host}`,
          ...memoryRow([size]),
        })),
    },
    memoryFormats,
  ),
  ...withRaw(
    "memory_global_by_current_bytes",
    {
      columns:
        "event_name, current_count unsigned, current_alloc unsigned, current_avg_alloc unsigned, high_count unsigned, " +
        "high_alloc unsigned, high_avg_alloc unsigned",
      rows: () => {
        const { heapUsed, external, arrayBuffers } = process.memoryUsage();
        const parts = {
          "memory/sql/heap": heapUsed,
          "memory/korbe/buf_buf_pool": external,
          "memory/sql/buffers": arrayBuffers,
        };
        return Object.entries(parts)
          .sort(([, one], [, other]) => other - one)
          .map(([name, size]) => ({
            event_name: name,
            current_count: 1,
            current_alloc: size,
            current_avg_alloc: size,
            high_count: 1,
            high_alloc: size,
            high_avg_alloc: size,
          }));
      },
    },
    {
      current_alloc: formatBytes,
      current_avg_alloc: formatBytes,
      high_alloc: formatBytes,
      high_avg_alloc: formatBytes,
    },
  ),
  ...withRaw(
    "memory_global_total",
    {
      columns: "total_allocated unsigned",
      rows: (session) => [
        { total_allocated: memoryOf(session).reduce((sum, { size }) => sum + size, 0) },
      ],
    },
    { total_allocated: formatBytes },
  ),
  ...withRaw("processlist", processTable, processFormats),
  ...withRaw("session", processTable, processFormats),
  ...withRaw("statement_analysis", statementAnalysis, {
    ...latencies,
    lock_latency: formatTime,
    cpu_latency: formatTime,
    max_controlled_memory: formatBytes,
    max_total_memory: formatBytes,
  }),
  version: {
    columns: "sys_version, ostra_version",
    rows: ({ settings }) => [
      { sys_version: "2.1.2", ostra_version: `${settings.get("", "version")} ${versionComment}` },
    ],
  },
  ...withRaw(
    "wait_classes_global_by_latency",
    {
      columns: `event_class, min_latency unsigned, ${waitColumns}`,
      rows: (session) =>
        waits(session, (event) => event.split("/").slice(0, 3).join("/")).map(([name, totals]) => ({
          event_class: name,
          min_latency: Math.round(totals.shortest),
          ...waitRow(totals),
        })),
    },
    latencies,
  ),
  ...withRaw("waits_by_host_by_latency", waitsBy("host"), latencies),
  ...withRaw("waits_by_user_by_latency", waitsBy("user"), latencies),
  ...withRaw(
    "waits_global_by_latency",
    {
      columns: `events, ${waitColumns}`,
      rows: (session) =>
        waits(session, (event) => event).map(([name, totals]) => ({
          events: name,
          ...waitRow(totals),
        })),
    },
    latencies,
  ),
};
