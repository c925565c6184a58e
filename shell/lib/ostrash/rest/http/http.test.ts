import { spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { BackendClient, TestConnection } from "../../testing";
import { sdkRuntime } from "../sdk-runtime";
import { startShopService } from "../testing/shop-service";

type Sdk = typeof import("../../plugins/kalo_plugin/sdk/typescript/service") &
  typeof import("../../plugins/kalo_plugin/sdk/typescript/operations") &
  typeof import("../../plugins/kalo_plugin/sdk/typescript/tasks");

let backend: BackendClient;
let root: TestConnection;
let sdk: Sdk;
let url: string;
let schemaId: string;

const folder = mkdtempSync(join(tmpdir(), "rest-"));
const run = (name: string, args = {}) => root.run(`kalo.${name}`, args);

/** As the page designs it: each column a field of its own name. */
async function publish(table: string, settings = {}, references: object[] = []): Promise<void> {
  const columns = await run("get.table_columns_with_references", {
    schema_name: "shop",
    db_object_name: table,
  });
  const own = columns.flatMap((column: Record<string, unknown>, position: number) =>
    column.db_column
      ? [{ ...column, id: `${table}${position}`, enabled: true, allow_sorting: true }]
      : [],
  );
  const object = {
    id: `${table}-object`,
    name: table,
    kind: "RESULT",
    position: 0,
    options: {
      dataMappingViewInsert: true,
      dataMappingViewUpdate: true,
      dataMappingViewDelete: true,
    },
    fields: [...own, ...references],
  };
  await run("add.db_object", {
    db_object_name: table,
    db_object_type: "TABLE",
    request_path: `/${table}`,
    schema_id: schemaId,
    enabled: 1,
    requires_auth: true,
    objects: [object],
    ...settings,
  });
}

beforeAll(async () => {
  // Where clocks show something else than universal time.
  const started = await startShopService({ env: { TZ: "Asia/Tokyo" } });
  ({ backend, root, schemaId, url } = started);
  const { auth_app_id } = await run("add.authentication_app", {
    app_name: "KALO",
    auth_vendor_id: "MAAAAAAAAAAAAAAAAAAAAA==",
    default_role_id: "MQAAAAAAAAAAAAAAAAAAAA==",
    service_id: started.serviceId,
  });
  await run("add.user", { auth_app_id, name: "eve", login_permitted: true, auth_string: "Käse 7" });
  const file = join(folder, "KaloBaseClasses.ts");
  writeFileSync(file, sdkRuntime("export"));
  sdk = (await import(/* @vite-ignore */ file)) as Sdk;
});

afterAll(async () => {
  await backend.close();
  rmSync(folder, { recursive: true });
});

async function signedIn() {
  const service = new sdk.KaloBaseService(url);
  const result = await service.authenticate({ app: "KALO", username: "eve", password: "Käse 7" });
  expect(result.errorMessage).toBeUndefined();
  return new sdk.KaloBaseSchema(service, "/shop");
}

it("lets in who proves the password, and nobody else", async () => {
  await root.execute("CREATE TABLE shop.notes (id INT PRIMARY KEY, text VARCHAR(20))");
  await publish("notes");
  const service = new sdk.KaloBaseService(url);
  const wrong = await service.authenticate({ app: "KALO", username: "eve", password: "Käse 8" });
  expect(wrong).toMatchObject({ errorCode: 401 });
  const stranger = new sdk.KaloBaseSchema(service, "/shop");
  const query = (schema: typeof stranger) => new sdk.KaloBaseObjectQuery(schema, "/notes").fetch();
  await expect(query(stranger)).rejects.toThrow("Not authenticated.");
  const notes = new sdk.KaloBaseObject(stranger, "/notes");
  await expect(notes.getMetadata()).rejects.toThrow("Not authenticated.");
  const schema = await signedIn();
  expect((await query(schema)).items).toEqual([]);
  expect(await schema.service.session.getAuthenticationStatus()).toMatchObject({
    status: "authorized",
    user: { name: "eve" },
  });
  // Who has got in with the former password is out again.
  const [{ id: user_id }] = await run("list.users");
  const change = (auth_string: string) => run("update.user", { user_id, value: { auth_string } });
  await change("Käse 9");
  await expect(query(schema)).rejects.toThrow("Not authenticated.");
  await change("Käse 7");
  const [{ id: app_id }] = await run("list.authentication_apps");
  await run("update.authentication_app", { app_id, value: { enabled: false } });
  await expect(query(schema)).rejects.toThrow("Not authenticated.");
  await run("update.authentication_app", { app_id, value: { enabled: true } });
});

it("gives notebooks the classes of a service, whose types hold", async () => {
  await root.execute("CREATE TABLE shop.pages (id INT PRIMARY KEY, size BIGINT, spot POINT)");
  const kind = { name: "kind", enabled: true, db_column: { name: "size", datatype: "bigint" } };
  await publish("pages", {}, [{ ...kind, id: "kind", sdk_options: { datatypeName: "1 | 2" } }]);
  const place = "ON SERVICE /api SCHEMA /shop";
  await root.execute(`CREATE REST VIEW /drafts ${place} AS shop.pages CLASS Draft { id: id @KEY }`);
  const language = { sdk_language: "TypeScript", prepare_for_runtime: true };
  const texts = [
    // What the scripts of notebooks find in scope.
    "declare const print: (value: unknown) => void;",
    ...["SetServiceUrl", "EditService", "ExportServiceSdk", "AddContentSet", "SetCurrentService"],
    ...["Authenticate", "EditSchema", "EditDbObject"],
  ].map((name) =>
    name.includes(" ") ? name : `declare function kalo${name}(...values: unknown[]): void;`,
  );
  texts.push('const kaloLoginResult = { authApp: "KALO", jwt: "" };');
  texts.push(await run("get.sdk_base_classes", language));
  const { service_id } = await run("get.schema", { schema_id: schemaId });
  texts.push(await run("get.sdk_service_classes", { service_id, ...language }));
  texts.push(
    "const first = await api.shop.pages.findFirst();",
    "const kind: 1 | 2 | null | undefined = first?.kind;",
    "const draft: IDraft | undefined = await api.shop.drafts.findFirst();",
    "const size: number | bigint | null | undefined = first?.size;",
    "const spot: Geometry | null | undefined = first?.spot;",
    "// @ts-expect-error",
    "first?.width;",
    "export {};",
  );
  const file = join(folder, "notebook.ts");
  writeFileSync(file, texts.join("\n"));
  const options = "--strict --noEmit --target es2022 --module esnext --lib es2023,dom,dom.iterable";
  const { stdout } = spawnSync(
    "npx",
    ["--no-install", "tsc", "--ignoreConfig", ...options.split(" "), file],
    { encoding: "utf8" },
  );
  expect(stdout).toBe("");
});

it("keeps each digit and each null on the way into a table and back", async () => {
  await root.execute(
    "CREATE TABLE shop.sums (id BIGINT PRIMARY KEY AUTO_INCREMENT, total DECIMAL(25,3), big BIGINT, note TEXT, data JSON)",
  );
  await publish("sums");
  const schema = await signedIn();
  const view = { identifierKeys: ["id"], bigIntKeys: ["id", "big"], fixedPointKeys: ["total"] };
  const data = {
    total: "1234567890123456789.125",
    big: 9007199254740993n,
    note: null,
    data: { not: null, list: [1, null] },
  };
  const created = await new sdk.KaloBaseObjectCreate<typeof data & { id: number }>(
    schema,
    "/sums",
    { data },
    view,
  ).fetch();
  expect({ ...created }).toEqual({ id: 1, ...data });

  Object.assign(created, { note: "changed" });
  const updated = await created.update?.();
  expect(updated?.note).toBe("changed");
  // The first document has become stale.
  await expect(created.update?.()).rejects.toThrow("changed since it was read");
  const where = {
    big: 9007199254740993n,
    note: { $like: "chan%" },
    total: { $between: [5, null] },
  };
  const found = await new sdk.KaloBaseObjectQuery(schema, "/sums", { where }, view).fetch();
  expect(found.items).toHaveLength(1);
  expect(await updated?.delete?.()).toBe(true);
});

it("gives vectors and geometries as lists of numbers, and takes them back", async () => {
  await root.execute(
    "CREATE TABLE shop.places (id INT PRIMARY KEY, v VECTOR(3), at POINT, g GEOMETRY)",
  );
  await publish("places", { requires_auth: false });
  const ring = [
    [0.5, -1],
    [2, 0],
    [1e-7, 3],
    [0.5, -1],
  ];
  const parts = [
    { type: "MultiPolygon", coordinates: [[ring], [ring, ring]] },
    { type: "MultiPoint", coordinates: ring },
    { type: "LineString", coordinates: ring },
  ];
  const place = { id: 1, v: [0.1, -2, 3e8], at: { type: "Point", coordinates: [8.5, 47.25] } };
  const document = { ...place, g: { type: "GeometryCollection", geometries: parts } };
  for (const [method, path] of [
    ["POST", ""],
    ["PUT", "/1"],
  ]) {
    const [, text] = await send(method, `/shop/places${path}`, JSON.stringify(document));
    expect(JSON.parse(text)).toMatchObject(document);
  }
  const wrong = { ...document, at: { type: "LineString", coordinates: ring } };
  expect(await send("PUT", "/shop/places/1", JSON.stringify(wrong))).toEqual([
    400,
    expect.stringContaining("no point in GeoJSON"),
  ]);
});

/** As a program sends it that has no SDK. */
async function send(
  method: string,
  path: string,
  body?: string,
  headers?: Record<string, string>,
): Promise<[number, string]> {
  const response = await fetch(`${url}${path}`, { method, body, headers });
  return [response.status, await response.text()];
}

const filter = (text: string) => `?q=${encodeURIComponent(text)}`;

it("writes back what it has read, and finds it again: bytes, long numbers, JSON", async () => {
  await root.execute(
    "CREATE TABLE shop.files (id BINARY(4) PRIMARY KEY, data BLOB, size DECIMAL(30,10), tags JSON)",
  );
  await publish("files", { requires_auth: false });
  const fields =
    '"data":"AP8Q","size":12345678901234567890.1234567890,"tags":{"a": 12345678901234567890}';
  const document = `{"id":"AQID/w==",${fields}`;
  expect(await send("POST", "/shop/files", `${document}}`)).toMatchObject([
    200,
    expect.stringContaining(document),
  ]);
  const rows = await root.rows("SELECT HEX(id), HEX(data), CAST(tags AS CHAR) FROM shop.files");
  expect(rows).toEqual([["010203FF", "00FF10", '{"a": 12345678901234567890}']]);
  for (const wanted of ['{"data":"AP8Q"}', '{"size":12345678901234567890.1234567890}']) {
    expect(await send("GET", `/shop/files${filter(wanted)}`)).toMatchObject([
      200,
      expect.stringContaining('"count":1'),
    ]);
  }
  const other = filter('{"size":12345678901234567890.1234567891}');
  expect((await send("GET", `/shop/files${other}`))[1]).toContain('"count":0');
  expect(await send("GET", "/shop/files/AQID%2Fw%3D%3D")).toMatchObject([200, expect.anything()]);
  expect((await send("PUT", "/shop/files/AQID%2Fw%3D%3D", '{"data":"no base64"}'))[0]).toBe(400);
  expect((await send("PUT", "/shop/files/AQID%2Fw%3D%3D", '{"id":"AAAAAA=="}'))[0]).toBe(400);
  expect((await send("POST", "/shop/files", '{"id":"AAAAAA==","size":1e400}'))[0]).toBe(400);
  // Most programs round long numbers when they read them.
  const read = JSON.parse((await send("GET", "/shop/files/AQID%2Fw%3D%3D"))[1]);
  const change = (document: object) =>
    send("PUT", "/shop/files/AQID%2Fw%3D%3D", JSON.stringify({ ...document, data: "AAAA" }));
  expect((await change(read))[1]).toContain("has come back as 12345678901234567000");
  const asPython = `{"tags":{"a":12345678901234567890},"size":${read.size}}`;
  expect((await send("PUT", "/shop/files/AQID%2Fw%3D%3D", asPython))[1]).toContain(
    "12345678901234567890.1234567890 has come back",
  );
  expect((await change({ ...read, size: undefined, tags: undefined }))[1]).toContain(
    '"data":"AAAA","size":12345678901234567890.1234567890',
  );
  await root.execute("UPDATE shop.files SET tags = '[0.10000000000000001]'");
  expect((await change({ tags: [0.1, 2] }))[1]).toContain('"tags":[0.1, 2]');
  const long = `{"file":"${"A".repeat(12_000_000)}"}`;
  expect((await send("POST", "/shop/files", long))[0]).toBe(413);
  const { accessToken } = (await signedIn()).service.session;
  const headers = { authorization: `Bearer ${accessToken}` };
  const taken = await fetch(`${url}/shop/files`, { method: "POST", body: long, headers });
  expect(await taken.text()).toContain('no field \\"file\\"');
});

it("keeps moments as the machine's clock shows them", async () => {
  await root.execute("CREATE TABLE shop.moments (id INT PRIMARY KEY, at DATETIME(6), day DATE)");
  await publish("moments", { requires_auth: false });
  const at = "2024-02-29T20:00:00.123456Z";
  const [, text] = await send("POST", "/shop/moments", JSON.stringify({ id: 1, at, day: at }));
  expect(JSON.parse(text)).toMatchObject({ at: "2024-03-01 05:00:00.123456", day: "2024-03-01" });
  const later = filter('{"at":{"$gt":"2024-02-29T21:00:00+00:00"}}');
  expect(JSON.parse((await send("GET", `/shop/moments${later}`))[1]).count).toBe(0);
  const impossible = '{"id":2,"at":"2024-02-30T20:00:00Z"}';
  expect((await send("POST", "/shop/moments", impossible))[0]).toBe(400);
});

it("leaves what an update does not change to the server", async () => {
  await root.execute(`CREATE TABLE shop.lengths (id INT PRIMARY KEY, cm INT, data JSON,
    mm INT AS (cm * 10) STORED,
    seen TIMESTAMP DEFAULT '2020-01-01 00:00:00' ON UPDATE CURRENT_TIMESTAMP)`);
  await publish("lengths", { requires_auth: false });
  const [, text] = await send("POST", "/shop/lengths", '{"id":1,"cm":5,"data":{"a":1,"b":2}}');
  const document = { ...JSON.parse(text), cm: 6, data: { a: 1 } };
  const [status, changed] = await send("PUT", "/shop/lengths/1", JSON.stringify(document));
  expect([status, JSON.parse(changed)]).toMatchObject([200, { cm: 6, mm: 60 }]);
  expect(JSON.parse(changed).data).toEqual({ a: 1 });
  expect(JSON.parse(changed).seen).not.toMatch(/^2020/);
  expect((await send("PUT", "/shop/lengths/1", '{"mm":7}'))[0]).toBe(400);
  // A copy brings along what the server has computed.
  const copy = JSON.stringify({ ...document, id: 2 });
  expect(JSON.parse((await send("POST", "/shop/lengths", copy))[1])).toMatchObject({ mm: 60 });
});

it("lets only one of those win who change the same version", async () => {
  await root.execute("CREATE TABLE shop.stock (id INT PRIMARY KEY, n INT)");
  await root.execute("INSERT INTO shop.stock VALUES (1, 0)");
  await publish("stock", { requires_auth: false });
  const document = JSON.parse((await send("GET", "/shop/stock/1"))[1]);
  const changes = Array.from({ length: 12 }, (_, n) =>
    send("PUT", "/shop/stock/1", JSON.stringify({ ...document, n: n + 1 })),
  );
  const statuses = (await Promise.all(changes)).map(([status]) => status);
  expect(statuses.toSorted()).toEqual([200, ...Array(11).fill(412)]);

  const change = async (method: string, version: string, body?: string) =>
    (await send(method, "/shop/stock/1", body, { "If-Match": `"${version}"` }))[0];
  const version = async () =>
    JSON.parse((await send("GET", "/shop/stock/1"))[1])._metadata.etag as string;
  const old = document._metadata.etag;
  expect([await change("PUT", old, '{"n":20}'), await change("DELETE", old)]).toEqual([412, 412]);
  expect(await change("PUT", await version(), '{"n":20}')).toBe(200);
  expect(await change("DELETE", await version())).toBe(200);
});

it("deletes what is named, and nothing by a filter that leaves nothing out", async () => {
  await root.execute("CREATE TABLE shop.kept (id INT PRIMARY KEY)");
  await root.execute("INSERT INTO shop.kept VALUES (1), (2)");
  await publish("kept", { requires_auth: false });
  for (const open of ["", "{}", '{"$and":[]}', '{"id":{}}', '{"$or":[{"id":1},{}]}']) {
    expect((await send("DELETE", `/shop/kept${filter(open)}`))[0]).toBe(400);
  }
  expect((await send("PUT", "/shop/kept/1x", "{}"))[0]).toBe(404);
  const backwards = filter('{"$orderby":{"id":-1}}');
  expect((await send("GET", `/shop/kept${backwards}`))[1]).toMatch(/"id":2.*"id":1/);
  expect((await send("DELETE", "/shop/kept/3"))[0]).toBe(404);
  expect(await send("DELETE", "/shop/kept/2")).toEqual([200, '{"itemsDeleted":1}']);
  expect(await root.rows("SELECT id FROM shop.kept")).toEqual([[1]]);
});

it("reads a document and the rows below it in one state", async () => {
  await root.execute("CREATE TABLE heads (id INT PRIMARY KEY, n INT)");
  await root.execute(`CREATE TABLE parts (id INT PRIMARY KEY, head INT, n INT,
    CONSTRAINT of_head FOREIGN KEY (head) REFERENCES heads (id))`);
  await root.execute("INSERT INTO heads VALUES (1, 0)");
  await root.execute("INSERT INTO parts VALUES (1, 1, 0)");
  await root.execute(`CREATE REST VIEW /heads ON SERVICE /api SCHEMA /shop AS shop.heads
    { id: id, n: n, parts: shop.parts { n: n } } AUTHENTICATION NOT REQUIRED`);
  let isRead = false;
  const write = async () => {
    while (!isRead)
      await root.execute("UPDATE heads, parts SET heads.n = heads.n + 1, parts.n = parts.n + 1");
  };
  const read = async () => {
    const differing: unknown[] = [];
    for (let count = 0; count < 40; count++) {
      const { n, parts } = JSON.parse((await send("GET", "/shop/heads/1"))[1]);
      if (parts[0].n !== n) differing.push({ n, parts });
    }
    isRead = true;
    return differing;
  };
  const [differing] = await Promise.all([read(), write()]);
  expect(differing).toEqual([]);
});

it("answers who reads while others wait to write", async () => {
  await root.execute("CREATE TABLE busy (id INT PRIMARY KEY, n INT)");
  await root.execute("INSERT INTO busy VALUES (1, 0)");
  await root.execute(`CREATE REST VIEW /busy ON SERVICE /api SCHEMA /shop AS shop.busy @UPDATE
    AUTHENTICATION NOT REQUIRED`);
  const read = () => send("GET", "/shop/busy/1");
  await read();
  await root.execute("START TRANSACTION");
  await root.execute("UPDATE busy SET n = 1");
  const changes = Array.from({ length: 8 }, () => send("PUT", "/shop/busy/1", '{"n":2}'));
  expect((await Promise.race([read(), ...changes]))[0]).toBe(200);
  await root.execute("ROLLBACK");
  await Promise.all(changes);
});

it("deletes thousands of rows with those below them", async () => {
  await root.execute("CREATE TABLE boxes (id INT PRIMARY KEY)");
  await root.execute(`CREATE TABLE things (id INT PRIMARY KEY, box INT,
    CONSTRAINT in_box FOREIGN KEY (box) REFERENCES boxes (id))`);
  const ids = Array.from({ length: 12_000 }, (_, id) => `(${id})`);
  await root.execute(`INSERT INTO boxes VALUES ${ids}`);
  await root.execute("INSERT INTO things SELECT id, id FROM boxes");
  await root.execute(`CREATE REST VIEW /boxes ON SERVICE /api SCHEMA /shop AS shop.boxes @DELETE
    { id: id, things: shop.things @DELETE { id: id } } AUTHENTICATION NOT REQUIRED`);
  const wanted = filter('{"things":{"id":{"$gte":5}}}');
  expect(await send("DELETE", `/shop/boxes${wanted}`)).toEqual([200, '{"itemsDeleted":11995}']);
  const left = "SELECT (SELECT COUNT(*) FROM boxes), (SELECT COUNT(*) FROM things)";
  expect(await root.rows(left)).toEqual([[5, 5]]);
});

it("writes many rows below a document as if each came alone", async () => {
  await root.execute("CREATE TABLE plans (id INT PRIMARY KEY AUTO_INCREMENT)");
  await root.execute(`CREATE TABLE steps (id INT PRIMARY KEY AUTO_INCREMENT, plan INT, n INT UNIQUE,
    t VARCHAR(3) DEFAULT 'no', after INT,
    CONSTRAINT of_plan FOREIGN KEY (plan) REFERENCES plans (id),
    CONSTRAINT after_step FOREIGN KEY (after) REFERENCES steps (n))`);
  const step = "shop.steps @INSERT @UPDATE @DELETE";
  await offer("/plans", `shop.plans ${all} { id: id, steps: ${step} { id: id, n: n, t: t } }`);
  await offer(
    "/paths",
    `shop.plans ${all} { id: id, steps: ${step} { n: n, stepsAfter: shop.steps { n: n } } }`,
  );
  const add = async (path: string, steps: object[]) =>
    (await send("POST", `/shop/${path}`, JSON.stringify({ steps })))[1];
  for (const [steps, problem] of [
    [[{ n: 1 }, { n: 2 }, { n: 3, t: "long" }], 'A value does not fit: "t".'],
    [[{ n: 1 }, { n: 2 }, { n: 2 }], 'A value is taken already: "n".'],
  ] as const) {
    expect(await add("plans", [...steps])).toBe(JSON.stringify({ status: 400, message: problem }));
  }
  const many = Array.from({ length: 6000 }, (_, n) => (n % 2000 ? { n } : { t: "x", n }));
  await add("plans", many);
  const stored = await root.rows("SELECT n, t FROM steps ORDER BY id");
  expect(stored).toEqual(many.map(({ n, t = "no" }: { n: number; t?: string }) => [n, t]));

  const [[plan]] = await root.rows("SELECT MAX(id) FROM plans");
  const mark = async (markOf: (n: number) => string | null) => {
    const { steps } = JSON.parse((await send("GET", `/shop/plans/${plan}`))[1]);
    const marked = steps.map((one: { n: number }) => ({ ...one, t: markOf(one.n) }));
    return (await send("PUT", `/shop/plans/${plan}`, JSON.stringify({ steps: marked })))[0];
  };
  expect(await mark((n) => (n < 3 ? null : `${n % 10}`))).toBe(200);
  expect(await root.rows("SELECT COUNT(*) FROM steps WHERE t = n % 10")).toEqual([[5997]]);
  expect(await mark((n) => (n === 7 ? "long" : "y"))).toBe(400);
  // Each step makes room for the one before it.
  await root.execute(
    "CREATE TABLE turns (id INT PRIMARY KEY, plan INT, n INT UNIQUE, CONSTRAINT p FOREIGN KEY (plan) REFERENCES plans (id))",
  );
  await root.execute(`INSERT INTO turns VALUES (1, ${plan}, 1), (2, ${plan}, 2), (3, ${plan}, 3)`);
  await offer("/moves", `shop.plans ${all} { id: id, turns: shop.turns @UPDATE { id: id, n: n } }`);
  const turns = [3, 2, 1].map((id) => ({ id, n: id + 1 }));
  await send("PUT", `/shop/moves/${plan}`, JSON.stringify({ turns }));
  expect(await root.rows("SELECT id, n FROM turns")).toEqual([
    [1, 2],
    [2, 3],
    [3, 4],
  ]);
  // A row may name one that came just before it.
  expect(await add("paths", [{ n: 7000 }, { n: 7001, stepsAfter: { n: 7000 } }])).toContain(
    '{"n":7001,"stepsAfter":{"n":7000}}',
  );
});

it("keeps rows of all levels with those that they came with", async () => {
  await root.execute("CREATE TABLE halls (id INT PRIMARY KEY AUTO_INCREMENT, name VARCHAR(9))");
  await root.execute("CREATE TABLE kinds (code VARCHAR(9) PRIMARY KEY, name VARCHAR(9))");
  await root.execute(`CREATE TABLE rows_of (id INT PRIMARY KEY AUTO_INCREMENT, hall INT, n INT,
    kind VARCHAR(9), CONSTRAINT in_hall FOREIGN KEY (hall) REFERENCES halls (id),
    CONSTRAINT of_kind FOREIGN KEY (kind) REFERENCES kinds (code))`);
  await root.execute(`CREATE TABLE seats (id INT PRIMARY KEY AUTO_INCREMENT, row_id INT, n INT,
    CONSTRAINT in_row FOREIGN KEY (row_id) REFERENCES rows_of (id))`);
  await root.execute("INSERT INTO kinds VALUES ('A', 'cheap'), ('B', 'dear')");
  const rows = "rows: shop.rows_of @INSERT @UPDATE @DELETE";
  await offer(
    "/halls",
    `shop.halls ${all} { id: id, name: name, ${rows} { id: id, n: n, kind: shop.kinds { code: code, name: name },
      seats: shop.seats @INSERT @UPDATE @DELETE { n: n } } }`,
  );
  const hall = (first: number) => ({
    name: "Great",
    rows: Array.from({ length: 30 }, (_, n) => ({
      n: first + n,
      kind: n % 3 === 2 ? null : { code: "AB"[n % 3] },
      ...(n % 7 !== 0 && { seats: Array.from({ length: n % 4 }, (_, seat) => ({ n: seat })) }),
    })),
  });
  const shown = ({ rows }: ReturnType<typeof hall>) =>
    rows.map(({ kind, n, seats = [] }) => ({
      n,
      kind: kind && { ...kind, name: kind.code === "A" ? "cheap" : "dear" },
      seats,
    }));
  for (const first of [0, 100]) {
    const [, text] = await send("POST", "/shop/halls", JSON.stringify(hall(first)));
    expect(JSON.parse(text).rows).toMatchObject(shown(hall(first)));
  }
  // Nobody could tell whose seats are whose.
  await root.execute(`CREATE TRIGGER chosen BEFORE INSERT ON rows_of FOR EACH ROW
    SET NEW.id = IF(NEW.n = 203, 999, NEW.id)`);
  const [, refusal] = await send("POST", "/shop/halls", JSON.stringify(hall(200)));
  expect(refusal).toContain("Rows of rows_of cannot be inserted without a key here.");
  expect(await root.rows("SELECT COUNT(*) FROM halls")).toEqual([[2]]);
});

it("changes the lists of all rows within a document as one", async () => {
  await root.execute("CREATE TABLE racks (id INT PRIMARY KEY)");
  await root.execute(`CREATE TABLE shelves (id INT PRIMARY KEY, rack INT, name VARCHAR(9),
    CONSTRAINT in_rack FOREIGN KEY (rack) REFERENCES racks (id))`);
  await root.execute(`CREATE TABLE tins (id INT PRIMARY KEY AUTO_INCREMENT, shelf INT, spot INT UNIQUE,
    CONSTRAINT on_shelf FOREIGN KEY (shelf) REFERENCES shelves (id))`);
  await root.execute("INSERT INTO racks VALUES (1)");
  await root.execute("INSERT INTO shelves VALUES (1, 1, 'low'), (2, 1, 'high'), (3, 1, 'top')");
  await root.execute("INSERT INTO tins VALUES (1, 1, 10), (2, 2, 20), (3, 2, 21), (4, 3, 30)");
  await offer(
    "/racks",
    `shop.racks ${all} { id: id, shelves: shop.shelves @INSERT @UPDATE @DELETE
      { id: id, name: name, tins: shop.tins @INSERT @UPDATE @DELETE { id: id, spot: spot } } }`,
  );
  const shelves = [
    // Its new tin stands where one of the next shelf has stood.
    { id: 1, name: "low", tins: [{ id: 1, spot: 11 }, { spot: 20 }] },
    { id: 2, name: "mid", tins: [{ id: 3, spot: 22 }] },
    { id: 4, name: "new", tins: [{ spot: 30 }] },
  ];
  const [, text] = await send("PUT", "/shop/racks/1", JSON.stringify({ shelves }));
  expect(JSON.parse(text)).toMatchObject({ shelves });
  expect(await root.rows("SELECT shelf, spot FROM tins ORDER BY spot")).toEqual([
    [1, 11],
    [1, 20],
    [2, 22],
    [4, 30],
  ]);
});

it("nests the rows of other tables, and changes them only where that is allowed", async () => {
  await root.execute("CREATE TABLE shop.authors (id INT PRIMARY KEY AUTO_INCREMENT, name TEXT)");
  await root.execute(
    "CREATE TABLE shop.books (id INT PRIMARY KEY AUTO_INCREMENT, title TEXT, author_id INT, FOREIGN KEY (author_id) REFERENCES shop.authors (id))",
  );
  const columns = await run("get.table_columns_with_references", {
    schema_name: "shop",
    db_object_name: "authors",
  });
  const { reference_mapping } = columns.at(-1);
  const column = (name: string, is_primary = false) => ({
    id: name,
    name,
    enabled: true,
    parent_reference_id: "r",
    db_column: { name, datatype: is_primary ? "int" : "text", is_primary },
  });
  const options = { dataMappingViewInsert: true };
  const reference = {
    id: "books",
    name: "books",
    enabled: true,
    represents_reference_id: "r",
    object_reference: { id: "r", reference_mapping, options },
  };
  await publish("authors", {}, [reference, column("id", true), column("title")]);
  const schema = await signedIn();
  const view = { identifierKeys: ["id"] };
  const data = { name: "Ann", books: [{ title: "One" }, { title: "Two" }] };
  const author = await new sdk.KaloBaseObjectCreate<typeof data & { id: number }>(
    schema,
    "/authors",
    { data },
    view,
  ).fetch();
  const books = [
    { id: 1, title: "One" },
    { id: 2, title: "Two" },
  ];
  expect({ ...author }).toEqual({ id: 1, name: "Ann", books });
  const where = { books: { title: "Two" } };
  const options2 = { where, select: ["name", "books.title"] };
  const found = await new sdk.KaloBaseObjectQuery(schema, "/authors", options2, view).fetch();
  // Who sends the books back must tell them from new ones.
  expect(JSON.parse(JSON.stringify(found))).toEqual([{ name: "Ann", books }]);
  const misspelt = { select: ["name", "books.titel"] };
  const query = new sdk.KaloBaseObjectQuery(schema, "/authors", misspelt, view);
  await expect(query.fetch()).rejects.toThrow('There is no field "books.titel".');

  Object.assign(author, { name: "Anna" });
  expect((await author.update?.())?.name).toBe("Anna");
  const changed = new sdk.KaloBaseObjectUpdate(
    schema,
    "/authors",
    { data: { id: 1, name: "Anna", books: [books[0]] } },
    view,
  );
  await expect(changed.fetch()).rejects.toThrow("Rows of books cannot be deleted here.");
  expect((await root.execute("SELECT COUNT(*) FROM shop.books"))[0].rows).toEqual([[2]]);
});

/** How a published object speaks of another table. Its fields are that table's columns. */
async function referenceTo(table: string, from: string, settings: object, columns: string[]) {
  const entries = await run("get.table_columns_with_references", {
    schema_name: "shop",
    db_object_name: from,
  });
  const { reference_mapping } = entries.find(
    (one: { reference_mapping?: { referenced_table: string } }) =>
      one.reference_mapping?.referenced_table === table,
  );
  const options = {
    dataMappingViewInsert: true,
    dataMappingViewUpdate: true,
    dataMappingViewDelete: true,
  };
  return [
    {
      id: table,
      name: table,
      enabled: true,
      represents_reference_id: table,
      object_reference: { id: table, reference_mapping, options, ...settings },
    },
    ...columns.map((name) => ({
      id: `${table}-${name}`,
      name: `${table}_${name}`,
      enabled: true,
      parent_reference_id: table,
      db_column: { name, datatype: name === "name" ? "text" : "int", is_primary: name === "id" },
    })),
  ];
}

it("keeps rows with the one that they are written with", async () => {
  await root.execute("CREATE TABLE shop.clubs (id INT PRIMARY KEY AUTO_INCREMENT, name TEXT)");
  await root.execute(
    "CREATE TABLE shop.members (id INT PRIMARY KEY AUTO_INCREMENT, name TEXT, club_id INT, FOREIGN KEY (club_id) REFERENCES shop.clubs (id))",
  );
  await root.execute("INSERT INTO shop.clubs VALUES (1, 'Chess')");
  const open = { requires_auth: false };
  await publish(
    "clubs",
    open,
    await referenceTo("members", "clubs", {}, ["id", "name", "club_id"]),
  );
  const club = '{"name":"Choir","members":[{"members_name":"Ann","members_club_id":1}]}';
  expect((await send("POST", "/shop/clubs", club))[1]).toContain('"members_name":"Ann"');
  expect(await root.rows("SELECT name, club_id FROM shop.members")).toEqual([["Ann", 2]]);

  // Merged into the member, and without the club's key.
  await publish("members", open, await referenceTo("clubs", "members", { unnest: true }, ["name"]));
  const write = (body: string) => send("PUT", "/shop/members/1", body);
  const read = '"name":"Ann","club_id":2,"clubs_name":"Choir"';
  expect((await write(`{${read}}`))[1]).toContain(read);
  expect((await write('{"clubs_name":"Choir of men"}'))[1]).toContain(
    '"club_id":2,"clubs_name":"C',
  );
  expect((await write('{"club_id":null,"clubs_name":"Choir of men"}'))[1]).toContain(
    '"club_id":null,"clubs_name":null',
  );
  expect((await write('{"name":"Anna","clubs_name":null}'))[0]).toBe(200);
  const count = async (text: string) =>
    JSON.parse((await send("GET", `/shop/members${filter(text)}`))[1]).count;
  expect(await count('{"clubs_name":null}')).toBe(1);
  expect(await count('{"clubs_name":{"$null":false}}')).toBe(0);
  expect(await root.rows("SELECT name FROM shop.clubs")).toEqual([["Chess"], ["Choir of men"]]);
});

it("writes the one row that belongs to another in either direction", async () => {
  for (const sql of [
    "CREATE TABLE shop.people (id INT PRIMARY KEY AUTO_INCREMENT, name TEXT)",
    "CREATE TABLE shop.photos (person INT PRIMARY KEY, file TEXT, FOREIGN KEY (person) REFERENCES shop.people (id))",
    `CREATE REST VIEW /people ON SERVICE /api SCHEMA /shop AS shop.people @INSERT @UPDATE @DELETE
       { id: id, name: name, photo: shop.photos @INSERT @UPDATE @DELETE { file: file } } AUTHENTICATION NOT REQUIRED`,
    `CREATE REST VIEW /photos ON SERVICE /api SCHEMA /shop AS shop.photos @INSERT
       { id: person, file: file, person: shop.people @INSERT { id: id, name: name } } AUTHENTICATION NOT REQUIRED`,
    "CREATE REST VIEW /keyless ON SERVICE /api SCHEMA /shop AS shop.photos @INSERT { person: shop.people @INSERT { name: name } } AUTHENTICATION NOT REQUIRED",
  ]) {
    await root.execute(sql);
  }
  const write = async (method: string, path: string, document?: object) =>
    JSON.parse((await send(method, `/shop${path}`, JSON.stringify(document)))[1]);
  const ann = { id: 1, name: "Ann", photo: { file: "a.png" } };
  expect(await write("POST", "/people", { name: "Ann", photo: ann.photo })).toMatchObject(ann);
  const bob = { file: "b.png", person: { name: "Bob" } };
  expect(await write("POST", "/photos", bob)).toMatchObject({ id: 2, ...bob });
  const { message } = await write("POST", "/keyless", { person: { name: "Eve" } });
  expect(message).toBe("Rows of people cannot be inserted without a key here.");
  const changed = { photo: { file: "c.png" } };
  expect(await write("PUT", "/people/2", changed)).toMatchObject({ name: "Bob", ...changed });
  expect(await write("PUT", "/people/2", { photo: null })).toMatchObject({ photo: null });
  expect(await write("DELETE", "/people/1")).toEqual({ itemsDeleted: 1 });
  expect(await root.rows("SELECT * FROM shop.photos")).toEqual([]);
});

it("deletes the rows within a document, and no others, where that is allowed", async () => {
  for (const sql of [
    "CREATE TABLE shop.albums (id INT PRIMARY KEY)",
    "CREATE TABLE shop.songs (id INT PRIMARY KEY, album INT, FOREIGN KEY (album) REFERENCES shop.albums (id))",
    "CREATE TABLE shop.takes (song INT, n INT, PRIMARY KEY (song, n), FOREIGN KEY (song) REFERENCES shop.songs (id))",
    "INSERT INTO shop.albums VALUES (1), (2)",
    "INSERT INTO shop.songs VALUES (1, 1), (2, 1), (3, 2)",
    "INSERT INTO shop.takes VALUES (1, 1), (2, 1), (2, 2), (3, 1)",
  ]) {
    await root.execute(sql);
  }
  for (const [path, tag] of [
    ["/albums", "@DELETE"],
    ["/closed", ""],
  ]) {
    await root.execute(`CREATE REST VIEW ${path} ON SERVICE /api SCHEMA /shop AS shop.albums @UPDATE @DELETE
      { id: id, songs: shop.songs @UPDATE @DELETE { id: id, takes: shop.takes ${tag} { n: n } } }
      AUTHENTICATION NOT REQUIRED`);
  }
  expect((await send("DELETE", "/shop/closed/1"))[0]).toBe(400);
  // A take's key is whole only together with that of its song.
  const songs = [{ id: 1, takes: [] }, { id: 2 }];
  expect((await send("PUT", "/shop/albums/1", JSON.stringify({ songs })))[0]).toBe(200);
  expect(await root.rows("SELECT song, n FROM shop.takes")).toEqual([
    [2, 1],
    [2, 2],
    [3, 1],
  ]);
  await root.execute(`CREATE REST VIEW /takes ON SERVICE /api SCHEMA /shop AS shop.takes @DELETE
    { n: n } AUTHENTICATION NOT REQUIRED`);
  for (const [method, rest] of [
    ["DELETE", filter('{"n":1}')],
    ["GET", "/1"],
  ]) {
    const [, refusal] = await send(method, `/shop/takes${rest}`);
    expect(refusal).toContain("The key names several rows of takes.");
  }
  expect(await root.rows("SELECT COUNT(*) FROM shop.songs")).toEqual([[3]]);
  expect((await send("DELETE", "/shop/albums/1"))[0]).toBe(200);
  expect(
    await root.rows("SELECT album, song, n FROM shop.songs JOIN shop.takes ON id = song"),
  ).toEqual([[2, 3, 1]]);
});

/** Offers a table to everybody. */
const offer = (path: string, mapping: string) =>
  root.execute(
    `CREATE REST VIEW ${path} ON SERVICE /api SCHEMA /shop AS ${mapping} AUTHENTICATION NOT REQUIRED`,
  );

const all = "@INSERT @UPDATE @DELETE";

it("takes for the same key what the server does", async () => {
  for (const sql of [
    "CREATE TABLE shop.lands (code VARCHAR(9) PRIMARY KEY, name TEXT)",
    `CREATE TABLE shop.towns (land VARCHAR(9), size DECIMAL(5,2), name TEXT, hidden INT,
       PRIMARY KEY (land, size), FOREIGN KEY (land) REFERENCES shop.lands (code))`,
    "INSERT INTO shop.lands VALUES ('Fr', 'France'), ('it', 'Italy')",
    "INSERT INTO shop.towns VALUES ('FR', 1.50, 'Nice', 7), ('fr', 2, 'Lyon', 8), ('it', 1.5, 'Rome', 9)",
  ]) {
    await root.execute(sql);
  }
  await offer(
    "/lands",
    `shop.lands ${all} { code: code, name: name, towns: shop.towns ${all} { size: size, name: name } }`,
  );
  await offer(
    "/towns",
    `shop.towns ${all} { land: land, size: size, in: shop.lands { name: name } }`,
  );
  // More than one query asks for at once.
  const more = Array.from({ length: 200 }, (_, number) => `('x${number}', NULL)`);
  await root.execute(`INSERT INTO shop.lands VALUES ${more}`);
  expect((await send("GET", "/shop/lands?limit=300"))[1]).toContain('"count":202');
  const [, text] = await send("GET", "/shop/lands/fr");
  expect(text).toContain('"towns":[{"size":1.50,"name":"Nice"},{"size":2.00,"name":"Lyon"}]');
  expect((await send("GET", "/shop/towns/FR,1.5"))[1]).toContain('"in":{"name":"France"}');
  // An address may be written otherwise, too.
  expect((await send("PUT", "/shop/lands/fr", text))[0]).toBe(200);
  const towns = [{ size: 1.5, name: "Nizza" }, { size: "2.0" }];
  expect((await send("PUT", "/shop/lands/fr", JSON.stringify({ towns })))[0]).toBe(200);
  // A number is no text, though the server takes every text for 0.
  for (const [path, wanted] of [
    ["/lands", '{"code":0}'],
    ["/lands", '{"code":false}'],
    ["/towns", '{"size":"1.5x"}'],
  ]) {
    const [, answer] = await send("DELETE", `/shop${path}${filter(wanted)}`);
    expect(answer).toMatch(/"itemsDeleted":0|is no number/);
  }
  expect(await root.rows("SELECT * FROM shop.towns ORDER BY hidden")).toEqual([
    ["FR", "1.50", "Nizza", 7],
    ["fr", "2.00", "Lyon", 8],
    ["it", "1.50", "Rome", 9],
  ]);
});

it("finds a new row by the key that the server gives it", async () => {
  for (const sql of [
    "CREATE TABLE shop.drawers (a INT, b INT DEFAULT 1, PRIMARY KEY (a, b))",
    `CREATE TABLE shop.socks (id VARCHAR(36) DEFAULT (UUID()) PRIMARY KEY, a INT, b INT,
       FOREIGN KEY (a, b) REFERENCES shop.drawers (a, b))`,
    "CREATE TABLE shop.counted (id INT PRIMARY KEY AUTO_INCREMENT)",
    "INSERT INTO shop.drawers VALUES (5, 2)",
    "INSERT INTO shop.counted VALUES (1)",
  ]) {
    await root.execute(sql);
  }
  await offer(
    "/drawers",
    `shop.drawers ${all} { a: a, b: b, socks: shop.socks ${all} { id: id } }`,
  );
  await offer("/counted", `shop.counted ${all} { id: id }`);
  // The session still knows this number.
  expect((await send("POST", "/shop/counted", "{}"))[1]).toContain('"id":2');
  const [, text] = await send("POST", "/shop/drawers", '{"a":5,"socks":[{}]}');
  expect(text).toMatch(/"a":5,"b":1,"socks":\[\{"id":"[\w-]{36}"\}\]/);
});

it("refuses a document that says two things of one row", async () => {
  for (const sql of [
    "CREATE TABLE shop.houses (id INT PRIMARY KEY, code INT UNIQUE, name TEXT)",
    `CREATE TABLE shop.parcels (id INT PRIMARY KEY, hidden INT, sender INT, receiver INT, house INT,
       FOREIGN KEY (sender) REFERENCES shop.houses (id), FOREIGN KEY (receiver) REFERENCES shop.houses (id),
       FOREIGN KEY (house) REFERENCES shop.houses (code))`,
    "INSERT INTO shop.houses VALUES (1, 10, 'one'), (2, 20, 'two')",
    "INSERT INTO shop.parcels VALUES (1, 7, 1, 1, 10), (2, 8, 1, 2, 10), (3, 9, 2, 1, 20)",
  ]) {
    await root.execute(sql);
  }
  const parcels = `shop.parcels ${all} { id: id }`;
  await offer(
    "/houses",
    `shop.houses ${all} { id: id, parcelsSender: ${parcels}, parcelsReceiver: ${parcels} }`,
  );
  await offer(
    "/parcels",
    `shop.parcels ${all} { id: id, code: house, housesHouse: shop.houses ${all} { id: id, name: name } }`,
  );
  const rows = () => root.rows("SELECT * FROM shop.parcels ORDER BY id");
  const before = await rows();
  for (const [method, path, body] of [
    ["PUT", "/houses/1", '{"parcelsSender":[{"id":2}],"parcelsReceiver":[{"id":1},{"id":3}]}'],
    ["PUT", "/houses/1", '{"parcelsSender":[{"id":1},{"id":2}],"parcelsReceiver":[{"id":3}]}'],
    ["PUT", "/parcels/1", '{"housesHouse":{"id":3,"name":"one"}}'],
    ["POST", "/parcels", '{"id":4,"code":10,"housesHouse":{"id":2,"name":"three"}}'],
  ]) {
    expect([body, (await send(method, `/shop${path}`, body))[0]]).toEqual([body, 400]);
  }
  expect(await rows()).toEqual(before);
  // Another row's key means that row, and changes none.
  expect((await send("PUT", "/shop/parcels/1", '{"housesHouse":{"id":2}}'))[1]).toContain(
    '"code":20,"housesHouse":{"id":2,"name":"two"}',
  );
  expect(await root.rows("SELECT * FROM shop.houses")).toEqual([
    [1, 10, "one"],
    [2, 20, "two"],
  ]);
});

it("changes of merged rows the one that the document names, also to nothing", async () => {
  for (const sql of [
    "CREATE TABLE shop.owners (id INT PRIMARY KEY, name TEXT, phone TEXT)",
    "CREATE TABLE shop.cats (id INT PRIMARY KEY, owner INT, FOREIGN KEY (owner) REFERENCES shop.owners (id))",
    "CREATE TABLE shop.chips (cat INT PRIMARY KEY, code TEXT, FOREIGN KEY (cat) REFERENCES shop.cats (id))",
  ]) {
    await root.execute(sql);
  }
  await offer(
    "/cats",
    `shop.cats @UPDATE { id: id, ownerId: owner,
       owner: shop.owners @UNNEST @UPDATE { key: id, name: name, phone: phone },
       chip: shop.chips @UNNEST @INSERT @UPDATE { code: code } }`,
  );
  const ann = [1, "Ann", "11"];
  const bob = [2, "Bob", null];
  for (const [body, owner, owners, code] of [
    [{ ownerId: 2, name: "Rob" }, 2, [ann, [2, "Rob", null]], "x"],
    // What was read of the former one is sent back with it.
    [{ ownerId: 2, key: 1, name: "Rob", phone: "11" }, 2, [ann, [2, "Rob", null]], "x"],
    [{ key: 2, name: "Ann", phone: "11" }, 2, [ann, bob], "x"],
    [{ ownerId: null, name: null, phone: null }, null, [ann, bob], "x"],
    [{ key: null, name: null, phone: null }, null, [ann, bob], "x"],
    [{ phone: null }, 1, [[1, "Ann", null], bob], "x"],
    [{ code: null }, 1, [ann, bob], null],
  ] as const) {
    for (const table of ["chips", "cats", "owners"])
      await root.execute(`DELETE FROM shop.${table}`);
    await root.execute("INSERT INTO shop.owners VALUES (1, 'Ann', '11'), (2, 'Bob', NULL)");
    await root.execute("INSERT INTO shop.cats VALUES (1, 1)");
    await root.execute("INSERT INTO shop.chips VALUES (1, 'x')");
    const [status] = await send("PUT", "/shop/cats/1", JSON.stringify(body));
    const held = [
      await root.rows("SELECT owner FROM shop.cats"),
      await root.rows("SELECT * FROM shop.owners ORDER BY id"),
      await root.rows("SELECT code FROM shop.chips"),
    ];
    expect([body, status, ...held]).toEqual([body, 200, [[owner]], owners, [[code]]]);
  }
});

it("takes what was only read for no change, and no change for what was only read", async () => {
  for (const sql of [
    "CREATE TABLE shop.ports (id INT PRIMARY KEY, name TEXT, code VARCHAR(2) UNIQUE)",
    `CREATE TABLE shop.tours (id INT PRIMARY KEY, start VARCHAR(2), goal INT,
      FOREIGN KEY (start) REFERENCES shop.ports (code), FOREIGN KEY (goal) REFERENCES shop.ports (id))`,
    `CREATE TABLE shop.stops (id INT PRIMARY KEY, tour INT, town INT,
      FOREIGN KEY (tour) REFERENCES shop.tours (id), FOREIGN KEY (town) REFERENCES shop.ports (id))`,
    "CREATE TABLE shop.labels (text VARCHAR(9) PRIMARY KEY, tour INT, FOREIGN KEY (tour) REFERENCES shop.tours (id))",
    `CREATE REST VIEW /tours ON SERVICE /api SCHEMA /shop AS shop.tours @UPDATE { id: id,
       start: shop.ports @UPDATE { id: id, name: name, code: code },
       goal: shop.ports @UPDATE { id: id, name: name,
         tours: shop.tours @UPDATE JSON SCHEMA {"columns": {"id": "goal"}} { id: id, start: start } },
       stops: shop.stops @INSERT @UPDATE { id: id,
         town: shop.ports @UPDATE { id: id, name: name, stops: shop.stops @INSERT { id: id } } },
       labels: shop.labels @UNNEST { text: text } } AUTHENTICATION NOT REQUIRED`,
    "INSERT INTO shop.ports VALUES (1, 'Rom', 'IT'), (2, 'Kyoto', 'JP')",
    "INSERT INTO shop.tours VALUES (1, 'IT', 2)",
    "INSERT INTO shop.stops VALUES (1, 1, 1)",
    "INSERT INTO shop.labels VALUES ('long', 1)",
  ]) {
    await root.execute(sql);
  }
  const put = async (document: object) => {
    const body = JSON.stringify(document);
    return (await fetch(`${url}/shop/tours/1`, { method: "PUT", body })).text();
  };
  // The new row names the town as it was read, beside the one that changes it.
  const stops = ["Rome", "Rom"].map((name, index) => ({ id: index + 1, town: { id: 1, name } }));
  expect(await put({ stops, labels: ["long"] })).toContain('"labels":["long"]');
  const ports = () => root.rows("SELECT name FROM shop.ports ORDER BY id");
  expect(await ports()).toEqual([["Rome"], ["Kyoto"]]);
  // So it does when another place comes first.
  const start = { id: 1, name: "Roma", code: "IT" };
  const last = { id: 3, town: { id: 1, name: "Rome" } };
  await put({ start, stops: [...stops.map(({ id }) => ({ id })), last] });
  expect(await ports()).toEqual([["Roma"], ["Kyoto"]]);
  // Or where a place names it for the first time.
  const next = { id: 4, town: { id: 2, name: "Kyoto" } };
  const others = [...stops, last].map(({ id }) => ({ id }));
  await put({ goal: { id: 2, name: "Kioto" }, stops: [...others, next] });
  expect(await ports()).toEqual([["Roma"], ["Kioto"]]);
  // Also where it shows more around it than the one that changes it, or changes something else there.
  const read = JSON.parse((await send("GET", "/shop/tours/1"))[1]);
  const { town } = read.stops.pop();
  const later = [
    { id: 4, town: { ...town, stops: [...town.stops, { id: 6 }] } },
    { id: 5, town },
  ];
  await put({ goal: { ...read.goal, name: "Kobe" }, stops: [...read.stops, ...later] });
  expect(await ports()).toEqual([["Roma"], ["Kobe"]]);
  // A row can be named by either key.
  for (const [changed, code] of [
    [{ code: "JP" }, "JP"],
    [{ id: 1 }, "IT"],
  ] as const) {
    const { start: former } = JSON.parse((await send("GET", "/shop/tours/1"))[1]);
    expect(await put({ start: { ...former, ...changed } })).toContain(`"code":"${code}"}`);
  }
  expect(await ports()).toEqual([["Roma"], ["Kobe"]]);
  // Nor does it name the row again that another place leaves.
  const tours = [{ id: 1, start: "JP" }];
  await put({ start: { id: 1, name: "Rome" }, goal: { id: 2, tours } });
  expect(await root.rows("SELECT start FROM shop.tours")).toEqual([["JP"]]);
  expect(await put({ labels: ["short"] })).toContain('\\"labels\\" cannot be updated');
  // What changes by its own key is not the row that the column beside it chooses.
  const port = "shop.ports @UPDATE { id: id, name: name }";
  await offer("/stops", `shop.stops @UPDATE { id: id, port: town, town: ${port} }`);
  const stop = JSON.stringify({ port: 2, town: { id: 1, name: "Nara" } });
  expect((await send("PUT", "/shop/stops/1", stop))[1]).toContain("names two rows of ports");
});

it("writes a change beside what was read of the same row, and refuses another one", async () => {
  const team =
    "shop.teams @UPDATE { id: id, players: shop.players @INSERT @UPDATE { id: id, name: name } }";
  for (const sql of [
    "CREATE TABLE shop.teams (id INT PRIMARY KEY)",
    "CREATE TABLE shop.players (id INT PRIMARY KEY AUTO_INCREMENT, name TEXT, team INT, FOREIGN KEY (team) REFERENCES shop.teams (id))",
    `CREATE TABLE shop.games (id INT PRIMARY KEY, home INT, guest INT,
      FOREIGN KEY (home) REFERENCES shop.teams (id), FOREIGN KEY (guest) REFERENCES shop.teams (id))`,
    "INSERT INTO shop.teams VALUES (1), (2)",
    "INSERT INTO shop.players VALUES (1, 'Ann', 1)",
    "INSERT INTO shop.games VALUES (1, 1, 2)",
  ]) {
    await root.execute(sql);
  }
  await offer("/games", `shop.games @UPDATE { id: id, home: ${team}, guest: ${team} }`);
  const put = async (names: string[], ...more: object[]) => {
    const [home, guest] = names.map((name) => ({ id: 1, players: [{ id: 1, name }, ...more] }));
    return (await send("PUT", "/shop/games/1", JSON.stringify({ home, guest })))[0];
  };
  const held = () => root.rows("SELECT home, guest, name FROM shop.games, shop.players");
  expect([await put(["Anna", "Eve"]), await held()]).toEqual([400, [[1, 2, "Ann"]]]);
  expect([await put(["Anna", "Ann"]), await held()]).toEqual([200, [[1, 1, "Anna"]]]);
  // Both places show the same team, and its new player.
  await put(["Anna", "Anna"], { name: "Bea" });
  expect((await held()).map(([, , name]) => name)).toEqual(["Anna", "Bea"]);
});

it("leaves a row bound to one that its reader may not see", async () => {
  for (const sql of [
    "CREATE TABLE shop.safes (id INT PRIMARY KEY, owner BINARY(16))",
    "CREATE TABLE shop.coins (id INT PRIMARY KEY, name TEXT, safe INT, FOREIGN KEY (safe) REFERENCES shop.safes (id))",
    "INSERT INTO shop.safes VALUES (1, REPEAT('x', 16))",
    "INSERT INTO shop.coins VALUES (1, 'penny', 1)",
    `CREATE REST VIEW /coins ON SERVICE /api SCHEMA /shop AS shop.coins @UPDATE
       { id: id, name: name, safe: shop.safes @UPDATE { id: id, owner: owner @ROWOWNERSHIP } }`,
  ]) {
    await root.execute(sql);
  }
  const { service } = await signedIn();
  const headers = { authorization: `Bearer ${service.session.accessToken}` };
  const document = await (await fetch(`${url}/shop/coins/1`, { headers })).json();
  expect(document).toMatchObject({ name: "penny", safe: null });
  const body = JSON.stringify({ ...document, name: "cent" });
  expect((await fetch(`${url}/shop/coins/1`, { method: "PUT", headers, body })).status).toBe(200);
  expect(await root.rows("SELECT name, safe FROM shop.coins")).toEqual([["cent", 1]]);
});

it("shows each user his own rows, in nested tables too", async () => {
  await root.execute("CREATE TABLE shop.lists (id INT PRIMARY KEY)");
  await root.execute(
    "CREATE TABLE shop.wishes (id INT PRIMARY KEY AUTO_INCREMENT, name TEXT, owner BINARY(16), list_id INT, FOREIGN KEY (list_id) REFERENCES shop.lists (id))",
  );
  await root.execute("INSERT INTO shop.lists VALUES (1)");
  await root.execute("INSERT INTO shop.wishes VALUES (1, 'secret', REPEAT('x', 16), 1)");
  const settings = { row_ownership_field_id: "wishes-owner" };
  const fields = await referenceTo("wishes", "lists", settings, ["id", "name", "owner"]);
  Object.assign(fields[3], { enabled: false });
  await publish("lists", {}, fields);
  const [{ id: db_object_id }] = (await run("list.db_objects", { schema_id: schemaId })).slice(-1);
  const statement = await run("get.db_object_create_statement", { db_object_id });
  expect(statement).toContain("`wishes_owner`: `owner` @ROWOWNERSHIP");
  const schema = await signedIn();
  const find = async (where?: object) =>
    JSON.stringify(await new sdk.KaloBaseObjectQuery(schema, "/lists", { where }).fetch());
  expect(await find()).toBe('[{"id":1,"wishes":[]}]');
  expect(await find({ wishes: { wishes_name: { $like: "s%" } } })).toBe("[]");
  // As the page would store it after the column has got another name.
  const stored = publish("lists", { request_path: "/all" }, fields.slice(0, -1));
  await expect(stored).rejects.toThrow("The row ownership field is gone.");
  // As it could be stored before.
  await root.execute(`UPDATE ostra_rest_service_metadata.object SET definition =
    REGEXP_REPLACE(definition, '"id": ?"wishes-owner"', '"id":"wishes-user"')`);
  await root.execute("ALTER REST SERVICE /api COMMENT 'changed'");
  await expect(find()).rejects.toThrow("of its database that is gone");
});

it("gives nobody the rows of owners that are numbers", async () => {
  await root.execute("CREATE TABLE shop.pledges (id INT PRIMARY KEY, owner BINARY(16))");
  const view = "REST VIEW /pledges ON SERVICE /api SCHEMA /shop AS shop.pledges";
  const publish = () =>
    root.execute(`CREATE OR REPLACE ${view} { id: id, owner: owner @ROWOWNERSHIP }`);
  await publish();
  await root.execute("ALTER TABLE shop.pledges MODIFY owner INT");
  await root.execute("INSERT INTO shop.pledges VALUES (1, 0)");
  const schema = await signedIn();
  const found = new sdk.KaloBaseObjectQuery(schema, "/pledges").fetch();
  await expect(found).rejects.toThrow("cannot tell whose the rows are");
  await expect(publish()).rejects.toThrow("owner cannot take the id of a user");
});

it("changes of rows with the same key those of the user who asks", async () => {
  await root.execute(`CREATE TABLE choices (owner BINARY(16), name VARCHAR(9), size DECIMAL(4,1),
    PRIMARY KEY (owner, name))`);
  await root.execute("INSERT INTO choices VALUES (REPEAT('x', 16), 'font', 2)");
  await root.execute(`CREATE REST VIEW /choices ON SERVICE /api SCHEMA /shop AS shop.choices ${all}
    { name: name @KEY, size: size, owner: owner @ROWOWNERSHIP }`);
  const schema = await signedIn();
  const view = { identifierKeys: ["name"] };
  const data = { name: "font", size: 1 };
  await new sdk.KaloBaseObjectCreate(schema, "/choices", { data }, view).fetch();
  // The first one is stored as 1, which changes nothing of the user's own row.
  for (const size of [1.04, 3]) {
    const change = { data: { name: "font", size } };
    await new sdk.KaloBaseObjectUpdate(schema, "/choices", change, view).fetch();
    const stored = await root.rows("SELECT size FROM choices ORDER BY owner = REPEAT('x', 16)");
    expect(stored.map(Number)).toEqual([Math.round(size), 2]);
  }
});

it("leaves the rows of a list to their user when he changes their order", async () => {
  for (const sql of [
    "CREATE TABLE plays (id INT PRIMARY KEY)",
    `CREATE TABLE scenes (id INT PRIMARY KEY AUTO_INCREMENT, play INT, owner BINARY(16), place INT NOT NULL,
      UNIQUE (play, owner, place), FOREIGN KEY (play) REFERENCES plays (id))`,
    "INSERT INTO plays VALUES (1)",
    "INSERT INTO scenes VALUES (1, 1, REPEAT('x', 16), 1)",
    `CREATE REST VIEW /plays ON SERVICE /api SCHEMA /shop AS shop.plays ${all}
      { id: id, scenes: shop.scenes ${all} { id: id, place: place, owner: owner @ROWOWNERSHIP } }`,
  ]) {
    await root.execute(sql);
  }
  const schema = await signedIn();
  const write = async (scenes: object[]) => {
    const change = { data: { id: 1, scenes } };
    const view = { identifierKeys: ["id"] };
    return new sdk.KaloBaseObjectUpdate(schema, "/plays", change, view).fetch();
  };
  await write([{ place: 1 }, { place: 2 }]);
  await write([
    { id: 2, place: 2 },
    { id: 3, place: 1 },
  ]);
  const sql = "SELECT id, place, owner = REPEAT('x', 16) FROM scenes ORDER BY id";
  expect(await root.rows(sql)).toEqual([
    [1, 1, 1],
    [2, 2, 0],
    [3, 1, 0],
  ]);
});

it("gives no row to another user when it comes into his list", async () => {
  const [{ id }] = await run("list.users");
  for (const sql of [
    "CREATE TABLE desks (id INT PRIMARY KEY)",
    `CREATE TABLE binders (id INT, owner BINARY(16), desk INT, PRIMARY KEY (owner, id),
      FOREIGN KEY (desk) REFERENCES desks (id))`,
    `CREATE TABLE sheets (id INT PRIMARY KEY, owner BINARY(16), binder INT,
      FOREIGN KEY (owner, binder) REFERENCES binders (owner, id))`,
    "INSERT INTO desks VALUES (1)",
    `INSERT INTO binders VALUES (1, FROM_BASE64('${id}'), 1), (2, REPEAT('x', 16), 1)`,
    `INSERT INTO sheets VALUES (1, FROM_BASE64('${id}'), 1)`,
    `CREATE REST VIEW /desks ON SERVICE /api SCHEMA /shop AS shop.desks ${all} { id: id,
      binders: shop.binders ${all} { id: id, owner: owner,
        sheets: shop.sheets ${all} { id: id, owner: owner @ROWOWNERSHIP } } }`,
  ]) {
    await root.execute(sql);
  }
  const schema = await signedIn();
  const view = { identifierKeys: ["id"] };
  const binders = [
    { id: 1, owner: id, sheets: [] },
    { id: 2, owner: Buffer.from("x".repeat(16)).toString("base64"), sheets: [{ id: 1 }] },
  ];
  const change = { data: { id: 1, binders } };
  const written = new sdk.KaloBaseObjectUpdate(schema, "/desks", change, view).fetch();
  await expect(written).rejects.toThrow("A row that is named does not exist.");
  expect(await root.rows("SELECT binder FROM sheets")).toEqual([[1]]);
});

it("lets the procedure of an object decide about each request", async () => {
  await root.execute("CREATE TABLE shop.guarded (id INT PRIMARY KEY)");
  await root.execute(
    `CREATE PROCEDURE shop.may_use(IN user BINARY(16), IN owner TEXT, IN object TEXT, IN operation TEXT, OUT allowed BOOL)
     SET allowed = user IS NOT NULL OR CONCAT_WS(' ', operation, owner, object) = 'READ shop guarded'`,
  );
  await publish("guarded", { requires_auth: false, auth_stored_procedure: "may_use" });
  const status = async (method: string, body?: string) =>
    (await send(method, "/shop/guarded", body))[0];
  expect([await status("GET"), await status("POST", '{"id":1}')]).toEqual([200, 403]);
  const schema = await signedIn();
  await new sdk.KaloBaseObjectCreate(schema, "/guarded", { data: { id: 1 } }, {}).fetch();
  await root.execute("DROP PROCEDURE shop.may_use");
  const [refused, text] = await send("GET", "/shop/guarded");
  expect([refused, text]).toEqual([403, expect.not.stringContaining("may_use")]);
});

it("refuses pages and hosts that it does not know before it does anything", async () => {
  const { port, pathname } = new URL(url);
  const status = (headers: Record<string, string>, method = "GET") =>
    new Promise((resolve) => {
      const path = `${pathname}/authentication/authApps`;
      request({ host: "127.0.0.1", port, path, method, headers }, (response) => {
        response.resume();
        resolve(response.statusCode);
      }).end();
    });
  expect(await status({ origin: "https://example.org" })).toBe(403);
  expect(await status({ host: "example.org" })).toBe(403);
  expect(await status({ origin: "https://app.localhost" })).toBe(200);
});

it("calls procedures, and runs those that take long as tasks", async () => {
  await root.execute(
    "CREATE PROCEDURE shop.twice(IN given BIGINT, OUT result BIGINT) BEGIN SET result = given * 2; SELECT given AS seen; END",
  );
  const field = (name: string, io: object) => ({
    id: name,
    name,
    enabled: true,
    db_column: { name, datatype: "bigint", ...io },
  });
  const fields = [field("given", { in: true }), field("result", { out: true })];
  const objects = [{ id: "twice", name: "Twice", kind: "PARAMETERS", position: 0, fields }];
  const routine = {
    db_object_name: "twice",
    db_object_type: "PROCEDURE",
    schema_id: schemaId,
    enabled: 1,
  };
  await run("add.db_object", { ...routine, request_path: "/twice", objects });
  const later = [{ ...objects[0], id: "later" }];
  await run("add.db_object", {
    ...routine,
    request_path: "/later",
    objects: later,
    options: { task: true },
  });
  const schema = await signedIn();
  const given = 4503599627370500n;
  const numbers = { bigIntKeys: ["result", "seen"] };
  const call = new sdk.KaloBaseObjectProcedureCall(schema, "/twice", { given }, numbers);
  expect(
    JSON.parse(
      JSON.stringify(await call.fetch(), (_, value) =>
        typeof value === "bigint" ? String(value) : value,
      ),
    ),
  ).toMatchObject({
    outParameters: { result: "9007199254741000" },
    resultSets: [{ items: [{ seen: 4503599627370500 }] }],
  });
  // As command lines send it.
  const authorization = `Bearer ${schema.service.session.accessToken}`;
  const headers = { authorization, "content-type": "application/x-www-form-urlencoded" };
  const request = { method: "POST", headers, body: '{ "given": 4 }' };
  expect((await fetch(`${url}/shop/twice`, request)).status).toBe(200);
  const { taskId } = await new sdk.KaloBaseTaskStart(schema, "/later", { given: 4 }).submit();
  const task = new sdk.KaloTask(schema, "/later", taskId, {
    refreshRate: 20,
    routineType: "PROCEDURE",
  });
  const result = await new sdk.KaloBaseTaskRun(schema, "/later", task).execute();
  expect(result).toEqual({ outParameters: { result: 8 }, resultSets: [] });
  // Whoever gets to know its id reads nothing of somebody else's task.
  expect((await fetch(`${url}/shop/later/${taskId}`)).status).toBe(404);

  await root.execute("CREATE PROCEDURE shop.doze() BEGIN DO SLEEP(600); END");
  const doze = { ...routine, db_object_name: "doze", request_path: "/doze" };
  const none = [{ ...objects[0], id: "doze", fields: [] }];
  await run("add.db_object", { ...doze, objects: none, options: { task: true } });
  const start = () => new sdk.KaloBaseTaskStart(schema, "/doze").submit();
  const started = [await start(), await start(), await start(), await start(), await start()];
  const dozing = started.map((one) => new sdk.KaloTask(schema, "/doze", one.taskId));
  const [first] = await Promise.all(dozing.map(async (one) => (await one.watch().next()).value));
  expect(first?.status).toMatch(/SCHEDULED|RUNNING/);
  await dozing[0].kill();
});

it("tells a routine who calls it, whatever clients send", async () => {
  const [{ id }] = await run("list.users");
  const place = "ON SERVICE /api SCHEMA /shop";
  for (const sql of [
    "CREATE TABLE shop.captures (id INT PRIMARY KEY, owner BINARY(16))",
    `INSERT INTO shop.captures VALUES (1, FROM_BASE64('${id}')), (2, REPEAT('x', 16)), (3, FROM_BASE64('${id}'))`,
    `CREATE PROCEDURE shop.my_captures(IN whose BINARY(16), IN least INT)
       SELECT id FROM shop.captures WHERE owner = whose AND id >= least`,
    `CREATE FUNCTION shop.my_count(whose BINARY(16)) RETURNS INT READS SQL DATA
       RETURN (SELECT COUNT(*) FROM shop.captures WHERE owner = whose)`,
    `CREATE REST PROCEDURE /my_captures ${place} AS shop.my_captures
       PARAMETERS { owner: whose @IN @ROWOWNERSHIP, since: least @IN } AUTHENTICATION NOT REQUIRED`,
    `CREATE REST FUNCTION /my_count ${place} AS shop.my_count PARAMETERS { owner: whose @ROWOWNERSHIP }`,
  ]) {
    await root.execute(sql);
  }
  const { service } = await signedIn();
  const headers = { authorization: `Bearer ${service.session.accessToken}` };
  const call = async (path: string, body: object, more = {}) => {
    const request = { method: "POST", body: JSON.stringify(body), ...more };
    return (await fetch(`${url}/shop/${path}`, request)).text();
  };
  expect(await call("my_captures", { since: 2 }, { headers })).toContain('"items":[{"id":3}]');
  expect(await call("my_count", {}, { headers })).toBe('{"result":2}');
  const other = { since: 2, owner: Buffer.from("x".repeat(16)).toString("base64") };
  expect(await call("my_captures", other, { headers })).toContain('"items":[{"id":3}]');
  expect(await call("my_captures", { since: 1 })).toContain("Sign in first");
  await root.execute("DROP PROCEDURE shop.my_captures");
  await root.execute(
    "CREATE PROCEDURE shop.my_captures(IN least INT) SELECT id FROM shop.captures",
  );
  expect(await call("my_captures", { since: 1 }, { headers })).toContain("that is gone");

  await root.execute("CREATE PROCEDURE shop.who(OUT whose BINARY(16)) SET whose = NULL");
  const out = `CREATE REST PROCEDURE /who ${place} AS shop.who PARAMETERS { w: whose @ROWOWNERSHIP }`;
  await expect(root.execute(out)).rejects.toThrow("whose cannot take the id of a user");
  const field = { id: "whose", name: "whose", enabled: true, db_column: { name: "whose" } };
  const result = { kind: "RESULT", name: "R", row_ownership_field_id: "whose", fields: [field] };
  const form = { db_object_name: "who", db_object_type: "PROCEDURE", schema_id: schemaId };
  const marked = run("add.db_object", { ...form, request_path: "/marked", objects: [result] });
  await expect(marked).rejects.toThrow("only a parameter can be the row ownership field");
});

it("stops what nobody waits for, and leaves nothing of one call to the next", async () => {
  await root.execute("CREATE PROCEDURE shop.sleep_long() BEGIN DO SLEEP(600); END");
  await root.execute("CREATE PROCEDURE shop.keep() BEGIN SELECT @kept AS was; SET @kept = 1; END");
  for (const name of ["sleep_long", "keep"]) {
    await root.execute(
      `CREATE REST PROCEDURE /${name} ON SERVICE /api SCHEMA /shop AS shop.${name} AUTHENTICATION NOT REQUIRED`,
    );
  }
  const sleeping = async () =>
    (await root.rows("SHOW PROCESSLIST")).filter((row) => String(row).includes("`sleep_long`"));
  const leaving = new AbortController();
  const request = { method: "POST", signal: leaving.signal };
  const calls = Array.from({ length: 4 }, () => fetch(`${url}/shop/sleep_long`, request));
  const given = Promise.allSettled(calls);
  await expect.poll(async () => (await sleeping()).length).toBe(4);
  // Whoever loses his session may try again.
  await root.execute(`KILL ${(await sleeping())[0][0]}`);
  expect((await Promise.race(calls)).status).toBe(503);
  leaving.abort();
  await given;
  for (let call = 0; call < 5; call++) {
    expect((await send("POST", "/shop/keep"))[1]).toContain('"was":null');
  }
});

const monaco = "../../../../../node_modules/monaco-editor/esm/vs/languages/features/typescript/lib";

/** Most projects have an older compiler than this one. The page's editor brings it along. */
async function problemsForOthers(program: string): Promise<string[]> {
  const { typescript: ts } = await import(/* @vite-ignore */ `${monaco}/typescriptServices.js`);
  const { libFileMap } = await import(/* @vite-ignore */ `${monaco}/lib.js`);
  const textOf = (name: string): string | undefined =>
    libFileMap[basename(name)] ?? (existsSync(name) ? readFileSync(name, "utf8") : undefined);
  const options = {
    strict: true,
    noEmit: true,
    skipLibCheck: true,
    target: 99,
    module: 99,
    moduleResolution: 100,
  };
  const host = {
    getSourceFile: (name: string, target: number) =>
      textOf(name) && ts.createSourceFile(name, textOf(name), target),
    getDefaultLibFileName: () => "/lib.esnext.full.d.ts",
    getCurrentDirectory: () => "/",
    getCanonicalFileName: (name: string) => name,
    useCaseSensitiveFileNames: () => true,
    getNewLine: () => "\n",
    fileExists: (name: string) => textOf(name) !== undefined,
    readFile: textOf,
    writeFile: () => {},
  };
  const found = ts.getPreEmitDiagnostics(ts.createProgram([program], options, host));
  return found.map(({ messageText }: { messageText: string | object }) =>
    ts.flattenDiagnosticMessageText(messageText, "\n"),
  );
}

it("offers code with a class for each published table", async () => {
  // What stands in the path belongs neither to the code nor to the address around it.
  await root.execute(`CREATE REST VIEW \`/odd */ 50%20 "#1"?\` ON SERVICE /api SCHEMA /shop
    AS shop.authors CLASS Odd @UPDATE { id: id, name: name } AUTHENTICATION NOT REQUIRED`);
  const { id: service_id } = (await run("list.services"))[0];
  const app = "kalo-base-app.tsx";
  const options = { service_id, sdk_language: "TypeScript", add_app_base_class: app };
  const directory = join(folder, "export");
  await run("dump.sdk_service_files", { directory, options });
  const program = join(directory, "program.ts");
  writeFileSync(
    program,
    `import { ApiService } from "./Api.js";
     const { authors, sums } = new ApiService().shop;
     const author = await authors.findFirst({ select: { name: true, books: { title: true } } });
     export const changed = (await author?.update())?.name;
     export const created = () => authors.create({ data: { books: [{ title: "Three" }] } });
     export const data = () => sums.findUnique({ where: { id: 1 }, select: { data: true } });`,
  );
  writeFileSync(join(directory, "package.json"), '{ "type": "module" }');
  symlinkSync(resolve("node_modules"), join(directory, "node_modules"));
  // As strict as the compiler makes new projects.
  const compiler =
    "--strict --noEmit --target esnext --module nodenext --verbatimModuleSyntax --isolatedModules --noUncheckedIndexedAccess --exactOptionalPropertyTypes --noUnusedLocals --jsx react-jsx --skipLibCheck";
  const { stdout } = spawnSync(
    "npx",
    [
      "--no-install",
      "tsc",
      "--ignoreConfig",
      ...compiler.split(" "),
      program,
      join(directory, app),
    ],
    { encoding: "utf8" },
  );
  expect(stdout).toBe("");
  expect(await problemsForOthers(program)).toEqual([]);
  const { ApiService } = await import(/* @vite-ignore */ join(directory, "Api.ts"));
  const service = new ApiService();
  await service.authenticate({ app: "KALO", username: "eve", password: "Käse 7" });
  const { authors } = service.shop;
  const created = await authors.createMany({ data: [{ name: "Cid" }, { name: "Dan" }] });
  expect(await authors.findUnique({ where: { id: created[0].id } })).toMatchObject({ name: "Cid" });
  const odd = await service.shop.odd50201.findFirst({ where: { name: "Cid" } });
  expect((await odd.update()).name).toBe("Cid");
  const page = await authors.find({ orderBy: { name: "ASC" }, take: 1 });
  expect([page[0].name, (await page.next())[0].name]).toEqual(["Anna", "Cid"]);
  await expect(authors.findUniqueOrThrow({ where: { id: 99 } })).rejects.toThrow(
    "Document not found.",
  );
  expect(await run("get.sdk_options", { directory })).toMatchObject({ service_url: url });

  // For Swift, only the classes of the service are there.
  const swift = { directory, options: { service_id, sdk_language: "Swift" } };
  expect(await run("dump.sdk_service_files", swift)).toMatchObject({
    missing_module: "KaloBaseClasses",
  });
  const code = readFileSync(join(directory, "Api.swift"), "utf8");
  expect(code).toMatch(/class AuthorsDatabaseObject\b/);
  expect(code).not.toMatch(/\$\{|--- \w+(?:Start|End)|undefined/);
});

it("offers code for Python that needs nothing else", async () => {
  await root.execute(`CREATE TABLE shop.prices
    (code VARCHAR(9), size INT, price DECIMAL(30,10), data JSON, sold BOOL DEFAULT TRUE, PRIMARY KEY (code, size, sold))`);
  const data = "[0.12345678901234567890]";
  await root.execute(
    `INSERT INTO shop.prices VALUES ('a/b,c', 1, 12345678901234567890.5, '${data}', TRUE)`,
  );
  // Braces would be code in some of Python's texts.
  await root.execute(`CREATE REST VIEW \`/prices {1/0}?\` ON SERVICE /api SCHEMA /shop
    AS shop.prices CLASS Prices @INSERT @UPDATE @DELETE`);
  const { id: service_id } = (await run("list.services"))[0];
  const directory = join(folder, "python");
  await run("dump.sdk_service_files", {
    directory,
    options: { service_id, sdk_language: "Python" },
  });
  const program = `
import asyncio
from Api import ApiService

async def main():
    service = ApiService()
    # The first session can take long on a busy machine.
    service.default_timeout = 100
    await service.authenticate("KALO", "eve", "Käse 7")
    prices = service.shop.prices10
    price = await prices.find_first_or_throw(where={"data": {"not": None}})
    price["price"] *= 2
    await prices.update(price)
    await prices.create_many([{"code": "d", "size": size, "price": 1} for size in range(3)])
    page = await prices.find(where={"data": None}, order_by={"size": "DESC"}, take=2)
    print([one["size"] for one in [*page, *await page.next()]])
    print(await prices.delete({"code": "d", "size": 0}), await prices.delete_many({"code": "d"}))

asyncio.run(main())
`;
  const done = spawnSync("python3", ["-c", program], { cwd: directory, encoding: "utf8" });
  expect(done.stderr).toBe("");
  expect(done.stdout).toBe("[2, 1, 0]\nTrue 2\n");
  const kept = await root.rows("SELECT CAST(price AS CHAR), CAST(data AS CHAR) FROM shop.prices");
  expect(kept).toEqual([["24691357802469135781.0000000000", data]]);
});

it("serves the files of a folder, without the ignored ones", async () => {
  const { id: service_id } = (await run("list.services"))[0];
  const files = { "index.html": "<p>Hello</p>", "a/data.json": "[1]", ".git/config": "secret" };
  const content_dir = join(folder, ".site");
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(content_dir, name)), { recursive: true });
    writeFileSync(join(content_dir, name), text);
  }
  const seen: unknown[] = [];
  const set = { content_dir, service_id, request_path: "/site", enabled: 1 };
  await root.run(
    "kalo.add.content_set",
    { ...set, ignore_list: "*node_modules/*, */.*" },
    { onData: (data) => seen.push(data) },
  );
  expect(seen.at(-1)).toEqual({ number_of_files_uploaded: 2 });
  const get = async (path: string) => {
    const response = await fetch(`${url}/site${path}`);
    return [response.status, response.headers.get("content-type"), await response.text()];
  };
  expect(await get("/")).toEqual([200, "text/html; charset=utf-8", "<p>Hello</p>"]);
  // From here the page would look for its files beside the folder.
  expect((await fetch(`${url}/site?a=%26`)).url).toBe(`${url}/site/?a=%26`);
  expect((await get("/a/data.json"))[2]).toBe("[1]");
  expect((await get("/.git/config"))[0]).toBe(404);
  expect((await fetch(`${url}/site/`, { method: "HEAD" })).status).toBe(200);
  // One path begins like the other.
  await run("add.content_set", { ...set, request_path: "/site 2" });
  expect((await get("%202/a/data.json"))[2]).toBe("[1]");
});

