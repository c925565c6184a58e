import type { SettingScope } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { versionComment } from "../session/settings";
import {
  bucketBounds,
  type EventTotals,
  quantile,
  rowsExamined,
  type ThreadRecord,
} from "../session/statistics";
import type { Row, SystemSchema, SystemTable } from "../session/system-tables";
import { threadId } from "../session/variables";
import { clockText } from "../types/temporal";
import { processes, processRows, seenDigests, seenEvents, transactionStart } from "./processes";
import { stateOf } from "./sql-states";
import { statusValues } from "./status";

/** The server's own threads, which belong to no client. */
const backgroundThreads = [
  "thread/sql/main",
  "thread/korbe/page_writer",
  "thread/korbe/log_checkpointer",
];

function threadRows(session: ServerSession): Row[] {
  const background = backgroundThreads.map((name, index) => ({
    THREAD_ID: index + 1,
    NAME: name,
    TYPE: "BACKGROUND",
    INSTRUMENTED: "YES",
    HISTORY: "YES",
    PARENT_THREAD_ID: index === 0 ? null : 1,
  }));
  const clients = processes(session).map((process) => ({
    THREAD_ID: process.thread,
    NAME: "thread/sql/one_connection",
    TYPE: "FOREGROUND",
    PROCESSLIST_ID: process.id,
    PROCESSLIST_USER: process.user,
    PROCESSLIST_HOST: process.host,
    PROCESSLIST_DB: process.schema,
    PROCESSLIST_COMMAND: process.command,
    PROCESSLIST_TIME: process.seconds,
    PROCESSLIST_STATE: process.state,
    PROCESSLIST_INFO: process.statement,
    PARENT_THREAD_ID: 1,
    INSTRUMENTED: "YES",
    HISTORY: "YES",
    CONNECTION_TYPE: "Socket",
    THREAD_OS_ID: process.isOwn ? globalThis.process.pid : null,
    EXECUTION_ENGINE: "PRIMARY",
  }));
  return [...background, ...clients];
}

const settingTable = (scope: SettingScope): SystemTable => ({
  columns: "VARIABLE_NAME, VARIABLE_VALUE longtext",
  rows: ({ settings }) =>
    settings.list(scope).map(([name, value]) => ({ VARIABLE_NAME: name, VARIABLE_VALUE: value })),
});

const statusTable: SystemTable = {
  columns: "VARIABLE_NAME, VARIABLE_VALUE longtext",
  rows: (session) =>
    statusValues(session).map(([name, value]) => ({ VARIABLE_NAME: name, VARIABLE_VALUE: value })),
};

/** Picoseconds since the server's start, as its timers count. */
function timer(session: ServerSession, time: number): number {
  const start = Math.min(session.parts.server.startedAt, time);
  return (time - start) * 1e9;
}

const eventColumns =
  "THREAD_ID unsigned, EVENT_ID unsigned, END_EVENT_ID unsigned, EVENT_NAME, SOURCE, TIMER_START unsigned, TIMER_END unsigned, " +
  "TIMER_WAIT unsigned, LOCK_TIME unsigned, SQL_TEXT longtext, DIGEST, DIGEST_TEXT longtext, CURRENT_SCHEMA, OSTRA_ERRNO int, " +
  "RETURNED_SQLSTATE, MESSAGE_TEXT, ERRORS unsigned, WARNINGS unsigned, ROWS_AFFECTED unsigned, ROWS_SENT unsigned, " +
  "ROWS_EXAMINED unsigned, CREATED_TMP_DISK_TABLES unsigned, CREATED_TMP_TABLES unsigned, SELECT_FULL_JOIN unsigned, " +
  "SELECT_FULL_RANGE_JOIN unsigned, SELECT_RANGE unsigned, SELECT_RANGE_CHECK unsigned, SELECT_SCAN unsigned, " +
  "SORT_MERGE_PASSES unsigned, SORT_RANGE unsigned, SORT_ROWS unsigned, SORT_SCAN unsigned, NO_INDEX_USED unsigned, " +
  "NO_GOOD_INDEX_USED unsigned, CPU_TIME unsigned, MAX_CONTROLLED_MEMORY unsigned, MAX_TOTAL_MEMORY unsigned, EXECUTION_ENGINE";

