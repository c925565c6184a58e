import { DBType } from "../../base";
import type { SqlExecutionResult } from "../../messaging/shell/db";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { ExecutionContext } from "../editor/execution-context";
import { askLanguageService } from "../editor/language-services";
import type { ResultSet, Results } from "../results/results";
import { updateStatement } from "../results/statements";

const executors = new WeakMap<ConnectionEntryImpl, SqlQueryExecutor>();

/**
 * Runs the statements of all documents of a page, which share its one session. Their runs take turns:
 * stopping ends whatever the session does, and a transaction takes in whatever is sent meanwhile.
 */
export class SqlQueryExecutor {
  private lastTurn: Promise<unknown> = Promise.resolve();

  private constructor(private readonly connection: ConnectionEntryImpl) {}

  static of(connection: ConnectionEntryImpl): SqlQueryExecutor {
    const executor = executors.get(connection) ?? new SqlQueryExecutor(connection);
    executors.set(connection, executor);
    return executor;
  }

  runSQLCode(context: ExecutionContext, signal: AbortSignal): Promise<void> {
    return this.takeTurn(() => this.runStatements(context, signal), signal);
  }

  commitChanges(set: ResultSet): Promise<void> {
    return this.takeTurn(() => this.writeChanges(set));
  }

  private takeTurn(work: () => Promise<void>, signal?: AbortSignal): Promise<void> {
    let hasBegun = false;
    const turn = this.lastTurn.then(async () => {
      signal?.throwIfAborted();
      hasBegun = true;
      // Without a session, say after the backend was started again, statements come to nothing silently.
      const { connection } = this;
      if (connection.backend.hasSession || (await connection.initialize())) await work();
    });
    this.lastTurn = turn.catch(() => {});
    // Who gives up while others run need not wait for them.
    const left = new Promise<void>((_, reject) => {
      signal?.addEventListener("abort", () => !hasBegun && reject(signal.reason));
    });
    return Promise.race([turn, left]);
  }

  private async runStatements(context: ExecutionContext, signal: AbortSignal): Promise<void> {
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
    const set = results.add(sql);
    if (prepared.updatable && prepared.fullTableName) {
      set.fullTableName = prepared.fullTableName;
      set.primaryKey = await this.primaryKey(set.fullTableName);
    }
    const stop = () => void backend.killQuery();
    signal.addEventListener("abort", stop);
    try {
      await backend.execute(prepared.query, undefined, undefined, ({ result }) => {
        set.add(result as SqlExecutionResult, details.dbType);
        return true;
      });
    } finally {
      signal.removeEventListener("abort", stop);
    }
  }

  /** In one transaction; each row must be found exactly once. */
  private async writeChanges(set: ResultSet): Promise<void> {
    const { backend, details } = this.connection;
    await backend.startTransaction();
    try {
      for (const [row, changes] of set.changes) {
        const { columns, fullTableName } = set;
        const sql = updateStatement(fullTableName, columns, row, changes, details.dbType);
        const { rowsAffected } = (await backend.execute(sql)) ?? {};
        if (rowsAffected !== 1)
          throw new Error(`${rowsAffected ?? 0} rows were changed by: ${sql}`);
      }
      await backend.commitTransaction();
      set.changes.clear();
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
