import { isServerFlagOn } from "../../base";
import type { SqlExecutionResult } from "./db";

/** What the performance reports can show on a server. */
export interface PerformanceReportCapabilities {
  performanceSchema: boolean;
  logStatus: boolean;
  memory: boolean;
  waits: boolean;
  slowQueries: boolean;
  statementHistogram: boolean;
}

type Run = (sql: string) => Promise<SqlExecutionResult | undefined>;

/** Asks a server once for each of its capabilities and keeps the answers. */
export class ServerCapabilities {
  private readonly answers = new Map<string, Promise<unknown>>();

  constructor(private readonly run: Run) {}

  hasPerformanceSchema(): Promise<boolean> {
    return this.ask("performanceSchema", async (forget) => {
      const result = await this.run("select @@performance_schema");
      if (!result) forget();
      const row: unknown = result?.rows?.[0];
      return isServerFlagOn(Array.isArray(row) ? row[0] : row);
    });
  }

  /** A server that cannot tell counts as able to do everything: the reports then say what fails. */
  reports(): Promise<PerformanceReportCapabilities> {
    return this.ask("reports", async () => {
      const result = await this.run(reportsQuery).catch(() => undefined);
      const row = result?.rows?.[0];
      const has = (index: number) => !row || isServerFlagOn(row[index]);
      return {
        performanceSchema: has(0),
        logStatus: has(1),
        memory: has(2),
        waits: has(3),
        slowQueries: has(4),
        statementHistogram: has(5),
      };
    });
  }

  hasPartialRevokes(): Promise<boolean> {
    return this.ask("partialRevokes", async (forget) => {
      let result: SqlExecutionResult | undefined;
      try {
        result = await this.run("SELECT @@GLOBAL.partial_revokes");
      } catch {
        return false;
      }
      if (!result?.rows) forget();
      const row: unknown = result?.rows?.[0];
      return Number(Array.isArray(row) && row.length === 1 ? row[0] : row) === 1;
    });
  }

  /** Callers who ask while the question is on its way share its answer. */
  private ask<T>(name: string, question: (forget: () => void) => Promise<T>): Promise<T> {
    let answer = this.answers.get(name) as Promise<T> | undefined;
    if (!answer) {
      const forget = () => this.answers.delete(name);
      answer = question(forget);
      this.answers.set(name, answer);
      answer.catch(forget);
    }
    return answer;
  }
}

const tables = (schema: string, ...names: string[]) =>
  `(SELECT COUNT(*) FROM information_schema.tables WHERE table_schema = '${schema}' ` +
  `AND table_name IN (${quoted(names)}))`;

const functions = (...names: string[]) =>
  "(SELECT COUNT(*) FROM information_schema.routines WHERE routine_schema = 'sys' " +
  `AND routine_type = 'FUNCTION' AND routine_name IN (${quoted(names)}))`;

const columns = (table: string, ...names: string[]) =>
  "(SELECT COUNT(*) FROM information_schema.columns WHERE table_schema = 'performance_schema' " +
  `AND table_name = '${table}' AND column_name IN (${quoted(names)}))`;

function quoted(names: string[]): string {
  return names.map((name) => `'${name}'`).join(", ");
}

const statementSummary = "events_statements_summary_by_digest";

const reportsQuery = `SELECT @@performance_schema,
  ${tables("performance_schema", "log_status")} = 1,
  ${tables(
    "sys",
    "memory_global_total",
    "memory_global_by_current_bytes",
    "memory_by_thread_by_current_bytes",
    "memory_by_host_by_current_bytes",
    "memory_by_user_by_current_bytes",
  )} = 5,
  ${tables(
    "sys",
    "x$wait_classes_global_by_latency",
    "x$waits_global_by_latency",
    "x$waits_by_host_by_latency",
    "x$waits_by_user_by_latency",
  )} = 4 AND ${functions("format_time")} = 1,
  ${tables("sys", "x$statement_analysis")} = 1
    AND ${tables("performance_schema", "events_statements_histogram_by_digest", statementSummary)} = 2
    AND ${columns(
      statementSummary,
      "sum_cpu_time",
      "max_controlled_memory",
      "max_total_memory",
      "quantile_95",
      "quantile_99",
      "quantile_999",
    )} = 6 AND ${functions("format_time", "format_bytes")} = 2,
  ${tables("performance_schema", "events_statements_histogram_global")} = 1`;
