import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join, relative } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BackupActivity, BackupJobSettings } from "../../../../../protocol/backup-records";
import { awkwardContent, awkwardTable } from "../../../../../protocol/testing/awkward-literals";
import { markStarted } from "../../engines/ostra/storage/run-mark";
import { type TestClient, TestServer } from "../../engines/ostra/testing/test-server";
import { buildBackend } from "../../testing/build-backend";
import { deleteEntry } from "../deleting";
import type { Operation } from "../history";
import { BackupHome } from "../home";
import { newJob } from "../jobs";
import { statusOf } from "../status";
import { backupProgramFlag } from "./flags";
import { readManifest, writeManifest } from "./manifest";

let program: string;
let server: TestServer;
let client: TestClient;
let folder: string;
let home: BackupHome;

beforeAll(async () => {
  program = await buildBackend();
});

beforeEach(() => {
  server = new TestServer();
  client = server.connect();
  folder = mkdtempSync(join(tmpdir(), "ostra-backups-"));
  home = new BackupHome(folder);
  home.saveServer({
    uuid: "",
    datadir: server.folder,
    basedir: "",
    version: "9.5.0",
    edition: "",
    account: "",
    options: {},
  });
});

afterEach(() => {
  server.stop();
  rmSync(folder, { recursive: true });
});

function saveJob(settings: Partial<BackupJobSettings> = {}, label = "Daily"): string {
  const all = { ...newJob, destination: join(folder, "data"), label, ...settings };
  return home.jobs.save(all, null).uuid;
}

/** Starts the program and resolves when its work has begun, or when it has ended. */
async function start(words: string[], through: string[] = []) {
  const [kind, ...rest] = words;
  const [command, ...all] = [
    ...[...through, process.execPath, program, backupProgramFlag],
    ...[kind, folder, ...rest],
  ];
  const started = spawn(command, all);
  const child = Object.assign(started, { errors: "", closed: once(started, "close") });
  child.stderr.on("data", (text) => {
    child.errors += text;
  });
  await Promise.race([once(child.stdout, "data"), child.closed]);
  return child;
}

/** Runs the program to its end and answers the newest line of the history, with any refusal. */
async function run(words: string[], through?: string[]) {
  const child = await start(words, through);
  await child.closed;
  return { ...(await latest()), refusal: child.errors.trim() };
}

const latest = async () => (await statusOf(home)).recentActivity[0];

/** Restores a backup while the server is down, and starts the server whatever came of it. */
async function restore(backup: BackupActivity) {
  client.run("shutdown");
  server.disconnect(client);
  const result = await run(["restore", backup.activityId, "--force"]);
  markStarted(server.folder);
  client = server.connect();
  return result;
}

const folders = () => readdirSync(join(folder, "data"));

it("puts a server together from backups that were stored in different ways", async () => {
  const all = () => [
    client.rows("select * from customers order by id"),
    client.rows("select * from order_items order by order_id, line"),
    client.rows("select id, name, length(picture) from pictures order by id"),
    client.rows(awkwardContent("kinds")),
  ];
  const plain = { applyLog: false };
  const job = saveJob({ ...plain, compress: true, skipUnusedPages: true });
  client.run("create table pictures (id int primary key, name text, picture longblob)");
  for (const sql of awkwardTable("kinds")) client.run(sql);
  const fill = (from: number) => {
    for (let id = from; id < from + 40; id++) {
      client.run("insert into pictures values (?, ?, repeat(?, 9000))", id, `é${id}`, `${id}`);
    }
  };
  fill(0);
  const backups = [{ backup: await run(["full", job]), content: all() }];
  for (const settings of [
    { compress: true, compressMethod: "lzma" },
    { compress: true, compressMethod: "lz4", skipUnusedPages: true },
  ]) {
    const from = backups.length * 100;
    client.run("delete from pictures where id % 3 = 1");
    client.run("update customers set city = ? where id % 7 = 0", `City ${from}`);
    fill(from);
    const { configPath } = home.jobs.find(job);
    const changed = { ...newJob, ...plain, destination: join(folder, "data"), ...settings };
    home.jobs.save({ ...changed, label: "Daily" }, configPath);
    backups.push({ backup: await run(["incremental", job]), content: all() });
  }
  expect(backups.map(({ backup }) => backup.status)).toEqual(Array(3).fill("apply-log pending"));
  for (const { backup, content } of [backups[2], backups[1]]) {
    expect(await restore(backup)).toMatchObject({ tone: "ok" });
    expect(all()).toEqual(content);
  }
  // The restored schema has a new file, and is still known.
  const { size } = await run(["incremental", job]);
  expect(size).toMatch(/^\d\d KB|^\d+\.\d KB/);
});

