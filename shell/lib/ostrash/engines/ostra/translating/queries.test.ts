import { afterAll, beforeAll, expect, it } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let client: TestClient;

beforeAll(() => {
  client = server.connect();
  client.run("CREATE DATABASE other");
  client.run("CREATE TABLE other.products (id INT PRIMARY KEY, name VARCHAR(20))");
  client.run("INSERT INTO other.products VALUES (1, 'Other knife'), (2, 'Pan')");
});
afterAll(() => server.stop());

it.each<[string, unknown[][]]>([
  [
    "SELECT id, name FROM products ORDER BY id LIMIT 1, 2",
    [
      [2, "Cast iron pan"],
      [3, "Chopping board"],
    ],
  ],
  ["SELECT COUNT(*), COUNT(DISTINCT country) FROM customers", [[480, 15]]],
  [
    "SELECT category c, COUNT(*) n FROM products GROUP BY c HAVING n > 8 ORDER BY n DESC",
    [["kitchen", 10]],
  ],
  ["SELECT id FROM products WHERE name = 'KETTLE'", [[7]]],
  ["SELECT id FROM products HAVING id < 2", [[1]]],
  ["(SELECT 1 AS a ORDER BY 1 LIMIT 1) UNION ALL (SELECT 5) ORDER BY a DESC", [[5], [1]]],
  ["SELECT 1 UNION SELECT 1 INTERSECT SELECT 2", [[1]]],
  [
    "SELECT 'x' c, 0 n UNION SELECT category, COUNT(*) FROM products GROUP BY 1 HAVING COUNT(*) > 8 ORDER BY c",
    [
      ["kitchen", 10],
      ["x", 0],
    ],
  ],
  [
    "WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i * 2 FROM n WHERE i < 9) SELECT MAX(i) FROM n",
    [[16]],
  ],
  ["SELECT x.id FROM (SELECT id FROM products WHERE id < 3) AS x ORDER BY id DESC", [[2], [1]]],
  [
    "SELECT a.id, b.name FROM shop.products a JOIN other.products b USING (id) WHERE a.id = 2",
    [[2, "Pan"]],
  ],
  [
    "SELECT shop.products.name, other.products.name FROM products, other.products WHERE other.products.id = 1 AND shop.products.id = 1",
    [["Bread knife", "Other knife"]],
  ],
  [
    "SELECT c.id FROM customers c LEFT JOIN orders o ON o.customer_id = c.id AND o.id < 0 WHERE o.id IS NULL ORDER BY 1 LIMIT 1",
    [[1]],
  ],
  [
    "SELECT GROUP_CONCAT(DISTINCT category ORDER BY category SEPARATOR '/') FROM products",
    [["kitchen/garden/office/travel/outdoor"]],
  ],
  [
    "SELECT id, ROW_NUMBER() OVER w FROM products WINDOW w AS (ORDER BY id DESC) LIMIT 1",
    [[40, 1]],
  ],
  [
    "SELECT country, newsletter n, COUNT(*), GROUPING(n) FROM customers WHERE country IN ('BE', 'FI') GROUP BY country, n WITH ROLLUP",
    [
      ["BE", 0, 23, 0],
      ["BE", 1, 12, 0],
      ["BE", null, 35, 1],
      ["FI", 0, 9, 0],
      ["FI", 1, 10, 0],
      ["FI", null, 19, 1],
      [null, null, 54, 1],
    ],
  ],
  [
    "VALUES ROW(1, 'a'), ROW(2, 'b')",
    [
      [1, "a"],
      [2, "b"],
    ],
  ],
  ["SELECT total FROM order_overview WHERE id = 13519", [["792.00"]]],
  ["SELECT SUM(amount) = order_total(13519) FROM order_items WHERE order_id = 13519", [[1]]],
  [
    "SELECT SUM(ordered_at >= '2024-01-01' AND ordered_at < DATE '2024-01-02') = SUM(ordered_at LIKE '2024-01-01%') FROM orders",
    [[1]],
  ],
])("%s", (sql, rows) => {
  expect(client.rows(sql)).toEqual(rows);
});

it("takes each parameter once, also those of WITH", () => {
  const sql = "WITH n AS (SELECT ? AS i) SELECT i, ? FROM n";
  expect(client.rows(sql, 1, "b")).toEqual([[1, "b"]]);
  expect(client.rows("SELECT id FROM products ORDER BY id LIMIT ?", 1.5)).toEqual([[1], [2]]);
  client.run(
    "WITH n AS (SELECT ? AS i) UPDATE products SET stock = ? WHERE id = (SELECT i FROM n)",
    1,
    5,
  );
  expect(client.value("SELECT stock FROM products WHERE id = 1")).toBe(5);
});

it("names and types its columns", () => {
  const [set] = client.sets(
    "SELECT id, price AS cost, price * 2, id DIV 2, 'x', details, colors, stock > 5 FROM products LIMIT 0",
  );
  expect([set.columns, set.types]).toEqual([
    ["id", "cost", "price * 2", "id DIV 2", "x", "details", "colors", "stock > 5"],
    ["INT", "DECIMAL", "DECIMAL", "BIGINT", "STRING", "JSON", "SET", "INT"],
  ]);
});

