import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient, TestConnection } from "../../testing";

let backend: BackendClient;
let root: TestConnection;

beforeAll(async () => {
  backend = await BackendClient.start();
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "root", schema: "shop" };
  root = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
});
afterAll(() => backend.close());

/** Runs statements as the editor sends them, and answers the rows of the last one. */
async function run(...statements: string[]): Promise<unknown[][]> {
  let rows: unknown[][] = [];
  for (const sql of statements) rows = (await root.execute(sql))[0].rows;
  return rows;
}

it("leads from nothing to a service that gives back the statements that it was made with", async () => {
  await expect(run("SHOW REST SERVICES")).rejects.toThrow("Start with CONFIGURE REST METADATA");
  await run(
    "-- REST\nCONFIGURE REST METADATA;",
    'CREATE REST AUTH APP "KALO" VENDOR KALO',
    `CREATE REST USER "eve"@"KALO" IDENTIFIED BY "it''s ""7"""`,
    'CREATE REST SERVICE /api ADD AUTH APP "KALO"',
    "CREATE REST SCHEMA ON SERVICE /api FROM shop",
    `CREATE REST VIEW /orders ON SERVICE /api SCHEMA /shop AS shop.orders CLASS Orders @INSERT @UPDATE {
       id: id @KEY @SORTABLE, state: status @NOFILTERING,
       customers: shop.customers @UNNEST { mail: email, city: city },
       items: shop.order_items @DELETE { quantity: quantity }
     } AUTHENTICATION NOT REQUIRED ITEMS PER PAGE 2 OPTIONS { "a": [1, -2.5e0, null] }`,
    "CREATE REST VIEW /customers ON SCHEMA /shop AS shop.customers",
  );
  const [[text]] = await run("SHOW CREATE REST SERVICE INCLUDING DATABASE ENDPOINTS");
  expect(text).toContain("AS shop.orders CLASS Orders @INSERT @UPDATE {");
  expect(text).toContain("items: shop.order_items @DELETE {");
  const address = (await run("SHOW REST SERVICES"))[0].at(-1);
  const answer = async () => (await fetch(`${address}/shop/orders`)).json();
  const before = await answer();
  expect(before.items).toHaveLength(2);
  expect(before.items[0]).toMatchObject({
    ...{ id: 10001, state: expect.any(String), mail: expect.any(String) },
    ...{ city: expect.any(String), items: expect.arrayContaining([{ quantity: 1 }]) },
  });

  // The text makes the same again, over what is there and after all is gone.
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  const file = join(folder, "api.sql");
  await run(`DUMP REST SERVICE /api AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO '${file}'`);
  for (const dropped of ["DROP REST SCHEMA /shop FROM /api", "DROP REST SERVICE /api"]) {
    const sql = `LOAD REST SERVICE FROM '${file}'`;
    await root.run("execute", { sql }, { onPrompt: () => "Allow" });
    expect(await run("SHOW CREATE REST SERVICE INCLUDING SCHEMA ENDPOINTS")).toEqual([[text]]);
    expect(await answer()).toEqual(before);
    await run(dropped);
  }
  rmSync(folder, { recursive: true });
  await expect(run("SHOW REST SCHEMAS")).rejects.toThrow("USE REST SERVICE");
});

