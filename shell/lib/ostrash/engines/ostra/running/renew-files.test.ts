import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
afterAll(() => server.stop());

/** Changes a file of the server as an older one would have left it. */
function leave(name: RegExp, sql: string): void {
  const file = readdirSync(server.folder).find((one) => name.test(one))!;
  const database = new Database(join(server.folder, file));
  database.exec(sql);
  database.close();
}

it("runs the triggers of an older server once", () => {
  const before = server.connect();
  before.run("CREATE TABLE t (n INT)");
  before.run("CREATE TABLE seen (n INT)");
  before.run("CREATE TRIGGER see AFTER INSERT ON t FOR EACH ROW INSERT INTO seen VALUES (NEW.n)");
  server.disconnect(before);
  leave(
    /^shop-.*db$/,
    'CREATE TRIGGER "see.0" AFTER INSERT ON t BEGIN INSERT INTO seen VALUES (NEW.n); END',
  );
  leave(/^server.db$/, "PRAGMA user_version = 4");

  const client = server.connect();
  client.run("INSERT INTO t VALUES (1)");
  expect(client.rows("SELECT * FROM seen")).toEqual([[1]]);
});
