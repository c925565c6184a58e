import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { OstraParseUnit, OstraParsingServices } from "../../../../../page/parsing/ostra";
import { BackendClient, TestConnection } from "../../testing";

let backend: BackendClient;
let root: TestConnection;

async function connect(
  user: string,
  password: string,
  host = "localhost",
): Promise<TestConnection> {
  const schema = host === "localhost" ? "shop" : undefined;
  const options = { scheme: "ostra", host, port: 3306, user, schema };
  return TestConnection.open(backend, { db_type: "Ostra", options }, { password });
}

const run = (name: string, args = {}) => root.run(`kalo.${name}`, args);

beforeEach(async () => {
  backend = await BackendClient.start();
  root = await connect("root", "");
  await run("configure", { enable_kalo: true, update_if_available: true });
});

afterEach(() => backend.close());

async function addService(path = "/shop"): Promise<string> {
  const service = { url_context_root: path, name: "Shop", url_protocol: ["HTTPS"], enabled: 1 };
  return (await run("add.service", service)).id;
}

it("tells at first that nothing is configured, and then everything about a service", async () => {
  expect(await run("status")).toMatchObject({ service_configured: true, service_count: 0 });
  const options = { redirect: { "sign_in.html": "signIn" } };
  const id = await addService();
  await run("update.service", { service_id: id, value: { options, published: true } });
  await run("set.current_service", { service_id: id });
  const before = await run("get.current_service_metadata");
  expect(before).toMatchObject({ id, host_ctx: expect.stringMatching(/^http:.*:\d+\/shop$/) });
  expect(await run("list.services")).toMatchObject([
    {
      id,
      options,
      published: 1,
      is_current: 1,
      full_service_path: "/shop",
      url_protocol: ["HTTPS"],
    },
  ]);
  await expect(addService("/shop")).rejects.toThrow("There is a REST service with the path /shop");
  // Addresses differ in upper and lower case, ids too.
  const other = await addService("/Shop");
  await run("delete.service", { service_id: other });
  const after = await run("get.current_service_metadata");
  expect(after.metadata_version).not.toBe(before.metadata_version);
  expect(await run("list.services")).toHaveLength(1);
});

it("publishes a table with the tables around it, and grants only what that needs", async () => {
  const service_id = await addService();
  const path = { request_path: "/sales", enabled: 1 };
  const schema_id = await run("add.schema", { service_id, schema_name: "shop", ...path });
  const columns = await run("get.table_columns_with_references", {
    schema_name: "shop",
    db_object_name: "orders",
  });
  const reference = columns.find(
    (one: { reference_mapping?: { referenced_table: string } }) =>
      one.reference_mapping?.referenced_table === "customers",
  );
  expect(reference).toMatchObject({
    name: "customers",
    reference_mapping: { kind: "n:1", columns: [{ from: "customer_id", to: "id" }] },
  });
  const object = {
    id: "AAAAAAAAAAAAAAAAAAAAAA==",
    name: "ShopOrders",
    kind: "RESULT",
    position: 0,
    options: { dataMappingViewInsert: true },
    fields: [
      {
        id: "BAAAAAAAAAAAAAAAAAAAAA==",
        name: "customer",
        enabled: true,
        represents_reference_id: "r",
        object_reference: { id: "r", reference_mapping: reference.reference_mapping },
      },
      { id: "CAAAAAAAAAAAAAAAAAAAAA==", name: "city", enabled: true, parent_reference_id: "r" },
    ],
  };
  const table = { db_object_name: "orders", db_object_type: "TABLE", request_path: "/orders" };
  const id = await run("add.db_object", { ...table, schema_id, enabled: 1, objects: [object] });
  expect(await run("get.db_object", { db_object_id: id })).toMatchObject({
    service_id,
    schema_request_path: "/sales",
    crud_operations: ["READ", "INSERT"],
  });
  const fields = await run("get.object_fields_with_references", { object_id: object.id });
  expect(fields.map(({ lev, name }: { lev: number; name: string }) => [name, lev])).toEqual([
    ["customer", 1],
    ["city", 2],
  ]);
  const grants = async () => {
    const [{ rows }] = await root.execute("SHOW GRANTS FOR 'ostra_rest_service'@'localhost'");
    return rows
      .flat()
      .map(String)
      .filter((one) => one.includes("`shop`"))
      .sort();
  };
  expect(await grants()).toEqual([
    "GRANT SELECT ON `shop`.`customers` TO `ostra_rest_service`@`localhost`",
    "GRANT SELECT, INSERT ON `shop`.`orders` TO `ostra_rest_service`@`localhost`",
  ]);
  await run("delete.db_object", { db_object_id: id });
  expect(await grants()).toEqual([]);
});

