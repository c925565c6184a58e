import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const root = server.connect();
root.run("CREATE USER ann");
afterAll(() => server.stop());

it.each([
  ["Orders", "ORDERS"],
  ["Клиенты", "клиенты"],
  ["Ärzte", "ärzte"],
  ["ΟΔΟΣ", "οδος"],
  ["É🚀", "é🚀"],
])("takes %s and %s for one name", (name, other) => {
  root.run(`CREATE SCHEMA \`${name}\``);
  root.run(
    `CREATE TABLE \`${name}\`.\`${name}\` (\`${name}\` INT PRIMARY KEY, KEY k (\`${other}\`))`,
  );
  root.run(`INSERT INTO \`${other}\`.\`${other}\` (\`${other}\`) VALUES (1)`);
  expect([
    root.error(`CREATE SCHEMA \`${other}\``),
    root.error(`CREATE TABLE \`${name}\`.\`${other}\` (a INT)`),
    root.rows(`SHOW TABLES FROM \`${other}\``),
  ]).toEqual([expect.stringMatching(/^1007/), expect.stringMatching(/^1050/), [[name]]]);
  root.run(
    `CREATE TABLE \`${name}\`.child (a INT, FOREIGN KEY (a) REFERENCES \`${other}\` (\`${other}\`))`,
  );
  expect(root.error(`INSERT INTO \`${name}\`.child VALUES (2)`)).toMatch(/^1452/);

  root.run(`GRANT SELECT ON \`${other}\`.\`${other}\` TO ann`);
  const ann = server.connect({ user: "ann", schema: other });
  expect(ann.rows(`SELECT \`${name}\` FROM \`${other}\``)).toEqual([[1]]);
  server.disconnect(ann);

  root.run(`CREATE VIEW \`${name}\`.\`v${name}\` AS SELECT 1`);
  root.run(`CREATE OR REPLACE VIEW \`${other}\`.\`v${other}\` AS SELECT 2`);
  expect(root.rows(`SELECT * FROM \`${name}\`.\`v${name}\``)).toEqual([[2]]);
  root.run(`DROP VIEW \`${other}\`.\`v${name}\``);

  root.run(`CREATE TEMPORARY TABLE \`${name}\`.\`${name}s\` (a INT)`);
  expect(root.rows(`SELECT * FROM \`${other}\`.\`${other}s\``)).toEqual([]);
  root.run(`DROP TEMPORARY TABLE \`${other}\`.\`${other}s\``);

  root.run(`REVOKE SELECT ON \`${other}\`.\`${other}\` FROM ann`);
  expect(root.rows("SHOW GRANTS FOR ann")).toHaveLength(1);
  root.run(`DROP TABLE \`${other}\`.child, \`${other}\`.\`${other}\``);
  expect(root.rows(`SHOW TABLES FROM \`${name}\``)).toEqual([]);
  root.run(`DROP SCHEMA \`${other}\``);
  expect(root.rows("SHOW SCHEMAS LIKE ?", name)).toEqual([]);
});

it("keeps apart what only looks alike, and reads names as names", () => {
  for (const name of ["é", "e\u0301", "İ", "ı"]) root.run(`CREATE TABLE shop.\`${name}\` (a INT)`);
  root.run("CREATE TABLE shop.q (ın INT, lımıt INT)");
  expect(root.error("ſelect 2")).toMatch(/^1064/);
});
