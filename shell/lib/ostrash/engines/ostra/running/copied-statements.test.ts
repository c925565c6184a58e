import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();
afterAll(() => server.stop());

const modes = ["", "ANSI_QUOTES", "PIPES_AS_CONCAT", "NO_BACKSLASH_ESCAPES", "HIGH_NOT_PRECEDENCE"];

/** Statements that mean something else in each mode, and what makes them answer. */
const objects: [what: string, name: string, sql: string, answer: string][] = [
  [
    "VIEW",
    "v",
    `CREATE VIEW v AS SELECT 'a' || 'b' || ('c' || 1) AS x, 'it''s\\\\n' AS y,
       NOT 1 BETWEEN -5 AND 5 AS z, "city" AS q FROM customers WHERE id = 1`,
    "SELECT * FROM v",
  ],
  [
    "TABLE",
    "t",
    `CREATE TABLE t (id INT, city VARCHAR(20) DEFAULT 'a\\\\b' COMMENT 'c\\\\d',
       x VARCHAR(20) AS (city || "city"), CHECK ((city || 'x') <> 0 OR id = 1))`,
    "SELECT city, x, column_comment FROM information_schema.columns, t WHERE table_name = 't' AND column_name = 'city'",
  ],
  [
    "FUNCTION",
    "f",
    `CREATE FUNCTION f(city VARCHAR(9)) RETURNS VARCHAR(20) DETERMINISTIC
       BEGIN IF NOT 1 = 0 THEN RETURN city || "city"; END IF; RETURN '\\\\'; END`,
    "SELECT f('x')",
  ],
];

it.each(objects)("a copied %s means the same in any SQL mode", (what, name, sql, question) => {
  const make = (statement: string) => {
    client.run(`DROP ${what} IF EXISTS ${name}`);
    client.run(statement);
    if (what === "TABLE") client.run("INSERT INTO t (id) VALUES (1)");
    return client.rows(question).join();
  };
  const differing: string[] = [];
  for (const [from, to] of modes.flatMap((from) => modes.map((to) => [from, to]))) {
    client.run(`SET sql_mode = '${from}'`);
    const answer = make(sql);
    client.run(`SET sql_mode = '${to}'`);
    const row = client.rows(`SHOW CREATE ${what} ${name}`)[0].map(String);
    const copy = row.find((value) => value.startsWith("CREATE "))!;
    const other = make(copy);
    if (other !== answer) differing.push(`${from} > ${to}: ${answer} is ${other} by ${copy}`);
  }
  expect(differing).toEqual([]);
});
