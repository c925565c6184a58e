import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { BackendClient, TestConnection } from "../../testing";
import { startShopService } from "../testing/shop-service";

let backend: BackendClient;
let root: TestConnection;
let url: string;

interface Card {
  id?: number;
  place?: number;
  notes?: { id: number; text: string | null }[];
}
interface Board {
  lanes: { id?: number; name: string; cards: Card[] }[];
  shelf: Card[];
}

beforeAll(async () => {
  ({ backend, root, url } = await startShopService());
  const all = "@INSERT @UPDATE @DELETE";
  const board = (tags: string) => `shop.boards ${all} { id: id,
    lanes: shop.lanes ${all} { id: id, name: name, cards: shop.cards ${tags} { id: id, place: place,
      notes: shop.notes ${all} { id: id, text: text } } },
    shelf: shop.cards ${all} { id: id, place: place } }`;
  for (const sql of [
    "CREATE TABLE shop.boards (id INT PRIMARY KEY)",
    `CREATE TABLE shop.lanes (id INT PRIMARY KEY AUTO_INCREMENT, board INT, name VARCHAR(9) NOT NULL UNIQUE,
      FOREIGN KEY (board) REFERENCES shop.boards (id))`,
    `CREATE TABLE shop.cards (id INT PRIMARY KEY AUTO_INCREMENT, board INT, lane INT, place INT UNSIGNED NOT NULL,
      hidden TEXT, UNIQUE spot (lane, place), FOREIGN KEY (board) REFERENCES shop.boards (id),
      FOREIGN KEY (lane) REFERENCES shop.lanes (id))`,
    `CREATE TABLE shop.notes (id INT PRIMARY KEY, card INT, text VARCHAR(9) UNIQUE, hidden TEXT,
      FOREIGN KEY (card) REFERENCES shop.cards (id))`,
    `CREATE REST VIEW /boards ON SERVICE /api SCHEMA /shop AS ${board(all)} AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /fixed ON SERVICE /api SCHEMA /shop AS ${board("@UPDATE")} AUTHENTICATION NOT REQUIRED`,
  ]) {
    await root.execute(sql);
  }
});
afterAll(() => backend.close());

beforeEach(async () => {
  for (const table of ["notes", "cards", "lanes", "boards"]) {
    await root.execute(`DELETE FROM shop.${table}`);
  }
  await root.execute("INSERT INTO shop.boards VALUES (1), (2)");
  await root.execute(
    "INSERT INTO shop.lanes VALUES (1, 1, 'todo'), (2, 1, 'done'), (3, 2, 'taken')",
  );
  await root.execute(
    "INSERT INTO shop.cards VALUES (1, NULL, 1, 0, 'A'), (2, NULL, 1, 1, 'B'), (3, NULL, 2, 0, 'C')",
  );
  await root.execute("INSERT INTO shop.notes VALUES (1, 1, 'x', '1'), (2, 2, 'y', '2')");
});

/** Each lane with its cards in their order, what no document shows of them, and their notes. */
const held = async () =>
  (
    await root.rows(`SELECT CONCAT(name, ':', IFNULL((SELECT GROUP_CONCAT(CONCAT(hidden,
      IFNULL((SELECT GROUP_CONCAT(n.hidden, text ORDER BY n.id SEPARATOR '') FROM shop.notes n WHERE card = c.id), ''))
      ORDER BY place SEPARATOR ' ') FROM shop.cards c WHERE lane = l.id), '')) FROM shop.lanes l WHERE board = 1 ORDER BY name`)
  ).join("  ");

/** Sends a board back as pages do after a card was dragged: with its place in its list. */
const change = async (path: string, edit: (board: Board) => void): Promise<string> => {
  const board = (await (await fetch(`${url}/shop/${path}/1`)).json()) as Board;
  edit(board);
  for (const { cards } of board.lanes) {
    for (const [index, card] of cards.entries()) if ("place" in card) card.place = index;
  }
  const body = JSON.stringify(board);
  const answer = await fetch(`${url}/shop/${path}/1`, { method: "PUT", body });
  return answer.ok ? held() : ((await answer.json()) as { message: string }).message;
};

