import { existsSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { contentFiles } from "../rest/content-folder";
import { BackendClient, openSqlite, TestConnection } from "../testing";
import { isOwnPlace } from "../user-path";

let backend: BackendClient;
let sqlite: TestConnection;
let server: TestConnection;
let place: string;

beforeAll(async () => {
  backend = await BackendClient.start();
  place = join(backend.folder, "place");
  mkdirSync(place);
  writeFileSync(join(place, "page.html"), "<p>");
  sqlite = await openSqlite(backend);
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "root", schema: "shop" };
  server = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  await server.execute("CONFIGURE REST METADATA");
  await server.execute("CREATE REST SERVICE /api");
});
afterAll(() => backend.close());

/** Runs a statement as a script does, and answers what the user was asked. */
async function asked(connection: TestConnection, sql: string, answer: string) {
  const prompts: unknown[] = [];
  const onPrompt = ({ prompt }: Record<string, unknown>) => {
    prompts.push(prompt);
    return answer;
  };
  const args = { sql, options: { from_script: true } };
  const failure = await connection.run("execute", args, { onPrompt }).then(
    () => undefined,
    (error: Error) => error.message,
  );
  return { prompts, failure };
}

it.each<[engine: "sqlite" | "server", sql: string]>([
  ["sqlite", "ATTACH 'FILE' AS x"],
  ["sqlite", ';/* */ attach--\n database"FILE"as x'],
  ["sqlite", "VACUUM main INTO 'FILE'"],
  ["server", "CREATE REST CONTENT SET /files ON SERVICE /api FROM 'FILE'"],
  ["server", "DUMP REST SERVICE /api AS SCRIPT INCLUDING ALL ENDPOINTS TO 'FILE'"],
  ["server", "LOAD REST PROJECT FROM 'FILE'"],
  ["server", "LOAD REST SERVICE FROM 'FILE'"],
])("a script of %s asks before %s", async (engine, sql) => {
  const file = join(place, "other");
  const connection = engine === "sqlite" ? sqlite : server;
  expect(await asked(connection, sql.replace("FILE", file), "Refuse")).toEqual({
    prompts: [`A script wants to use "${file}". Do you allow that?`],
    failure: `The script may not use "${file}".`,
  });
  expect(existsSync(file)).toBe(false);
});

it.each([
  "ATTACH/**/('FILE') AS x -- */ 'harmless' as",
  "VACUUM INTO ('FILE') -- into 'harmless'",
  "ATTACH 'FI' || 'LE' AS x",
])("a script cannot hide a file: %s", async (sql) => {
  const { failure } = await asked(sqlite, sql.replace("FILE", join(place, "other")), "Allow");
  expect(failure).toBe("A script must write the name of a file as a plain text.");
});

it("asks once for a path, and never for the user's own statements", async () => {
  const attach = `ATTACH '${join(place, "allowed")}' AS x`;
  expect(await asked(sqlite, attach, "Allow")).toMatchObject({ prompts: [expect.anything()] });
  await sqlite.execute("DETACH x");
  expect(await asked(sqlite, attach, "Refuse")).toEqual({ prompts: [], failure: undefined });
  await sqlite.execute(`ATTACH '${join(place, "own")}' AS y`);
});

it("names what a link leads to", async () => {
  const [link, letters] = ["pictures", "letters"].map((name) => join(place, name));
  mkdirSync(letters);
  symlinkSync(letters, link);
  const create = `CREATE REST CONTENT SET /pictures ON SERVICE /api FROM '${link}'`;
  const { prompts } = await asked(server, create, "Refuse");
  expect(prompts).toEqual([`A script wants to use "${letters}". Do you allow that?`]);
});

it.each([
  ["https://outside", 1],
  ["*", 1],
  ["null", 1],
  ["auto", 0],
  ["http://localhost:3000", 0],
])("asks before a script opens a service to pages of %s", async (origin, count) => {
  const options = JSON.stringify({ http: { allowedOrigin: [origin] } });
  const create = `CREATE OR REPLACE REST SERVICE /sent OPTIONS ${options}`;
  expect((await asked(server, create, "Refuse")).prompts).toHaveLength(count);
});

it("hands nobody the client's own files", async () => {
  const store = join(backend.folder, "ostrash.sqlite3");
  const refused = "belongs to the client itself";
  await expect(sqlite.execute(`ATTACH '${store}' AS z`)).rejects.toThrow(refused);
  expect(await sqlite.rows("PRAGMA database_list")).not.toContainEqual([
    expect.anything(),
    "z",
    store,
  ]);
  // Nor is a new database made there, which could not be opened.
  const path = join(backend.folder, "engines/new.db");
  await expect(backend.run("gui.core.create_file", { path })).rejects.toThrow(refused);
  expect(existsSync(path)).toBe(false);
  // Nor does a script write there, whatever the user would answer.
  const copy = `VACUUM INTO '${join(backend.folder, "engines/copy.db")}'`;
  expect(await asked(sqlite, copy, "Allow")).toEqual({
    prompts: [],
    failure: expect.stringContaining(refused),
  });
  const create = "CREATE REST CONTENT SET /own ON SERVICE /api FROM";
  await expect(server.execute(`${create} '${backend.folder}'`)).rejects.toThrow(refused);

  mkdirSync(join(place, "home/client"), { recursive: true });
  writeFileSync(join(place, "home/client/credentials.key"), "secret");
  writeFileSync(join(place, "home/page.html"), "");
  vi.stubEnv("OSTRASH_USER_CONFIG_HOME", join(place, "home/client"));
  expect(contentFiles(join(place, "home")).map(({ path }) => path)).toEqual(["/page.html"]);
  // Around the backend's folder the host keeps texts that nobody has saved yet.
  vi.stubEnv("OSTRASH_CLIENT_FOLDER", join(place, "home"));
  expect(isOwnPlace(join(place, "home/Default/Local Storage"))).toBe(true);
  expect(isOwnPlace(place)).toBe(false);
  expect(contentFiles(place).map(({ path }) => path)).not.toContain("/home/page.html");
  vi.unstubAllEnvs();
});
