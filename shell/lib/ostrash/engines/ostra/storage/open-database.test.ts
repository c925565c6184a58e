import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { expect, it } from "vitest";
import { openDatabase } from "./open-database";

const otherSession = `
  const { parentPort, workerData } = require("node:worker_threads");
  const database = require("better-sqlite3")(workerData);
  database.exec("BEGIN IMMEDIATE; CREATE TABLE schemas (name TEXT)");
  parentPort.postMessage("begun");
  setTimeout(() => database.exec("COMMIT").close(), 200);
`;

it("waits for another session that makes the same file", async () => {
  const folder = mkdtempSync(join(tmpdir(), "ostra-open-"));
  const file = join(folder, "server.db");
  await once(new Worker(otherSession, { eval: true, workerData: file }), "message");
  const database = openDatabase(file);
  expect(database.prepare("SELECT name FROM sqlite_schema").pluck().all()).toEqual(["schemas"]);
  database.close();
  rmSync(folder, { recursive: true });
});
