import { afterAll, expect, it } from "vitest";
import { TestServer } from "./testing/test-server";

const server = new TestServer();
const client = server.connect();
const { session } = client;
afterAll(() => server.stop());

it("keeps changes back until they are committed", () => {
  client.run("CREATE TABLE t (n INT)");
  session.setAutoCommit(false);
  client.run("INSERT INTO t VALUES (1)");
  expect([session.autoCommit(), session.inTransaction()]).toEqual([false, true]);
  session.rollback();
  client.run("INSERT INTO t VALUES (2)");
  session.commit();
  client.run("INSERT INTO t VALUES (3)");
  client.run("CREATE TABLE u (n INT)");
  session.rollback();
  session.setAutoCommit(true);
  expect(client.rows("SELECT * FROM t")).toEqual([[2], [3]]);
});

it("tells a transaction that was asked for from one that reading has begun", () => {
  const isOpen = (sql: string) => {
    client.run(sql);
    return session.inTransaction();
  };
  expect(isOpen("START TRANSACTION")).toBe(true);
  expect(isOpen("SET autocommit = 0")).toBe(true);
  expect(isOpen("COMMIT")).toBe(false);
  expect(isOpen("SELECT * FROM t")).toBe(false);
  expect(isOpen("BEGIN")).toBe(true);
  expect(isOpen("SET autocommit = 1")).toBe(false);
});

it("goes back to a savepoint", () => {
  session.startTransaction();
  client.run("DELETE FROM t");
  client.run("SAVEPOINT cleared");
  client.run("INSERT INTO t VALUES (4)");
  client.run("ROLLBACK TO cleared");
  expect(client.error("RELEASE SAVEPOINT other")).toMatch(/does not exist$/);
  session.commit();
  expect(client.rows("SELECT * FROM t")).toEqual([]);
});

it("takes back the rows of a temporary table, not the table", () => {
  client.run("CREATE TEMPORARY TABLE dropped (n INT)");
  session.startTransaction();
  client.run("CREATE TEMPORARY TABLE made (n INT)");
  client.run("INSERT INTO made VALUES (1)");
  client.run("DROP TEMPORARY TABLE dropped");
  session.rollback();
  expect(client.rows("SELECT * FROM made")).toEqual([]);
  expect(client.error("SELECT * FROM dropped")).toMatch(/^1146/);
  client.run("CREATE TEMPORARY TABLE dropped (n INT)");
});

it("goes on with no transaction that a full disk has ended", () => {
  const { database } = Reflect.get(session, "session").connection;
  client.run("CREATE TABLE texts (content LONGTEXT)");
  client.run("CREATE TABLE marks (n INT)");
  const fill = "INSERT INTO texts VALUES (REPEAT('x', 9000000))";
  client.run(`CREATE TRIGGER filling AFTER INSERT ON marks FOR EACH ROW BEGIN
    DECLARE CONTINUE HANDLER FOR SQLEXCEPTION SET @failed = 1;
    IF NEW.n = 1 THEN ${fill}; END IF; END`);
  for (const [autoCommit, full, end, answer] of [
    [true, fill, "COMMIT", "1180"],
    [false, fill, "ROLLBACK", "no e"],
    [true, "INSERT INTO marks VALUES (1), (2)", "ROLLBACK", "no e"],
  ] as const) {
    session.setAutoCommit(autoCommit);
    session.startTransaction();
    client.run("INSERT INTO t VALUES (5)");
    database.pragma("shop.max_page_count = 1");
    expect(client.error(full)).toMatch(full === fill ? /^1021/ : /^1180/);
    database.pragma("shop.max_page_count = 1000000");
    for (const sql of ["BEGIN", "INSERT INTO t VALUES (6)", "SAVEPOINT six"]) {
      expect([sql, client.error(sql)]).toEqual([sql, expect.stringMatching(/^1180/)]);
    }
    expect([session.inTransaction(), client.rows("SELECT * FROM t")]).toEqual([true, []]);
    expect([client.error(end).slice(0, 4), session.inTransaction()]).toEqual([answer, false]);
  }
  session.setAutoCommit(true);
  expect(client.rows("SELECT * FROM marks")).toEqual([]);
  client.run("INSERT INTO t VALUES (7)");
  expect(client.rows("SELECT * FROM t")).toEqual([[7]]);
  client.run("DELETE FROM t");
});

it("tells of a transaction that has ended, though its locks cannot be given back", () => {
  const { database } = Reflect.get(session, "server");
  const other = server.connect();
  for (const end of ["COMMIT", "ROLLBACK"]) {
    session.startTransaction();
    client.run("INSERT INTO t VALUES (8)");
    database.pragma("query_only = on");
    expect([end, client.error(end)]).toEqual([end, "no error"]);
    database.pragma("query_only = off");
  }
  expect(client.run("DELETE FROM t")).toBe(1);
  other.run("SET lock_wait_timeout = 1");
  other.run("ALTER TABLE t COMMENT 'free'");
  server.disconnect(other);
});

it("undoes only the failing statement of a transaction", () => {
  client.run("CREATE TABLE k (n INT PRIMARY KEY)");
  session.startTransaction();
  client.run("INSERT INTO k VALUES (1)");
  expect(client.error("INSERT INTO k VALUES (2), (1)")).toMatch(/^1062/);
  session.commit();
  expect(client.rows("SELECT * FROM k")).toEqual([[1]]);
});

it("finds everything again after a restart", () => {
  client.run("SET PERSIST max_connections = 7");
  client.run("SET GLOBAL connect_timeout = 3");
  const values = "SELECT @@max_connections, @@connect_timeout, (SELECT COUNT(*) FROM k)";
  expect(client.rows(values)).toEqual([[7, 3, 1]]);
  server.disconnect(client);
  const again = server.connect();
  expect(again.rows(values)).toEqual([[7, 10, 1]]);
  // What is counted since the start is all counted since the same moment.
  expect(again.rows("SHOW GLOBAL STATUS LIKE 'Com_insert'")).toEqual([["Com_insert", "0"]]);
});

it("names the user's variables to the page", () => {
  const user = server.connect();
  user.run("SET @Total = 5, @`odd name` = 1");
  user.rows("SELECT NULLIF(RAND(), 2)");
  expect(user.session.catalog.catalogObjects("User Variable")).toEqual(["odd name", "total"]);
});

it("takes its version from the connection", () => {
  const old = server.connect({ "extra-options": { "server-version": "8.0.36" } });
  expect([old.session.info.version, old.value("SELECT VERSION() /*!90000 , 2 */")]).toEqual([
    "8.0.36",
    "8.0.36",
  ]);
  expect(old.value("SELECT 1 /*!80000 + 1 */ /*!90000 + 1 */")).toBe(2);
});
