import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { awkwardLiterals, awkwardSqliteLiterals } from "../../../protocol/testing/awkward-literals";
import { type ConnectionDetails, DBType, defaultCellValue, quoteIdentifier } from "../../base";
import { convertRowsToObjects, generateColumnInfo } from "../../controls";
import { ShellInterface, ShellInterfaceSqlEditor } from "../../messaging";
import { signIn } from "../connections/testing/sign-in";
import { applyEdits } from "./apply-edits";
import { type EditingInfo, noEdits, type RowChange, withChanges } from "./editing-info";
import { readEditStatements } from "./read-edits";
import type { RowId } from "./row-id";
import { awkwardValues } from "./testing/awkward-values";

type Connection = { backend: ShellInterfaceSqlEditor; details: ConnectionDetails };

let sqlite: Connection;
let ostra: Connection;

beforeAll(async () => {
  const dbFile = `${await signIn()}/values.sqlite3`;
  await ShellInterface.core.createDatabaseFile(dbFile);
  sqlite = await open(DBType.Sqlite, { dbFile });
  const [sample] = await ShellInterface.dbConnections.listDbConnections(1);
  ostra = await open(DBType.Ostra, sample.options);
  await ostra.backend.execute("CREATE SCHEMA edits");
  await ostra.backend.setCurrentSchema("edits");
});

beforeEach(() => setMode("STRICT_TRANS_TABLES"));

async function setMode(mode: string) {
  await ostra.backend.execute(`SET SESSION sql_mode = '${mode}'`);
}

async function open(dbType: DBType, options: object, caption = dbType as string) {
  const details = { dbType, caption, description: "", options };
  const id = await ShellInterface.dbConnections.addDbConnection(1, details as ConnectionDetails);
  const backend = new ShellInterfaceSqlEditor();
  await backend.startSession(details.caption);
  await backend.openConnection([id].flat()[0], undefined, { password: "" });
  return { backend, details: details as ConnectionDetails };
}

/** A table as a result set shows it. */
async function shown({ backend, details }: Connection, name: string, ...keys: string[]) {
  const fullTableName = quoteIdentifier(name);
  const result = await backend.execute(`SELECT * FROM ${fullTableName}`);
  const columns = generateColumnInfo(details.dbType, result?.columns);
  for (const column of columns) column.inPK = keys.includes(column.title);
  const records = convertRowsToObjects(columns, result?.rows);
  const rows = records.map((row) => Object.values(row));
  const schema = details.dbType === DBType.Ostra ? "edits" : "";
  const editing: EditingInfo = noEdits;
  return { columns, editing, fullTableName, origin: { schema }, readOnlyTitles: [], rows };
}

type Shown = Awaited<ReturnType<typeof shown>>;

const noChange = { changes: new Map<string, unknown>(), deleted: false, added: false };

function change(set: Shown, id: RowId, changed: Partial<RowChange>): Shown {
  const rowIndex = set.editing.rowChanges.size;
  const former = set.editing.rowChanges.get(id) ?? { ...noChange, row: {}, rowIndex };
  return { ...set, editing: withChanges(set.editing, [[id, { ...former, ...changed }]]) };
}

const rowsOf = ({ columns, rows }: Shown) =>
  rows.map((values) =>
    Object.fromEntries(columns.map(({ title }, index) => [title, values[index]])),
  );

/** Changes the row that has this number. */
function edit(set: Shown, id: unknown, title: string, value: unknown): Shown {
  const row = rowsOf(set).find((each) => each.id === id)!;
  const { changes } = set.editing.rowChanges.get(String(id)) ?? noChange;
  return change(set, String(id), { row, changes: new Map(changes).set(title, value) });
}

const add = (set: Shown, id: RowId, values: object) =>
  change(set, id, { changes: new Map(Object.entries(values)), added: true });

const remove = (set: Shown, isMeant = (_row: Record<string, unknown>) => true) =>
  rowsOf(set)
    .filter(isMeant)
    .reduce<Shown>((latest, row) => change(latest, String(row.id), { row, deleted: true }), set);

const readable = (value: unknown) =>
  value instanceof ArrayBuffer ? `bytes ${new Uint8Array(value).join()}` : value;

