import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();
const { catalog } = client.session;
afterAll(() => server.stop());

const customers = `JSON RELATIONAL DUALITY VIEW cv AS
SELECT
JSON_DUALITY_OBJECT(
WITH(INSERT, UPDATE)
  '_id'	: \`id\`,
  'it\\'s'	: \`city\`,
  'orders'	: (
    SELECT JSON_ARRAYAGG(
      JSON_DUALITY_OBJECT(
      WITH(DELETE)
        'id'	: \`id\`,
        'again'	: (
          SELECT JSON_DUALITY_OBJECT(
            'email'	: \`email\`
          )
          FROM \`shop\`.\`customers\` AS \`customers2\`
          WHERE \`shop\`.\`orders\`.\`customer_id\` = \`customers2\`.\`id\`
        )
      ) ABSENT ON NULL
    )
    FROM \`shop\`.\`orders\`
    WHERE \`shop\`.\`customers\`.\`id\` = \`shop\`.\`orders\`.\`customer_id\`
  )
)
FROM \`shop\`.\`customers\`;`;

it("answers the documents of a duality view and tells what it is made of", () => {
  client.run(`CREATE ${customers}`);
  const id = client.value("SELECT MIN(customer_id) FROM orders") as number;
  const [city, email] = client.rows(`SELECT city, email FROM customers WHERE id = ${id}`)[0];
  const orders = client.rows(`SELECT id FROM orders WHERE customer_id = ${id}`);
  const [{ columns, rows }] = client.sets(`SELECT * FROM cv WHERE data->'$._id' = ${id}`);
  expect(columns).toEqual(["data"]);
  expect(JSON.parse(String(rows[0][0]))).toEqual({
    _id: id,
    "it's": city,
    orders: orders.map(([order]) => ({ id: order, again: { email } })),
    _metadata: { etag: expect.any(String) },
  });

  const forms = ["data->>'$._id'", "JSON_VALUE(data, '$._id')", "CAST(data->'$._id' AS SIGNED)"];
  const conditions = [
    ...forms.map((key) => `${key} = ${id}`),
    `data->'$._id' IN (${id}, -1)`,
    `data->'$._id' IN (SELECT MIN(customer_id) FROM orders)`,
    `data->'$._id' BETWEEN ${id} AND ${id}`,
  ];
  for (const condition of conditions) {
    const sql = `SELECT * FROM cv WHERE ${condition}`;
    expect(client.rows(sql)).toEqual(rows);
    expect(client.rows(`EXPLAIN FORMAT=TRADITIONAL ${sql}`)[0][4]).toBe("PRIMARY");
  }

  const groups = `SELECT COUNT(*) FROM cv GROUP BY data->'$._id' IN (${id})`;
  expect(client.rows(groups)).toHaveLength(2);

  const { objects, ...view } = catalog.dualityView("shop", "cv");
  expect([catalog.schemaObjects("shop", "Jdv"), catalog.schemaObjects("shop", "View")]).toEqual([
    ["cv"],
    ["cv", "order_overview"],
  ]);
  expect(view).toMatchObject({ root_table_name: "customers", root_table_schema: "shop" });
  const options = (insert: boolean, update: boolean, remove: boolean) => ({
    data_mapping_view_insert: insert,
    data_mapping_view_update: update,
    data_mapping_view_delete: remove,
  });
  expect(objects).toMatchObject([
    {
      is_root: true,
      options: options(true, true, false),
      stored_fields: [
        { json_keyname: "_id", db_name: "id", position: 1, lev: 1 },
        { json_keyname: "it's", db_name: "city" },
        {
          json_keyname: "orders",
          db_name: "shop.orders",
          object_reference_id: objects[1].id,
          object_reference: { kind: "1:n", base_column: "id", referenced_column: "customer_id" },
          options: options(false, false, true),
        },
      ],
    },
    {
      table: "orders",
      stored_fields: [
        { db_name: "id", lev: 2, parent_reference_id: objects[1].id },
        { object_reference: { kind: "n:1", base_column: "customer_id", referenced_column: "id" } },
      ],
    },
    { table: "customers", stored_fields: [{ db_name: "email", lev: 3 }] },
  ]);

  expect(client.rows("SHOW CREATE VIEW cv")[0][1]).toContain("DUALITY VIEW `cv` (`data`) AS");
  expect(client.error("DELETE FROM cv")).toMatch(/^1288/);
});