it("stores no document in which two fields have the same name, whoever has designed it", async () => {
  await addService();
  await root.execute("CREATE REST SCHEMA /s ON /shop FROM shop");
  const view = (path: string, mapping: string) =>
    root.execute(`CREATE REST VIEW ${path} ON SERVICE /shop SCHEMA /s AS shop.orders ${mapping}`);
  // Other documents, within this one or not, have names of their own.
  await view("/o", "{ id: id, status: status, customers: shop.customers { id: id } }");
  await view("/reduced", "{ id: id, items: shop.order_items @UNNEST { id: line } }");
  const merged = "customers: shop.customers @UNNEST { cid: id, status: city }";
  const twice = 'Two fields have the name "status".';
  await expect(view("/m", `{ id: id, status: status, ${merged} }`)).rejects.toThrow(twice);
  const own = 'The service itself adds "links".';
  await expect(view("/l", "{ id: id, links: status }")).rejects.toThrow(own);

  const [{ id: schema_id }] = await run("list.schemas");
  const [{ id }] = await run("list.db_objects", { schema_id });
  const [object] = await run("get.objects", { db_object_id: id });
  const fields = await run("get.object_fields_with_references", { object_id: object.id });
  fields[0].name = "status";
  const value = { db_schema_id: schema_id, objects: [{ ...object, fields }] };
  await expect(run("update.db_object", { db_object_id: id, value })).rejects.toThrow(twice);
});

it("publishes only what is there, and lets what has gone since be closed", async () => {
  for (const sql of [
    "CREATE TABLE shop.gone (id INT PRIMARY KEY)",
    "CREATE VIEW shop.seen AS SELECT id FROM shop.orders",
    "CREATE REST SERVICE /shop",
    "CREATE REST SCHEMA /s ON /shop FROM shop",
    "CREATE REST VIEW /o ON SERVICE /shop SCHEMA /s AS shop.gone",
  ]) {
    await root.execute(sql);
  }
  const [{ id: db_schema_id }] = await run("list.schemas");
  const read = async () => (await run("list.db_objects", { schema_id: db_schema_id }))[0];
  const { id: db_object_id } = await read();
  const change = (value: object) =>
    run("update.db_object", { db_object_id, value: { db_schema_id, ...value } });
  const renamed = run("update.schema", { schema_id: db_schema_id, value: { name: "shp" } });
  await expect(renamed).rejects.toThrow("There is no schema shp.");
  const moved = run("update.schema", { schema_id: db_schema_id, value: { name: "sys" } });
  await expect(moved).rejects.toThrow("There is no table sys.gone.");
  await expect(change({ name: "produts" })).rejects.toThrow("There is no table shop.produts.");
  const another = change({ name: "order_items" });
  await expect(another).rejects.toThrow("The table shop.order_items has no column id.");
  const procedure = { auth_stored_procedure: "chek" };
  await expect(change(procedure)).rejects.toThrow("There is no procedure shop.chek.");
  const routine = { db_object_name: "totl", db_object_type: "FUNCTION", request_path: "/f" };
  const added = run("add.db_object", { ...routine, schema_id: db_schema_id, objects: [] });
  await expect(added).rejects.toThrow("There is no function shop.totl.");

  await root.execute("DROP TABLE shop.gone");
  await change({ enabled: 0 });
  expect(await read()).toMatchObject({ name: "gone", enabled: 0, object_type: "TABLE" });
  await change({ name: "seen" });
  expect(await read()).toMatchObject({ name: "seen", object_type: "VIEW" });
});