it.each<[string, string, (board: Board) => void]>([
  [
    "a row to the front of another list",
    "done:A1x C  todo:B2y",
    ({ lanes: [todo, done] }) => done.cards.unshift(...todo.cards.splice(0, 1)),
  ],
  [
    "rows that change their lists and places with each other",
    "done:A1x  todo:C B2y",
    ({ lanes: [todo, done] }) => {
      [todo.cards[0], done.cards[0]] = [done.cards[0], todo.cards[0]];
    },
  ],
  [
    "rows that keep the place of which the document says nothing",
    "done:A1x  todo:C B2y",
    ({ lanes: [todo, done] }) => {
      [todo.cards[0], done.cards[0]] = [{ id: 3 }, { id: 1 }];
    },
  ],
  [
    "a row into a new list, and one below it",
    "done:C  new:A1x2y  todo:B",
    ({ lanes }) => {
      const [[a, b]] = [lanes[0].cards];
      a.notes?.push(...(b.notes?.splice(0) ?? []));
      lanes.unshift({ name: "new", cards: lanes[0].cards.splice(0, 1) });
    },
  ],
  [
    "rows out of a list that goes",
    "done:C B2y",
    ({ lanes }) => lanes[1].cards.push(...lanes.splice(0, 1)[0].cards.slice(1)),
  ],
  [
    "rows out of a list that goes and leaves its name to theirs",
    "todo:C B2y",
    ({ lanes }) => {
      lanes[1].cards.push(...lanes.splice(0, 1)[0].cards.slice(1));
      lanes[0].name = "todo";
    },
  ],
  [
    "unique values",
    "done:A1y B2x  todo:C",
    ({ lanes: [todo, done] }) => {
      [todo.name, done.name] = [done.name, todo.name];
      const [[one], [other]] = todo.cards.map(({ notes = [] }) => notes);
      [one.text, other.text] = [other.text, one.text];
    },
  ],
])("moves %s", async (_, expected, edit) => {
  expect(await change("boards", edit)).toBe(expected);
});

it.each(["boards", "fixed"])(
  "keeps all rows of %s that are read in part and come back",
  async (path) => {
    const address = `${url}/shop/${path}/1`;
    const board = (await (
      await fetch(`${address}?f=lanes.name,lanes.cards.place`)
    ).json()) as Board;
    board.lanes[0].name = "first";
    board.lanes[0].cards[1].place = 5;
    const body = JSON.stringify(board);
    expect((await fetch(address, { method: "PUT", body })).status).toBe(200);
    expect(await held()).toBe("done:C  first:A1x B2y");
  },
);

it("knows a row in its new list by another key than the primary one", async () => {
  await root.execute(`CREATE REST VIEW /lanes ON SERVICE /api SCHEMA /shop AS shop.lanes @UPDATE { id: id,
    cards: shop.cards @UPDATE { id: id, notes: shop.notes @INSERT @UPDATE @DELETE { text: text @KEY } } }
    AUTHENTICATION NOT REQUIRED`);
  const cards = [
    { id: 1, notes: [] },
    { id: 2, notes: [{ text: "x" }, { text: "y" }] },
  ];
  const body = JSON.stringify({ cards });
  expect((await fetch(`${url}/shop/lanes/1`, { method: "PUT", body })).status).toBe(200);
  expect(await held()).toBe("done:C  todo:A B1x2y");
});