// A test a type: all of them together would outlast the patience for one test on a busy machine.
describe.each([
  ["an SQLite file", DBType.Sqlite, "STRICT_TRANS_TABLES", () => sqlite],
  ["a server", DBType.Ostra, "STRICT_TRANS_TABLES", () => ostra],
  [
    "a server without escapes",
    DBType.Ostra,
    "STRICT_TRANS_TABLES,NO_BACKSLASH_ESCAPES",
    () => ostra,
  ],
  ["a server with quoted names", DBType.Ostra, "STRICT_TRANS_TABLES,ANSI_QUOTES", () => ostra],
])("%s", (_, dbType, mode, get) => {
  beforeEach(() => setMode(mode));

  it.each(Object.entries(awkwardValues[dbType]))(
    "gives back every %s as it was typed, and finds its row by it",
    async (type, values) => {
      const connection = get();
      const { backend } = connection;
      await backend.execute("DROP TABLE IF EXISTS `odd ``name`");
      await backend.execute(`CREATE TABLE \`odd \`\`name\` (id INTEGER, \`a\`\`b\` ${type})`);
      await backend.execute("INSERT INTO `odd ``name` VALUES (-1, NULL)");
      const set = await shown(connection, "odd `name", "id", "a`b");
      const added = values.reduce<Shown>(
        (latest, value, id) => add(latest, `+${id}`, { id, "a`b": value }),
        set,
      );
      const inserted = await applyEdits(connection, added);
      const [, ...rows] = (await shown(connection, "odd `name")).rows;
      expect(rows.map(([, value]) => readable(value))).toEqual(values.map(readable));
      const deleted = await applyEdits(connection, remove({ ...set, rows }));
      expect([inserted.refusal, deleted.affectedRows]).toEqual([undefined, rows.length]);
    },
  );
});

const engines = [
  ["an SQLite file", () => sqlite],
  ["a server", () => ostra],
] as const;

describe.each([
  ["an SQLite file", awkwardSqliteLiterals, () => sqlite],
  ["a server", awkwardLiterals, () => ostra],
])("%s", (_, literals, get) => {
  it.each(Object.entries(literals))(
    "takes each %s back as the kind that it was, and finds its row",
    async (type, given) => {
      const connection = get();
      const { backend, details } = connection;
      const isSqlite = details.dbType === DBType.Sqlite;
      await setMode("ALLOW_INVALID_DATES");
      const content = async (table: string) => {
        const kind = isSqlite ? "typeof(v), hex(v)" : "HEX(v)";
        const answer = await backend.execute(`SELECT id, ${kind} FROM ${table} ORDER BY id`);
        return (answer?.rows ?? []).map((row) => String(row).slice(0, 100));
      };
      for (const table of ["given", "taken"]) {
        await backend.execute(`DROP TABLE IF EXISTS ${table}`);
        await backend.execute(`CREATE TABLE ${table} (id INT PRIMARY KEY, v ${type})`);
      }
      const rows = [...given, "NULL"].map((literal, id) => `(${id}, ${literal})`);
      await backend.execute(`INSERT INTO given VALUES ${rows}`);
      const set = await shown(connection, "given", "id", "v");
      const added = set.rows.reduce<Shown>((latest, [id, v]) => add(latest, `+${id}`, { id, v }), {
        ...set,
        fullTableName: "taken",
      });
      const taken = await applyEdits(connection, added);
      expect(await content("taken")).toEqual(await content("given"));
      // Floats are no keys on a server, and neither are documents.
      const isKey = isSqlite || !/FLOAT|JSON/.test(type);
      const found = remove(set, ({ v }) => isSqlite || v !== null);
      const deleted = isKey ? await applyEdits(connection, found) : undefined;
      expect([taken.refusal, deleted?.refusal]).toEqual([undefined, undefined]);
      if (deleted) expect(deleted.affectedRows).toBe(found.editing.rowChanges.size);
      // Nothing of it counts as changed by others.
      const filled = await shown(connection, "taken", "id");
      const emptied = filled.rows.reduce<Shown>((set, [id]) => edit(set, id, "v", null), filled);
      const written = await applyEdits(connection, emptied);
      expect(written).toEqual({ affectedRows: expect.any(Number), taken: expect.any(Map) });
      const latest = await shown(connection, "taken", "id");
      const { affectedRows } = await applyEdits(connection, remove(latest));
      expect(affectedRows).toBe(set.rows.length);
    },
  );
});

