import { afterAll, beforeEach, describe, expect, it } from "vitest";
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

describe("rows with keys that documents tell in part or in another form", () => {
  const slots = () => client.rows("SELECT * FROM slots ORDER BY shelf, no");
  const racks = () => client.rows("SELECT code, more, weight, house FROM racks ORDER BY code");
  const store = (change: object) =>
    client.error(
      "UPDATE rack SET data = JSON_MERGE_PATCH(data, ?) WHERE data->'$.code' = 'a'",
      JSON.stringify(change),
    );

  beforeEach(() => {
    for (const statement of [
      "DROP TABLE IF EXISTS slots, racks",
      "CREATE TABLE racks (code VARCHAR(9) PRIMARY KEY, more JSON, weight DECIMAL(24,2), house INT)",
      "CREATE TABLE slots (shelf VARCHAR(9), no DECIMAL(4,1), title VARCHAR(9), note VARCHAR(9), PRIMARY KEY (shelf, no))",
      `INSERT INTO racks VALUES ('a', '"12"', 123456789012345678.25, 1), ('b', NULL, 1, 1)`,
      "INSERT INTO slots VALUES ('a', 1, 'A1', 'kept'), ('a', 2, 'A2', 'kept'), ('b', 1, 'B1', 'kept')",
      `CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW rack AS SELECT JSON_DUALITY_OBJECT(
        WITH(INSERT, UPDATE, DELETE) 'code': code, 'more': more, 'weight': weight,
        'house': (SELECT JSON_DUALITY_OBJECT(WITH(INSERT, UPDATE) 'name': name)
          FROM houses WHERE racks.house = houses.id),
        'slots': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT(
          WITH(INSERT, UPDATE, DELETE) 'no': no, 'title': title) ABSENT ON NULL)
          FROM slots WHERE racks.code = slots.shelf)) FROM racks`,
    ]) {
      client.run(statement);
    }
  });

  it("changes and deletes just those within the document", () => {
    expect(store({ code: "A", slots: [{ no: "1.00", title: "new" }] })).toBe("no error");
    expect(slots()).toEqual([
      ["a", "1.0", "new", "kept"],
      ["b", "1.0", "B1", "kept"],
    ]);
    expect(store({ slots: [] })).toBe("no error");
    expect(slots()).toEqual([["b", "1.0", "B1", "kept"]]);
    expect(client.run("DELETE FROM rack")).toBe(2);
    expect([...slots(), ...racks()]).toEqual([]);
  });

  it("keeps the row that a document names without its key, and every digit", () => {
    expect(store({ house: { name: "New" } })).toBe("no error");
    expect(client.rows("SELECT * FROM houses")).toEqual([[1, "New"]]);
    const copy =
      "SELECT JSON_SET(data, '$.code', 'c', '$.house', NULL) FROM rack WHERE data->'$.code' = 'a'";
    client.run(`INSERT INTO rack ${copy}`);
    expect(racks()).toEqual([
      ["a", '"12"', "123456789012345678.25", 1],
      ["b", null, "1.00", 1],
      ["c", '"12"', "123456789012345678.25", null],
    ]);
    const weight = "JSON_SET(data, '$.weight', 123456789012345678.26)";
    expect(client.run(`UPDATE rack SET data = ${weight} WHERE data->'$.code' = 'c'`)).toBe(1);
    expect(racks()[2][2]).toBe("123456789012345678.26");
  });

  it("refuses what would cost a row its hidden columns, or change nothing", () => {
    const before = [...slots(), ...racks()];
    client.run(`CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW home AS SELECT JSON_DUALITY_OBJECT(
      'id': id, 'racks': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT(
        WITH(INSERT, UPDATE, DELETE) 'code': code, 'house': house))
        FROM racks WHERE houses.id = racks.house)) FROM houses`);
    client.run("INSERT INTO houses VALUES (2, 'Second')");
    const [one, two] = [1, 2].map((id) => (racks: unknown) => JSON.stringify({ id, racks }));
    const moved = `UPDATE home SET data = IF(data->'$.id' = 1, ?, ?)`;
    expect(client.error(moved, one([]), two([{ code: "A" }]))).toMatch(/^1105: .*more/);
    expect(client.error(moved, one([{ code: "a", house: 2 }]), two([]))).toMatch(/^1105:/);
    expect([...slots(), ...racks()]).toEqual(before);
  });

  it("moves no row from one list to another where rows that no document tells would go", () => {
    const moved = [{ books: [] }, { books: [{ no: 1 }, { no: 2 }] }];
    for (const [rule, answer] of [
      ["RESTRICT", "no error"],
      ["CASCADE", expect.stringMatching(/^1105: .*loans/)],
    ]) {
      for (const statement of [
        "DROP TABLE IF EXISTS loans, tomes, boards, cases",
        "CREATE TABLE cases (id INT PRIMARY KEY)",
        "CREATE TABLE boards (id INT PRIMARY KEY, of INT, FOREIGN KEY (of) REFERENCES cases (id))",
        "CREATE TABLE tomes (no INT PRIMARY KEY, board INT, FOREIGN KEY (board) REFERENCES boards (id))",
        `CREATE TABLE loans (tome INT, FOREIGN KEY (tome) REFERENCES tomes (no) ON DELETE ${rule})`,
        `CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW bookcase AS SELECT JSON_DUALITY_OBJECT(
          'id': id, 'boards': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT('id': id, 'books': (
            SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT(WITH(INSERT, DELETE) 'no': no))
            FROM tomes WHERE boards.id = tomes.board))) FROM boards WHERE cases.id = boards.of)) FROM cases`,
        "INSERT INTO cases VALUES (1)",
        "INSERT INTO boards VALUES (1, 1), (2, 1)",
        "INSERT INTO tomes VALUES (1, 1), (2, 2)",
        ...(rule === "CASCADE" ? ["INSERT INTO loans VALUES (1)"] : []),
      ]) {
        client.run(statement);
      }
      const boards = moved.map((one, index) => ({ id: index + 1, ...one }));
      const sql = "UPDATE bookcase SET data = ?";
      expect(client.error(sql, JSON.stringify({ id: 1, boards }))).toEqual(answer);
    }
    expect(client.rows("SELECT * FROM loans")).toEqual([[1]]);
  });
});

