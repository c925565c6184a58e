import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, it } from "vitest";
import { BackendClient, TestConnection } from "../testing";

let backend: BackendClient;
let root: TestConnection;
let folder: string;
let home: string;

const account = "ostrabackup@localhost";

async function connect(): Promise<TestConnection> {
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "root", schema: "shop" };
  return TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
}

const run = (name: string, args = {}) =>
  root.run(`gui.tolm.${name}`, { backup_home_path: home, ostra_user: account, ...args });

beforeEach(async () => {
  backend = await BackendClient.start();
  folder = mkdtempSync(join(tmpdir(), "ostra-backups-"));
  home = join(folder, "home");
  root = await connect();
  await run("create_backup_home");
  await run("create_backup_ostra_user");
  expect(await run("apply_setup")).toMatchObject({ configured: true, message: "" });
});

afterEach(async () => {
  await backend.close();
  rmSync(folder, { recursive: true });
});

const never = {
  enabled: false,
  interval: 1,
  frequency: 1,
  month_days: [],
  week_days: Array(7).fill(false),
  hour: 0,
  minute: 0,
};

/** Saves a job and answers its uuid. */
async function saveJob(settings = {}): Promise<string> {
  const { profile_template: template } = await run("get_status");
  const profile = {
    ...template,
    label: "Daily",
    destination: join(home, "data"),
    full_schedule: never,
    inc_schedule: never,
    config_path: null,
    ...settings,
  };
  const { profiles } = await run("save_profile", { profile });
  return profiles.find(({ label }: { label: string }) => label === profile.label).uuid;
}

/** Makes a backup and answers its line in the history. */
async function backUp(uuid: string, mode = "full") {
  const started = await run("start_profile_execution", { profile_uuid: uuid, backup_mode: mode });
  // It can be done by now.
  expect(started.recent_activity[0]).toMatchObject({ profile_id: uuid });
  const latest = async () => (await run("get_status")).recent_activity[0];
  await expect.poll(async () => (await latest()).status).not.toBe("Running");
  return latest();
}

const restore = (backup: { activity_id: string }, force = true) =>
  run("restore_backup", { activity_id: backup.activity_id, operation_id: "restore-1", force });

const restoreState = async () =>
  (await run("get_restore_progress", { operation_id: "restore-1" })).state;

/** Reads the server's own file, so that a restore cannot take its last step until this is called off. */
function keepServer(): () => void {
  const reader = new Database(join(backend.folder, "engines/ostra/server.db"));
  reader.exec("begin; select * from schemas");
  return () => reader.close();
}

it("brings back every value as it was when the backup was made", async () => {
  const values = [1, "9223372036854775807", "-0.10", "é'\"\\😀\n", null, ""];
  await root.execute("create database `a_b`");
  await root.execute(
    "create table a_b.`select` (id int primary key, big bigint, price decimal(30, 2), t text, n text, e text)",
  );
  await root.execute("insert into a_b.`select` values (?, ?, ?, ?, ?, ?)", values);
  const job = await saveJob();
  const full = await backUp(job);
  expect(full).toMatchObject({ status: "Completed OK", is_backup: true });
  await root.execute("update a_b.`select` set t = 'later'");
  const later = await backUp(job, "incremental");
  await expect(run("delete_backup", full)).rejects.toThrow("Later backups build upon this one");
  const content = await run("read_backup_content", later);
  expect(content.restore_chain.map(({ type }: { type: string }) => type)).toEqual([
    "Full",
    "Incremental",
  ]);

  await root.execute("drop database a_b");
  await expect(restore(later)).resolves.toMatchObject({
    succeeded: false,
    message:
      "The Ostra server is running. Stop it with the statement SHUTDOWN before you restore a backup.",
  });
  await root.execute("shutdown");
  await expect(restore(later, false)).resolves.toMatchObject({
    succeeded: false,
    message: expect.stringContaining("is not empty"),
  });
  const letGo = keepServer();
  const restoring = restore(later);
  await expect.poll(restoreState).toBe("running");
  letGo();
  await expect.poll(restoreState).toBe("succeeded");
  const { succeeded, output, status } = await restoring;
  expect([succeeded, output]).toEqual([true, expect.stringContaining("Restore completed.")]);
  const [entry] = status.recent_activity;
  expect(entry).toMatchObject({ title: "Restore", status: "Completed OK", is_backup: false });

  root = await connect();
  const rows = "select id, cast(big as char), cast(price as char), t, n, e from a_b.`select`";
  expect(await root.rows(rows)).toEqual([[...values.slice(0, 3), "later", null, ""]]);

  const path = await run("get_backup_path", full);
  rmSync(join(path, "server.db"));
  const { warnings } = await run("verify_backup", later);
  expect(warnings).toEqual([`There is no such file or folder: "${join(path, "server.db")}".`]);

  // Of a restore only the entry goes, of a backup also its files.
  await run("delete_backup", entry);
  expect(existsSync(await run("get_backup_path", later))).toBe(true);
  await run("delete_backup", later);
  const { recent_activity: left } = await run("delete_backup", full);
  expect(left.filter((one: { is_backup: boolean }) => one.is_backup)).toEqual([]);
  expect(readdirSync(join(home, "data"))).toEqual([]);
});

