import { copyFileSync, renameSync, rmSync, statSync } from "node:fs";
import Database from "better-sqlite3";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { BackendClient, openSqlite, type TestConnection } from "../../testing";

let backend: BackendClient;
let file: TestConnection;
beforeAll(async () => {
  backend = await BackendClient.start();
  file = await openSqlite(
    backend,
    `create table customers (
       id integer primary key,
       name varchar(40) not null default 'it''s me',
       "odd ""name" blob,
       label text generated always as (upper(name)) virtual
     );
     create index customers_by_name on customers (name);
     create table orders (customer integer references customers (id), day text, note,
       primary key (day, customer)) without rowid;
     create view everything as select * from customers;
     create trigger watch after insert on orders begin select 1; end;`,
  );
});
afterAll(() => backend.close());

const family = `
  create table parent (id integer primary key, name);
  create table child (parent references parent on delete cascade);
  insert into parent values (1, 'a');
  insert into child values (1);`;

const pathOf = async (file: TestConnection) =>
  String((await file.rows("pragma database_list"))[0][2]);

const names = (what: string, args: object, connection = file) =>
  connection.run(`gui.db.get_${what}_object_names`, args);
const customers = { schema_name: "main", table_name: "customers" };

it.each([
  ["catalog", { type: "Schema" }, ["main"]],
  ["catalog", { type: "User" }, []],
  ["schema", { schema_name: "main", type: "Table" }, ["customers", "orders"]],
  ["schema", { schema_name: "main", type: "Table", filter: "ord%" }, ["orders"]],
  ["schema", { schema_name: "main", type: "View" }, ["everything"]],
  ["schema", { schema_name: "main", type: "Event" }, []],
  ["table", { ...customers, type: "Column" }, ["id", "name", 'odd "name', "label"]],
  ["table", { ...customers, type: "Index" }, ["customers_by_name"]],
  ["table", { ...customers, table_name: "orders", type: "Primary Key" }, ["day", "customer"]],
  ["table", { ...customers, table_name: "orders", type: "Foreign Key" }, ["fk_customer"]],
  ["table", { ...customers, table_name: "orders", type: "Trigger" }, ["watch"]],
])("lists names of the %s: %j", async (what, args, expected) => {
  expect(await names(what, args)).toEqual(expected);
});

it("lists the schema of temporary tables when there are some", async () => {
  await expect(
    names("table", { ...customers, schema_name: "temp", type: "Column" }),
  ).rejects.toThrow();
  const schemas = () => names("catalog", { type: "Schema" });
  expect(await schemas()).toEqual(["main"]);
  await file.execute("create temp table t (a)");
  expect(await schemas()).toEqual(["main", "temp"]);
  await file.execute("drop table temp.t");
});

it("lists what an attached file holds, also when all lists are asked for at once", async () => {
  const both = await openSqlite(backend);
  await both.execute("attach ':memory:' as other");
  await both.execute("create table other.t (a)");
  const lists = ["Table", "View", "Trigger"].map((type) =>
    both.run("gui.db.get_schema_object_names", { schema_name: "other", type }),
  );
  expect(await Promise.all(lists)).toEqual([["t"], [], []]);
});

it("finds attached files while a statement runs, and after the session was lost", async () => {
  const both = await openSqlite(backend);
  await both.execute("attach 'other.db' as other");
  await both.execute("create table other.t (a)");
  const tables = () => names("schema", { schema_name: "other", type: "Table" }, both);
  const endless = "with n as (select 1 union all select * from n) select count(*) from n";
  const running = both.execute(endless).catch(String);
  expect(await tables()).toEqual(["t"]);
  await both.run("kill_query");
  expect(await running).toContain("begun anew");
  expect(await both.rows("select * from other.t")).toEqual([]);
});

it("counts changed rows only of statements that change some", async () => {
  const changed = await openSqlite(backend, "create table t (a)");
  const counts: number[] = [];
  for (const sql of ["insert into t values (1), (2) returning a", "pragma journal_mode = delete"]) {
    const [{ rowsAffected }] = await changed.execute(sql);
    counts.push(rowsAffected);
  }
  expect(counts).toEqual([2, 0]);
});

it("describes columns as editing needs them", async () => {
  const column = (name: string) =>
    file.run("gui.db.get_table_object", { ...customers, type: "Column", name });
  expect([await column("id"), await column("name")]).toEqual([
    { name: "id", type: "INTEGER", is_pk: 1, not_null: 0, auto_increment: 1, default: null },
    {
      name: "name",
      type: "varchar(40)",
      is_pk: 0,
      not_null: 1,
      auto_increment: 0,
      default: "it's me",
    },
  ]);
  expect(await column("label")).toMatchObject({ is_generated: 1 });
});

