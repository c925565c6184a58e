import { expect, test } from "vitest";
import { registerSettingsSource } from "../../../base";
import { LanguageWorkerPool } from "./language-worker-pool";

// One worker will do: the unbuilt parsers take their time to load.
registerSettingsSource({
  get: <T,>(path: string, value: T) => (path === "workers.maxWorkerCount" ? (1 as T) : value),
});

const sql = "SELECT abs(a) FROM t";

test("the page's workers answer every operation", async () => {
  const pool = new LanguageWorkerPool<Record<string, unknown>>();
  const ask = (data: object) =>
    new Promise<object>((resolve, reject) => {
      pool
        .runTask({ language: 1, sql, ...data })
        .then((_, reply) => resolve(reply))
        .catch((_, error) => reject(error));
    });

  const replies = await Promise.all([
    ask({ api: "queryType" }),
    ask({ api: "split", delimiter: ";" }),
    ask({ api: "validate", offset: 0 }),
    ask({ api: "info", offset: 8 }),
    ask({ api: "suggestion", offset: 7, line: 1, column: 7, currentSchema: "main" }),
    ask({ api: "preprocessStatement", offset: 0, count: 5 }),
    ask({ api: "addSemicolon" }),
    ask({ api: "parameters" }),
    ask({ api: "tokenize", statements: [{ text: sql, offset: 0 }] }),
  ]);
  pool.dispose();

  expect(replies.map((reply) => Object.keys(reply)[0])).toEqual([
    "queryType",
    "content",
    "content",
    "info",
    "completions",
    "query",
    "query",
    "parameters",
    "tokens",
  ]);
});
