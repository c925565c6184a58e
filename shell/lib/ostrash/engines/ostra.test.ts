import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { BackendClient, TestConnection } from "../testing";

let backend: BackendClient;
let sample: { id: number; options: Record<string, unknown> };
beforeAll(async () => {
  backend = await BackendClient.start();
  [sample] = await backend.run("gui.dbConnections.list_all", { profile_id: 1 });
});
afterAll(() => backend.close());

const open = (options = {}, run = {}) =>
  TestConnection.open(
    backend,
    { db_type: "Ostra", options: { ...sample.options, ...options } },
    run,
  );

it("shows data at a new user's first click, without a question", async () => {
  const session = await backend.run("gui.sqlEditor.start_session");
  const opened = await backend.run("gui.sqlEditor.open_connection", {
    ...session,
    db_connection_id: sample.id,
  });
  expect(opened).toMatchObject({ info: { version: "9.5.0" }, current_schema: "shop" });
  const [packet] = await backend.results("gui.sqlEditor.execute", {
    ...session,
    sql: "select * from customers",
  });
  expect((packet as { rows: unknown[] }).rows.length).toBeGreaterThan(100);
});

describe("the password", () => {
  let root: TestConnection;
  const account = { user: "ann" };
  beforeAll(async () => {
    root = await open();
    await root.execute("create user ann@localhost identified by 'right'");
    await root.execute("grant select on shop.* to ann@localhost");
  });

  it("is asked for, offered to be kept, and then known", async () => {
    const prompts: unknown[] = [];
    const answers = ["right", "Yes"];
    const onPrompt = (prompt: Record<string, unknown>) => {
      prompts.push(prompt.prompt);
      return answers.shift();
    };
    await open(account, { onPrompt });
    await open(account, { onPrompt });
    expect(prompts).toEqual([
      "Please provide the password for 'ann@localhost:3306':",
      "Save password for 'ann@localhost:3306'?",
    ]);
  });

  it("is replaced by the user when it has expired", async () => {
    await root.execute("create user old@localhost identified by 'one' password expire");
    const prompts: unknown[] = [];
    const answers = ["one", "two", "two", "Yes"];
    const onPrompt = ({ prompt }: Record<string, unknown>) => {
      prompts.push(prompt);
      return answers.shift();
    };
    await open({ user: "old", schema: "" }, { onPrompt });
    expect(prompts.slice(1)).toEqual([
      "New password for 'old@localhost:3306':",
      "Confirm the new password for 'old@localhost:3306':",
      "Save password for 'old@localhost:3306'?",
    ]);
    await open({ user: "old", schema: "" });
  });

  it("has an error of its own when it is wrong, and none when the user gives up", async () => {
    await backend.run("gui.dbConnections.delete_credential", { url: "ann@localhost:3306" });
    await expect(open(account, { onPrompt: () => "wrong" })).rejects.toMatchObject({ code: 1045 });
    const connection = {
      db_type: "Ostra",
      caption: "",
      options: { ...sample.options, ...account },
    };
    const test = { connection, password: "wrong" };
    await expect(backend.run("gui.dbConnections.test_connection", test)).rejects.toMatchObject({
      code: 1045,
    });
    const session = await backend.run("gui.sqlEditor.start_session");
    const [id] = await backend.run("gui.dbConnections.add_db_connection", {
      profile_id: 1,
      connection,
    });
    const replies = await backend.request(
      {
        request: "execute",
        command: "gui.sqlEditor.open_connection",
        args: { ...session, db_connection_id: id },
      },
      { onPrompt: () => undefined },
    );
    expect(replies.at(-1)?.request_state.type).toBe("CANCELLED");
  });
});

it("answers well-formed text to any statement", async () => {
  const connection = await open();
  const run = (sql: string) => connection.execute(sql).catch((error) => error.message);
  expect(await run(`nonsense ${"x".repeat(70)}😀`)).toMatch(/x😀' at line 1$/);
  // Half an emoji in the statement itself.
  await run("nonsense \ud83d");
  await run("select '\ud83d' as `\ud83d`");
  expect(backend.lines.filter((line) => /[^\\]\\ud[89a-f]/.test(line))).toEqual([]);
});

it("hands on every result set of a call", async () => {
  const connection = await open();
  await connection.execute(
    "create procedure two() begin select 1 as a; select 2 as b, 'x' as c from customers where 0; end",
  );
  const sets = await connection.execute("call two()");
  expect(sets.map(({ columns, rows }) => [columns.map(({ name }) => name), rows])).toEqual([
    [["a"], [[1]]],
    [["b", "c"], []],
  ]);
});

it("tells a server that is off from a refused account", async () => {
  const error = await open({ port: 3999 }).catch((error) => error);
  expect(error.code).toBeGreaterThanOrEqual(2000);
  expect(error.code).toBeLessThan(3000);
});

it("lets sessions see, wait for and end each other", async () => {
  const [first, second] = [await open(), await open()];
  const secondId = (second.opened.info as { connection_id: number }).connection_id;
  const list = await first.rows("select id from information_schema.processlist");
  expect(list.flat()).toContain(secondId);

  await first.run("start_transaction");
  await first.execute("update customers set city = 'Here' where id = 1");
  let isDone = false;
  const waiting = second.execute("update customers set city = 'There' where id = 1").then(() => {
    isDone = true;
  });
  expect(await first.rows("select 1")).toEqual([[1]]);
  expect(isDone).toBe(false);
  await first.run("commit_transaction");
  await waiting;
  expect(await first.rows("select city from customers where id = 1")).toEqual([["There"]]);

  await first.execute(`kill ${secondId}`);
  await expect(second.execute("select 1")).rejects.toMatchObject({ code: 2013 });
  // What the page asks for itself must go on.
  const { service_connection_id: id } = second.opened.info as Record<string, number>;
  await first.execute(`kill ${id}`);
  const [{ rows }] = await second.execute(
    "select connection_id(), database()",
    [],
    "gui.db.execute",
  );
  expect(rows).toEqual([[id, "shop"]]);
});

it("lets no statement of the page wait for another session as long as one of the user may", async () => {
  const [first, second] = [await open(), await open()];
  await first.execute("create table spare (a int)");
  await first.run("start_transaction");
  await first.execute("update customers set city = 'Here' where id = 1");
  const drop = () => second.execute("drop table shop.spare", [], "gui.db.execute");
  await expect(drop()).rejects.toThrow("Another connection");
  await first.run("rollback_transaction");
  await drop();
});

it("can be shut down, and runs again when the client starts anew", async () => {
  const [root, other] = [await open(), await open()];
  await root.execute("create user guest@localhost identified by 'x'");
  const guest = await open({ user: "guest", schema: "" }, { password: "x" });
  await expect(guest.execute("shutdown")).rejects.toMatchObject({ code: 1227 });

  await other.run("start_transaction");
  await other.execute("update customers set city = 'Lost' where id = 2");
  await root.execute("shutdown");
  await expect(root.execute("select 1")).rejects.toMatchObject({ code: 2013 });
  await expect(other.execute("select 1")).rejects.toMatchObject({ code: 2013 });
  await expect(open()).rejects.toMatchObject({ code: 2003 });

  const { folder } = backend;
  await backend.kill();
  backend = await BackendClient.start({ folder });
  const city = "select count(*) from customers where city = 'Lost'";
  expect(await (await open()).rows(city)).toEqual([[0]]);
});