it("answers a picture as such, and a login with the page that was set for it", async () => {
  await root.execute("CREATE TABLE shop.shots (id INT PRIMARY KEY, album BINARY(2), photo BLOB)");
  await root.execute(
    "INSERT INTO shop.shots VALUES (1, 'ab', x'89504E470D0A1A0AFF'), (2, 'ab', '<script>')",
  );
  await root.execute(`CREATE REST VIEW /shots ON SERVICE /api SCHEMA /shop AS shop.shots
    FORMAT MEDIA MEDIA TYPE AUTODETECT AUTHENTICATION NOT REQUIRED`);
  const get = async (path: string) => {
    const answer = await fetch(`${url}${path}`);
    const content = Buffer.from(await answer.arrayBuffer()).toString("latin1");
    return [answer.headers.get("Content-Type"), content];
  };
  expect(await get("/shop/shots/1")).toEqual(["image/png", "\x89PNG\r\n\x1a\n\xff"]);
  expect(await get("/shop/shots/2")).toEqual(["application/octet-stream", "<script>"]);

  const content = (written: string) =>
    root.execute(`ALTER REST SERVICE /api AUTHENTICATION PAGE CONTENT ${written}`);
  await content('"<p>Done"');
  expect((await get("/authentication/completed"))[1]).toBe("<p>Done");
  await content("DEFAULT");
  expect((await get("/authentication/completed"))[1]).toContain("Login completed.");
});

