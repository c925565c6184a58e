import { execFileSync } from "node:child_process";
import { mkdirSync, renameSync } from "node:fs";
import { request } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient, TestConnection } from "../testing";
import { portDistance } from "./http/lending";
import { tableName } from "./metadata/tables";
import { startShopService } from "./testing/shop-service";

let backend: BackendClient;
let root: TestConnection;
let url: string;

beforeAll(async () => {
  ({ backend, root, url } = await startShopService());
  const place = "ON SERVICE /api SCHEMA /shop AS shop.products";
  await root.execute(`CREATE REST VIEW /closed ${place} AUTHENTICATION REQUIRED`);
  await root.execute(`CREATE REST VIEW /open ${place} AUTHENTICATION NOT REQUIRED`);
});
afterAll(() => backend.close());

/** Sends the beginning of a long body, and never its end. */
function statusOfEndless(path: string): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    const headers = { "Content-Length": 60 << 20, "Content-Type": "application/json" };
    const sent = request(`${url}${path}`, { method: "POST", headers }, (answer) => {
      resolve(answer.statusCode);
      sent.destroy();
    });
    sent.on("error", reject);
    sent.write(`[${"1.10,".repeat(20_000)}`);
  });
}

it.each([
  ["/shop/closed", 401],
  ["/shop/open", 413],
  ["/authentication/login", 413],
])("refuses a long text for %s before it has come", async (path, status) => {
  expect(await statusOfEndless(path)).toBe(status);
});

const processes = () =>
  execFileSync("ps", ["-o", "pid=,args=", "--ppid", String(backend.process.pid)])
    .toString()
    .split("\n")
    .filter((line) => line.includes("--rest-service"))
    .map((line) => Number.parseInt(line, 10));

const serves = () => expect.poll(async () => (await fetch(`${url}/shop/open`)).status).toBe(200);

it("keeps the troubles of the service away from the user's work", async () => {
  const [service] = processes();
  process.kill(service, "SIGSTOP");
  const waiting = fetch(`${url}/shop/open`);
  expect(await root.rows("SELECT 1")).toEqual([[1]]);
  process.kill(service, "SIGCONT");
  expect((await waiting).status).toBe(200);

  process.kill(service, "SIGKILL");
  // The next one ends before it can begin.
  const next = () => processes().find((id) => id !== service);
  await expect.poll(next).toBeDefined();
  process.kill(next()!, "SIGKILL");
  await serves();
  expect(processes()).toHaveLength(1);
});

it("serves again from the start of the client on, before anybody opens a connection", async () => {
  await backend.kill();
  backend = await BackendClient.start({ folder: backend.folder });
  await serves();
});

it.each([
  ["ALTER USER ostra_rest_service@localhost IDENTIFIED BY 'Not-yours-1'", undefined],
  // Nobody knows any more what it was allowed to read.
  [
    "DROP USER ostra_rest_service@localhost",
    "GRANT SELECT ON shop.products TO ostra_rest_service@localhost",
  ],
])("serves again, and no more, as soon as somebody signs in after %s", async (sql, more) => {
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "root" };
  const signIn = () =>
    TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  const before = await signIn();
  const objects = "ostra_rest_service_metadata.db_object";
  await before.execute(`UPDATE ${objects} SET name = 'customers' WHERE request_path = '/closed'`);
  await before.execute(sql);
  const sessions =
    "SELECT id FROM information_schema.processlist WHERE user = 'ostra_rest_service'";
  for (const [id] of await before.rows(sessions)) await before.execute(`KILL ${id}`);
  expect((await fetch(`${url}/shop/open`)).ok).toBe(false);
  const after = await signIn();
  // Waits for what the sign-in has set off.
  await after.run("kalo.status");
  if (more) await after.execute(more);
  await serves();
  const grants = await after.rows("SHOW GRANTS FOR ostra_rest_service@localhost");
  expect(grants.join()).toContain("`products`");
  expect(grants.join()).not.toContain("`customers`");
});

it("stays at the port that exported code names, which may be none that it would choose now", () => {
  expect((Number(new URL(url).port) - 8443) % portDistance).toBe(256);
});

it("leaves a server its address also when a copy of it is there first", async () => {
  const engines = join(backend.folder, "engines");
  // Copies of other tests are at 127.0.0.2, and would have its port.
  const host = "127.0.0.9";
  mkdirSync(join(engines, `ostra-${host}`));
  const options = { scheme: "ostra", host, port: 3306, user: "root" };
  const copy = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  await copy.run("kalo.configure", { enable_kalo: true });
  const service = { url_context_root: "/api", enabled: 1 };
  const { host_ctx: own } = await copy.run("kalo.add.service", service);
  // What follows its source has the notes of that one.
  await copy.execute(`UPDATE ${tableName("config")} SET port = ${new URL(url).port}`);
  await backend.kill();
  renameSync(join(engines, "ostra"), join(backend.folder, "away"));
  backend = await BackendClient.start({ folder: backend.folder });
  const answers = async (address: string) =>
    (await fetch(`${address}/authentication/status`).catch(() => undefined))?.status;
  await expect.poll(() => answers(own)).toBe(200);
  expect(await answers(url)).toBeUndefined();
});
