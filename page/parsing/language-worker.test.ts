import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { afterAll, beforeAll, expect, it } from "vitest";
import { ServiceLanguage } from "./common/service-enums";
import { buildLanguageWorker } from "./testing/build-worker.mjs";

const folder = mkdtempSync(join(tmpdir(), "language-worker-"));
let worker: Worker;

beforeAll(async () => {
  const start = join(import.meta.dirname, "testing", "start-in-node.mjs");
  worker = new Worker(start, { workerData: await buildLanguageWorker(folder) });
});

afterAll(async () => {
  await worker.terminate();
  rmSync(folder, { recursive: true });
});

async function ask(data: object) {
  worker.postMessage({ taskId: 7, data });
  const [reply] = await once(worker, "message");
  expect(reply).toMatchObject({ taskId: 7, data: { final: true } });
  return reply.data;
}

const sql = "SELECT abs(a) FROM t";
const language = ServiceLanguage.Sqlite;

it.each([
  [{ api: "queryType", sql }, { queryType: 49 }],
  [{ api: "split", sql, delimiter: ";" }, { content: [{ span: { start: 0, length: 20 } }] }],
  [{ api: "validate", sql: "SELECT * FROM", offset: 100 }, { content: [{ charOffset: 109 }] }],
  [{ api: "info", sql, offset: 8 }, { info: { name: "abs" } }],
  [
    { api: "suggestion", sql, offset: 7, line: 1, column: 7, currentSchema: "main" },
    { completions: { isQuoted: false, functions: ["cast()", "raise()"] } },
  ],
  [{ api: "preprocessStatement", sql, offset: 0, count: 5 }, { query: `${sql} LIMIT 0, 5` }],
  [
    { api: "addSemicolon", sql },
    { query: `${sql};`, changed: true },
  ],
  [{ api: "parameters", sql }, { parameters: [] }],
  [{ api: "tokenize", statements: [{ text: "a", offset: 3 }] }, { tokens: [{ offset: 3 }, {}] }],
])("the built worker answers %j", async (request, reply) => {
  expect(await ask({ language, ...request })).toMatchObject(reply);
});

it.each([
  [{ api: "tokenize", statements: [{ text: "ABS", offset: 3 }] }, { tokens: [{ offset: 3 }] }],
  [{ api: "info", sql, offset: 8 }, { info: { name: "abs" } }],
  [
    { api: "suggestion", sql, offset: 7, line: 1, column: 7, currentSchema: "main" },
    { completions: { isQuoted: false, functions: [] } },
  ],
])("answers %j for the server's dialect", async (request, reply) => {
  expect(await ask({ version: 90500, ...request })).toMatchObject(reply);
});

it("answers for the server's dialect, unless the language is SQLite", async () => {
  const request = { sql: "SHOW TABLES", version: 90500, sqlMode: "", offset: 0, api: "validate" };
  expect((await ask(request)).content).toEqual([]);
  expect((await ask({ ...request, language })).content).not.toEqual([]);
});

it("answers with an error, and goes on, when an operation fails", async () => {
  worker.postMessage({ taskId: 7, data: { api: "cleanup" } });
  for (let i = 0; i < 100; i++) {
    expect(await ask({ api: "tokenize", language })).toEqual({
      error: expect.any(String),
      final: true,
    });
  }
  expect((await ask({ api: "fly" })).error).toContain('"fly"');
  expect(await ask({ api: "queryType", sql, language })).toMatchObject({ queryType: 49 });
});
