import { createRef } from "react";
import { beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../../app";
import { setUi, ui } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import { JdvHub } from "./duality-hub";
import { shopBackend } from "./testing/shop";

// The editor component would take most of the time.
vi.mock("../../main/editor/sql-text", () => ({
  SqlText: ({ text }: { text: string }) => <pre>{text}</pre>,
}));

const { backend: tables } = shopBackend();
const statements: string[] = [];
const backend = {
  ...tables,
  getCatalogObjects: async () => ["sys", "shop", "attic"],
  getSchemaObjectNames: async (schema: string, type: string) => {
    if (schema !== "shop") return [];
    return type === "Table" ? ["customers", "orders", "order_items"] : ["overview"];
  },
  executeService: async (sql: string) => {
    if (!sql.startsWith("CREATE")) return { rows: [[""]] };
    if (sql.includes("`refused`")) throw new Error("No such thing");
    statements.push(sql);
    return {};
  },
} as unknown as ShellInterfaceSqlEditor;

beforeEach(() => void statements.splice(0));

const request = (table: string) => ({
  jdvViewInfo: {
    id: "",
    name: `${table}_dv`,
    schema: "shop",
    rootTableName: table,
    rootTableSchema: "shop",
  },
  createView: true,
  onCreated: vi.fn(),
});

async function openBuilder(table: string) {
  const hub = createRef<JdvHub>();
  await render(
    <>
      <DialogHost />
      <JdvHub ref={hub} />
    </>,
  );
  const asked = request(table);
  const ended = hub.current!.showJdvObjectDialog(backend, asked);
  await expect.element(page.getByRole("dialog")).toBeVisible();
  return { ...asked, ended, hub: hub.current! };
}

const nameField = page.getByRole("textbox");
const ok = page.getByRole("button", { name: "OK" });

it("runs what the preview showed, and asks before it replaces a view", async () => {
  const { ended, hub, jdvViewInfo, onCreated } = await openBuilder("customers");
  // A second wish leaves the open dialog alone.
  expect(await hub.showJdvObjectDialog(backend, request("orders"))).toBe(true);

  await page.getByRole("checkbox", { name: "city" }).click();
  await userEvent.dblClick(page.getByText("city", { exact: true }).first());
  await userEvent.keyboard("x{Escape}");
  await expect.element(page.getByRole("checkbox", { name: "city" })).toHaveFocus();
  await userEvent.keyboard("{F2}town{Enter}");
  await userEvent.fill(nameField, "Overview");
  await expect.element(page.getByText("Overview", { exact: true })).toBeVisible();
  await ok.click();
  await page.getByRole("button", { name: "No" }).click();
  await expect.element(page.getByText("The view shop.Overview exists.")).toBeVisible();
  // Who has thought better of it is asked again.
  await ok.click();
  await page.getByRole("button", { name: "No" }).click();
  await userEvent.fill(nameField, "towns");
  await page.getByRole("button", { name: "SQL Preview" }).click();
  await expect.element(page.getByText(/`city`/)).toBeVisible();
  await ok.click();
  await ended;
  expect(statements).toEqual([
    "CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW `shop`.`towns` AS\nSELECT\n" +
      "JSON_DUALITY_OBJECT(\n  '_id'\t: `id`,\n  'town'\t: `city`\n)\nFROM `shop`.`customers`;",
  ]);
  expect([jdvViewInfo.name, onCreated.mock.calls]).toEqual(["towns", [["shop"]]]);
});

it("takes over a key that is still being typed", async () => {
  const { ended } = await openBuilder("customers");
  await page.getByRole("checkbox", { name: "city" }).click();
  await userEvent.dblClick(page.getByText("city", { exact: true }).first());
  await userEvent.keyboard("home");
  await ok.click();
  await ended;
  expect(statements.at(-1)).toContain("'home'\t: `city`");
});

it("accepts no table that it cannot build upon, and tells what the server refuses", async () => {
  const showErrorMessage = vi.fn(async () => undefined);
  setUi(Object.assign(Object.create(ui), { showErrorMessage }));
  const { ended, onCreated } = await openBuilder("order_items");
  await expect.element(page.getByText(/Table has composite primary key\.$/)).toBeVisible();
  await expect.element(ok).toHaveClass("disabled");
  await page.getByRole("combobox", { name: "Root Table Name" }).click();
  await page.getByText("orders", { exact: true }).click();
  await userEvent.fill(nameField, "refused");
  await page.getByRole("checkbox", { name: "note" }).click();
  await ok.click();
  await expect
    .poll(() => showErrorMessage.mock.calls)
    .toEqual([["Jdv refused could not be created: No such thing"]]);
  expect(onCreated).not.toHaveBeenCalled();

  // The design is there again, to be mended.
  await expect.element(page.getByRole("checkbox", { name: "note" })).toBeChecked();
  await userEvent.fill(nameField, "mended");
  await ok.click();
  await ended;
  expect(statements.at(-1)).toContain(
    "`mended` AS\nSELECT\nJSON_DUALITY_OBJECT(\n  '_id'\t: `id`,\n  'note'",
  );
});

it("shows an added table, which is still to be linked", async () => {
  await openBuilder("customers");
  await page.getByRole("checkbox", { name: "orders", exact: true }).click();
  await page.getByRole("button", { name: "Add table" }).first().click();
  await expect
    .element(page.getByRole("combobox", { name: "Table Schema", exact: true }))
    .toHaveFocus();
  await userEvent.keyboard("{ArrowDown}{Tab}{ArrowDown}{Tab}{Tab}{Enter}");
  const link = page.getByRole("combobox", { name: "Columns of parent table" }).last();
  await expect.element(link).toHaveFocus();
  await expect.element(link).toBeInViewport();
});