it("knows a row by another one that it names, which is a part of its key", async () => {
  for (const sql of [
    "CREATE TABLE shop.couriers (id INT PRIMARY KEY)",
    "CREATE TABLE shop.zones (id BINARY(1) PRIMARY KEY)",
    `CREATE TABLE shop.rounds (courier INT, zone BINARY(1), hidden TEXT, PRIMARY KEY (courier, zone),
      FOREIGN KEY (courier) REFERENCES shop.couriers (id), FOREIGN KEY (zone) REFERENCES shop.zones (id))`,
    `CREATE REST VIEW /couriers ON SERVICE /api SCHEMA /shop AS shop.couriers @UPDATE { id: id,
      rounds: shop.rounds @INSERT @DELETE { zoneId: zone, zone: shop.zones { id: id } } } AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.couriers VALUES (1)",
    "INSERT INTO shop.zones VALUES ('a'), ('b'), ('c')",
    "INSERT INTO shop.rounds VALUES (1, 'a', 'A'), (1, 'b', 'B')",
  ]) {
    await root.execute(sql);
  }
  const body = JSON.stringify({ rounds: ["c", "b"].map((zone) => ({ zone: { id: btoa(zone) } })) });
  expect((await fetch(`${url}/shop/couriers/1`, { method: "PUT", body })).status).toBe(200);
  expect(await root.rows("SELECT HEX(zone), hidden FROM shop.rounds ORDER BY zone")).toEqual([
    ["62", "B"],
    ["63", null],
  ]);
});

it("knows a row in its new list by a number with other zeros", async () => {
  for (const sql of [
    "CREATE TABLE shop.streets (id INT PRIMARY KEY)",
    "CREATE TABLE shop.sides (id DECIMAL(9,1) PRIMARY KEY, street INT, FOREIGN KEY (street) REFERENCES shop.streets (id))",
    `CREATE TABLE shop.doors (at DECIMAL(9,3) PRIMARY KEY, side DECIMAL(9,1), hidden TEXT,
      FOREIGN KEY (side) REFERENCES shop.sides (id))`,
    `CREATE REST VIEW /streets ON SERVICE /api SCHEMA /shop AS shop.streets @UPDATE { id: id, sides: shop.sides @UPDATE
      { id: id, doors: shop.doors @INSERT @UPDATE @DELETE { at: at, side: side } } } AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.streets VALUES (1)",
    "INSERT INTO shop.sides VALUES (1, 1), (2, 1)",
    "INSERT INTO shop.doors VALUES (1.5, 1, 'A')",
  ]) {
    await root.execute(sql);
  }
  const sides = [[], [{ at: 1.5, side: 2 }]].map((doors, index) => ({ id: index + 1, doors }));
  const body = JSON.stringify({ sides });
  expect((await fetch(`${url}/shop/streets/1`, { method: "PUT", body })).status).toBe(200);
  expect(await root.rows("SELECT side, hidden FROM shop.doors")).toEqual([["2.0", "A"]]);
});

it("puts a new row before others that change places, with the next number", async () => {
  const cards = [{ place: 2 }, { id: 1, place: 1 }, { id: 2, place: 0 }];
  const body = JSON.stringify({ lanes: [{ id: 1, cards }, { id: 2 }] });
  expect((await fetch(`${url}/shop/boards/1`, { method: "PUT", body })).status).toBe(200);
  expect(await root.rows("SELECT hidden FROM shop.cards WHERE lane = 1 ORDER BY place")).toEqual([
    ["B"],
    ["A"],
    [null],
  ]);
});

