import { afterAll, beforeEach, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();

beforeEach(() => {
  client.run("DROP TABLE IF EXISTS t, u");
  client.run(`CREATE TABLE t (
    id INT AUTO_INCREMENT PRIMARY KEY, name VARCHAR(5) UNIQUE, n TINYINT UNSIGNED DEFAULT 7,
    price DECIMAL(5,2) NOT NULL DEFAULT 1.5, day DATE, kind ENUM('a', 'b'), flags SET('x', 'y', 'z'),
    bits BIT(4), big BIGINT UNSIGNED, data JSON, raw VARBINARY(4),
    changed DATETIME ON UPDATE CURRENT_TIMESTAMP
  )`);
  client.run("INSERT INTO t (name) VALUES ('one'), ('two'), ('three')");
});
afterAll(() => server.stop());

it("keeps values in the form of their columns", () => {
  client.run(
    "INSERT INTO t VALUES (10, 'four', '12', 2.345, '2024-2-9 10:00', 'B', 'z,x', b'101', 18446744073709551615, " +
      '\'{"b":12345678901234567890,"a":[1,2]}\', 0x00FF, NULL)',
  );
  expect(client.rows("SELECT * FROM t WHERE id = 10")).toEqual([
    [
      10,
      "four",
      12,
      "2.35",
      "2024-02-09",
      "b",
      "x,z",
      5,
      18446744073709551615n,
      '{"a": [1, 2], "b": 12345678901234567890}',
      Buffer.from([0, 255]),
      null,
    ],
  ]);
  client.run("UPDATE t SET raw = price WHERE id = 1");
  expect(client.value("SELECT raw FROM t WHERE id = 1")).toEqual(Buffer.from("1.50"));
});

it("takes numbers for the places of named values", () => {
  client.run("INSERT INTO t (id, kind, flags) VALUES (4, 2, 5), (5, '2', 0)");
  expect(client.rows("SELECT kind, flags FROM t WHERE id > 3")).toEqual([
    ["b", "x,z"],
    ["b", ""],
  ]);
});

it.each([
  ["INSERT INTO t (name) VALUES ('one')", "1062: Duplicate entry 'one' for key 't.name'"],
  ["INSERT INTO t (id) VALUES (3)", "1062: Duplicate entry '3' for key 't.PRIMARY'"],
  ["UPDATE t SET name = 'one' WHERE id = 2", "1062: Duplicate entry 'one' for key 't.name'"],
  ["INSERT INTO t (id) VALUES (6), (0), (5), (7)", "1062: Duplicate entry '7' for key 't.PRIMARY'"],
  [
    "INSERT INTO t (name) VALUES ('one') ON DUPLICATE KEY UPDATE name = 'two'",
    "1062: Duplicate entry 'two' for key 't.name'",
  ],
  ["UPDATE t SET id = NULL", "1048: Column 'id' cannot be null"],
  [
    "INSERT INTO t (name) VALUES ('ok'), ('too long')",
    "1406: Data too long for column 'name' at row 2",
  ],
  ["INSERT INTO t (n) VALUES (256)", "1264: Out of range value for column 'n' at row 1"],
  ["INSERT INTO t (n) VALUES ('x')", "1366: Incorrect integer value: 'x' for column 'n' at row 1"],
  [
    "UPDATE t SET name = CONVERT(x'ff' USING utf8mb4)",
    "1300: Invalid utf8mb4 character string: 'FF'",
  ],
  ["INSERT INTO t (price) VALUES (1000)", "1264: Out of range value for column 'price' at row 1"],
  ["UPDATE t SET price = NULL", "1048: Column 'price' cannot be null"],
  [
    "INSERT INTO t (day) VALUES ('2024-02-30')",
    "1292: Incorrect date value: '2024-02-30' for column 'day' at row 1",
  ],
  ["INSERT INTO t (day) VALUES ('0000-00-00')", /^1292/],
  ["INSERT INTO t (n) VALUES (1 / 0)", "1365: Division by 0"],
  ["UPDATE t SET n = n % (id - 3)", "1365: Division by 0"],
  [
    "UPDATE t SET day = STR_TO_DATE('31.2.2024', '%d.%m.%Y')",
    "1411: Incorrect datetime value: '31.2.2024' for function str_to_date",
  ],
  ["UPDATE t SET day = CAST('2024-02-30' AS DATE)", "1292: Incorrect date value: '2024-02-30'"],
  ["UPDATE t SET day = DATE('31.2.2024')", "1292: Incorrect datetime value: '31.2.2024'"],
  ["UPDATE t SET day = name + INTERVAL 1 DAY", "1292: Incorrect datetime value: 'one'"],
  ["UPDATE t SET name = DATE_FORMAT(name, '%d.%m')", "1292: Incorrect datetime value: 'one'"],
  ["UPDATE t SET name = name || '!'", "1292: Truncated incorrect DOUBLE value: 'one'"],
  ["UPDATE t SET name = 'four' AND n = 4", "1292: Truncated incorrect DOUBLE value: 'four'"],
  ["DELETE FROM t WHERE CONCAT('31.1.', 2024) > day", "1525: Incorrect DATE value: '31.1.2024'"],
  ["INSERT INTO t (kind) VALUES ('c')", "1265: Data truncated for column 'kind' at row 1"],
  ["INSERT INTO t (flags) VALUES (8)", "1265: Data truncated for column 'flags' at row 1"],
  ["INSERT INTO t (data) VALUES ('{')", /^3140: Invalid JSON text/],
  ["INSERT INTO t (name, n) VALUES (1)", "1136: Column count doesn't match value count at row 1"],
  ["INSERT INTO t (id, id) VALUES (8, 9)", "1110: Column 'id' specified twice"],
  ["INSERT INTO t (nope) VALUES (1)", "1054: Unknown column 'nope' in 'field list'"],
])("%s fails and changes nothing", (sql, error) => {
  expect(client.error(sql)).toMatch(error);
  expect(client.rows("SELECT id, name, n FROM t")).toEqual([
    [1, "one", 7],
    [2, "two", 7],
    [3, "three", 7],
  ]);
});

it("puts empty values of a type's whole length where a lenient statement has none", () => {
  client.run("SET sql_mode = ''");
  client.run("CREATE TABLE codes (id INT, code BINARY(3) NOT NULL, at DATETIME(3), t TIME(1))");
  client.run("INSERT INTO codes (id, at, t) VALUES (1, '2024-02-30', 'x')");
  expect(client.rows("SELECT HEX(code), at, t FROM codes WHERE at = '0000-00-00'")).toEqual([
    ["000000", "0000-00-00 00:00:00.000", "00:00:00.0"],
  ]);
  client.run("DROP TABLE codes");
  client.run("SET sql_mode = DEFAULT");
});

it("begins a required ENUM with its first value", () => {
  client.run("CREATE TABLE u (id INT, state ENUM('open', 'done') NOT NULL)");
  client.run("INSERT INTO u (id) VALUES (1)");
  client.run("INSERT INTO u VALUES (2, DEFAULT)");
  expect(client.rows("SELECT state FROM u")).toEqual([["open"], ["open"]]);
});

it("chooses no more rows than it is asked to, whatever the columns are called", () => {
  client.run("CREATE TABLE numbers (rowid INT, _rowid_ INT, oid INT)");
  client.run("INSERT INTO numbers VALUES (1, 1, 1), (1, 1, 1)");
  expect(client.error("DELETE FROM numbers LIMIT 1")).toMatch(/^1235/);
  client.run("ALTER TABLE numbers ADD id INT AUTO_INCREMENT PRIMARY KEY");
  expect(client.run("DELETE FROM numbers ORDER BY id LIMIT 1")).toBe(1);
  expect(client.run("UPDATE numbers SET oid = 2")).toBe(1);
  client.run("DROP TABLE numbers");
});

it("takes over what another column holds, but for what its own refuses", () => {
  client.run("CREATE TABLE s (v TINYINT, day DATE)");
  client.run("CREATE TABLE d (v TINYINT NOT NULL, day DATE)");
  const copied = (...rows: string[]) => {
    client.run("SET sql_mode = ''");
    client.run("DELETE FROM s");
    client.run(`INSERT INTO s VALUES ${rows.join()}`);
    client.run("SET sql_mode = DEFAULT");
    return (list: string) => client.error(`INSERT INTO d ${list}`).slice(0, 4);
  };
  expect(copied("(-128, '2024-01-01')")("SELECT * FROM s")).toBe("no e");
  expect(client.rows("SELECT * FROM d")).toEqual([[-128, "2024-01-01"]]);
  expect(copied("(-128, NULL)")("SELECT -v, day FROM s UNION ALL SELECT * FROM s")).toBe("1264");
  expect(copied("(NULL, NULL)")("SELECT * FROM s")).toBe("1048");
  expect(copied("(1, '0000-00-00')")("SELECT * FROM s")).toBe("1292");
  client.run("DROP TABLE s, d");
});

it.each<[string, number, string]>([
  ["UPDATE t SET n = 7", 0, "1 one 7, 2 two 7, 3 three 7"],
  ["UPDATE t SET id = id + 1 ORDER BY id DESC", 3, "2 one 7, 3 two 7, 4 three 7"],
  [
    "UPDATE t SET n = n + id, id = id + 10 ORDER BY id DESC LIMIT 2",
    2,
    "1 one 7, 12 two 9, 13 three 10",
  ],
  ["UPDATE t SET n = 1, id = n + 20 WHERE id = 1", 1, "2 two 7, 3 three 7, 21 one 1"],
  // A hard blank before a number is one, as where the text itself is stored.
  ["UPDATE t SET n = '\u00a05' + id WHERE id = 1", 1, "1 one 6, 2 two 7, 3 three 7"],
  ["UPDATE t SET n = 1 WHERE name > 'p' LIMIT 1", 1, "1 one 7, 2 two 1, 3 three 7"],
  ["UPDATE t SET name = 'ONE' WHERE id = 1", 1, "1 ONE 7, 2 two 7, 3 three 7"],
  ["UPDATE t SET n = DEFAULT, name = DEFAULT WHERE id = 2", 1, "1 one 7, 2 NULL 7, 3 three 7"],
  [
    "UPDATE t SET n = DEFAULT(n) + id WHERE n = DEFAULT(t.n) AND id = 2",
    1,
    "1 one 7, 2 two 9, 3 three 7",
  ],
  [
    "INSERT INTO t (name, n) VALUES ('new', 2 * DEFAULT(n))",
    1,
    "1 one 7, 2 two 7, 3 three 7, 4 new 14",
  ],
  ["UPDATE t JOIN (SELECT 3 AS k) x ON x.k = t.id SET t.n = x.k", 1, "1 one 7, 2 two 7, 3 three 3"],
  ["DELETE FROM t WHERE name <=> NULL OR id > 1 LIMIT 1", 1, "1 one 7, 3 three 7"],
  ["DELETE a FROM t AS a JOIN t AS b ON b.id = a.id + 1", 2, "3 three 7"],
  // Halves go away from zero, on both sides of it.
  [
    "INSERT INTO t (id, n) VALUES (-1.5, 1.5), ('-2.5', '2.5')",
    2,
    "-3 NULL 3, -2 NULL 2, 1 one 7, 2 two 7, 3 three 7",
  ],
  ["INSERT INTO t SET name = 'new', n = DEFAULT", 1, "1 one 7, 2 two 7, 3 three 7, 4 new 7"],
  [
    "INSERT INTO t (id, name) SELECT id + 5, LEFT(name, 2) FROM t WHERE id < 3",
    2,
    "1 one 7, 2 two 7, 3 three 7, 6 on 7, 7 tw 7",
  ],
  [
    "INSERT IGNORE INTO t (name, n) VALUES ('one', 1), ('too long', 300)",
    1,
    "1 one 7, 2 two 7, 3 three 7, 5 too l 255",
  ],
  ["REPLACE INTO t (name, n) VALUES ('one', 1), ('x', 2)", 3, "2 two 7, 3 three 7, 4 one 1, 5 x 2"],
  [
    "INSERT INTO t (name, n) VALUES ('one', 1), ('x', 2) ON DUPLICATE KEY UPDATE n = n + VALUES(n)",
    3,
    "1 one 8, 2 two 7, 3 three 7, 5 x 2",
  ],
  [
    "INSERT INTO t (name, n) VALUES ('one', 5) AS new ON DUPLICATE KEY UPDATE n = new.n * 2",
    2,
    "1 one 10, 2 two 7, 3 three 7",
  ],
])("%s changes %i rows", (sql, count, rest) => {
  expect(client.run(sql)).toBe(count);
  const rows = client.rows("SELECT CONCAT_WS(' ', id, IFNULL(name, 'NULL'), n) FROM t ORDER BY id");
  expect(rows.flat().join(", ")).toBe(rest);
});

it.each([
  ["UPDATE t JOIN other.t ON shop.t.id = other.t.id SET other.t.n = 5", 7, 5],
  ["UPDATE t JOIN other.t ON shop.t.id = other.t.id SET shop.t.n = 5, other.t.n = 6", 5, 6],
  ["DELETE other.t FROM t JOIN other.t USING (id)", 7, undefined],
  ["DELETE t FROM other.t JOIN t USING (id)", undefined, 7],
  ["UPDATE t SET other.t.n = 5", 7, 7],
  ["DELETE FROM t WHERE NOT EXISTS (SELECT 1 FROM other.t WHERE other.t.id = shop.t.id + 2)", 7, 7],
  ["WITH t AS (SELECT 1 AS id) DELETE t FROM t JOIN other.t x USING (id)", 7, 7],
])("tells tables of two schemas apart by %s", (sql, here, there) => {
  client.run("CREATE SCHEMA other");
  client.run("CREATE TABLE other.t AS SELECT id, n FROM t");
  client.error(sql);
  const value = (schema: string) => client.value(`SELECT n FROM ${schema}.t WHERE id = 1`);
  const left = [value("shop"), value("other")];
  client.run("DROP SCHEMA other");
  expect(left).toEqual([here, there]);
});

it("gives out numbers and remembers the first of them", () => {
  client.run("INSERT INTO t (name) VALUES ('a'), ('b')");
  expect(client.value("SELECT LAST_INSERT_ID()")).toBe(4);
  client.run("INSERT INTO t (id, name) VALUES (0, 'c')");
  expect(client.value("SELECT LAST_INSERT_ID()")).toBe(6);
  client.run("CREATE TABLE u (grp INT, id INT AUTO_INCREMENT, PRIMARY KEY (grp, id), KEY (id))");
  client.run("INSERT INTO u (grp) VALUES (1), (1), (2)");
  expect(client.rows("SELECT * FROM u")).toEqual([
    [1, 1],
    [1, 2],
    [2, 3],
  ]);
});

it.each([
  ["(3), (NULL), (NULL), (20)", 4],
  ["(NULL), (20)", 3],
  ["(1), (NULL)", 3],
  ["(9007199254740993), (NULL)", 9007199254740994n],
])("remembers the first number that it gave among rows that bring their own: %s", (rows, first) => {
  for (const kind of ["", "TEMPORARY"]) {
    client.run(`CREATE ${kind} TABLE mixed (id BIGINT AUTO_INCREMENT PRIMARY KEY)`);
    client.run("INSERT INTO mixed VALUES (NULL), (NULL)");
    client.run("DELETE FROM mixed");
    client.run(`INSERT INTO mixed VALUES ${rows}`);
    expect(client.value("SELECT LAST_INSERT_ID()")).toBe(first);
    client.run("DROP TABLE mixed");
  }
});

it.each([
  ["INSERT INTO numbered (id, b) SELECT b + 20, b + 20 FROM numbered", 1],
  ["REPLACE INTO numbered (id, b) SELECT id, b + 9 FROM numbered", 1],
  ["INSERT INTO numbered (b) VALUES (10), (1), (11) ON DUPLICATE KEY UPDATE b = b + 100", 4],
  ["INSERT INTO numbered (b) VALUES (1), (10), (11) ON DUPLICATE KEY UPDATE b = b + 100", 5],
  ["INSERT INTO numbered (id, b) VALUES (9, 9), (NULL, 10), (0, 11)", 10],
  ["INSERT IGNORE INTO numbered VALUES (NULL, 1), (50, 50)", 1],
  ["INSERT IGNORE INTO numbered VALUES (NULL, 9), (4, 10)", 4],
  ["REPLACE INTO numbered (b) VALUES (8), (8), (9)", 4],
  ["INSERT IGNORE INTO numbered VALUES (NULL, 1), (4, 9)", 1],
  ["INSERT IGNORE INTO numbered VALUES (NULL, 1), (4, 9), (NULL, 1), (NULL, 10)", 6],
  ["INSERT INTO numbered (b) VALUES (9), (9), (10) ON DUPLICATE KEY UPDATE id = 50", 4],
])("remembers the first number that a row has got and kept: %s", (sql, first) => {
  for (const trigger of ["", "CREATE TRIGGER a AFTER INSERT ON numbered FOR EACH ROW DO 1"]) {
    client.run("CREATE TABLE numbered (id INT AUTO_INCREMENT PRIMARY KEY, b INT UNIQUE)");
    if (trigger) client.run(trigger);
    client.run("INSERT INTO numbered (b) VALUES (1)");
    client.run("INSERT INTO numbered VALUES (2, 2), (3, 3)");
    client.run(sql);
    expect(client.value("SELECT LAST_INSERT_ID()")).toBe(first);
    client.run("DROP TABLE numbered");
  }
});

it.each([
  "INSERT INTO numbered VALUES (NULL, 9)",
  "REPLACE INTO numbered VALUES (0, 9)",
  "INSERT INTO numbered (b) VALUES (9) ON DUPLICATE KEY UPDATE b = 0",
])("gives no number that an UPDATE has given before: %s", (sql) => {
  client.run("CREATE TABLE numbered (id INT AUTO_INCREMENT PRIMARY KEY, b INT UNIQUE)");
  client.run("INSERT INTO numbered (b) VALUES (1), (2)");
  client.run("UPDATE numbered SET id = 3 WHERE b = 1");
  client.run(sql);
  expect(client.rows("SELECT * FROM numbered")).toEqual([
    [2, 2],
    [3, 1],
    [4, 9],
  ]);
  client.run("DROP TABLE numbered");
});

it("changes rows in the order that is asked for, or else in that of their keys", () => {
  for (const trigger of ["", "CREATE TRIGGER a AFTER UPDATE ON numbered FOR EACH ROW DO 1"]) {
    client.run("CREATE TABLE numbered (id INT PRIMARY KEY, b INT UNIQUE)");
    if (trigger) client.run(trigger);
    client.run("INSERT INTO numbered VALUES (1, 4), (2, 3), (3, 2)");
    expect(client.error("UPDATE numbered SET id = id - 1 ORDER BY id DESC")).toMatch(/^1062/);
    expect(client.run("UPDATE numbered SET id = id - 1")).toBe(3);
    expect(client.run("UPDATE numbered SET id = id + 1 ORDER BY id DESC")).toBe(3);
    client.run("DROP TABLE numbered");
  }
});

it("reads other rows of the table as they were before the first has changed", () => {
  const other = (value: string, rest: string) =>
    `UPDATE numbered SET b = b + (SELECT ${value} FROM (SELECT * FROM numbered) q ${rest}`;
  for (const trigger of ["", "CREATE TRIGGER a AFTER UPDATE ON numbered FOR EACH ROW DO 1"]) {
    client.run("CREATE TABLE numbered (id INT PRIMARY KEY, b INT UNIQUE)");
    if (trigger) client.run(trigger);
    client.run("INSERT INTO numbered VALUES (1, 1), (2, 2), (3, 3)");
    client.run(other("MAX(b)", ") ORDER BY b DESC"));
    expect(client.rows("SELECT b FROM numbered").flat()).toEqual([4, 5, 6]);
    client.run(other("SUM(b)", "WHERE q.id < numbered.id) WHERE id > 1"));
    expect(client.rows("SELECT b FROM numbered").flat()).toEqual([4, 9, 15]);
    client.run("SET @i = 0");
    client.run(other("COUNT(*)", ") + (@i := @i + 1) ORDER BY id DESC"));
    expect(client.rows("SELECT b FROM numbered").flat()).toEqual([10, 14, 19]);
    const above = "b + (SELECT SUM(b) FROM q WHERE q.id < numbered.id)";
    client.run(`WITH q AS (SELECT * FROM numbered) UPDATE numbered SET b = ${above} WHERE id > 1`);
    expect(client.rows("SELECT b FROM numbered").flat()).toEqual([10, 24, 43]);
    client.run("DROP TABLE numbered");
  }
});

it.each([
  ["UPDATE t JOIN u USING (id) SET t.n = 1", ["t", "u"]],
  ["DELETE t FROM t JOIN u USING (id)", ["t", "u"]],
  ["INSERT INTO u SELECT id FROM t WHERE id > 1", ["t"]],
])("explains how it finds the rows of %s", (sql, tables) => {
  client.run("CREATE TABLE u (id INT PRIMARY KEY)");
  const explained = () => client.rows(`EXPLAIN ${sql}`).map((row) => row[2]);
  expect(explained()).toEqual(tables);
  client.run("CREATE TRIGGER waiting BEFORE INSERT ON u FOR EACH ROW DO 1");
  expect(explained()).toEqual(tables);
});

it("takes parameters of every kind", () => {
  client.run(
    "INSERT INTO t (name, price, raw, big) VALUES (?, ?, ?, ?)",
    "p",
    2.5,
    Buffer.from("ab"),
    2n ** 60n,
  );
  expect(
    client.rows("SELECT price, raw, big FROM t WHERE name = ? AND price > ?", "P", "2"),
  ).toEqual([["2.50", Buffer.from("ab"), 2n ** 60n]]);
  expect(client.error("SELECT ?")).toMatch(/^1210/);
});

it("tells the number of the row that an INSERT has found instead of adding it", () => {
  const insert = (values: string, change: string) => {
    client.run(`INSERT INTO t (name) VALUES ${values} ON DUPLICATE KEY UPDATE ${change}`);
    return client.rows("SELECT ROW_COUNT(), LAST_INSERT_ID()")[0];
  };
  expect(insert("('two')", "n = 8")).toEqual([2, 2]);
  expect(insert("('one')", "id = LAST_INSERT_ID(id)")).toEqual([0, 1]);
  const [changed, id] = insert("('three'), ('new')", "n = 9");
  expect([changed, client.value("SELECT name FROM t WHERE id = ?", id)]).toEqual([3, "new"]);
});

it.each([
  ["TIMESTAMP", "'1969-12-30'", /^1292/],
  ["TIMESTAMP", "'2040-01-01'", /^1292/],
  ["DATETIME", "'9999-12-31 23:59:59.999999'", /^1292/],
  ["FLOAT", "1e39", /^1264/],
  ["DOUBLE UNSIGNED", "-1", /^1264/],
  ["DOUBLE(5, 2)", "1000", /^1264/],
  ["TIME", "'839:00:00'", /^1292/],
])("refuses for %s the value %s", (type, value, error) => {
  client.run(`CREATE TABLE u (a ${type} NULL)`);
  expect(client.error(`INSERT INTO u VALUES (${value})`)).toMatch(error);
});

it("lets a value name the columns before it", () => {
  client.run("CREATE TABLE u (a INT, b DECIMAL(5, 2), c VARCHAR(20))");
  client.run("INSERT INTO u (b, a, c) VALUES (1.5, b * 3, CONCAT(a, '/', b)), (2, 1, 'x')");
  expect(client.rows("SELECT * FROM u")).toEqual([
    [5, "1.50", "5/1.50"],
    [1, "2.00", "x"],
  ]);
  expect(client.error("INSERT INTO u (a, b) VALUES (b, 1)")).toMatch(/^1054/);
});

it("updates a row that is there already from the table that an INSERT reads", () => {
  client.run("CREATE TABLE u (k INT, v TINYINT UNSIGNED, d DECIMAL(8, 4))");
  client.run("INSERT INTO u VALUES (1, 50, 1.2345), (9, 60, 0)");
  const insert = "INSERT INTO t (id, n, price) SELECT k, v, d FROM u AS x ON DUPLICATE KEY UPDATE";
  client.run(`${insert} n = x.v + v`);
  expect(client.rows("SELECT id, n FROM t WHERE n > 7")).toEqual([
    [1, 100],
    [9, 60],
  ]);
  // The price would come rounded.
  expect(client.error(`${insert} price = x.d * 100`)).toMatch(/^1235/);
});

it.each([
  ["SELECT x.k, y.v FROM u AS x JOIN u AS y USING (k)", "y.v"],
  ["SELECT k, v FROM (SELECT * FROM u) AS x", "x.v"],
  ["SELECT k, v FROM (SELECT k, v, k AS other FROM u) AS x", "other"],
  ["WITH x AS (SELECT * FROM u) SELECT k, v FROM x", "x.v"],
])("updates a row from %s without %s", (query, column) => {
  client.run("CREATE TABLE u (k INT, v TINYINT UNSIGNED)");
  client.run("INSERT INTO u VALUES (1, 50)");
  const insert = `INSERT INTO t (id, n) ${query} ON DUPLICATE KEY UPDATE n =`;
  expect(client.error(`${insert} ${column}`)).toMatch(/^1235/);
  expect(client.error(`${insert} x.nope`)).toMatch(/^1054/);
  client.run(`${insert} n + VALUES(n)`);
  expect(client.value("SELECT n FROM t WHERE id = 1")).toBe(57);
});

it("writes numbers into texts with all their digits, and dates into numbers", () => {
  client.run("CREATE TABLE u (id INT, text VARCHAR(20))");
  client.run("INSERT INTO u VALUES (1, 1.50), (2, 10 / 4), (3, 1e20)");
  client.run("INSERT INTO u SELECT 4, price FROM t WHERE id = 1");
  expect(client.rows("SELECT text FROM u").join()).toBe("1.50,2.5000,1e20,1.50");
  client.run("INSERT INTO u (id) VALUES (DATE '2024-01-02'), (TIME '10:11:12')");
  expect(client.rows("SELECT id FROM u WHERE id > 4").join()).toBe("20240102,101112");
});

it("goes back to the younger of two savepoints with one name, and forgets the older", () => {
  client.run("START TRANSACTION");
  for (const n of [1, 2]) {
    client.run(`UPDATE t SET n = ${n}`);
    client.run("SAVEPOINT here");
  }
  client.run("UPDATE t SET n = 3");
  client.run("ROLLBACK TO here");
  client.run("RELEASE SAVEPOINT here");
  expect(client.error("ROLLBACK TO here")).toMatch(/^1305/);
  expect(client.value("SELECT MAX(n) FROM t")).toBe(2);
  client.run("ROLLBACK");
});

it("checks foreign keys and follows their rules", () => {
  client.run(
    "CREATE TABLE u (t_id INT, CONSTRAINT up FOREIGN KEY (t_id) REFERENCES t (id) ON UPDATE CASCADE)",
  );
  client.run("INSERT INTO u VALUES (1)");
  expect(client.error("INSERT INTO u VALUES (99)")).toMatch(/^1452/);
  expect(client.error("DELETE FROM t WHERE id = 1")).toMatch(/^1451/);
  client.run("UPDATE t SET id = 50 WHERE id = 1");
  expect(client.value("SELECT t_id FROM u")).toBe(50);
  expect(client.error("DROP TABLE t")).toMatch(/^3730/);
  client.run("CREATE TABLE v (id INT PRIMARY KEY, t_id INT, FOREIGN KEY (T_ID) REFERENCES t (id))");
  client.run("CREATE TABLE w (v_id INT, FOREIGN KEY (v_id) REFERENCES v (id))");
  client.run("INSERT INTO v VALUES (1, 50)");
  client.run("INSERT INTO w VALUES (1)");
  expect(client.error("UPDATE v SET id = 2 WHERE t_id = 50")).toMatch(/^1451/);
  expect(client.error("UPDATE v SET t_id = 99")).toMatch(/^1452/);
  const text = "WITH x AS (SELECT 'DELETE ' d)";
  expect(client.error(`${text} UPDATE v SET t_id = (SELECT LENGTH(d) FROM x)`)).toMatch(/^1452/);
  client.run("DROP TABLE w, v");
  client.run("SET foreign_key_checks = 0");
  client.run("DELETE FROM t WHERE id = 50");
  client.run("SET foreign_key_checks = 1");
});

it("replaces no row that others refer to", () => {
  client.run("CREATE TABLE child (t INT, FOREIGN KEY (t) REFERENCES t (id))");
  client.run("INSERT INTO child VALUES (1)");
  expect(client.error("REPLACE INTO t (id, name) VALUES (1, 'new')")).toMatch(/^1451/);
  expect(client.run("REPLACE INTO t (id, name) VALUES (2, 'new')")).toBe(2);
  client.run("DROP TABLE child");
});

it("takes rows out of joined tables by keys beyond 2^53", () => {
  const key = 2n ** 53n + 1n;
  client.run("CREATE TABLE one (id BIGINT PRIMARY KEY)");
  client.run("CREATE TABLE other (id BIGINT PRIMARY KEY)");
  client.run(`INSERT INTO one VALUES (${key}), (${key + 2n})`);
  client.run(`INSERT INTO other VALUES (${key}), (${key + 4n})`);
  client.run("DELETE one, other FROM one JOIN other USING (id)");
  expect(client.rows("SELECT id FROM one UNION ALL SELECT id FROM other")).toEqual([
    [key + 2n],
    [key + 4n],
  ]);
});

it("changes several joined tables from the rows that were there before", () => {
  client.run("CREATE TABLE u (t_id INT, n INT)");
  client.run("INSERT INTO u VALUES (1, 100), (2, 200), (9, 50)");
  const join =
    "UPDATE t JOIN u ON u.t_id = t.id SET t.n = u.n, u.n = t.n, name = CONCAT(t_id, 'x')";
  expect(client.run(`${join} WHERE u.n < 256`)).toBe(4);
  expect(client.rows("SELECT name, n FROM t")).toEqual([
    ["1x", 100],
    ["2x", 200],
    ["three", 7],
  ]);
  expect(client.rows("SELECT n FROM u")).toEqual([[7], [7], [50]]);
  client.run("UPDATE u SET n = 300 WHERE t_id = 2");
  expect(client.error("UPDATE t JOIN u ON u.t_id = t.id SET u.n = 0, t.n = u.n")).toMatch(/^1264/);
  expect(client.rows("SELECT n FROM u")).toEqual([[7], [300], [50]]);
});

it("puts the empty value for NULL when it is told to ignore errors", () => {
  client.run("INSERT IGNORE INTO t (name, price) VALUES ('x', NULL)");
  client.run("INSERT IGNORE INTO t (name, price) SELECT 'y', day FROM t WHERE id = 1");
  expect(client.rows("SHOW WARNINGS")).toEqual([
    ["Warning", 1048, "Column 'price' cannot be null"],
  ]);
  client.run("UPDATE IGNORE t SET price = NULL WHERE id = 1");
  expect(client.rows("SELECT name FROM t WHERE price = 0")).toEqual([["one"], ["x"], ["y"]]);
});

const broken = (column: string) =>
  `a foreign key constraint fails (\`shop\`.\`u\`, CONSTRAINT \`u_fk_1\` FOREIGN KEY (\`${column}\`) REFERENCES \`t\` (\`id\`))`;

it.each<[string, number, string[], string]>([
  [
    "INSERT IGNORE INTO u VALUES (4, 1, 1), (1, 1, 1), (5, 99, 1), (6, 3, -1), (7, 2, 1), (7, 3, 1)",
    2,
    [
      "1062 Duplicate entry '1' for key 'u.PRIMARY'",
      `1452 Cannot add or update a child row: ${broken("t_id")}`,
      "3819 Check constraint 'positive' is violated.",
      "1062 Duplicate entry '7' for key 'u.PRIMARY'",
    ],
    "1 1, 2 2, 4 1, 7 2",
  ],
  [
    "INSERT IGNORE INTO u SELECT @n := @n + 1, @n, 1 FROM t",
    1,
    [
      "1062 Duplicate entry '2' for key 'u.PRIMARY'",
      `1452 Cannot add or update a child row: ${broken("t_id")}`,
    ],
    "1 1, 2 2, 3 3",
  ],
  [
    "UPDATE IGNORE u SET id = id + 1, t_id = t_id + 1",
    1,
    ["1062 Duplicate entry '2' for key 'u.PRIMARY'"],
    "1 1, 3 3",
  ],
  ["UPDATE IGNORE u SET id = id + 1 ORDER BY id DESC", 2, [], "2 1, 3 2"],
  [
    "DELETE IGNORE FROM t",
    1,
    Array(2).fill(`1451 Cannot delete or update a parent row: ${broken("t_id")}`),
    "1 1, 2 2",
  ],
  [
    "DELETE IGNORE t, u FROM t JOIN u ON t.id = 1 OR t.id = 3 WHERE u.id = 2",
    2,
    [`1451 Cannot delete or update a parent row: ${broken("t_id")}`],
    "1 1",
  ],
  [
    "UPDATE IGNORE t JOIN u ON t.id = u.id SET t.name = 'x', t_id = 5 - 2 * t.id, u.id = 9",
    2,
    ["1062 Duplicate entry 'x' for key 't.name'", "1062 Duplicate entry '9' for key 'u.PRIMARY'"],
    "2 2, 9 3",
  ],
  [
    "UPDATE IGNORE u SET id = id + 1 ORDER BY id",
    1,
    ["1062 Duplicate entry '2' for key 'u.PRIMARY'"],
    "1 1, 3 2",
  ],
])("warns of the rows that %s leaves out", (sql, count, warnings, rest) => {
  client.run(`CREATE TABLE u (
    id INT PRIMARY KEY, t_id INT, n INT, FOREIGN KEY (t_id) REFERENCES t (id),
    CONSTRAINT positive CHECK (n > 0)
  )`);
  client.run("INSERT INTO u VALUES (1, 1, 1), (2, 2, 1)");
  client.run("SET @n = 1");
  expect(client.run(sql)).toBe(count);
  const told = client.rows("SHOW WARNINGS").map(([, code, message]) => `${code} ${message}`);
  expect(told).toEqual(warnings);
  const rows = client.rows("SELECT CONCAT(id, ' ', t_id) FROM u ORDER BY id");
  expect(rows.flat().join(", ")).toBe(rest);
});

it("leaves out refused rows of which it has no room to warn", () => {
  client.run("CREATE TABLE u (id INT PRIMARY KEY, t_id INT, FOREIGN KEY (t_id) REFERENCES t (id))");
  const rows = Array.from({ length: 60 }, (_, index) => `(${index >> 1}, ${index % 5})`);
  client.run("SET max_error_count = 2");
  client.run(`INSERT IGNORE INTO u VALUES ${rows.join()}`);
  const warnings = client.rows("SHOW WARNINGS").map(([, code]) => code);
  client.run("SET max_error_count = DEFAULT");
  expect(warnings).toEqual([1452, 1062]);
  // Of five keys in a row one is given with the parents 4 and 0 only.
  expect(client.rows("SELECT COUNT(*), SUM(id % 5 = 2) FROM u")).toEqual([[24, "0"]]);
});

it("lets triggers see rows that a statement finds and does not change, and counts the others", () => {
  client.run("CREATE TRIGGER log AFTER UPDATE ON t FOR EACH ROW SET @seen = CONCAT(@seen, NEW.id)");
  client.run("SET @seen = ''");
  const insert = "INSERT INTO t (id, n) VALUES (1, 7), (2, 8), (4, 9)";
  expect(client.run(`${insert} ON DUPLICATE KEY UPDATE n = VALUES(n)`)).toBe(3);
  expect(client.run("UPDATE t SET id = id + 1, n = 5 ORDER BY id DESC")).toBe(4);
  expect(client.value("SELECT @seen")).toBe("125432");
  expect(client.run("UPDATE t SET price = NULL WHERE id = 1")).toBe(0);
  expect(client.run("INSERT INTO t (price) SELECT NULL FROM t WHERE id = 1")).toBe(0);
});

it("lets the first of several joined rows change a row", () => {
  client.run("CREATE TABLE u (t_id INT, n INT)");
  client.run("INSERT INTO u VALUES (1, 10), (1, 20), (2, 30)");
  client.run("CREATE TRIGGER log AFTER UPDATE ON t FOR EACH ROW SET @seen = @seen + 1");
  client.run("SET @seen = 0");
  const update = "UPDATE t LEFT JOIN u ON t_id = t.id SET t.n = IFNULL(u.n, t.n), u.n = 0";
  expect(client.run(update)).toBe(5);
  expect(client.rows("SELECT GROUP_CONCAT(n ORDER BY id), @seen FROM t")).toEqual([["10,30,7", 3]]);
});

it.each([
  ["n INT UNIQUE", "INSERT INTO u VALUES (NEW.n)", "1062: Duplicate entry '2' for key 'u.n'"],
  [
    "n INT, CONSTRAINT small CHECK (n < 2)",
    "INSERT INTO u VALUES (NEW.n)",
    "3819: Check constraint 'small' is violated.",
  ],
  [
    "n INT, FOREIGN KEY (n) REFERENCES t (id)",
    "INSERT INTO u VALUES (NEW.n * 5)",
    `1452: Cannot add or update a child row: ${broken("n")}`,
  ],
])("changes nothing where a trigger cannot write to a table with %s", (columns, body, error) => {
  client.run(`CREATE TABLE u (${columns})`);
  client.run(`CREATE TRIGGER log AFTER INSERT ON t FOR EACH ROW ${body}`);
  for (const most of [1024, 0]) {
    client.run(`SET max_error_count = ${most}`);
    for (const ignore of ["", "IGNORE"]) {
      const insert = `INSERT ${ignore} INTO t (id, n) VALUES (4, 1), (5, 2), (6, 2)`;
      expect(client.error(insert)).toBe(error);
    }
  }
  client.run("SET max_error_count = DEFAULT");
  expect(client.rows("SELECT COUNT(*), (SELECT COUNT(*) FROM u) FROM t")).toEqual([[3, 0]]);
});

it("tells a row that is needed from one whose trigger cannot write", () => {
  client.run("CREATE TABLE u (t_id INT, FOREIGN KEY (t_id) REFERENCES t (id))");
  client.run("INSERT INTO u VALUES (1)");
  client.run(`CREATE TRIGGER log AFTER DELETE ON t FOR EACH ROW
    INSERT INTO u VALUES (IF(OLD.id = 3, 99, 1))`);
  expect(client.run("DELETE IGNORE FROM t WHERE id < 3")).toBe(1);
  expect(client.error("DELETE IGNORE FROM t")).toMatch(/^1452/);
  expect(client.rows("SELECT COUNT(*), (SELECT COUNT(*) FROM u) FROM t")).toEqual([[2, 2]]);
});

it("tells the worked out value that a key has already", () => {
  client.run("CREATE TABLE u (id INT PRIMARY KEY, n INT, twice INT AS (n * 2), UNIQUE (twice))");
  client.run("INSERT INTO u (id, n) VALUES (1, 1), (2, 2)");
  const error = "1062: Duplicate entry '4' for key 'u.twice'";
  expect(client.error("INSERT INTO u (id, n) VALUES (3, 3), (4, 2)")).toBe(error);
  expect(client.error("UPDATE u SET n = 2")).toBe(error);
});

it("tells the value that a new key refuses, whatever was numbered before", () => {
  client.run("CREATE TABLE numbered (id INT AUTO_INCREMENT PRIMARY KEY)");
  client.run("INSERT INTO numbered VALUES (5)");
  client.run("DROP TABLE numbered");
  client.run("UPDATE t SET price = 5");
  expect(client.error("ALTER TABLE t ADD UNIQUE (price)")).toMatch("Duplicate entry '5");
});

it.each(["INT", "CHAR(1)"])(
  "updates by the first key of several, the primary one being %s",
  (type) => {
    client.run(
      `CREATE TABLE u (id ${type} PRIMARY KEY, a INT, b INT, n INT, UNIQUE (a), UNIQUE (b))`,
    );
    client.run("INSERT INTO u VALUES (1, 1, 1, 0), (2, 2, 2, 0), (3, 3, 3, 0)");
    const update = "ON DUPLICATE KEY UPDATE n = n + VALUES(n)";
    client.run(`INSERT INTO u VALUES (1, 2, 3, 1), (9, 2, 3, 2), (8, 9, 3, 4) ${update}`);
    expect(client.rows("SELECT n FROM u ORDER BY id").flat()).toEqual([1, 2, 4]);
  },
);

it.each([
  ["n = (@v := @v + 1) ORDER BY id DESC", "3 10,2 20,1 30", 3],
  ["n = (@v := @v + 1), price = n * 2 ORDER BY id", "1 2,2 4,3 6", 3],
  ["n = (@v := n), n = price, price = @v", "10 5,20 6,30 7", 7],
])("works out each row's variables once and in order: %s", (sets, rows, last) => {
  client.run("UPDATE t SET n = id + 4, price = id * 10");
  client.run("SET @v = 0");
  expect(client.run(`UPDATE t SET ${sets}`)).toBe(3);
  expect(client.value("SELECT GROUP_CONCAT(n, ' ', ROUND(price) ORDER BY id) FROM t")).toBe(rows);
  expect(client.value("SELECT @v")).toBe(last);
});

it.each([
  ["BIGINT", "PRIMARY KEY", "9223372036854775807"],
  ["BIGINT UNSIGNED", "UNIQUE", "18446744073709551615"],
  ["TINYINT", "UNIQUE", "127"],
])("refuses a row when the numbers of %s %s have come to their end", (type, key, last) => {
  client.run(`CREATE TABLE u (id ${type} AUTO_INCREMENT ${key}, n INT)`);
  client.run("BEGIN");
  client.run(`INSERT INTO u VALUES (${last}, 1)`);
  expect(client.error("INSERT INTO u (n) VALUES (2)")).toMatch(`1062: Duplicate entry '${last}'`);
  client.run("COMMIT");
  expect(client.rows("SELECT n FROM u")).toEqual([[1]]);
});

it("counts on from the numbers that a statement gives itself, beside the primary key", () => {
  client.run("CREATE TABLE u (id BIGINT UNSIGNED AUTO_INCREMENT UNIQUE, n INT)");
  expect(client.run("INSERT IGNORE INTO u VALUES (1, 1), (NULL, 2), (7, 3), (NULL, 4)")).toBe(4);
  expect(client.rows("SELECT id FROM u ORDER BY n").flat()).toEqual([1, 2, 7, 8]);
});

it("enforces the keys of temporary tables, also after a rollback", () => {
  client.run("BEGIN");
  client.run("CREATE TEMPORARY TABLE u (id INT PRIMARY KEY, name VARCHAR(5) UNIQUE)");
  client.run("ROLLBACK");
  expect(client.run("INSERT IGNORE INTO u VALUES (1, 'a'), (2, 'A'), (3, 'b')")).toBe(2);
  expect(client.error("INSERT INTO u VALUES (4, 'b')")).toBe(
    "1062: Duplicate entry 'b' for key 'u.name'",
  );
});

it.each([
  ["STRICT_ALL_TABLES", "UPDATE IGNORE t SET n = CONCAT('7x', id) WHERE id < 3"],
  ["", "UPDATE t SET n = CONCAT('7x', id), price = n WHERE id < 3"],
  ["", "UPDATE t SET n = CONCAT('7x', id) ORDER BY id LIMIT 2"],
  ["", "UPDATE t JOIN (SELECT 3 AS least) one SET n = CONCAT('7x', id) WHERE id < least"],
  ["", "INSERT INTO t (id) VALUES (1), (2) ON DUPLICATE KEY UPDATE n = CONCAT('7x', t.id)"],
])("warns once of a value that does not fit: in mode '%s' %s", (mode, sql) => {
  const text = (id: number) => `Incorrect integer value: '7x${id}' for column 'n' at row 1`;
  for (const trigger of ["", "CREATE TRIGGER a AFTER UPDATE ON t FOR EACH ROW DO 1"]) {
    if (trigger) client.run(trigger);
    client.run(`SET sql_mode = '${mode}'`);
    client.run("UPDATE t SET n = 1");
    client.run(sql);
    const messages = client.rows("SHOW WARNINGS").map(([, , message]) => message);
    client.run("SET sql_mode = DEFAULT");
    expect(messages).toEqual([text(1), text(2)]);
  }
});

it("names no column when it warns of a text that a query takes for an amount", () => {
  client.run("SELECT CAST('1,5' AS DECIMAL(5, 2))");
  expect(client.rows("SHOW WARNINGS")).toEqual([
    ["Warning", 1292, "Incorrect decimal value: '1,5'"],
  ]);
});

it("works out the values of the rows in their order, whichever key has found them", () => {
  client.run("CREATE TABLE u (id INT PRIMARY KEY, a INT, name VARCHAR(9), n INT, KEY (a, name))");
  client.run("INSERT INTO u VALUES (1, 9, 'one', 0), (2, 8, 'two', 0), (3, 7, 'three', 0)");
  client.run("SET sql_mode = ''");
  client.run("UPDATE u SET a = LAST_INSERT_ID(id), n = name WHERE a > 0");
  const first = client.rows("SHOW WARNINGS")[0][2];
  client.run("SET sql_mode = DEFAULT");
  expect(first).toBe("Incorrect integer value: 'one' for column 'n' at row 1");
  expect(client.value("SELECT LAST_INSERT_ID()")).toBe(3);
});

it.each([
  ["UPDATE IGNORE t SET n = id", "n"],
  ["UPDATE IGNORE t SET n = (@i := id)", "@i"],
  ["INSERT INTO t (id) VALUES (1), (2), (3) ON DUPLICATE KEY UPDATE n = id", "n"],
])("answers a sub-query anew for each row that it depends on: %s", (change, value) => {
  client.run("CREATE TABLE u (k INT, word VARCHAR(5))");
  client.run("INSERT INTO u VALUES (1, 'a'), (2, 'b'), (3, 'c')");
  client.run("SET sql_mode = ''");
  client.run(`${change}, name = (SELECT word FROM u WHERE k = ${value})`);
  client.run("SET sql_mode = DEFAULT");
  expect(client.rows("SELECT name FROM t ORDER BY id")).toEqual([["a"], ["b"], ["c"]]);
});

it("gives each row its own value of what never answers the same, and the same to all that name it", () => {
  client.run("CREATE TABLE u (code CHAR(36), copy CHAR(36), again CHAR(36) DEFAULT (code))");
  client.run("INSERT INTO u (code) VALUES (1), (2), (3)");
  client.run("CREATE FUNCTION code() RETURNS CHAR(36) RETURN (SELECT UUID() FROM u LIMIT 1)");
  client.run("CREATE FUNCTION plain() RETURNS CHAR(36) RETURN UUID()");
  const one = "(SELECT UUID() FROM products WHERE id = 1)";
  const last = "(SELECT MAX(plain()) FROM t)";
  for (const value of ["UUID()", "(SELECT UUID())", one, last, "code()"]) {
    client.run(`UPDATE u SET code = ${value}, copy = code, again = DEFAULT`);
    const same = "SELECT COUNT(DISTINCT code) FROM u WHERE copy = code AND again = code";
    expect(client.value(same)).toBe(3);
  }
});

it("keeps the values of a new row apart from those of the row before, and of the functions that it calls", () => {
  client.run(
    "CREATE TABLE u (id INT PRIMARY KEY, code CHAR(36) DEFAULT (UUID()), copy CHAR(36) DEFAULT (code))",
  );
  for (const id of [1, 2]) client.run(`INSERT INTO u (id) VALUES (${id})`);
  expect(client.value("SELECT COUNT(DISTINCT code) FROM u WHERE copy = code")).toBe(2);
  client.run(`CREATE FUNCTION chosen(code CHAR(36)) RETURNS INT BEGIN
    DECLARE n INT DEFAULT NULLIF(FLOOR(RAND()), 1);
    RETURN n;
  END`);
  client.run("UPDATE u SET code = UUID(), copy = chosen(code)");
  expect(client.value("SELECT MIN(LENGTH(code)) FROM u")).toBe(36);
});

it.each([false, true])(
  "gives no new row a number that the update of another has taken, with triggers: %s",
  (passes) => {
    client.run("CREATE TABLE u (id INT AUTO_INCREMENT PRIMARY KEY, n INT UNIQUE)");
    if (passes) client.run("CREATE TRIGGER nothing AFTER INSERT ON u FOR EACH ROW DO 1");
    client.run("INSERT INTO u VALUES (1, 1), (2, 2)");
    client.run(
      "INSERT INTO u VALUES (2, 9), (NULL, 8) ON DUPLICATE KEY UPDATE id = id + 1, n = VALUES(n)",
    );
    expect(client.rows("SELECT * FROM u ORDER BY id")).toEqual([
      [1, 1],
      [3, 9],
      [4, 8],
    ]);
  },
);

it("runs a program once for each row that gets its answer", () => {
  client.run(`CREATE FUNCTION next_number() RETURNS INT BEGIN
    SET @number = @number + 1;
    RETURN @number;
  END`);
  client.run("SET @number = 0");
  client.run("UPDATE t SET n = next_number()");
  const rows = [[1], [2], [3]];
  expect(client.rows("SELECT n FROM t ORDER BY id")).toEqual(rows);
  client.run("SET @number = 0");
  expect(client.rows("SELECT NULLIF((SELECT next_number()), 0) x FROM t HAVING x > 0")).toEqual(
    rows,
  );
  client.run("CREATE VIEW numbered AS SELECT id, next_number() x FROM t");
  client.run("SET @number = 0");
  expect(client.rows("SELECT x FROM numbered WHERE id = (SELECT MAX(id) FROM t)")).toEqual([[1]]);
});

it("numbers a new row also where its own number becomes 0", () => {
  client.run("CREATE TABLE u (id INT UNSIGNED AUTO_INCREMENT PRIMARY KEY, n INT)");
  client.run("INSERT IGNORE INTO u VALUES (0.3, 1), (-1, 2), ('x', 3)");
  expect(client.rows("SELECT id, n FROM u")).toEqual([
    [1, 1],
    [2, 2],
    [3, 3],
  ]);
});

it("fails for no value of a row that is not meant, whatever its keys hold", () => {
  client.run("CREATE TABLE u (id INT PRIMARY KEY, n INT, name VARCHAR(9), KEY (n))");
  client.run("INSERT INTO u VALUES (1, 1, 'one'), (2, 2, 'two')");
  expect(client.run("UPDATE u SET n = IF(id = 1, 'x', 5) WHERE n > 0 AND name = 'two'")).toBe(1);
  expect(client.rows("SELECT n FROM u").flat()).toEqual([1, 5]);
  client.run("CREATE TABLE notes (about INT, kind CHAR(3), told CHAR(10), KEY (about, told))");
  client.run("INSERT INTO notes VALUES (1, 'age', '30'), (1, 'day', '2024-01-31'), (1, 'of', 'x')");
  const add = (rule: string) => client.run(`UPDATE notes SET told = told + 1 WHERE ${rule}`);
  expect(add("about = 1 AND kind = 'age' AND told + 0 > 18")).toBe(1);
  expect(add("about = 1 AND kind = 'day' AND YEAR(told) > 2000")).toBe(1);
  expect(client.rows("SELECT told FROM notes ORDER BY kind").flat()).toEqual(["31", "2025", "x"]);
  client.run("DROP TABLE notes");
});

it.each<[string, number, string]>([
  ["SELECT id + 1, a + 10 FROM u", 3, "1 1,2 11,3 12"],
  ["SELECT id + 9, a FROM u", 4, "10 1,11 2"],
  ["SELECT 1, 2", 3, "1 2"],
  ["SELECT id + 9, 2 FROM u", 4, "1 1,11 2"],
  ["SELECT NULL, a + 9 FROM u", 2, "1 1,2 2,3 10,4 11"],
])("lets the new rows of REPLACE … %s take the place of others", (query, count, rest) => {
  for (const trigger of ["", "CREATE TRIGGER a AFTER INSERT ON u FOR EACH ROW DO 1"]) {
    client.run("CREATE TABLE u (id INT AUTO_INCREMENT PRIMARY KEY, a INT UNIQUE)");
    if (trigger) client.run(trigger);
    client.run("INSERT INTO u VALUES (1, 1), (2, 2)");
    expect(client.run(`REPLACE INTO u ${query}`)).toBe(count);
    expect(client.value("SELECT GROUP_CONCAT(id, ' ', a ORDER BY id) FROM u")).toBe(rest);
    client.run("DROP TABLE u");
  }
});

it("finds the row that a new one meets also where a further key holds the table's number", () => {
  client.run("CREATE TABLE u (id INT PRIMARY KEY, a INT, b INT, UNIQUE (id, a), UNIQUE (b))");
  client.run("INSERT INTO u VALUES (1, 1, 1)");
  client.run("REPLACE INTO u VALUES (2, 1, 1)");
  client.run("INSERT INTO u VALUES (2, 5, 9) ON DUPLICATE KEY UPDATE a = 7");
  expect(client.rows("SELECT * FROM u")).toEqual([[2, 7, 1]]);
});

it("lets values and defaults name other columns of the new row", () => {
  client.run(`CREATE TABLE named (id INT PRIMARY KEY, code CHAR(36) DEFAULT (UUID()),
    short CHAR(8) DEFAULT (LEFT(code, 8)), price DECIMAL(8,2), gross DECIMAL(8,2) DEFAULT (price * 2))`);
  client.run("INSERT INTO named (id, price) VALUES (1, 1.239), (2, NULL)");
  client.run("INSERT INTO named (id, code, short) VALUES (3, UUID(), REVERSE(LEFT(code, 8)))");
  client.run(
    "INSERT INTO named (id, code, price) SELECT id + 3, UUID(), id FROM named WHERE id = 1",
  );
  client.run("INSERT INTO named (id, price) SELECT id + 4, id FROM named WHERE id = 1");
  const isSame = "IF(id = 3, REVERSE(short), short) = LEFT(code, 8)";
  expect(client.rows(`SELECT ${isSame}, gross FROM named ORDER BY id`)).toEqual([
    [1, "2.48"],
    [1, null],
    [1, null],
    [1, "2.00"],
    [1, "2.00"],
  ]);
  client.run("INSERT IGNORE INTO named (id, price) SELECT id + 9, '5x' FROM named WHERE id = 1");
  expect(client.rows("SHOW WARNINGS")).toHaveLength(1);
  client.run(`CREATE PROCEDURE add_named() BEGIN
    DECLARE price INT DEFAULT 100;
    INSERT INTO named (id, price) VALUES (9, price - 95);
  END`);
  client.run("CALL add_named()");
  expect(client.value("SELECT gross FROM named WHERE id = 9")).toBe("10.00");
  client.run("ALTER TABLE named MODIFY gross DECIMAL(8,2) DEFAULT (price * 2) FIRST");
  client.run("INSERT INTO named VALUES (DEFAULT, 11, DEFAULT, DEFAULT, 3)");
  const last = "SELECT gross, short = LEFT(code, 8) FROM named WHERE id = 11";
  expect(client.rows(last)).toEqual([["6.00", 1]]);
});