it("finds damage, and leaves the server as it is then", async () => {
  const backup = await run(["full", saveJob()]);
  expect(await run(["verify", backup.activityId])).toMatchObject({ tone: "ok" });
  const path = join(folder, "data", folders()[0]);
  const file = join(path, readdirSync(path).find((name) => /^shop.*db$/.test(name))!);
  const bytes = readFileSync(file);
  bytes[bytes.length >> 1] ^= 1;
  writeFileSync(file, bytes);
  const refusal = `"${file}" is damaged`;
  expect(await run(["verify", backup.activityId])).toMatchObject({ status: "Failed" });
  client.run("update customers set city = 'Here'");
  expect(await restore(backup)).toMatchObject({ detail: expect.stringContaining(refusal) });
  expect(client.value("select count(distinct city) from customers")).toBe(1);

  const { profileId } = await run(["incremental", backup.profileId]);
  rmSync(path, { recursive: true });
  const { recentActivity } = await statusOf(home);
  const backups = recentActivity.filter(({ isBackup }) => isBackup);
  expect(backups.map(({ status }) => status)).toEqual(["Backup missing", "Backup missing"]);
  expect((await run(["incremental", profileId])).refusal).toContain("no full backup yet");
});

it("leaves alone what lies beside a home that somebody else has filled", async () => {
  const beside = mkdtempSync(join(tmpdir(), "ostra-beside-"));
  const file = join(beside, "notes.txt");
  writeFileSync(file, "mine");
  symlinkSync(beside, join(folder, "link"));
  const running = { kind: "full", state: "running", startedAt: 1, detail: "", job: "", jobId: "" };
  for (const place of [`../${basename(beside)}`, "link/notes.txt", "."]) {
    home.history.save({ ...running, id: place, folder: place } as Operation);
    const deleting = { ...running, state: "deleting", id: `${place} deleting` };
    home.history.save({ ...deleting, folder: place } as Operation);
  }
  home.history.save({ ...running, state: "done", id: "done", folder: "link" } as Operation);
  await deleteEntry(home, "done");
  expect(home.history.list().map(({ id }) => id)).not.toContain("done");
  const backup = await run(["full", saveJob({ applyLog: false })]);
  expect(backup.status).toBe("apply-log pending");

  const path = join(folder, "data", folders()[0]);
  const manifest = readManifest(path);
  for (const field of ["name", "stored"] as const) {
    const [first, ...others] = manifest.files;
    const files = [{ ...first, [field]: relative(join(path, "trial-123456"), file) }, ...others];
    writeManifest(path, { ...manifest, files });
    expect((await run(["apply", backup.activityId])).detail).toContain("leads out of the folder");
  }
  symlinkSync(file, join(path, "backup.json.new"));
  expect(() => writeManifest(path, manifest)).toThrow();
  expect(readFileSync(file, "utf8")).toBe("mine");
  rmSync(beside, { recursive: true });
});

it("deletes a backup, and leaves what a user has saved in its folder", async () => {
  const job = saveJob({ applyLog: false, compress: true, skipUnusedPages: true });
  const backups = [await run(["full", job]), await run(["full", job])];
  const [name] = folders();
  writeFileSync(join(folder, "data", name, "report.sql"), "mine");
  for (const { activityId } of backups) await deleteEntry(home, activityId);
  const left = readdirSync(join(folder, "data"), { recursive: true });
  expect(left).toEqual([name, join(name, "report.sql")]);
});

it("tells at once that the server's own data is damaged", async () => {
  client.run("create index city on customers (city)");
  client.run("update customers set city = 'Springfield' where id = 3");
  client.run("shutdown");
  server.disconnect(client);
  const name = readdirSync(server.folder).find((one) => /^shop.*db$/.test(one))!;
  const path = join(server.folder, name);
  const database = new Database(path);
  database.pragma("wal_checkpoint(truncate)");
  database.close();
  const bytes = readFileSync(path);
  bytes.write("Summer", bytes.indexOf("Springfield"));
  writeFileSync(path, bytes);
  markStarted(server.folder);
  client = server.connect();
  expect(await run(["full", saveJob()])).toMatchObject({
    status: "apply-log pending",
    tone: "warn",
    detail: expect.stringContaining('Schema "shop" is damaged'),
  });
});

it("copies all schemas as they are at one moment, whatever is written meanwhile", async () => {
  client.run("create database ledger");
  client.run("create table ledger.entries (id int primary key)");
  client.run("create table shop.entries (id int primary key)");
  const job = saveJob();
  const child = await start(["full", job]);
  let id = 0;
  const write = () => {
    client.run("start transaction");
    client.run("insert into ledger.entries values (?)", ++id);
    client.run("insert into shop.entries values (?)", id);
    client.run("commit");
  };
  while (child.exitCode === null) {
    write();
    await new Promise((resolve) => setTimeout(resolve));
  }
  write();
  expect(await restore(await latest())).toMatchObject({ tone: "ok" });
  const [[ledger, shop]] = client.rows(
    "select (select count(*) from ledger.entries), (select count(*) from shop.entries)",
  );
  expect(ledger).toBe(shop);
  expect(ledger).toBeLessThan(id);
});