it("makes a new row of one that is numbered in its list, with all below it", async () => {
  for (const sql of [
    "CREATE TABLE shop.books (id INT PRIMARY KEY, shelf INT)",
    "CREATE TABLE shop.pages (book INT, n INT, PRIMARY KEY (book, n), FOREIGN KEY (book) REFERENCES shop.books (id))",
    `CREATE TABLE shop.words (book INT, n INT, word INT, PRIMARY KEY (book, n, word),
      FOREIGN KEY (book, n) REFERENCES shop.pages (book, n))`,
    "CREATE TABLE shop.shelves (id INT PRIMARY KEY)",
    "ALTER TABLE shop.books ADD FOREIGN KEY (shelf) REFERENCES shop.shelves (id)",
    `CREATE REST VIEW /shelves ON SERVICE /api SCHEMA /shop AS shop.shelves @UPDATE { id: id,
      books: shop.books @UPDATE { id: id, pages: shop.pages @INSERT @UPDATE @DELETE { book: book, n: n,
        words: shop.words @INSERT @UPDATE @DELETE { word: word } } } } AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.shelves VALUES (1)",
    "INSERT INTO shop.books VALUES (1, 1), (2, 1)",
    "INSERT INTO shop.pages VALUES (1, 1), (1, 2)",
    "INSERT INTO shop.words VALUES (1, 1, 7), (1, 2, 8)",
  ]) {
    await root.execute(sql);
  }
  const page = { book: 1, n: 2, words: [{ word: 8 }] };
  const books = [
    { id: 1, pages: [{ book: 1, n: 1 }] },
    { id: 2, pages: [page] },
  ];
  const body = JSON.stringify({ books });
  expect((await fetch(`${url}/shop/shelves/1`, { method: "PUT", body })).status).toBe(200);
  expect(await root.rows("SELECT * FROM shop.words ORDER BY word")).toEqual([
    [1, 1, 7],
    [2, 2, 8],
  ]);
});

it("keeps what belongs to rows without standing in the document", async () => {
  for (const sql of [
    "CREATE TABLE shop.halls (id INT PRIMARY KEY)",
    `CREATE TABLE shop.rooms (id INT PRIMARY KEY, hall INT, code VARCHAR(1) UNIQUE, opens TIME UNIQUE,
      FOREIGN KEY (hall) REFERENCES shop.halls (id))`,
    "CREATE TABLE shop.keys (room VARCHAR(1), FOREIGN KEY (room) REFERENCES shop.rooms (code) ON UPDATE CASCADE)",
    `CREATE TABLE shop.seats (id INT PRIMARY KEY, room INT, guest INT UNIQUE, UNIQUE (room, id),
      FOREIGN KEY (room) REFERENCES shop.rooms (id), FOREIGN KEY (guest) REFERENCES shop.halls (id))`,
    `CREATE TABLE shop.marks (room INT, seat INT, n INT, text TEXT, hidden TEXT, PRIMARY KEY (seat, n),
      FOREIGN KEY (room, seat) REFERENCES shop.seats (room, id) ON UPDATE CASCADE)`,
    `CREATE REST VIEW /halls ON SERVICE /api SCHEMA /shop AS shop.halls @UPDATE { id: id,
      rooms: shop.rooms @UPDATE { id: id, code: code, opens: opens,
        seats: shop.seats @INSERT @UPDATE @DELETE { id: id, guest: guest,
          marks: shop.marks @INSERT @UPDATE @DELETE { n: n, text: text } } } } AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.halls VALUES (1), (2)",
    "INSERT INTO shop.rooms VALUES (1, 1, 'a', '10:00'), (2, 1, 'b', '11:00')",
    "INSERT INTO shop.keys VALUES ('a'), ('b'), ('b')",
    "INSERT INTO shop.seats VALUES (1, 1, 1), (2, 1, 2)",
    "INSERT INTO shop.marks VALUES (1, 1, 1, 'old', 'x'), (1, 1, 2, 'gone', 'y')",
  ]) {
    await root.execute(sql);
  }
  const marks = [
    { n: 1, text: "changed" },
    { n: 3, text: "new" },
  ];
  const rooms = [
    { id: 1, code: "b", opens: "11:00:00", seats: [{ id: 2, guest: 2 }] },
    { id: 2, code: "a", opens: "10:00:00", seats: [{ id: 1, guest: 1, marks }] },
  ];
  const put = async () => {
    const body = JSON.stringify({ rooms });
    return (await fetch(`${url}/shop/halls/1`, { method: "PUT", body })).json();
  };
  expect(await put()).toMatchObject({ rooms });
  expect(await root.rows("SELECT room FROM shop.keys ORDER BY room")).toEqual([
    ["a"],
    ["a"],
    ["b"],
  ]);
  expect(await root.rows("SELECT * FROM shop.marks ORDER BY n")).toEqual([
    [2, 1, 1, "changed", "x"],
    [2, 1, 3, "new", null],
  ]);

  // Whatever names a seat by its guest would lose it on the way.
  [rooms[0].seats[0].guest, rooms[1].seats[0].guest] = [1, 2];
  expect(await put()).toMatchObject({ message: expect.stringContaining("taken already") });
});

