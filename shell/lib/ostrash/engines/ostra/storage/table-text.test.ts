import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();

afterAll(() => server.stop());

/** How the plan comes to the rows of each table, and whether it sorts them. */
const access = (sql: string) =>
  client
    .rows(`EXPLAIN FORMAT=TRADITIONAL ${sql}`)
    .map((row) => `${row[3]} ${row[4]} ${row[7] ?? ""}`);

describe.each([
  ["INT", "5"],
  ["BIGINT UNSIGNED", "5"],
  ["DECIMAL(10,2)", "5.25"],
  ["DECIMAL(19,4)", "5.25"],
  ["DOUBLE", "5.25e0"],
  ["VARCHAR(20)", "'b'"],
  ["VARCHAR(20) COLLATE utf8mb4_bin", "'b'"],
  ["VARBINARY(20)", "x'62'"],
  ["DATE", "'2024-01-02'"],
  ["DATETIME(3)", "'2024-01-02 03:04:05'"],
  ["TIME", "'03:04:05'"],
  ["TIMESTAMP", "'2024-01-02 03:04:05'"],
  ["TIMESTAMP(3)", "'2024-01-02 03:04:05'", "+05:30"],
  ["YEAR", "2024"],
  ["BIT(8)", "5"],
  ["ENUM('c', 'b', 'a')", "'b'"],
  ["SET('c', 'b', 'a')", "'b'"],
])("a key over %s", (type, value, zone = "SYSTEM") => {
  beforeAll(() => {
    client.run("SET time_zone = ?", zone);
    client.run("DROP TABLE IF EXISTS t");
    client.run(`CREATE TABLE t (id INT PRIMARY KEY, v ${type}, KEY v (v))`);
    client.run(`INSERT INTO t VALUES (1, ${value}), (2, NULL)`);
  });

  it.each([
    ["=", `SELECT * FROM t WHERE v = ${value}`, /^ref v/],
    ["a range", `SELECT * FROM t WHERE v > ${value}`, /^range v/],
    ["ORDER BY", "SELECT * FROM t ORDER BY v LIMIT 1", /^index v (?!.*filesort)/],
    ["MAX", "SELECT MAX(v) FROM t", /^range v/],
    ["a join", "SELECT COUNT(*) FROM t JOIN t o ON o.v = t.v", /^ref v/],
  ])("serves %s", (_, sql, expected) => {
    expect(access(sql).at(-1)).toMatch(expected);
  });

  it.each(["IN", "= ANY"])("serves %s with a sub-query", (operator) => {
    expect(access(`SELECT * FROM t WHERE v ${operator} (SELECT v FROM t o)`)[0]).toMatch(/^ref v/);
  });
});

it.each([
  ["BIGINT UNSIGNED", "INT", [5, 18446744073709551615n], [5, -1]],
  ["DECIMAL(10,2)", "DECIMAL(19,4)", ["5.1", "7"], ["5.1", "7.0001"]],
  ["INT", "DECIMAL(19,4)", [5, 7], [5, "7.5"]],
  ["DOUBLE", "DECIMAL(19,4)", [5.5, 7], ["5.5", "7.0001"]],
  ["VARCHAR(9)", "VARCHAR(9) COLLATE utf8mb4_bin", ["a", "B"], ["a", "b"]],
])("finds equal values of %s by those of %s", (type, other, values, others) => {
  client.run("DROP TABLE IF EXISTS t, o");
  client.run(`CREATE TABLE t (v ${type}, KEY v (v))`);
  client.run(`CREATE TABLE o (v ${other})`);
  client.run("INSERT INTO t VALUES (?), (?)", ...values);
  client.run("INSERT INTO o VALUES (?), (?)", ...others);
  const join = "SELECT COUNT(t.v) FROM o LEFT JOIN t ON t.v = o.v";
  expect([client.value(join), access(join).at(-1)]).toEqual([1, expect.stringMatching(/^ref v/)]);
});