async function goods(connection: Connection) {
  const { backend } = connection;
  await backend.execute("DROP TABLE IF EXISTS goods");
  await backend.execute(
    "CREATE TABLE goods (id INTEGER PRIMARY KEY, name VARCHAR(9) DEFAULT 'it''s' UNIQUE, price INT)",
  );
  await backend.execute("INSERT INTO goods VALUES (1, 'a', 10), (2, 'b', 20), (3, 'c', 30)");
  return shown(connection, "goods", "id");
}

it.each(engines)("%s takes all kinds of changes at once", async (_, get) => {
  const connection = get();
  const set = await goods(connection);
  let edited = edit(set, 1, "id", 7);
  edited = edit(edited, 1, "name", defaultCellValue);
  edited = edit(edited, 2, "price", null);
  edited = remove(edited, ({ id }) => id === 3);
  // In place of the one that goes.
  edited = add(edited, "+1", { id: 3, name: "new", price: defaultCellValue });
  const taken = new Map<string, object>([
    ["1", { id: 7, name: "it's", price: 10 }],
    ["2", { id: 2, name: "b", price: null }],
    ["+1", { id: 3, name: "new", price: null }],
  ]);
  expect(await applyEdits(connection, edited)).toEqual({ affectedRows: 4, taken });
  const { rows } = await shown(connection, "goods");
  expect(rows.sort(([a], [b]) => Number(a) - Number(b))).toEqual([
    [2, "b", null],
    [3, "new", null],
    [7, "it's", 10],
  ]);
});

it.each(engines)("%s tells the numbers that it gave to new rows", async (name, get) => {
  const connection = get();
  const counted = name === "a server" ? "AUTO_INCREMENT" : "";
  await connection.backend.execute(
    `CREATE TABLE counted (id INTEGER PRIMARY KEY ${counted}, a INT)`,
  );
  const set = await shown(connection, "counted", "id");
  set.columns[0].autoIncrement = true;
  const added = [defaultCellValue, 8, defaultCellValue].reduce<Shown>(
    (latest, id, index) => add(latest, `+${index}`, { id }),
    set,
  );
  const { taken } = await applyEdits(connection, added);
  expect([...taken!]).toEqual([
    ["+0", { id: 1, a: null }],
    ["+1", { id: 8, a: null }],
    ["+2", { id: 9, a: null }],
  ]);
});

it.each(engines)("%s tells the keys that it made for new rows", async (name, get) => {
  const connection = get();
  const made = name === "a server" ? "uuid()" : "lower(hex(randomblob(8)))";
  await connection.backend.execute(
    `CREATE TABLE made (shop INT DEFAULT 7, id VARCHAR(36) DEFAULT (${made}), a INT, PRIMARY KEY (shop, id))`,
  );
  const set = await shown(connection, "made", "shop", "id");
  const byDefault = { shop: defaultCellValue, id: defaultCellValue };
  const { taken } = await applyEdits(
    connection,
    [1, 2].reduce<Shown>((latest, a) => add(latest, `+${a}`, { ...byDefault, a }), set),
  );
  const { rows } = await shown(connection, "made");
  expect(rows).toHaveLength(2);
  for (const [shop, id, a] of rows) expect(taken!.get(`+${a}`)).toEqual({ shop, id, a });
});

it.each(engines)("%s gives a new row whose key a trigger makes no other one", async (name, get) => {
  const connection = get();
  const { backend } = connection;
  await backend.execute("CREATE TABLE tickets (id VARCHAR(9) PRIMARY KEY, a VARCHAR(9), b INT)");
  await backend.execute("INSERT INTO tickets VALUES ('x1', 'open', 7)");
  await backend.execute(
    name === "a server"
      ? "CREATE TRIGGER named BEFORE INSERT ON tickets FOR EACH ROW SET NEW.id = CONCAT('k', NEW.b), NEW.a = 'new'"
      : "CREATE TRIGGER named AFTER INSERT ON tickets BEGIN UPDATE tickets SET id = 'k', a = 'new' WHERE id IS NULL; END",
  );
  const set = await shown(connection, "tickets", "id");
  let edited = add(set, "+", { id: defaultCellValue, a: "open", b: 7 });
  // A file would refuse it.
  if (name === "a server") edited = add(edited, "+x1", { id: "x1", a: "open", b: 8 });
  const { taken } = await applyEdits(connection, edited);
  // Only files have numbers for all rows.
  const known = name === "a server" ? [] : [["+", { id: "k", a: "new", b: 7 }]];
  expect([...taken!]).toEqual(known);
});