it("keeps rows that get another name, or leave one that goes", async () => {
  for (const sql of [
    "CREATE TABLE shop.plans (id INT PRIMARY KEY)",
    "CREATE TABLE shop.steps (id INT PRIMARY KEY, plan INT, FOREIGN KEY (plan) REFERENCES shop.plans (id))",
    "CREATE TABLE shop.hints (step INT, text TEXT, FOREIGN KEY (step) REFERENCES shop.steps (id))",
    `CREATE TABLE shop.tasks (id INT PRIMARY KEY, code VARCHAR(9) UNIQUE, plan INT, step INT, text TEXT, hidden TEXT,
      FOREIGN KEY (plan) REFERENCES shop.plans (id), FOREIGN KEY (step) REFERENCES shop.steps (id) ON DELETE CASCADE)`,
    `CREATE REST VIEW /plans ON SERVICE /api SCHEMA /shop AS shop.plans @UPDATE { id: id,
      steps: shop.steps @DELETE { id: id, hints: shop.hints @DELETE { text: text } },
      tasks: shop.tasks @INSERT @UPDATE @DELETE { code: code @KEY, id: id, step: step, text: text,
        at: shop.steps { id: id } } }
      AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.plans VALUES (1)",
    "INSERT INTO shop.steps VALUES (1, 1), (2, 1)",
    "INSERT INTO shop.hints VALUES (1, 'same'), (1, 'same')",
    "INSERT INTO shop.tasks VALUES (1, 'a', 1, 1, 'A', 'x'), (2, 'b', 1, 2, 'B', 'y'), (3, 'c', 1, 2, 'C', 'z')",
  ]) {
    await root.execute(sql);
  }
  const tasks = [
    { code: "a", step: 2, text: "A1" },
    { code: "b", id: 2, step: 2, text: "B1" },
    { code: "new", id: 3, step: 2, text: "C" },
  ];
  const put = (document: object) =>
    fetch(`${url}/shop/plans/1`, { method: "PUT", body: JSON.stringify(document) });
  const renumbered = await put({ tasks: [{ ...tasks[1], id: 12 }, ...tasks] });
  expect(await renumbered.text()).toContain('\\"id\\" cannot be updated');
  expect((await put({ steps: [{ id: 2 }], tasks })).status).toBe(200);
  expect(
    await root.rows("SELECT id, code, step, text, hidden FROM shop.tasks ORDER BY code"),
  ).toEqual([
    [1, "a", 2, "A1", "x"],
    [2, "b", 2, "B1", "y"],
    [3, "new", 2, "C", "z"],
  ]);

  // With the one that goes, the server would delete who names it.
  await root.execute("INSERT INTO shop.steps VALUES (3, 1)");
  await root.execute("INSERT INTO shop.tasks VALUES (4, 'd', 1, 3, 'D', 'z')");
  for (const [kept, ...changed] of [
    ["steps", { code: "a", at: { id: 3 } }],
    ["tasks", { code: "d" }],
    ["tasks", { code: "d", step: 2 }, { code: "e", id: 5, step: 3 }],
  ]) {
    const answer = await put({ steps: [{ id: 2 }], tasks: [...tasks.slice(1), ...changed] });
    expect(await answer.text()).toContain(`${kept} cannot be both kept and left out`);
  }
});

it("lets the keys of rows follow the row around them, and refuses to change them on the way", async () => {
  for (const sql of [
    "CREATE TABLE shop.racks (id INT PRIMARY KEY)",
    "CREATE TABLE shop.boxes (id INT PRIMARY KEY, rack INT, code INT UNIQUE, FOREIGN KEY (rack) REFERENCES shop.racks (id))",
    `CREATE TABLE shop.things (box INT, n INT, text TEXT, PRIMARY KEY (box, n),
      FOREIGN KEY (box) REFERENCES shop.boxes (code) ON UPDATE CASCADE)`,
    `CREATE REST VIEW /racks ON SERVICE /api SCHEMA /shop AS shop.racks @UPDATE { id: id, boxes: shop.boxes @UPDATE
      { id: id, code: code, things: shop.things @INSERT @UPDATE @DELETE { n: n, text: text } } }
      AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.racks VALUES (1)",
    "INSERT INTO shop.boxes VALUES (1, 1, 10), (2, 1, 20)",
    "INSERT INTO shop.things VALUES (10, 1, 'A'), (20, 1, 'B'), (20, 2, 'C')",
  ]) {
    await root.execute(sql);
  }
  const put = async (boxes: object[]) => {
    const body = JSON.stringify({ boxes });
    await fetch(`${url}/shop/racks/1`, { method: "PUT", body });
    return root.rows("SELECT box, text FROM shop.things ORDER BY text");
  };
  const [a, b] = ["A", "B"].map((text) => ({ n: 1, text }));
  expect(
    await put([
      { id: 1, code: 30, things: [a] },
      { id: 2, things: [b] },
    ]),
  ).toEqual([
    [30, "A"],
    [20, "B"],
  ]);
  expect(
    await put([
      { id: 1, code: 20 },
      { id: 2, code: 30 },
    ]),
  ).toEqual([
    [20, "A"],
    [30, "B"],
  ]);
  for (const things of [[], [b], [a, { n: 2 }]]) {
    expect(await put([{ id: 1, code: 40, things }, { id: 2 }])).toEqual([
      [20, "A"],
      [30, "B"],
    ]);
  }
});