it("serves what each server offers at an address of its own", async () => {
  const answer = async (address: string) =>
    (await fetch(`${address}/authentication/status`)).status;
  const { host_ctx: first } = await run("add.service", { url_context_root: "/one", enabled: 1 });
  mkdirSync(join(backend.folder, "engines", "ostra-127.0.0.2"));
  const other = await connect("root", "", "127.0.0.2");
  await other.run("kalo.configure", { enable_kalo: true });
  const service = { url_context_root: "/two", enabled: 1 };
  const { host_ctx: second } = await other.run("kalo.add.service", service);
  expect([await answer(first), await answer(second)]).toEqual([200, 200]);
  expect(await answer(first.replace("/one", "/two"))).toBe(404);
});

it("keeps passwords of users to itself", async () => {
  const { auth_app_id } = await run("add.authentication_app", {
    app_name: "KALO",
    auth_vendor_id: "MAAAAAAAAAAAAAAAAAAAAA==",
    default_role_id: "MQAAAAAAAAAAAAAAAAAAAA==",
  });
  const user = { auth_app_id, name: "eve", login_permitted: true };
  await run("add.user", { ...user, auth_string: "secret 7" });
  const [{ id, ...stored }] = await run("list.users", { auth_app_id });
  expect(stored).toMatchObject({ name: "eve", auth_string: "[Stored Password]" });
  const key = async () => {
    const sql = "SELECT stored_key FROM ostra_rest_service_metadata.user";
    return (await root.execute(sql))[0].rows[0][0];
  };
  const before = await key();
  const value = { email: "eve@example.org", auth_string: "[Stored Password]" };
  await run("update.user", { user_id: id, value, user_roles: [] });
  expect(await key()).toBe(before);
  expect(await run("list.user_roles", { user_id: id })).toEqual([]);
  await run("update.user", { user_id: id, value: { auth_string: "other" } });
  expect(await key()).not.toBe(before);

  const ann = { auth_app_id, email: "ann@example.org", auth_string: "secret 7" };
  await run("add.user", ann);
  const [, { id: user_id }] = await run("list.users", { auth_app_id });
  const statement = await run("get.user_create_statement", { user_id });
  expect(statement).toContain("REST USER `ann@example.org`@");
  await expect(run("add.user", { ...ann, email: "" })).rejects.toThrow("name or an email");
  await expect(run("add.user", ann)).rejects.toThrow('a user "ann@example.org" already');
});