it("takes no new row for the one before it, whose key it was to have until a trigger gave it another", async () => {
  await ostra.backend.execute("CREATE TABLE seats (id INT PRIMARY KEY, a VARCHAR(9))");
  await ostra.backend.execute(
    "CREATE TRIGGER next BEFORE INSERT ON seats FOR EACH ROW " +
      "SET NEW.id = NEW.id + (SELECT COUNT(*) FROM seats WHERE id = NEW.id)",
  );
  const set = add(await shown(ostra, "seats", "id"), "+1", { id: 7, a: "first" });
  const { taken } = await applyEdits(ostra, add(set, "+2", { id: "7.0", a: "second" }));
  expect([...taken!]).toEqual([["+1", { id: 7, a: "first" }]]);
});

it("tells what a file has made of rows without a key", async () => {
  const { backend } = sqlite;
  await backend.execute("CREATE TABLE log (a, at, twice AS (a * 2))");
  await backend.execute("INSERT INTO log (a, at) VALUES (1, NULL), (5, 'early')");
  await backend.execute(
    "CREATE TRIGGER stamp AFTER INSERT ON log BEGIN UPDATE log SET at = 'now' WHERE rowid = new.rowid; END",
  );
  const set = await shown(sqlite, "log", "a", "at", "twice");
  const row = rowsOf(set)[0];
  let edited: Shown = { ...set, readOnlyTitles: ["twice"] as never[] };
  edited = change(edited, "1", { row, changes: new Map([["a", 5]]) });
  edited = add(edited, "+1", { a: 7, at: defaultCellValue, twice: defaultCellValue });
  const taken = new Map([
    ["1", { a: 5, at: null, twice: 10 }],
    ["+1", { a: 7, at: "now", twice: 14 }],
  ]);
  expect(await applyEdits(sqlite, edited)).toEqual({ affectedRows: 2, taken });
});

it("leaves the bytes and bits of a new row's key as its table makes them", async () => {
  const { backend } = ostra;
  await backend.execute(
    "CREATE TABLE bytes (id VARBINARY(36) DEFAULT (uuid()), code BINARY(2) DEFAULT 'ab', " +
      "bits BIT(8) DEFAULT b'101', PRIMARY KEY (id, code, bits))",
  );
  const set = await shown(ostra, "bytes", "id", "code", "bits");
  const [id, code, bits] = Array(3).fill(defaultCellValue);
  expect(await applyEdits(ostra, add(set, "+1", { id, code, bits }))).toMatchObject({
    affectedRows: 1,
  });
  const stored = await backend.execute("SELECT LENGTH(id), code = 'ab', bits + 0 FROM bytes");
  expect(stored?.rows).toEqual([[36, 1, 5]]);
});

it.each(engines)("%s tells what a trigger made of a changed row", async (name, get) => {
  const connection = get();
  const { backend } = connection;
  await backend.execute("CREATE TABLE noted (id INTEGER PRIMARY KEY, paid INT, times INT)");
  await backend.execute("INSERT INTO noted VALUES (1, 0, 0)");
  await backend.execute(
    name === "a server"
      ? "CREATE TRIGGER note BEFORE UPDATE ON noted FOR EACH ROW SET NEW.times = OLD.times + 1"
      : "CREATE TRIGGER note AFTER UPDATE OF paid ON noted BEGIN UPDATE noted SET times = times + 1; END",
  );
  const set = await shown(connection, "noted", "id");
  const { taken } = await applyEdits(connection, edit(set, 1, "paid", 1));
  const row = { ...rowsOf(set)[0], ...taken?.get("1") };
  const deleted = await applyEdits(connection, change(set, "1", { row, deleted: true }));
  expect(deleted).toEqual({ affectedRows: 1, taken: new Map() });
});

