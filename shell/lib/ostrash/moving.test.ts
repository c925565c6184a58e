import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { adminPassword, assistantOf, cloud } from "./migration/testing/assistant";
import { startShopService } from "./rest/testing/shop-service";
import { BackendClient, TestConnection } from "./testing";

let place: string;
let backend: BackendClient;
let root: TestConnection;
let url: string;

const env = cloud({ speed: 50 });

beforeEach(async () => {
  place = mkdtempSync(join(tmpdir(), "ostra-moving-"));
  const folder = join(place, "client");
  ({ backend, root, url } = await startShopService({ folder, env }));
  const view = "CREATE REST VIEW /stock ON SERVICE /api SCHEMA /shop AS shop.stock";
  for (const sql of [
    "create database store",
    "create table store.moves (id int primary key)",
    "create table shop.stock (id int primary key)",
    `${view} AUTHENTICATION NOT REQUIRED`,
    "start transaction",
    "insert into store.moves values (1)",
    "insert into shop.stock values (7)",
    "commit",
  ]) {
    await root.execute(sql);
  }
});
afterEach(async () => {
  await backend.close();
  rmSync(place, { recursive: true });
});

const connect = (host: string, user: string, password: string) =>
  TestConnection.open(
    backend,
    { db_type: "Ostra", options: { scheme: "ostra", host, port: 3306, user } },
    { password },
  );

const tolm = (name: string, args = {}) =>
  root.run(`gui.tolm.${name}`, {
    backup_home_path: join(place, "backups"),
    ostra_user: "ostrabackup@localhost",
    ...args,
  });

async function backUp(job: string): Promise<{ activity_id: string }> {
  const start = { profile_uuid: job, backup_mode: "full" };
  await tolm("start_profile_execution", start);
  const latest = async () => (await tolm("get_status")).recent_activity[0];
  await expect.poll(latest).toMatchObject({ title: "Full backup", status: "Completed OK" });
  return latest();
}

const stockAt = (url: string) =>
  expect
    .poll(async () => (await (await fetch(`${url}/shop/stock`)).json()).items)
    .toMatchObject([{ id: 7 }]);

/** What lies in the object storage can be loaded into a server that does not have it yet. */
async function loadNote(server: TestConnection): Promise<void> {
  const uris = [{ uri: "nimbra://documents@harbour/note.txt" }];
  const options = JSON.stringify({ schema_name: "store", table_name: "notes", uris });
  await server.execute(`call sys.vector_store_load(null, '${options}')`);
  expect(await server.rows("select segment from store.notes")).toEqual([["Hello"]]);
  await server.execute("drop table store.notes");
}

/** As the wizard does. */
async function setUpBackups(): Promise<void> {
  await tolm("create_backup_home");
  await tolm("create_backup_ostra_user");
  expect(await tolm("apply_setup")).toMatchObject({ configured: true, message: "" });
}

it("goes on with services and backups on a new computer, and from there on a new server", async () => {
  await setUpBackups();
  const { profile_template: template } = await tolm("get_status");
  const own = { label: "Daily", destination: join(place, "backups/data"), config_path: null };
  const { profiles } = await tolm("save_profile", { profile: { ...template, ...own } });
  const { uuid: job } = profiles[0];
  const { activity_id } = await backUp(job);
  await stockAt(url);
  await backend.close();

  // The old computer has gone, and nothing of the client but the backups has come along.
  rmSync(join(place, "client"), { recursive: true });
  backend = await BackendClient.start({ folder: join(place, "new"), env });
  root = await connect("localhost", "root", "");
  await setUpBackups();
  const engines = join(backend.folder, "engines");
  const documents = join(engines, "ostra-buckets/harbour/documents");
  mkdirSync(documents, { recursive: true });
  writeFileSync(join(documents, "note.txt"), "Hello");
  await root.execute("shutdown");
  const data = join(engines, "ostra");
  for (const name of readdirSync(data)) rmSync(join(data, name), { recursive: true });
  // Who asks for the server meanwhile, as its pages do, must not get a new one.
  const reason = { message: expect.stringContaining("It was shut down") };
  await expect(connect("localhost", "root", "")).rejects.toMatchObject(reason);
  const restored = await tolm("restore_backup", { activity_id, operation_id: "1" });
  expect(restored).toMatchObject({ succeeded: true });
  root = await connect("localhost", "root", "");
  await stockAt(url);
  await loadNote(root);
  await backUp(job);

  const { ended, open, plan, run } = assistantOf(() => backend);
  await open();
  // The account of the REST services comes along all the same.
  await plan({}, undefined, undefined, undefined, { migrateUsers: false });
  await run("work_start");
  expect(await ended()).toMatchObject({ status: "finished" });
  const target = await connect("127.0.0.2", "admin", adminPassword);
  const [{ host_ctx: copy }] = await target.run("kalo.list.services");
  expect(copy).not.toBe(url);
  await stockAt(copy);
  await loadNote(target);
  expect(await target.rows("select * from store.moves")).toEqual([[1]]);
}, 300_000);
