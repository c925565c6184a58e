import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterAll, expect, it } from "vitest";
import { TestServer } from "../../testing/test-server";

const server = new TestServer();
afterAll(() => server.stop());

/** Changes a file of the server as an older one would have left it. */
function leave(name: RegExp, sql: string): void {
  const file = readdirSync(server.folder).find((one) => name.test(one))!;
  const database = new Database(join(server.folder, file));
  database.exec(sql);
  database.close();
}

it("gives the tables of an older server the keys that they would get today, and runs triggers once", () => {
  const before = server.connect();
  before.run(
    "CREATE TABLE t (v DECIMAL(19,4), n VARCHAR(9), KEY v (v), UNIQUE KEY u ((LEFT(n, 3))))",
  );
  before.run("CREATE TABLE seen (n INT)");
  before.run("CREATE TRIGGER see AFTER INSERT ON t FOR EACH ROW INSERT INTO seen VALUES (NEW.v)");
  server.disconnect(before);
  leave(
    /^shop-.*db$/,
    `CREATE TRIGGER "see.0" AFTER INSERT ON t BEGIN INSERT INTO seen VALUES (NEW.v); END; DROP INDEX "t.~sorted.v"; DROP INDEX "t.u"; CREATE UNIQUE INDEX "t.u" ON t (substr(n, 1, 3));
     INSERT INTO t VALUES ('5.2500', 'a'), ('7.0000', 'A'); DELETE FROM seen`,
  );
  leave(/^server.db$/, "PRAGMA user_version = 0");

  const client = server.connect();
  expect(client.rows("EXPLAIN SELECT * FROM t WHERE v = 5.25")[0].slice(3, 5)).toEqual([
    "ref",
    "v",
  ]);
  // This key would refuse a row that is there. It still refuses what it did.
  expect(client.rows("SELECT v FROM t ORDER BY v")).toEqual([["5.2500"], ["7.0000"]]);
  expect(client.error("INSERT INTO t VALUES (1, 'a')")).toMatch(/^1062/);
  client.run("INSERT INTO t VALUES (1, 'b')");
  expect(client.rows("SELECT * FROM seen")).toEqual([[1]]);
});