function historyRows(session: ServerSession): Row[] {
  return seenEvents(session).map((event) => ({
    THREAD_ID: threadId(event.session),
    EVENT_ID: event.id,
    END_EVENT_ID: event.id,
    EVENT_NAME: event.event,
    TIMER_START: timer(session, event.startedAt),
    TIMER_END: timer(session, event.startedAt) + event.time,
    TIMER_WAIT: event.time,
    LOCK_TIME: event.lockTime,
    SQL_TEXT: event.sql,
    CURRENT_SCHEMA: event.schema || null,
    OSTRA_ERRNO: event.error?.code ?? 0,
    MESSAGE_TEXT: event.error?.message ?? null,
    ERRORS: event.error ? 1 : 0,
    WARNINGS: event.warnings,
    ROWS_AFFECTED: event.rowsAffected,
    ROWS_SENT: event.rowsSent,
    CPU_TIME: event.cpuTime,
    EXECUTION_ENGINE: "PRIMARY",
  }));
}

/** A statement either waits for others or goes on. */
const stageOf: Record<string, string> = {
  "wait/lock/table/sql/handler": "stage/sql/Waiting for table metadata lock",
  "wait/io/table/sql/handler": "stage/sql/executing",
};

/** What each session runs now, or ran last. */
function currentRows(session: ServerSession): Row[] {
  const last = new Map(historyRows(session).map((row) => [row.THREAD_ID, row]));
  const pending = session.locks.list().filter(({ status }) => status === "PENDING");
  const waitsSince = new Map(pending.map((lock) => [lock.session, lock.since]));
  return processes(session).flatMap((process): Row[] => {
    const before = last.get(process.thread);
    if (process.statement === null) return before ? [before] : [];
    const started = process.record.statement!.startedAt;
    return [
      {
        THREAD_ID: process.thread,
        EVENT_ID: Number(before?.EVENT_ID ?? 0) + 1,
        END_EVENT_ID: null,
        EVENT_NAME: `statement/sql/${/\w+/.exec(process.statement)?.[0].toLowerCase() ?? "error"}`,
        TIMER_START: timer(session, started),
        TIMER_WAIT: (Date.now() - started) * 1e9,
        LOCK_TIME: (Date.now() - (waitsSince.get(process.id) ?? Date.now())) * 1e9,
        SQL_TEXT: process.statement,
        CURRENT_SCHEMA: process.schema,
        OSTRA_ERRNO: 0,
        EXECUTION_ENGINE: "PRIMARY",
      },
    ];
  });
}

const totalColumns =
  "THREAD_ID unsigned, EVENT_NAME, COUNT_STAR unsigned, SUM_TIMER_WAIT unsigned, MIN_TIMER_WAIT unsigned, AVG_TIMER_WAIT unsigned, " +
  "MAX_TIMER_WAIT unsigned";

function totalRow({ count, time, shortest, longest }: EventTotals): Row {
  return {
    COUNT_STAR: count,
    SUM_TIMER_WAIT: Math.round(time),
    MIN_TIMER_WAIT: Math.round(shortest),
    AVG_TIMER_WAIT: count > 0 ? Math.round(time / count) : 0,
    MAX_TIMER_WAIT: Math.round(longest),
  };
}

const totalsByThread = (
  read: (thread: ThreadRecord) => Record<string, EventTotals>,
): SystemTable => ({
  columns: totalColumns,
  rows: ({ parts }) =>
    [...parts.statistics.allThreads()].flatMap(([session, thread]) =>
      Object.entries(read(thread)).map(([name, totals]) => ({
        THREAD_ID: threadId(session),
        EVENT_NAME: name,
        ...totalRow(totals),
      })),
    ),
});

