/*
 * Builds the SQL behind the details tabs, and runs the two lookups that need their answers
 * processed here: the columns of a table and the full text of a statement. The column aliases are
 * the keys that the tabs read from each answer, so both sides have to change together. Ids are
 * written into the SQL as they are, so a caller without an id has to skip the query. The statement
 * queries also need the table's columns, read beforehand, and select NULL for those that the
 * server lacks.
 */
import type { ShellInterfaceSqlEditor } from "../../../../messaging";
import { queryRecords } from "../../../../messaging/shell/query-records";

export type Backend = Pick<ShellInterfaceSqlEditor, "executeService">;
/**
 * Keys are the aliases of the query; values stay unknown until a tab turns them into text or
 * numbers.
 */
export type Answer = Readonly<Record<string, unknown>>;

const schema = "performance_schema";

/** What the server knows of a thread beyond the list. */
export const threadQueries = {
  info: (thread: string) =>
    `SELECT PROCESSLIST_INFO as info FROM ${schema}.threads WHERE THREAD_ID = ${thread}`,
  // The duration arrives as formatted text, fit for showing but not for sorting or arithmetic.
  transaction: (thread: string) =>
    "SELECT STATE as state, sys.format_time(TIMER_WAIT) as elapsedTime, ACCESS_MODE as accessMode, " +
    `ISOLATION_LEVEL as isolationLevel FROM ${schema}.events_transactions_current ` +
    `WHERE THREAD_ID = ${thread}`,
  // Starts from the threads table and joins the summary, so a thread without a memory record still
  // gives one row. The sys view returns formatted sizes, which is why the zeros are formatted too.
  memory: (thread: string) =>
    `SELECT ${[
      "COALESCE(m.current_allocated, sys.format_bytes(0)) as currentAllocated",
      "COALESCE(m.current_count_used, 0) as currentCountUsed",
      "COALESCE(m.current_avg_alloc, sys.format_bytes(0)) as currentAverageAllocation",
      "COALESCE(m.current_max_alloc, sys.format_bytes(0)) as currentMaximumAllocation",
      "COALESCE(m.total_allocated, sys.format_bytes(0)) as totalAllocated",
    ].join(", ")} FROM ${schema}.threads t ` +
    "LEFT JOIN sys.memory_by_thread_by_current_bytes m ON m.thread_id = t.THREAD_ID " +
    `WHERE t.THREAD_ID = ${thread}`,
  // Built like the memory query: a thread that has done no I/O gives a row of zeros instead of no
  // row.
  io: (thread: string) =>
    `SELECT ${[
      "COALESCE(i.total, 0) as total",
      "COALESCE(i.total_latency, sys.format_time(0)) as totalLatency",
      "COALESCE(i.min_latency, sys.format_time(0)) as minLatency",
      "COALESCE(i.avg_latency, sys.format_time(0)) as avgLatency",
      "COALESCE(i.max_latency, sys.format_time(0)) as maxLatency",
    ].join(", ")} FROM ${schema}.threads t ` +
    "LEFT JOIN sys.io_by_thread_by_latency i ON i.thread_id = t.THREAD_ID " +
    `WHERE t.THREAD_ID = ${thread}`,
  // Errors that were neither raised nor handled are filtered out. Where an entry has no name, its
  // number stands in as text.
  errors: (thread: string) =>
    "SELECT COALESCE(ERROR_NAME, CAST(ERROR_NUMBER AS CHAR)) as eventName, " +
    "SUM_ERROR_RAISED as `count`, SUM_ERROR_HANDLED as handled, SQL_STATE as `sqlState` " +
    `FROM ${schema}.events_errors_summary_by_thread_by_error WHERE THREAD_ID = ${thread} ` +
    "AND (SUM_ERROR_RAISED > 0 OR SUM_ERROR_HANDLED > 0) " +
    "ORDER BY SUM_ERROR_RAISED DESC, SUM_ERROR_HANDLED DESC LIMIT 5",
  stages: (thread: string) => topEvents("stages", thread),
  statements: (thread: string) => topEvents("statements", thread),
  transactions: (thread: string) => topEvents("transactions", thread),
  waits: (thread: string) => topEvents("waits", thread),
};

