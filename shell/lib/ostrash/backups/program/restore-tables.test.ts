import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect, it } from "vitest";
import { restoreTables } from "./restore-tables";

it("runs nothing that somebody has written behind a table in a backup", () => {
  const folder = mkdtempSync(join(tmpdir(), "tables-"));
  const [file, backup, other] = ["now.db", "then.db", "other.db"].map((name) => join(folder, name));
  const objects = `CREATE TABLE "~objects" (kind, name, definition)`;
  new Database(file).exec(objects).close();
  const own = new Database(other).exec("CREATE TABLE letters (a)");
  const definition = JSON.stringify({ columns: [] });
  const sent = new Database(backup).unsafeMode(true);
  sent.exec(`${objects}; CREATE TABLE t (a)`);
  sent.prepare(`INSERT INTO "~objects" VALUES ('table', 't', ?)`).run(definition);
  const more = `; COMMIT; ATTACH '${other}' AS other; DROP TABLE other.letters; BEGIN`;
  sent.pragma("writable_schema = on");
  sent.prepare("UPDATE sqlite_schema SET sql = sql || ? WHERE name = 't'").run(more);
  sent.close();
  expect(() => restoreTables(file, backup, true)).toThrow();
  expect(own.pragma("table_list")).toContainEqual(expect.objectContaining({ name: "letters" }));
  own.close();
  rmSync(folder, { recursive: true });
});
