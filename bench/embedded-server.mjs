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
  ["SUM of long decimals", 10, () => "SELECT sum(amount) FROM payment"],
  ["MAX of long decimals", 100, () => "SELECT max(amount) FROM payment"],
  [
    "join by long decimals",
    3,
    () => "SELECT count(*) FROM payment a JOIN payment b ON b.amount = a.amount WHERE a.id < 1000",
  ],
  ["ORDER BY … LIMIT", 10, () => "SELECT * FROM item ORDER BY name, price DESC LIMIT 10"],
  [
    "another name for a table of 100,000 rows",
    4,
    (i) => `ALTER TABLE ${i % 2 ? "payment RENAME TO paid" : "paid RENAME TO payment"}`,
  ],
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
    const compare = ([name, count, sqlOf]) => {
      const [own, plain] = [(sql) => client.run(sql), (sql) => runAlone(alone, sql)].map((run) =>
        timeOf(count, (number) => run(sqlOf(number))),
      );
      return { name, value: own, unit: "ms", ratio: own / plain };
    };
    return [
      ...statements.map(compare),
      ...keyedTypes.flatMap((type) => {
        for (const sql of keyedTable(type)) {
          client.run(sql);
          alone.exec(sql.replace(/ENUM\(.*?\)/, "TEXT"));
        }
        return keyedStatements(type).map(compare);
      }),
      ...makeTables(client),
      ...runScripts(client),
    ];
  } finally {
    alone.close();
    server.stop();
    rmSync(folder, { recursive: true });
  }
}

/** The time in the middle: other work of the machine meets both sides at different moments. */
function timeOf(count, work) {
  const times = Array.from({ length: count }, (_, index) => {
    const start = performance.now();
    work(index + 1);
    return performance.now() - start;
  });
  return times.sort((one, other) => one - other)[count >> 1];
}

const twoDigits = (number) => String(number % 60).padStart(2, "0");

/** Types that a key can be over, with some of their values as SQL. */
const keyedTypes = [
  ["INT", (i) => i],
  ["DECIMAL(10, 2)", (i) => i / 4],
  ["DECIMAL(19, 4)", (i) => i / 4],
  ["DOUBLE", (i) => `${i}e0`],
  ["VARCHAR(20)", (i) => `'name ${i}'`],
  ["DATE", (i) => `'${1900 + (i % 200)}-01-${twoDigits(1 + (i % 28))}'`],
  ["DATETIME", (i) => `'${1980 + (i % 50)}-01-01 00:${twoDigits(i >> 6)}:${twoDigits(i)}'`],
  ["TIMESTAMP", (i) => `'${1980 + (i % 50)}-01-01 00:${twoDigits(i >> 6)}:${twoDigits(i)}'`],
  ["TIME", (i) => `'${twoDigits(i >> 12)}:${twoDigits(i >> 6)}:${twoDigits(i)}'`],
  ["ENUM('a', 'b', 'c')", (i) => `'${"abc"[i % 3]}'`],
];

function keyedTable([type, sqlOfValue]) {
  const rows = Array.from({ length: 10_000 }, (_, i) => `(${i}, ${sqlOfValue(i)})`);
  return [
    "DROP TABLE IF EXISTS keyed",
    `CREATE TABLE keyed (id INTEGER PRIMARY KEY, v ${type})`,
    "CREATE INDEX keyed_v ON keyed (v)",
    `INSERT INTO keyed VALUES ${rows.join()}`,
  ];
}

const keyedStatements = ([type, sqlOfValue]) =>
  [
    ["=", (i) => `SELECT id FROM keyed WHERE v = ${sqlOfValue(i)} LIMIT 10`],
    ["a range", (i) => `SELECT id FROM keyed WHERE v > ${sqlOfValue(i)} LIMIT 10`],
    ["ORDER BY … LIMIT", () => "SELECT id FROM keyed ORDER BY v LIMIT 10"],
    ["MAX", () => "SELECT max(v) FROM keyed"],
    ["IN", () => "SELECT id FROM keyed WHERE v IN (SELECT v FROM keyed b WHERE b.id < 10)"],
    ["a join", () => "SELECT a.id FROM keyed a JOIN keyed b ON b.v = a.v WHERE a.id < 10"],
  ].map(([name, sqlOf]) => [`key over ${type}: ${name}`, 20, sqlOf]);

/** The cost of a table must not grow with the number of others. */
function makeTables(client) {
  let made = 0;
  const make = () =>
    client.run(`CREATE TABLE many${made++} (id INT PRIMARY KEY, a INT, KEY a (a))`);
  timeOf(100, make);
  const few = timeOf(50, make);
  timeOf(3850, make);
  const many = timeOf(50, make);
  return [
    { name: "CREATE TABLE beside 100 others", value: few, unit: "ms" },
    {
      name: "CREATE TABLE beside 4,000 others (100 others = 1)",
      value: many,
      unit: "ms",
      ratio: many / few,
    },
  ];
}

/** Twice as many statements may take little more than twice as long. */
function runScripts(client) {
  client.run("CREATE TABLE scripted (id INT PRIMARY KEY, name VARCHAR(50))");
  let id = 0;
  const script = (count) =>
    timeOf(1, () => {
      for (let number = 0; number < count; number++) {
        client.run(`INSERT INTO scripted VALUES (${++id}, 'name ${id}')`);
      }
    });
  script(200);
  const [short, long] = [script(1000), script(2000)];
  return [
    { name: "script of 1,000 INSERTs", value: short, unit: "ms" },
    {
      name: "script of 2,000 INSERTs (1,000 = 1)",
      value: long,
      unit: "ms",
      ratio: long / short,
    },
  ];
}

function runAlone(database, sql) {
  const statement = database.prepare(sql);
  if (!statement.reader) statement.run();
  else for (const _ of statement.raw().iterate());
}
