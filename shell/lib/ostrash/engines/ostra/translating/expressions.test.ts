import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let client: TestClient;

beforeAll(() => {
  client = server.connect();
});
afterAll(() => server.stop());

describe("values", () => {
  it.each([
    ["'it''s' 'one text'", "it'sone text"],
    ["'a\\tb\\\\c\\'d'", "a\tb\\c'd"],
    ['"double"', "double"],
    ["CONCAT(0x4142, x'43', N'd', _utf8mb4'e')", Buffer.from("ABCde")],
    ["b'101' + 0", 5],
    ["0x1F + 1", 32],
    ["HEX('é')", "C3A9"],
    ["18446744073709551615", 18446744073709551615n],
    ["1.50", "1.50"],
    ["1e3", 1000],
    ["NULL", null],
    ["TRUE + TRUE", 2],
    ["1 /*!80000 + 1 */ /*!99999 + 5 */ -- rest", 2],
  ])("reads %s", (sql, value) => {
    expect(client.value(`SELECT ${sql}`)).toEqual(value);
  });
});

describe("operators", () => {
  it.each([
    ["5 / 2", "2.5000"],
    ["7 DIV 2", 3],
    ["-7 % 3", -1],
    ["0.1 + 0.2 = 0.3", 1],
    ["2 + 3 * 4 ^ 1", 17],
    ["NOT 1 = 2", 1],
    ["!1 + 1", 1],
    ["1 || 0", 1],
    ["NULL <=> NULL", 1],
    ["1 <=> NULL", 0],
    ["'a' = 'A'", 1],
    ["'a' = BINARY 'A'", 0],
    ["'10' = 10", 1],
    ["'9' < 10", 1],
    ["UPPER('x') = 'x'", 1],
    ["'50%' LIKE '50\\%' AND NOT '501' LIKE '50\\%'", 1],
    ["'a_c' LIKE 'a|_c' ESCAPE '|'", 1],
    ["'Ostra' REGEXP '^o.*A$'", 1],
    ["REGEXP_REPLACE('Mira, Miraç, Émira', '\\\\bMira\\\\b', 'Lyra')", "Lyra, Miraç, Émira"],
    ["REGEXP_REPLACE('Mira, Miraç', 'Mira\\\\B', 'Lyra')", "Mira, Lyraç"],
    ["5 NOT BETWEEN 6 AND 7", 1],
    ["(1, 2) IN ((3, 4), (1, 2))", 1],
    ["3 > ALL (SELECT 1 UNION SELECT 2)", 1],
    ["NULL IN (1, NULL)", null],
    ["1 XOR NULL", null],
    ["~0", 18446744073709551615n],
    ["DATE '2024-02-28' + INTERVAL 2 DAY", "2024-03-01"],
    ["'2024-01-31' - INTERVAL '1-1' YEAR_MONTH", "2022-12-31"],
    ["TIMESTAMP '2024-01-01 00:00:00' = '2024-01-01'", 1],
    ["CASE 2 WHEN 1 THEN 'one' WHEN 2 THEN 'two' END", "two"],
  ])("works out %s", (sql, value) => {
    expect(client.value(`SELECT ${sql}`)).toEqual(value);
  });
});

describe("expressions one within the other", () => {
  const nested = (start: string, end: string, levels: number) =>
    `SELECT ${start.repeat(levels)}id${end.repeat(levels)} FROM products WHERE id = 1`;

  it.each([
    ["NULLIF(", ", 2)", 1],
    ["(", " BETWEEN 0 AND '5')", 1],
    ["(", " IN (id, 'x', 2.5))", 1],
    ["CASE ", " WHEN 2.5 THEN 0 WHEN id THEN 1 WHEN 'x' THEN 2 END", 1],
  ])("%s…%s takes no longer at each level", (start, end, value) => {
    expect(client.value(nested(start, end, 30))).toBe(value);
  });

  it("are refused where they are too many", () => {
    expect(client.error(nested("ABS(", ")", 20_000))).toMatch(/^1235: /);
    expect(client.error(nested("id + ", "", 3_000))).toMatch(/^1235: /);
  });
});