it("reports types by affinity, or by value where none is declared", async () => {
  const [{ columns }] = await file.execute(
    `select id, name, "odd ""name", 1.5 as half, x'00' as bytes, 'a' as text from customers
     union all select 1, 'a', null, 1.5, x'00', 'a'`,
  );
  expect(columns.map(({ type }) => type)).toEqual([
    "integer",
    "text",
    "bytes",
    "real",
    "bytes",
    "text",
  ]);
});

it("takes a text of many megabytes that stands in a statement", async () => {
  const text = "it''s \\".repeat(1_000_000);
  await file.execute(`create table long as select '${text}' as a, ? as b`, [1]);
  expect(await file.rows("select length(a), b from long")).toEqual([[6_000_000, 1]]);
});

it("takes columns of dates, JSON and strings for texts, and not for numbers", async () => {
  await file.execute(
    "create table loose (a string, b json, c datetime, d decimal(5, 2), e boolean)",
  );
  const [{ columns }] = await file.execute("select * from loose");
  expect(columns.map(({ type }) => type)).toEqual(["text", "text", "text", "numeric", "numeric"]);

  await file.execute("create table ids (id uuid, name text)");
  await file.execute("insert into ids values (x'00ff', x'6162')");
  const [packet] = await file.execute("select * from ids");
  expect(packet.columns.map(({ type }) => type)).toEqual(["bytes", "text"]);
  expect(packet.rows).toEqual([[{ $bytes: "AP8=" }, { $bytes: "YWI=" }]]);
});

it.each([
  ["select ?, '?', ?", [1, 2], [1, "?", 2]],
  ["select ?2, ?1, ?2 -- ?9", [1, 2], [2, 1, 2]],
  ["select :a, @b, :a, ?", [1, 2, 3], [1, 2, 1, 3]],
  ["select price$usd, $usd, :a$b from (select 3 as price$usd)", [1, 2], [3, 1, 2]],
])("puts values into %s", async (sql, values, row) => {
  expect(await file.rows(sql, values)).toEqual([row]);
});

it("begins a transaction by itself only while auto-commit is off", async () => {
  await file.run("set_auto_commit", { state: 0 });
  await file.execute("insert into customers (name) values (?)", ["Ann"]);
  const other = new Database(await pathOf(file));
  const committed = () => other.prepare("select count(*) from customers").pluck().get();
  expect(committed()).toBe(0);
  await file.run("commit_transaction");
  await file.run("set_auto_commit", { state: 1 });
  expect(committed()).toBe(1);
  other.close();
});

describe("the page's own statements", () => {
  const forPage = (file: TestConnection, sql: string) => file.execute(sql, [], "gui.db.execute");

  it.each([
    ["a temporary table", ["create temp table t (a)"], "temp"],
    ["an attached one", ["attach ':memory:' as other", "create table other.t (a)"], "other"],
    ["one of the open transaction", ["begin", "create table t (a)"], "main"],
  ])("reach %s", async (_, statements, schema) => {
    const file = await openSqlite(backend);
    for (const statement of statements) await file.execute(statement);
    const created = `select sql from ${schema}.sqlite_schema`;
    expect(await forPage(file, created)).toMatchObject([{ rows: [["CREATE TABLE t (a)"]] }]);
    await forPage(file, `drop table ${schema}.t`);
    expect(await file.rows(created)).toEqual([]);
  });

  it("drop a table without the rows that refer to it, whatever the connection asks for", async () => {
    const file = await openSqlite(backend, family, "foreign_keys = 1");
    await file.execute("begin");
    await expect(forPage(file, "drop table `main`.`parent`")).rejects.toThrow(
      "Foreign keys are on",
    );
    await file.execute("create table `a``b` (a)");
    await forPage(file, "drop table `main`.`a``b`");
    await file.execute("commit");
    await forPage(file, "drop table parent");
    expect(await file.rows("select * from child")).toEqual([[1]]);
  });

  it("keep no file in use that nobody works with", async () => {
    const file = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
    await forPage(file, "select * from t");
    expect(await file.rows("pragma journal_mode = delete")).toEqual([["delete"]]);
  });
});

it("runs a statement at once, whatever number of comments stands above it", async () => {
  expect(await file.rows(`${"/* why */\n".repeat(50)}select 1`)).toEqual([[1]]);
});

