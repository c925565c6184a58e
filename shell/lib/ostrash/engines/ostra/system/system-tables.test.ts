import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { SchemaFile } from "../storage/schema-file";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let client: TestClient;

beforeAll(() => {
  client = server.connect();
});
afterAll(() => server.stop());

it("lists the sessions with what they do", () => {
  const other = server.connect({ schema: "" });
  const threads = client.rows(
    "SELECT t.PROCESSLIST_ID, IF (NAME = 'thread/sql/event_scheduler','event_scheduler',t.PROCESSLIST_USER) PROCESSLIST_USER, " +
      "sys.format_time(t.PROCESSLIST_TIME * 1000000000000) PROCESSLIST_TIME_FORMATTED FROM performance_schema.threads t " +
      "LEFT OUTER JOIN performance_schema.session_connect_attrs a ON t.processlist_id = a.processlist_id " +
      "AND (a.attr_name IS NULL OR a.attr_name = 'program_name') WHERE 1 = 1 AND t.TYPE <> 'BACKGROUND'",
  );
  expect(threads.map(([id, user]) => [id, user])).toEqual([
    [client.id, "root"],
    [other.id, "root"],
  ]);
  client.run(`KILL ${other.id}`);
  expect(client.rows("SHOW PROCESSLIST").length).toBe(1);
  expect(client.error("KILL 99")).toBe("1094: Unknown thread id: 99");
  expect(client.rows("SHOW STATUS LIKE 'Aborted_clients'")).toEqual([["Aborted_clients", "1"]]);
});

it("counts statements by their form", () => {
  client.run("TRUNCATE performance_schema.events_statements_summary_by_digest");
  for (const id of [1, 2, 3]) {
    client.run(`SELECT name FROM products WHERE id = ${id}`);
  }
  client.error("SELECT nope FROM products");
  const errors = "performance_schema.events_errors_summary_by_thread_by_error";
  expect(client.rows(`SELECT error_number, sql_state FROM ${errors}`)).toContainEqual([
    1054,
    "42S22",
  ]);
  const [statement] = client.rows(
    "select db, digest, query, exec_count, sys.format_time(total_latency), rows_sent, full_scan from sys.x$statement_analysis " +
      "where last_seen >= now() - interval 15 MINUTE and query like '%name%' order by avg_latency desc limit 20",
  );
  expect([statement[0], statement[2], statement[3], statement[5]]).toEqual([
    "shop",
    "SELECT `name` FROM `products` WHERE `id` = ?",
    3,
    3,
  ]);
  const details = client.rows(
    "select count_star, sum_errors, quantile_95 > 0 from performance_schema.events_statements_summary_by_digest " +
      "where schema_name <=> ? and digest = ?",
    "shop",
    statement[1],
  );
  expect(details).toEqual([[3, 0, 1]]);
  expect(
    client.value(
      "select sum(count_bucket) from performance_schema.events_statements_histogram_by_digest where digest = ?",
      statement[1],
    ),
  ).toBe("3");
});

it("tells how many rows a statement has read, and names tables before a bracket", () => {
  client.run("CREATE TABLE visits (id INT PRIMARY KEY, page INT)");
  client.run("INSERT INTO visits (id, page) VALUES (1, 1), (2, 1), (3, 2)");
  client.value("SELECT COUNT(*) FROM visits");
  for (const rows of [700, 900]) {
    const values = Array.from({ length: rows }, (_, index) => `(${rows * 10 + index}, 1)`);
    client.run(`INSERT INTO visits (id, page) VALUES ${values.join()}`);
  }
  const digests = client.rows(
    "SELECT query, rows_sent, rows_examined FROM sys.x$statement_analysis WHERE query LIKE '%visits%'",
  );
  expect(digests).toEqual(
    expect.arrayContaining([
      ["SELECT COUNT ( * ) FROM `visits`", 1, 3],
      ["INSERT INTO `visits` ( `id` , `page` ) VALUES (...) /* , ... */", 0, 0],
    ]),
  );
  const inserts =
    "SELECT exec_count FROM sys.x$statement_analysis WHERE query LIKE 'INSERT INTO `visits`%'";
  expect(client.rows(inserts)).toEqual([[3]]);
  client.run("DROP TABLE visits");
});