function digestRows(session: ServerSession): Row[] {
  return seenDigests(session).map((digest) => ({
    SCHEMA_NAME: digest.schema || null,
    DIGEST: digest.digest,
    DIGEST_TEXT: digest.text,
    ...totalRow(digest),
    SUM_LOCK_TIME: Math.round(digest.lockTime),
    SUM_ERRORS: digest.errors,
    SUM_WARNINGS: digest.warnings,
    SUM_ROWS_AFFECTED: digest.rowsAffected,
    SUM_ROWS_SENT: digest.rowsSent,
    SUM_ROWS_EXAMINED: rowsExamined(digest),
    SUM_CREATED_TMP_DISK_TABLES: 0,
    SUM_CREATED_TMP_TABLES: digest.temporaryTables,
    SUM_SELECT_FULL_JOIN: digest.joinScans,
    SUM_SELECT_FULL_RANGE_JOIN: 0,
    SUM_SELECT_RANGE: 0,
    SUM_SELECT_RANGE_CHECK: 0,
    SUM_SELECT_SCAN: digest.scans,
    SUM_SORT_MERGE_PASSES: 0,
    SUM_SORT_RANGE: 0,
    SUM_SORT_ROWS: 0,
    SUM_SORT_SCAN: digest.sorts,
    SUM_NO_INDEX_USED: digest.scans,
    SUM_NO_GOOD_INDEX_USED: 0,
    SUM_CPU_TIME: Math.round(digest.cpuTime),
    MAX_CONTROLLED_MEMORY: digest.memory,
    MAX_TOTAL_MEMORY: digest.memory,
    COUNT_SECONDARY: 0,
    FIRST_SEEN: moment(digest.firstSeen),
    LAST_SEEN: moment(digest.lastSeen),
    QUANTILE_95: quantile(digest.histogram, 0.95),
    QUANTILE_99: quantile(digest.histogram, 0.99),
    QUANTILE_999: quantile(digest.histogram, 0.999),
    QUERY_SAMPLE_TEXT: digest.sample,
    QUERY_SAMPLE_SEEN: moment(digest.lastSeen),
    QUERY_SAMPLE_TIMER_WAIT: Math.round(digest.longest),
  }));
}

export const moment = (time: number) => clockText(new Date(time));

function histogramRows(histogram: Record<number, number>, first: Row): Row[] {
  const buckets = Object.entries(histogram).sort(([one], [other]) => Number(one) - Number(other));
  const total = buckets.reduce((sum, [, count]) => sum + count, 0);
  let seen = 0;
  return buckets.map(([bucket, count]) => {
    seen += count;
    const [low, high] = bucketBounds(Number(bucket));
    return {
      ...first,
      BUCKET_NUMBER: Number(bucket),
      BUCKET_TIMER_LOW: low,
      BUCKET_TIMER_HIGH: high,
      COUNT_BUCKET: count,
      COUNT_BUCKET_AND_LOWER: seen,
      BUCKET_QUANTILE: seen / total,
    };
  });
}

const histogramColumns =
  "BUCKET_NUMBER int, BUCKET_TIMER_LOW unsigned, BUCKET_TIMER_HIGH unsigned, COUNT_BUCKET unsigned, " +
  "COUNT_BUCKET_AND_LOWER unsigned, BUCKET_QUANTILE double";

function transactionRows(session: ServerSession): Row[] {
  const level = session.settings.get("", "transaction_isolation");
  return processes(session)
    .filter(({ record }) => record.inTransaction)
    .map((process) => {
      const started = transactionStart(session, process);
      return {
        THREAD_ID: process.thread,
        EVENT_ID: 1,
        EVENT_NAME: "transaction",
        STATE: "ACTIVE",
        TIMER_START: timer(session, started),
        TIMER_WAIT: (Date.now() - started) * 1e9,
        ACCESS_MODE: process.isOwn && session.readOnlyTransaction ? "READ ONLY" : "READ WRITE",
        ISOLATION_LEVEL: String(level).replace("-", " "),
        AUTOCOMMIT: "NO",
      };
    });
}