/**
 * The kind becomes part of the table name: "waits" reads
 * events_waits_summary_by_thread_by_event_name, so it has to be one for which such a table exists.
 * Sorting uses the raw timers, since as text "9.00 ms" would rank above "10.00 s".
 */
function topEvents(kind: string, thread: string): string {
  return (
    "SELECT EVENT_NAME as eventName, COUNT_STAR as `count`, " +
    "sys.format_time(SUM_TIMER_WAIT) as totalLatency, sys.format_time(AVG_TIMER_WAIT) as avgLatency, " +
    "sys.format_time(MAX_TIMER_WAIT) as maxLatency " +
    `FROM ${schema}.events_${kind}_summary_by_thread_by_event_name WHERE THREAD_ID = ${thread} ` +
    "AND COUNT_STAR > 0 ORDER BY SUM_TIMER_WAIT DESC, COUNT_STAR DESC LIMIT 5"
  );
}

/** Where the list and the server's own records cut statements off. */
const cutLengths: readonly number[] = [255, 1024];

/** The whole statement that a thread runs. What cannot be had whole comes as a comment: it must not run. */
export async function wholeStatement(
  backend: Backend,
  thread: string,
  text: string,
): Promise<string> {
  // Only a text of exactly a cut length is suspect; the rest is returned without a query. With 255
  // characters listed and 400 on the server that begin with them, the 400 are returned.
  if (!cutLengths.includes(text.length)) return text;
  // A failed query counts as no answer, so the user still gets the commented beginning instead of
  // an error.
  const [answer] = await queryRecords<Answer>(backend, threadQueries.info(thread)).catch(
    (): Answer[] => [],
  );
  const whole = String(answer?.info ?? "");
  // The thread may have moved on to another statement since the list was read; text that does not
  // begin with the listed one belongs to something else. A missing answer is empty here and fails
  // this test as well.
  if (whole.startsWith(text)) return whole;
  // Each line needs its own marker: "SELECT 1" followed by "FROM t" becomes "-- SELECT 1" and "--
  // FROM t". With one marker at the top, the second line would still run.
  return `-- The server has kept only the beginning.\n${text.replace(/^/gm, "-- ")}`;
}

export const attributesQuery = (connection: string): string =>
  `SELECT ATTR_NAME as name, ATTR_VALUE as value FROM ${schema}.session_connect_attrs ` +
  `WHERE PROCESSLIST_ID = ${connection} ORDER BY ORDINAL_POSITION`;

/**
 * Expects the alias `ml` for the thread's own locks. CONCAT_WS skips nulls, so a lock on a schema
 * alone reads "shop" and one on a table "shop.orders". Such nulls are also why otherLocks compares
 * with <=>: a plain = would never match two of them.
 */
const lockedObject =
  "CASE WHEN ml.OBJECT_TYPE = 'GLOBAL' THEN '<global>' " +
  "ELSE CONCAT_WS('.', ml.OBJECT_SCHEMA, ml.OBJECT_NAME) END as objectName, " +
  "ml.LOCK_TYPE as lockType, ml.LOCK_DURATION as duration";

/** Joins the locks of others on the same object: a thread never waits for its own. */
const otherLocks = (alias: string, status: string) =>
  `LEFT JOIN ${schema}.metadata_locks ${alias} ON ${["TYPE", "SCHEMA", "NAME"]
    .map((part) => `${alias}.OBJECT_${part} <=> ml.OBJECT_${part}`)
    .join(" AND ")} AND ${alias}.LOCK_STATUS = '${status}' ` +
  `AND ${alias}.OWNER_THREAD_ID <> ml.OWNER_THREAD_ID`;

/** With a row for each thread that waits for a lock. */
export const heldLocksQuery = (thread: string): string =>
  `SELECT ${lockedObject}, wt.PROCESSLIST_ID as waitingConnectionId, ` +
  "wt.PROCESSLIST_USER as waitingUser, wt.PROCESSLIST_TIME as waitingTime " +
  `FROM ${schema}.metadata_locks ml ${otherLocks("pending", "PENDING")} ` +
  `LEFT JOIN ${schema}.threads wt ON wt.THREAD_ID = pending.OWNER_THREAD_ID ` +
  `WHERE ml.OWNER_THREAD_ID = ${thread} AND ml.LOCK_STATUS = 'GRANTED'`;

