import {
  type DBType,
  formatDuration,
  MessageType,
  pluralize,
  QueryType,
  uuid,
} from "../../../base";
import {
  type BackendColumn,
  convertRowsToObjects,
  generateColumnInfo,
  type RowRecord,
  type StatusInfo,
} from "../../../controls";
import type { SqlExecutionResult } from "../../../messaging/shell/db";
import type { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import { incomplete, type Origin, type RowPacket, shownRowLimit } from "../../results/result-set";
import { type ColumnRights, type EditedTable, withKeys } from "./column-details";
import { TextTable } from "./text-table";
import type { TimedResults } from "./timed-results";

/** A statement on its way to the server. */
export interface StatementExecution {
  /** As it is sent. */
  query: string;
  params: string[];
  queryType: QueryType;
  origin: Origin;
  /** From 0. */
  currentPage: number;
  /** Only for a query that was made to fetch a single page, and one row more. */
  pageSize?: number;
  asText?: boolean;
  /** Whose rows the result shows, when they can be told apart. */
  table?: EditedTable;
  /** The table as the statement wrote it. */
  fullTableName?: string;
  readOnlyTitles?: readonly string[];
}

/** Makes results of what a statement answers, packet by packet. */
export class StatementResults {
  /** Of the result that the next packet belongs to. */
  resultId: string;
  /** Of the last result that came with columns. */
  rights?: ColumnRights;
  private subIndex = 0;
  private table?: TextTable;
  private rowCount = 0;
  /** No packet has come yet of the result that is to come next. */
  isFirst = true;
  private printed: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly block: Pick<SQLExecutionContext, "addResultData">,
    private readonly statement: StatementExecution,
    private readonly dbType: DBType,
    private readonly texts: TimedResults,
    /** The first rows that come take the place of those that this result has. */
    private readonly replacedId?: string,
  ) {
    this.resultId = replacedId ?? uuid();
  }

  add({ columns, rows = [], ...totals }: SqlExecutionResult): void {
    const { asText, pageSize } = this.statement;
    const head = columns && this.begin(columns);
    const isLast = totals.totalRowCount !== undefined;
    const { executionInfo, hasMoreRows } = isLast ? endOfResult(totals, pageSize) : notYet;
    // The row that only tells of another page is the last of all, wherever its packet began.
    const wanted = hasMoreRows ? rows.slice(0, -1) : rows;
    const shown = wanted.slice(0, Math.max(shownRowLimit - this.rowCount, 0));
    const records = convertRowsToObjects(this.rights?.columns ?? [], shown);
    if (asText) this.print(records, executionInfo, hasMoreRows);
    else this.show({ ...head, rows: records, hasMoreRows, executionInfo });
    this.rowCount += wanted.length;
    this.isFirst = false;
    if (isLast) this.end();
  }

  /** The statement ended before its result did. What has come stays, and is marked as not all. */
  breakOff(): void {
    if (this.isFirst || this.statement.asText) return;
    this.show({ rows: [], ...incomplete(this.rowCount) });
  }

  /** Resolves when all texts are shown. */
  async settled(): Promise<void> {
    await this.printed;
  }

  private begin(described: BackendColumn[]): Omit<RowPacket, "rows"> {
    const { asText, fullTableName, readOnlyTitles = [], table } = this.statement;
    const columns = generateColumnInfo(this.dbType, described);
    this.rights = withKeys(columns, table?.keys ?? [], readOnlyTitles);
    if (asText) this.table = new TextTable(columns);
    return { fullTableName, ...this.rights };
  }

  private end(): void {
    this.resultId = uuid();
    this.subIndex++;
    this.table = undefined;
    this.rowCount = 0;
    this.isFirst = true;
  }

  private show(packet: RowPacket): void {
    const { currentPage, origin, queryType } = this.statement;
    const { isFirst, replacedId, resultId } = this;
    const subIndex = queryType === QueryType.Call ? this.subIndex : undefined;
    this.block.addResultData(
      { type: "resultSetRows", ...packet, currentPage },
      {
        resultId,
        origin: { ...origin, subIndex },
        replaceData: isFirst && resultId === replacedId,
      },
      { showIndexes: true },
      queryType,
    );
  }

  private print(rows: readonly RowRecord[], executionInfo?: StatusInfo, hasMoreRows = false): void {
    const { block, isFirst, resultId, statement, texts } = this;
    const isLast = executionInfo !== undefined;
    const query = statement.query.trim();
    const command = isFirst ? `sql> ${query}${query.endsWith(";") ? "" : ";"}\n` : "";
    const table = this.table?.print(rows, { isFirst, isLast }) ?? "";
    const status = executionInfo?.text ? `${executionInfo.text}\n` : "";
    // Without the buttons of a grid, nothing else tells of other pages.
    const more = hasMoreRows ? "The result has more.\n" : "";
    const text = [{ type: MessageType.Text, content: command + table + status + more, resultId }];
    const shown = texts.add(resultId, () =>
      block.addResultData({ type: "text", text, executionInfo }, { resultId }),
    );
    this.printed = Promise.all([this.printed, shown]);
  }
}

const notYet = { executionInfo: undefined, hasMoreRows: undefined };

/** What the packet says that ends a result. Of a page, one row more than fits has been fetched. */
function endOfResult(
  { executionTime, rowsAffected, totalRowCount = 0 }: SqlExecutionResult,
  pageSize?: number,
): { hasMoreRows: boolean; executionInfo: StatusInfo } {
  const hasMoreRows = pageSize !== undefined && totalRowCount > pageSize;
  const count = hasMoreRows ? totalRowCount - 1 : totalRowCount;
  const what = rowsAffected
    ? `${pluralize("row", rowsAffected)} affected`
    : `${pluralize("record", count)} retrieved`;
  const rest = count > shownRowLimit ? `, of which the first ${shownRowLimit} are shown` : "";
  return {
    hasMoreRows,
    executionInfo: { text: `OK, ${what} in ${formatDuration(executionTime)}${rest}` },
  };
}