describe("refuses", () => {
  it.each([
    ["two statements in one text", "delete from customers; select 1", "more than one statement"],
    ["a statement with a NUL", "delete from customers \0 where id = 7", "NUL"],
  ])("%s, and runs no part of it", async (_, sql, message) => {
    await expect(file.execute(sql)).rejects.toThrow(message);
    expect(await file.rows("select count(*) from customers")).toEqual([[1]]);
  });

  it.each(["a", "upper(a)"])(
    "to write back what %s gave of a text whose letters could not all be read, and nothing else",
    async (expression) => {
      const latin = await openSqlite(
        backend,
        "create table t (id, a); insert into t values (1, cast(x'4dfc' as text)), (2, 'M\uFFFD')",
      );
      const read = () => latin.rows(`select ${expression} from t where id < ? -- all`, [3]);
      const [[text]] = await read();
      const write = () => latin.execute("insert into t values (1, ?)", [text]);
      await expect(write()).rejects.toThrow("not in UTF-8");
      // Scripts empty a table before they fill it again.
      await latin.execute("delete from t where id = 1");
      await expect(write()).rejects.toThrow("not in UTF-8");
      await read();
      await write();
    },
  );

  it("to write while another program writes, and loses nothing", async () => {
    const other = new Database(await pathOf(file));
    other.exec("begin immediate");
    await expect(file.execute("delete from customers")).rejects.toThrow("locked");
    other.exec("rollback");
    other.close();
    expect(await file.rows("select count(*) from customers")).toEqual([[1]]);
  });

  it.each([
    ["mode = ro", "readonly"],
    ["max_page_count = 3", "full"],
  ])("what a file with %s cannot take, and keeps the rest", async (parameters, message) => {
    const content = "create table t (a); insert into t values (1)";
    const small = await openSqlite(backend, content, parameters);
    const insert = small.execute("insert into t select zeroblob(9000) from t union all select 2");
    await expect(insert).rejects.toThrow(message);
    expect(await small.rows("select a from t")).toEqual([[1]]);
  });

  it("to write into a file that is no longer there", async () => {
    const gone = await openSqlite(backend, "create table t (a)");
    rmSync(await pathOf(gone));
    await expect(gone.execute("insert into t values (1)")).rejects.toThrow("moved or deleted");
    // Who applies changes has begun no transaction that he could end.
    const begin = gone.run("gui.sqlEditor.start_transaction", {});
    await expect(begin).rejects.toThrow(/since it was opened\.$/);
  });

  it("to end a transaction on a replaced file", async () => {
    const both = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
    const path = `${await pathOf(both)}.other`;
    const replace = () => {
      const other = new Database(`${path}.new`);
      other.exec("pragma journal_mode = wal; create table o (a)").close();
      renameSync(`${path}.new`, path);
    };
    replace();
    await both.execute(`attach '${path}' as other`);
    await both.execute("begin");
    await both.execute("insert into o values (1)");
    replace();
    await expect(both.execute("commit")).rejects.toThrow("Roll back the open transaction");
    await both.execute("rollback");
    expect(await both.rows("select a from o")).toEqual([]);
  });
});

it("writes into the file that has taken the place of an open one, whose rows stay", async () => {
  const old = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
  await old.execute("insert into t values (1)");
  const path = await pathOf(old);
  const other = new Database(`${path}.new`);
  other.exec("pragma journal_mode = wal; create table t (a); insert into t values (7)");
  other.close();
  new Database(path).exec("insert into t values (2)").close();
  renameSync(`${path}.new`, path);
  await old.execute("insert into t values (8)");
  const reader = new Database(path);
  reader.exec("insert into t values (9)");
  await old.backend.run("gui.sqlEditor.close_session", {
    module_session_id: old.moduleSessionId,
  });
  reader.close();
  const after = new Database(path);
  expect(after.prepare("select a from t").pluck().all()).toEqual([7, 8, 9]);
  after.close();
});

it("completes the file once nobody writes, for those who copy it", async () => {
  const open = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
  await open.execute("insert into t values (1)");
  const path = await pathOf(open);
  const copied = () => {
    copyFileSync(path, `${path}.copy`);
    const copy = new Database(`${path}.copy`);
    const rows = copy.prepare("select a from t").pluck().all();
    copy.close();
    return rows;
  };
  await expect.poll(copied, { timeout: 5000 }).toEqual([1]);
  // The session itself goes on.
  expect(await open.rows("select last_insert_rowid(), changes()")).toEqual([[1, 1]]);
  const other = new Database(path);
  other.exec("insert into t values (2)").close();
  await expect.poll(copied, { timeout: 10_000 }).toEqual([1, 2]);
});

it("reads the file that has taken the place of the opened one, with the settings of the session", async () => {
  const opened = await openSqlite(backend, "create table t (a); insert into t values (1)");
  const path = await pathOf(opened);
  const replace = (sql: string) => {
    new Database(`${path}.new`).exec(sql).close();
    renameSync(`${path}.new`, path);
  };
  const settings = ["foreign_keys", "secure_delete"];
  for (const name of settings) await opened.execute(`pragma ${name} = on`);
  replace("create table t (a); insert into t values (2)");
  const tables = settings.map((name) => `pragma_${name}`);
  expect(await opened.rows(`select * from ${tables}`)).toEqual([[1, 1]]);
  expect(await opened.rows("select a from t")).toEqual([[2]]);
  replace("create table u (a); insert into u values (3)");
  expect(await names("schema", { schema_name: "main", type: "Table" }, opened)).toEqual(["u"]);
});

