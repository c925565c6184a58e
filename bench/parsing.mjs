/*
 * Measures the built language worker in processor time: its first answers, the lookup of help
 * names, and key presses in difficult texts. Each start case and each key case gets a new worker,
 * which is ended afterwards. Since the processor time is that of the whole process, the cases must
 * run one after another. Times are also given as a ratio to a frame on the screen.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { buildLanguageWorker } from "../page/parsing/testing/build-worker.mjs";
import { withModule } from "./shared/with-module.mjs";

/**
 * Milliseconds: an answer that takes 32 is reported with the ratio 2.
 */
const frame = 16;
const ostra = { language: 0, version: 90500, sqlMode: "" };
/**
 * Keeps the version and the SQL mode of the other dialect and changes only the language.
 */
const sqlite = { ...ostra, language: 1 };

/** What the language worker takes for a key press in texts that are hard to read, and for its start. */
export async function run() {
  const folder = mkdtempSync(join(tmpdir(), "parsing-"));
  try {
    const file = await buildLanguageWorker(folder);
    return [...(await startRows(file)), ...(await helpRows()), ...(await keyRows(file))];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

async function withWorker(file, use) {
  const worker = new Worker("./page/parsing/testing/start-in-node.mjs", { workerData: file });
  // Each request is awaited before the next one, so the same taskId can serve them all. An error
  // in the reply is thrown, since a quick failure would otherwise pass for a quick answer.
  const ask = async (data) => {
    worker.postMessage({ taskId: 1, data });
    const [reply] = await once(worker, "message");
    if (reply.data.error) throw new Error(reply.data.error);
    return reply.data;
  };
  // The bare word gets a bare number of bytes back, not a reply object like those above.
  const memory = async () => {
    worker.postMessage("memory");
    return (await once(worker, "message"))[0] / 2 ** 20;
  };
  try {
    return await use(ask, memory);
  } finally {
    await worker.terminate();
  }
}

/** In milliseconds of the processor, which other programs on the machine leave alone. */
async function timeOf(work) {
  // cpuUsage covers all threads of the process, so the work of the worker counts although this
  // thread only waits. It gives microseconds: 30,000 of user and 2,000 of system time make 32 ms.
  const start = process.cpuUsage();
  await work();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}

async function startRows(file) {
  const statements = [{ text: "SELECT @@version, count(*) FROM t WHERE a = 'x'", offset: 0 }];
  const requests = {
    "a new worker's first statements": { ...ostra, api: "split", sql: "SELECT 1", delimiter: ";" },
    "a new worker's first colours": { ...ostra, api: "tokenize", statements },
    "a new SQLite worker's first colours": { ...sqlite, api: "tokenize", statements },
  };
  const rows = [];
  for (const [name, request] of Object.entries(requests)) {
    // The entries are evaluated in order, so the memory is read after the request is answered. The
    // clock starts right after the worker is created, so loading its script is largely included.
    const [value, size] = await withWorker(file, async (ask, memory) => [
      await timeOf(() => ask(request)),
      await memory(),
    ]);
    rows.push({ name: `${name} (frames)`, value, unit: "ms", ratio: value / frame });
    // Worked out from one worker: 40 MB for it are shown as 400.
    rows.push({ name: `memory of ten workers then`, value: 10 * size, unit: "MB" });
  }
  return rows;
}

/** What the help for the server's variables and functions costs each coloured word. */
function helpRows() {
  return withModule("/page/reference/help-tables.ts", async ({ loadHelpTables }) => {
    const tables = await loadHelpTables();
    const names = ["wait_timeout", "COUNT", "customers", "id", "Korbe_page_size"];
    const value = await timeOf(() => {
      for (let i = 0; i < 100_000; i++) tables.find(names[i % names.length], false);
    });
    return [{ name: "100,000 names looked up (frames)", value, unit: "ms", ratio: value / frame }];
  });
}

/** A key press, over and over at the same place: each time one more letter of a word. */
function keyRows(file) {
  // Each case has a name, a dialect, the request and a text with a single "|" where the cursor
  // stands.
  const cases = [
    ["a procedure of 1,000 lines with an error", ostra, "validate", procedure("SELEC ")],
    ["the same without an error", ostra, "validate", procedure("SELECT ")],
    ["24 nested calls with an error", ostra, "validate", nestedCalls("WHER ")],
    ["a join of 20 tables", ostra, "suggestion", joinOf20()],
    ["a procedure of 1,000 lines", ostra, "suggestion", procedure("SELECT ")],
    ["an INSERT of 10,000 rows", ostra, "suggestion", insert()],
    ["an unfinished trigger above 20,000 lines", sqlite, "validate", unfinishedTrigger()],
    ["40 nested CASE", sqlite, "validate", nestedCases()],
    ["a join of 20 tables in SQLite", sqlite, "suggestion", joinOf20()],
  ];
  // Each step first awaits the rows of the one before, which keeps the workers from running at the
  // same time. Promise.all would mix their processor times.
  return cases.reduce(async (rows, [name, dialect, api, text]) => {
    const found = await rows;
    const value = await withWorker(file, async (ask) => {
      const times = [];
      for (let key = 0; key < 12; key++) {
        const word = "abcdefghijkl".slice(0, key + 1);
        const sql = text.replace("|", word);
        const offset = text.indexOf("|") + word.length;
        const lines = sql.slice(0, offset).split("\n");
        const place = { offset, line: lines.length, column: lines.at(-1).length };
        times.push(await timeOf(() => ask({ ...dialect, api, sql, currentSchema: "s", ...place })));
      }
      // The seventh of twelve sorted times, so the slow first keys in a new worker hardly matter.
      return times.sort((a, b) => a - b)[6];
    });
    return [
      ...found,
      { name: `a key: ${api}, ${name} (frames)`, value, unit: "ms", ratio: value / frame },
    ];
  }, Promise.resolve([]));
}

function procedure(word) {
  const lines = Array.from({ length: 250 }, (_, i) => [
    `  IF a > ${i} AND (b IS NULL OR length(trim(c)) < ${i}) THEN`,
    `    UPDATE t${i} SET a = a + ${i}, b = concat(b, '-', ${i}) WHERE id = ${i} AND c LIKE 'x%';`,
    `    SELECT count(*), max(a) INTO b, c FROM t${i} JOIN u USING (id) WHERE d BETWEEN 1 AND ${i};`,
    "  END IF;",
  ]).flat();
  // 250 blocks of four lines make the 1,000. Place 500 lies between two blocks, after 125 of them,
  // so the added statement does not break an IF. Only the given word decides whether the text is
  // valid there.
  lines.splice(500, 0, `  ${word}| FROM t;`);
  return `CREATE PROCEDURE p(a INT) BEGIN\n  DECLARE b, c TEXT;\n${lines.join("\n")}\nEND`;
}

/**
 * Twelve pairs of if and coalesce make 24 levels. The innermost pair reads if(a, coalesce(b, 1),
 * c).
 */
const nestedCalls = (word) =>
  `SELECT ${"if(a, coalesce(b, ".repeat(12)}1${"), c)".repeat(12)} FROM t ${word}|`;

/**
 * The table t and 19 joined ones. The cursor stands in the select list, before the tables that a
 * suggestion there depends on.
 */
const joinOf20 = () => {
  const joins = Array.from({ length: 19 }, (_, i) => `LEFT JOIN t${i} ON t${i}.id = t.id${i}`);
  return `SELECT t.a, | FROM t ${joins.join(" ")} WHERE t.b = 1 ORDER BY t.c`;
};

/**
 * The cursor comes after all the rows, so they lie between the start of the statement and the
 * place asked about.
 */
const insert = () => {
  const rows = Array.from({ length: 10_000 }, (_, i) => `(${i}, 'name ${i}', NULL, ${i}.5)`);
  return `INSERT INTO t (a, b, c, d) VALUES ${rows.join(", ")} ON DUPLICATE KEY UPDATE |`;
};

/**
 * The body has no END, so nothing but the text itself shows where the trigger stops and the 20,000
 * statements below it begin.
 */
const unfinishedTrigger = () => {
  const lines = Array.from(
    { length: 20_000 },
    (_, i) => `INSERT INTO t (a, b) VALUES (${i}, 'x');`,
  );
  return `CREATE TRIGGER r AFTER INSERT ON t BEGIN UPDATE t SET |;\n${lines.join("\n")}`;
};

/**
 * The cursor is in the innermost THEN, with 40 open CASE before it and their 40 END after it.
 */
const nestedCases = () => `SELECT ${"CASE WHEN a = 1 THEN ".repeat(40)}|${" END".repeat(40)}`;
