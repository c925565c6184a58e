import { join } from "node:path";
import Database from "better-sqlite3";
import type { Page } from "playwright";
import { expect } from "vitest";
import { it } from "./client-test";

const menuOf = async (page: Page, row: string, entry: string) => {
  await page.getByText(row, { exact: true }).first().click({ button: "right" });
  await page.getByText(entry, { exact: true }).last().click();
};

const run = async (page: Page, sql: string) => {
  await page.keyboard.insertText(sql);
  await page.keyboard.press("Control+Enter");
};

async function openShop(page: Page) {
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await page.getByRole("tab", { name: "Untitled.sql" }).waitFor();
  await page.locator(".loadingOverlay").waitFor({ state: "detached" });
}

/** Adds a connection to an SQLite file to the home screen. */
async function addFile(page: Page, caption: string, file: string) {
  new Database(file).exec("create table t (a); insert into t values (1)").close();
  await page.locator("#newConnectionButton").click();
  await page.locator("#caption").fill(caption);
  await page.locator("#databaseType").click();
  await page.getByText("Sqlite", { exact: true }).click();
  await page.locator("#dbFilePath").fill(file);
  await page.getByText("OK", { exact: true }).click();
  await page.getByRole("button", { name: caption }).waitFor();
}

const showWorkspace = async (page: Page, name: string) => {
  await page.locator("#workspaceSelector").click();
  await page.getByText(name, { exact: true }).last().click();
};

it("runs a query of the tree beside a statement that still runs, whatever is shown by then", async ({
  folder,
  start,
}) => {
  const page = await start().page();
  await addFile(page, "Live", join(folder, "live.sqlite3"));
  await page.getByRole("button", { name: "Live" }).click();
  await page.getByRole("tab", { name: "Untitled.sql" }).waitFor();
  await showWorkspace(page, "Home");
  await openShop(page);
  await run(page, "SELECT sleep(3), 'long result';");
  await menuOf(page, "orders", "Select Rows");
  await page.getByRole("tab", { name: "Untitled-1.ostra-notebook" }).waitFor();
  // The keys go where the query stands.
  await page.keyboard.type("-- mine");
  await page.locator(".view-lines").getByText("-- mine").waitFor();
  await showWorkspace(page, "Live");
  await expect.poll(() => page.locator(".resultGrid").count()).toBe(0);
  await showWorkspace(page, "Sample Shop");
  await page.locator(".resultGrid").getByText("ordered_at").waitFor();
  await page.getByRole("tab", { name: "Untitled.sql" }).click();
  await page.locator(".resultGrid").getByText("long result").first().waitFor();
  expect(await page.locator(".view-lines").first().innerText()).not.toContain("orders");
});