it("reads a copy that was written over the opened file, also with as many changes", async () => {
  const opened = await openSqlite(backend);
  const path = await pathOf(opened);
  for (const value of [1, 2]) {
    new Database(`${path}.${value}`).exec(`create table t as select ${value} as a`).close();
    copyFileSync(`${path}.${value}`, path);
    expect(await opened.rows("select a from t")).toEqual([[value]]);
  }
});

it("loses no row that is written after a copy came over the file during a transaction", async () => {
  const opened = await openSqlite(backend, "create table t (a)");
  const path = await pathOf(opened);
  copyFileSync(path, `${path}.copy`);
  await opened.execute("insert into t select value from generate_series(1, 9000)");
  await opened.execute("begin");
  await opened.execute("insert into t values (1)");
  copyFileSync(`${path}.copy`, path);
  await opened.execute("commit");
  await opened.execute("insert into t values (0)");
  const other = new Database(path);
  expect(other.prepare("select a from t").pluck().all()).toEqual([0]);
  other.close();
});

it("lets go of a file with a log once a longer one is copied over it, which nobody could read", async () => {
  const opened = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
  const path = await pathOf(opened);
  const long = "pragma journal_mode = wal; create table t as select zeroblob(100000) as a";
  await opened.execute("insert into t values (1)");
  await expect.poll(() => statSync(`${path}-wal`).size).toBe(0);
  new Database(`${path}.long`).exec(long).close();
  copyFileSync(`${path}.long`, path);
  const lengths = () => {
    const other = new Database(path);
    try {
      return other.prepare("select length(a) from t").pluck().all();
    } finally {
      other.close();
    }
  };
  await expect.poll(lengths, { timeout: 10_000 }).toEqual([100_000]);
  expect(await opened.rows("select length(a) from t")).toEqual([[100_000]]);
});

it("lets go of a replaced file by itself, so that others can read the new one", async () => {
  const path = await pathOf(await openSqlite(backend, "pragma journal_mode = wal"));
  renameSync(path, `${path}.old`);
  new Database(path).close();
  const former = new Database(`${path}.old`, { timeout: 0 });
  // This works for who is alone there.
  await expect
    .poll(() => former.pragma("journal_mode = delete", { simple: true }), { timeout: 10_000 })
    .toBe("delete");
  former.close();
});

it("leaves a file as it is that takes the place of an open one, and completes the former", async () => {
  const old = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
  await old.execute("insert into t values (1)");
  const path = await pathOf(old);
  const other = new Database(`${path}.new`);
  other.exec("create table other (a); insert into other values (7)").close();
  renameSync(path, `${path}.old`);
  renameSync(`${path}.new`, path);
  await old.execute("begin");
  await old.backend.run("gui.sqlEditor.close_session", { module_session_id: old.moduleSessionId });
  const rows = [path, `${path}.old`].map((name, index) => {
    const file = new Database(name);
    const found = file
      .prepare(`select a from ${["other", "t"][index]}`)
      .pluck()
      .all();
    file.close();
    return found;
  });
  expect(rows).toEqual([[7], [1]]);
});

it("leaves to a new file what others have written there since it took the place of an open one", async () => {
  const opened = await openSqlite(backend, "pragma journal_mode = wal; create table t (a)");
  const path = await pathOf(opened);
  const attached = `${path}.attached`;
  new Database(attached).exec("pragma journal_mode = wal; create table o (a)").close();
  await opened.execute(`attach '${attached}' as "an ""other"`);
  // Only this log still holds something of a former file, which an open transaction keeps there.
  await opened.execute("insert into o values (1)");
  await opened.execute("begin");
  for (const file of [path, attached]) {
    const other = new Database(`${file}.new`);
    other.exec("pragma journal_mode = wal; create table t (a)").close();
    renameSync(`${file}.new`, file);
  }
  const writer = new Database(path);
  writer.exec("insert into t values (1)");
  await opened.execute("rollback");
  expect(await opened.rows("select a from t")).toEqual([[1]]);
  expect(writer.prepare("select a from t").pluck().all()).toEqual([1]);
  expect(await opened.rows('select count(*) from "an ""other".t')).toEqual([[0]]);
  writer.close();
});

it("writes a new file in the encoding that its parameters name", async () => {
  const file = await openSqlite(backend, "", "encoding = UTF16");
  expect(await file.rows("pragma encoding")).toEqual([["UTF-16le"]]);
});