it.each(engines)("%s is left as it was when one of the changes fails", async (_, get) => {
  const connection = get();
  const set = await goods(connection);
  const first = edit(set, 1, "price", 11);
  const doubled = edit(edit(first, 2, "name", "c"), 3, "price", 33);
  const clash = await applyEdits(connection, doubled);
  const refusal = { id: "2", reason: expect.stringMatching(/c|name/) };
  expect(clash).toEqual({ affectedRows: 0, refusal });

  await connection.backend.execute("DELETE FROM goods WHERE id = 3");
  const missing = await applyEdits(connection, edit(first, 3, "price", 5));
  expect(missing.refusal).toEqual({ id: "3", reason: expect.stringContaining("not found") });
  // What is gone already is as it should be. It can also have got another key, and is still seen then.
  const gone = await applyEdits(
    connection,
    remove(first, ({ id }) => id === 3),
  );
  expect(gone).toEqual({ affectedRows: 1, isRowMissing: true, taken: expect.any(Map) });

  // The key of the result is not that of the table.
  await connection.backend.execute("UPDATE goods SET price = 10");
  const price = set.columns.map((column) => ({ ...column, inPK: column.title === "price" }));
  const many = await applyEdits(connection, edit({ ...set, columns: price }, 1, "price", 0));
  expect(many.refusal?.reason).toBe("This would change 2 rows instead of one.");
  expect((await shown(connection, "goods")).rows.map(([, , value]) => value)).toEqual([10, 10]);
});

it.each(engines)("%s keeps the user's transaction when a change fails in it", async (_, get) => {
  const connection = get();
  const { backend } = connection;
  const set = await goods(connection);
  await backend.startTransaction();
  await backend.execute("UPDATE goods SET price = 1 WHERE id = 1");
  const clash = (seen: Shown) => edit(edit(seen, 2, "price", 2), 3, "name", "b");
  expect((await applyEdits(connection, clash(set))).refusal?.id).toBe("3");
  const prices = async () => (await shown(connection, "goods")).rows.map(([, , price]) => price);
  expect(await prices()).toEqual([1, 20, 30]);
  await applyEdits(connection, edit(set, 2, "price", 2));
  await backend.execute("ROLLBACK").catch(() => {});
  expect(await prices()).toEqual([1, 2, 30]);

  // Of a transaction that the changes have begun themselves, nothing is left.
  await backend.setAutoCommit(false);
  const latest = await shown(connection, "goods", "id");
  expect((await applyEdits(connection, clash(latest))).refusal?.id).toBe("3");
  expect(backend.session.inTransaction).toBe(false);
  await backend.setAutoCommit(true);
});

it("doesn't let a lenient server cut what was typed", async () => {
  const set = await goods(ostra);
  await setMode("");
  const cut = await applyEdits(ostra, edit(set, 1, "name", "longer than nine"));
  expect(cut.refusal).toBeDefined();
  expect((await shown(ostra, "goods")).rows[0][1]).toBe("a");
});

it("reaches the table that was shown after another schema became the current one", async () => {
  const set = edit(await goods(ostra), 1, "price", 11);
  const preview = async () => (await readEditStatements(ostra, set))[0].sql;
  expect(await preview()).toMatch(/^UPDATE `goods` /);
  await ostra.backend.execute("USE shop");
  expect(await preview()).toMatch(/^UPDATE `edits`\.`goods` /);
  expect((await applyEdits(ostra, set)).affectedRows).toBe(1);
  await ostra.backend.execute("USE edits");
});

it.each([
  ['"name"', "name"],
  ["active", "active"],
  ["(1 + 1)", 2],
])("sets an SQLite field to its default %s", async (expression, value) => {
  await sqlite.backend.execute("DROP TABLE IF EXISTS kinds");
  await sqlite.backend.execute(
    `CREATE TABLE kinds (id INTEGER PRIMARY KEY, name, active, kind DEFAULT ${expression})`,
  );
  await sqlite.backend.execute("INSERT INTO kinds VALUES (1, 'Ann', 1, 'x')");
  await applyEdits(sqlite, edit(await shown(sqlite, "kinds", "id"), 1, "kind", defaultCellValue));
  expect((await shown(sqlite, "kinds")).rows).toEqual([[1, "Ann", 1, value]]);
});

it("keeps SQLite's foreign keys while it applies changes, and no longer", async () => {
  const set = await goods(sqlite);
  await sqlite.backend.execute("CREATE TABLE prices (good REFERENCES goods)");
  await sqlite.backend.execute("INSERT INTO prices VALUES (1)");
  expect((await applyEdits(sqlite, edit(set, 1, "id", 5))).refusal).toBeDefined();
  expect((await sqlite.backend.execute("DELETE FROM goods"))?.rowsAffected).toBe(3);
  await sqlite.backend.execute("DROP TABLE prices");
});