function groupedSessions(session: ServerSession, keys: ("user" | "host")[]): Row[] {
  const counts = new Map<string, Row>();
  for (const process of processes(session)) {
    const names = Object.fromEntries(keys.map((key) => [key.toUpperCase(), process[key]]));
    const row = counts.get(JSON.stringify(names)) ?? {
      ...names,
      CURRENT_CONNECTIONS: 0,
      TOTAL_CONNECTIONS: 0,
    };
    row.CURRENT_CONNECTIONS = Number(row.CURRENT_CONNECTIONS) + 1;
    row.TOTAL_CONNECTIONS = row.CURRENT_CONNECTIONS;
    counts.set(JSON.stringify(names), row);
  }
  return [...counts.values()];
}

export const performanceTables: SystemSchema = {
  accounts: {
    columns: "USER, HOST, CURRENT_CONNECTIONS bigint, TOTAL_CONNECTIONS bigint",
    rows: (session) => groupedSessions(session, ["user", "host"]),
  },
  data_locks: {
    columns:
      "ENGINE, ENGINE_LOCK_ID, ENGINE_TRANSACTION_ID unsigned, THREAD_ID unsigned, EVENT_ID unsigned, OBJECT_SCHEMA, OBJECT_NAME, " +
      "INDEX_NAME, LOCK_TYPE, LOCK_MODE, LOCK_STATUS, LOCK_DATA",
    rows: ({ locks }) =>
      locks
        .list()
        .filter(
          (lock) => lock.kind !== "named" && (lock.kind === "row" || lock.status === "GRANTED"),
        )
        .map((lock) => ({
          ENGINE: "KORBE",
          ENGINE_LOCK_ID: `${lock.session}:${lock.schema}.${lock.object}`,
          ENGINE_TRANSACTION_ID: lock.session,
          THREAD_ID: threadId(lock.session),
          OBJECT_SCHEMA: lock.schema,
          OBJECT_NAME: lock.object,
          LOCK_TYPE: lock.kind === "row" ? "RECORD" : "TABLE",
          LOCK_MODE: lock.kind === "row" ? "X" : lock.type.includes("WRITE") ? "IX" : "IS",
          LOCK_STATUS: lock.status === "PENDING" ? "WAITING" : "GRANTED",
        })),
  },
  events_errors_summary_by_thread_by_error: {
    columns:
      "THREAD_ID unsigned, ERROR_NUMBER int, ERROR_NAME, SQL_STATE, SUM_ERROR_RAISED unsigned, SUM_ERROR_HANDLED unsigned, " +
      "FIRST_SEEN timestamp, LAST_SEEN timestamp",
    rows: ({ parts }) =>
      [...parts.statistics.allThreads()].flatMap(([session, { errors }]) =>
        Object.entries(errors).map(([code, { raised }]) => ({
          THREAD_ID: threadId(session),
          ERROR_NUMBER: Number(code),
          ERROR_NAME: `ER_${code}`,
          SQL_STATE: stateOf({ code: Number(code) }),
          SUM_ERROR_RAISED: raised,
          SUM_ERROR_HANDLED: 0,
        })),
      ),
  },
  events_stages_summary_by_thread_by_event_name: totalsByThread(({ waits }) =>
    Object.fromEntries(
      Object.entries(waits).map(([name, totals]) => [stageOf[name] ?? name, totals]),
    ),
  ),
  events_statements_current: { columns: eventColumns, rows: currentRows },
  events_statements_histogram_by_digest: {
    columns: `SCHEMA_NAME, DIGEST, ${histogramColumns}`,
    rows: (session) =>
      seenDigests(session).flatMap(({ schema, digest, histogram }) =>
        histogramRows(histogram, { SCHEMA_NAME: schema || null, DIGEST: digest }),
      ),
  },
  events_statements_histogram_global: {
    columns: histogramColumns,
    rows: ({ parts }) => {
      const all: Record<number, number> = {};
      for (const { histogram } of parts.statistics.allDigests()) {
        for (const [bucket, count] of Object.entries(histogram)) {
          all[Number(bucket)] = (all[Number(bucket)] ?? 0) + count;
        }
      }
      return histogramRows(all, {});
    },
  },
  events_statements_history: { columns: eventColumns, rows: historyRows },
  events_statements_summary_by_digest: {
    columns:
      "SCHEMA_NAME, DIGEST, DIGEST_TEXT longtext, COUNT_STAR unsigned, SUM_TIMER_WAIT unsigned, MIN_TIMER_WAIT unsigned, " +
      "AVG_TIMER_WAIT unsigned, MAX_TIMER_WAIT unsigned, SUM_LOCK_TIME unsigned, SUM_ERRORS unsigned, SUM_WARNINGS unsigned, " +
      "SUM_ROWS_AFFECTED unsigned, SUM_ROWS_SENT unsigned, SUM_ROWS_EXAMINED unsigned, SUM_CREATED_TMP_DISK_TABLES unsigned, " +
      "SUM_CREATED_TMP_TABLES unsigned, SUM_SELECT_FULL_JOIN unsigned, SUM_SELECT_FULL_RANGE_JOIN unsigned, " +
      "SUM_SELECT_RANGE unsigned, SUM_SELECT_RANGE_CHECK unsigned, SUM_SELECT_SCAN unsigned, SUM_SORT_MERGE_PASSES unsigned, " +
      "SUM_SORT_RANGE unsigned, SUM_SORT_ROWS unsigned, SUM_SORT_SCAN unsigned, SUM_NO_INDEX_USED unsigned, " +
      "SUM_NO_GOOD_INDEX_USED unsigned, SUM_CPU_TIME unsigned, MAX_CONTROLLED_MEMORY unsigned, MAX_TOTAL_MEMORY unsigned, " +
      "COUNT_SECONDARY unsigned, FIRST_SEEN timestamp, LAST_SEEN timestamp, QUANTILE_95 unsigned, QUANTILE_99 unsigned, " +
      "QUANTILE_999 unsigned, QUERY_SAMPLE_TEXT longtext, QUERY_SAMPLE_SEEN timestamp, QUERY_SAMPLE_TIMER_WAIT unsigned",
    rows: digestRows,
  },
  events_statements_summary_by_thread_by_event_name: totalsByThread(({ statements }) => statements),
  events_transactions_current: {
    columns:
      "THREAD_ID unsigned, EVENT_ID unsigned, END_EVENT_ID unsigned, EVENT_NAME, STATE, TRX_ID unsigned, GTID, TIMER_START unsigned, " +
      "TIMER_END unsigned, TIMER_WAIT unsigned, ACCESS_MODE, ISOLATION_LEVEL, AUTOCOMMIT",
    rows: transactionRows,
  },
  events_transactions_summary_by_thread_by_event_name: totalsByThread(
    ({ transactions }): Record<string, EventTotals> =>
      transactions.count > 0 ? { transaction: transactions } : {},
  ),
  events_waits_summary_by_thread_by_event_name: totalsByThread(({ waits }) => waits),
  events_waits_summary_global_by_event_name: {
    columns: totalColumns.replace("THREAD_ID unsigned, ", ""),
    rows: ({ parts }) => {
      const all = new Map<string, EventTotals>();
      for (const { waits } of parts.statistics.allWaits()) {
        for (const [name, totals] of Object.entries(waits)) {
          all.set(name, addTotals(all.get(name), totals));
        }
      }
      return [...all].map(([name, totals]) => ({ EVENT_NAME: name, ...totalRow(totals) }));
    },
  },
  global_status: statusTable,
  global_variables: settingTable("GLOBAL"),
  hosts: {
    columns: "HOST, CURRENT_CONNECTIONS bigint, TOTAL_CONNECTIONS bigint",
    rows: (session) => groupedSessions(session, ["host"]),
  },
  log_status: {
    columns: "SERVER_UUID, LOCAL json, REPLICATION json, STORAGE_ENGINES json",
    rows: ({ settings }) => [
      {
        SERVER_UUID: String(settings.get("", "server_uuid")),
        LOCAL: "{}",
        REPLICATION: '{"channels": []}',
        STORAGE_ENGINES: "{}",
      },
    ],
  },
  metadata_locks: {
    columns:
      "OBJECT_TYPE, OBJECT_SCHEMA, OBJECT_NAME, COLUMN_NAME, OBJECT_INSTANCE_BEGIN unsigned, LOCK_TYPE, LOCK_DURATION, LOCK_STATUS, " +
      "SOURCE, OWNER_THREAD_ID unsigned, OWNER_EVENT_ID unsigned",
    rows: ({ locks }) =>
      locks
        .list()
        .filter((lock) => lock.kind !== "row")
        .map((lock) => ({
          OBJECT_TYPE: lock.kind === "named" ? "USER LEVEL LOCK" : "TABLE",
          OBJECT_SCHEMA: lock.schema || null,
          OBJECT_NAME: lock.object,
          LOCK_TYPE: lock.type,
          LOCK_DURATION: lock.explicit || lock.kind === "named" ? "EXPLICIT" : "TRANSACTION",
          LOCK_STATUS: lock.status,
          OWNER_THREAD_ID: threadId(lock.session),
        })),
  },
  persisted_variables: {
    columns: "VARIABLE_NAME, VARIABLE_VALUE longtext",
    rows: ({ parts }) =>
      parts.server
        .all<{ name: string; value: string }>(
          "SELECT name, value FROM settings WHERE persisted = 1",
        )
        .map(({ name, value }) => ({ VARIABLE_NAME: name, VARIABLE_VALUE: String(value) })),
  },
  processlist: {
    columns:
      "ID unsigned, USER, HOST, DB, COMMAND, TIME bigint, STATE, INFO longtext, EXECUTION_ENGINE",
    rows: (session) => processRows(session).map((row) => ({ ...row, EXECUTION_ENGINE: "PRIMARY" })),
  },
  session_connect_attrs: {
    columns: "PROCESSLIST_ID unsigned, ATTR_NAME, ATTR_VALUE, ORDINAL_POSITION int",
    rows: (session) =>
      processes(session).flatMap(({ id }) =>
        [
          ["program_name", "ostrash"],
          ["_client_name", versionComment],
          ["_platform", process.arch],
          ["_os", process.platform],
        ].map(([name, value], index) => ({
          PROCESSLIST_ID: id,
          ATTR_NAME: name,
          ATTR_VALUE: value,
          ORDINAL_POSITION: index,
        })),
      ),
  },
  session_status: statusTable,
  session_variables: settingTable("SESSION"),
  threads: {
    columns:
      "THREAD_ID unsigned, NAME, TYPE, PROCESSLIST_ID unsigned, PROCESSLIST_USER, PROCESSLIST_HOST, PROCESSLIST_DB, " +
      "PROCESSLIST_COMMAND, PROCESSLIST_TIME bigint, PROCESSLIST_STATE, PROCESSLIST_INFO longtext, PARENT_THREAD_ID unsigned, ROLE, " +
      "INSTRUMENTED, HISTORY, CONNECTION_TYPE, THREAD_OS_ID unsigned, RESOURCE_GROUP, EXECUTION_ENGINE",
    rows: threadRows,
  },
  users: {
    columns: "USER, CURRENT_CONNECTIONS bigint, TOTAL_CONNECTIONS bigint",
    rows: (session) => groupedSessions(session, ["user"]),
  },
};

export function addTotals(one: EventTotals | undefined, other: EventTotals): EventTotals {
  return one
    ? {
        count: one.count + other.count,
        time: one.time + other.time,
        shortest: Math.min(one.shortest, other.shortest),
        longest: Math.max(one.longest, other.longest),
      }
    : other;
}