it("stops a restore for whoever asks, and leaves the server as it was", async () => {
  const backup = await backUp(await saveJob());
  await root.execute("update customers set city = 'Here'");
  await root.execute("shutdown");
  const letGo = keepServer();
  const restoring = restore(backup);
  await expect.poll(restoreState).toBe("running");
  await run("abort_backup_restore", { operation_id: "restore-1" });
  expect(await restoring).toMatchObject({
    succeeded: false,
    message: expect.stringContaining("stopped"),
  });
  letGo();
  await backend.kill();
  backend = await BackendClient.start({ folder: backend.folder });
  root = await connect();
  expect(await root.rows("select distinct city from customers")).toEqual([["Here"]]);
});

it("looks after the backup account, and keeps its password out of the home", async () => {
  const job = await saveJob();
  const start = () => run("start_profile_execution", { profile_uuid: job, backup_mode: "full" });
  await root.execute(`revoke backup_admin on *.* from ${account}`);
  await expect(start()).rejects.toThrow("lacks privileges: BACKUP_ADMIN");
  expect(await run("validate_backup_ostra_user")).toMatchObject({
    valid: false,
    missing_grants: ["BACKUP_ADMIN"],
    password_stored: true,
  });
  expect(await run("fix_backup_ostra_user")).toMatchObject({ valid: true, missing_grants: [] });

  await root.execute(`alter user ${account} identified by 'Geheim-1'`);
  const refusal = { code: 1045, message: expect.stringContaining('Choose "Configure"') };
  await expect(start()).rejects.toMatchObject(refusal);
  const check = (password: string) => run("validate_backup_ostra_user", { password });
  expect(await check("wrong")).toMatchObject({ valid: false, password_stored: false });
  expect(await check("Geheim-1")).toMatchObject({ valid: true, password_stored: true });
  expect(await run("reset_backup_ostra_user_password")).toMatchObject({ valid: true });
  expect(await run("reset_backup_ostra_user_password", { password: "Geheim-2" })).toMatchObject({
    valid: true,
  });
  await backUp(job);
  for (const name of readdirSync(home, { recursive: true, encoding: "utf8" })) {
    const file = join(home, name);
    if (statSync(file).isFile()) expect(readFileSync(file).includes("Geheim")).toBe(false);
  }
  const own = run("reset_backup_ostra_user_password", { ostra_user: "root@localhost" });
  await expect(own).rejects.toThrow("the account of this connection");
});

it("refuses homes that others can open, or that belong to another server", async () => {
  const check = (path: string) => run("validate_backup_home", { backup_home_path: path });
  const open = join(folder, "open");
  mkdirSync(open);
  chmodSync(open, 0o755);
  // Nobody has anything in a new one, so it is closed to them instead.
  expect(await run("apply_setup", { backup_home_path: open })).toMatchObject({ configured: true });
  expect(statSync(open).mode & 0o777).toBe(0o700);
  chmodSync(open, 0o755);
  const taken = join(folder, "taken");
  mkdirSync(join(taken, "ostrabackup"), { recursive: true, mode: 0o700 });
  const owner = join(folder, "other server");
  mkdirSync(owner);
  writeFileSync(join(owner, "server.db"), "");
  writeFileSync(join(taken, "ostrabackup/server.json"), JSON.stringify({ datadir: owner }));
  const { datadir } = await run("get_setup_state");
  const file = join(folder, "file");
  writeFileSync(file, "");
  const problems = [open, taken, join(datadir, "backups"), file, join(folder, "none")].map(check);
  expect((await Promise.all(problems)).map(({ valid, status }) => [valid, status.message])).toEqual(
    [
      [false, "Others can open the directory. Allow only its owner to: chmod 700."],
      [false, expect.stringContaining(`another server, in ${owner}. If this one is to take`)],
      [false, expect.any(String)],
      [false, "This is a file, not a directory."],
      [false, "The directory does not exist."],
    ],
  );
  await expect(check("backups")).rejects.toThrow("no full path");
  // Its server has gone, as on a new computer.
  rmSync(owner, { recursive: true });
  const { status, valid } = await check(taken);
  expect([valid, status.message]).toEqual([true, expect.stringContaining("goes on with them")]);
});