it("tells what a view is made of although a column and a table of it are gone", () => {
  client.run("CREATE TABLE nests (id INT PRIMARY KEY, tree INT)");
  client.run("CREATE TABLE trees (id INT PRIMARY KEY, height INT)");
  client.run(
    `CREATE JSON RELATIONAL DUALITY VIEW woods AS SELECT JSON_DUALITY_OBJECT('_id': id, 'height': height,
      'nests': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT('id': id)) FROM nests WHERE trees.id = nests.tree)
    ) FROM trees`,
  );
  client.run("ALTER TABLE trees DROP COLUMN height");
  client.run("DROP TABLE nests");
  expect(client.error("SELECT * FROM woods")).toMatch(/^1054:/);
  expect(catalog.dualityView("shop", "woods").objects).toMatchObject([
    { table: "trees", stored_fields: [{ db_name: "id" }, { db_name: "height" }, { lev: 1 }] },
    { table: "nests", stored_fields: [{ db_name: "id" }] },
  ]);
});

it.each([
  ["an unknown column", "SELECT JSON_DUALITY_OBJECT('a': nothing) FROM customers", 1054],
  ["an unknown table", "SELECT JSON_DUALITY_OBJECT('a': id) FROM nothing", 1146],
  ["a view", "SELECT JSON_DUALITY_OBJECT('a': id) FROM order_overview", 1235],
  ["plain columns", "SELECT id FROM customers", 1235],
  ["an expression", "SELECT JSON_DUALITY_OBJECT('a': id + 1) FROM customers", 1235],
  [
    "a table without a link",
    "SELECT JSON_DUALITY_OBJECT('a': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT('b': id)) FROM orders)) FROM customers",
    1235,
  ],
])("refuses a duality view of %s", (_, query, code) => {
  const error = client.error(`CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW refused AS ${query}`);
  expect(error).toMatch(new RegExp(`^${code}:`));
});

it("takes an object of more members than a function has arguments", () => {
  const members = Array.from({ length: 120 }, (_, index) => `'k${index}': ${index}`);
  const value = client.value(`SELECT JSON_DUALITY_OBJECT(${members.join(", ")})`);
  expect(Object.keys(JSON.parse(String(value)))).toHaveLength(120);
});

it("proposes a key of its own for each column and each link", () => {
  client.run(
    "CREATE TABLE people (id INT PRIMARY KEY, boss INT, twin INT UNIQUE, total INT AS (id * 2), " +
      "FOREIGN KEY (boss) REFERENCES people (id), FOREIGN KEY (twin) REFERENCES people (id))",
  );
  const link = (kind: string, base: string, referenced: string) => ({
    kind,
    base_column: base,
    referenced_column: referenced,
    referenced_schema: "shop",
    referenced_table: "people",
  });
  expect(catalog.dualityColumns("shop", "people")).toMatchObject([
    { name: "id", position: 1, db_column: { is_primary: true, not_null: true, datatype: "int" } },
    { name: "boss", db_column: { is_primary: false, not_null: false } },
    { name: "twin" },
    { name: "total", db_column: { is_generated: true } },
    { name: "people", position: 5, reference_mapping: link("n:1", "boss", "id") },
    { name: "people_twin", reference_mapping: link("1:1", "twin", "id") },
    { name: "people_boss", reference_mapping: link("1:n", "id", "boss") },
    { name: expect.stringMatching(/^people_twin_/), reference_mapping: link("1:1", "id", "twin") },
  ]);
});
