import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { isRecord } from "../../arguments";
import type { BackendClient, TestConnection } from "../../testing";
import {
  type Document,
  differences,
  documents,
  isWhole,
  matches,
  trespasses,
} from "../testing/mapping-model";
import { Random } from "../testing/random";
import {
  allMappings,
  asStated,
  formObject,
  type Mapping,
  randomMapping,
  statementText,
} from "../testing/random-mapping";
import { idOf, RandomRequests } from "../testing/random-requests";
import { holdsUsers, RandomTables, type Row, type Rows } from "../testing/random-tables";
import { startShopService } from "../testing/shop-service";
import { type Answered, addUsers, Visitor } from "../testing/visitor";

const random = new Random();
let tables: RandomTables;
let requests: RandomRequests;
/** What the tables hold, whoever may see it. */
let rows: Rows;
/** What has happened, for whoever has to find out why a test fails. */
let steps: string[] = [];

let backend: BackendClient;
let root: TestConnection;
let url: string;
let serviceId: string;
let schemaId: string;
const names = ["ann", "bob"];
let ids: string[];

interface Person {
  visitor: Visitor;
  /** None for the public. */
  id?: string;
}

interface Published {
  path: string;
  mapping: Mapping;
  needsLogin: boolean;
}

beforeAll(async () => {
  ({ backend, root, schemaId, serviceId, url } = await startShopService());
  ids = await addUsers(root, serviceId, names);
  tables = new RandomTables(root, random, ids);
  requests = new RandomRequests(random, tables);
});
afterAll(() => backend.close());

async function peopleAt(service: string): Promise<Person[]> {
  const users = names.map(async (name, index) => ({
    visitor: await Visitor.signIn(service, name),
    id: ids[index],
  }));
  return [...(await Promise.all(users)), { visitor: new Visitor(service) }];
}

/** By a statement, or by the commands of the form. */
async function publish(path: string): Promise<Published> {
  const mapping = randomMapping(tables, random, random.pick(tables.all));
  const needsLogin = random.once(3);
  const view = `${path} ON SERVICE /api SCHEMA /shop AS ${statementText(mapping)}
    AUTHENTICATION ${needsLogin ? "" : "NOT "}REQUIRED`;
  if (random.once(2)) {
    steps.push(`CREATE OR REPLACE REST VIEW ${view}`);
    await root.execute(`CREATE OR REPLACE REST VIEW ${view}`);
    return { path, mapping: asStated(mapping), needsLogin };
  }
  steps.push(`form: ${view}`);
  const place = (table: string) => ({
    schema_name: "shop",
    db_object_name: table.replace("shop.", ""),
  });
  const object = await formObject(mapping, (table) =>
    root.run("kalo.get.table_columns_with_references", place(table)),
  );
  const { db_object_name } = place(mapping.table.name);
  const form = { request_path: path, enabled: 1, requires_auth: needsLogin, objects: [object] };
  const type = "TABLE";
  const all: Row[] = await root.run("kalo.list.db_objects", { schema_id: schemaId });
  const held = all.find((one) => one.request_path === path);
  if (held) {
    const value = { ...form, db_schema_id: schemaId, name: db_object_name, object_type: type };
    await root.run("kalo.update.db_object", { db_object_id: held.id, value });
  } else {
    const record = { ...form, schema_id: schemaId, db_object_name, db_object_type: type };
    await root.run("kalo.add.db_object", record);
  }
  return { path, mapping, needsLogin };
}

/** Whether somebody gets anything but a refusal. */
const isOpen = ({ mapping, needsLogin }: Published, { id }: Person) =>
  isWhole(mapping) &&
  (id !== undefined || !(needsLogin || allMappings(mapping).some(({ owner }) => owner)));

const visible = (one: Published, person: Person) =>
  isOpen(one, person) ? documents(one.mapping, rows, person.id) : [];

const text = (value: unknown) => JSON.stringify(value);

/** Lists have no order where clients see no key. */
function canonical(value: unknown): unknown {
  if (Array.isArray(value)) {
    return value.map(canonical).toSorted((one, other) => (text(one) < text(other) ? -1 : 1));
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, canonical(one)]));
}

const withoutAdded = ({ _metadata, links, ...document }: Document) => document;

/** Sends a request, and looks for what nobody should get in its answer, also in that of an error. */
async function ask(
  one: Published,
  person: Person,
  [method, address, body]: [method: string, address: string, body?: Document],
): Promise<Answered> {
  steps.push(`${person.id ?? "public"} ${method} ${decodeURIComponent(address)} ${text(body)}`);
  const secrets = new Set(text([rows, tables.all.map(({ name }) => name)]).match(/\d{9}/g));
  const known = [visible(one, person), address, body];
  const answer = await person.visitor.ask(method, `/shop${one.path}${address}`, body);
  steps.push(`${answer.status} ${answer.text}`);
  if (method !== "GET") rows = await tables.rows();
  const shown = allMappings(one.mapping).map(({ fields, table }) => [table.name, fields]);
  for (const value of text([known, visible(one, person), shown]).match(/\d{9}/g) ?? []) {
    secrets.delete(value);
  }
  const found = answer.text.replaceAll(/"etag":"\w+"/g, "").match(/\d{9}/g) ?? [];
  expect(found.filter((value) => secrets.has(value))).toEqual([]);
  return answer;
}

