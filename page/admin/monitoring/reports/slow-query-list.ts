import { queryRecords } from "../../../messaging/shell/query-records";
import type { Backend } from "./reading";

export interface SlowQuery {
  id: number;
  /** None for statements that ran without a current schema. */
  db: string | null;
  digest: string | null;
  query: string;
}

/** The order of the list, by the server's own columns. */
export const orders = {
  exec_count: "By Executions",
  total_latency: "By Total Latency",
  avg_latency: "By Average Latency",
  max_latency: "By Maximum Latency",
} as const;

export const limits = [10, 20, 50, 100, 200, 500] as const;

export const timeRanges = {
  "15 MINUTE": "Seen in the last 15min",
  "30 MINUTE": "Seen in the last 30min",
  "1 HOUR": "Seen in the last 1h",
  "2 HOUR": "Seen in the last 2h",
  "3 HOUR": "Seen in the last 3h",
  "4 HOUR": "Seen in the last 4h",
  "8 HOUR": "Seen in the last 8h",
  "12 HOUR": "Seen in the last 12h",
  "24 HOUR": "Seen in the last 24h",
  "48 HOUR": "Seen in the last 48h",
  "1 WEEK": "Seen in the last week",
  "1 MONTH": "Seen in the last month",
  none: "No limit",
} as const;

export interface SlowQueryChoice {
  order: keyof typeof orders;
  limit: number;
  timeRange: keyof typeof timeRanges;
}

export async function readSlowQueries(
  backend: Backend,
  { limit, order, timeRange }: SlowQueryChoice,
): Promise<SlowQuery[]> {
  const rows = await queryRecords<Omit<SlowQuery, "id">>(
    backend,
    "select db, digest, query, exec_count, sys.format_time(total_latency) as total_latency, " +
      "sys.format_time(avg_latency) as avg_latency, sys.format_time(max_latency) as max_latency, " +
      "rows_sent, rows_examined, tmp_tables, full_scan from sys.x$statement_analysis s" +
      (timeRange === "none" ? "" : ` where last_seen >= now() - interval ${timeRange}`) +
      ` order by s.${order} desc limit ${limit}`,
  );
  return rows.map((row, id) => ({ ...row, id }));
}