it("changes no row that others have put in the place of the one that was seen", async () => {
  const other = await open(DBType.Sqlite, sqlite.details.options, "another program");
  const seen = edit(await goods(sqlite), 1, "price", 5);
  await other.backend.execute("UPDATE goods SET price = 7 WHERE id = 2");
  expect(await applyEdits(sqlite, seen)).toMatchObject({ affectedRows: 1 });
  const again = edit(await shown(sqlite, "goods", "id"), 1, "price", 6);
  await other.backend.execute("DELETE FROM goods WHERE id = 1");
  await other.backend.execute("INSERT INTO goods VALUES (1, 'new', 5)");
  const refused = { affectedRows: 0, otherRows: '"1, new, 5". Yours: "6"' };
  expect(await applyEdits(sqlite, again)).toMatchObject(refused);
  expect(sqlite.backend.session.inTransaction).toBe(false);
  // Also what others write while the client waits for them.
  await other.backend.execute("BEGIN IMMEDIATE");
  await other.backend.execute("UPDATE goods SET price = 7 WHERE id = 1");
  const waiting = applyEdits(sqlite, again);
  await other.backend.execute("COMMIT");
  expect(await waiting).toMatchObject({ otherRows: '"1, new, 7". Yours: "6"' });
  // Who has agreed is not asked again, however often the row is written to.
  await other.backend.execute("UPDATE goods SET price = 8 WHERE id = 1");
  expect(await applyEdits(sqlite, { ...again, isAgreed: true })).toMatchObject({ affectedRows: 1 });
  await other.backend.closeSession();
});

it("leaves attached files to others while it changes rows of another one", async () => {
  const dbFile = String(sqlite.details.options.dbFile).replace("values", "attached");
  await ShellInterface.core.createDatabaseFile(dbFile);
  const other = await open(DBType.Sqlite, { dbFile }, "the attached file");
  await other.backend.execute("BEGIN IMMEDIATE");
  await sqlite.backend.execute(`ATTACH '${dbFile}' AS attached`);
  const set = await goods(sqlite);
  expect(await applyEdits(sqlite, edit(set, 1, "price", 5))).toMatchObject({ affectedRows: 1 });
  await other.backend.closeSession();
  await sqlite.backend.execute("DETACH attached");
});

it("overwrites or deletes on a server only what the user has seen there", async () => {
  const { backend } = ostra;
  const set = await goods(ostra);
  await backend.execute("CREATE USER clerk");
  await backend.execute("GRANT SELECT (id, name), UPDATE (name) ON goods TO clerk");
  const options = { ...ostra.details.options, user: "clerk", schema: "edits" };
  const clerk = await open(DBType.Ostra, options, "a clerk");
  // The server writes values in its own way.
  const price = edit({ ...set, rows: [[1, "a", "10.0"]] }, 1, "price", "7");
  expect(await applyEdits(ostra, price)).toMatchObject({ affectedRows: 1 });
  const change = (value: string) => edit(set, 1, "name", value);
  expect(await applyEdits(clerk, change("A"))).toMatchObject({ affectedRows: 1 });
  const late = change("mine");
  expect(await applyEdits(ostra, late)).toMatchObject({
    affectedRows: 0,
    otherRows: '"1, A". Yours: "mine"',
  });
  expect(backend.session.inTransaction).toBe(false);

  // His own transaction goes on reading what was there when it began.
  const latest = await shown(ostra, "goods", "id");
  await backend.startTransaction();
  await backend.execute("SELECT * FROM goods");
  expect(await applyEdits(clerk, { ...change("his"), isAgreed: true })).toMatchObject({
    affectedRows: 1,
  });
  expect(
    await applyEdits(
      ostra,
      remove(latest, ({ id }) => id === 1),
    ),
  ).toMatchObject({
    otherRows: '"1, his, 7". Yours: deleted',
  });
  await backend.rollbackTransaction();
  expect(await applyEdits(ostra, { ...late, isAgreed: true })).toMatchObject({ affectedRows: 1 });
  await clerk.backend.closeSession();
});

