import { afterAll, beforeAll, expect, it } from "vitest";
import { ServerProcess } from "../testing/server-process";
import { TestServer } from "../testing/test-server";

const rounds = 40;

const server = new TestServer();
const here = server.connect();
/** In processes of their own: within one, no statement meets another. */
const there: ServerProcess[] = [];

beforeAll(async () => {
  here.run("SET lock_wait_timeout = 1");
  const ids = [1000, 1001, 1002];
  for (const id of ids) {
    const session = await ServerProcess.start(server.folder, id, ids);
    there.push(session);
    server.others.push(session.record);
  }
});
afterAll(async () => {
  for (const session of there) await session.stop();
  server.stop();
});

const tables = [
  "DROP TABLE IF EXISTS a, b, log",
  "DROP PROCEDURE IF EXISTS add_one",
  "DROP FUNCTION IF EXISTS next_id",
  "CREATE TABLE a (id INT PRIMARY KEY, n INT, j JSON)",
  "CREATE TABLE b (id INT PRIMARY KEY, n INT)",
  "CREATE TABLE log (id INT PRIMARY KEY AUTO_INCREMENT, n INT)",
  `INSERT INTO a VALUES (1, 0, '{"n": 0}'), (2, 0, '{"n": 0}')`,
  "INSERT INTO b VALUES (1, 0), (2, 0)",
  "CREATE TRIGGER counts AFTER INSERT ON log FOR EACH ROW UPDATE a SET n = n + 1 WHERE id = 1",
  `CREATE PROCEDURE add_one() BEGIN DECLARE m INT;
     SELECT n INTO m FROM a WHERE id = 1 FOR UPDATE; UPDATE a SET n = m + 1 WHERE id = 1; END`,
  `CREATE FUNCTION next_id() RETURNS INT BEGIN
     UPDATE b SET n = n + 1 WHERE id = 1; RETURN (SELECT n + 2 FROM b WHERE id = 1); END`,
  `CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW documents AS
     SELECT JSON_DUALITY_OBJECT(WITH(INSERT, UPDATE, DELETE) '_id': id, 'n': n) FROM a`,
];

const plain = "UPDATE a SET n = n + 1 WHERE id = 1";
const [read, write] = [
  "SELECT n INTO @n FROM a WHERE id = 1",
  "UPDATE a SET n = @n + 1 WHERE id = 1",
];

/** Ways to add one, each with the query that gives the sum where that is not a.n. */
it.each<[string, string[], string?]>([
  ["one table", [plain]],
  ["a table that is found through another", ["UPDATE a JOIN b USING (id) SET a.n = a.n + 1"]],
  ["two tables at once", ["UPDATE a JOIN b USING (id) SET a.n = a.n + 1, b.n = b.n + 1"]],
  ["a sub-query", ["UPDATE a SET n = (SELECT m FROM (SELECT MAX(n) + 1 AS m FROM a) x)"]],
  ["changed keys", ["UPDATE b SET id = id + 1 ORDER BY id DESC"], "SELECT MAX(id) - 2 FROM b"],
  ["a key that is there", ["INSERT INTO a (id) VALUES (1) ON DUPLICATE KEY UPDATE n = n + 1"]],
  ["replaced rows", ["REPLACE INTO a (id, n) SELECT id, n + 1 FROM a"]],
  ["rows that the server numbers", ["INSERT INTO log () VALUES ()"], "SELECT COUNT(*) FROM log"],
  ["a trigger", ["INSERT INTO log () VALUES ()"]],
  ["a procedure", ["START TRANSACTION", "CALL add_one()", "COMMIT"]],
  ["a function", ["INSERT INTO a (id) VALUES (next_id())"], "SELECT COUNT(*) - 2 FROM a"],
  ["JSON", ["UPDATE a SET j = JSON_SET(j, '$.n', j->'$.n' + 1)"], "SELECT j->'$.n' FROM a"],
  ["a table that is rebuilt meanwhile", [plain, "ALTER TABLE a MODIFY n BIGINT"]],
  ["a transaction that has read", ["START TRANSACTION", "SELECT n FROM a", plain, "COMMIT"]],
  [
    "two tables in a transaction that has read",
    [
      "START TRANSACTION",
      "SELECT n FROM a",
      "UPDATE a JOIN b USING (id) SET a.n = a.n + 1, b.n = b.n + 1",
      "COMMIT",
    ],
  ],
  ["locked rows", ["START TRANSACTION", `${read} FOR UPDATE`, write, "COMMIT"]],
  ["a locked table", ["LOCK TABLES a WRITE", read, write, "UNLOCK TABLES"]],
  [
    "a transaction that takes a part back",
    [
      "START TRANSACTION",
      "SELECT n FROM a",
      "SAVEPOINT s",
      plain,
      "ROLLBACK TO s",
      plain,
      "COMMIT",
    ],
  ],
  ["a document", ["UPDATE documents SET data = JSON_SET(data, '$.n', data->'$.n' + 1)"]],
])("several sessions add up through %s, and leave nothing locked", async (_, statements, sum) => {
  for (const sql of tables) here.run(sql);
  let confirmed = 0;
  const refused = new Set<string>();
  const count = async (session: ServerProcess) => {
    for (let round = 0; round < rounds; round++) {
      try {
        for (const sql of statements) await session.run(sql);
        confirmed++;
      } catch (error) {
        refused.add((error as Error).message);
        await session.run("ROLLBACK");
      }
    }
  };
  await Promise.all(there.map(count));
  const answer = {
    refused: [...refused],
    sum: Number(here.value(sum ?? "SELECT n FROM a")),
    alter: here.error("ALTER TABLE a COMMENT 'alone'"),
  };
  expect(answer).toEqual({ refused: [], sum: confirmed, alter: "no error" });
});

it("writes by the definitions that hold by then", async () => {
  here.run("CREATE TABLE prices (id INT PRIMARY KEY AUTO_INCREMENT, price DECIMAL(10,2))");
  const [altering, ...inserting] = there;
  let isDone = false;
  const insert = async (session: ServerProcess) => {
    while (!isDone) await session.run("INSERT INTO prices (price) VALUES (1.25)");
  };
  const alter = async () => {
    for (const digits of [0, 2, 0, 2, 0]) {
      await altering.run(`ALTER TABLE prices ADD z INT, MODIFY price DECIMAL(10,${digits})`);
      await altering.run("ALTER TABLE prices DROP z");
    }
    isDone = true;
  };
  await Promise.all([alter(), ...inserting.map(insert)]);
  expect(here.value("SELECT COUNT(*) FROM prices WHERE price <> FLOOR(price)")).toBe(0);
});

it("keeps what several sessions define at once", async () => {
  here.run("CREATE TABLE wide (id INT)");
  const define = async (session: ServerProcess) => {
    for (let round = 0; round < 10; round++) {
      await session.run(`CREATE DATABASE IF NOT EXISTS made${round}`);
      await session.run(`CREATE TABLE IF NOT EXISTS made${round} (id INT)`);
      await session.run(`ALTER TABLE wide ADD c${session.id}_${round} INT`);
    }
  };
  await Promise.all(there.map(define));
  expect(here.rows("SHOW COLUMNS FROM wide")).toHaveLength(31);
});