it("finds days by moments, of which only midnight is one of them", () => {
  client.run("DROP TABLE IF EXISTS t");
  client.run("CREATE TABLE t (d DATE, KEY d (d))");
  client.run("INSERT INTO t VALUES ('2024-01-01'), ('2024-01-02'), ('2024-01-03')");
  const days = (condition: string) => {
    const sql = `SELECT GROUP_CONCAT(DAY(d) ORDER BY d) FROM t WHERE d ${condition}`;
    return [client.rows(sql)[0][0], access(sql)[0]];
  };
  const [midnight, noon] = ["00:00:00.000", "12:00:00.000"].map(
    (time) => `TIMESTAMP(CONCAT('2024-01-02 ', '${time}'))`,
  );
  const seek = expect.stringMatching(/^(range|ref) d/);
  expect(days(`= ${midnight}`)).toEqual(["2", seek]);
  expect(days(`= ${noon}`)).toEqual([null, seek]);
  expect(days(`>= ${midnight}`)).toEqual(["2,3", seek]);
  expect(days(`>= ${noon}`)).toEqual(["3", seek]);
  expect(days(`< ${noon}`)).toEqual(["1,2", seek]);
  expect(days(`BETWEEN ${midnight} AND ${noon}`)).toEqual(["2", seek]);
  expect(days("> TIMESTAMP'2024-01-02 00:00:00'")).toEqual(["3", seek]);
  expect(days("> '2024-01-02 12:00:00'")).toEqual(["3", seek]);
  expect(days("<= NOW() - INTERVAL 7 DAY")).toEqual(["1,2,3", seek]);
});

it("finds days by columns of moments, and moments by columns of days", () => {
  client.run("DROP TABLE IF EXISTS t, moments");
  client.run("CREATE TABLE t (d DATE, KEY d (d))");
  client.run("CREATE TABLE moments (id INT, m DATETIME(3), KEY m (m))");
  client.run("INSERT INTO t VALUES ('2024-01-01'), ('2024-01-02'), ('2024-01-03')");
  client.run("INSERT INTO moments VALUES (1, '2024-01-02'), (2, '2024-01-02 12:00:00'), (3, NULL)");
  const [forDays, forMoments] = [
    ["moments LEFT JOIN t", /^range d|^ref d/],
    ["t LEFT JOIN moments", /^range m|^ref m/],
  ] as const;
  for (const [tables, seek] of [forDays, forMoments]) {
    const pairs = (condition: string) => {
      const sql = `FROM ${tables} ON ${condition}`;
      expect(access(`SELECT 1 ${sql}`)[1]).toMatch(seek);
      return client.value(`SELECT GROUP_CONCAT(id, DAY(d) ORDER BY id, d) ${sql}`);
    };
    expect(pairs("d = m")).toBe("12");
    expect(pairs("m < d")).toBe("13,23");
    expect(pairs("d <= m")).toBe("11,12,21,22");
  }
  const found = "SELECT DAY(d) FROM t WHERE d IN (SELECT m FROM moments WHERE m IS NOT NULL)";
  expect([client.rows(found), access(found)[0]]).toEqual([[[2]], expect.stringMatching(/^ref d/)]);
});

describe("a pattern that is known before the statement runs", () => {
  beforeAll(() => {
    client.run("DROP TABLE IF EXISTS t");
    client.run(
      `CREATE TABLE t (n VARCHAR(20), b VARCHAR(20) COLLATE utf8mb4_bin, d DATETIME, s TIMESTAMP,
        KEY n (n), KEY b (b), KEY d (d), KEY s (s))`,
    );
    const moment = "'2024-01-02 03:04:05'";
    client.run(`INSERT INTO t VALUES ('a-1', 'a-1', ${moment}, ${moment}), ('A-1', 'A-1', NULL, NULL),
      ('a', 'a*1', ${moment}, ${moment}), ('b', 'b', '2024-01-03', '2024-01-03')`);
    client.run("SET @start = 'a-'");
  });

  it.each([
    ["n LIKE CONCAT('a', '-', '%')", 2],
    ["n LIKE CONCAT(@start, '%')", 2],
    ["n LIKE CONCAT(?, '%')", 2],
    ["b LIKE 'a-%'", 1],
    ["b LIKE CONCAT(@start, '_')", 1],
    ["b LIKE 'a*%'", 1],
    ["b LIKE 'a|_%' ESCAPE '|'", 0],
    ["d LIKE '2024-01-02%'", 2],
    ["s LIKE '2024-01-02 03:04%'", 2],
  ])("%s seeks", (condition, count) => {
    const parameters = condition.includes("?") ? ["a-"] : [];
    const sql = `SELECT * FROM t WHERE ${condition}`;
    expect(client.rows(sql, ...parameters)).toHaveLength(count);
    const [[, , , access, key]] = client.rows(`EXPLAIN FORMAT=TRADITIONAL ${sql}`, ...parameters);
    expect([access, key]).toEqual(["range", condition[0]]);
  });

  it("is not known when the statement sets a variable or reads columns for it", () => {
    const rows = (condition: string) => client.rows(`SELECT n FROM t WHERE ${condition}`);
    expect(rows("n LIKE CONCAT(n, '%')")).toHaveLength(4);
    expect(rows("(@start := 'b') = 'b' AND n LIKE CONCAT(@start, '%')")).toEqual([["b"]]);
    client.run("SET @asked = 0");
    expect(rows("n = ELT(1, n, @asked := @asked + 1) COLLATE utf8mb4_bin")).toHaveLength(4);
    expect(client.value("SELECT @asked")).toBe(4);
  });
});

