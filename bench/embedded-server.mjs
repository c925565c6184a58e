import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { withModule } from "./shared/with-module.mjs";

const rowCount = 100_000;

/** Statements on the embedded server, against the same ones on SQLite alone. */
export function run() {
  return withModule("/shell/lib/ostrash/engines/ostra/testing/test-server.ts", measure);
}

const tables = [
  "CREATE TABLE item (id INTEGER PRIMARY KEY, kind INT, name VARCHAR(50), price DECIMAL(10, 2))",
  "CREATE TABLE kind (id INTEGER PRIMARY KEY, label VARCHAR(20))",
  "CREATE INDEX item_kind ON item (kind)",
  `INSERT INTO item WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${rowCount})
   SELECT i, i % 1000, 'name', i / 8 FROM n`,
  `INSERT INTO kind WITH RECURSIVE n (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 999)
   SELECT i, 'label' FROM n`,
  "CREATE TABLE payment (id INTEGER PRIMARY KEY, amount DECIMAL(19, 4))",
  "CREATE INDEX payment_amount ON payment (amount)",
  "INSERT INTO payment SELECT id, price FROM item",
];

/** What is measured, how often, and the statement by its number. */
const statements = [
  ["SELECT of a row by its key", 1000, (i) => `SELECT * FROM item WHERE id = ${i}`],
  ["UPDATE of a row", 1000, (i) => `UPDATE item SET name = 'new ${i}' WHERE id = ${i}`],
  ["INSERT of a row", 1000, (i) => `INSERT INTO item VALUES (${rowCount + i}, 1, 'name', 2.5)`],
  ["DELETE of a row", 1000, (i) => `DELETE FROM item WHERE id = ${rowCount + i}`],
  ["UPDATE of 100,000 decimals", 3, () => "UPDATE item SET price = price + 1"],
  [
    "join of 100,000 rows",
    3,
    () => "SELECT item.id, label FROM item JOIN kind ON kind.id = item.kind",
  ],
  ["GROUP BY", 3, () => "SELECT kind, count(*), sum(price) FROM item GROUP BY kind"],
  ["SELECT by a long decimal", 100, (i) => `SELECT * FROM payment WHERE amount = ${i}.25`],
  ["MAX of long decimals", 100, () => "SELECT max(amount) FROM payment"],
  [
    "join by long decimals",
    3,
    () => "SELECT count(*) FROM payment a JOIN payment b ON b.amount = a.amount WHERE a.id < 1000",
  ],
  ["ORDER BY … LIMIT", 10, () => "SELECT * FROM item ORDER BY name, price DESC LIMIT 10"],
];

function measure({ TestServer }) {
  const server = new TestServer();
  const folder = mkdtempSync(join(tmpdir(), "ostra-bench-"));
  const alone = new Database(join(folder, "alone.db"));
  try {
    alone.pragma("journal_mode = wal");
    // The server promises as much.
    alone.pragma("synchronous = full");
    const client = server.connect();
    client.run("CREATE DATABASE bench");
    client.run("USE bench");
    client.run(`SET cte_max_recursion_depth = ${rowCount}`);
    for (const sql of tables) {
      client.run(sql);
      alone.exec(sql);
    }
    return statements.map(([name, count, sqlOf]) => {
      const [own, plain] = [(sql) => client.run(sql), (sql) => runAlone(alone, sql)].map((run) => {
        const start = performance.now();
        for (let number = 1; number <= count; number++) run(sqlOf(number));
        return (performance.now() - start) / count;
      });
      return { name, value: own, unit: "ms", ratio: own / plain };
    });
  } finally {
    alone.close();
    server.stop();
    rmSync(folder, { recursive: true });
  }
}

function runAlone(database, sql) {
  const statement = database.prepare(sql);
  if (!statement.reader) statement.run();
  else for (const _ of statement.raw().iterate());
}
