import { DBType, uuid } from "../../base";
import { type ColumnInfo, convertRowsToObjects, generateColumnInfo } from "../../controls";
import type { SqlExecutionResult } from "../../messaging/shell/db";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { SQLExecutionContext } from "../editor/blocks/sql-execution-context";
import type { ResultOptions } from "../editor/results/result-records";
import { askLanguageWorker } from "../editor/services/worker-requests";
import type { Origin, ResultSet, RowPacket } from "../results/result-set";

const pageSize = 1000;

/** Runs statements with the session of a page, whose turn its callers take. */
export class SqlQueryExecutor {
  constructor(private readonly connection: ConnectionEntryImpl) {}

  async runSQLCode(context: SQLExecutionContext, signal: AbortSignal): Promise<void> {
    context.clearExecutionErrors();
    await context.clearResult();
    for (const statement of await context.getExecutableStatements()) {
      try {
        const { index, text: sql } = statement;
        const { currentSchema: schema } = this.connection;
        const origin = { sql, index, options: {}, schema, repeatable: true };
        await this.executeQuery(context, { origin, resultId: uuid() }, 0, signal);
      } catch (error) {
        context.markExecutionError(statement.index);
        throw error;
      }
    }
  }

  /** Runs the statement of a result again, for another page or the same. */
  async showPage(
    context: SQLExecutionContext,
    { origin, resultId }: ResultSet,
    page: number,
    signal: AbortSignal,
  ): Promise<void> {
    await this.executeQuery(context, { origin, resultId, replaceData: true }, page, signal);
  }

  private async executeQuery(
    context: SQLExecutionContext,
    options: ResultOptions & { origin: Origin },
    page: number,
    signal: AbortSignal,
  ): Promise<void> {
    const { backend, details } = this.connection;
    const prepared = await askLanguageWorker("preprocessStatement", context.dialect, {
      sql: options.origin.sql,
      offset: page * pageSize,
      count: pageSize + 1,
      forceSecondaryEngine: false,
    });
    signal.throwIfAborted();
    const { fullTableName = "", readOnlyTitles = [] } = prepared;
    const primaryKey = prepared.updatable ? await this.primaryKey(fullTableName) : [];
    let { replaceData } = options;
    let known: ColumnInfo[] = [];
    const stop = () => void backend.killQuery();
    signal.addEventListener("abort", stop);
    try {
      await backend.execute(prepared.query, undefined, undefined, ({ result }) => {
        const { columns, executionTime = 0, rows, totalRowCount } = result as SqlExecutionResult;
        let edits: Pick<RowPacket, "updatable" | "fullTableName" | "readOnlyTitles"> = {};
        if (columns) {
          known = generateColumnInfo(details.dbType, columns);
          for (const column of known) column.inPK = primaryKey.includes(column.title);
          const found = known.filter(({ inPK }) => inPK).length;
          const updatable = found > 0 && found === primaryKey.length;
          edits = { updatable, fullTableName, readOnlyTitles };
        }
        const objects = convertRowsToObjects(known, rows);
        const count = Math.min(totalRowCount ?? 0, pageSize);
        const text = `OK, ${count} records retrieved in ${(executionTime * 1000).toFixed(1)}ms`;
        const packet: RowPacket = {
          ...edits,
          rows: objects.slice(0, pageSize),
          hasMoreRows: objects.length > pageSize,
          currentPage: page,
          columns: columns && known,
          executionInfo: totalRowCount === undefined ? undefined : { text },
        };
        context.addResultData({ type: "resultSetRows", ...packet }, { ...options, replaceData });
        replaceData = false;
        return true;
      });
    } finally {
      signal.removeEventListener("abort", stop);
    }
  }

  private async primaryKey(fullTableName: string): Promise<string[]> {
    const { backend, currentSchema, details } = this.connection;
    const parts = fullTableName.replaceAll("`", "").split(".");
    const table = parts.pop()!;
    const schema = parts[0] ?? (details.dbType === DBType.Sqlite ? "main" : currentSchema);
    const names = await backend.getTableObjectNames(schema, table, "Column");
    const columns = await Promise.all(
      names.map((name) => backend.getTableObject(schema, table, "Column", name)),
    );
    return columns.filter(({ isPk }) => isPk).map(({ name }) => name);
  }
}
