import type { ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { engine } from "../engines/ostra";
import { BackendClient, openSqlite, TestConnection } from "../testing";
import { DatabaseSession } from "./database-session";
import { FrameKind, frameHead } from "./session-channel";
import { SessionProcessPool } from "./session-pool";
import { SessionRegistry } from "./session-registry";

let backend: BackendClient;
beforeAll(async () => {
  backend = await BackendClient.start();
});
afterAll(() => backend.close());

const numbers = (count: number) =>
  `with recursive n (i) as (select 1 union all select i + 1 from n where i < ${count})`;

/** Nothing in it is worked out by the embedded server itself, which would notice a stop. */
const endlessCount = `select count(*) from ${Array.from({ length: 20 }, (_, index) => `orders as o${index}`).join(", ")}`;

describe("result packets", () => {
  it("carry any text there and back", async () => {
    const text = "line\n\u2028\u2029\u0000 'quoted' 😀";
    const file = await openSqlite(backend);
    expect(await file.rows("select ?", [text])).toEqual([[text]]);
  });

  it("keep every digit of whole numbers and every byte of blobs", async () => {
    const file = await openSqlite(
      backend,
      `create table kinds (whole integer, text text, bytes blob, any);
       insert into kinds values (9223372036854775807, 'é"\n', x'00ff', 9e999)`,
    );
    await file.execute("select * from kinds");
    expect(backend.lines.at(-2)).toContain(
      `[[9223372036854775807,"é\\"\\n",{"$bytes":"AP8="},1e999]]`,
    );
  });

  it.each([
    ["no row", 0, [0]],
    ["one packet exactly", 3, [3]],
    ["a last packet that is not full", 7, [3, 3, 1]],
  ])("hold the totals with the last rows: %s", async (_, count, sizes) => {
    const file = await openSqlite(backend);
    const packets = (await backend.results("gui.sqlEditor.execute", {
      module_session_id: file.moduleSessionId,
      sql: `${numbers(count)} select i from n limit ${count}`,
      options: { row_packet_size: 3 },
    })) as Record<string, unknown[]>[];
    expect(packets.map((packet) => packet.rows.length)).toEqual(sizes);
    expect(packets[0].columns).toEqual([{ name: "i", type: count ? "integer" : "", length: 0 }]);
    expect(packets.map((packet) => packet.total_row_count)).toEqual([
      ...sizes.slice(1).map(() => undefined),
      count,
    ]);
  });
});

it("sends rows of many megabytes in packets that a reader can hold", async () => {
  const file = await openSqlite(backend);
  let total = 0;
  const sizes = new Set<number>();
  const sql = `${numbers(57)} select zeroblob(iif(i < 50, 1, 3000000)) as bytes from n`;
  const onData = (packet: unknown) => {
    const { rows } = packet as { rows: { $bytes: string }[][] };
    total += rows.length;
    for (const [{ $bytes }] of rows) sizes.add($bytes.length);
  };
  await file.run("execute", { sql }, { onData });
  expect([total, ...sizes]).toEqual([57, 4, 4000000]);
  expect(Math.max(...backend.lines.map((line) => line.length))).toBeLessThan(25e6);
});

const answered = { result: {}, state: { currentSchema: "", autoCommit: true, sqlMode: "" } };

/** A session whose process does only what a test says, but for asking whether it may commit. */
async function openBare() {
  const stdout = new EventEmitter();
  const say = (message: object) => {
    const content = Buffer.from(JSON.stringify(message));
    stdout.emit("data", Buffer.concat([frameHead(FrameKind.Message, content.length), content]));
  };
  const write = (line: string) =>
    say(line.includes('"open"') ? answered : { ask: "mayCommit", args: [] });
  const kill = vi.fn();
  const parts = { stdout, kill, stdin: { write }, stdio: [0, 1, 2, { write() {} }] };
  const process = Object.assign(new EventEmitter(), parts);
  const pool = new SessionProcessPool();
  pool.take = () => process as unknown as ChildProcess;
  const registry = new SessionRegistry();
  const services = { pool, registry, dataFolder: () => "" };
  const session = await DatabaseSession.open({ dbType: "Sqlite", options: {} }, services);
  return { kill, process, registry, say, session };
}

it("holds nobody off any more once its process has died", async () => {
  const { process, registry } = await openBare();
  expect(registry.list("")).toHaveLength(1);
  process.emit("exit");
  expect(registry.list("")).toEqual([]);
});

describe("stopping a statement", () => {
  it("ends a long result between two rows and keeps the transaction", async () => {
    const file = await openSqlite(backend, "create table t (a)");
    await file.run("start_transaction");
    await file.execute("insert into t values (1)");
    let packets = 0;
    const rows = file.run(
      "execute",
      { sql: `${numbers(50_000_000)} select i from n` },
      { onData: () => packets++ },
    );
    const outcome = expect(rows).rejects.toMatchObject({ code: 1201 });
    await expect.poll(() => packets).toBeGreaterThan(3);
    // Other requests are answered meanwhile, also by the same connection.
    expect(await backend.run("gui.dbConnections.get_db_types")).toContain("Sqlite");
    expect(await file.execute("select 1", [], "gui.db.execute")).toMatchObject([{ rows: [[1]] }]);
    await file.run("kill_query");
    await outcome;
    expect(await file.rows("select * from t")).toEqual([[1]]);
  });

  it("ends one that hands out no rows with its session, but not with an open transaction", async () => {
    const file = await openSqlite(backend, "create table t (a)");
    const start = async (code: number) => {
      const count = file.execute(`${numbers(5_000_000_000)} select count(*) from n`);
      const outcome = expect(count).rejects.toMatchObject({ code });
      // Once this is answered, the statement runs.
      await file.execute("select 1", [], "gui.db.execute");
      return { outcome };
    };
    await file.run("set_auto_commit", { state: false });
    const stopped = await start(1201);
    await file.run("kill_query");
    await stopped.outcome;
    expect(await file.run("get_auto_commit")).toBe(false);

    await file.execute("insert into t values (1)");
    const kept = await start(2013);
    for (let time = 0; time < 2; time++) {
      await expect(file.run("kill_query")).rejects.toThrow("roll back the open transaction");
    }
    await file.run("kill_session");
    await kept.outcome;
  });

  it.each([
    ["sleeps", "select sleep(1000)"],
    ["calls functions", `${numbers(5_000_000_000)} select count(*) from n where soundex(i) = ''`],
    ["waits for a lock", "update shop.customers set city = 'x'"],
    ["waits for a lock by name", "select get_lock('one', 1000)"],
    ["is a loop", "call own.forever()"],
  ])("keeps the transaction of one on the embedded server that %s", async (_, sql) => {
    const connection = { db_type: "Ostra", options: engine.sample!.options };
    const mine = await TestConnection.open(backend, connection);
    const other = await TestConnection.open(backend, connection);
    await mine.execute("drop schema if exists own");
    await mine.execute("create schema own");
    await mine.execute("create table own.t (a int)");
    await mine.execute("create procedure own.forever() while true do set @a = 1; end while");
    await other.run("start_transaction");
    await other.execute("update shop.customers set city = 'y'");
    await other.execute("select get_lock('one', 0)");

    await mine.run("start_transaction");
    await mine.execute("insert into own.t values (1)");
    const outcome = expect(mine.execute(sql)).rejects.toMatchObject({ code: 1201 });
    const { connection_id: id } = mine.opened.info as { connection_id: number };
    // On a busy machine it takes longer than whoever stops it waits.
    await other.execute(`kill query ${id}`).catch(() => {});
    await outcome;
    expect(await mine.rows("select a from own.t")).toEqual([[1]]);
    await mine.run("rollback_transaction");
    expect(await mine.rows("select a from own.t")).toEqual([]);
    await other.run("rollback_transaction");
    await other.execute("select release_lock('one')");
  });

  it("tells another session that one goes on for its transaction", async () => {
    const connection = { db_type: "Ostra", options: engine.sample!.options };
    const mine = await TestConnection.open(backend, connection);
    const other = await TestConnection.open(backend, connection);
    await mine.run("start_transaction");
    const counting = expect(mine.execute(endlessCount)).rejects.toMatchObject({ code: 2013 });
    const { connection_id: id } = mine.opened.info as { connection_id: number };
    await expect(other.execute(`kill query ${id}`)).rejects.toThrow("the open transaction");
    await other.execute(`kill ${id}`);
    await counting;
  });

  it("waits for one that commits, and says that it is done", async () => {
    const { kill, process, say, session } = await openBare();
    const answer = vi.spyOn(process.stdio[3] as never, "write");
    const altering = session.execute("alter table t", [], 1, () => undefined);
    await vi.waitFor(() => expect(answer).toHaveBeenCalledWith('{"result":true}\n'));
    vi.useFakeTimers();
    const stopping = session.stopStatement();
    await vi.advanceTimersByTimeAsync(60_000);
    vi.useRealTimers();
    expect(kill).not.toHaveBeenCalled();
    say(answered);
    await Promise.all([altering, stopping]);
  });
});

it("counts a statement of the embedded server that had to be ended with its session", async () => {
  const shop = await TestConnection.open(backend, {
    db_type: "Ostra",
    options: engine.sample!.options,
  });
  const history = "select sql_text from performance_schema.events_statements_history";
  await shop.execute("do 7");
  expect(await shop.rows(history)).toContainEqual(["do 7"]);
  const count = shop.execute(endlessCount);
  const outcome = expect(count).rejects.toMatchObject({
    message: expect.stringContaining("The session has begun anew."),
  });
  await shop.execute("select 1", [], "gui.db.execute");
  await shop.run("kill_query");
  await outcome;
  const counted = `select count_star, max_timer_wait > 0
    from performance_schema.events_statements_summary_by_digest
    where sum_errors > 0 and digest_text like '%orders%'`;
  await expect.poll(() => shop.rows(counted)).toEqual([[1, 1]]);
  expect(await shop.rows(history)).toContainEqual(["do 7"]);
});

it("keeps what a stopped procedure has committed before, and stops what comes after", async () => {
  const shop = await TestConnection.open(backend, {
    db_type: "Ostra",
    options: engine.sample!.options,
  });
  await shop.execute("drop table if exists kept");
  await shop.execute(`create procedure slowly() begin
    create table kept (id int);
    with recursive n as (select 1 as i union all select i + 1 from n where i < 5000000000)
      select count(*) from n;
  end`);
  const call = expect(shop.execute("call slowly()")).rejects.toMatchObject({ code: 1201 });
  const other = await TestConnection.open(backend, {
    db_type: "Ostra",
    options: engine.sample!.options,
  });
  await expect.poll(() => other.rows("show tables like 'kept'")).toHaveLength(1);
  await shop.run("kill_query");
  await call;
  expect(await shop.rows("select count(*) from kept")).toEqual([[0]]);
});

it("stops a statement that was sent in the same breath", async () => {
  const file = await openSqlite(backend);
  const line = (id: string, command: string, sql?: string) => ({
    request_id: id,
    request: "execute",
    command: `gui.sqlEditor.${command}`,
    args: { module_session_id: file.moduleSessionId, sql },
  });
  const sql = `${numbers(5_000_000_000)} select count(*) from n`;
  const lines = [line("long", "execute", sql), line("stop", "kill_query")];
  backend.write(lines.map((line) => JSON.stringify(line)).join("\n"));
  await expect.poll(() => backend.lines.find((line) => line.includes('"long"'))).toContain("1201");
});

describe("a series of statements that were sent at once", () => {
  const begin = async () => {
    // A process that was ended holds its locks for a moment.
    const file = await openSqlite(backend, "create table t (a unique)", "");
    const execute = (sql: string, series?: string) => {
      const session = { module_session_id: file.moduleSessionId };
      return backend.run("gui.sqlEditor.execute", { ...session, sql, options: { series } });
    };
    return { execute, file };
  };

  it("ends with one that fails, whatever others send meanwhile", async () => {
    const { execute, file } = await begin();
    const sent = [
      execute("insert into t values (1)", "first"),
      execute("insert into t values (1)", "first"),
      execute("insert into t values (2)"),
      execute("insert into u values (2)"),
      execute("insert into t values (3)", "first"),
      execute("insert into t values (4)", "second"),
    ];
    const outcomes = (await Promise.allSettled(sent)).map(({ status }) => status === "fulfilled");
    expect(outcomes).toEqual([true, false, true, false, false, true]);
    expect(await file.rows("select a from t")).toEqual([[1], [2], [4]]);
  });

  it("ends with one that is stopped", async () => {
    const { execute, file } = await begin();
    const long = execute(`${numbers(5_000_000_000)} insert into t select i from n`, "first");
    const behind = [1, 2].map((value) => execute(`insert into t values (${value})`, "first"));
    const stopped = [long, ...behind].map((each) =>
      expect(each).rejects.toMatchObject({ code: 1201 }),
    );
    await file.run("kill_query");
    await Promise.all(stopped);
    await execute("insert into t values (3)", "second");
    expect(await file.rows("select a from t")).toEqual([[3]]);
  });
});

it("leaves no connection open in a session that was closed while it opened", async () => {
  const session = await backend.run("gui.sqlEditor.start_session");
  const opening = backend.run("gui.sqlEditor.open_connection", { ...session, db_connection_id: 1 });
  const closing = backend.run("gui.sqlEditor.close_session", session);
  await expect(opening).rejects.toMatchObject({ code: 2013 });
  await closing;
});

it("reports a lost session with a connection error and opens it again on request", async () => {
  const file = await openSqlite(backend, "create table t (a)");
  await file.run("kill_session");
  await expect(file.execute("select 1")).rejects.toMatchObject({ code: 2013 });
  await file.run("reconnect");
  expect(await file.rows("select 1")).toEqual([[1]]);
});

it("ends a session of the embedded server that kills itself, with what it has not committed", async () => {
  const shop = await TestConnection.open(backend, {
    db_type: "Ostra",
    options: engine.sample!.options,
  });
  const left = "select count(*) from shop.products where stock = 7777";
  await shop.execute("start transaction");
  await shop.execute("update shop.products set stock = 7777");
  for (const sql of ["kill connection_id()", left]) {
    await expect(shop.execute(sql)).rejects.toMatchObject({ code: 2013 });
  }
  await shop.run("reconnect");
  expect(await shop.rows(left)).toEqual([[0]]);
});
