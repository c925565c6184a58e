import { createRef } from "react";
import { beforeAll, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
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

beforeAll(async () => {
  const item = { text: "", show() {}, hide() {}, dispose() {} };
  setUi({
    ...ui,
    showErrorMessage: async (message: string) => void failures.push(message),
    showInformationMessage: async () => undefined,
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
});
