import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, expect, it } from "vitest";
import { BackendClient, openSqlite } from "./testing";

let backend: BackendClient;
afterEach(() => backend.close());

const signIn = (username: string, password: string) =>
  backend.request({ request: "authenticate", username, password });

it("answers what it cannot read or does not know with an error", async () => {
  backend = await BackendClient.start();
  const count = backend.lines.length;
  backend.write("no JSON");
  backend.write("[1]");
  await expect(backend.run("gui.core.dance")).rejects.toThrow("gui.core.dance");
  await expect(backend.run("gui.users.get_profile")).rejects.toThrow('"profile_id" is missing');
  await expect(backend.request({ request: "dance" })).rejects.toThrow("dance");
  const states = backend.lines.slice(count).map((line) => JSON.parse(line).request_state.type);
  expect(states).toEqual(Array(5).fill("ERROR"));
  const log = readFileSync(join(backend.folder, "ostrash.log"), "utf8");
  expect(log).toContain('gui.users.get_profile failed: The argument "profile_id"');
});

it("answers others while a long text is formatted", async () => {
  backend = await BackendClient.start();
  const row = "(1, 'one')";
  const sql = `insert into t values ${Array(50_000).fill(row).join(",")};`;
  const answers: string[] = [];
  const formatted = backend.run("gui.sqlEditor.reformat", { sql }).then((text) => {
    answers.push("formatted");
    return text;
  });
  await backend.run("gui.users.list_profiles", { user_id: 1 });
  answers.push("listed");
  expect(await formatted).toMatch(/^INSERT INTO t\nVALUES\n/);
  expect(answers).toEqual(["listed", "formatted"]);
});

it("keeps settings that were stored right before it was killed", async () => {
  backend = await BackendClient.start();
  const profile = backend.session.active_profile as { id: number };
  await backend.run("gui.users.update_profile", {
    profile: { ...profile, options: { editor: { font_size: 14 } } },
  });
  await backend.kill();
  backend = await BackendClient.start({ folder: backend.folder });
  expect(backend.session.active_profile).toMatchObject({ options: { editor: { font_size: 14 } } });
});

it("starts without the settings when they are damaged", async () => {
  backend = await BackendClient.start();
  await backend.kill();
  const store = new Database(join(backend.folder, "ostrash.sqlite3"));
  store.exec("update profiles set options = '{ broken'");
  store.close();
  backend = await BackendClient.start({ folder: backend.folder });
  expect(backend.session.active_profile).toMatchObject({ id: 1, options: {} });
  expect(backend.errors).toContain('The options of the profile "Default" cannot be read');
});

it("leaves no statement behind that still writes when it is killed", async () => {
  backend = await BackendClient.start();
  const file = await openSqlite(backend, "create table t (a)");
  const path = String((await file.rows("pragma database_list"))[0][2]);
  await file.run("start_transaction");
  await file.execute("insert into t values (1)");
  const sql = `with recursive n (i) as (select 1 union all select i + 1 from n where i < 5000000000)
    select count(*) from n`;
  file.execute(sql).catch(() => {});
  // Once this is answered, the statement runs.
  await file.execute("select 1", [], "gui.db.execute");
  await backend.kill();
  const other = new Database(path, { timeout: 10_000 });
  other.exec("insert into t values (2)");
  expect(other.prepare("select a from t").pluck().all()).toEqual([2]);
  other.close();
});

it("ends after its sessions, which still write when they close", async () => {
  backend = await BackendClient.start();
  await openSqlite(backend);
  const sessions = String(execFileSync("pgrep", ["-P", String(backend.process.pid)]));
  const isAlive = (id: string) => {
    try {
      return process.kill(Number(id), 0);
    } catch {
      return false;
    }
  };
  const alive = sessions.trim().split("\n").filter(isAlive);
  expect(alive.length).toBeGreaterThanOrEqual(2);
  backend.process.stdin.end();
  await once(backend.process, "exit");
  expect(alive.filter(isAlive)).toEqual([]);
});

it("keeps what belongs to one user from another", async () => {
  backend = await BackendClient.start();
  await backend.run("gui.users.create_user", { username: "ann", password: "pass word" });
  await signIn("ann", "pass word");
  const profile = { id: 1, options: {} };
  await expect(backend.run("gui.users.update_profile", { profile })).rejects.toThrow("no profile");
  const connection = { db_connection_id: 1, profile_id: 2 };
  const get = backend.run("gui.dbConnections.get_db_connection", connection);
  await expect(get).rejects.toThrow("no connection");
});

it("lets the local user in without a password only when it runs for that user", async () => {
  backend = await BackendClient.start();
  const [reply] = await signIn("LocalAdministrator", "");
  expect(reply.active_profile).toMatchObject({ id: 1, user_id: 1 });
  await expect(signIn("LocalAdministrator", "guess")).rejects.toThrow("Incorrect login");
  await backend.run("gui.users.create_user", { username: "ann", password: "pass word" });
  await backend.kill();

  backend = await BackendClient.start({ folder: backend.folder, words: ["--require-login"] });
  expect(backend.session).toMatchObject({ local_user_mode: false, active_profile: null });
  await expect(backend.run("gui.users.list_users")).rejects.toThrow("Sign in");
  await expect(signIn("LocalAdministrator", "")).rejects.toThrow("Incorrect login");
  await expect(signIn("nobody", "")).rejects.toThrow("Incorrect login");
  await signIn("ann", "pass word");
  const uuid = String(backend.session.session_uuid);
  await backend.kill();

  const words = ["--require-login", `--session-uuid=${uuid}`];
  backend = await BackendClient.start({ folder: backend.folder, words });
  expect(backend.session).toMatchObject({
    session_uuid: uuid,
    request_state: { msg: "Session recovered" },
    active_profile: { user_id: 2 },
  });
});
