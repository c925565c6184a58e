import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { buildLanguageWorker } from "../page/parsing/testing/build-worker.mjs";

/** What the language worker takes to read SQLite statements, replies included. */
export async function run() {
  const folder = mkdtempSync(join(tmpdir(), "sqlite-language-"));
  try {
    const file = await buildLanguageWorker(folder);
    return [
      ...(await withWorker(file, startRows)),
      ...(await withWorker(file, splitRows)),
      ...(await longStatementRows(file)),
    ];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

async function withWorker(file, use) {
  const worker = new Worker("./page/parsing/testing/start-in-node.mjs", { workerData: file });
  const ask = async (message) => {
    worker.postMessage(message);
    const [reply] = await once(worker, "message");
    if (reply.data?.error) throw new Error(reply.data.error);
    return reply;
  };
  try {
    return await use(ask);
  } finally {
    await worker.terminate();
  }
}

/** How long a request takes, in milliseconds. */
async function time(ask, request) {
  const start = performance.now();
  await ask({ taskId: 1, data: { language: 1, ...request } });
  return performance.now() - start;
}

const validate = (ask, sql) => time(ask, { api: "validate", sql, offset: 0 });
const median = (times) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)];

async function startRows(ask) {
  const sql = "SELECT id, title FROM book WHERE price > 3 ORDER BY title";
  const first = await validate(ask, sql);
  const second = await validate(ask, `${sql} DESC`);
  const warm = [];
  for (let i = 0; i < 200; i++) warm.push(await validate(ask, sql));
  return [
    { name: "a small SELECT from a new worker", value: first, unit: "ms" },
    { name: "the next SELECT", value: second, unit: "ms" },
    { name: "a small SELECT, warm", value: median(warm), unit: "ms" },
    { name: "memory of one worker", value: (await ask("memory")) / 2 ** 20, unit: "MB" },
  ];
}

async function splitRows(ask) {
  let script = "";
  for (let i = 0; script.length < 5_000_000; i++) {
    script += `INSERT INTO orders_${i} (id, note) VALUES (${i}, 'it''s ${i}'); -- row ${i}\n`;
  }
  const times = [];
  const request = { api: "split", sql: script, delimiter: ";" };
  for (let i = 0; i < 5; i++) times.push(await time(ask, request));
  return [{ name: "a script of 5 MB cut into statements", value: median(times), unit: "ms" }];
}

/** Statements that a careless grammar takes minutes for. The ratio is that of twice the length. */
function longStatementRows(file) {
  const list = (count, write) => Array.from({ length: count }, (_, i) => write(i)).join(", ");
  const condition = "a LIKE 'x%' ESCAPE '!' AND b BETWEEN 1 AND 2";
  const shapes = {
    "nested parentheses": [30, (n) => `SELECT ${"(".repeat(n)}1${")".repeat(n)}`],
    "numbers behind IN": [10_000, (n) => `SELECT a FROM t WHERE a IN (${list(n, (i) => i)})`],
    "rows of an INSERT": [
      5000,
      (n) => `INSERT INTO t VALUES ${list(n, (i) => `(${i}, 'x', NULL)`)}`,
    ],
    "conditions with LIKE and BETWEEN": [
      50,
      (n) => `SELECT a FROM t WHERE ${Array(n).fill(condition).join(" AND ")}`,
    ],
  };
  return Promise.all(
    Object.entries(shapes).map(([name, [count, write]]) =>
      withWorker(file, async (ask) => {
        const measure = async (n) => {
          const times = [];
          for (let i = 0; i < 9; i++) times.push(await validate(ask, write(n)));
          return Math.min(...times);
        };
        const value = await measure(count);
        const ratio = (await measure(2 * count)) / value;
        return { name: `${count} ${name}`, value, unit: "ms", ratio };
      }),
    ),
  );
}