/** First comes who really blocks: those that read or write rows seldom do. */
export const awaitedLocksQuery = (thread: string): string =>
  `SELECT ${lockedObject}, ht.PROCESSLIST_ID as holderConnectionId, ` +
  "ht.THREAD_ID as holderThreadId, ht.PROCESSLIST_USER as holderUser, " +
  "ht.PROCESSLIST_HOST as holderHost, " +
  "sys.format_time(ht.PROCESSLIST_TIME * 1000000000000) as holderTime, " +
  "ht.PROCESSLIST_STATE as holderState " +
  `FROM ${schema}.metadata_locks ml ${otherLocks("granted", "GRANTED")} ` +
  `LEFT JOIN ${schema}.threads ht ON ht.THREAD_ID = granted.OWNER_THREAD_ID ` +
  `WHERE ml.OWNER_THREAD_ID = ${thread} AND ml.LOCK_STATUS = 'PENDING' ` +
  "ORDER BY granted.LOCK_TYPE IN ('SHARED_READ', 'SHARED_WRITE')";

/**
 * One query serves both directions. For connection 7, a row with waiting_pid 7 gets the role
 * 'waiting', and one with blocking_pid 7 and waiting_pid 9 gets 'blocking'. The locks tab compares
 * with these exact words.
 */
export const rowLocksQuery = (connection: string): string =>
  `SELECT CASE WHEN waiting_pid = ${connection} THEN 'waiting' ELSE 'blocking' END as \`role\`, ` +
  "locked_table as lockedTable, locked_index as lockedIndex, wait_age as waitAge, " +
  "blocking_trx_age as blockingTrxAge, waiting_pid as waitingPid, blocking_pid as blockingPid, " +
  "waiting_query as waitingQuery, blocking_query as blockingQuery FROM sys.korbe_lock_waits " +
  `WHERE waiting_pid = ${connection} OR blocking_pid = ${connection}`;

/** Signs that a statement costs more than it should, in the order shown. */
export const warningCounters = {
  createdTmpDiskTables: "Created Tmp Disk Tables",
  createdTmpTables: "Created Tmp Tables",
  selectFullJoin: "Select Full Join",
  selectFullRangeJoin: "Select Full Range Join",
  selectRange: "Select Range",
  selectRangeCheck: "Select Range Check",
  selectScan: "Select Scan",
  sortMergePasses: "Sort Merge Passes",
  sortRange: "Sort Range",
  sortRows: "Sort Rows",
  sortScan: "Sort Scan",
  noIndexUsed: "No Index Used",
  noGoodIndexUsed: "No Good Index Used",
} as const;

/** As in CREATED_TMP_TABLES for `createdTmpTables`. */
const columnName = (key: string) => key.replace(/[A-Z]/g, (letter) => `_${letter}`).toUpperCase();

/** A column that older servers lack. */
const optional = (columns: ReadonlySet<string>, name: string, expression: string) =>
  columns.has(name) ? expression : "NULL";

/** Timers count from the start of the server. */
const startTime = (columns: ReadonlySet<string>) =>
  optional(
    columns,
    "TIMER_START",
    "DATE_FORMAT(DATE_ADD(DATE_SUB(NOW(6), INTERVAL uptime.VARIABLE_VALUE SECOND), " +
      "INTERVAL e.TIMER_START / 1000000000000 SECOND), '%Y-%m-%d %H:%i:%s.%f')",
  );
/**
 * Any query that uses startTime has to append this join, which provides its `uptime` alias. At
 * 12:00:00 with an uptime of 600 seconds, the server started at 11:50:00; a TIMER_START of 540 *
 * 10^12 picoseconds then gives 11:59:00. As an outer join it costs the start time, not the whole
 * row, when the status is missing.
 */
const uptime = `LEFT JOIN ${schema}.global_status uptime ON LOWER(uptime.VARIABLE_NAME) = 'uptime'`;

/**
 * Begins with the thread and joins its statement loosely, so an idle connection still gives a row,
 * with isActive 0. The columns have to be those of events_statements_current.
 */