it("finds the relation and the value that a mapping means", async () => {
  await run(
    "CREATE REST SERVICE IF NOT EXISTS /trips",
    "CREATE SCHEMA trips",
    "CREATE TABLE trips.cities (id INT PRIMARY KEY, name TEXT)",
    `CREATE TABLE trips.trips (id INT PRIMARY KEY, from_city INT, to_city INT, owner BINARY(16),
       FOREIGN KEY (from_city) REFERENCES trips.cities (id), FOREIGN KEY (to_city) REFERENCES trips.cities (id))`,
    "INSERT INTO trips.cities VALUES (1, 'Rome'), (2, 'Kyoto'), (3, 'Lima')",
    "INSERT INTO trips.trips VALUES (1, 1, 2, NULL), (2, 1, 3, NULL)",
    "CREATE TABLE trips.legs (id INT PRIMARY KEY, trip INT, FOREIGN KEY (trip) REFERENCES trips.trips (id))",
    "INSERT INTO trips.legs VALUES (1, 1), (2, 2)",
    "CREATE REST SCHEMA /t ON SERVICE /trips FROM trips AUTHENTICATION NOT REQUIRED",
    `CREATE REST VIEW /legs ON SERVICE /trips SCHEMA /t AS trips.legs {
       id: id, trips: trips.trips @UNNEST { citiesToCity: trips.cities @UNNEST { to: name } }
     } AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /trips ON SERVICE /trips SCHEMA /t AS trips.trips {
       id: id, citiesToCity: trips.cities { name: name } } AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /cities ON SERVICE /trips SCHEMA /t AS trips.cities {
       id: id, tripsFromCity: trips.trips @UNNEST { citiesToCity: trips.cities @UNNEST { to: name } }
     } AUTHENTICATION NOT REQUIRED`,
  );
  const address = (await run("SHOW REST SERVICES")).find(([one]) => one === "/trips")?.at(-1);
  const first = async (path: string) =>
    (await (await fetch(`${address}/t/${path}`)).json()).items[0];
  expect(await first("trips")).toMatchObject({ id: 1, citiesToCity: { name: "Kyoto" } });
  expect(await first("cities")).toMatchObject({ id: 1, tripsFromCity: ["Kyoto", "Lima"] });
  expect(await first('legs?q={"to":"Lima"}')).toMatchObject({ id: 2, to: "Lima" });
  expect(await first('cities?q={"tripsFromCity":{"to":"Lima"}}')).toMatchObject({ id: 1 });
  // Of a row that one value stands for, nothing else can be found out.
  const path = "/ends ON SERVICE /trips SCHEMA /t";
  const publish = (owner: string) =>
    run(`CREATE OR REPLACE REST VIEW ${path} AS trips.cities { id: id,
      trips: trips.trips @UNNEST { ${owner} n: id, secret: to_city }
    } AUTHENTICATION NOT REQUIRED`);
  const asked = async (name: string) =>
    (await fetch(`${address}/t/ends?q={"trips":{"${name}":2}}`)).text();
  await publish("");
  expect(await asked("secret")).toContain("there is no field");
  await publish("whose: owner @ROWOWNERSHIP,");
  expect(await asked("n")).toContain("Sign in first");
  const [[text]] = await run("SHOW CREATE REST VIEW /ends ON SERVICE /trips SCHEMA /t");
  expect(text).toMatch(/`whose`.*@ROWOWNERSHIP,\s+`n`: `id`[^,]*\}\s+\}/);
  const { id } = (await root.run("kalo.list.services")).find(
    (one: { url_context_root: string }) => one.url_context_root === "/trips",
  );
  const sdk = { sdk_language: "TypeScript", service_id: id, prepare_for_runtime: false };
  expect(await root.run("kalo.get.sdk_service_classes", sdk)).toContain(
    "tripsFromCity: Array<MaybeNull<string>>;",
  );
});

it("gives back each of several relations to one table, whatever its field is called", async () => {
  await run(
    "CREATE SCHEMA crew",
    `CREATE TABLE crew.people (id INT PRIMARY KEY, boss INT, deputy INT,
       FOREIGN KEY (boss) REFERENCES crew.people (id), FOREIGN KEY (deputy) REFERENCES crew.people (id))`,
    "INSERT INTO crew.people VALUES (1, NULL, NULL), (2, 1, NULL), (3, 2, 1), (4, 3, 3)",
    "CREATE REST SERVICE /crew",
    "CREATE REST SCHEMA /s ON SERVICE /crew FROM crew AUTHENTICATION NOT REQUIRED",
    `CREATE REST VIEW /people ON SERVICE /crew SCHEMA /s AS crew.people
       { id: id, a: crew.people { id: id }, b: crew.people { id: id }, c: crew.people { id: id },
         d: crew.people { id: id } } AUTHENTICATION NOT REQUIRED`,
  );
  const address = (await run("SHOW REST SERVICES")).find(([one]) => one === "/crew")?.at(-1);
  const read = async () => (await fetch(`${address}/s/people/3`)).json();
  const all = await read();
  const related = [all.a, all.b, all.c, all.d].map((one) => JSON.stringify(one));
  expect(related.toSorted()).toEqual(['[{"id":4}]', '[{"id":4}]', '{"id":1}', '{"id":2}']);
  const kalo = (name: string, args: object) => root.run(`kalo.${name}`, args);
  const view = await kalo("get.db_object", { absolute_request_path: "/crew/s/people" });
  const { db_schema_id, id: db_object_id } = view;
  const [object] = await kalo("get.objects", { db_object_id });
  const fields: Array<Record<string, unknown>> = await kalo("get.object_fields_with_references", {
    object_id: object.id,
  });
  for (const name of ["a", "b", "c", "d"]) {
    // As the page stores a mapping in which only this relation is chosen.
    const { represents_reference_id: reference } = fields.find((one) => one.name === name) ?? {};
    const chosen = fields.filter(
      (one) =>
        one.name === name ||
        one.parent_reference_id === reference ||
        !(one.object_reference || one.parent_reference_id),
    );
    const value = { db_schema_id, objects: [{ ...object, fields: chosen }] };
    const { id } = await kalo("get.db_object", { absolute_request_path: "/crew/s/people" });
    await kalo("update.db_object", { db_object_id: id, value });
    const [[text]] = await run("SHOW CREATE REST VIEW /people ON SERVICE /crew SCHEMA /s");
    await run(String(text));
    expect(await read()).toMatchObject({ id: 3, [name]: all[name] });
  }
});