it("goes on counting when a session has ended, whoever asks", async () => {
  client.run("CREATE USER watcher");
  const first = server.connect();
  first.value("SELECT SLEEP(0.05)");
  const waited = () =>
    client.value("SELECT total_latency FROM sys.x$waits_by_user_by_latency WHERE user = 'root'");
  const before = Number(waited());
  server.disconnect(first);
  expect(Number(waited())).toBeGreaterThanOrEqual(before);

  const watcher = server.connect({ user: "watcher", schema: "" }, "");
  const connected = "SHOW GLOBAL STATUS LIKE 'Threads_connected'";
  expect(watcher.rows(connected)).toEqual([["Threads_connected", "2"]]);
  server.disconnect(watcher);
});

it.each<[string, unknown[][]]>([
  ["SHOW VARIABLES LIKE 'version%'", [["version", "9.5.0"]]],
  ["SHOW TABLES LIKE 'order_i%'", [["order_items"]]],
  [
    "SHOW COLUMNS FROM orders LIKE 'status'",
    [["status", "enum('new','paid','shipped','delivered','cancelled')", "NO", "", "new", ""]],
  ],
  ["DESCRIBE order_items line", [["line", "smallint unsigned", "NO", "PRI", null, ""]]],
  ["SHOW GLOBAL STATUS WHERE Variable_name = 'Threads_connected'", [["Threads_connected", "1"]]],
  ["SHOW DATABASES LIKE 's%'", [["shop"], ["sys"]]],
  ["SHOW TRIGGERS", [["keep_old_price", "UPDATE", "products"]]],
  ["SHOW FUNCTION STATUS WHERE Db = 'shop'", [["shop", "order_total", "FUNCTION"]]],
  ["SHOW CHARACTER SET LIKE 'utf8mb4'", [["utf8mb4", "UTF-8 Unicode", "utf8mb4_0900_ai_ci", 4]]],
])("%s", (sql, rows) => {
  expect(client.rows(sql).map((row) => row.slice(0, rows[0].length))).toEqual(
    expect.arrayContaining(rows),
  );
});

it("describes tables, keys and routines in the information schema", () => {
  const tables = client.rows(
    "SELECT TABLE_NAME, TABLE_TYPE, TABLE_ROWS, DATA_LENGTH > 0, `AUTO_INCREMENT` FROM information_schema.TABLES " +
      "WHERE TABLE_SCHEMA = 'shop' AND TABLE_NAME IN ('orders', 'order_overview') ORDER BY 1 DESC",
  );
  expect(tables).toEqual([
    ["orders", "BASE TABLE", 3600, 1, 13601],
    ["order_overview", "VIEW", null, null, null],
  ]);
  expect(
    client.rows(
      "SELECT k.COLUMN_NAME, k.REFERENCED_TABLE_NAME, r.DELETE_RULE FROM information_schema.KEY_COLUMN_USAGE k " +
        "JOIN information_schema.REFERENTIAL_CONSTRAINTS r USING (CONSTRAINT_SCHEMA, CONSTRAINT_NAME) " +
        "WHERE k.TABLE_NAME = 'order_items' ORDER BY 1",
    ),
  ).toEqual([
    ["order_id", "orders", "CASCADE"],
    ["product_id", "products", "NO ACTION"],
  ]);
  // What the page asks before it offers its reports.
  expect(
    client.rows(
      "SELECT @@performance_schema, (SELECT COUNT(*) FROM information_schema.TABLES WHERE TABLE_SCHEMA = 'sys' AND TABLE_NAME " +
        "IN ('x$wait_classes_global_by_latency', 'x$waits_global_by_latency', 'x$waits_by_host_by_latency', 'x$waits_by_user_by_latency')), " +
        "(SELECT COUNT(*) FROM information_schema.ROUTINES WHERE ROUTINE_SCHEMA = 'sys' AND ROUTINE_NAME IN ('format_time', 'format_bytes'))",
    ),
  ).toEqual([[1, 4, 2]]);
});

