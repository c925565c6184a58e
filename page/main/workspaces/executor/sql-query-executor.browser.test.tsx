import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DBType, MessageType } from "../../../base";
import type { RowRecord } from "../../../controls";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import { PageWork } from "../../documents/page-work";
import type { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import { createEditorState } from "../../editor/editor-model";
import type { ResultSet } from "../../results/result-set";
import { openConnection } from "../testing/open-connection";
import { type ExecutionOptions, SqlQueryExecutor } from "./sql-query-executor";

const statementRan = vi.spyOn(PageWork.prototype, "statementRan");
let connection: ConnectionEntryImpl;
let executor: SqlQueryExecutor;

async function open(dbType: DBType): Promise<void> {
  connection = await openConnection(dbType);
  executor = new SqlQueryExecutor(connection, new PageWork(connection));
}
beforeEach(() => {
  vi.clearAllMocks();
});
afterEach(() => connection.close());

function blockOf(sql: string): SQLExecutionContext {
  const language = connection.details.dbType === DBType.Sqlite ? "sql" : "ostra";
  const { model } = createEditorState(sql, language, { tabId: "tab", dbVersion: 90100 });
  return model.executionContexts?.last as SQLExecutionContext;
}

async function run(
  sql: string,
  options: ExecutionOptions = {},
  settings: { pageSize?: number; stopOnErrors: boolean } = { stopOnErrors: true },
  { signal } = new AbortController(),
) {
  const block = blockOf(sql);
  const summary = await executor.runSQLCode(block, options, settings, signal);
  return { block, summary };
}

const texts = ({ presentation }: SQLExecutionContext) =>
  presentation.data.output.map(({ content, type }) => [type, content]);

const valuesOf = (set: ResultSet) =>
  new Promise<unknown[]>((resolve) => {
    const end = set.attach((rows: RowRecord[]) => {
      resolve(rows.map((row) => row[0]));
      queueMicrotask(() => end());
    });
  });

it("pages through a table that stays the same one when the current schema changes", async () => {
  await open(DBType.Ostra);
  const { block } = await run(
    "SELECT id, name FROM products WHERE id < 6",
    {},
    {
      pageSize: 3,
      stopOnErrors: true,
    },
  );
  const [set] = block.presentation.sets;
  expect([await valuesOf(set), set.hasMoreRows, set.updatable]).toEqual([[1, 2, 3], true, true]);
  await expect
    .poll(() => set.columns.map(({ inPK, nullable }) => [inPK, nullable]))
    .toEqual([
      [true, false],
      [false, false],
    ]);

  await connection.setCurrentSchema("information_schema");
  const { signal } = new AbortController();
  await executor.showPage(block, set, 1, 3, signal);
  expect([await valuesOf(set), set.hasMoreRows, set.currentPage]).toEqual([[4, 5], false, 1]);
  expect(await connection.backend.getCurrentSchema()).toBe("information_schema");
  expect(block.presentation.sets).toEqual([set]);
});

it("takes the values of placeholders from the comments behind them", async () => {
  await open(DBType.Ostra);
  const { block } = await run(
    "SELECT name FROM products WHERE id = ? /*=5*/ AND name LIKE ? #:n=E%",
  );
  expect(await valuesOf(block.presentation.sets[0])).toEqual(["Espresso cups, set of 4"]);
  await open(DBType.Sqlite);
  const file = await run("SELECT ? /*=5*/ || 'x' AS v");
  expect(await valuesOf(file.block.presentation.sets[0])).toEqual(["5x"]);
});

it("goes on after an error only when it may, and tells of it at the line of the block", async () => {
  await open(DBType.Ostra);
  const sql = "SELECT 1;\n\n-- wrong\nSELEC\n2;\nUPDATE products SET stock = 5 WHERE id = 1";
  const stopped = await run(sql);
  expect(stopped.summary).toMatchObject({
    statementCount: 3,
    executedCount: 2,
    errorCount: 1,
  });
  expect(texts(stopped.block)).toEqual([
    [MessageType.Error, expect.stringMatching(/^You have an error.*at line 4$/s)],
  ]);
  const { presentation } = stopped.block;
  expect(presentation).toMatchObject({ currentSet: 0, sets: [{}] });
  const { signal } = new AbortController();
  await executor.runSQLCode(
    stopped.block,
    { sourceText: "SELECT 1" },
    { stopOnErrors: true },
    signal,
  );
  expect(presentation).toMatchObject({ currentSet: 1, sets: [{}] });

  const { block } = await run(sql, {}, { stopOnErrors: false });
  expect(texts(block).at(-1)).toEqual([
    MessageType.Info,
    expect.stringMatching(/^OK, 1 row affected in /),
  ]);
  expect(statementRan).toHaveBeenCalledTimes(4);
  expect((await run("DO 1; DO 2")).block.presentation).toMatchObject({ showIndexes: true });
});

it("runs changes of rows in their order, and none behind one that has failed", async () => {
  await open(DBType.Ostra);
  const insertions = [..."abcdefghijklmnopqrstuvwxyz"].map((name, index) => {
    return `INSERT INTO letters (id, name) VALUES (${index === 20 ? 1 : `${index} + 1`}, '${name}');`;
  });
  const { block, summary } = await run(`USE shop;
CREATE TABLE letters (number INT AUTO_INCREMENT PRIMARY KEY, id INT UNIQUE, name TEXT);
${insertions.join("\n")}`);
  expect(summary).toMatchObject({ executedCount: 23, errorCount: 1 });
  expect(texts(block)).toHaveLength(23);
  expect(texts(block).at(-1)).toEqual([MessageType.Error, expect.stringMatching(/^Duplicate/)]);
  const sql = "SELECT GROUP_CONCAT(name ORDER BY number SEPARATOR '') FROM letters";
  const { rows } = (await connection.backend.execute(sql)) ?? {};
  expect(rows).toEqual([["abcdefghijklmnopqrst"]]);
});

it("runs nothing outside of a transaction that a statement has rolled back", async () => {
  await open(DBType.Sqlite);
  const script = `CREATE TABLE t (name UNIQUE);
    BEGIN;
    INSERT INTO t VALUES ('a');
    INSERT OR ROLLBACK INTO t VALUES ('a');
    INSERT INTO t VALUES ('b');`;
  const { block, summary } = await run(script, {}, { stopOnErrors: false });
  expect(summary).toMatchObject({ executedCount: 4, errorCount: 1 });
  const text = "UNIQUE constraint failed: t.name. The open transaction was rolled back.";
  expect(texts(block).at(-1)).toEqual([MessageType.Error, text]);
  expect((await connection.backend.execute("SELECT * FROM t"))?.rows ?? []).toEqual([]);
});

it.each([
  ["the rows of a stopped statement", "", 1],
  ["that a statement was stopped before the rows of others", "SELECT 1; CREATE TABLE t AS ", 0],
])("shows %s", async (_, beginning, shown) => {
  await open(DBType.Sqlite);
  const endless = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i FROM n";
  const block = blockOf(beginning + endless);
  const stopping = new AbortController();
  const running = executor.runSQLCode(block, {}, { stopOnErrors: true }, stopping.signal);
  await expect.poll(() => block.presentation.sets).toHaveLength(1);
  stopping.abort();
  await running;
  expect(block.presentation.currentSet).toBe(shown);
});

it("ends the whole run when it is stopped, whatever goes on after errors", async () => {
  await open(DBType.Sqlite);
  const block =
    blockOf(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i FROM n;
CREATE TABLE never (a);`);
  const stopping = new AbortController();
  const running = executor.runSQLCode(block, {}, { stopOnErrors: false }, stopping.signal);
  await expect.poll(() => block.presentation.sets).toHaveLength(1);
  stopping.abort();
  expect(await running).toMatchObject({ errorCount: 1 });
  expect(texts(block)).toEqual([[MessageType.Warning, "Cancelled: query was prematurely stopped"]]);
  const status = block.presentation.sets[0].executionInfo?.text;
  expect(status).toMatch(/^Incomplete: \d+ records retrieved$/);
  const { rows } = (await connection.backend.execute("SELECT count(*) FROM sqlite_master")) ?? {};
  expect(rows).toEqual([[0]]);
});

it("edits the temporary table that hides another one, and never what cannot be told apart", async () => {
  await open(DBType.Sqlite);
  const { block } = await run(`CREATE TABLE t (id INTEGER PRIMARY KEY, a);
CREATE TEMP TABLE t (id, a);
INSERT INTO t VALUES (1, 'x');
INSERT INTO main.t VALUES (1, 'x') RETURNING id;
SELECT * FROM t;
SELECT * FROM main.t;
SELECT id AS a, a AS id FROM main.t;`);
  const sets = block.presentation.sets.map(({ origin, updatable }) => [
    updatable,
    origin.repeatable,
  ]);
  expect(sets).toEqual([
    [false, false],
    [true, true],
    [true, true],
    [false, true],
  ]);
});

it("explains without running, and draws the plan again from what it knows", async () => {
  await open(DBType.Sqlite);
  await run("CREATE TABLE t (id INTEGER PRIMARY KEY); INSERT INTO t VALUES (1)");
  const { block } = await run("DELETE FROM t WHERE id = 1", {
    explainAnalyze: true,
    source: { lineNumber: 1, column: 1 },
  });
  expect(block.presentation.sets).toHaveLength(1);
  expect((await connection.backend.execute("SELECT count(*) FROM t"))?.rows).toEqual([[1]]);

  const picture = blockOf("-- all\nEXPLAIN QUERY PLAN SELECT * FROM t");
  const { signal } = new AbortController();
  await executor.runVisualExplain(picture, { visualExplain: true }, signal);
  const [set] = picture.presentation.sets;
  expect(set.image).toMatchObject({ caption: "Visual Explain", scrollToRight: true });
  const before = set.image?.data;
  await executor.updateVisualExplain(picture, set, { layout: "topDown", topDown: true }, signal);
  await expect.poll(() => set.image?.data).not.toBe(before);
  expect(picture.presentation.sets).toEqual([set]);
});

it("tells that no event runs where nothing schedules them", async () => {
  await open(DBType.Ostra);
  const event = "CREATE EVENT nightly ON SCHEDULE EVERY 1 DAY DO DO 1";
  expect(texts((await run(event)).block)).toEqual([
    [MessageType.Info, expect.stringMatching(/^OK/)],
    [MessageType.Warning, expect.stringContaining("event_scheduler is DISABLED")],
  ]);
  const tried = await run("CREATE EVENT weekly ON SCHEDULE EVERY 1 WEEK DO DO 1; SELECT 1");
  expect(tried.block.presentation).toMatchObject({ currentSet: 0, sets: [{}] });
  // That would look like the reason.
  expect(texts((await run(event)).block)).toEqual([
    [MessageType.Error, expect.stringContaining("already exists")],
  ]);
});

it.each([DBType.Ostra, DBType.Sqlite])(
  "drops nothing of %s that the next statement could not make anew, except for who runs that alone",
  async (dbType) => {
    await open(dbType);
    const errors = async (sql: string) => (await run(sql)).summary.errorCount;
    const remake =
      "CREATE TABLE kept (a INT);\nDROP TABLE IF EXISTS kept;\nCREATE TABLE kept\n(b INT";
    const { block } = await run(`${remake},);`);
    expect(texts(block).slice(1)).toEqual([
      [MessageType.Error, expect.stringMatching(/^Not dropped.* line 4.* alone\.$/)],
    ]);
    expect(await errors("SELECT a FROM kept")).toBe(0);
    await run(`${remake},);`, { source: { lineNumber: 2, column: 1 } });
    expect(await errors("SELECT a FROM kept")).toBe(1);
    expect(await errors(`${remake});\nSELECT b FROM kept`)).toBe(0);
  },
);
