import { type fdatasyncSync, readdirSync, readlinkSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

/** The files that were brought to the disk, without the numbers in their names. */
const flushed: string[] = [];

vi.mock("node:fs", async (load) => {
  const fs = await load<typeof import("node:fs")>();
  const flush: typeof fdatasyncSync = (descriptor) => {
    const file = basename(readlinkSync(`/proc/self/fd/${descriptor}`));
    flushed.push(file.replace(/-[0-9a-f]{8}/, ""));
    fs.fdatasyncSync(descriptor);
  };
  return { ...fs, fdatasyncSync: flush };
});

let server: TestServer;
let client: TestClient;

beforeEach(() => {
  server = new TestServer();
  client = server.connect();
  client.run("CREATE DATABASE mine");
  client.run("CREATE TABLE mine.t (id INT PRIMARY KEY, n INT)");
  client.run("CREATE TEMPORARY TABLE own (n INT)");
});
afterEach(() => server.stop());

function flushedBy(...statements: string[]): string[] {
  flushed.length = 0;
  for (const sql of statements) client.run(sql);
  return [...flushed].sort();
}

const insert = "INSERT INTO mine.t VALUES (1, 1)";
const update = "UPDATE customers SET city = 'X'";

it.each<[string[], string[]]>([
  [[insert], ["mine.db-wal"]],
  [["REPLACE INTO mine.t VALUES (1, 1)"], ["mine.db-wal"]],
  [["BEGIN", insert, update], []],
  [
    ["BEGIN", insert, update, "COMMIT"],
    ["mine.db-wal", "shop.db-wal"],
  ],
  [
    ["SET autocommit = 0", insert, "CREATE TABLE other (id INT)"],
    ["mine.db-wal", "shop.db-wal"],
  ],
  [["ALTER TABLE mine.t ADD more INT"], ["mine.db-wal"]],
  [["CREATE USER ann"], ["server.db-wal"]],
  [["DROP DATABASE mine"], ["server.db-wal"]],
  [["SELECT * FROM customers", "INSERT INTO own VALUES (1)", "COMMIT"], []],
])("has on the disk what %j has confirmed", (statements, files) => {
  expect(flushedBy(...statements)).toEqual(files);
});

it("writes once a second where the setting asks for no more", () => {
  vi.useFakeTimers();
  try {
    const relaxed = "SET GLOBAL korbe_flush_log_at_trx_commit = 2";
    expect(flushedBy(relaxed, insert, "DELETE FROM mine.t")).toEqual(["server.db-wal"]);
    vi.advanceTimersByTime(1000);
    expect(flushed).toEqual(["server.db-wal", "mine.db-wal"]);
  } finally {
    vi.useRealTimers();
  }
});

it("keeps no long log behind a large change", () => {
  client.run("CREATE TABLE mine.long (id INT PRIMARY KEY, bytes LONGBLOB)");
  client.run("INSERT INTO mine.long VALUES (1, ?)", Buffer.alloc(65_000_000));
  const log = readdirSync(server.folder).find((name) => /^mine.*-wal$/.test(name))!;
  expect(statSync(join(server.folder, log)).size).toBe(0);
});
