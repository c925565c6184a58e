/** How a result of a console went, as its replies tell. */
export interface ReplyTotals {
  /** With its unit. */
  executionTime?: string;
  warningsCount?: number;
  affectedItemsCount?: number;
  /** Rows that the result has beyond those that come. */
  leftOutCount?: number;
}

function counted(count: number, word: string): string {
  return `${count} ${word}${count === 1 ? "" : "s"}`;
}

/** "3 rows in set (1.2 ms), 1 warning", and what is not shown */
export function setStatus(
  count: number,
  word: "row" | "document",
  { executionTime, leftOutCount = 0, warningsCount = 0 }: ReplyTotals,
): string {
  const warnings = warningsCount > 0 ? `, ${counted(warningsCount, "warning")}` : "";
  const rest = leftOutCount > 0 ? `, ${leftOutCount} more left out by \\option maxRows` : "";
  return `${counted(count, word)} in set (${executionTime})${warnings}${rest}`;
}

/** "Query OK, 3 rows affected (1.2 ms)" */
export function changeStatus(
  rowCount: number,
  { affectedItemsCount = 0, executionTime, warningsCount = 0 }: ReplyTotals,
): string {
  const outcome = warningsCount > 0 ? `finished with warnings (${warningsCount})` : "OK";
  const affected = affectedItemsCount > 0 ? affectedItemsCount : rowCount;
  const time = executionTime ? ` (${executionTime})` : "";
  return `Query ${outcome}, ${affected} rows affected${time}`;
}
