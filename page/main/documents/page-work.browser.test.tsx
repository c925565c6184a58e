import { afterEach, expect, it, vi } from "vitest";
import { DBType, errorText, QueryType, setUi, ui } from "../../base";
import { ShellInterface, webSession } from "../../messaging";
import { CompletionKind } from "../../parsing/common/service-enums";
import { signIn } from "../connections/testing/sign-in";
import { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { dropObject } from "../connections/tree/object-scripts";
import { symbolsOf } from "../editor/symbols/dynamic-symbol-table";
import { openConnection } from "../workspaces/testing/open-connection";
import { PageWork, readNames } from "./page-work";

let connection: ConnectionEntryImpl;
let work: PageWork;
const page = { caption: "Shop" };

async function open(dbType: DBType): Promise<void> {
  connection = await openConnection(dbType);
  work = new PageWork(connection, page);
}
afterEach(() => connection.close());

const run = (sql: string) => work.change(() => connection.backend.execute(sql));
const valuesOf = async (sql: string) => (await run(sql))?.rows?.[0];

it.each([
  [
    DBType.Ostra,
    [
      ["SET SESSION autocommit = 0", false],
      ["SELECT * FROM products", false],
      ["UPDATE products SET stock = 7 WHERE id = 1", true],
      ["CREATE TABLE commits_unasked (a INT)", false],
      ["CALL sys.no_such_routine()", false],
      ["INSERT INTO commits_unasked VALUES (1)", true],
      ["SET autocommit = 1", false],
      ["START TRANSACTION", true],
    ],
  ],
  [
    DBType.Sqlite,
    [
      ["CREATE TABLE t (a)", false],
      ["SAVEPOINT a", true],
      ["RELEASE a", false],
      ["BEGIN", true],
      ["END", false],
    ],
  ],
] as const)("knows from %s whether there is something to commit", async (dbType, steps) => {
  await open(dbType);
  const seen: (readonly [string, boolean])[] = [];
  for (const [sql] of steps) {
    await run(sql).catch(() => {});
    seen.push([sql, work.isUncommitted]);
  }
  expect(seen).toEqual(steps);
});

it("asks before auto-commit commits what somebody wants to take back", async () => {
  await open(DBType.Ostra);
  const confirm = vi.spyOn(ui, "confirm").mockResolvedValue("Cancel");
  for (const _ of ["off", "on", "off"]) await work.toggleAutoCommit();
  expect(confirm).not.toHaveBeenCalled();
  const running = run("UPDATE products SET stock = 7777 WHERE id = 1");
  await work.toggleAutoCommit();
  await running;
  expect([work.autoCommit, work.isUncommitted]).toEqual([false, true]);
  expect(confirm.mock.lastCall?.[0]).toContain('open in "Shop"');
  confirm.mockResolvedValue("Switch On");
  await work.toggleAutoCommit();
  expect([work.autoCommit, work.isUncommitted]).toEqual([true, false]);
  confirm.mockRestore();
});

it("commits nothing by itself that is run after auto-commit was switched off, also while others still run", async () => {
  await open(DBType.Ostra);
  const running = run("SELECT SLEEP(0.1)");
  const switching = work.toggleAutoCommit();
  await run("UPDATE products SET stock = 7777 WHERE id = 1");
  expect(work.isUncommitted).toBe(true);
  await Promise.all([running, switching]);
});

it("reads the names again when a transaction ends in which objects have come or gone", async () => {
  await open(DBType.Sqlite);
  const tables = () => symbolsOf(connection.backend).namesOf(CompletionKind.Table, "main");
  const refresh = vi.spyOn(connection, "refresh");
  const seen: unknown[] = [];
  const look = async () => seen.push([refresh.mock.calls.length, ...(await tables())]);
  for (const sql of ["BEGIN", "CREATE TABLE t (a)", "INSERT INTO t VALUES (1)", "ROLLBACK"]) {
    await work.change(async () => {
      await connection.backend.execute(sql);
      if (sql.startsWith("CREATE")) work.statementRan(QueryType.CreateTable);
    });
    await look();
  }
  expect(seen.splice(0)).toEqual([[0], [1, "t"], [1, "t"], [2]]);

  await run("CREATE TABLE kept (a)");
  await readNames(connection);
  const { tables: group } = connection.schemaEntries[0];
  await group.refresh();
  await run("BEGIN");
  await dropObject(group.members[0]);
  await look();
  await run("ROLLBACK");
  await look();
  expect(seen).toEqual([[3], [4, "kept"]]);
});

it("has the classes of a REST service at hand once a statement has chosen it", async () => {
  const item = { text: "", show() {}, hide() {}, dispose() {} };
  setUi({ ...ui, createStatusBarItem: () => item, setStatusBarMessage: () => item });
  await open(DBType.Ostra);
  await run("CONFIGURE REST METADATA");
  await run("CREATE REST SERVICE /orders");
  await work.change(async () => {
    await connection.backend.execute("USE REST SERVICE /orders");
    work.statementRan(QueryType.RestUse);
  });
  await expect.poll(() => work.rest.code).toMatch(/https?:[^"]+\/orders"/);
});

const state = "SELECT DATABASE(), @@autocommit, @@sql_mode";

it("makes a new session what the lost one was, and runs nothing outside of a lost transaction", async () => {
  await open(DBType.Ostra);
  const wanted = ["information_schema", 0, "NO_BACKSLASH_ESCAPES"];
  await run("USE information_schema");
  await run("SET autocommit = 0");
  await run("SET sql_mode = 'NO_BACKSLASH_ESCAPES'");
  const losses: Record<string, () => Promise<unknown>> = {
    "killed by somebody": () =>
      connection.backend.executeService(`KILL ${connection.userConnectionId}`),
    "killed in the schema of a result": () =>
      work.inSchema("shop", () => {
        // The user hasn't gone there.
        expect(connection.currentSchema).toBe("information_schema");
        return connection.backend.killSession();
      }),
    "gone with the backend": async () => {
      // The record is edited meanwhile: the open page stays where it is.
      connection.details.options = { ...connection.details.options, user: "nobody" };
      webSession.clearSessionData();
      await signIn();
    },
  };
  const readTree = vi.spyOn(connection, "updateChildren");
  const warn = vi.spyOn(ui, "showWarningMessage").mockResolvedValue(undefined);
  page.caption = "Shop (2)";
  for (const [how, lose] of Object.entries(losses)) {
    readTree.mockClear();
    await run("UPDATE shop.products SET stock = 7777 WHERE id = 1");
    expect(work.isUncommitted, how).toBe(true);
    const waiting = work.inTurn(lose);
    const meant = run("UPDATE shop.products SET stock = 7777 WHERE id = 2");
    await waiting;
    await expect(meant, how).rejects.toThrow("Not run: the transaction");
    expect(work.isUncommitted, how).toBe(false);
    expect(await valuesOf(state), how).toEqual(wanted);
    // The server may have been restored meanwhile.
    expect(readTree, how).toHaveBeenCalled();
  }
  expect(warn.mock.calls[0]).toEqual([expect.stringContaining(`"Shop (2)" was lost`)]);
  const changed = "SELECT count(*) FROM shop.products WHERE stock = 7777";
  expect(await valuesOf(changed)).toEqual([0]);
});

it("asks for the password when the session has to open again with another one", async () => {
  await open(DBType.Ostra);
  const answers = ["wrong"];
  const requestPassword = vi.fn(async (_: { description?: string[] }) => answers.pop());
  setUi({ ...ui, requestPassword });
  await run("USE information_schema");
  await run("SET autocommit = 0");
  await run("SET PASSWORD = 'changed'");
  await connection.backend.killSession();
  const listed = connection.getChildren();
  await expect(valuesOf(state)).rejects.toThrow("The connection is closed.");
  const reasons = requestPassword.mock.calls.map(([{ description }]) => description);
  expect(reasons).toEqual([undefined, [expect.stringContaining("Access denied")]]);
  // From what the side bar lists, one can sign in as well.
  expect(connection.getChildren()).toEqual(listed);
  await ShellInterface.users.storePassword("root@localhost:3306", "changed");
  await connection.refresh();
  expect((await valuesOf(state))?.slice(0, 2)).toEqual(["information_schema", 0]);
});

it("opens what was offline as a connection that opens for the first time, once the user signs in", async () => {
  await open(DBType.Ostra);
  const requestPassword = vi.fn(async () => undefined);
  setUi({ ...ui, requestPassword });
  const { sqlMode } = work;
  await run("SET PASSWORD = 'changed'");
  await connection.close();
  const { accessManager, caption, details } = connection;
  connection = new ConnectionEntryImpl(caption, details, accessManager);
  connection.initializeOffline({ kind: "tcp", target: "localhost", status: "closed" } as never);
  work = new PageWork(connection);
  const pages = connection.adminEntry?.pages;
  await expect(work.reconnect()).rejects.toThrow("The connection is closed.");
  const read = () => work.signedIn(async () => "read");
  await expect(read()).rejects.toThrow("The connection is closed.");
  expect([requestPassword.mock.calls.length, connection.adminEntry?.pages]).toEqual([2, pages]);
  await ShellInterface.users.storePassword("root@localhost:3306", "changed");
  expect(await read()).toBe("read");
  expect([connection.isOffline, work.sqlMode]).toEqual([false, sqlMode]);
  expect(connection.adminEntry?.pages.length).toBeGreaterThan(pages!.length);
});

it("asks for the password once for all that a page reads, and again when something else is wanted", async () => {
  await open(DBType.Ostra);
  const read = () =>
    work.signedIn(async () => (await connection.backend.executeService("SELECT 1"))?.rows);
  let meanwhile: Promise<unknown> | undefined;
  const requestPassword = vi.fn(async () => {
    meanwhile = read().catch(errorText);
    return undefined;
  });
  setUi({ ...ui, requestPassword });
  await run("SET PASSWORD = 'changed'");
  await run(`KILL ${connection.serviceConnectionId}`);
  // What the user has not committed is worth more than a list.
  await run("START TRANSACTION");
  await expect(read()).rejects.toThrow("Access denied");
  expect([work.isUncommitted, requestPassword.mock.calls.length]).toEqual([true, 0]);

  await connection.backend.killSession();
  const readings = await Promise.all([read, read, read].map((one) => one().catch(errorText)));
  expect([...readings, await meanwhile]).toEqual(Array(4).fill("The connection is closed."));
  expect(requestPassword).toHaveBeenCalledTimes(1);
  await expect(read()).rejects.toThrow("The connection is closed.");
  expect(requestPassword).toHaveBeenCalledTimes(2);
  await ShellInterface.users.storePassword("root@localhost:3306", "changed");
  expect(await Promise.all([read(), read()])).toEqual([[[1]], [[1]]]);
  await connection.close();
  expect(await read()).toBeUndefined();
});
