import { readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { awkwardContent, awkwardTable } from "../../../../protocol/testing/awkward-literals";
import { BackendClient, TestConnection } from "../testing";
import { adminPassword, assistantOf, cloud } from "./testing/assistant";

let backend: BackendClient;
let source: TestConnection;

const password = adminPassword;
const { run, submit, settle, open, plan, ended } = assistantOf(() => backend);

beforeEach(async () => {
  backend = await BackendClient.start({ env: cloud({ speed: 50 }) });
  source = await connect("localhost", "root", "");
});
afterEach(() => backend.close());

const connect = (host: string, user: string, password: string) =>
  TestConnection.open(
    backend,
    { db_type: "Ostra", options: { host, port: 3306, user } },
    { password },
  );

it("copies what was chosen to a second server, and nothing else", async () => {
  await source.execute("create database `odd ``name`");
  for (const sql of awkwardTable("`odd ``name`.kinds")) await source.execute(sql);
  await source.execute("create table shop.secret_notes (note text)");
  await source.execute("insert into shop.secret_notes values ('nobody may see this')");
  await source.execute("create database other");
  await source.execute("create user 'clerk'@'%' identified by 'Clerk-1234'");
  await source.execute("grant select on shop.* to 'clerk'@'%'");
  await source.execute("grant select on other.* to 'clerk'@'%'");
  await open();
  await plan({ schemas: ["`other`"], tables: ["`shop`.secret_notes"] });
  const started = await run("work_start");
  expect(started.status).toBe("in_progress");
  const work = await ended();
  expect(work).toMatchObject({ status: "finished", summary: { dbSystemIP: "127.0.0.2" } });

  const target = await connect("127.0.0.2", "admin", password);
  const kinds = awkwardContent("`odd ``name`.kinds");
  expect(await target.rows(kinds)).toEqual(await source.rows(kinds));
  const names = "select schema_name from information_schema.schemata order by 1";
  expect((await target.rows(names)).flat()).not.toContain("other");
  const orders = "select count(*), sum(total) from shop.order_overview";
  expect(await target.rows(orders)).toEqual(await source.rows(orders));
  await expect(target.execute("select * from shop.secret_notes")).rejects.toThrow();

  const clerk = await connect("127.0.0.2", "clerk", "Clerk-1234");
  expect(await clerk.rows("select count(*) from shop.customers")).toHaveLength(1);
  const { data } = await run("fetch_logs", { sub_step_id: 3020 });
  expect(data).toContain(`WARNING: 'clerk'@'%' loses its rights to "other"`);
  // The two servers don't see each other's sessions.
  expect(await clerk.rows("show processlist")).toHaveLength(2);
});

it("finds what needs something that is left out, before the work and once more while it runs", async () => {
  await source.execute("create table shop.codes (code int not null unique)");
  await source.execute(
    "create table shop.uses (id int primary key, code int, foreign key (code) references codes (code))",
  );
  await source.execute("create view shop.`<b>` as select * from shop.uses");
  const find = async (tables: string[], resolution?: string, users: string[] = []) => {
    await open();
    return plan({ tables, users }, resolution);
  };
  expect(await find(["`shop`.customers"])).toMatchObject({
    missing_parents: ["table:shop.orders", "table:shop.order_items"],
    missing_parts: ["view:shop.order_overview"],
  });
  expect((await find(["`shop`.price_changes"])).missing_parts).toEqual([
    "trigger:shop.keep_old_price",
  ]);
  expect((await find([], undefined, ["root@localhost"])).missing_definers).toEqual([
    "view:shop.<b>",
    "view:shop.order_overview",
  ]);
  // Here the user leaves out what an earlier check has found.
  expect(await find([], "EXCLUDE_OBJECT")).toEqual({
    no_primary_key: ["table:shop.codes"],
    missing_parents: ["table:shop.uses"],
    missing_parts: ["view:shop.<b>"],
  });
  const { description } = (await submit(1030)).data.issues.at(-1);
  expect(description).toContain("<li>shop.&#60;b&#62;: ");

  await source.execute("create view shop.late as select * from shop.codes");
  await run("work_start");
  const { stages, status } = await ended();
  const { errors } = stages.find((one: { stage: number }) => one.stage === 3010);
  expect([status, ...errors]).toEqual([
    "error",
    expect.stringMatching(/^The view "shop.late" needs something that is left out/),
  ]);
});

it("copies a view that has become useless at the source since the checks", async () => {
  await source.execute("create view shop.stale as select colors from shop.products");
  await open();
  await plan({ tables: ["`shop`.price_changes"] }, "EXCLUDE_OBJECT");
  await source.execute("alter table shop.products rename column colors to shades");
  await run("work_start");
  expect(await ended()).toMatchObject({ status: "finished" });
  const { data } = await run("fetch_logs", { sub_step_id: 3010 });
  expect(data).toContain('WARNING: The view "shop.stale" cannot be used');
});

it("checks again before it leaves out what may have been mended meanwhile, and asks about news alone", async () => {
  await source.execute("create view shop.changes as select * from shop.price_changes");
  await open();
  await settle(1010, { sourceUri: "root@localhost:3306", password: "" });
  await settle(1020, { type: "cold", connectivity: "" });
  const { values } = await submit(1021);
  const tables = { include: [], exclude: ["`shop`.price_changes"] };
  await settle(1021, { ...values, filter: { ...values.filter, tables } });
  await submit(1030, { runChecks: true });
  const isDone = { data: { check_status: "DONE" } };
  await expect.poll(() => submit(1030)).toMatchObject(isDone);
  await source.execute("drop trigger shop.keep_old_price");
  await submit(1030, { runChecks: true, issueResolution: { missing_parts: "EXCLUDE_OBJECT" } });
  const issues = [{ objects: ["view:shop.changes"] }];
  const isMended = { status: "READY_TO_COMMIT", data: { issues } };
  await expect.poll(() => submit(1030)).toMatchObject(isMended);
});

it("says why the checks have failed", async () => {
  const engine = join(backend.folder, "engines/ostra");
  await source.execute("create database damaged");
  const file = readdirSync(engine).find((name) => /^damaged.*\.db$/.test(name))!;
  await open();
  await settle(1010, { sourceUri: "root@localhost:3306", password: "" });
  await settle(1020, { type: "cold", connectivity: "" });
  await settle(1021, (await submit(1021)).values);
  writeFileSync(join(engine, file), "no database".repeat(1000));
  await submit(1030, { runChecks: true });
  const checks = () => submit(1030);
  await expect.poll(checks).toMatchObject({ data: { check_status: "ERROR" } });
  expect((await checks()).errors).toMatchObject([{ message: "file is not a database" }]);
});

it("copies nothing that the source's account cannot see", async () => {
  for (const sql of [
    "create database secret",
    "create table secret.salaries (id int primary key)",
    "create user reader identified by 'Reader-1234'",
    "create user admin identified by 'Admin-1234'",
    "grant select on shop.customers to reader",
  ]) {
    await source.execute(sql);
  }
  await open();
  await plan({}, undefined, ["reader", "Reader-1234"]);
  await run("work_start");
  expect(await ended()).toMatchObject({ status: "finished" });
  const target = await connect("127.0.0.2", "admin", password);
  const tables = `select table_schema, table_name from information_schema.tables
    where table_schema not in ('information_schema', 'ostra', 'performance_schema', 'sys', 'ostra_tasks')`;
  expect(await target.rows(tables)).toEqual([["shop", "customers"]]);
  expect(await target.rows("select user from ostra.user")).toEqual([["admin"]]);
  expect(await target.rows("select count(*) from shop.customers")).toEqual(
    await source.rows("select count(*) from shop.customers"),
  );
});

it("goes on where it was stopped, also after the backend was killed", async () => {
  await backend.close();
  // So slow that the work still goes on after all that is asked meanwhile.
  backend = await BackendClient.start({ env: cloud({ speed: 0.5 }) });
  const { folder } = backend;
  const { id } = await open();
  await plan();
  const hasFinished = (stage: number) =>
    expect
      .poll(async () => {
        const { stages } = await run("work_status");
        return stages.find((one: { stage: number }) => one.stage === stage).status;
      })
      .toBe("finished");

  const other = await BackendClient.start({ folder });
  await other.run("gui.migration.open_project", { id });
  const statusThere = async () => (await other.run("gui.migration.work_status")).status;
  expect(await statusThere()).toBe("not_started");
  await run("work_start");
  await hasFinished(2010);
  expect(await statusThere()).toBe("in_progress");
  await other.kill();
  await expect(submit(1020, { type: "cold" })).rejects.toThrow("The migration is running.");
  await expect(run("close_project", { id })).rejects.toThrow('"Shop" is running');
  await run("work_abort");
  const stage = expect.objectContaining({ status: "aborted", message: "Stopped." });
  const stopped = { status: "aborted", stages: expect.arrayContaining([stage]) };
  expect(await run("work_status")).toMatchObject(stopped);
  await run("work_start");
  await hasFinished(2050);
  await backend.kill();

  backend = await BackendClient.start({ folder, env: cloud({ speed: 50 }) });
  expect(await run("open_project", { id: "" })).toMatchObject({ id });
  await run("open_project", { id });
  expect(await run("work_status")).toMatchObject(stopped);
  await expect(run("work_start")).rejects.toThrow("Source Database, Target Options");
  await settle(1010, { sourceUri: "root@localhost:3306", password: "" });
  await settle(1050, { database: { adminPassword: password, adminPasswordConfirm: password } });
  await run("work_start");
  expect(await ended()).toMatchObject({ status: "finished" });
  const { data } = await run("fetch_logs", { sub_step_id: 2010 });
  expect(data.match(/Made the network/g)).toHaveLength(1);
  await run("close_project", { id });
  expect(await run("open_project", { id: "" })).toMatchObject({ id: "" });
});

it("says that its disk is away, and goes on once it is back", async () => {
  await backend.close();
  backend = await BackendClient.start({ env: cloud({ speed: 5 }) });
  const { id } = await open();
  const folder = join(backend.folder, "plugin_data/gui_plugin/migration", id);
  const whileAway = async (act: () => Promise<void>) => {
    renameSync(folder, `${folder}.away`);
    await act();
    renameSync(`${folder}.away`, folder);
  };
  const reason = expect.stringContaining("There is no such file or folder");
  const signIn = () => submit(1010, { sourceUri: "root@localhost:3306", password: "" });
  await signIn();
  await whileAway(async () => {
    const committed = run("plan_commit", { sub_step_id: 1010 });
    await expect(committed).rejects.toMatchObject({ message: reason });
  });
  expect(await signIn()).toMatchObject({ status: "READY_TO_COMMIT" });
  await plan();
  await run("work_start");
  await whileAway(async () => {
    const stage = expect.objectContaining({ status: "error", errors: [reason] });
    const failed = { status: "error", stages: expect.arrayContaining([stage]) };
    expect(await ended()).toMatchObject(failed);
  });
  await run("work_start");
  expect(await ended()).toMatchObject({ status: "finished" });
});

it("lets changes follow until the window closes, and then opens the new server for writing", async () => {
  await source.execute("create user 'leaver'@'%' identified by 'Leaver-1234'");
  const { id } = await open();
  expect(await submit(1020, { type: "hot", connectivity: "" })).toMatchObject({
    status: "IN_PROGRESS",
    errors: [{ type: "BadUserInput", info: { input: "connectivity" } }],
  });
  await plan({}, undefined, undefined, { type: "hot", connectivity: "site-to-site" });
  await run("work_start");
  await expect.poll(async () => (await run("work_status")).status).toBe("ready");
  const target = await connect("127.0.0.2", "admin", password);
  const names = () => target.rows("select first_name from shop.customers where id = 1");
  const schemas = () => target.rows("show databases like 'later'");
  await source.execute("update shop.customers set first_name = 'Changed' where id = 1");
  await source.execute("create database later");
  await source.execute("create user 'clerk'@'%' identified by 'Clerk-1234'");
  await source.execute("grant select on later.* to 'clerk'@'%'");
  await source.execute("create user 'admin'@'%' identified by 'Other-1234'");
  await source.execute("drop user 'leaver'@'%'");
  const users = () => target.rows("select user from ostra.user order by 1");
  await expect.poll(users).toEqual([["admin"], ["clerk"], ["root"]]);
  const clerk = await connect("127.0.0.2", "clerk", "Clerk-1234");
  await expect
    .poll(() => clerk.rows("show grants"))
    .toContainEqual(["GRANT SELECT ON `later`.* TO `clerk`@`%`"]);
  await expect.poll(names).toEqual([["Changed"]]);
  await expect.poll(schemas).toEqual([["later"]]);
  const write = () => target.execute("update shop.customers set first_name = 'New' where id = 1");
  await expect(write()).rejects.toThrow(/read.only/i);
  await source.execute("update shop.customers set last_name = 'Last' where id = 1");
  await run("close_project", { id });
  await write();
  const whole = "select first_name, last_name from shop.customers where id = 1";
  expect(await target.rows(whole)).toEqual([["New", "Last"]]);
});

it("brings the last changes also when a log-out ends everything while the window closes", async () => {
  const { id } = await open();
  await plan({}, undefined, undefined, { type: "hot", connectivity: "site-to-site" });
  await run("work_start");
  await expect.poll(async () => (await run("work_status")).status).toBe("ready");
  await source.execute("update shop.customers set last_name = 'Last' where id = 1");
  void run("close_project", { id });
  // Its answer tells that the one before has arrived, too.
  await run("list_projects");
  await backend.kill("SIGTERM", "SIGHUP", "SIGTERM");

  backend = await BackendClient.start({ folder: backend.folder });
  const target = await connect("127.0.0.2", "admin", password);
  await target.execute("update shop.customers set first_name = 'New' where id = 1");
  const whole = "select first_name, last_name from shop.customers where id = 1";
  expect(await target.rows(whole)).toEqual([["New", "Last"]]);
});

it("tells when the last changes have not arrived, and brings them when it is started again", async () => {
  await source.execute("create table shop.hidden (id int primary key)");
  const { id } = await open();
  await plan({ tables: ["`shop`.hidden"] }, undefined, undefined, {
    type: "hot",
    connectivity: "site-to-site",
  });
  await run("work_start");
  await expect.poll(async () => (await run("work_status")).status).toBe("ready");
  await source.execute(
    "create table shop.child (id int primary key, foreign key (id) references hidden (id))",
  );
  await source.execute("update shop.customers set first_name = 'Last' where id = 1");
  await expect(run("close_project", { id })).rejects.toThrow("The last changes have not arrived");
  await run("open_project", { id });
  expect(await run("work_status")).toMatchObject({ status: "error" });

  // What is copied anew is all of one moment, whatever an earlier copy has brought.
  await source.execute("drop table shop.child");
  await source.execute("create user 'late'@'%' identified by 'Late-1234'");
  await run("work_clean", { options: { delete_bucket: true, delete_jump_host: false } });
  await run("work_start");
  await expect.poll(async () => (await run("work_status")).status).toBe("ready");
  await run("close_project", { id });
  const target = await connect("127.0.0.2", "admin", password);
  const name = "select first_name from shop.customers where id = 1";
  expect(await target.rows(name)).toEqual([["Last"]]);
});

it("leaves a server alone that is not its own", async () => {
  const { id } = await open();
  await plan();
  await run("work_start");
  await ended();
  await backend.kill();
  // As in a project that was taken over from another computer, where it had a server of that address.
  const { folder } = backend;
  const file = join(folder, "plugin_data/gui_plugin/migration", id, "work.json");
  const work = JSON.parse(readFileSync(file, "utf8"));
  work.made.serverKey = "of another server";
  writeFileSync(file, JSON.stringify({ ...work, status: "aborted" }));

  backend = await BackendClient.start({ folder, env: cloud({ speed: 50 }) });
  await run("open_project", { id });
  await settle(1010, { sourceUri: "root@localhost:3306", password: "" });
  await settle(1050, { database: { adminPassword: password, adminPasswordConfirm: password } });
  await run("work_start");
  expect((await ended()).summary).toMatchObject({ dbSystemIP: "127.0.0.3" });
  const other = await connect("127.0.0.2", "admin", password);
  expect(await other.rows("select count(*) from shop.products")).toEqual([[40]]);
});