it("changes what is named and nothing else, and nothing at all when it cannot read the end", async () => {
  await run("CREATE REST SERVICE IF NOT EXISTS /lab", "USE REST SERVICE /lab");
  await run("CREATE REST SCHEMA IF NOT EXISTS /s FROM shop", "USE REST SCHEMA /s");
  const names = async () => (await run("SHOW REST FUNCTIONS")).map(([path]) => path);
  const total = 'CREATE REST FUNCTION /total AS "shop".order_total';
  await expect(run(`${total} PARAMETERS { n: order_number } FORMAT XML`)).rejects.toThrow("'XML'");
  expect(await names()).toEqual([]);
  await run(`${total} PARAMETERS "Total" { n: order_number @IN } OPTIONS { "a": 1, "b": 2 }`);
  await expect(run(total)).rejects.toThrow("exists already");
  await run('ALTER REST FUNCTION /total NEW REQUEST PATH /сумма PRIVATE MERGE OPTIONS { "b": 3 }');
  const [[text]] = await run("SHOW CREATE REST FUNCTION /сумма");
  expect(text).toMatch(
    /`n`: `order_number` @IN\n[\s\S]*@DATATYPE\("decimal\(10,2\)"\)[\s\S]*PRIVATE/i,
  );
  expect(text).toMatch(/"a": 1,\s+"b": 3/);
  await run("DROP REST FUNCTION /сумма", "DROP REST FUNCTION IF EXISTS /сумма");
  expect(await names()).toEqual([]);
  await expect(run("DROP REST FUNCTION /сумма")).rejects.toThrow("no REST function");
  await expect(run("CREATE REST FUNCTION /no AS shop.no")).rejects.toThrow("function shop.no");
  await expect(run("CREATE REST SERVICE bob@/own")).rejects.toThrow("single developers");
  // Of a name alone the server knows more.
  await run("CREATE SCHEMA rest", "USE rest", "DROP SCHEMA rest");
});

it("means the schema in use, and changes of a mapping what is written", async () => {
  await run(
    ...["CREATE REST SERVICE /two", "USE REST SERVICE /two"],
    ...["CREATE REST SCHEMA /a FROM shop", "CREATE REST SCHEMA /b FROM shop"],
    "CREATE REST VIEW /v ON SCHEMA /a AS shop.orders CLASS A @UPDATE { id: id @KEY }",
    "CREATE REST VIEW /v ON SCHEMA /b AS shop.customers",
  );
  await expect(run("DROP REST VIEW /v")).rejects.toThrow("/a and /b");
  await run("USE REST SCHEMA /b", "DROP REST VIEW /v");
  await expect(run("DROP REST VIEW /v")).rejects.toThrow("no REST view");
  await run("USE REST SCHEMA /a", "ALTER REST VIEW /v CLASS B");
  const [[text]] = await run("SHOW CREATE REST VIEW /v");
  expect(text).toMatch(/CLASS B @UPDATE \{\s+`id`: `id` @KEY\s+\}/);
  await run("DROP REST SERVICE /two");
});

it("does all of a statement or nothing", async () => {
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  const file = join(folder, "half.sql");
  const view = "CREATE REST VIEW /v ON SERVICE /half SCHEMA /s AS shop";
  const rest = `${view}.products; ${view}.nothing`;
  writeFileSync(
    file,
    `CREATE REST SERVICE /half; CREATE REST SCHEMA /s ON /half FROM shop; ${rest}`,
  );
  const state = async () => [
    await run("SHOW REST SERVICES"),
    await run("SHOW GRANTS FOR ostra_rest_service@localhost"),
  ];
  const before = await state();
  await expect(run(`LOAD REST SERVICE FROM '${file}'`)).rejects.toThrow("shop.nothing");
  await expect(run("CREATE REST SERVICE /half ADD AUTH APP none")).rejects.toThrow('"none"');
  expect(await state()).toEqual(before);
  rmSync(folder, { recursive: true });
});