it.each([
  ["SELECT nope FROM products", "1054: Unknown column 'nope' in 'field list'"],
  ["SELECT 1 FROM products WHERE nope = 1", "1054: Unknown column 'nope' in 'where clause'"],
  ["SELECT id FROM products, orders", "1052: Column 'id' in field list is ambiguous"],
  ["SELECT * FROM nope", "1146: Table 'shop.nope' doesn't exist"],
  ["SELECT * FROM nope.nope", "1049: Unknown database 'nope'"],
  ["SELECT (SELECT id FROM products)", "1242: Subquery returns more than 1 row"],
  [
    "DELETE FROM products PARTITION (p0)",
    "1235: This version of the embedded Ostra server doesn't yet support 'PARTITION behind the name of a table'",
  ],
  ["SELECT * FROM products a JOIN orders a", "1066: Not unique table/alias: 'a'"],
])("%s fails", (sql, error) => {
  expect(client.error(sql)).toBe(error);
});

it("stands its ground against names that look like SQL", () => {
  client.run('CREATE TABLE `a"b``c\'; --` (`select` INT, `x"y` INT)');
  client.run("INSERT INTO `a\"b``c'; --` VALUES (1, 2)");
  expect(client.rows('SELECT `select`, `x"y` FROM `a"b``c\'; --`')).toEqual([[1, 2]]);
});

it.each([
  ["SELECT 'ostra_rand()', `ostra_rand()` FROM odd GROUP BY 1, 2, RAND()", "ostra_rand()", 5],
  [
    "SELECT t, o FROM (SELECT 'ostra_rand()' t, `ostra_rand()` o, RAND() r FROM odd HAVING r < 2) x",
    "ostra_rand()",
    5,
  ],
  ["SELECT id FROM products WHERE id < 3 ORDER BY 'a(' IS NOT NULL, id DESC LIMIT 1", 2],
  [`SELECT '"p".', @n := a.id FROM odd a JOIN odd p USING (id) ORDER BY a.id`, '"p".', 1],
])("takes no name or text for the SQL that it looks like: %s", (sql, ...row) => {
  client.run("CREATE TEMPORARY TABLE IF NOT EXISTS odd (id INT PRIMARY KEY, `ostra_rand()` INT)");
  client.run("REPLACE INTO odd VALUES (1, 5)");
  expect(client.rows(sql)).toEqual([row]);
});

it("asks a function once whose next answer would be another", () => {
  expect(client.rows("SELECT GET_LOCK('a', 0), NULLIF(RELEASE_LOCK('a'), 0)")).toEqual([[1, 1]]);
});

it.each([
  [
    "SELECT @i := @i + 1 a, @i b, @i := @i + 1 c FROM products HAVING a > 1 LIMIT 2",
    [3, 3, 4],
    [5, 5, 6],
  ],
  ["SELECT id, @i := @i + MAX(id) n FROM products GROUP BY id HAVING n = 6", [3, 6]],
  [
    "SELECT a.id, b.id, @i := a.id n FROM products a JOIN products b USING (name) HAVING n = 2",
    [2, 2, 2],
  ],
  [
    "SELECT id, (SELECT COUNT(@i) FROM orders) > 0, @i := NULL FROM products WHERE id < 3",
    [1, 1, null],
    [2, 0, null],
  ],
  [
    "SELECT id, (SELECT MAX(id) FROM products WHERE id <= @i) FROM products WHERE (@i := id) BETWEEN 3 AND 4",
    [3, 3],
    [4, 4],
  ],
  [
    "SELECT COUNT(*), MIN(LEFT(r, 1)) FROM (SELECT RAND() + 1 r FROM products GROUP BY r) x",
    [40, "1"],
  ],
])("shows each value as all others have found it: %s", (sql, ...rows) => {
  client.run("SET @i = 0");
  expect(client.rows(sql)).toEqual(rows);
});

it("calls functions of one expression as it calls others", () => {
  for (const [head, answer] of Object.entries({
    "always(x INT)": "2",
    "named(x INT)": "(SELECT name FROM products WHERE id = x)",
    "thrice(x INT)": "(SELECT SUM(x) FROM products WHERE id < 4)",
  })) {
    client.run(`CREATE FUNCTION ${head} RETURNS VARCHAR(99) RETURN ${answer}`);
  }
  const some = "FROM products WHERE id < 3";
  expect(client.rows(`SELECT id, -id ${some} ORDER BY always(id), id`)).toEqual([
    [1, -1],
    [2, -2],
  ]);
  expect(client.rows(`SELECT COUNT(*) ${some} GROUP BY always(id)`)).toEqual([[2]]);
  expect(client.rows(`SELECT named(MIN(id)) ${some} GROUP BY category`)).toEqual([["Bread knife"]]);
  expect(client.rows(`SELECT thrice(id) ${some}`)).toEqual([["3"], ["6"]]);
});

it("works out a random value once for each row, wherever it is named", () => {
  const sorted = client.rows("SELECT RAND() r FROM products HAVING r < 0.9 ORDER BY -r").flat();
  expect(sorted).toEqual(
    sorted
      .filter((r) => Number(r) < 0.9)
      .sort()
      .reverse(),
  );
  const picked = "SELECT (SELECT id FROM orders ORDER BY RAND() LIMIT 1) FROM products";
  expect(new Set(client.rows(picked).flat()).size).toBeGreaterThan(1);
});

it("joins more parts than SQLite takes, in the order in which they stand", () => {
  const many = (count: number, operator: string) =>
    Array(count).fill("SELECT 'a' c").join(operator);
  const all = many(1000, " UNION ALL ");
  expect(client.value(`SELECT COUNT(*) FROM (${all}) x`)).toBe(1000);
  const once = `${all} UNION SELECT 'A' UNION ALL ${all} EXCEPT SELECT 'b'`;
  expect(client.rows(once)).toHaveLength(1);
  expect(client.rows(`${all} UNION SELECT 'A' UNION ALL ${all}`)).toHaveLength(1001);
  expect(client.rows(`SELECT 1.50 n UNION ALL ${all} ORDER BY n LIMIT 1`)).toEqual([["1.50"]]);
});