it("serves files outside of its services, and the index that was named", async () => {
  const options = {
    directoryIndexDirective: ["start.html", "index.html"],
    defaultStaticContent: { "robots.txt": "Disallow: /" },
    defaultRedirects: { "index.html": "/api/site/a/data.json", "secret.json": "/api/shop/notes" },
  };
  await run("configure", { enable_kalo: true, options });
  const get = async (path: string) => (await fetch(new URL(path, url))).text();
  expect(await get("/robots.txt")).toBe("Disallow: /");
  expect([await get("/"), await get("/index.html")]).toEqual(["[1]", "[1]"]);
  expect(await get("/api/site/")).toBe("<p>Hello</p>");
  expect(await get("/secret.json")).toContain("Sign in first.");
  expect(await get("/none")).toContain("nothing at this address");
});

it("signs users of web apps in with a form, and sends the token to known addresses alone", async () => {
  const submit = (password: string, target: string, username = "eve") =>
    fetch(
      `${url}/authentication/login?app=KALO&onCompletionRedirect=${encodeURIComponent(target)}`,
      {
        method: "POST",
        redirect: "manual",
        body: new URLSearchParams({ username, password }),
      },
    );
  const back = "http://localhost:3000/app?authApp=KALO";
  expect((await submit("Käse 7", back)).status).toBe(403);
  const [{ id: service_id }] = await run("list.services");
  const value = { auth_completed_url: "http://localhost:3000/" };
  await run("update.service", { service_id, value });
  const right = await submit("Käse 7", back);
  const location = new URL(right.headers.get("location") ?? "");
  const accessToken = location.searchParams.get("accessToken") ?? "";
  expect([right.status, location.origin]).toEqual([303, "http://localhost:3000"]);
  const status = await fetch(`${url}/authentication/status`, {
    headers: { authorization: `Bearer ${accessToken}` },
  });
  expect(await status.json()).toMatchObject({ status: "authorized" });
  const wrong = await submit("Käse 8", back);
  expect([wrong.status, await wrong.text()]).toEqual([401, expect.stringContaining("is wrong.")]);
  const odd = await submit("", back, '"><b>');
  expect(await odd.text()).toContain('value="&quot;>&lt;b>"');
  expect((await submit("Käse 7", "https://example.org/")).status).toBe(403);

  // Programs without the code for a proof send the password, too.
  const signIn = async (password: string) => {
    const body = JSON.stringify({ authApp: "KALO", username: "eve", password });
    return (await fetch(`${url}/authentication/login`, { method: "POST", body })).json();
  };
  expect(await signIn("Käse 7")).toEqual({ accessToken: expect.any(String) });
  expect(await signIn("Käse 8")).toMatchObject({ status: 401 });

  // Nobody types a password in vain.
  const cloud = { app_name: "Cloud", auth_vendor_id: "MgAAAAAAAAAAAAAAAAAAAA==", service_id };
  await run("add.authentication_app", cloud);
  const page = await fetch(`${url}/authentication/login?app=Cloud`);
  expect(await page.text()).toContain("leaves the login to Nimbra OAuth2");
});

it("lets nobody try more passwords than the configuration allows", async () => {
  const throttling = { perAccount: { maximumAttemptsPerMinute: 3 } };
  await run("configure", { enable_kalo: true, options: { authentication: { throttling } } });
  const statuses = [];
  for (const password of ["a", "b", "c", "d", "Käse 7"]) {
    const service = new sdk.KaloBaseService(url);
    const answer = await service.authenticate({ app: "KALO", username: "eve", password });
    statuses.push(answer.errorCode);
  }
  expect(statuses).toEqual([401, 401, 401, 429, 429]);
});
