import { execFileSync } from "node:child_process";
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { TestServer } from "../testing/test-server";
import { finishCommits, JointCommit } from "./joint-commit";

/** Of the disk, in blocks. */
let room = Number.POSITIVE_INFINITY;

vi.mock("node:fs", async (load) => {
  const fs = await load<typeof import("node:fs")>();
  const statfsSync = (path: string) => ({ ...fs.statfsSync(path), bavail: room });
  return { ...fs, statfsSync };
});

let server: TestServer;
let copies: string;

beforeEach(() => {
  server = new TestServer();
  copies = mkdtempSync(join(tmpdir(), "ostra-half-"));
});
afterEach(() => {
  vi.restoreAllMocks();
  server.stop();
  rmSync(copies, { recursive: true });
});

/** Not by this process, whose own locks on the files would go. */
const copy = (from: string, to: string) => execFileSync("cp", ["-r", from, to]);

it.each([
  ["only the second file", "mine-", 150],
  ["only the first file", "shop-", 150],
  ["no file", "mine-|shop-", 150],
  ["both files", "-", 100],
])("has all of a commit or nothing when %s got it before the end", async (_, missing, left) => {
  let client = server.connect();
  client.run("create database mine");
  for (const schema of ["mine", "shop"]) {
    client.run(`create table ${schema}.account (id int primary key, money int)`);
    client.run(`insert into ${schema}.account values (1, 150)`);
    client.run(`create table ${schema}.file (content longtext)`);
  }
  // Whoever leaves last empties the logs.
  server.disconnect(client);
  client = server.connect();
  client.run("begin");
  client.run("update mine.account set money = money - 50");
  client.run("update shop.account set money = money + 50");
  // So much that SQLite would bring it from the logs into the files at once.
  for (const schema of ["mine", "shop"]) {
    client.run(`insert into ${schema}.file values (repeat('x', 6000000))`);
  }
  copy(server.folder, join(copies, "before"));
  vi.spyOn(JointCommit.prototype, "done").mockImplementation(() => {});
  client.run("commit");
  const folder = join(copies, "after");
  copy(server.folder, folder);
  for (const name of readdirSync(folder)) {
    if (new RegExp(`^(${missing})`).test(name)) copy(join(copies, "before", name), folder);
  }
  // Others may have the files open, and see them as they are now.
  const restarted = new TestServer(folder);
  const other = restarted.connect();
  const money = () =>
    ["mine", "shop"].map((one) => other.value(`select money from ${one}.account`));
  money();
  await finishCommits(folder);
  expect(money()).toEqual([left, 300 - left]);
  const files = () =>
    ["mine", "shop"].map((one) => other.value(`select count(*) from ${one}.file`));
  expect(files()).toEqual(left === 150 ? [0, 0] : [1, 1]);
  expect(readdirSync(folder).filter((name) => /commit|former/.test(name))).toEqual([]);
  restarted.stop();
});

it("begins no commit over several schemas that the disk may have no room for", () => {
  const client = server.connect();
  client.run("create database mine");
  client.run("create table mine.t (n int)");
  client.run("begin");
  client.run("insert into mine.t values (1)");
  client.run("update customers set city = 'Here'");
  room = 1000;
  expect(client.error("commit")).toMatch(/^1021: Disk full/);
  room = Number.POSITIVE_INFINITY;
  const seen = () => server.connect().value("select count(*) from mine.t");
  expect(seen()).toBe(0);
  client.run("commit");
  expect(seen()).toBe(1);
});

it("keeps no server closed for a commit that nobody can finish", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  writeFileSync(join(copies, "mine.db"), "x".repeat(8192));
  writeFileSync(join(copies, "1.commit"), JSON.stringify({ "mine.db": "" }));
  writeFileSync(join(copies, "2.commit"), "{ half");
  await finishCommits(copies);
  expect(readdirSync(copies)).toEqual(["mine.db"]);
  expect(console.error).toHaveBeenCalledTimes(2);
});