it("keeps bytes that are no text", () => {
  client.run("CREATE TABLE marks (id BINARY(2) PRIMARY KEY, picture BLOB)");
  client.run("INSERT INTO marks VALUES (X'ff01', X'00ff41fe'), (X'ff02', X'00fe41ff')");
  client.run(`CREATE JSON RELATIONAL DUALITY VIEW mark AS SELECT JSON_DUALITY_OBJECT(
    WITH(INSERT, UPDATE, DELETE) 'id': id, 'picture': picture) FROM marks`);
  const tags = "SELECT COUNT(DISTINCT data->'$._metadata.etag') FROM mark";
  expect(client.value(tags)).toBe(2);
  client.run("INSERT INTO mark SELECT JSON_SET(data, '$.id', 'ab') FROM mark LIMIT 1");
  expect(client.rows("SELECT HEX(id), HEX(picture) FROM marks ORDER BY id")).toEqual([
    ["6162", "00FF41FE"],
    ["FF01", "00FF41FE"],
    ["FF02", "00FE41FF"],
  ]);
  expect(client.run("DELETE FROM mark WHERE data->>'$.id' <> 'ab'")).toBe(2);
  const looksLikeBytes = "base64:type15:no, it does not";
  client.run("UPDATE mark SET data = JSON_SET(data, '$.picture', ?)", looksLikeBytes);
  expect(String(client.value("SELECT picture FROM marks"))).toBe(looksLikeBytes);
});