it("writes a service as statements and as files, from which it can be made again", async () => {
  const value = { comments: 'a "b"\n\\', options: { limit: 7.5, keys: { db_name: [null] } } };
  const service_id = await addService("/my shop");
  await run("update.service", { service_id, value: { ...value, auth_path: "/login" } });
  const path = { request_path: "/sales", enabled: 2, requires_auth: true, ...value };
  const schema_id = await run("add.schema", { service_id, schema_name: "shop", ...path });
  const [column, ...others] = await run("get.table_columns_with_references", {
    schema_name: "shop",
    db_object_name: "orders",
  });
  const fields = [column, ...others].map((one, index) => ({
    ...one,
    // Words of the language are names all the same.
    ...(one.reference_mapping && { name: ["order", "library", "key"][index % 3] }),
    id: `f${index}`,
    enabled: true,
    allow_sorting: true,
    represents_reference_id: one.reference_mapping && `r${index}`,
    object_reference: one.reference_mapping && { reference_mapping: one.reference_mapping },
  }));
  const object = { name: "Or`ders", position: 0, options: { dataMappingViewInsert: true }, fields };
  const table = { db_object_name: "orders", db_object_type: "TABLE", request_path: "/or ders" };
  await run("add.db_object", { ...table, schema_id, enabled: 1, objects: [object] });
  const folder = mkdtempSync(join(tmpdir(), "content-"));
  writeFileSync(join(folder, "page.bin"), Buffer.from([0, 255, 7]));
  const files = { service_id, request_path: "/files", content_dir: folder, enabled: 1 };
  await run("add.content_set", files);

  const statement = (id: string) =>
    run("get.service_create_statement", { service_id: id, include_database_endpoints: true });
  const text = await statement(service_id);
  const parser = OstraParsingServices.instance;
  const isSound = parser.errorCheck(text, OstraParseUnit.Generic, 90500, "");
  expect([isSound, parser.errorsWithOffset(0)]).toEqual([true, []]);
  expect(text).toContain("CREATE OR REPLACE REST VIEW `/or ders`");

  const dump = { services: [{ name: "/my shop" }], settings: { name: "Shop" } };
  const targets = [join(folder, "project"), join(folder, "project.zip")];
  for (const destination of targets) {
    await run("dump.service_project", { ...dump, destination, zip: destination.endsWith("zip") });
  }
  await expect(run("load.service_project", { source: targets[0] })).rejects.toThrow("/my shop");
  expect(await run("list.services")).toHaveLength(1);
  for (const source of targets) {
    const [{ id }] = await run("list.services");
    await run("delete.service", { service_id: id });
    await run("load.service_project", { source });
    const [loaded] = await run("list.services");
    expect(loaded.is_current).toBe(1);
    expect(await statement(loaded.id)).toBe(text);
    const [set] = await run("list.content_sets", { service_id: loaded.id });
    const sql = "SELECT HEX(content) FROM ostra_rest_service_metadata.content_file";
    expect((await root.execute(sql))[0].rows).toEqual([["00FF07"]]);
    expect(set.request_path).toBe("/files");
  }
  rmSync(folder, { recursive: true });
});

it("makes no code of what a project from elsewhere says", async () => {
  const folder = mkdtempSync(join(tmpdir(), "project-"));
  const id = '");evil();//';
  const crud_operation_format = "ITEM; DROP SCHEMA evil";
  const path = { request_path: "/o*/ evil(); /*", crud_operation_format };
  const object = { id, name: "orders", object_type: "TABLE", ...path };
  const mapping = { id, name: "orders", kind: "RESULT", position: 0, fields: [] };
  const schema = { id, name: "shop", request_path: "/shop", enabled: 1 };
  const file = {
    service: { id, url_context_root: "/foreign", enabled: 1, url_protocol: ["HTTP; DROP evil"] },
    apps: [],
    schemas: [{ schema, objects: [{ object: { ...object, enabled: 1 }, mappings: [mapping] }] }],
    contentSets: [],
  };
  writeFileSync(join(folder, "project.json"), JSON.stringify({ services: ["service-1.json"] }));
  writeFileSync(join(folder, "service-1.json"), JSON.stringify(file));
  await root.run("kalo.load.service_project", { source: folder }, { onPrompt: () => "Allow" });
  const all = await run("list.services");
  const service = all.find((one: Record<string, unknown>) => one.url_context_root === "/foreign");
  const code = await run("get.sdk_service_classes", {
    service_id: service.id,
    sdk_language: "TypeScript",
    prepare_for_runtime: true,
  });
  expect(code).toContain("OrdersObject");
  expect(code).not.toContain(id);
  expect(code).not.toMatch(/^[^"]*\*\/.*evil/m);
  const statement = await run("get.service_create_statement", {
    service_id: service.id,
    include_database_endpoints: true,
  });
  expect(statement).toContain("REST VIEW");
  expect(statement).not.toContain("DROP");
  rmSync(folder, { recursive: true });
});