it.each([
  ["CREATE REST VIEW /v AS shop.orders @INSRT", "'INSRT'"],
  ["CREATE REST VIEW /v AS shop.orders { id: id, id: status }", '"id"'],
  ["CREATE REST FUNCTION /f AS shop.order_total PARAMETERS { n: numbr }", "numbr"],
  [
    "CREATE REST FUNCTION /f AS shop.order_total PARAMETERS { n: order_number, whose: order_number @ROWOWNERSHIP }",
    "no parameter order_number",
  ],
  [
    "CREATE REST VIEW /v AS shop.orders { c: shop.customers @ROWOWNERSHIP { id: id } }",
    "the table c",
  ],
  ["CREATE REST VIEW /v AS shop.orders { a: id @ROWOWNERSHIP, b: note @ROWOWNERSHIP }", "twice"],
  [
    "CREATE REST FUNCTION /f AS shop.order_total RESULT { r: result @ROWOWNERSHIP }",
    "the result r",
  ],
  ["CREATE REST SCHEMA /n FROM nowhere", "schema nowhere"],
  ["CREATE REST SCHEMA /n/ FROM shop", "end with"],
  ["CREATE REST CONTENT FILE /f ON CONTENT SET /w BINARY CONTENT 'a b!'", "base64"],
  ["ALTER REST USER eve@KALO IDENTIFIED BY ''", "empty"],
  ["ALTER REST CONTENT SET /w IGNORE 'x'", "IGNORE belongs to the folder"],
  ["SHOW CREATE REST SERVICE dev@/x", "single developers"],
  ['ALTER REST SCHEMA /s METADATA { "a": [9007199254740993] }', "lose digits"],
])("refuses %s instead of leaving out what it cannot do", async (sql, message) => {
  await run("CREATE REST SERVICE IF NOT EXISTS /refusing", "USE REST SERVICE /refusing");
  await run("CREATE REST SCHEMA IF NOT EXISTS /s FROM shop");
  await expect(run(sql)).rejects.toThrow(message);
});

/** What somebody may do, as the answers' status: read, add, delete. */
async function rightsOf(app: string, username: string, password: string, path: string) {
  const address = (await run("SHOW REST SERVICES")).find(([one]) => one === "/staff")?.at(-1);
  const login = { method: "POST", body: JSON.stringify({ authApp: app, username, password }) };
  const { accessToken } = await (await fetch(`${address}/authentication/login`, login)).json();
  const headers = { authorization: `Bearer ${accessToken}` };
  const statuses = ["GET", "POST", "DELETE"].map(async (method) => {
    const body = method === "POST" ? "{}" : undefined;
    return (await fetch(`${address}${path}`, { method, headers, body })).status;
  });
  return Promise.all(statuses);
}

it("lets users do what their roles allow", async () => {
  await run(
    "CREATE USER ann IDENTIFIED BY 'Long-enough-7'",
    "CREATE REST ROLE reader COMMENT 'Looks on'",
    'CREATE REST ROLE "clerk" EXTENDS reader',
    "CREATE REST AUTH APP staff VENDOR OSTRA ALLOW NEW USERS DEFAULT ROLE reader",
    "CREATE REST SERVICE /staff ADD AUTH APP staff",
    "USE REST SERVICE /staff",
    "CREATE REST SCHEMA /shop FROM shop",
    "CREATE REST VIEW /orders ON SERVICE /staff SCHEMA /shop AS shop.orders @INSERT @DELETE",
  );
  const rights = () => rightsOf("staff", "ann", "Long-enough-7", "/shop/orders");
  expect(await rights()).toEqual([403, 403, 403]);
  await run("GRANT REST READ ON SERVICE /st* SCHEMA /shop OBJECT /orders TO reader");
  // The service now refuses for other reasons: an order needs a customer, and a delete a filter.
  expect(await rights()).toEqual([200, 403, 403]);
  await run(
    "GRANT REST CREATE, DELETE ON /staff TO clerk",
    "REVOKE REST DELETE ON SERVICE /staff FROM clerk",
    "GRANT REST ROLE clerk TO ann@staff",
    "REVOKE REST ROLE reader FROM ann@staff",
  );
  expect(await rights()).toEqual([200, 400, 403]);
  expect(await run("SHOW REST ROLES FOR ann@staff")).toEqual([["clerk", "reader", null, null]]);
  const [[grant]] = await run("SHOW REST GRANTS FOR reader");
  await run("REVOKE REST READ ON SERVICE /st* SCHEMA /shop OBJECT /orders FROM reader");
  expect((await rights())[0]).toBe(403);
  await run(String(grant));
  expect((await rights())[0]).toBe(200);
  await run("ALTER REST SCHEMA /shop ON /staff NEW REQUEST PATH /store");
  await run("GRANT REST READ ON SERVICE /staff SCHEMA /store TO reader");
  await run("ALTER REST SCHEMA /store ON /staff NEW REQUEST PATH /shop");
  expect(await run("SHOW REST GRANTS FOR reader")).toContainEqual([
    "GRANT REST READ ON SERVICE /staff SCHEMA /shop TO `reader`;",
  ]);
  await expect(run("CREATE OR REPLACE REST ROLE reader EXTENDS clerk")).rejects.toThrow("itself");
  await expect(run("DROP REST ROLE reader")).rejects.toThrow('New users of "staff"');
  await expect(run('GRANT REST READ ON /staff TO "Full Access"')).rejects.toThrow("cannot be");
  for (const place of ["/stuff", "SERVICE /staff SCHEMA /shp", "SCHEMA /shop OBJECT /order"]) {
    await expect(run(`GRANT REST READ ON ${place} TO reader`)).rejects.toThrow("There is no REST");
  }
});