it("moves no row where another one stays, where lists are of other kinds or must not change", async () => {
  const before = await held();
  for (const [path, problem, edit] of [
    [
      "boards",
      'A value is taken already: "name".',
      ({ lanes }) => {
        lanes[0].name = "taken";
      },
    ],
    [
      "boards",
      "Rows of cards cannot be both kept and left out here.",
      ({ lanes, shelf }) =>
        shelf.push(...lanes.splice(0, 1)[0].cards.map(({ id, place }) => ({ id, place }))),
    ],
    [
      "boards",
      'The field "notes" must be a list of records.',
      ({ lanes: [, done] }) => Object.assign(done.cards[0], { notes: {} }),
    ],
    [
      "fixed",
      "Rows of cards cannot be deleted here.",
      ({ lanes: [todo, done] }) => done.cards.push(...todo.cards.splice(1)),
    ],
  ] satisfies [string, string, (board: Board) => void][]) {
    expect(await change(path, edit)).toBe(problem);
    expect(await held()).toBe(before);
  }

  // A list that cannot leave a row out says nothing of whether it stays.
  await root.execute("UPDATE shop.cards SET board = 1 WHERE id = 3");
  const problem = "Rows of cards cannot be both kept and left out here.";
  expect(await change("boards", ({ shelf }) => shelf.pop())).toBe(problem);
  await root.execute(`CREATE REST VIEW /corners ON SERVICE /api SCHEMA /shop AS shop.boards @UPDATE { id: id,
    lanes: shop.lanes { id: id, cards: shop.cards { id: id } }, shelf: shop.cards @DELETE { id: id } }
    AUTHENTICATION NOT REQUIRED`);
  expect(await change("corners", ({ shelf }) => shelf.pop())).toBe("done:  todo:A1x B2y");
});