it("finds TIMESTAMPs by what is known before the statement runs, in sessions of other zones too", () => {
  client.run("SET time_zone = 'Europe/Berlin'");
  client.run("DROP TABLE IF EXISTS t");
  client.run("CREATE TABLE t (id INT, s TIMESTAMP, KEY s (s))");
  client.run("INSERT INTO t VALUES (1, '2024-03-31 01:30:00'), (2, '2024-03-31 03:30:00')");
  client.run("SET @day = '2024-03-31'");
  const found = (condition: string) => {
    expect(access(`SELECT * FROM t WHERE ${condition}`)[0]).toMatch(/^(range|ref) s/);
    return client.value(`SELECT GROUP_CONCAT(id ORDER BY id) FROM t WHERE ${condition}`);
  };
  expect(found("s >= TIMESTAMP(@day) + INTERVAL 3 HOUR")).toBe("2");
  expect(found("s BETWEEN @day AND @day + INTERVAL 90 MINUTE")).toBe("1");
  expect(found("s < NOW() - INTERVAL 7 DAY")).toBe("1,2");
  expect(found("s = (SELECT MAX(s) FROM t o)")).toBe("2");
  // The clock leaves this hour out.
  expect(client.rows("SELECT * FROM t WHERE s = TIMESTAMP('2024-03-31 02:30:00')")).toEqual([]);
  client.run("SET time_zone = DEFAULT");
});

it("finds moments by others that are told more exactly", () => {
  client.run("DROP TABLE IF EXISTS t, o");
  client.run("CREATE TABLE t (id INT, m DATETIME, e DATETIME(3), KEY m (m), KEY e (e))");
  const [whole, half] = ["'2024-01-02 03:04:05'", "'2024-01-02 03:04:05.500'"];
  client.run(`INSERT INTO t VALUES (1, ${whole}, ${whole}), (2, ${half}, ${half})`);
  client.run("CREATE TABLE o AS SELECT * FROM t");
  const found = (key: string, sql: string) => {
    expect(access(`SELECT 1 FROM ${sql}`).at(-1)).toMatch(new RegExp(`^(range|ref) ${key}`));
    return client.value(`SELECT GROUP_CONCAT(t.id ORDER BY t.id) FROM ${sql}`);
  };
  expect([
    found("m", `t WHERE m = TIMESTAMP${whole.replace("05'", "05.000'")}`),
    found("m", `t WHERE m > TIMESTAMP${half}`),
    found("m", "t WHERE m < NOW(3)"),
    found("m", "o LEFT JOIN t ON t.m = o.e"),
    found("e", "o LEFT JOIN t ON t.e = o.m"),
  ]).toEqual(["1", "2", "1,2", "1", "1"]);
});

it("compares the texts of an expression in a key as queries do", () => {
  client.run("DROP TABLE IF EXISTS t");
  client.run(
    "CREATE TABLE t (n VARCHAR(20), UNIQUE KEY u ((CONCAT(n, 'x'))), KEY low ((LOWER(n))))",
  );
  client.run("INSERT INTO t VALUES ('ab')");
  expect(client.error("INSERT INTO t VALUES ('AB')")).toMatch(/^1062/);
  expect(access("SELECT * FROM t WHERE LOWER(n) = 'ab'")[0]).toMatch(/^ref low/);
  expect(access("SELECT * FROM t WHERE CONCAT(n, 'x') = 'ABX'")[0]).toMatch(/^ref u/);
});

it("takes all that a key holds along when it goes, or its table gets another name", () => {
  client.run("DROP TABLE IF EXISTS t, renamed");
  client.run("CREATE TABLE t (v DECIMAL(19,4), KEY v (v), KEY w (v))");
  client.run("ALTER TABLE t DROP KEY w");
  client.run("RENAME TABLE t TO renamed");
  client.run("CREATE TABLE t (v DECIMAL(19,4), KEY v (v), KEY w (v))");
  expect(access("SELECT * FROM renamed WHERE v = 5")[0]).toMatch(/^ref v/);
  client.run("DROP TABLE renamed");
});
