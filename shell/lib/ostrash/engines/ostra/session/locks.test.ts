import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { ServerProcess } from "../testing/server-process";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const here = server.connect();
let there: ServerProcess;

beforeAll(async () => {
  there = await ServerProcess.start(server.folder);
  server.others.push(there.record);
  here.run("CREATE TABLE t (id INT PRIMARY KEY, n INT)");
  here.run("INSERT INTO t VALUES (1, 0)");
});
afterAll(async () => {
  await there.stop();
  server.stop();
});

it("shows others only what is committed", async () => {
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 1");
  expect(await there.run("SELECT n FROM t")).toEqual([[0]]);
  here.run("COMMIT");
  expect(await there.run("SELECT n FROM t")).toEqual([[1]]);
});

it("goes by the newest definitions where a program's step has waited for them", async () => {
  here.run("CREATE TABLE renewed (n INT, was INT DEFAULT 1)");
  here.run("CREATE PROCEDURE add_one() INSERT INTO renewed (n) VALUES (1)");
  await there.run("CALL add_one()");
  // A transaction would end before the table changes, and let the other one go first.
  here.run("LOCK TABLES renewed WRITE");
  const waiting = there.run("CALL add_one()");
  const waits = "SELECT 1 FROM performance_schema.metadata_locks WHERE LOCK_STATUS = 'PENDING'";
  await expect.poll(() => here.rows(waits)).toHaveLength(1);
  here.run("ALTER TABLE renewed ALTER was SET DEFAULT 2");
  here.run("UNLOCK TABLES");
  await waiting;
  expect(here.rows("SELECT was FROM renewed")).toEqual([[1], [2]]);
});

