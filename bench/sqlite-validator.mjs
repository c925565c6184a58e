import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import Database from "better-sqlite3";
import { buildLanguageWorker } from "../page/parsing/testing/build-worker.mjs";

/** With SQL_FOLDER=… all scripts below that folder are read instead. */
const folder = process.env.SQL_FOLDER ?? "page/parsing/sqlite/testing";
const mostExamples = 20;

const refusal =
  /syntax error|incomplete input|unrecognized token|unknown table option|unsupported frame|clause is required before|clause should come after/;

/** How often the language worker and SQLite disagree on whether a statement is written soundly. */
export async function run() {
  const target = mkdtempSync(join(tmpdir(), "sqlite-validator-"));
  const file = await buildLanguageWorker(target);
  const worker = new Worker("./page/parsing/testing/start-in-node.mjs", { workerData: file });
  const ask = async (request) => {
    const data = { language: 1, version: 0, sqlMode: "", offset: 0, ...request };
    worker.postMessage({ taskId: 1, data });
    return (await once(worker, "message"))[0].data.content;
  };

  let count = 0;
  const differences = [];
  const scripts = readdirSync(folder, { recursive: true }).filter((name) => name.endsWith(".sql"));
  for (const name of scripts) {
    const script = readFileSync(join(folder, name), "utf8");
    const database = new Database(":memory:");
    for (const { span, contentStart } of await ask({ api: "split", sql: script, delimiter: ";" })) {
      const sql = script.slice(contentStart, span.start + span.length);
      if (contentStart < span.start || sql.trim() === ";") continue;
      count++;
      const [error] = await ask({ api: "validate", sql });
      if (isSound(database, sql) !== !error) {
        differences.push(`${name}: ${error?.message ?? "accepted"}: ${sql.slice(0, 150)}`);
      }
    }
    database.close();
  }
  await worker.terminate();
  rmSync(target, { recursive: true });
  return [
    { name: `statements of ${scripts.length} scripts in ${folder}`, value: count },
    { name: "judged otherwise than by SQLite", value: differences.length },
    ...differences
      .slice(0, mostExamples)
      .map((name, i) => ({ name: name.replaceAll(/\s+/g, " "), value: i + 1 })),
  ];
}

/** Whether SQLite can read a statement. One that also runs is run, for those that follow. */
function isSound(database, sql) {
  try {
    const statement = database.prepare(sql);
    if (!statement.reader) statement.run();
    return true;
  } catch ({ message }) {
    return !refusal.test(message);
  }
}