it("tells whom a role does not limit, and how it would", async () => {
  const grant = "GRANT REST ROLE guest TO tom@guests";
  await run(
    "CREATE REST ROLE guest",
    "CREATE REST AUTH APP guests VENDOR KALO",
    "CREATE REST USER tom@guests IDENTIFIED BY 'x'",
  );
  const [[note, revoke]] = await run(grant);
  expect(note).toContain("may still do everything");
  expect(await run(String(revoke), grant)).toEqual([]);
});

it("gives a dumped service back with its roles and what they may do there, but nowhere else", async () => {
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  const file = join(folder, "desk.sql");
  const places = ["/shop OBJECT /orders", "/shop OBJECT /gone"];
  await run(
    "CREATE REST SERVICE /desk",
    "CREATE REST SERVICE /desk2",
    "CREATE REST SCHEMA /shop ON SERVICE /desk FROM shop",
    "CREATE REST VIEW /orders ON SERVICE /desk SCHEMA /shop AS shop.orders",
    "CREATE REST VIEW /gone ON SERVICE /desk SCHEMA /shop AS shop.customers",
    "CREATE REST ROLE elsewhere ON SERVICE /desk2",
    "CREATE REST ROLE looker EXTENDS elsewhere",
    `CREATE REST ROLE "front ""desk""" EXTENDS looker ON SERVICE /desk COMMENT 'Sells'`,
    "GRANT REST READ ON SERVICE /desk* TO looker",
    "GRANT REST READ ON SERVICE /desk2 TO elsewhere",
    ...places.map((place) => `GRANT REST UPDATE ON SERVICE /desk SCHEMA ${place} TO looker`),
    "DROP REST VIEW /gone FROM SERVICE /desk SCHEMA /shop",
    `DUMP REST SERVICE /desk AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO '${file}'`,
    "DROP REST SERVICE /desk",
    "DROP REST ROLE looker",
    `LOAD REST SERVICE AS /counter FROM '${file}'`,
  );
  rmSync(folder, { recursive: true });
  expect(await run("SHOW REST ROLES FROM SERVICE /counter")).toEqual(
    expect.arrayContaining([
      ["looker", null, null, null],
      ['front "desk"', "looker", expect.stringContaining("/counter"), "Sells"],
    ]),
  );
  expect(await run("SHOW REST GRANTS FOR looker")).toEqual([
    ["GRANT REST READ ON SERVICE /counter TO `looker`;"],
    ["GRANT REST UPDATE ON SERVICE /counter SCHEMA /shop OBJECT /orders TO `looker`;"],
  ]);
});

it("tells which roles of a loaded service hold for another one alone", async () => {
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  await run(
    "CREATE REST SERVICE /van",
    "CREATE REST ROLE driver ON SERVICE /van",
    "GRANT REST READ, UPDATE ON SERVICE /van TO driver",
    `DUMP REST SERVICE /van AS SCRIPT INCLUDING ALL ENDPOINTS TO '${folder}/van.sql'`,
  );
  const load = (path: string) => run(`LOAD REST SERVICE AS ${path} FROM '${folder}/van.sql'`);
  const note = 'The role "driver" holds for /van alone.';
  expect(await load("/van2")).toEqual([[note]]);
  expect(await run("GRANT REST DELETE ON SERVICE /van2 TO driver")).toEqual([[note]]);
  await run("DROP REST SERVICE /van", "CREATE OR REPLACE REST ROLE driver");
  expect(await load("/van")).toEqual([]);
  rmSync(folder, { recursive: true });
});