it("leaves a row to its tenant when it names another row of his, a new one, or none", async () => {
  for (const sql of [
    "CREATE TABLE shop.tenants (id INT PRIMARY KEY AUTO_INCREMENT)",
    `CREATE TABLE shop.clients (tenant INT, id INT AUTO_INCREMENT, name TEXT, PRIMARY KEY (tenant, id), KEY (id),
      FOREIGN KEY (tenant) REFERENCES shop.tenants (id))`,
    `CREATE TABLE shop.jobs (id INT PRIMARY KEY, tenant INT, client INT, FOREIGN KEY (tenant) REFERENCES shop.tenants (id),
      FOREIGN KEY (tenant, client) REFERENCES shop.clients (tenant, id))`,
    `CREATE REST VIEW /tenants ON SERVICE /api SCHEMA /shop AS shop.tenants @INSERT @UPDATE { id: id,
      jobs: shop.jobs @INSERT @UPDATE { id: id, client: shop.clients @INSERT @UPDATE { id: id, name: name } } }
      AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /jobs ON SERVICE /api SCHEMA /shop AS shop.jobs @INSERT @UPDATE { id: id, tenant: tenant,
      client: shop.clients { id: id } } AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.tenants VALUES (1), (2)",
    "INSERT INTO shop.clients VALUES (1, 1, 'a'), (1, 2, 'b'), (2, 1, 'c'), (2, 2, 'd')",
    "INSERT INTO shop.jobs VALUES (1, 2, 1), (2, 2, 1)",
  ]) {
    await root.execute(sql);
  }
  const send = async (method: string, path: string, document: object) => {
    const body = JSON.stringify(document);
    expect((await fetch(`${url}/shop/${path}`, { method, body })).status).toBe(200);
    return root.rows("SELECT tenant, client FROM shop.jobs ORDER BY id");
  };
  const none = { id: 1, client: null };
  const other = { id: 2, client: { id: 2, name: "D" } };
  const added = [{ id: 1 }, { name: "new" }].map((client, index) => ({ id: index + 3, client }));
  expect(await send("PUT", "tenants/2", { jobs: [none, other, ...added] })).toEqual([
    [2, null],
    [2, 2],
    [2, 1],
    [2, 3],
  ]);
  const clients = await root.rows("SELECT name FROM shop.clients ORDER BY tenant, id");
  expect(clients).toEqual([["a"], ["b"], ["c"], ["D"], ["new"]]);
  await send("PUT", "jobs/1", { client: { id: 1 } });
  await send("PUT", "jobs/2", { client: null });
  expect(await send("POST", "jobs", { id: 5, tenant: 1, client: { id: 2 } })).toEqual([
    [2, 1],
    [2, null],
    [2, 1],
    [2, 3],
    [1, 2],
  ]);
  const jobs = [{ id: 6, client: { name: "first" } }];
  expect((await send("POST", "tenants", { jobs })).at(-1)).toEqual([3, 4]);
});

it("moves a row within its tenant and changes what belongs to it, whose key begins with him", async () => {
  for (const sql of [
    "CREATE TABLE shop.firms (id INT PRIMARY KEY)",
    "CREATE TABLE shop.trays (firm INT, id INT, PRIMARY KEY (firm, id), FOREIGN KEY (firm) REFERENCES shop.firms (id))",
    `CREATE TABLE shop.files (id INT PRIMARY KEY, firm INT, tray INT, UNIQUE (firm, id),
      FOREIGN KEY (firm, tray) REFERENCES shop.trays (firm, id))`,
    `CREATE TABLE shop.sheets (firm INT, file INT, n INT, text TEXT, hidden TEXT, PRIMARY KEY (firm, file, n),
      FOREIGN KEY (firm, file) REFERENCES shop.files (firm, id))`,
    `CREATE REST VIEW /firms ON SERVICE /api SCHEMA /shop AS shop.firms @UPDATE { id: id, trays: shop.trays @UPDATE { id: id,
      files: shop.files @INSERT @UPDATE @DELETE { id: id, sheets: shop.sheets @INSERT @UPDATE @DELETE { n: n, text: text } } } }
      AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.firms VALUES (1)",
    "INSERT INTO shop.trays VALUES (1, 1), (1, 2)",
    "INSERT INTO shop.files VALUES (7, 1, 1)",
    "INSERT INTO shop.sheets VALUES (1, 7, 1, 'old', 'A')",
  ]) {
    await root.execute(sql);
  }
  const files = [{ id: 7, sheets: [{ n: 1, text: "new" }] }];
  const trays = [
    { id: 1, files: [] },
    { id: 2, files },
  ];
  const body = JSON.stringify({ trays });
  const answer = await fetch(`${url}/shop/firms/1`, { method: "PUT", body });
  expect(await answer.json()).toMatchObject({ trays });
  expect(await root.rows("SELECT text, hidden FROM shop.sheets")).toEqual([["new", "A"]]);
});

it("deletes a row of a list that another place has named without a right to that", async () => {
  for (const sql of [
    "CREATE TABLE shop.albums (id INT PRIMARY KEY, cover INT)",
    "CREATE TABLE shop.photos (id INT PRIMARY KEY, album INT, FOREIGN KEY (album) REFERENCES shop.albums (id))",
    "CREATE TABLE shop.faces (photo INT, n INT, PRIMARY KEY (photo, n), FOREIGN KEY (photo) REFERENCES shop.photos (id))",
    "ALTER TABLE shop.albums ADD FOREIGN KEY (cover) REFERENCES shop.photos (id)",
    `CREATE REST VIEW /albums ON SERVICE /api SCHEMA /shop AS shop.albums @UPDATE { id: id,
      cover: shop.photos JSON SCHEMA {"columns": {"cover": "id"}} { id: id },
      photos: shop.photos @DELETE JSON SCHEMA {"columns": {"id": "album"}} { id: id, faces: shop.faces @DELETE { n: n } } }
      AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.albums VALUES (1, NULL)",
    "INSERT INTO shop.photos VALUES (1, 1), (2, 1)",
    "INSERT INTO shop.faces VALUES (1, 1)",
    "UPDATE shop.albums SET cover = 1",
  ]) {
    await root.execute(sql);
  }
  const body = JSON.stringify({ cover: { id: 2 }, photos: [{ id: 2 }] });
  const answer = await fetch(`${url}/shop/albums/1`, { method: "PUT", body });
  expect(await answer.json()).toMatchObject({ cover: { id: 2 }, photos: [{ id: 2, faces: [] }] });
});