it.each([
  ["SHOW TABLE STATUS LIKE 'orders'", ["orders"]],
  [
    "SELECT TABLE_ROWS FROM information_schema.TABLES WHERE TABLE_NAME = 'customers'",
    ["customers"],
  ],
  ["SELECT COUNT(*), MAX(TABLE_NAME) FROM information_schema.TABLES", []],
  ["SELECT COUNT(*) FROM information_schema.STATISTICS", []],
  ["SHOW INDEX FROM customers", ["customers"]],
])("%s counts the rows of no other table", (sql, tables) => {
  const read = vi.spyOn(SchemaFile.prototype, "values");
  client.rows(sql);
  const counted = read.mock.calls.flatMap(
    ([text]) => /count\(.* FROM "(\w+)"/.exec(text)?.[1] ?? [],
  );
  expect([...new Set(counted)]).toEqual(tables);
  read.mockRestore();
});

it("explains a statement as a table, a tree and steps", () => {
  const sql = "SELECT * FROM orders o JOIN customers c ON c.id = o.customer_id WHERE o.id = 10001";
  const [table] = client.sets(`EXPLAIN ${sql}`);
  expect(table.rows.map((row) => row[table.columns.indexOf("type")])).toEqual(["eq_ref", "eq_ref"]);
  expect(client.value(`EXPLAIN FORMAT=TREE ${sql}`)).toContain("-> Single row look-up on o");
  expect(JSON.parse(String(client.value(`EXPLAIN FORMAT=JSON ${sql}`))).query_block.operation).toBe(
    "Nested loop",
  );
  const asked = "/* all */ EXPLAIN FORMAT=TREE SELECT * FROM orders WHERE note = 'x'";
  expect(client.session.explain(asked, true)).toMatchObject({
    title: "Table scan",
    subject: "orders",
    expensive: true,
    rows: 3600,
    found: 0,
  });
  const { cost } = client.session.explain(sql, false);
  expect(cost).toBeLessThan(client.session.explain("SELECT * FROM orders", false).cost!);
});

it("counts statements by what they do, whatever their letters", () => {
  client.run("start transaction");
  client.run("commit work");
  const counted = client.rows(
    "show global status where variable_name in ('Com_begin', 'Com_commit')",
  );
  expect(counted.map(([, count]) => Number(count) > 0)).toEqual([true, true]);
  const digests = "performance_schema.events_statements_summary_by_digest";
  client.run("with recursive n as (select 1) select * from n");
  const texts = String(
    client.rows(`SELECT digest_text FROM ${digests} WHERE digest_text LIKE '%h%'`),
  );
  expect(texts).toContain("SHOW GLOBAL STATUS WHERE");
  expect(texts).toContain("WITH RECURSIVE `n` AS");
});

it("describes the views of more schemas than can be attached at once", () => {
  for (let i = 0; i < 12; i++) {
    client.run(`CREATE DATABASE many${i}`);
    client.run(`CREATE TABLE many${i}.t (id int)`);
    client.run(`CREATE VIEW many${i}.v AS SELECT id FROM many${i}.t`);
  }
  const count = () =>
    client.value(
      `SELECT count(*) FROM information_schema.columns c JOIN Shop.products p ON p.id = 1
       WHERE c.table_name = 'v'`,
    );
  const before = count();
  for (let i = 0; i < 12; i++) client.run(`SELECT * FROM many${i}.v`);
  client.run("SHOW GRANTS");
  const after = count();
  for (let i = 0; i < 12; i++) client.run(`DROP DATABASE many${i}`);
  expect([before, after]).toEqual([12, 12]);
});

it.each([
  ["missing", (file: string) => rmSync(file)],
  ["no database", (file: string) => writeFileSync(file, "x".repeat(8192))],
])("lists the other schemas when the file of one is %s, and can drop that", (_, damage) => {
  const damaged = new TestServer();
  const first = damaged.connect();
  first.run("create database mine");
  damaged.disconnect(first);
  const { folder } = damaged;
  damage(join(folder, readdirSync(folder).find((name) => name.startsWith("mine-"))!));
  const second = damaged.connect();
  const tables = "select count(*) from information_schema.tables where table_schema = 'shop'";
  expect(second.value(tables)).toBeGreaterThan(3);
  const schemas = () => second.rows("show databases").flat();
  expect(schemas()).toContain("mine");
  expect(second.error("select * from mine.t")).toMatch(/mine-\w+\.db/);
  second.run("drop database mine");
  expect(schemas()).not.toContain("mine");
  damaged.stop();
});
