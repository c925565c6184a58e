import { cpSync, mkdtempSync, readdirSync, rmSync, statSync, truncateSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { engine } from "../engines/ostra";
import { BackendClient, TestConnection } from "../testing";
import { Connections } from "./connections";
import { Credentials } from "./credentials";
import { Folders } from "./folders";
import { openStore } from "./store";

const root = mkdtempSync(join(tmpdir(), "ostra-stores-"));
/** The client's folder after two ordinary days. */
const [monday, tuesday] = [join(root, "monday"), join(root, "tuesday")];

const url = "ann@localhost:3306";
const options = { scheme: "ostra", host: "localhost", port: 3306, user: "ann", schema: "mine" };

beforeAll(async () => {
  const first = await BackendClient.start({ folder: tuesday });
  const target = { db_type: "Ostra", options: { ...options, user: "root", schema: "shop" } };
  const admin = await TestConnection.open(first, target, { password: "" });
  await admin.execute("create database mine");
  await admin.execute("create table mine.t (day varchar(10))");
  await admin.execute("insert into mine.t values ('monday')");
  await admin.execute("create user ann identified by 'secret'");
  await admin.execute("grant all on *.* to ann");
  await first.run("gui.dbConnections.set_credential", { url, password: "secret" });
  await first.close();
  cpSync(tuesday, monday, { recursive: true });
  const second = await BackendClient.start({ folder: tuesday });
  const own = await TestConnection.open(second, { db_type: "Ostra", options });
  await own.execute("insert into mine.t values ('tuesday')");
  await second.close();
});

afterAll(() => rmSync(root, { recursive: true }));

/** What a user finds again: connections, the password, and rows of the embedded server. */
function contentOf(folder: string): unknown[] {
  const store = openStore(folder);
  try {
    const credentials = new Credentials(store, folder);
    const folders = new Folders(store);
    const connections = new Connections(store, credentials, (id) => folders.pathOf(id));
    const names = connections.listIn(1).map(({ caption }) => caption);
    const password = credentials.get(1, url);
    return [names.length, password, daysIn(folder)];
  } finally {
    store.close();
  }
}

function daysIn(folder: string): unknown[] {
  const dataFolder = join(folder, "engines/ostra");
  const host = { sessionId: 1, dataFolder, sessions: () => [], kill: () => false };
  const session = engine.open({ options, password: "secret" }, host);
  const days: unknown[] = [];
  try {
    const row = ([day]: unknown[]) => void days.push(day);
    session.execute("select * from t", [], { columns() {}, row, end() {} });
    return days;
  } finally {
    session.close();
  }
}

const damages: ((file: string, name: string) => void)[] = [
  (file) => rmSync(file),
  (file) => truncateSync(file),
  (file) => truncateSync(file, Math.floor(statSync(file).size / 2)),
  (file, name) => cpSync(join(monday, name), file),
];

const all = [3, "secret", ["monday", "tuesday"]];
const withoutPassword = [3, undefined, ["monday", "tuesday"]];

it.each<[string, unknown[]]>([
  [
    "ostrash.sqlite3",
    [/FILE" .* is missing/, /FILE" .* is missing/, /FILE" .* malformed/, [2, ...all.slice(1)]],
  ],
  ["credentials.key", [withoutPassword, withoutPassword, withoutPassword, all]],
  [
    "engines/ostra/server.db",
    [/find file: 'FILE'/, /find file: 'FILE'/, /'FILE: .*malformed/, all],
  ],
  [
    "engines/ostra/mine-",
    [/find file: 'FILE'/, /find file: 'FILE'/, /'FILE: .*malformed/, [3, "secret", ["monday"]]],
  ],
])("starts without %s or says what is wrong with it, and destroys nothing", (start, outcomes) => {
  const folder = join(root, "damaged");
  cpSync(tuesday, folder, { recursive: true });
  const names = readdirSync(tuesday, { recursive: true }) as string[];
  const name = names.find((one) => one.startsWith(start))!;
  const file = join(folder, name);
  const seen = damages.map((damage) => {
    damage(file, name);
    try {
      return contentOf(folder);
    } catch (error) {
      return (error as Error).message.replaceAll(file, "FILE");
    } finally {
      cpSync(join(tuesday, name), file);
    }
  });
  expect(seen).toEqual(
    outcomes.map((one) => (one instanceof RegExp ? expect.stringMatching(one) : one)),
  );
  expect(contentOf(folder)).toEqual(all);
  rmSync(folder, { recursive: true });
});

it("takes an earlier schema that is put back after the client was killed", async () => {
  const folder = join(root, "killed-server");
  cpSync(tuesday, folder, { recursive: true });
  const client = await BackendClient.start({ folder });
  const own = await TestConnection.open(client, { db_type: "Ostra", options });
  await own.execute("insert into mine.t values ('wednesday')");
  const server = join(folder, "engines/ostra");
  const logs = () => readdirSync(server).filter((name) => name.endsWith("-wal"));
  await expect
    .poll(() => logs().filter((name) => statSync(join(server, name)).size > 0))
    .toEqual([]);
  // What a kill of all its processes would leave.
  const left = join(root, "left");
  cpSync(folder, left, { recursive: true });
  await client.close();
  const [mine] = readdirSync(server).filter((name) => /^mine-.*db$/.test(name));
  expect(daysIn(left)).toEqual(["monday", "tuesday", "wednesday"]);
  cpSync(join(monday, "engines/ostra", mine), join(left, "engines/ostra", mine));
  expect(daysIn(left)).toEqual(["monday"]);
});

it("takes an earlier store that is put back after the client was killed", () => {
  const folder = join(root, "killed");
  cpSync(tuesday, folder, { recursive: true });
  const store = openStore(folder);
  store.exec("delete from connections where id > 1; insert into folders (caption) values ('new')");
  cpSync(join(monday, "ostrash.sqlite3"), join(folder, "ostrash.sqlite3"));
  expect(contentOf(folder)).toEqual([2, ...all.slice(1)]);
  store.close();
});