it("shows every connection the home that was set up last, as long as that is there", async () => {
  const latest = join(folder, "latest");
  await run("create_backup_home", { backup_home_path: latest });
  await run("apply_setup", { backup_home_path: latest });
  const shown = async (path: string) =>
    (await run("get_setup_state", { backup_home_path: path })).backup_home_path;
  expect(await shown(home)).toBe(latest);
  expect(await shown(join(folder, "none"))).toBe(latest);
  renameSync(latest, `${latest}.away`);
  expect(await shown(latest)).toBe(latest);
  expect(await shown(home)).toBe(home);
});

it("ends a backup without the client, and starts one that was due when the client has moved", async () => {
  // Half a day from now, so that none falls due by itself.
  const hour = (new Date().getHours() + 12) % 24;
  const everyDay = { ...never, enabled: true, frequency: 1, hour };
  const uuid = await saveJob({ full_schedule: everyDay, inc_schedule: everyDay });
  // The backup waits for this transaction, which goes with the client.
  await root.execute("start transaction");
  await root.execute("update customers set city = 'Here'");
  await run("start_profile_execution", { profile_uuid: uuid, backup_mode: "full" });
  await backend.kill();
  const [data] = readdirSync(join(home, "data"));
  await expect.poll(() => existsSync(join(home, "data", data, "backup.json"))).toBe(true);
  const file = join(home, "ostrabackup/jobs/Daily.json");
  const job = JSON.parse(readFileSync(file, "utf8"));
  const twoDaysAgo = Date.now() - 2 * 86_400_000;
  for (const mode of ["full", "incremental"]) {
    job.scheduled[mode] = { since: twoDaysAgo, handled: twoDaysAgo };
  }
  writeFileSync(file, JSON.stringify(job));

  const moved = join(folder, "client");
  renameSync(backend.folder, moved);
  backend = await BackendClient.start({ folder: moved });
  const status = () => backend.run("gui.tolm.get_status", { backup_home_path: home });
  const runs = async () =>
    (await status()).recent_activity.map((one: Record<string, string>) => [one.title, one.status]);
  const full = ["Full backup", "Completed OK"];
  await expect.poll(runs).toEqual([full, full]);
  const [{ next_full: next }] = (await status()).profiles;
  expect(Date.parse(next.replace(" ", "T"))).toBeGreaterThan(Date.now());

  // Nobody can ask a server that has lost its files, and it has moved once more.
  const [, earlier] = (await status()).recent_activity;
  await backend.close();
  const again = join(folder, "again");
  renameSync(moved, again);
  rmSync(join(again, "engines/ostra/server.db"));
  backend = await BackendClient.start({ folder: again });
  const restoring = { backup_home_path: home, operation_id: "restore-1", force: true };
  const restored = await backend.run("gui.tolm.restore_backup", { ...earlier, ...restoring });
  expect(restored).toMatchObject({ succeeded: true });
  expect(existsSync(moved)).toBe(false);
  root = await connect();
  expect(await root.rows("select count(*) > 0 from customers")).toEqual([[1]]);
});

it("tells a home that is away from one that was never set up", async () => {
  const job = await saveJob();
  const reason = { message: expect.stringContaining("cannot be reached. Connect their disk") };
  const away = `${home}.away`;
  renameSync(home, away);
  await expect(run("get_status")).rejects.toMatchObject(reason);
  const start = { profile_uuid: job, backup_mode: "full" };
  await expect(run("start_profile_execution", start)).rejects.toMatchObject(reason);
  expect(await run("get_setup_state")).toMatchObject({ needs_setup: true });
  const elsewhere = { backup_home_path: join(folder, "other") };
  expect(await run("get_status", elsewhere)).toMatchObject({ configured: false });
  // A disk that is not mounted leaves its folder.
  mkdirSync(home);
  await expect(run("get_status")).rejects.toMatchObject(reason);
  rmSync(home, { recursive: true });
  renameSync(away, home);
  expect(await backUp(job)).toMatchObject({ status: "Completed OK" });
});
