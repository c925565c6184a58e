import { beforeEach, expect, it } from "vitest";
import { type ConnectionDetails, DBType, errorText, setUi, type UiLayer, ui } from "../../../base";
import { ShellInterface } from "../../../messaging";
import { moveEntry } from "../home/folder-moves";
import { ConnectionProcessor } from "../storing/connection-processor";
import { signIn } from "../testing/sign-in";
import { isGroup } from "./catalogue-entries";
import { ConnectionDataModel } from "./connection-data-model";

let folder: string;
let model: ConnectionDataModel;
let changes: string[];
let password: string | undefined;

beforeEach(async () => {
  password = undefined;
  const silent = async () => undefined;
  const requestPassword = async () => password;
  setUi({ ...ui, requestPassword, showWarningMessage: silent } as UiLayer);
  folder = await signIn();
  model = new ConnectionDataModel();
  await model.initialize();
  changes = [];
  model.subscribe((notice) => {
    changes.push(...notice.map(({ action, entry }) => `${action} ${entry?.caption}`));
  });
});

const record = (caption: string, folderPath = "/"): ConnectionDetails => ({
  id: 0,
  index: -1,
  dbType: DBType.Sqlite,
  caption,
  description: "",
  options: { dbFile: `${folder}/${caption}.sqlite3` },
  folderPath,
});

async function add(caption: string, folderPath?: string) {
  const entry = model.createConnectionEntry(record(caption, folderPath));
  await ConnectionProcessor.addConnection(entry, model);
  return entry;
}

it("keeps entries when a folder is loaded again", async () => {
  const shop = await add("Shop", "/A/B");
  expect(changes).toEqual(["update Sample Shop", "add A", "add B", "add Shop"]);
  expect(shop.details.folderPath).toBe("/A/B");

  // Another window changes the catalogue.
  const { dbConnections } = ShellInterface;
  const outer = await model.groupFromPath("/A");
  await dbConnections.addFolderPath(1, "C", outer.folderPath.id);
  await dbConnections.updateDbConnection(1, { ...shop.details, caption: "Store" });
  changes = [];
  await outer.refresh();
  const [inner] = outer.entries.filter(isGroup);
  await inner.refresh();
  expect(inner.entries).toEqual([shop]);
  expect(changes).toEqual(["update B", "add C", "update Store"]);

  await dbConnections.renameFolderPath(outer.folderPath.id, "D");
  await model.reloadConnections();
  expect(shop.details.folderPath).toBe("/D/B");
});

it("finds folders that were not loaded instead of making them again", async () => {
  await add("Shop", "/A/B");
  const fresh = new ConnectionDataModel();
  const paths = await Promise.all(["/A/B", "/A/B/", "/A"].map((path) => fresh.groupFromPath(path)));
  expect(paths.map(({ caption }) => caption)).toEqual(["B", "B", "A"]);
  expect((await fresh.groupList()).map(({ caption }) => caption)).toEqual(["A", "B"]);
  expect((await fresh.connectionList("/A")).map(({ caption }) => caption)).toEqual(["Shop"]);

  expect(await fresh.findConnectionEntryById(1, "/Gone/Too")).toBeUndefined();
  expect(await fresh.groupList()).toHaveLength(2);
});

it("collects everything, also while a folder is still being loaded", async () => {
  const shop = await add("Shop", "/A");
  const fresh = new ConnectionDataModel();
  const lists = await Promise.all([fresh.connectionList(), fresh.connectionList()]);
  for (const list of lists) {
    expect(list.map(({ caption }) => caption)).toEqual(["Shop", "Sample Shop"]);
  }
  expect(await fresh.findConnectionEntryById(shop.details.id)).toBe(lists[0][0]);
});

it("keeps the record of a connection that moves, since open pages follow it", async () => {
  const { details } = await add("Shop", "/A");
  const change = async (changed: Partial<ConnectionDetails>) => {
    const entry = (await model.findConnectionEntryById(details.id))!;
    await ConnectionProcessor.updateConnection(entry, { ...entry.details, ...changed }, model);
  };
  await change({ folderPath: "/B" });
  await change({ caption: "Store" });
  expect(details).toMatchObject({ caption: "Store", folderPath: "/B" });

  const [a, b] = await Promise.all(["/A", "/B"].map((path) => model.groupFromPath(path)));
  await moveEntry(b, a, model);
  await change({ caption: "Shop" });
  expect(details).toMatchObject({ caption: "Shop", folderPath: "/A/B" });
  expect((await model.groupList()).map(({ caption }) => caption)).toEqual(["A", "B"]);
});

