import { formatDuration } from "../../../base/numbers";
import { MessageType } from "../../../base/protocol-enums";
import type { OutputItem } from "../../editor/results/result-records";
import type { ExecutionSummary } from "../executor/sql-query-executor";

/** The last line below a script of several statements. */
export function summaryLine(
  { errorCount, executedCount, startTime, statementCount }: ExecutionSummary,
  now = Date.now(),
): OutputItem | undefined {
  if (statementCount < 2) return undefined;
  const hasFailed = errorCount > 0;
  const duration = formatDuration((now - startTime) / 1000);

  const outcome = hasFailed
    ? `, ${errorCount} error${errorCount > 1 ? "s" : ""} occurred.`
    : " successfully.";
  return {
    type: hasFailed ? MessageType.Error : MessageType.Success,
    index: -1,
    language: "ansi",
    content: `${hasFailed ? "✕" : "✓"} SQL Script execution completed in ${duration}. ${executedCount} statements executed${outcome}`,
  };
}