async function read(one: Published, person: Person): Promise<void> {
  const { fields, table } = one.mapping;
  const isFiltered = !random.once(3);
  const [filter, isOffered] = isFiltered ? requests.filter(one.mapping, rows) : [{}, true];
  // Texts of ids have another order than their bytes.
  const sortable = table.columns.filter((column) => !holdsUsers(column));
  const column = random.once(3) ? random.pick(sortable).name : undefined;
  const sorted = fields.find((field) => field.column === column);
  const isDown = random.once(2);
  if (column) filter.$orderby = { [sorted?.name ?? column]: isDown ? "DESC" : "ASC" };
  const address = `?limit=100&q=${encodeURIComponent(text(filter))}`;
  const { status, text: answer } = await ask(one, person, ["GET", address]);
  const isRight = isOpen(one, person) && isOffered && (!column || sorted?.canSort);
  expect(status === 200).toBe(Boolean(isRight));
  if (!isRight) return;
  const items: Document[] = JSON.parse(answer).items.map(withoutAdded);
  const expected = visible(one, person).filter((document) => matches(document, filter));
  expect(canonical(items)).toEqual(canonical(expected));
  const key = sorted?.name ?? idOf(one.mapping);
  if (!key) return;
  const values = items.map((document) => (document[key] ?? "") as string | number);
  const inOrder = values.toSorted((a, b) => (a < b ? -1 : a > b ? 1 : 0));
  expect(values).toEqual(sorted && isDown ? inOrder.reverse() : inOrder);
}

async function write(one: Published, person: Person): Promise<void> {
  const { mapping } = one;
  const before = rows;
  const own = visible(one, person);
  const document = own.length > 0 ? structuredClone(random.pick(own)) : {};
  const id = idOf(mapping);
  // Also of rows that somebody else has.
  const key = random.pick([
    id && document[id],
    id && document[id],
    rows[mapping.table.name][0]?.id,
  ]);
  const isMeant = id !== undefined && document[id] === key;
  const changes: Record<string, () => Promise<Answered>> = {
    edit: async () => {
      const edit = requests.edit(mapping, document);
      const answer = await ask(one, person, ["PUT", `/${key}`, document]);
      if (!edit || !isOpen(one, person)) return answer;
      const isAllowed = edit.isAllowed && isMeant;
      expect(differences(before, rows)).toEqual(isAllowed ? [[edit.from, edit.to]] : []);
      return answer;
    },
    put: () => ask(one, person, ["PUT", `/${key}`, requests.spoil(mapping, document, rows)]),
    post: () => {
      if (id && random.once(2)) delete document[id];
      return ask(one, person, ["POST", "", requests.spoil(mapping, document, rows)]);
    },
    delete: () => ask(one, person, ["DELETE", `/${key}`]),
    deleteSome: async () => {
      const [filter, isOffered] = requests.filter(mapping, rows);
      const address = `?q=${encodeURIComponent(text(filter))}`;
      const answer = await ask(one, person, ["DELETE", address]);
      if (answer.status !== 200) return answer;
      const count = own.filter((row) => matches(row, filter)).length;
      expect([isOffered, answer.text]).toEqual([true, text({ itemsDeleted: count })]);
      return answer;
    },
  };
  const kind = random.pick(["edit", "edit", "put", "put", "post", "delete", "deleteSome"]);
  const answer = await changes[kind]();
  const isDone = isOpen(one, person) && answer.status === 200;
  expect(isDone ? trespasses(mapping, before, rows, person.id) : differences(before, rows)).toEqual(
    [],
  );
  if (!isDone || !id || kind.startsWith("delete")) return;
  const shown = withoutAdded(JSON.parse(answer.text));
  const expected = visible(one, person).find((row) => row[id] === shown[id]);
  expect(canonical(shown)).toEqual(canonical(expected));
}

/** A copy of the service, made from its text or as projects are, gives away as little. */
async function copy(all: Published[]): Promise<void> {
  // Where something is gone, a text can be refused, or lead to tables by other columns.
  if (!all.every(({ mapping }) => isWhole(mapping))) return;
  const run = (sql: string) => root.run("execute", { sql }, { onPrompt: () => "Allow" });
  const isScript = random.once(2);
  steps.push(isScript ? "copied by its text" : "copied as a project");
  if (isScript) {
    const file = join(backend.folder, `${tables.newName("copy")}.sql`);
    await run(`DUMP REST SERVICE /api AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO '${file}'`);
    await run(`LOAD REST SERVICE AS /copy FROM '${file}'`);
  } else {
    const value = { name: "Copy", url_context_root: "/copy" };
    await root.run("kalo.clone.service", { service_id: serviceId, value });
  }
  for (const person of await peopleAt(url.replace(/api$/, "copy"))) {
    for (const one of all) {
      const mapping = isScript ? asStated(one.mapping) : one.mapping;
      await read({ ...one, mapping }, person);
    }
  }
  await run("DROP REST SERVICE /copy");
}

it("shows each visitor what a mapping gives him, and lets him change no more", async () => {
  const people = await peopleAt(url);
  const [ann, bob, anybody] = people;
  for (let round = Number(process.env.STEPS ?? 6); round > 0; round--) {
    await tables.make();
    rows = await tables.rows();
    steps = [];
    const all: Published[] = [];
    for (const path of ["/a", "/b", "/c"]) all.push(await publish(path));
    for (let count = 0; count < 30; count++) {
      const one = random.pick(all);
      const person = random.pick([ann, ann, bob, bob, anybody]);
      const actions: Record<string, () => Promise<unknown>> = {
        read: () => read(one, person),
        write: () => write(one, person),
        copy: () => copy(all),
        publish: async () => Object.assign(one, await publish(one.path)),
        alter: async () => {
          steps.push(await tables.alter());
          rows = await tables.rows();
        },
      };
      const often = Array.from({ length: 12 }, (_, index) => (index % 2 ? "read" : "write"));
      try {
        await actions[random.pick([...often, "publish", "alter", random.pick(["copy", "read"])])]();
      } catch (error) {
        throw new Error(steps.join("\n"), { cause: error });
      }
    }
  }
}, 300_000);