it("gives copies of a service and projects its roles, which get no other rights", async () => {
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  await run(
    "CREATE REST SERVICE /till",
    "CREATE REST SERVICE /safe",
    "CREATE REST ROLE seller COMMENT 'Sells'",
    "CREATE REST ROLE senior EXTENDS seller ON SERVICE /till",
    "CREATE REST ROLE owner",
    "GRANT REST READ, UPDATE ON SERVICE /till TO seller",
    "GRANT REST DELETE ON SERVICE /till TO senior",
    "GRANT REST READ ON SERVICE `/*` TO owner",
    "CLONE REST SERVICE /till NEW REQUEST PATH /copied",
  );
  const grants = async (name: string) => (await run(`SHOW REST GRANTS FOR ${name}`)).flat();
  expect(await grants("seller")).toEqual([
    "GRANT REST READ, UPDATE ON SERVICE /till TO `seller`;",
    "GRANT REST READ, UPDATE ON SERVICE /copied TO `seller`;",
  ]);
  await run(
    "GRANT REST DELETE ON SERVICE /safe TO seller",
    `DUMP REST PROJECT 'till' VERSION '1' SERVICE /till INCLUDING ALL ENDPOINTS TO '${folder}/till'`,
    "DROP REST SERVICE /till",
    "DROP REST ROLE seller",
    "CREATE OR REPLACE REST ROLE owner COMMENT 'Knows all'",
    `LOAD REST PROJECT FROM '${folder}/till'`,
  );
  expect(await run("SHOW REST ROLES FROM SERVICE /till")).toEqual(
    expect.arrayContaining([
      ["seller", null, null, "Sells"],
      ["senior", "seller", "/till", null],
      ["owner", null, null, "Knows all"],
    ]),
  );
  expect(await Promise.all(["seller", "senior", "owner"].map(grants))).toEqual([
    ["GRANT REST READ, UPDATE ON SERVICE /till TO `seller`;"],
    ["GRANT REST DELETE ON SERVICE /till TO `senior`;"],
    ["GRANT REST READ ON SERVICE `/*` TO `owner`;"],
  ]);
  // At another host, the same path is another service, for which these rights would hold, too.
  const { id: service_id } = await root.run("kalo.get.service", { url_context_root: "/till" });
  await root.run("kalo.update.service", { service_id, value: { url_host_name: "other" } });
  await run(
    "REVOKE REST READ, UPDATE ON SERVICE /till FROM seller",
    `LOAD REST PROJECT FROM '${folder}/till'`,
  );
  expect(await grants("seller")).toEqual([]);
  rmSync(folder, { recursive: true });
});

it("opens no table to everybody by a loaded service before the user allows it", async () => {
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  const [file, project] = [join(folder, "pets.sql"), join(folder, "pets")];
  const nested = "{ id: id, salaries: hr.salaries { sum: sum } }";
  const view = (table: string, mapping = "") =>
    `CREATE REST VIEW /v ON SERVICE /pets SCHEMA /s AS ${table} ${mapping} AUTHENTICATION NOT REQUIRED`;
  await run(
    "CREATE SCHEMA hr",
    "CREATE TABLE hr.people (id INT PRIMARY KEY)",
    "CREATE TABLE hr.salaries (id INT PRIMARY KEY, sum INT, FOREIGN KEY (id) REFERENCES hr.people (id))",
    "CREATE REST SERVICE /pets",
    "CREATE REST SCHEMA /s ON SERVICE /pets FROM hr AUTHENTICATION NOT REQUIRED",
    view("hr.people", nested),
    `DUMP REST SERVICE /pets AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO '${file}'`,
    `DUMP REST PROJECT 'pets' VERSION '1' SERVICE /pets INCLUDING ALL ENDPOINTS TO '${project}'`,
    // What is switched off is open no more.
    "ALTER REST SERVICE /pets NEW REQUEST PATH /off DISABLED",
  );
  const load = async (sql: string, answer: string) => {
    const asked: unknown[] = [];
    const onPrompt = ({ prompt }: Record<string, unknown>) => {
      asked.push(prompt);
      return answer;
    };
    await root.run("execute", { sql }, { onPrompt }).catch(({ message }) => asked.push(message));
    return asked;
  };
  const names = "open hr.people, hr.salaries to requests without a login";
  const ways = { project: "PROJECT", script: "SERVICE AS /pets" };
  for (const [who, words] of Object.entries(ways)) {
    const sql = `LOAD REST ${words} FROM '${who === "script" ? file : project}'`;
    expect(await load(sql, "Refuse")).toEqual([
      `A ${who} wants to ${names}. Do you allow that?`,
      `The ${who} may not ${names}.`,
    ]);
  }
  expect((await run("SHOW REST SERVICES")).map(([path]) => path)).not.toContain("/pets");
  expect(await load(`LOAD REST PROJECT FROM '${project}'`, "Allow")).toHaveLength(1);
  // Now all of this is open.
  expect(await load(`LOAD REST SERVICE AS /more FROM '${file}'`, "Refuse")).toEqual([]);

  const script = (schema: string, view: string) =>
    `CREATE REST SERVICE /pets; CREATE REST SCHEMA /s ON SERVICE /pets FROM ${schema}; ${view}`;
  writeFileSync(file, script("hr", view("hr.people", "CLASS People @DELETE")));
  expect(await load(`LOAD REST SERVICE AS /own FROM '${file}'`, "Refuse")).toContain(
    "The script may not open hr.people (DELETE) to requests without a login.",
  );
  writeFileSync(file, script("ostra", view("ostra.user")));
  expect(await load(`LOAD REST SERVICE AS /own FROM '${file}'`, "Allow")).toEqual([
    expect.stringContaining("ostra.user is the server's own"),
  ]);

  // What calls itself a script needs no rights, and gets at no table.
  const written = join(project, "service-1.json");
  const sly = readFileSync(written, "utf8").replace(/("object_type": )"\w+"/, '$1"SCRIPT"');
  writeFileSync(written, sly.replace('"/pets"', '"/script"'));
  await load(`LOAD REST PROJECT FROM '${project}'`, "Refuse");
  const address = (await run("SHOW REST SERVICES")).find(([path]) => path === "/script")?.at(-1);
  expect((await fetch(`${address}/s/v`)).status).toBe(404);
  rmSync(folder, { recursive: true });
});