describe("a run that does not come to its end", () => {
  it("leaves no half backup when it is killed", async () => {
    const job = saveJob();
    server.disconnect(client);
    // While somebody writes to the server's own file, it waits.
    const writer = new Database(join(server.folder, "server.db"));
    writer.exec("begin immediate");
    const child = await start(["full", job]);
    expect(await latest()).toMatchObject({ status: "Running", isBackup: true });
    expect(await run(["full", job])).toMatchObject({ refusal: expect.stringContaining("running") });
    child.kill("SIGKILL");
    await child.closed;
    writer.close();
    expect(await latest()).toMatchObject({ status: "Failed", isBackup: false });
    expect(await run(["full", job])).toMatchObject({ status: "Completed OK" });
    expect(folders()).toHaveLength(1);
  });

  it("leaves the old server when a restore is killed or stopped", async () => {
    const backup = await run(["full", saveJob()]);
    client.run("update customers set city = 'Here'");
    for (const signal of ["SIGKILL", "SIGTERM"] as const) {
      client.run("shutdown");
      server.disconnect(client);
      // With this it cannot take its last step.
      const reader = new Database(join(server.folder, "server.db"));
      reader.exec("begin; select * from schemas");
      const child = await start(["restore", backup.activityId, "--force"]);
      child.kill(signal);
      await child.closed;
      reader.close();
      expect(await latest()).toMatchObject({ status: expect.stringMatching(/Failed|Stopped/) });
      markStarted(server.folder);
      client = server.connect();
      expect(client.value("select count(distinct city) from customers")).toBe(1);
    }
    expect(await restore(backup)).toMatchObject({ tone: "ok" });
    expect(client.value("select count(distinct city) from customers")).toBeGreaterThan(1);
    expect(readdirSync(server.folder).filter((name) => /^shop.*db$/.test(name))).toHaveLength(1);
  });

  it("takes its part of a backup away when there is no room for it", async () => {
    const limited = ["sh", "-c", 'trap "" XFSZ; ulimit -f 400; exec "$@"', "sh"];
    const backup = await run(["full", saveJob()], limited);
    expect(backup).toMatchObject({ status: "Failed", detail: expect.stringMatching(/full|I.O/) });
    expect(folders()).toEqual([]);
  });
});

it("gives back to each schema its own, whichever capitals it has", async () => {
  for (const name of ["Éa", "other"]) {
    client.run(`create schema \`${name}\``);
    client.run(`create table \`${name}\`.Ärzte (name text)`);
    client.run(`insert into \`${name}\`.ärzte values (?)`, name);
  }
  // Earlier versions took them for two names.
  const file = new Database(join(server.folder, "server.db"));
  file.exec("UPDATE schemas SET name = 'éa' WHERE name = 'other'");
  file.close();
  const all = () => ["Éa", "éa"].map((name) => client.value(`select name from \`${name}\`.ärzte`));
  const content = all();
  const whole = await run(["full", saveJob()]);
  const only = { partial: true, includeTables: "Ärzte$", usingTts: "1" };
  const tables = await run(["full", saveJob(only, "Tables")]);
  client.run("delete from `Éa`.Ärzte");
  expect(await restore(whole)).toMatchObject({ tone: "ok" });
  expect([content, all()]).toEqual(Array(2).fill(["Éa", "other"]));

  client.run("drop schema `Éa`");
  client.run("drop table `éa`.Ärzte");
  client.run("create table `éa`.ärzte (name int)");
  expect(await restore(tables)).toMatchObject({ tone: "ok" });
  expect([client.rows("show schemas like '_a'"), client.rows("show tables from éa")]).toEqual([
    [["éa"]],
    [["Ärzte"]],
  ]);
});

