/*
 * Bundles the Ostra worker into a temporary folder and measures its start, its tokenizer and its
 * syntax check. The groups run one after another, each with workers of its own, so that one does
 * not warm up or slow down the next. Texts go to a worker as messages, and it times them itself,
 * except for the start, which is timed from here. The folder is removed at the end, also after a
 * failure.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { build } from "rolldown";

/** What the language worker takes to read statements of the Ostra dialect. */
export async function run() {
  const folder = mkdtempSync(join(tmpdir(), "ostra-dialect-"));
  const file = join(folder, "worker.mjs");
  try {
    await build({
      input: "bench/ostra-dialect-worker.ts",
      platform: "node",
      output: { file, format: "esm", minify: true },
      logLevel: "warn",
    });
    return [
      ...(await startRows(file, 1)),
      ...(await startRows(file, 3)),
      ...(await tokenRows(file)),
      ...(await statementRows(file)),
      ...(await longStatementRows(file)),
    ];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/**
 * Replies carry no number, so a worker may have only one open question at a time. If the worker
 * dies of an error, once rejects and the benchmark fails instead of waiting for ever.
 */
async function ask(worker, task, texts) {
  worker.postMessage([task, texts]);
  const [reply] = await once(worker, "message");
  return reply;
}

async function withWorker(file, use) {
  const worker = new Worker(file);
  try {
    // The await is needed: without it, finally would end the worker while its work was still going
    // on.
    return await use(worker);
  } finally {
    await worker.terminate();
  }
}

async function startRows(file, count) {
  // The clock starts before the threads are made and stops at the last reply, so loading the
  // script is included and ending the workers is not. With three workers they start at the same
  // time, and their heaps are added up.
  const start = performance.now();
  const workers = Array.from({ length: count }, () => new Worker(file));
  const replies = await Promise.all(workers.map((each) => ask(each, "validate", ["SELECT 1"])));
  const time = performance.now() - start;
  const memory = replies.reduce((sum, reply) => sum + reply.memory, 0);
  await Promise.all(workers.map((worker) => worker.terminate()));
  const name = count === 1 ? "a new worker" : `${count} new workers`;
  return [
    { name: `SELECT 1 from ${name}`, value: time, unit: "ms" },
    { name: `memory of ${name}`, value: memory / 2 ** 20, unit: "MB" },
  ];
}

function tokenRows(file) {
  return withWorker(file, async (worker) => {
    let script = "";
    for (let i = 0; script.length < 5_000_000; i++) script += `${statement(i)};\n`;
    // The same script three times: the first pass is the cold one, the best of all three the warm
    // one. So the ratio cannot fall below 1.
    const { times } = await ask(worker, "tokenize", [script, script, script]);
    // Characters, all ASCII here, to MB per second: 5,242,880 of them in 500 ms give 10.
    const speed = (time) => script.length / 2 ** 20 / (time / 1000);
    const cold = speed(times[0]);
    const warm = speed(Math.min(...times));
    return [
      { name: "tokens of 5 MB, cold", value: cold, unit: "MB/s" },
      { name: "tokens of 5 MB, warm", value: warm, unit: "MB/s", ratio: warm / cold },
    ];
  });
}

function statementRows(file) {
  return withWorker(file, async (worker) => {
    const statements = Array.from({ length: 500 }, (_, i) => statement(i));
    // The same statements go through once without being counted, so that the second pass finds the
    // caches filled.
    await ask(worker, "validate", statements);
    const times = (await ask(worker, "validate", statements)).times.sort((a, b) => a - b);
    return [
      { name: "500 mixed statements, median", value: times[250], unit: "ms" },
      { name: "500 mixed statements, worst", value: times.at(-1), unit: "ms" },
    ];
  });
}

/** Statements that a careless grammar takes minutes for. The ratio is that of twice the length. */
function longStatementRows(file) {
  const repeat = (count, text, glue) => Array(count).fill(text).join(glue);
  // Each shape has a count and a function that writes the statement for a given size. A time that
  // grows with the length gives a ratio near 2, and one that grows with its square a ratio near 4.
  const shapes = {
    "nested parentheses": [25, (n) => `SELECT ${"(".repeat(n)}1${")".repeat(n)}`],
    "nested queries": [25, (n) => `${"(".repeat(n)}SELECT 1${")".repeat(n)}`],
    "terms joined by OR": [5000, (n) => `SELECT 1 FROM t WHERE ${repeat(n, "a = 1", " OR ")}`],
    "queries joined by UNION ALL": [2000, (n) => repeat(n, "SELECT a FROM t", " UNION ALL ")],
  };
  const rows = Object.entries(shapes).map(([name, [count, write]]) =>
    withWorker(file, async (worker) => {
      // A tiny statement of the same shape loads what the grammar needs, so that this does not
      // count towards the first of the two times and spoil the ratio.
      await ask(worker, "validate", [write(2)]);
      const { times } = await ask(worker, "validate", [write(count), write(2 * count)]);
      return { name: `${count} ${name}`, value: times[0], unit: "ms", ratio: times[1] / times[0] };
    }),
  );
  // The four shapes run side by side, each in its own worker.
  return Promise.all(rows);
}

/** A statement like those in dumps and scripts, another one for each number. */
function statement(i) {
  const rows = Array.from({ length: 20 }, (_, n) => `(${i + n}, 'it''s row ${n}', NULL, ${n}.5)`);
  return [
    `INSERT INTO \`shop\`.\`orders_${i}\` (id, note, paid, total) VALUES ${rows.join(",")}`,
    `CREATE TABLE IF NOT EXISTS t${i} (id INT UNSIGNED NOT NULL AUTO_INCREMENT, name VARCHAR(45)
      CHARACTER SET utf8mb4 DEFAULT 'x' COMMENT 'A name', PRIMARY KEY (id), KEY by_name (name(10)))
      ENGINE=Korbe DEFAULT CHARSET=utf8mb4 -- table ${i}`,
    `SELECT o.id, count(*) AS n, sum(l.price * l.amount) FROM orders o LEFT JOIN order_lines l ON l.order_id
      = o.id WHERE o.day BETWEEN '2024-01-01' AND now() - INTERVAL ${i} DAY AND (o.paid OR l.price > 9)
      GROUP BY o.id HAVING n > 1 ORDER BY n DESC LIMIT 50`,
    `UPDATE customers SET city = concat(city, '-${i}'), seen = CURRENT_TIMESTAMP WHERE id IN (1, 2, ${i})`,
    `ALTER TABLE t${i} ADD COLUMN c${i} DECIMAL(10,2) NOT NULL AFTER name, DROP KEY by_name`,
  ][i % 5];
}