describe("functions", () => {
  it.each([
    ["CONCAT('total: ', CAST(2.5 AS DECIMAL(5,2)))", "total: 2.50"],
    ["CONCAT('a', NULL)", null],
    ["CONCAT_WS(',', 'a', NULL, 'b')", "a,b"],
    ["SUBSTRING('Quadratic' FROM 5 FOR 3)", "rat"],
    ["SUBSTRING('Quadratic', -3)", "tic"],
    ["TRIM(LEADING 'x' FROM 'xxbar')", "bar"],
    ["LENGTH('é'), CHAR_LENGTH('é')", 2],
    ["ROUND(2.675, 2)", "2.68"],
    ["ROUND(-1.5)", "-2"],
    ["TRUNCATE(199, -2)", 100],
    ["FORMAT(1234.5, 2)", "1,234.50"],
    ["CAST('12abc' AS SIGNED)", 12],
    ["CAST(-1 AS UNSIGNED)", 18446744073709551615n],
    ["CONVERT('5.555', DECIMAL(4,2))", "5.56"],
    ["GREATEST(1, 5, 3)", 5],
    ["DATE_FORMAT('2024-02-09 13:05:06', '%a %e %b %y, %H:%i')", "Fri 9 Feb 24, 13:05"],
    ["STR_TO_DATE('9.2.2024', '%d.%m.%Y')", "2024-02-09"],
    ["TIMESTAMPDIFF(MONTH, '2023-12-15', '2024-02-14')", 1],
    ["WEEK('2024-12-30', 3)", 1],
    ["TIMEDIFF('10:00:00', '09:30:00')", "00:30:00"],
    ["EXTRACT(DAY_MINUTE FROM '2024-02-09 13:05:06')", 91305],
    ["JSON_OBJECT('b', JSON_ARRAY(1, 'x', TRUE), 'a', NULL)", '{"a": null, "b": [1, "x", true]}'],
    ['JSON_EXTRACT(\'{"a": [{"b": 1}, {"b": 2}]}\', \'$.a[*].b\')', "[1, 2]"],
    ["JSON_SET('{\"a\": 1}', '$.a', 2, '$.c', 'x')", '{"a": 2, "c": "x"}'],
    ["JSON_UNQUOTE(JSON_EXTRACT('{\"a\": \"x\\\\ny\"}', '$.a'))", "x\ny"],
    ["SHA2('abc', 256)", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"],
    ["sys.format_bytes(1536)", "1.50 KiB"],
    ["sys.format_time(1500000000)", "1.50 ms"],
    ["DATABASE()", "shop"],
    ["VERSION()", "9.5.0"],
  ])("answers %s", (sql, value) => {
    expect(client.value(`SELECT ${sql}`)).toEqual(value);
  });

  it.each([
    ["SELECT CONCAT()", "1582"],
    ["SELECT nothing(1)", "1305"],
    ["SELECT JSON_EXTRACT('{', '$.a')", "3141"],
    ["SELECT 1 +", "1064"],
    ["SELECT 1; SELECT 2", "1064"],
    ["", "1065"],
  ])("refuses %s with error %s", (sql, code) => {
    expect(client.error(sql)).toMatch(new RegExp(`^${code}: `));
  });
});

describe("the SQL mode", () => {
  it.each([
    ["ANSI_QUOTES", `SELECT "name" FROM products WHERE id = 1`, "Bread knife"],
    ["NO_BACKSLASH_ESCAPES", "SELECT 'a\\n'", "a\\n"],
    ["PIPES_AS_CONCAT", "SELECT 'a' || 'b'", "ab"],
  ])("%s changes what a statement means", (mode, sql, value) => {
    const other = server.connect({ "sql-mode": mode });
    expect(other.value(sql)).toBe(value);
  });
});

it("looks at the value of each row where others are NULL", () => {
  const own = "(id + RAND() * 0 + (SELECT 0))";
  const rows = client.rows(`SELECT NULLIF(${own}, nothing), ${own} BETWEEN nothing AND 2,
      ${own} IN (nothing, '2', 3.5), CASE ${own} WHEN nothing THEN 0 WHEN '2' THEN 2 ELSE 9 END
    FROM (SELECT id, NULLIF(id, id) AS nothing FROM shop.products WHERE id < 4) some ORDER BY id`);
  expect(rows).toEqual([
    [1, null, null, 9],
    [2, null, 1, 2],
    [3, 0, null, 9],
  ]);
});
