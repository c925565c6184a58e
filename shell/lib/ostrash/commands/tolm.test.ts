import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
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
  expect(started.recent_activity[0]).toMatchObject({ status: "Running", profile_id: uuid });
  const latest = async () => (await run("get_status")).recent_activity[0];
  await expect.poll(async () => (await latest()).status).not.toBe("Running");
  return latest();
}

const restore = (backup: { activity_id: string }, force = true) =>
  run("restore_backup", { activity_id: backup.activity_id, operation_id: "restore-1", force });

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
  await root.execute("insert into a_b.`select` (id) values (2)");
  const later = await backUp(job, "incremental");
  const rows = "select id, cast(big as char), cast(price as char), t, n, e from a_b.`select`";

  for (const [backup, expected] of [
    [
      later,
      [
        [...values.slice(0, 3), "later", null, ""],
        [2, null, null, null, null, null],
      ],
    ],
    [full, [values]],
  ] as const) {
    await root.execute("drop database a_b");
    await expect(restore(backup)).resolves.toMatchObject({
      succeeded: false,
      message: "The Ostra server is running. Stop it before you restore a backup.",
    });
    await root.execute("shutdown");
    await expect(restore(backup, false)).resolves.toMatchObject({ succeeded: false });
    const { status, ...result } = await restore(backup);
    expect(result).toMatchObject({ succeeded: true });
    expect(status.recent_activity[0]).toMatchObject({ title: "Restore", is_backup: false });
    root = await connect();
    expect(await root.rows(rows)).toEqual(expected);
    expect(await root.rows("select count(*) from shop.customers")).toEqual([[480]]);
  }
});
