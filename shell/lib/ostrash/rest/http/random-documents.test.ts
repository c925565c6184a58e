import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { BackendClient, TestConnection } from "../../testing";
import { Random } from "../testing/random";
import { startShopService } from "../testing/shop-service";

let backend: BackendClient;
let root: TestConnection;
let url: string;

/** What the tables hold: rows by their keys. */
interface Shop {
  cities: Record<number, { name: string | null; zip: number | null }>;
  people: Record<number, { name: string; city: number | null; orders: Record<number, Order> }>;
}
interface Order {
  note: string | null;
  items: Record<number, number>;
}

interface Person {
  id: number;
  name: string;
  cityId?: number | null;
  cityName?: string | null;
  zip?: number | null;
  city?: { id?: number; name: string | null; zip: number | null } | null;
  orders: { id: number; note: string | null; items: { line: number; amount: number }[] }[];
}

const orders = `orders: shop.bills @INSERT @UPDATE @DELETE { id: id @KEY, note: note,
  items: shop.bill_items @INSERT @UPDATE @DELETE { line: line, amount: amount } }`;

interface Road {
  isFlat: boolean;
  /** The number of the city stands beside it. */
  isBeside?: boolean;
  /** Also what a document still says of a row that it names no more. */
  meansAll: boolean;
  /** Takes a whole document and answers what is wrong with it, if anything. */
  write(document: Person): Promise<string>;
}

const roads: Record<string, Road> = {
  "the REST service": {
    isFlat: false,
    meansAll: false,
    write: (document) => put("people", document),
  },
  "the REST service with merged rows": {
    isFlat: true,
    meansAll: false,
    write: (document) => put("flat", document),
  },
  "the REST service with keys beside their rows": {
    isFlat: false,
    isBeside: true,
    meansAll: false,
    write: (document) => put("beside", document),
  },
  "a duality view": {
    isFlat: false,
    meansAll: true,
    write: async ({ id, ...document }) => {
      const sql = "UPDATE shop.people_dv SET data = ? WHERE data->'$._id' = ?";
      const error = await root
        .execute(sql, [JSON.stringify({ _id: id, ...document }), id])
        .then(() => "", String);
      return error;
    },
  },
};

async function put(path: string, document: Person): Promise<string> {
  const body = JSON.stringify(document);
  const answer = await fetch(`${url}/shop/${path}/${document.id}`, { method: "PUT", body });
  return answer.ok ? "" : answer.text();
}

beforeAll(async () => {
  ({ backend, root, url } = await startShopService());
  for (const sql of [
    "CREATE TABLE shop.cities (id INT PRIMARY KEY, name VARCHAR(20), zip INT)",
    "CREATE TABLE shop.people (id INT PRIMARY KEY, name VARCHAR(20), city INT, FOREIGN KEY (city) REFERENCES shop.cities (id))",
    "CREATE TABLE shop.bills (id INT PRIMARY KEY, note VARCHAR(20), person INT NOT NULL, FOREIGN KEY (person) REFERENCES shop.people (id))",
    "CREATE TABLE shop.bill_items (bill INT, line INT, amount INT, PRIMARY KEY (bill, line), FOREIGN KEY (bill) REFERENCES shop.bills (id))",
    `CREATE REST VIEW /people ON SERVICE /api SCHEMA /shop AS shop.people @UPDATE { id: id @KEY, name: name,
      city: shop.cities @UPDATE { id: id @KEY, name: name, zip: zip }, ${orders} } AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /flat ON SERVICE /api SCHEMA /shop AS shop.people @UPDATE { id: id @KEY, name: name, cityId: city,
      city: shop.cities @UNNEST @UPDATE { cityName: name, zip: zip }, ${orders} } AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /beside ON SERVICE /api SCHEMA /shop AS shop.people @UPDATE { id: id @KEY, name: name, cityId: city,
      city: shop.cities @UPDATE { name: name, zip: zip }, ${orders} } AUTHENTICATION NOT REQUIRED`,
    `CREATE JSON RELATIONAL DUALITY VIEW shop.people_dv AS SELECT JSON_DUALITY_OBJECT(WITH(UPDATE) '_id': id, 'name': name,
      'city': (SELECT JSON_DUALITY_OBJECT(WITH(UPDATE) 'id': id, 'name': name, 'zip': zip) FROM shop.cities WHERE people.city = cities.id),
      'orders': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT(WITH(INSERT, UPDATE, DELETE) 'id': id, 'note': note,
        'items': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT(WITH(INSERT, UPDATE, DELETE) 'line': line, 'amount': amount))
          FROM shop.bill_items WHERE bills.id = bill_items.bill)))
        FROM shop.bills WHERE people.id = bills.person)) FROM shop.people`,
  ]) {
    await root.execute(sql);
  }
});
afterAll(() => backend.close());

