import { beforeAll, expect, it } from "vitest";
import { type ConnectionDetails, DBType } from "../base";
import { requisitions } from "./requisition-hub";
import { ShellInterface, ShellInterfaceSqlEditor } from "./shell";
import { connectTestBackend } from "./testing/connect-test-backend";

let folder: string;
const sessions: unknown[] = [];

beforeAll(async () => {
  requisitions.register("webSessionStarted", (session) => sessions.push(session) > 0);
  folder = (await connectTestBackend()).folder;
});

it("hears of its session, and of the backend", async () => {
  expect(sessions).toMatchObject([{ localUserMode: true, activeProfile: { id: 1 } }]);
  const { major, minor } = await ShellInterface.core.backendInformation;
  expect(major * 100 + minor).toBeGreaterThanOrEqual(801);
});

it("stores a connection with the user's own names, opens it and reads exact rows", async () => {
  const { core, dbConnections } = ShellInterface;
  const dbFile = `${folder}/shop.sqlite3`;
  if (!(await core.validatePath(dbFile))) await core.createDatabaseFile(dbFile);
  const connection = {
    dbType: DBType.Sqlite,
    caption: "Shop",
    description: "",
    options: { dbFile },
    tags: ["Prod_EU", "my_tag"],
  } as ConnectionDetails;
  const [id] = await dbConnections.addDbConnection(1, connection);
  expect(await dbConnections.getDbConnection(id, 1)).toMatchObject(connection);

  const editor = new ShellInterfaceSqlEditor();
  await editor.startSession("test");
  await editor.openConnection(id);
  await editor.execute("create table item_list (my_id integer, data blob)");
  await editor.execute("insert into item_list values (?, x'00ff')", ["9007199254740993"]);
  expect(await editor.execute("select * from item_list")).toMatchObject({
    columns: [{ name: "my_id" }, { name: "data" }],
    rows: [[9007199254740993n, { $bytes: "AP8=" }]],
    totalRowCount: 1,
  });
  expect(await editor.getSchemaObjectNames("main", "Table")).toEqual(["item_list"]);
  await expect(editor.execute("select * from nowhere")).rejects.toThrow(/nowhere/);
  await editor.closeSession();
});
