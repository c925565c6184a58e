import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const root = server.connect();
afterAll(() => server.stop());

for (const sql of [
  "CREATE TABLE maker (id INT PRIMARY KEY)",
  "CREATE TABLE colour (id INT PRIMARY KEY)",
  `CREATE TABLE toy (id INT PRIMARY KEY, maker INT, colour INT, part_of INT,
    CONSTRAINT made FOREIGN KEY (maker) REFERENCES maker (id) ON UPDATE CASCADE,
    CONSTRAINT painted FOREIGN KEY (colour) REFERENCES colour (id) ON DELETE RESTRICT,
    CONSTRAINT belongs FOREIGN KEY (part_of) REFERENCES toy (id))`,
  "CREATE TABLE award (maker INT, CONSTRAINT won FOREIGN KEY (maker) REFERENCES maker (id))",
  "INSERT INTO maker VALUES (1), (2), (3)",
  "INSERT INTO colour VALUES (1), (2)",
  "INSERT INTO toy VALUES (1, 1, 1, NULL), (2, 1, 1, 1)",
  "INSERT INTO award VALUES (2)",
  "CREATE USER ann@localhost",
  "GRANT ALL ON shop.toy TO ann@localhost",
]) {
  root.run(sql);
}
const ann = server.connect({ user: "ann" }, "");

it.each([
  ["INSERT INTO toy VALUES (3, 9, 1, 1)", 1452, "made"],
  ["INSERT INTO toy VALUES (3, 1, 9, 1)", 1452, "painted"],
  ["INSERT INTO toy VALUES (3, NULL, 1, 9)", 1452, "belongs"],
  ["UPDATE toy SET colour = 9, maker = 2 WHERE id = 2", 1452, "painted"],
  ["UPDATE toy SET id = 5 WHERE id = 1", 1451, "belongs"],
  ["DELETE FROM maker WHERE id = 1", 1451, "made"],
  ["DELETE FROM maker WHERE id = 2", 1451, "won"],
  ["DELETE FROM colour", 1451, "painted"],
  ["UPDATE maker SET id = id + 10", 1451, "won"],
])("%s fails with %i and names the key", (sql, code, key) => {
  expect(root.error(sql)).toMatch(new RegExp(`^${code}: .* CONSTRAINT \`${key}\` FOREIGN KEY`));
});

it("names no table that an account may not see", () => {
  expect(ann.error("INSERT INTO toy VALUES (3, 9, 1, 1)")).toMatch(/^1452: .* constraint fails$/);
  expect(ann.error("INSERT INTO toy VALUES (3, 1, 1, 9)")).toMatch(/CONSTRAINT `belongs`/);
});

it.each([
  ["(LOWER(name)), (LENGTH(name)) DESC", "INSERT INTO ware VALUES (3, 'ANT', 9)", "ant-3"],
  ["price", "UPDATE ware SET price = 2.5 WHERE id = 1", "2.50"],
  ["name, price", "UPDATE ware SET name = 'cow', price = IF(id < 3, 1.5, NULL)", "cow-1.50"],
])("tells the value that a unique key on %s refuses", (parts, sql, value) => {
  root.run("DROP TABLE IF EXISTS ware");
  root.run(
    `CREATE TABLE ware (id INT PRIMARY KEY, name VARCHAR(9), price DECIMAL(5, 2), UNIQUE k (${parts}))`,
  );
  root.run(
    "INSERT INTO ware VALUES (1, 'ant', 1), (2, 'bee', 2.5), (4, 'e', NULL), (5, 'f', NULL)",
  );
  expect(root.error(sql)).toBe(`1062: Duplicate entry '${value}' for key 'ware.k'`);
});