it("deletes an empty folder only", async () => {
  const shop = await add("Shop", "/A");
  const group = await model.groupFromPath("/A");
  await expect(model.dropItem(group)).rejects.toThrow(
    "Cannot drop a connection group, which is not empty.",
  );
  changes = [];
  for (const entry of [shop, group]) {
    await model.dropItem(entry);
    await model.removeEntry(entry);
  }
  expect(changes).toEqual(["remove Shop", "remove A"]);
  await model.reloadConnections();
  expect(model.roots.map(({ caption }) => caption)).toEqual(["Sample Shop"]);
});

it("opens a file, and keeps its tables when their list is loaded again", async () => {
  const entry = await add("Shop");
  expect(await entry.initialize()).toBe(true);
  const run = (sql: string) => entry.backend.execute(sql);
  await run("create table goods (id integer primary key, name text not null, price real)");
  await run("create table notes (text)");
  const { tables } = entry.schemaEntries[0];
  await tables.refresh();
  const [goods] = tables.members;
  expect(tables.members.map(({ caption }) => caption)).toEqual(["goods", "notes"]);

  const [columns] = goods.getChildren!();
  await columns.refresh!();
  expect(columns.getChildren!()).toMatchObject([
    { caption: "id", inPK: true },
    { caption: "name", nullable: false },
    { caption: "price", nullable: true },
  ]);

  await run("create table articles (id)");
  await run("drop table notes");
  changes = [];
  await tables.refresh();
  expect(tables.members.map(({ caption }) => caption)).toEqual(["articles", "goods"]);
  expect(tables.members[1]).toBe(goods);
  expect(changes).toEqual(["remove notes"]);

  await entry.refresh();
  expect(entry.schemaEntries[0].tables).toBe(tables);
  await entry.close();
  expect(entry).toMatchObject({ open: false, schemaEntries: [], state: { initialized: false } });
});

it.each([
  ["an Ostra server", true, "shop", ["note", "bin_index", "bin_key", "bin_check"]],
  ["an SQLite file", false, "main", ["note", "bin_index", undefined, "bin_check"]],
])("drops what belongs to a table of %s", async (_, isServer, schemaName, doomed) => {
  const entry = isServer ? (await model.connectionList())[0] : await add("Shop");
  await entry.initialize();
  const run = (sql: string) => entry.backend.execute(sql);
  await run(`create table ${schemaName}.bins (id integer primary key)`);
  await run(`create table ${schemaName}.goods (id integer primary key, note integer, bin integer,
    constraint bin_key foreign key (bin) references bins (id))`);
  await run(
    isServer
      ? "create index bin_index on shop.goods (id, bin)"
      : "create index bin_index on goods (id, bin)",
  );
  await run(`create trigger ${schemaName}.bin_check after insert on goods for each row
    begin delete from bins where id < 0; end`);

  const schema = entry.schemaEntries.find(({ caption }) => caption === schemaName)!;
  await schema.tables.refresh();
  const goods = schema.tables.members.find(({ caption }) => caption === "goods")!;
  for (const [index, group] of goods.getChildren!().entries()) {
    if (!doomed[index]) continue;
    const captions = () => group.getChildren!().map(({ caption }) => caption);
    await group.refresh!();
    expect(captions()).toContain(doomed[index]);
    await model.dropItem(group.getChildren!()[captions().indexOf(doomed[index])]);
    await group.refresh!();
    expect(captions()).not.toContain(doomed[index]);
  }

  await entry.close();
  await expect(model.dropItem(goods)).rejects.toThrow("The connection of goods is not open.");
});

it("closes the session when the user doesn't give the password", async () => {
  const options = { host: "localhost", port: 3306, user: "nobody" };
  const details = { ...record("Locked"), dbType: DBType.Ostra, options };
  const entry = model.createConnectionEntry(details);
  await ConnectionProcessor.addConnection(entry, model);
  expect(await entry.initialize()).toBe(false);
  expect(entry.backend.hasSession).toBe(false);

  password = "wrong";
  const failure = await entry.initialize().catch((error) => error);
  expect(errorText(failure)).toMatch(/^The connection could not be opened:\nAccess denied/);
  expect(entry.backend.hasSession).toBe(false);
});

it("replaces the name of a routine in the server's own statement", async () => {
  const [sample] = await model.connectionList();
  await sample.initialize();
  await sample.backend.execute("create procedure shop.copy_me() select 'procedure `copy_me`'");
  const schema = sample.schemaEntries.find(({ caption }) => caption === "shop")!;
  await schema.procedures.refresh();
  const routine = schema.procedures.members.find(({ caption }) => caption === "copy_me")!;
  const script = await model.getCreateSqlScript(routine, true, true, false, true);
  expect(script).toMatch(/^DELIMITER %%\nDROP PROCEDURE IF EXISTS `shop`.`copy_me`%%\nCREATE /);
  expect(script).toMatch(/PROCEDURE `shop`.`copy_me`\(\)\s+select 'procedure `copy_me`'%%\n/);
  await sample.close();
});
