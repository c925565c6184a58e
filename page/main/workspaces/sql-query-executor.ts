import { DBType } from "../../base";
import { convertRowsToObjects, generateColumnInfo } from "../../controls";
import type { SqlExecutionResult } from "../../messaging/shell/db";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { ExecutionContext } from "../editor/execution-context";
import { askLanguageService } from "../editor/language-services";
import { editStatements } from "../results/edit-statements";
import type { ResultSet } from "../results/result-set";
import type { Results } from "../results/results";

/** Runs statements with the session of a page, whose turn its callers take. */
export class SqlQueryExecutor {
  constructor(private readonly connection: ConnectionEntryImpl) {}

  async runSQLCode(context: ExecutionContext, signal: AbortSignal): Promise<void> {
    context.results.clear();
    await context.statements.settled();
    for (const sql of context.executableStatements) {
      await this.executeQuery(context, context.results, sql, signal);
    }
  }

  private async executeQuery(
    { language }: ExecutionContext,
    results: Results,
    sql: string,
    signal: AbortSignal,
  ): Promise<void> {
    const { backend, details } = this.connection;
    const prepared = await askLanguageService({
      api: "preprocessStatement",
      sql,
      language,
      offset: 0,
      count: 1001,
      forceSecondaryEngine: false,
    });
    signal.throwIfAborted();
    const { fullTableName = "", readOnlyTitles = [] } = prepared;
    const primaryKey = prepared.updatable ? await this.primaryKey(fullTableName) : [];
    const { currentSchema: schema } = this.connection;
    const set = results.add({ sql, options: {}, schema, repeatable: false });
    const stop = () => void backend.killQuery();
    signal.addEventListener("abort", stop);
    try {
      await backend.execute(prepared.query, undefined, undefined, ({ result }) => {
        const { columns, executionTime = 0, rows, totalRowCount } = result as SqlExecutionResult;
        if (columns) {
          set.columns = generateColumnInfo(details.dbType, columns);
          for (const column of set.columns) column.inPK = primaryKey.includes(column.title);
          const found = set.columns.filter(({ inPK }) => inPK).length;
          const updatable = found > 0 && found === primaryKey.length;
          Object.assign(set, { updatable, fullTableName, readOnlyTitles });
        }
        const time = (executionTime * 1000).toFixed(1);
        set.add({
          rows: convertRowsToObjects(set.columns, rows),
          columns: columns && set.columns,
          executionInfo:
            totalRowCount === undefined
              ? undefined
              : { text: `OK, ${totalRowCount} records retrieved in ${time}ms` },
        });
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
      for (const { sql } of editStatements(set, set.editing!, { dbType: details.dbType })) {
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