it("opens to others only what is open to the one who publishes it", async () => {
  await run(
    "CREATE USER rita",
    "GRANT ALL ON ostra_rest_service_metadata.* TO rita",
    "CREATE REST SERVICE /closed",
    "CREATE REST SCHEMA /shop ON SERVICE /closed FROM shop AUTHENTICATION REQUIRED",
    "CREATE REST VIEW /people ON SERVICE /closed SCHEMA /shop AS shop.customers",
  );
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "rita" };
  const rita = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  const open = (place: string) =>
    rita.execute(`ALTER REST ${place} AUTHENTICATION NOT REQUIRED`).then(() => "done", String);
  const view = "VIEW /people ON SERVICE /closed SCHEMA /shop";
  expect([await open(view), await open("SCHEMA /shop ON SERVICE /closed")]).toEqual(
    Array(2).fill(expect.stringContaining("denied")),
  );
  await run("GRANT SELECT ON shop.customers TO rita WITH GRANT OPTION");
  expect(await open(view)).toBe("done");
});

it("copies a service with its files, and gives single files back as statements", async () => {
  const folder = mkdtempSync(join(tmpdir(), "rest-"));
  const file = join(folder, "site.zip");
  // Patterns that take a text as a whole fail on one of this length.
  writeFileSync(join(folder, "large"), "x".repeat(9 << 20));
  for (const name of [".env", "a.log", "b.tmp", "c.txt"]) writeFileSync(join(folder, name), "");
  await run(
    "CREATE REST SERVICE /site",
    "CREATE REST CONTENT SET /web ON /site AUTHENTICATION NOT REQUIRED",
    `CREATE REST CONTENT FILE /a.txt ON SERVICE /site CONTENT SET /web CONTENT 'It''s "so"\\n\\\\'`,
    "CREATE REST CONTENT FILE /b.bin ON /site CONTENT SET /web BINARY CONTENT 'AP8='",
    "CLONE REST SERVICE /site NEW REQUEST PATH /copy",
    `CREATE REST CONTENT FILE \`/a b?\` ON /copy CONTENT SET /web FROM '${join(folder, "large")}'`,
    `DUMP REST SERVICE /copy AS SCRIPT INCLUDING ALL ENDPOINTS TO ZIP '${file}'`,
    `LOAD REST SERVICE AS /third FROM '${file}'`,
    "DROP REST SERVICE /site",
    `CREATE REST CONTENT SET /all ON /third FROM '${folder}' IGNORE '*.log' PRIVATE IGNORE '*.tmp'`,
    `CREATE REST CONTENT SET /usual ON /third FROM '${folder}'`,
    "DROP REST CONTENT FILE /b.bin FROM /copy CONTENT SET /web",
    "DROP REST CONTENT FILE `/a b?` FROM /copy CONTENT SET /web",
    "ALTER REST CONTENT SET /web ON /third NEW REQUEST PATH /pages",
  );
  rmSync(folder, { recursive: true });
  const names = async (set: string) =>
    (await run(`SHOW REST CONTENT FILES FROM /third CONTENT SET ${set}`)).map(([path]) => path);
  expect(await names("/all")).toEqual(["/c.txt", "/large", "/site.zip"]);
  expect(await names("/usual")).toEqual(["/a.log", "/b.tmp", "/c.txt", "/large", "/site.zip"]);
  const files = async (set: string) => {
    const rows = await run(`SHOW REST CONTENT FILES FROM ${set}`);
    const answers = rows.map(async (row) => (await fetch(String(row.at(-1)))).arrayBuffer());
    const texts = (await Promise.all(answers)).map((bytes) =>
      Buffer.from(bytes).toString("latin1"),
    );
    return texts.map((text) => (text.length > 99 ? text.length : text));
  };
  expect(await files("/copy CONTENT SET /web")).toEqual([`It's "so"\n\\`]);
  expect(await files("/third CONTENT SET /pages")).toEqual([9 << 20, `It's "so"\n\\`, "\0\xff"]);
});