export function currentStatementQuery(connection: string, columns: ReadonlySet<string>): string {
  // A finished statement stays in the table until the next one begins, so a missing END_EVENT_ID
  // is what marks it as running; on servers without that column, a recorded statement counts as
  // active. PROCESSLIST_TIME is in seconds and format_time expects picoseconds: 3 becomes 3 *
  // 10^12.
  const items: Record<string, string> = {
    isActive: `CASE WHEN e.THREAD_ID IS NOT NULL ${
      columns.has("END_EVENT_ID") ? "AND e.END_EVENT_ID IS NULL " : ""
    }THEN 1 ELSE 0 END`,
    startTime: startTime(columns),
    elapsedTime: columns.has("TIMER_WAIT")
      ? "sys.format_time(e.TIMER_WAIT)"
      : "sys.format_time(t.PROCESSLIST_TIME * 1000000000000)",
    sqlText: columns.has("SQL_TEXT")
      ? "COALESCE(e.SQL_TEXT, t.PROCESSLIST_INFO)"
      : "t.PROCESSLIST_INFO",
    lockTime: optional(columns, "LOCK_TIME", "sys.format_time(e.LOCK_TIME)"),
  };
  // Keys whose column has the same name in capitals: createdTmpDiskTables reads
  // e.CREATED_TMP_DISK_TABLES, or NULL if the server lacks it. A counter added to warningCounters
  // is selected here without further change, as long as its key follows that pattern.
  const plain = [
    "warnings",
    ...Object.keys(warningCounters),
    "maxControlledMemory",
    "maxTotalMemory",
    "executionEngine",
  ];
  for (const key of plain) {
    items[key] = optional(columns, columnName(key), `e.${columnName(key)}`);
  }
  const list = Object.entries(items).map(([key, expression]) => `${expression} as \`${key}\``);
  return (
    `SELECT ${list.join(", ")} FROM ${schema}.threads t ` +
    `LEFT JOIN ${schema}.events_statements_current e ON e.THREAD_ID = t.THREAD_ID ${uptime} ` +
    `WHERE t.PROCESSLIST_ID = ${connection}`
  );
}

/**
 * Uses an inner join, so a connection without recorded statements gives no rows and the grid shows
 * its empty text. The newest statement comes first, and the columns have to be those of
 * events_statements_history.
 */
export function statementHistoryQuery(connection: string, columns: ReadonlySet<string>): string {
  // Both columns go into one expression, so a single missing one would make the whole query fail.
  // Number 0 means no error and gives NULL; otherwise number and message are joined, as in "1064:
  // message".
  const hasErrors = columns.has("OSTRA_ERRNO") && columns.has("MESSAGE_TEXT");
  const error =
    "CASE WHEN e.OSTRA_ERRNO = 0 THEN NULL ELSE CONCAT(e.OSTRA_ERRNO, ': ', e.MESSAGE_TEXT) END";
  return (
    `SELECT ${startTime(columns)} as startTime, ` +
    `${optional(columns, "TIMER_WAIT", "sys.format_time(e.TIMER_WAIT)")} as elapsedTime, ` +
    `${optional(columns, "SQL_TEXT", "e.SQL_TEXT")} as sqlText, ` +
    `${hasErrors ? error : "NULL"} as \`error\` FROM ${schema}.threads t ` +
    `JOIN ${schema}.events_statements_history e ON e.THREAD_ID = t.THREAD_ID ${uptime} ` +
    `WHERE t.PROCESSLIST_ID = ${connection} ORDER BY e.EVENT_ID DESC`
  );
}

/**
 * Queries the server on every call. An unknown table gives an empty set, with which the optional
 * columns all become NULL. Names are matched exactly, so lookups have to use the server's
 * capitals.
 */
export async function columnsOf(backend: Backend, table: string): Promise<ReadonlySet<string>> {
  const rows = await queryRecords<{ name: string }>(
    backend,
    "SELECT COLUMN_NAME as name FROM information_schema.columns " +
      `WHERE TABLE_SCHEMA = '${schema}' AND TABLE_NAME = '${table}'`,
  );
  return new Set(rows.map(({ name }) => name));
}
