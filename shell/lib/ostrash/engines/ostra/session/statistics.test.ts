import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { ServerFile } from "../storage/server-file";
import { Settings } from "./settings";
import { type StatementSample, Statistics } from "./statistics";

const sample = { schema: "", sql: `SELECT '${"x".repeat(900)}'`, event: "e", time: 1 };

function start() {
  const folder = mkdtempSync(join(tmpdir(), "ostra-statistics-"));
  const file = new ServerFile(folder);
  const settings = new Settings(file, { version: "", port: 0, sessionId: 1 });
  const statistics = new Statistics(file, { id: 1, user: "root" }, settings);
  const end = () => {
    file.close();
    rmSync(folder, { recursive: true });
  };
  return { end, file, statistics };
}

it("writes what it has counted before the next statement, which may never end", () => {
  const { end, file, statistics } = start();
  statistics.note(sample as StatementSample, () => ({}) as never);
  statistics.catchUp();
  expect(file.all("SELECT record FROM events")).toHaveLength(1);
  end();
});

it("keeps its counts for later while the disk is full, and forgets the oldest of very many", () => {
  const { end, file, statistics } = start();
  const count = () => statistics.allDigests().map((digest) => digest.count);

  file.get("PRAGMA max_page_count = 1");
  for (let run = 0; run < 100; run++) {
    statistics.note(sample as StatementSample, () => ({}) as never);
  }
  expect(count()).toEqual([]);
  file.get("PRAGMA max_page_count = 1000000");
  statistics.flush();
  expect(count()).toEqual([100]);

  file.get(`INSERT INTO digests WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT 6000)
    SELECT '', i, '{}' FROM n RETURNING 1`);
  statistics.note({ ...sample, sql: "SELECT 1" } as StatementSample, () => ({}) as never);
  expect(count()).toHaveLength(5000);

  end();
});