beforeEach(async () => {
  for (const table of ["bill_items", "bills", "people", "cities"]) {
    await root.execute(`DELETE FROM shop.${table}`);
  }
  await root.execute(
    "INSERT INTO shop.cities VALUES (1, 'Oslo', 150), (2, 'Bergen', NULL), (3, NULL, NULL)",
  );
  await root.execute(
    "INSERT INTO shop.people VALUES (1, 'Ann', 1), (2, 'Bob', 1), (3, 'Eve', NULL)",
  );
});

async function held(): Promise<Shop> {
  const shop: Shop = { cities: {}, people: {} };
  for (const [id, name, zip] of await root.rows("SELECT * FROM shop.cities")) {
    shop.cities[id as number] = { name, zip } as Shop["cities"][number];
  }
  for (const [id, name, city] of await root.rows("SELECT id, name, city FROM shop.people")) {
    shop.people[id as number] = { name, city, orders: {} } as unknown as Shop["people"][number];
  }
  const owners: Record<number, Order> = {};
  for (const [id, note, person] of await root.rows("SELECT id, note, person FROM shop.bills")) {
    owners[id as number] = { note: note as string, items: {} };
    shop.people[person as number].orders[id as number] = owners[id as number];
  }
  for (const [bill, line, amount] of await root.rows("SELECT * FROM shop.bill_items")) {
    owners[bill as number].items[line as number] = amount as number;
  }
  return shop;
}

let choices: Random;
const random = (below: number) => choices.below(below);
const words = ["", "a", "'\"\\", "é😀", null];
let lastBill = 0;

/** Changes some of what a document says of a person, and notes in `shop` what must come of it. */
function change(shop: Shop, id: number, { isBeside, isFlat, meansAll }: Road): Person {
  const person = shop.people[id];
  const from = person.city;
  const former = { ...(shop.cities[from ?? 0] ?? { name: null, zip: null }) };
  if (random(2)) person.name = `N${random(9)}`;
  if (random(3) === 0) person.city = [1, 2, 3, null][random(4)];
  const city = person.city === null ? undefined : shop.cities[person.city];
  const own = { ...city };
  if (city && random(3) === 0) city.name = words[random(5)];
  if (city && random(3) === 0) city.zip = [null, 5, 6][random(3)];
  for (const [bill, order] of Object.entries(person.orders)) {
    if (random(6) === 0) delete person.orders[Number(bill)];
    if (random(3) === 0) order.note = words[random(5)];
    for (const line of [1, 2, 3]) {
      const action = random(6);
      if (action === 0) delete order.items[line];
      if (action === 1) order.items[line] = random(100);
    }
  }
  if (random(3) === 0) person.orders[++lastBill] = { note: "new", items: { 1: 1, 2: 2 } };
  const place = isFlat
    ? { cityId: person.city, cityName: city?.name ?? null, zip: city?.zip ?? null }
    : isBeside
      ? { cityId: person.city, city: city ? { ...city } : null }
      : { city: city ? { id: person.city!, ...city } : null };
  // Who names another city beside the former one's name and number means the city alone.
  if (!meansAll && city && from !== person.city && (from || isFlat)) {
    if (city.name === former.name) Object.assign(city, { name: own.name });
    if (city.zip === former.zip) Object.assign(city, { zip: own.zip });
  }
  const list = Object.entries(person.orders).map(([bill, { items, note }]) => ({
    id: Number(bill),
    note,
    items: Object.entries(items).map(([line, amount]) => ({ line: Number(line), amount })),
  }));
  return { id, name: person.name, ...place, orders: random(2) ? list : list.reverse() };
}

it.each(Object.keys(roads))("%s writes just what a document says", async (road) => {
  choices = new Random(7);
  lastBill = 0;
  /** Of each kind the first. */
  const wrong = new Map<string, string[]>();
  for (let round = 0; round < 60; round++) {
    const before = await held();
    const wanted = structuredClone(before);
    const document = change(wanted, 1 + random(3), roads[road]);
    const refusal = await roads[road].write(document);
    const after = await held();
    // What is refused must leave no trace.
    const expected = JSON.stringify(refusal ? before : wanted);
    if (!refusal && JSON.stringify(after) === expected) continue;
    const kind = JSON.stringify(after) === expected ? `refused: ${refusal}` : "written wrongly";
    if (!wrong.has(kind))
      wrong.set(
        kind,
        [document, before, after, wanted].map((one) => JSON.stringify(one)),
      );
  }
  expect(Object.fromEntries(wrong)).toEqual({});
});
