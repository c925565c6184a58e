import { existsSync, mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import Database from "better-sqlite3";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient, openSqlite, TestConnection } from "../../testing";

let backend: BackendClient;
beforeAll(async () => {
  backend = await BackendClient.start();
});
afterAll(() => backend.close());

const family = `
  create table parent (id integer primary key, name);
  create table child (parent references parent on delete cascade);
  insert into parent values (1, 'a');
  insert into child values (1);`;

it.each([
  ["keeps rows that refer to replaced ones", "replace into parent values (1, 'b')", [[1]]],
  ["keeps rows that refer to a dropped table", "drop table parent", [[1]]],
])("%s", async (_, statement, rows) => {
  const file = await openSqlite(backend, family);
  await file.execute(statement);
  expect(await file.rows("select * from child")).toEqual(rows);
});

it("lets foreign keys act where the connection asks for them", async () => {
  const file = await openSqlite(backend, family, "foreign_keys = 1");
  await file.execute("delete from parent");
  expect(await file.rows("select * from child")).toEqual([]);
});

it.each([
  ["a view with a text in double quotes", ['create view v as select name = "a" from parent'], "v"],
  [
    "the dump of a full-text table",
    [
      "begin",
      "pragma writable_schema = on",
      `insert into sqlite_schema (type, name, tbl_name, rootpage, sql)
       values ('table', 'notes', 'notes', 0, 'create virtual table notes using fts5(text)')`,
      "create table 'notes_config' (k primary key, v) without rowid",
      "insert into notes_config values ('version', 4)",
      "create table 'notes_data' (id integer primary key, block blob)",
      "insert into notes_data values (1, x'00'), (10, x'00000000000000')",
      "create table 'notes_idx' (segid, term, pgno, primary key (segid, term)) without rowid",
      "create table 'notes_content' (id integer primary key, c0)",
      "create table 'notes_docsize' (id integer primary key, sz blob)",
      "-- as it was\npragma writable_schema = off",
      "commit",
      "insert into notes values ('found')",
    ],
    "notes where notes match 'found'",
  ],
  [
    "a new file beside the opened one",
    ["attach 'n.db' as n", "create table n.t (a)"],
    "n.sqlite_schema",
  ],
  ["a series", [], "generate_series(1, 7, 3) where value regexp '[2-6]'"],
])("takes %s", async (_, statements, from) => {
  const file = await openSqlite(backend, family);
  for (const statement of statements) await file.execute(statement);
  expect(await file.rows(`select count(*) from ${from}`)).toEqual([[1]]);
});

it("writes copies beside the opened file", async () => {
  const file = await openSqlite(backend, family);
  const [[, , path]] = await file.rows("pragma database_list");
  await file.execute("vacuum into 'copy.db'");
  expect(existsSync(join(dirname(String(path)), "copy.db"))).toBe(true);
});

it("finds further files by the user's own folder", async () => {
  const file = await openSqlite(backend);
  const missing = `${homedir()}/no such folder/it's.db`;
  for (const sql of [
    "attach '~/no such folder/it''s.db' as o",
    `vacuum into "~/no such folder/it's.db"`,
  ])
    await expect(file.execute(`-- '~/here'\n${sql}`)).rejects.toThrow(missing);
});

it("says what to do with a file whose log has no place beside it", async () => {
  const path = join(backend.folder, "log.sqlite3");
  const database = new Database(path);
  database.pragma("journal_mode = wal");
  database.close();
  // As on a disk that can only be read.
  mkdirSync(`${path}-wal`);
  const opened = TestConnection.open(backend, { db_type: "Sqlite", options: { db_file: path } });
  await expect(opened).rejects.toThrow("Copy it");
});