it("changes rows of wide SQLite tables that only another program can sort", async () => {
  const { backend } = sqlite;
  const others = Array.from({ length: 1100 }, (_, index) => `c${index}`);
  await backend.execute(`CREATE TABLE wide (id INTEGER PRIMARY KEY, a COLLATE NOCASE, ${others})`);
  await backend.execute("INSERT INTO wide (id, a) VALUES (1, 'b')");
  await backend.execute("PRAGMA writable_schema = ON");
  await backend.execute(
    "UPDATE sqlite_schema SET sql = replace(sql, 'NOCASE', 'german') WHERE name = 'wide'",
  );
  await backend.execute("PRAGMA writable_schema = OFF");
  await expect(backend.execute("SELECT id FROM wide ORDER BY a")).rejects.toThrow("german");
  const set = await shown(sqlite, "wide", "id");
  const result = await applyEdits(sqlite, edit(set, 1, "a", "c"));
  expect(result).toEqual({ affectedRows: 1, taken: expect.any(Map) });
  await backend.execute("DROP TABLE wide");
});

it("changes SQLite rows whose foreign key leads nowhere", async () => {
  await sqlite.backend.execute("CREATE TABLE lost (id INTEGER PRIMARY KEY, a REFERENCES nobody)");
  await sqlite.backend.execute("INSERT INTO lost VALUES (1, 1)");
  const set = await shown(sqlite, "lost", "id");
  const result = await applyEdits(sqlite, edit(set, 1, "a", 2));
  expect(result).toEqual({ affectedRows: 1, taken: expect.any(Map) });
});

it.each(engines)("%s misses no row that went with another one", async (_, get) => {
  const connection = get();
  await connection.backend.execute(
    "CREATE TABLE tree (id INTEGER PRIMARY KEY, parent INT, " +
      "FOREIGN KEY (parent) REFERENCES tree (id) ON DELETE CASCADE)",
  );
  await connection.backend.execute("INSERT INTO tree VALUES (1, NULL), (2, 1)");
  const set = await shown(connection, "tree", "id");
  expect(await applyEdits(connection, remove(set))).toEqual({ affectedRows: 1, taken: new Map() });
});

it("applies the deletion of an SQLite row that a trigger only marks", async () => {
  const set = await goods(sqlite);
  await sqlite.backend.execute(
    `CREATE TRIGGER marks BEFORE DELETE ON goods BEGIN
      UPDATE goods SET price = 0 WHERE id = OLD.id; SELECT RAISE(IGNORE); END`,
  );
  const result = await applyEdits(
    sqlite,
    remove(set, ({ id }) => id === 1),
  );
  expect(result).toEqual({ affectedRows: 0, taken: new Map() });
  expect((await shown(sqlite, "goods")).rows[0]).toEqual([1, "a", 0]);
});

it("overwrites no letters of a text that is not in UTF-8", async () => {
  await goods(sqlite);
  const latin = "CAST(X'4DFC6C6C6572' AS TEXT)";
  await sqlite.backend.execute(`UPDATE goods SET name = ${latin} WHERE id = 1`);
  const set = await shown(sqlite, "goods", "id");
  const isThere = `SELECT COUNT(*) FROM goods WHERE name = ${latin}`;
  const apply = () => applyEdits(sqlite, edit(set, 1, "name", "M\uFFFDller!"));
  expect((await apply()).refusal?.reason).toContain("UTF-8");
  // Another session has not read the text.
  await sqlite.backend.reconnect();
  expect((await apply()).refusal?.reason).toContain("UTF-8");
  expect((await sqlite.backend.execute(isThere))?.rows).toEqual([[1]]);
  await applyEdits(sqlite, edit(set, 1, "name", "Müller"));
  expect((await sqlite.backend.execute(isThere))?.rows).toEqual([[0]]);
});

it("says that nobody knows when the connection is lost over the commit", async () => {
  const lost = await open(DBType.Ostra, ostra.details.options, "lost");
  const { backend } = lost;
  await backend.execute("CREATE TABLE edits.once (id INT PRIMARY KEY)");
  await backend.setCurrentSchema("edits");
  const set = await shown(lost, "once", "id");
  vi.spyOn(backend, "commitTransaction").mockImplementation(async () => {
    await backend.execute("COMMIT");
    await backend.killSession();
    throw new Error("Lost connection");
  });
  const unknown = { affectedRows: 0, isUnknown: true };
  expect(await applyEdits(lost, add(set, "+1", { id: 1 }))).toEqual(unknown);
});
