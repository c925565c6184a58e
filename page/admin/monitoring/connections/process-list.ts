/** The columns of the list as the server names them, with their captions, in the list's order. */
export const columnCaptions = {
  PROCESSLIST_ID: "Id",
  PROCESSLIST_USER: "User",
  PROCESSLIST_HOST: "Host",
  PROCESSLIST_DB: "Database",
  PROCESSLIST_COMMAND: "Command",
  PROCESSLIST_TIME: "Time",
  PROCESSLIST_STATE: "State",
  PROCESSLIST_INFO: "Info",
  THREAD_ID: "Thread ID",
  TYPE: "Type",
  NAME: "Name",
  ROLE: "Role",
  INSTRUMENTED: "Instrumented",
  PARENT_THREAD_ID: "Parent Thread ID",
} as const;

export type ListColumn = keyof typeof columnCaptions;

/** A thread of the server. Those that serve no client have no connection id. */
export type ThreadRow = Readonly<
  Record<ListColumn | "PROCESSLIST_TIME_FORMATTED" | "IS_OWN", unknown>
>;

export interface ListOptions {
  hideSleepingConnections: boolean;
  showBackgroundThreads: boolean;
  showFullInfoColumn: boolean;
}

/** The server gives so much of a statement without being asked for all of it. */
const infoLength = 255;

export function listQuery(options: ListOptions): string {
  const special: Partial<Record<ListColumn, string>> = {
    PROCESSLIST_USER:
      "IF(NAME = 'thread/sql/event_scheduler','event_scheduler',t.PROCESSLIST_USER)",
    ...(!options.showFullInfoColumn && {
      PROCESSLIST_INFO: `LEFT(t.PROCESSLIST_INFO, ${infoLength})`,
    }),
  };
  const columns = Object.keys(columnCaptions).map((name) => {
    const expression = special[name as ListColumn];
    return expression ? `${expression} ${name}` : `t.${name}`;
  });
  return [
    `SELECT ${columns.join(", ")},`,
    "sys.format_time(t.PROCESSLIST_TIME * 1000000000000) PROCESSLIST_TIME_FORMATTED,",
    "t.PROCESSLIST_ID = CONNECTION_ID() IS_OWN",
    "FROM performance_schema.threads t WHERE 1 = 1",
    options.showBackgroundThreads ? "" : "AND t.TYPE <> 'BACKGROUND'",
    // A thread without a command does something, too.
    options.hideSleepingConnections ? "AND COALESCE(t.PROCESSLIST_COMMAND, '') <> 'Sleep'" : "",
  ].join(" ");
}

export type IdKind = "connection" | "thread";

const idColumns = { connection: "PROCESSLIST_ID", thread: "THREAD_ID" } as const;

export const textOf = (value: unknown): string => String(value ?? "");

export function findRow(
  rows: readonly ThreadRow[],
  id: string | undefined,
  kind: IdKind = "thread",
): ThreadRow | undefined {
  return id ? rows.find((row) => textOf(row[idColumns[kind]]) === id) : undefined;
}

/** Who the page can show when the user follows an id: any listed connection but the shown one. */
export function jumpTarget(
  rows: readonly ThreadRow[],
  id: string,
  kind: IdKind,
  shown?: ThreadRow,
): ThreadRow | undefined {
  const row = findRow(rows, id, kind);
  return row?.PROCESSLIST_ID && row.THREAD_ID !== shown?.THREAD_ID ? row : undefined;
}

export function timeText({ PROCESSLIST_TIME, PROCESSLIST_TIME_FORMATTED }: ThreadRow): string {
  const seconds = textOf(PROCESSLIST_TIME);
  const formatted = textOf(PROCESSLIST_TIME_FORMATTED);
  return formatted && seconds ? `${formatted} (${seconds}s)` : formatted || seconds;
}

/** As in "app@10.0.0.7". */
export function identityText(row?: ThreadRow): string {
  if (!row?.PROCESSLIST_ID) return "No connection selected";
  const user = textOf(row.PROCESSLIST_USER) || "Unknown user";
  return [user, textOf(row.PROCESSLIST_HOST)].filter(Boolean).join("@");
}
