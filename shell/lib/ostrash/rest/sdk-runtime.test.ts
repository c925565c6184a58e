import { execFileSync } from "node:child_process";
import { createHash, createHmac, pbkdf2Sync, randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { readJson } from "../../../../protocol/exact-json";
import { mappedColumn } from "./http/mapping";
import { sdkRuntime } from "./sdk-runtime";
import { allColumns, longNumbers } from "./sdk-types";

type Sdk = typeof import("../plugins/kalo_plugin/sdk/typescript/service") &
  typeof import("../plugins/kalo_plugin/sdk/typescript/exact-json") &
  typeof import("../plugins/kalo_plugin/sdk/typescript/operations") &
  typeof import("../plugins/kalo_plugin/sdk/typescript/tasks");

interface Seen {
  method?: string;
  url: string;
  body?: unknown;
  token?: string;
}

let sdk: Sdk;
let server: Server;
let address: string;
/** What the service has been asked, and what it answers next. */
let seen: Seen[];
let answers: Array<(request: Seen) => { status?: number; text: string }>;

const folder = mkdtempSync(join(tmpdir(), "sdk-"));

beforeAll(async () => {
  const file = join(folder, "KaloBaseClasses.ts");
  writeFileSync(file, sdkRuntime("export"));
  sdk = (await import(/* @vite-ignore */ file)) as Sdk;
  server = createServer(async (request, response) => {
    const text = await textOf(request);
    const asked: Seen = {
      method: request.method,
      url: decodeURIComponent((request.url ?? "").replaceAll("+", " ")),
      ...(text && { body: readJson(text) }),
      ...(request.headers.authorization && { token: request.headers.authorization }),
    };
    seen.push(asked);
    const answer = answers.shift()?.(asked) ?? { status: 500, text: "" };
    response.writeHead(answer.status ?? 200).end(answer.text);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/shop`;
});

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

beforeEach(() => {
  seen = [];
  answers = [];
});

async function textOf(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const part of request) text += part;
  return text;
}

const reply = (value: unknown, status?: number) => () => ({ status, text: JSON.stringify(value) });

test("an exported SDK compiles on its own", () => {
  const file = join(folder, "KaloBaseClasses.ts");
  const options = "--strict --noEmit --target es2022 --module esnext --lib es2023,dom,dom.iterable";
  execFileSync("npx", ["--no-install", "tsc", "--ignoreConfig", ...options.split(" "), file]);
});

test.each([
  ["http://127.0.0.1", (server: string) => server.replace("http://127.0.0.1", "")],
  ["http://localhost", (server: string) => server.replace("http://", "@")],
  ["http:", (server: string) => server.replace("http:", "")],
])("a password for %s goes to no other server, whatever the path says", async (url, pathTo) => {
  const service = new sdk.KaloBaseService(url, pathTo(address));
  const login = { app: "KALO", username: "eve", password: "secret", vendor: "0x31" };
  expect((await service.authenticate(login)).errorMessage).toContain("is no path of");
  expect(seen).toEqual([]);
});

test("a password is proved to the service without travelling", async () => {
  const salt = randomBytes(16);
  const iterations = 4096;
  let message = "";
  answers.push(
    reply([{ name: "Shop", vendorId: sdk.KaloAuthenticate.kaloVendorId }]),
    ({ body }) => {
      const { nonce, user } = body as { nonce: string; user: string };
      const whole = `${nonce}server`;
      message = `n=${user},r=${nonce},r=${whole},s=${salt.toString("base64")},i=${iterations},r=${whole}`;
      return { text: JSON.stringify({ nonce: whole, iterations, salt: [...salt] }) };
    },
    ({ body }) => {
      const salted = pbkdf2Sync("Käse 7", salt, iterations, 32, "sha256");
      const clientKey = createHmac("sha256", salted).update("Client Key").digest();
      const storedKey = createHash("sha256").update(clientKey).digest();
      const signature = createHmac("sha256", storedKey).update(message).digest();
      const proof = clientKey.map((byte, index) => byte ^ signature[index]);
      const isRight =
        String((body as { clientProof: number[] }).clientProof) === String([...proof]);
      return { status: isRight ? 200 : 401, text: JSON.stringify({ accessToken: "t1" }) };
    },
    reply({ status: "authorized" }),
  );
  const service = new sdk.KaloBaseService(address);
  const login = { app: "Shop", username: "eve", password: "Käse 7" };
  expect(await service.authenticate(login)).toEqual({ authApp: "Shop", jwt: "t1" });
  expect(await service.session.getAuthenticationStatus()).toEqual({ status: "authorized" });
  expect(seen[3].token).toBe("Bearer t1");
  expect(JSON.stringify(seen)).not.toContain("Käse");

  answers.push(reply({ nonce: "of somebody else", iterations, salt: [...salt] }));
  const vendor = sdk.KaloAuthenticate.kaloVendorId;
  await expect(service.authenticate({ ...login, vendor })).rejects.toThrow("somebody else");
});

test("a plain login tells why it was refused", async () => {
  const { session } = new sdk.KaloBaseService(address);
  const login = { username: "eve", password: "x", authApp: "Server" };
  answers.push(reply({}, 401), reply({}, 503), reply({}));
  const refusals = [];
  while (answers.length > 0) refusals.push(await session.verifyCredentials(login));
  expect(refusals.map(({ errorCode, errorMessage }) => [errorCode, errorMessage])).toEqual([
    [401, "The sign in failed. Please check your username and password."],
    [503, "The sign in failed. Error code: 503"],
    [401, "Authentication failed. The authentication app is of a different vendor."],
  ]);
});

test.each([
  ["a long whole number", '{"id":9007199254740993}', { id: 9007199254740993n }],
  ["one that a number holds", '{"id":-9007199254740991}', { id: -9007199254740991 }],
  ["at any depth", '{"a":[{"id" : 12345678901234567890}]}', { a: [{ id: 12345678901234567890n }] }],
  ["a price", '{"price":-12.50}', { price: -12.5 }],
  ["a long price", '{"price":-12345678901234567.80}', { price: "-12345678901234567.8" }],
  [
    "digits within a text",
    '{"name":"\\"id\\":12345678901234567890"}',
    { name: '"id":12345678901234567890' },
  ],
  [
    "lists of single values",
    '{"id":[9007199254740993,1,null],"price":[12345678901234567.25]}',
    { id: [9007199254740993n, 1, null], price: ["12345678901234567.25"] },
  ],
])("reads %s exactly", (_, text, value) => {
  expect(sdk.KaloJSON.parse(text, { bigIntKeys: ["id"], fixedPointKeys: ["price"] })).toEqual(
    value,
  );
});

test("the numbers within a JSON column are stored again with all their digits", () => {
  const stored =
    '{"id":9007199254740993,"j":{"x":12345678901234567890,"list":[-9007199254740993,1.0]}}';
  const read = () => sdk.KaloJSON.parse(stored, { bigIntKeys: ["id"] }) as { j: { x: number } };
  expect(sdk.bodyText({ ...read(), more: 2 })).toBe(
    stored.replace("9007199254740993", '"$&"').replace(/}$/, ',"more":2}'),
  );
  const changed = read();
  changed.j.x = 5;
  expect(sdk.bodyText(changed.j)).toBe('{"x":5,"list":[-9007199254740993,1.0]}');
});

test("a list reduced to one value is read as what its values are", () => {
  const column = (name: string, datatype: string) =>
    mappedColumn({ name, db_column: { datatype } });
  const around = {
    schema: "lab",
    table: "t",
    allows: { insert: false, update: false, delete: false },
  };
  const tags = { ...around, columns: [column("tag", "bigint")], references: [] };
  const reference = { isList: true, isUnique: false, isMerged: false, keys: [], reducedTo: "tag" };
  const table = { ...around, columns: [column("sum", "decimal(9,2)")] };
  const references = [{ ...reference, name: "tags", table: tags }];
  expect(longNumbers(allColumns({ ...table, references }))).toEqual({
    bigInt: ["tags"],
    fixedPoint: ["sum"],
  });
});

test("documents are found, changed and deleted by their own fields", async () => {
  const view = { identifierKeys: ["id"], bigIntKeys: ["id"] };
  const service = new sdk.KaloBaseService(address);
  const schema = new sdk.KaloBaseSchema(service, "/sales");
  const document = { id: 7, name: "Ann", links: [], _metadata: { etag: "E1", gtid: "g1" } };
  const page = { items: [document], limit: 1, offset: 4, hasMore: false, count: 1, links: [] };
  answers.push(reply(page), reply({ ...document, name: null }), reply({ itemsDeleted: 1 }));
  const where = { name: { not: null }, city: null };
  const options = { where, orderBy: { name: "ASC" }, select: { photo: false }, skip: 4, take: 1 };
  const query = new sdk.KaloBaseObjectQuery<{ id: number; name: string | null }>(
    schema,
    "/people",
    options,
    view,
  );
  const found = await query.fetchOne();
  expect({ ...found }).toEqual({ id: 7, name: "Ann" });
  expect(() => Object.assign(found ?? {}, { id: 8 })).toThrow(
    'The "id" property cannot be changed.',
  );
  Object.assign(found ?? {}, { name: null });
  const updated = await found?.update?.();
  expect(service.session.gtid).toBe("g1");
  expect(await updated?.delete?.()).toBe(true);

  expect(seen).toEqual([
    {
      method: "GET",
      url: '/shop/sales/people?q={"name":{"$notnull":null},"city":{"$null":null},"$orderby":{"name":"ASC"}}&f=!photo&limit=1&offset=4',
    },
    {
      method: "PUT",
      url: "/shop/sales/people/7",
      body: { id: 7, name: { $null: null }, _metadata: { etag: "E1", gtid: "g1" } },
    },
    { method: "DELETE", url: '/shop/sales/people?q={"id":7}' },
  ]);
  expect(where).toEqual({ name: { not: null }, city: null });
});

test("a forgotten value deletes nothing", async () => {
  const schema = new sdk.KaloBaseSchema(new sdk.KaloBaseService(address), "/sales");
  for (const where of [{}, { id: undefined }, { id: 1, name: { $eq: undefined } }]) {
    const wish = new sdk.KaloBaseObjectDelete(schema, "/people", { where });
    await expect(wish.fetch()).rejects.toThrow("The filter is empty or lacks a value.");
  }
  expect(seen).toEqual([]);
});

test("a cursor moves on with each page, within what else is wanted", async () => {
  const schema = new sdk.KaloBaseSchema(new sdk.KaloBaseService(address), "/sales");
  const items = [{ id: 5 }, { id: 9, year: 4 }];
  answers.push(reply({ items, hasMore: true, limit: 2, offset: 0 }), reply({ items: [] }));
  const find = (options?: object) =>
    sdk.findPage<{ id: number }, object>(schema, "/people", options, {}, find);
  const where = { id: { $lt: 20 } };
  const page = await find({ where, cursor: { id: 3, year: 1 }, select: ["name"], take: 2 });
  if (page.hasMore) expect(await page.next()).toHaveLength(0);
  const filters = [
    [3, 1],
    [9, 4],
  ].map(
    ([id, year]) =>
      `{"id":[{"$lt":20},{"$gt":${id}}],"year":{"$gt":${year}},"$orderby":{"id":"ASC","year":"ASC"}}`,
  );
  expect(seen.map(({ url }) => url)).toEqual(
    filters.map((filter) => `/shop/sales/people?q=${filter}&f=name,id,year&limit=2`),
  );
});

test("a task that takes too long is killed", async () => {
  const schema = new sdk.KaloBaseSchema(new sdk.KaloBaseService(address), "/sales");
  const running = reply({ status: "RUNNING", data: 1, message: "", progress: 5 });
  const options = { refreshRate: 5, routineType: "PROCEDURE" as const };
  const late = new sdk.KaloTask(schema, "/close", "t7", { ...options, timeout: 0 });
  answers.push(running, running, reply({}));
  await expect(new sdk.KaloBaseTaskRun(schema, "/close", late).execute()).rejects.toThrow(
    "The timeout of 0 ms has been exceeded.",
  );
  expect(seen.at(-1)).toEqual({ method: "DELETE", url: "/shop/sales/close/t7" });

  answers = [reply({ status: "COMPLETED", data: { total: 3 } })];
  const task = new sdk.KaloTask(schema, "/close", "t8", options);
  const result = await new sdk.KaloBaseTaskRun(schema, "/close", task).execute();
  expect(result).toEqual({ outParameters: { total: 3 }, resultSets: [] });
});