it("makes a second writer wait, and tells who waits for whom", async () => {
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 2");
  let done = false;
  const waiting = there.run("UPDATE t SET n = n + 10").then(() => {
    done = true;
  });
  while (here.rows("SELECT 1 FROM sys.korbe_lock_waits").length === 0) {
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  expect(here.rows("SELECT blocking_pid, waiting_pid FROM sys.korbe_lock_waits")).toEqual([
    [here.id, there.id],
  ]);
  expect(done).toBe(false);
  here.run("COMMIT");
  await waiting;
  expect(here.value("SELECT n FROM t")).toBe(12);
});

it("names the writer as the one who blocks, not those who wait for it as well", async () => {
  const third = await ServerProcess.start(server.folder, 1001);
  server.others.push(third.record);
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 0");
  const altering = there.run("ALTER TABLE t ADD added INT");
  await expect
    .poll(() =>
      here.rows("SELECT 1 FROM performance_schema.metadata_locks WHERE LOCK_STATUS = 'PENDING'"),
    )
    .toHaveLength(1);
  const updating = third.run("UPDATE t SET n = 12");
  const waits = "SELECT blocking_pid, waiting_pid FROM sys.korbe_lock_waits";
  await expect.poll(() => here.rows(waits)).toEqual([[here.id, third.id]]);
  here.run("COMMIT");
  await Promise.all([altering, updating]);
  await there.run("ALTER TABLE t DROP added");
  await third.stop();
});

it("gives up waiting in the end", async () => {
  await there.run("SET korbe_lock_wait_timeout = 0");
  here.run("START TRANSACTION");
  here.run("SELECT * FROM t FOR UPDATE");
  await expect(there.run("UPDATE t SET n = 0")).rejects.toThrow("1205: ");
  here.run("ROLLBACK");
  here.run("LOCK TABLES t READ");
  expect(await there.run("SELECT COUNT(*) FROM t")).toEqual([[1]]);
  await expect(there.run("UPDATE t SET n = 0")).rejects.toThrow("1205: ");
  expect(here.error("UPDATE t SET n = 0")).toMatch(/^1099/);
  here.run("UNLOCK TABLES");
  await there.run("UPDATE t SET n = 0");
});

it("changes a table's definition only after the transactions that use it", async () => {
  here.run("START TRANSACTION");
  here.value("SELECT COUNT(*) FROM t");
  const altering = there.run("ALTER TABLE t ADD added INT");
  const locks = `SELECT OBJECT_NAME, LOCK_TYPE, LOCK_STATUS FROM performance_schema.metadata_locks
    WHERE OWNER_THREAD_ID = ${there.id + 40} ORDER BY LOCK_TYPE`;
  await expect
    .poll(() => here.rows(locks))
    .toEqual([
      ["t", "EXCLUSIVE", "PENDING"],
      ["t", "SHARED_UPGRADABLE", "GRANTED"],
    ]);
  expect(here.rows("SELECT * FROM t")[0].length).toBe(2);
  here.run("COMMIT");
  await altering;
  expect(here.rows("SELECT * FROM t")[0].length).toBe(3);
  expect(here.rows(locks)).toEqual([]);
  await there.run("ALTER TABLE t DROP added");
});

it("drops a schema only after the transactions that use it, and lets no other begin there", async () => {
  const third = await ServerProcess.start(server.folder, 1004, [1000]);
  server.others.push(third.record);
  here.run("CREATE DATABASE leaving");
  here.run("CREATE TABLE leaving.t (n INT)");
  here.run("START TRANSACTION");
  here.run("INSERT INTO leaving.t VALUES (1)");
  const waiting = `SELECT DISTINCT OWNER_THREAD_ID - 40 FROM performance_schema.metadata_locks
    WHERE LOCK_STATUS = 'PENDING' ORDER BY 1`;
  const dropping = there.run("DROP DATABASE leaving");
  await expect.poll(() => here.rows(waiting)).toEqual([[there.id]]);
  await third.run("START TRANSACTION");
  const late = expect(third.run("INSERT INTO leaving.t VALUES (2)")).rejects.toThrow("1049: ");
  await expect.poll(() => here.rows(waiting)).toEqual([[there.id], [third.id]]);
  expect(here.rows("SELECT n FROM leaving.t")).toEqual([[1]]);
  here.run("COMMIT");
  await Promise.all([dropping, late]);
  await third.stop();
  server.others.pop();
});

it("gives a table to who has waited for it, before another transaction begins to use it", async () => {
  const third = await ServerProcess.start(server.folder, 1003, [1000]);
  server.others.push(third.record);
  here.run("START TRANSACTION");
  here.value("SELECT COUNT(*) FROM t");
  const waiting = `SELECT OWNER_THREAD_ID - 40 FROM performance_schema.metadata_locks
    WHERE LOCK_STATUS = 'PENDING' ORDER BY 1`;
  await there.run("SET korbe_lock_wait_timeout = 50");
  const locking = there.run("LOCK TABLES t WRITE");
  await expect.poll(() => here.rows(waiting)).toEqual([[there.id]]);
  await third.run("START TRANSACTION");
  const reading = third.run("SELECT n FROM t");
  await expect.poll(() => here.rows(waiting)).toEqual([[there.id], [third.id]]);
  here.run("COMMIT");
  await locking;
  await there.run("UPDATE t SET n = 77");
  await there.run("UNLOCK TABLES");
  expect(await reading).toEqual([[77]]);
  await third.stop();
  server.others.pop();
});

it("does not wait where a statement says so", async () => {
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 0");
  await expect(there.run("SELECT * FROM t FOR UPDATE NOWAIT")).rejects.toThrow("3572: ");
  here.run("ROLLBACK");
  await there.run("SELECT * FROM t FOR UPDATE NOWAIT");
});

it("waits for locked rows before it skips them", async () => {
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 4");
  await there.run("START TRANSACTION");
  const reading = there.run("SELECT n FROM t FOR UPDATE SKIP LOCKED");
  const waits = "SELECT waiting_pid FROM sys.korbe_lock_waits";
  await expect.poll(() => here.rows(waits)).toEqual([[there.id]]);
  here.run("COMMIT");
  expect(await reading).toEqual([[4]]);
  await there.run("ROLLBACK");
  await there.run("SET korbe_lock_wait_timeout = 1");
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 4");
  await there.run("START TRANSACTION");
  expect(await there.run("SELECT n FROM t FOR UPDATE SKIP LOCKED")).toEqual([]);
  here.run("ROLLBACK");
  await there.run("ROLLBACK");
  await there.run("SET korbe_lock_wait_timeout = DEFAULT");
});

it("goes on with the newest state after only reading", async () => {
  here.run("START TRANSACTION");
  here.value("SELECT n FROM t");
  await there.run("UPDATE t SET n = 5");
  here.run("UPDATE t SET n = n + 1");
  here.run("COMMIT");
  expect(here.value("SELECT n FROM t")).toBe(6);
});

it("writes nothing by what others have changed since, where a transaction is serializable", async () => {
  here.run("SET SESSION TRANSACTION ISOLATION LEVEL SERIALIZABLE");
  here.run("START TRANSACTION");
  here.value("SELECT n FROM t");
  await there.run("UPDATE t SET n = 5");
  expect(here.error("UPDATE t SET n = 6")).toMatch(/^1213/);
  here.run("SET SESSION TRANSACTION ISOLATION LEVEL REPEATABLE READ");
  here.run("UPDATE t SET n = 6");
});

it("lets one of two sessions give way that wait for each other", async () => {
  here.run("CREATE DATABASE other");
  here.run("CREATE TABLE other.t AS SELECT 0 AS n");
  here.run("START TRANSACTION");
  here.run("UPDATE t SET n = 6");
  await there.run("SET korbe_lock_wait_timeout = 50");
  await there.run("START TRANSACTION");
  await there.run("UPDATE other.t SET n = 1");
  const refused = expect(there.run("UPDATE t SET n = 7")).rejects.toThrow("1213: ");
  expect(here.run("UPDATE other.t SET n = 2")).toBe(1);
  await refused;
  here.run("COMMIT");
  expect(here.rows("SELECT t.n, o.n FROM t, other.t o")).toEqual([[6, 2]]);
});

it("keeps locks with names apart", async () => {
  expect(here.value("SELECT GET_LOCK('job', 0)")).toBe(1);
  expect(await there.run("SELECT GET_LOCK('job', 0), IS_USED_LOCK('job')")).toEqual([[0, here.id]]);
  expect(here.value("SELECT RELEASE_LOCK('job')")).toBe(1);
  expect(await there.run("SELECT GET_LOCK('job', 0)")).toEqual([[1]]);
});

it("waits no longer when the machine's clock is set back", async () => {
  await there.run("SELECT GET_LOCK('clock', 0)");
  await there.run("START TRANSACTION");
  await there.run("UPDATE t SET n = 0");
  vi.useFakeTimers({ toFake: ["Date"] });
  expect(here.value("SELECT GET_LOCK('clock', 0.1)")).toBe(0);
  here.run("SET korbe_lock_wait_timeout = 1");
  expect(here.error("UPDATE t SET n = 1")).toMatch(/^1205/);
  here.run("SET korbe_lock_wait_timeout = DEFAULT");
  vi.useRealTimers();
  await there.run("ROLLBACK");
});

it("keeps triggers and foreign keys of others out of locked tables", () => {
  for (const sql of [
    "CREATE TABLE counts (id INT PRIMARY KEY, n INT)",
    "CREATE TABLE parents (id INT PRIMARY KEY)",
    "CREATE TABLE children (id INT, FOREIGN KEY (id) REFERENCES parents (id) ON DELETE CASCADE)",
    "CREATE TRIGGER counting AFTER INSERT ON parents FOR EACH ROW UPDATE counts SET n = n + 1",
    "INSERT INTO counts VALUES (1, 0)",
    "INSERT INTO parents VALUES (1)",
    "INSERT INTO children VALUES (1)",
  ]) {
    here.run(sql);
  }
  const other = server.connect();
  other.run("SET korbe_lock_wait_timeout = 0");
  const changes = ["INSERT INTO parents VALUES (2)", "DELETE FROM parents WHERE id = 1"];
  here.run("LOCK TABLES counts WRITE, children WRITE");
  expect(changes.map((sql) => other.error(sql))).toEqual(
    changes.map(() => expect.stringMatching(/^1205: /)),
  );
  here.run("UNLOCK TABLES");
  expect(changes.map((sql) => other.run(sql))).toEqual([1, 1]);
  server.disconnect(other);
});

it("forgets the locked tables of a session that is gone", async () => {
  const third = await ServerProcess.start(server.folder, 1002);
  server.others.push(third.record);
  await third.run("LOCK TABLES t WRITE");
  await third.stop();
  server.others.pop();
  here.run("SET lock_wait_timeout = 1");
  expect(here.run("UPDATE t SET n = n")).toBe(0);
  here.run("SET lock_wait_timeout = DEFAULT");
});

it("loses nothing but the open transaction when a session's process is killed", async () => {
  await there.run("START TRANSACTION");
  await there.run("UPDATE t SET n = 99");
  await there.kill();
  here.run("UPDATE t SET n = n + 1");
  expect(here.value("SELECT n FROM t")).toBe(7);
});
