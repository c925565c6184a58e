import { DBType, uuid } from "../../base";
import { type ColumnInfo, convertRowsToObjects, generateColumnInfo } from "../../controls";
import type { SqlExecutionResult } from "../../messaging/shell/db";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { SQLExecutionContext, StatementText } from "../editor/blocks/sql-execution-context";
import { askLanguageWorker } from "../editor/services/worker-requests";
import { editStatements } from "../results/edit-statements";
import type { ResultSet, RowPacket } from "../results/result-set";

/** Runs statements with the session of a page, whose turn its callers take. */
export class SqlQueryExecutor {
  constructor(private readonly connection: ConnectionEntryImpl) {}

  async runSQLCode(context: SQLExecutionContext, signal: AbortSignal): Promise<void> {
    context.clearExecutionErrors();
    await context.clearResult();
    for (const statement of await context.getExecutableStatements()) {
      try {
        await this.executeQuery(context, statement, signal);
      } catch (error) {
        context.markExecutionError(statement.index);
        throw error;
      }
    }
  }

  private async executeQuery(
    context: SQLExecutionContext,
    { index, text: sql }: StatementText,
    signal: AbortSignal,
  ): Promise<void> {
    const { backend, details } = this.connection;
    const prepared = await askLanguageWorker("preprocessStatement", context.dialect, {
      sql,
      offset: 0,
      count: 1001,
      forceSecondaryEngine: false,
    });
    signal.throwIfAborted();
    const { fullTableName = "", readOnlyTitles = [] } = prepared;
    const primaryKey = prepared.updatable ? await this.primaryKey(fullTableName) : [];
    const { currentSchema: schema } = this.connection;
    const resultId = uuid();
    const origin = { sql, index, options: {}, schema, repeatable: false };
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
        const text = `OK, ${totalRowCount} records retrieved in ${(executionTime * 1000).toFixed(1)}ms`;
        const packet: RowPacket = {
          ...edits,
          rows: convertRowsToObjects(known, rows),
          columns: columns && known,
          executionInfo: totalRowCount === undefined ? undefined : { text },
        };
        context.addResultData({ type: "resultSetRows", ...packet }, { resultId, origin });
        return true;
      });
    } finally {
      signal.removeEventListener("abort", stop);
    }
  }

  /** In one transaction; each row must be found exactly once. */
  async commitChanges(set: ResultSet): Promise<void> {
    const { backend, details } = this.connection;
    await backend.startTransaction();
    try {
      for (const { sql } of editStatements(set, { dbType: details.dbType })) {
        const { rowsAffected } = (await backend.execute(sql)) ?? {};
        if (rowsAffected !== 1)
          throw new Error(`${rowsAffected ?? 0} rows were changed by: ${sql}`);
      }
      await backend.commitTransaction();
      set.editing = undefined;
    } catch (error) {
      await backend.rollbackTransaction();
      throw error;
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
