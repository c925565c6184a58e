import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
let client = server.connect();

beforeAll(() => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY, name VARCHAR(9), n INT, KEY (n))");
  client.run("INSERT INTO t VALUES (1, 'one', 10), (2, 'two', 20), (3, 'three', 30)");
});
beforeEach(() => {
  client = server.connect();
});
afterAll(() => server.stop());

it.each([
  ["div_precision_increment = 8", "SELECT 1 / 3, AVG(n) FROM t", [["0.33333333", "20.00000000"]]],
  ["div_precision_increment = 0", "SELECT AVG(n) FROM t", [["20"]]],
  ["group_concat_max_len = 5", "SELECT GROUP_CONCAT(name) FROM t", [["one,t"]]],
  ["sql_select_limit = 1", "SELECT id FROM t", [[1]]],
  ["time_zone = SYSTEM", "SELECT @@time_zone", [["SYSTEM"]]],
  ["sql_select_limit = 1", "SELECT id FROM t LIMIT 2", [[1], [2]]],
  ["sql_select_limit = 1", "SELECT COUNT(*) FROM (SELECT id FROM t) all_rows", [[3]]],
])("SET %s changes what %s answers", (setting, sql, rows) => {
  client.run(`SET ${setting}`);
  expect(client.rows(sql)).toEqual(rows);
});

it("gives what is set for all sessions to new ones only", () => {
  client.run("CREATE TABLE child (t_id INT, FOREIGN KEY (t_id) REFERENCES t (id))");
  client.run("SET GLOBAL foreign_key_checks = 0");
  expect(client.error("INSERT INTO child VALUES (9)")).toMatch(/^1452/);
  expect(server.connect().run("INSERT INTO child VALUES (9)")).toBe(1);
  client.run("SET GLOBAL foreign_key_checks = DEFAULT");
  client.run("DROP TABLE child");
});

it("changes nothing while transactions are read-only", () => {
  client.run("SET SESSION TRANSACTION READ ONLY");
  expect(client.error("UPDATE t SET n = 0")).toMatch(/^1792/);
  expect(client.error("DROP TABLE t")).toMatch(/^1792/);
  client.run("START TRANSACTION");
  expect(client.error("DELETE FROM t")).toMatch(/^1792/);
  client.run("COMMIT");
  client.run("SET SESSION TRANSACTION READ WRITE");
  client.run("SET TRANSACTION READ ONLY");
  client.run("START TRANSACTION");
  expect(client.error("DELETE FROM t")).toMatch(/^1792/);
  expect(client.error("DROP TABLE t")).toMatch(/^1792/);
  expect(client.error("SET TRANSACTION READ WRITE")).toMatch(/^1568/);
  client.run("COMMIT AND CHAIN");
  expect(client.error("DELETE FROM t")).toMatch(/^1792/);
  client.run("COMMIT");
  client.run("START TRANSACTION");
  expect(client.run("UPDATE t SET name = 'One' WHERE id = 1")).toBe(1);
  client.run("ROLLBACK");
});

it("refuses settings that it would have to ignore", () => {
  expect(client.error("SET lc_time_names = 'de_DE'")).toMatch(/^1235/);
  client.run("SET lc_time_names = 'en_US'");
});

it("takes zero dates and divides by zero in a lenient mode", () => {
  client.run("SET sql_mode = ''");
  client.run("CREATE TABLE days (day DATE DEFAULT '0000-00-00', n INT)");
  client.run("INSERT INTO days VALUES ('0000-00-00', 1 / 0)");
  client.run("SET sql_mode = DEFAULT");
  client.run("INSERT INTO days (n) VALUES (2)");
  expect(client.rows("SELECT * FROM days")).toEqual([
    ["0000-00-00", null],
    ["0000-00-00", 2],
  ]);
});

it("changes rows only by a key while updates are to be safe", () => {
  client.run("SET sql_safe_updates = 1");
  client.run("START TRANSACTION");
  for (const sql of [
    "DELETE FROM t",
    "UPDATE t SET n = 0 WHERE name = 'one'",
    "DELETE a FROM t a JOIN (SELECT 1) b",
  ]) {
    expect(client.error(sql)).toMatch(/^1175/);
  }
  expect(client.run("UPDATE t SET name = 'x' WHERE n > 10")).toBe(2);
  expect(client.run("UPDATE IGNORE t SET name = 'y' WHERE n > 10")).toBe(2);
  expect(client.run("DELETE a FROM t a JOIN (SELECT 1 AS id) b USING (id)")).toBe(1);
  expect(client.run("DELETE FROM t LIMIT 1")).toBe(1);
  client.run("ROLLBACK");
});

it("turns seconds into the time of the session's zone, and back", () => {
  client.run("SET time_zone = '+02:00'");
  expect(
    client.rows(
      "SELECT FROM_UNIXTIME(0), UNIX_TIMESTAMP('1970-01-01 02:00:05'), UNIX_TIMESTAMP(UTC_TIMESTAMP()) - UNIX_TIMESTAMP()",
    ),
  ).toEqual([["1970-01-01 02:00:00", 5, -7200]]);
  client.run("SET time_zone = DEFAULT");
});
