import { createRef } from "react";
import { beforeAll, expect, it, vi } from "vitest";
import { type Locator, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../app";
import { DBType, setUi, ui } from "../base";
import type { ConnectionEntryImpl } from "../main/connections/tree/connection-entry";
import { openConnection } from "../main/workspaces/testing/open-connection";
import { KaloHub } from "./hub/kalo-hub";

// The editor component would take most of the time.
vi.mock("../main/editor/sql-text", () => ({
  SqlText: ({ text }: { text: string }) => <pre>{text}</pre>,
}));

let connection: ConnectionEntryImpl;
const failures: string[] = [];
const confirm = vi.fn(async (_question: string, accept: string) => accept);

beforeAll(async () => {
  const item = { text: "", show() {}, hide() {}, dispose() {} };
  setUi({
    ...ui,
    showErrorMessage: async (message: string) => void failures.push(message),
    showInformationMessage: async () => undefined,
    confirm,
    createStatusBarItem: () => ({ ...item }),
    setStatusBarMessage: () => item,
  });
  connection = await openConnection(DBType.Ostra);
});

async function showHub(): Promise<KaloHub> {
  const hub = createRef<KaloHub>();
  await render(
    <>
      <DialogHost />
      <KaloHub ref={hub} />
    </>,
  );
  return hub.current!;
}

const ok = page.getByRole("button", { name: "OK" });

it("leads from nothing to a published table whose mapping can be changed", async () => {
  const { backend } = connection;
  const { kalo } = backend;
  const hub = await showHub();

  const configured = hub.showKaloConfigurationDialog(connection);
  await userEvent.fill(page.getByRole("textbox", { name: "REST User Name" }), "eve");
  await userEvent.fill(page.getByRole("textbox", { name: "REST User Password" }), "short");
  await ok.click();
  await expect.element(page.getByText(/minimum authentication string length/)).toBeVisible();
  await userEvent.fill(page.getByRole("textbox", { name: "REST User Password" }), "Long-enough-7");
  await ok.click();
  expect([await configured, failures]).toEqual([true, []]);

  const added = hub.showKaloServiceDialog(backend);
  await ok.click();
  await added;
  const [service] = await kalo.listServices();
  expect(service).toMatchObject({ urlContextRoot: "/myService", isCurrent: 1 });

  const schema = hub.showKaloSchemaDialog(backend, "shop");
  await ok.click();
  expect(await schema).toBe(service.id);
  const [{ id: dbSchemaId }] = await kalo.listSchemas(service.id);

  const dbObject = {
    id: "",
    name: "orders",
    schemaName: "shop",
    objectType: "TABLE",
    requestPath: "/orders",
    enabled: 1,
    requiresAuth: 1,
    crudOperationFormat: "FEED",
    serviceId: service.id,
    dbSchemaId,
  };
  const published = hub.showKaloDbObjectDialog(backend, { dbObject, createObject: true });
  await page.getByRole("checkbox", { name: "customers" }).click();
  await expect.element(page.getByText("email", { exact: true }).first()).toBeVisible();
  await page.getByRole("button", { name: "INSERT" }).first().click();
  // Another page of the dialog takes the fields away for a moment.
  await page.getByRole("checkbox", { name: "note" }).click();
  await page.getByRole("tab", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Data Mapping" }).click();
  await expect.element(page.getByRole("checkbox", { name: "note" })).not.toBeChecked();
  await page.getByRole("button", { name: "SQL Preview" }).click();
  await expect.element(page.getByText(/CREATE OR REPLACE REST VIEW \/orders/)).toBeVisible();
  await ok.click();
  await published;
  expect(failures).toEqual([]);
  const [stored] = await kalo.listDbObjects(dbSchemaId);
  expect(stored).toMatchObject({ name: "orders", crudOperations: ["READ", "INSERT"] });

  const changed = hub.showKaloDbObjectDialog(backend, { dbObject: stored, createObject: false });
  await expect.element(page.getByRole("checkbox", { name: "customers" })).toBeChecked();
  await userEvent.dblClick(page.getByText("status", { exact: true }).first());
  await userEvent.keyboard("{Control>}a{/Control}state(s{Enter}");
  await ok.click();
  await changed;
  expect(failures).toEqual([]);
  const [{ id }] = await kalo.getObjects(stored.id);
  const names = (await kalo.getObjectFieldsWithReferences(id)).map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(["state(s", "customers", "email"]));

  // What cannot be stored comes back to be mended.
  const second = hub.showKaloDbObjectDialog(backend, { dbObject, createObject: true });
  await userEvent.dblClick(page.getByText("note", { exact: true }).first());
  await userEvent.keyboard("{Control>}a{/Control}remark{Enter}");
  await ok.click();
  await expect.poll(() => failures.splice(0).join()).toMatch("/orders");
  await userEvent.fill(page.getByRole("textbox", { name: "REST Object Path" }), "/more");
  await ok.click();
  await second;
  const [, { id: secondId }] = await kalo.listDbObjects(dbSchemaId);
  const [more] = await kalo.getObjects(secondId);
  const fields = await kalo.getObjectFieldsWithReferences(more.id);
  expect(fields.map(({ name }) => name)).toContain("remark");
});

it("keeps everything when a form is accepted as it is", async () => {
  const { backend } = connection;
  const { kalo } = backend;
  const hub = await showHub();
  const options = `COMMENT "it's" OPTIONS { "a": [1, null, 9007199254740992] } METADATA { "b": true }`;
  for (const sql of [
    'CONFIGURE REST METADATA OPTIONS { "authentication": { "other": 1 }, "b": 2 }',
    'CREATE REST AUTH APP "Kept" VENDOR KALO DO NOT ALLOW NEW USERS COMMENT "for tests"',
    `CREATE REST USER "ann"@"Kept" IDENTIFIED BY "Long-enough-7" OPTIONS { "a": 1 }`,
    'GRANT REST ROLE "Full Access" TO "ann"@"Kept" COMMENT "for a while"',
    `CREATE REST SERVICE /kept PUBLISHED ADD AUTH APP "Kept" ${options}`,
    `CREATE REST SCHEMA /s ON /kept FROM shop PRIVATE AUTHENTICATION REQUIRED ITEMS PER PAGE 7 ${options}`,
    `CREATE REST VIEW /o ON SERVICE /kept SCHEMA /s AS shop.orders CLASS O @INSERT @NOCHECK {
       note: note @NOFILTERING @ROWOWNERSHIP, number: id @KEY @SORTABLE,
       items: shop.order_items @DELETE { products: shop.products { name: name }, line: line },
       customers: shop.customers @UNNEST { mail: email }
     } ITEMS PER PAGE 3 MEDIA TYPE "text/x" FORMAT ITEM ${options}`,
    `CREATE REST PROCEDURE /p ON SERVICE /kept SCHEMA /s AS shop.customer_report
       PARAMETERS P { n: customer_number @IN } RESULT R { id: id @DATATYPE("int") } ${options}`,
  ]) {
    await backend.execute(sql);
  }
  const [{ id: keptId }] = (await kalo.listServices()).filter(({ name }) => name === "Kept");
  await kalo.updateService(keptId, "/kept", "", { urlHostName: "example.com" });
  const read = async () => {
    const service = (await kalo.listServices()).find((one) => one.urlContextRoot === "/kept")!;
    const [schema] = await kalo.listSchemas(service.id);
    const [app] = await kalo.listAuthApps(service.id);
    const [user] = await kalo.listUsers(service.id, app.id);
    const roles = (await kalo.listUserRoles(user.id!)).map(({ comments }) => comments);
    const objects = await kalo.listDbObjects(schema.id);
    const text = await kalo.getServiceCreateStatement(service.id, true);
    return { app, objects, roles, schema, service, text, user };
  };
  const before = await read();
  const { app, objects, schema, service, user } = await read();
  const ticked = (name: string) => page.getByRole("checkbox", { name, checked: true });
  const fields = page.getByText("}", { exact: true }).first();
  const forms: Array<[open: () => Promise<unknown>, shown: Locator]> = [
    [() => hub.showKaloConfigurationDialog(connection), page.getByText("Caches")],
    [() => hub.showKaloServiceDialog(backend, service), ticked("Published")],
    [() => hub.showKaloAuthAppDialog(backend, app), ticked("Enabled")],
    [() => hub.showKaloUserDialog(backend, app, user), ticked("Permit Login")],
    [() => hub.showKaloSchemaDialog(backend, schema.name, schema), page.getByText("PRIVATE")],
    ...objects.map((dbObject): (typeof forms)[0] => [
      () => hub.showKaloDbObjectDialog(backend, { dbObject, createObject: false }),
      fields,
    ]),
  ];
  for (const [open, shown] of forms) {
    const stored = open();
    await expect.element(shown).toBeVisible();
    await ok.click();
    await stored;
  }
  expect(failures).toEqual([]);
  const configuration = { authentication: { other: 1 }, b: 2 };
  expect(await kalo.getConfigurationOptions()).toMatchObject(configuration);
  expect(await read()).toEqual(before);

  const added = hub.showKaloAuthAppDialog(backend);
  await page.getByRole("combobox", { name: "Vendor" }).click();
  await page.getByText("Ostra Internal", { exact: true }).click();
  await ticked("Enabled").click();
  await ok.click();
  await added;
  const apps = await kalo.listAuthApps();
  expect(apps.at(-1)).toMatchObject({ name: "OstraInternal", enabled: false });
});

it("stores the columns that the form shows, also when nobody has changed them there", async () => {
  const { backend } = connection;
  const hub = await showHub();
  for (const sql of [
    "CREATE TABLE shop.trips (id INT PRIMARY KEY, remark INT)",
    "CREATE TABLE shop.stops (id INT PRIMARY KEY, trip INT, FOREIGN KEY (trip) REFERENCES shop.trips (id))",
    "CREATE PROCEDURE shop.travel(a INT) SELECT a",
    "CONFIGURE REST METADATA",
    "CREATE REST SERVICE /moved",
    "CREATE REST SCHEMA /s ON /moved FROM shop",
    "CREATE REST VIEW /t ON SERVICE /moved SCHEMA /s AS shop.trips { id: id, remark: remark, stops: shop.stops { id: id } }",
    "CREATE REST PROCEDURE /p ON SERVICE /moved SCHEMA /s AS shop.travel",
    "ALTER TABLE shop.stops ADD place INT",
    "DROP PROCEDURE shop.travel",
    "CREATE PROCEDURE shop.travel(b INT) SELECT b",
  ]) {
    await backend.execute(sql);
  }
  const service = (await backend.kalo.listServices()).find(
    (one) => one.urlContextRoot === "/moved",
  );
  const [schema] = await backend.kalo.listSchemas(service?.id);
  const accept = async () => {
    for (const dbObject of await backend.kalo.listDbObjects(schema.id)) {
      const stored = hub.showKaloDbObjectDialog(backend, { dbObject, createObject: false });
      await expect.element(page.getByText("}", { exact: true }).first()).toBeVisible();
      await ok.click();
      await stored;
    }
    const objects = await backend.kalo.listDbObjects(schema.id);
    const statements = objects.map(({ id }) => backend.kalo.getDbObjectCreateStatement(id));
    return String(await Promise.all(statements));
  };
  expect(await accept()).toMatch(/`remark`.*`place`.*`b` @IN/s);
  await backend.execute("ALTER TABLE shop.trips RENAME COLUMN remark TO note");
  // Back in the form, the user leaves it out.
  confirm.mockResolvedValueOnce("Cancel");
  const accepted = accept();
  await expect
    .poll(() => confirm.mock.calls.map(String))
    .toEqual([expect.stringContaining("place"), expect.stringContaining("note")]);
  await page.getByRole("checkbox", { name: "note" }).click();
  await ok.click();
  expect(await accepted).not.toContain("`note`");
  expect(failures).toEqual([]);
});

it("asks before a result of a procedure goes out by the description of another one, or whole", async () => {
  const { backend } = connection;
  const { kalo } = backend;
  const hub = await showHub();
  for (const sql of [
    "CONFIGURE REST METADATA",
    "CREATE REST SERVICE /whole",
    "CREATE REST SCHEMA /s ON /whole FROM shop",
    `CREATE REST PROCEDURE /p ON SERVICE /whole SCHEMA /s AS shop.customer_report
       PARAMETERS P { n: customer_number @IN } RESULT R { id: id @DATATYPE("int") }
       RESULT S { id: id @DATATYPE("int"), city: city @DATATYPE("text") }`,
  ]) {
    await backend.execute(sql);
  }
  const service = (await kalo.listServices()).find((one) => one.urlContextRoot === "/whole");
  const [schema] = await kalo.listSchemas(service?.id);
  const [dbObject] = await kalo.listDbObjects(schema.id);
  const changed = hub.showKaloDbObjectDialog(backend, { dbObject, createObject: false });
  await page.getByRole("combobox", { name: "Object", exact: true }).click();
  await page.getByText("Result 1").click();
  await page.getByRole("button", { name: "Remove result set" }).click();
  await expect.element(page.getByText("customer_number")).toBeVisible();
  confirm.mockResolvedValueOnce("Cancel");
  await ok.click();
  await expect.poll(() => String(confirm.mock.lastCall)).toContain("take its place");
  await page.getByRole("button", { name: "Cancel" }).click();
  await changed;
  const objects = await kalo.getObjects(dbObject.id);
  expect(objects.map(({ name }) => name)).toEqual(["P", "R", "S"]);
});

it("opens no door again that was closed before the form was accepted, or since it was filled", async () => {
  const { backend } = connection;
  const { kalo } = backend;
  const hub = await showHub();
  for (const sql of [
    "CONFIGURE REST METADATA ENABLED OPTIONS {}",
    'CREATE REST AUTH APP "Doors" VENDOR KALO',
    'CREATE REST USER "ann"@"Doors" IDENTIFIED BY "Long-enough-7"',
    'CREATE REST SERVICE /doors ADD AUTH APP "Doors"',
    "CREATE REST SCHEMA /s ON /doors FROM shop",
    "CREATE REST VIEW /o ON SERVICE /doors SCHEMA /s AS shop.orders CLASS O @UPDATE { id: id } AUTHENTICATION NOT REQUIRED",
  ]) {
    await backend.execute(sql);
  }
  const read = async () => {
    const service = (await kalo.listServices()).find((one) => one.urlContextRoot === "/doors")!;
    const [app] = await kalo.listAuthApps(service.id);
    const [user] = await kalo.listUsers(service.id, app.id);
    const [schema] = await kalo.listSchemas(service.id);
    const [dbObject] = await kalo.listDbObjects(schema.id);
    return { app, dbObject, schema, service, user };
  };
  const { app, dbObject, schema, service, user } = await read();
  const on = { schema: schema.id, service: service.id, user: user.id! };
  const box = (name: string) => page.getByRole("checkbox", { name });
  const forms: Array<[open: () => Promise<unknown>, shown: Locator, close: () => Promise<void>]> = [
    [
      () => hub.showKaloConfigurationDialog(connection),
      page.getByText("Caches"),
      async () => {
        const limits = `"authentication": { "throttling": { "perHost": { "maximumAttemptsPerMinute": 3 } } }`;
        await backend.execute(`CONFIGURE REST METADATA DISABLED OPTIONS { ${limits} }`);
      },
    ],
    [
      () => hub.showKaloServiceDialog(backend, service),
      box("Published"),
      () => kalo.updateService(on.service, "/doors", "", { enabled: 0 }),
    ],
    [
      () => hub.showKaloAuthAppDialog(backend, app),
      box("Limit to registered users"),
      () => kalo.updateAuthApp(app.id!, { enabled: false }),
    ],
    [
      () => hub.showKaloUserDialog(backend, app, user),
      box("Permit Login"),
      () => kalo.updateUser(on.user, { loginPermitted: false }, []),
    ],
    [
      () => hub.showKaloSchemaDialog(backend, schema.name, schema),
      page.getByText("Access ENABLED"),
      () => kalo.updateSchema(on.schema, undefined, undefined, undefined, true, 0),
    ],
    [
      () => hub.showKaloDbObjectDialog(backend, { dbObject, createObject: false }),
      page.getByText("}", { exact: true }).first(),
      async () => {
        const what = "VIEW /o ON SERVICE /doors SCHEMA /s CLASS O @NOUPDATE";
        await backend.execute(`ALTER REST ${what} AUTHENTICATION REQUIRED`);
      },
    ],
  ];
  for (const [open, shown, close] of forms) {
    const stored = open();
    await expect.element(shown).toBeVisible();
    await close();
    await ok.click();
    await stored;
  }
  expect(failures).toEqual([]);
  const closed = await read();
  expect(closed).toMatchObject({
    app: { enabled: false },
    dbObject: { requiresAuth: 1, crudOperations: ["READ"] },
    schema: { enabled: 0, requiresAuth: 1 },
    service: { enabled: 0 },
    user: { loginPermitted: false },
  });
  expect(await kalo.listUserRoles(on.user)).toEqual([]);
  expect(await kalo.status()).toMatchObject({ serviceEnabled: false });
  expect(await kalo.getConfigurationOptions()).toEqual({
    authentication: { throttling: { perHost: { maximumAttemptsPerMinute: 3 } } },
  });
  await kalo.configure(true);

  // A list that was read before shows what holds now.
  const again = hub.showKaloDbObjectDialog(backend, {
    dbObject: { ...dbObject, requiresAuth: 0 },
    createObject: false,
  });
  await expect.element(box("Auth. Required")).toBeChecked();
  await page.getByRole("button", { name: "Cancel" }).click();
  await again;
});

it("stores no mapping of which it cannot read the table, until its new name is typed", async () => {
  const { backend } = connection;
  const hub = await showHub();
  for (const sql of [
    "CONFIGURE REST METADATA",
    "CREATE REST SERVICE /lost",
    "CREATE REST SCHEMA /s ON /lost FROM shop",
    "CREATE TABLE shop.lost (id INT PRIMARY KEY)",
    "CREATE REST VIEW /lost ON SERVICE /lost SCHEMA /s AS shop.lost",
    "RENAME TABLE shop.lost TO shop.found",
  ]) {
    await backend.execute(sql);
  }
  const service = (await backend.kalo.listServices()).find(
    (one) => one.urlContextRoot === "/lost",
  )!;
  const [{ id }] = await backend.kalo.listSchemas(service.id);
  const [dbObject] = await backend.kalo.listDbObjects(id);
  const stored = hub.showKaloDbObjectDialog(backend, { dbObject, createObject: false });
  await expect.poll(() => failures.splice(0).join()).toMatch("There is no table shop.lost.");
  await ok.click();
  await expect.poll(() => failures.splice(0).join()).toMatch("There is no table shop.lost.");
  await userEvent.fill(page.getByRole("textbox", { name: "DB Object" }), "found");
  await ok.click();
  await expect.element(page.getByRole("checkbox", { name: "id" })).toBeChecked();
  await ok.click();
  await stored;
  const statement = await backend.kalo.getDbObjectCreateStatement(dbObject.id);
  expect(statement).toMatch(/shop\.found .*`id`: `id`/s);
});
