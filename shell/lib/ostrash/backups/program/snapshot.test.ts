import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, it } from "vitest";
import { serverFile, takeSnapshot } from "./snapshot";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ostra-snapshot-"));
  make(serverFile, "CREATE TABLE schemas (name, file, charset, collation, read_only)");
});
afterEach(() => rmSync(folder, { recursive: true }));

function make(name: string, sql: string): void {
  const database = new Database(join(folder, name));
  database.pragma("journal_mode = wal");
  database.exec(sql);
  database.close();
}

function makeSchemas(count: number): string[] {
  const names = Array.from({ length: count }, (_, index) => `${index}.db`);
  for (const name of names) {
    make(name, "CREATE TABLE t (n); INSERT INTO t VALUES (0)");
    make(serverFile, `INSERT INTO schemas VALUES ('${name}', '${name}', '', '', 0)`);
  }
  return names;
}

/** What the schemas hold in a snapshot. */
async function valuesNow(): Promise<{ values: number[]; open: string[] }> {
  const snapshot = await takeSnapshot(folder, false);
  const values: number[] = [];
  for (const { schema, copy } of snapshot.files) {
    if (!schema) continue;
    const file = join(folder, "copy");
    await copy(file, new AbortController().signal);
    const database = new Database(file);
    values.push(database.prepare("SELECT n FROM t").pluck().get() as number);
    database.close();
    rmSync(file);
  }
  snapshot.close();
  return { values, open: snapshot.open };
}

it("shows a transaction in all schemas or in none", async () => {
  const names = makeSchemas(8);
  const writer = new Worker(
    `const database = new (require("better-sqlite3"))(":memory:", { timeout: 10000 });
     const { folder, names } = require("node:worker_threads").workerData;
     names.forEach((name, index) => database.exec(\`ATTACH '\${folder}/\${name}' AS s\${index}\`));
     const sql = names.map((_, index) => \`UPDATE s\${index}.t SET n = n + 1;\`).join("");
     setInterval(() => {
       for (let i = 0; i < 100; i++) database.exec(\`BEGIN; \${sql} COMMIT\`);
     });`,
    { eval: true, workerData: { folder, names } },
  );
  try {
    await expect.poll(async () => (await valuesNow()).values[0]).toBeGreaterThan(0);
    for (let round = 0; round < 20; round++) {
      const { values } = await valuesNow();
      expect(new Set(values)).toHaveLength(1);
    }
  } finally {
    await writer.terminate();
  }
});

it("tells of a schema whose file is gone, rather than leave it out", async () => {
  const [, name] = makeSchemas(2);
  rmSync(join(folder, name));
  await expect(takeSnapshot(folder, false)).rejects.toThrow(`schema "${name}" is missing or empty`);
});

it("does not wait forever for a transaction that stays open, and tells of it", async () => {
  const [name] = makeSchemas(2);
  const writer = new Database(join(folder, name));
  writer.exec("BEGIN; UPDATE t SET n = 1");
  expect(await valuesNow()).toEqual({ values: [0, 0], open: [name] });
  writer.close();
});
