import { afterAll, beforeEach, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();
afterAll(() => server.stop());

const view = `CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW shelf AS SELECT JSON_DUALITY_OBJECT(
  WITH(INSERT, UPDATE, DELETE) '_id': id, 'name': name, 'born': born, 'fee': fee, 'books': (
    SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT(
      WITH(INSERT, UPDATE, DELETE) 'no': no, 'title': title, 'house': (
        SELECT JSON_DUALITY_OBJECT(WITH(INSERT) 'id': id, 'name': name)
        FROM houses WHERE books.house = houses.id)
    ) ABSENT ON NULL) FROM books WHERE authors.id = books.author)
) FROM authors`;

const penguin = { id: 1, name: "Pinguin" };
const ada = {
  _id: 7,
  name: 'Ada "🐌" \\ \'',
  born: "1815-12-10",
  fee: 12.25,
  books: [
    { no: 9007199254740, title: "Notes", house: penguin },
    { no: 2, title: null, house: null },
  ],
};

beforeEach(() => {
  for (const statement of [
    "DROP TABLE IF EXISTS books, authors, houses",
    "CREATE TABLE houses (id INT PRIMARY KEY, name VARCHAR(20))",
    "CREATE TABLE authors (id INT PRIMARY KEY AUTO_INCREMENT, name VARCHAR(20) NOT NULL, born DATE, fee DECIMAL(8,2))",
    "CREATE TABLE books (no BIGINT PRIMARY KEY AUTO_INCREMENT, title VARCHAR(9), author INT NOT NULL, house INT, " +
      "FOREIGN KEY (author) REFERENCES authors (id), FOREIGN KEY (house) REFERENCES houses (id))",
    view,
  ]) {
    client.run(statement);
  }
  client.run("INSERT INTO shelf VALUES (?)", JSON.stringify(ada));
});

const read = (id: number) =>
  JSON.parse(String(client.value(`SELECT data FROM shelf WHERE data->'$._id' = ${id}`)));
const write = (document: object) =>
  client.error("UPDATE shelf SET data = ? WHERE data->'$._id' = 7", JSON.stringify(document));
const books = () => client.rows("SELECT no, title, author, house FROM books ORDER BY no");

it("reads documents back as they were written, and writes only what has changed", () => {
  const { _metadata, ...first } = read(7);
  expect(first).toEqual({ ...ada, books: expect.arrayContaining(ada.books) });
  expect(client.rows("SELECT * FROM houses")).toEqual([[1, "Pinguin"]]);

  const changed = {
    ...ada,
    fee: 13,
    books: [
      { no: 2, title: "Letters", house: penguin },
      { title: "New", house: { id: 2, name: "Second" } },
    ],
  };
  expect(write({ ...changed, _metadata })).toBe("no error");
  expect(books()).toEqual([
    [2, "Letters", 7, 1],
    [9007199254741, "New", 7, 2],
  ]);
  const { born, fee } = read(7);
  expect([born, fee]).toEqual(["1815-12-10", 13]);
  expect(client.run("UPDATE shelf SET data = JSON_SET(data, '$.name', 'Ada')")).toBe(1);
  expect(client.run("UPDATE shelf SET data = JSON_SET(data, '$.name', 'Ada')")).toBe(0);

  // The server counts on where the document gives no number.
  client.run(`INSERT INTO shelf (data) VALUES ('{"name": "B", "books": [{"title": "b"}]}')`);
  expect(client.value("SELECT LAST_INSERT_ID()")).toBe(8);
  expect(read(8).books).toMatchObject([{ title: "b", house: null }]);
  expect(client.run("DELETE FROM shelf WHERE data->'$._id' = 7")).toBe(1);
  expect(books()).toHaveLength(1);
});

it("finds a document by its key without reading all", () => {
  const access = (where: string) => {
    const [{ columns, rows }] = client.sets(`EXPLAIN SELECT data FROM shelf WHERE ${where}`);
    return rows.find((row) => row[columns.indexOf("table")] === "authors")?.[
      columns.indexOf("type")
    ];
  };
  expect([access("data->'$._id' = 7"), access("data->'$.name' = 'Ada'")]).toEqual([
    "eq_ref",
    "ALL",
  ]);
});

it("refuses to write over what another session has changed since", () => {
  const known = read(7);
  server.connect().run("UPDATE shop.authors SET fee = 99");
  expect(write({ ...known, name: "Late" })).toMatch(/^1020:/);
  expect(write({ ...read(7), name: "In time" })).toBe("no error");
  expect(client.rows("SELECT name, fee FROM authors")).toEqual([["In time", "99.00"]]);
});

it.each([
  ["another primary key", { _id: 8 }, 1105],
  ["a field that was forgotten", { books: undefined }, 1105],
  ["an unknown field", { more: 1 }, 1105],
  ["a row that its table refuses", { fee: 1, name: null }, 1048],
  [
    "a book of a house that may not change",
    { fee: 1, books: [{ ...ada.books[0], house: { id: 1, name: "X" } }] },
    1288,
  ],
])("writes nothing of a document with %s", (_, change, code) => {
  const before = JSON.stringify(read(7));
  expect(write({ ...ada, ...change })).toMatch(new RegExp(`^${code}:`));
  expect(JSON.stringify(read(7))).toBe(before);
});