it("brings back schemas, tables and rights whose names are of any country", async () => {
  // As they were created, and as others may write them. Both forms of "é" are names of their own.
  const others = ["клиенты", "ärzte", "CAF\u00c9", "cafE\u0301", "İL", "ıL", "🚀 a"];
  const names = ["Клиенты", "Ärzte", "caf\u00e9", "cafe\u0301", "İl", "ıl", "🚀 A"];
  client.run("create user ann");
  for (const name of names) {
    client.run(`create schema \`${name}\``);
    client.run(`create table \`${name}\`.\`${name}\` (\`${name}\` text)`);
    client.run(`insert into \`${name}\`.\`${name}\` values (?)`, name);
    client.run(`grant select on \`${name}\`.* to ann`);
  }
  const seen = () => {
    const ann = server.connect({ user: "ann", schema: names[0] });
    const found = others.map((name) =>
      ann.value(`select \`${name}\` from \`${name}\`.\`${name}\``),
    );
    server.disconnect(ann);
    return found;
  };
  const before = seen();
  const whole = await run(["full", saveJob()]);
  const some = { partial: true, includeTables: "^(Клиенты|caf|🚀)", usingTts: "1" };
  const tables = await run(["full", saveJob(some, "Größe №1")]);
  for (const name of others) client.run(`drop schema \`${name}\``);
  expect(await restore(whole)).toMatchObject({ tone: "ok" });
  expect([before, seen()]).toEqual([names, names]);

  for (const name of names) client.run(`update \`${name}\`.\`${name}\` set \`${name}\` = 'new'`);
  client.run("drop table `Клиенты`.`клиенты`, `🚀 A`.`🚀 a`");
  expect(await restore(tables)).toMatchObject({ tone: "ok" });
  expect(seen()).toEqual(["Клиенты", "new", "caf\u00e9", "cafe\u0301", "new", "new", "🚀 A"]);
});

describe("a backup of single tables", () => {
  const include = { partial: true, includeTables: "^shop\\.(orders|order_items)$" };
  const items = () => client.rows("select count(*), sum(amount) from order_items");

  it("brings back their rows and leaves all others as they are", async () => {
    const before = items();
    const backup = await run(["full", saveJob(include)]);
    expect(backup.detail).toContain("no views");
    client.run("delete from orders");
    client.run("update customers set city = 'Elsewhere'");
    client.run("shutdown");
    const { refusal } = await run(["restore", backup.activityId]);
    expect(refusal).toContain("all other tables stay");
    expect(await restore(backup)).toMatchObject({ tone: "ok" });
    expect(items()).toEqual(before);
    expect(client.value("select count(distinct city) from customers")).toBe(1);
    // Their numbers go on where they were.
    client.run("insert into orders (customer_id) values (1)");
    expect(client.value("select max(id) - count(*) from orders")).toBe(10000);
  });

  it("makes a table again with its triggers, checks and keys", async () => {
    const only = { partial: true, includeTables: "^shop.products$", usingTts: "1" };
    const backup = await run(["full", saveJob(only)]);
    const definition = client.rows("show create table products");
    const triggers = client.rows("show triggers from shop");
    client.run("set foreign_key_checks = 0");
    for (const changes of [
      ["drop table products", "create table products (id int)"],
      ["drop trigger keep_old_price", "drop index name on products"],
      ["alter table products modify name varchar(500), comment = 'Other'"],
    ]) {
      for (const sql of changes) client.run(sql);
      expect(await restore(backup)).toMatchObject({ tone: "ok" });
      expect(client.rows("show create table products")).toEqual(definition);
      expect(client.rows("show triggers from shop")).toEqual(triggers);
    }
    const changes = client.value("select count(*) from price_changes") as number;
    client.run("update products set price = price + 1 where id = 1");
    expect(client.value("select count(*) from price_changes")).toBe(changes + 1);
    expect(client.error("update products set price = 0 where id = 1")).toContain("3819");
  });

  it("lets the triggers of others write to a table that is there again", async () => {
    const only = { partial: true, includeTables: "^shop.price_changes$", usingTts: "1" };
    const backup = await run(["full", saveJob(only)]);
    client.run("drop table price_changes");
    const change = "update products set price = price + 1 where id = 1";
    expect(client.error(change)).toMatch(/^1146/);
    // That users' new sessions only read keeps no table from coming back.
    client.run("set persist transaction_read_only = 1");
    expect(await restore(backup)).toMatchObject({ tone: "ok" });
    client.run("set persist transaction_read_only = 0");
    client.run("set session transaction read write");
    const changes = client.value("select count(*) from price_changes") as number;
    client.run(change);
    expect(client.value("select count(*) from price_changes")).toBe(changes + 1);
  });

  it("makes missing tables only with transportable tablespaces", async () => {
    const before = items();
    const [without, withTts] = [saveJob(include), saveJob({ ...include, usingTts: "1" }, "TTS")];
    const backups = [await run(["full", without]), await run(["full", withTts])];
    client.run("drop table order_items");
    expect(await restore(backups[0])).toMatchObject({ status: "Failed" });
    expect(await restore(backups[1])).toMatchObject({ status: "Completed OK" });
    expect(items()).toEqual(before);
    // The old rows could have longer texts than the table takes now.
    client.run("alter table orders modify note varchar(100)");
    expect(await restore(backups[0])).toMatchObject({ status: "Failed" });
  });
});
