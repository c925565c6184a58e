import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient } from "../testing";

let backend: BackendClient;
beforeAll(async () => {
  backend = await BackendClient.start();
});
afterAll(() => backend.close());

const family = (name: string, args = {}, options = {}) =>
  backend.run(`gui.dbConnections.${name}`, { profile_id: 1, ...args }, options);

const connection = {
  db_type: "Sqlite",
  caption: "Shop",
  description: "",
  options: { db_file: "/no/such/file", "ssl-mode": "DISABLED" },
  settings: {},
  tags: null,
};

it("keeps connections, folders and tags through a crash", async () => {
  const folder = await family("add_folder_path", { caption: "Work", parent_folder_id: 1 });
  const [id] = await family("add_db_connection", { connection, folder_path_id: folder.id });
  await family("update_connection_tags", { tags: { "My tag": "#ff2d55" } });
  await backend.kill();
  backend = await BackendClient.start({ folder: backend.folder });
  expect(await family("get_db_connection", { db_connection_id: id })).toMatchObject({
    ...connection,
    id,
    folder_path: "/Work",
  });
  expect(await family("list_connection_tags")).toEqual({ "My tag": "#ff2d55" });
});

it("moves connections and folders, but no folder into itself", async () => {
  const outer = await family("add_folder_path", { caption: "Outer", parent_folder_id: 1 });
  const inner = await family("add_folder_path", { caption: "Inner", parent_folder_id: outer.id });
  const [id] = await family("add_db_connection", { connection, folder_path_id: 1 });
  await family("update_db_connection", {
    connection_id: id,
    connection: { ...connection, caption: "Moved" },
    folder_path_id: inner.id,
  });
  await expect(
    family("move_folder", { folder_path_id: outer.id, new_parent_folder_id: inner.id }),
  ).rejects.toThrow("into itself");
  await expect(family("remove_folder_path", { folder_path_id: inner.id })).rejects.toThrow("empty");
  await family("move_folder", { folder_path_id: inner.id, new_parent_folder_id: 1 });
  expect(await family("list_all", { folder_id: inner.id })).toMatchObject([
    { type: "connection", id, caption: "Moved", folder_path: "/Inner" },
  ]);
});

it("stores passwords only encrypted, under a key that only the user can read", async () => {
  const password = "s3cret-in-the-clear";
  await family("set_credential", { url: "me@localhost:3306", password });
  expect(await family("list_credentials")).toContain("me@localhost:3306");
  expect(statSync(join(backend.folder, "credentials.key")).mode & 0o077).toBe(0);
  for (const file of readdirSync(backend.folder).filter((name) => name.includes("."))) {
    expect(readFileSync(join(backend.folder, file)).includes(password)).toBe(false);
  }
  expect(backend.errors).toBe("");
});

it("stores passwords again after a crash has left half a key", async () => {
  await backend.kill();
  writeFileSync(join(backend.folder, "credentials.key"), "half");
  backend = await BackendClient.start({ folder: backend.folder });
  await family("set_credential", { url: "me@localhost:3306", password: "new" });
});

it.each([
  ["a file that is gone", "no database file", () => {}],
  [
    "a file that is no database",
    "not a database",
    (file: string) => writeFileSync(file, "x".repeat(4096)),
  ],
])("says why it cannot open %s", async (_, message, prepare) => {
  const file = join(backend.folder, "bad file");
  prepare(file);
  const test = { connection: { ...connection, options: { db_file: file } } };
  await expect(family("test_connection", test)).rejects.toThrow(message);
});

it("keeps no secret of a record in the clear, and a password as long as a connection uses it", async () => {
  const record = (caption: string, options = {}) => ({
    ...connection,
    db_type: "Ostra",
    caption,
    options: { host: "db", port: 3307, user: "kim", ...options },
  });
  const secrets = {
    password: "cl3ar",
    "extra-options": { "api-key": "al5o", My_Secret: "" },
    ssh: "j:tunn3l@s:22",
  };
  const [first] = await family("add_db_connection", { connection: record("One", secrets) });
  const [second] = await family("add_db_connection", { connection: record("Two") });
  expect(await family("get_db_connection", { db_connection_id: first })).toMatchObject({
    options: { user: "kim", "extra-options": secrets["extra-options"], ssh: "j@s:22" },
  });
  const files = readdirSync(backend.folder, { recursive: true, withFileTypes: true })
    .filter((file) => file.isFile())
    .map((file) => readFileSync(join(file.parentPath, file.name), "latin1"));
  for (const secret of ["cl3ar", "al5o", "tunn3l"]) {
    expect(files.filter((text) => text.includes(secret))).toEqual([]);
  }
  const kept = async () =>
    (await family("list_credentials")).filter((url: string) => url.startsWith("kim@db:3307"));
  await family("remove_db_connection", { connection_id: first });
  expect(await kept()).toContain("kim@db:3307");
  await family("remove_db_connection", { connection_id: second });
  expect(await kept()).toEqual([]);
});