it("lends no rights of an administrator to who writes into the metadata himself", async () => {
  const metadata = "ostra_rest_service_metadata";
  await run(
    "CREATE USER mona",
    `GRANT ALL ON ${metadata}.* TO mona`,
    "CREATE SCHEMA pay",
    "CREATE TABLE pay.sums (id INT PRIMARY KEY)",
    "CREATE REST SERVICE /sly",
    "CREATE REST SCHEMA /shop ON SERVICE /sly FROM shop AUTHENTICATION NOT REQUIRED",
  );
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "mona" };
  const mona = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  await mona.execute(
    `INSERT INTO ${metadata}.db_schema (id, service_id, name, request_path, enabled)
     SELECT 'pay', id, 'pay', '/pay', 1 FROM ${metadata}.service WHERE url_context_root = '/sly'`,
  );
  await mona.execute(
    `INSERT INTO ${metadata}.db_object (id, db_schema_id, name, request_path, enabled, object_type)
     VALUES ('sums', 'pay', 'sums', '/sums', 1, 'TABLE')`,
  );
  await mona.execute(
    `INSERT INTO ${metadata}.object (id, db_object_id, definition)
     VALUES ('sums', 'sums', '{"name": "Sum"}')`,
  );
  await run("CREATE REST VIEW /orders ON SERVICE /sly SCHEMA /shop AS shop.orders");
  // Nor where he writes into the administrator's own schema.
  const reference_mapping = { referenced_schema: "pay", referenced_table: "sums", columns: [] };
  const object_reference = { reference_mapping };
  const fields = [
    { id: "1", name: "sums", enabled: true, represents_reference_id: "2", object_reference },
  ];
  await mona.execute(
    `INSERT INTO ${metadata}.db_object (id, db_schema_id, name, request_path, enabled, object_type)
     SELECT 'more', own.id, 'orders', '/more', 1, 'TABLE' FROM ${metadata}.db_schema AS own
       JOIN ${metadata}.service ON service.id = service_id
     WHERE own.name = 'shop' AND url_context_root = '/sly'`,
  );
  await mona.execute(
    `INSERT INTO ${metadata}.object (id, db_object_id, definition)
     VALUES ('more', 'more', '${JSON.stringify({ fields })}')`,
  );
  await run("ALTER REST SCHEMA /shop ON SERVICE /sly COMMENT 'Sells'");
  // Nor in place of what the administrator has published.
  await mona.execute(
    `UPDATE ${metadata}.object SET definition = '${JSON.stringify({ name: "Orders", fields })}'
     WHERE db_object_id IN (SELECT id FROM ${metadata}.db_object WHERE request_path = '/orders')`,
  );
  await run(
    "ALTER REST VIEW /orders ON SERVICE /sly SCHEMA /shop COMMENT 'Sold'",
    "ALTER REST VIEW /orders ON SERVICE /sly SCHEMA /shop CLASS Sold",
    "ALTER REST VIEW /sums ON SERVICE /sly SCHEMA /pay CLASS Sums",
    "CLONE REST SERVICE /sly NEW REQUEST PATH /slier",
  );
  const grants = (await run("SHOW GRANTS FOR ostra_rest_service@localhost")).join("\n");
  expect(grants).toContain("`shop`.`orders`");
  expect(grants).not.toContain("`pay`");

  await run("CREATE USER paul", "GRANT SELECT ON shop.* TO paul");
  const noted = JSON.stringify({ "`shop`.*": ["SELECT ON shop.* FROM paul -- "] });
  await mona.execute(`UPDATE ${metadata}.config SET grants = '${noted}'`);
  await run("DROP REST VIEW /orders FROM SERVICE /sly SCHEMA /shop");
  expect((await run("SHOW GRANTS FOR paul")).join()).toContain("SELECT");
  await run(
    "DROP REST SERVICE /sly",
    "DROP REST SERVICE /slier",
    "DROP SCHEMA pay",
    "DROP USER mona, paul",
  );
});
