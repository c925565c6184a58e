import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { Page } from "playwright";
import { expect } from "vitest";
import { it } from "./client-test";

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

async function openShop(page: Page) {
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await page.getByRole("tab", { name: "Untitled" }).first().waitFor();
  await page.locator(".loadingOverlay").waitFor({ state: "detached" });
}

const showPage = async (page: Page, name: string) => {
  await page.locator("#workspaceSelector").click();
  await page.getByText(name, { exact: true }).last().click();
};

const run = async (page: Page, sql: string) => {
  await page.locator(".monaco-editor").first().click();
  await page.keyboard.press("Control+A");
  await page.keyboard.insertText(sql);
  await page.keyboard.press("Control+Enter");
};

/** Past the client and its server. */
function rowsOf(folder: string, table: string) {
  const server = join(folder, "user-data", "ostrash", "engines", "ostra");
  const file = readdirSync(server).find((name) => /^shop.*\.db$/.test(name))!;
  const database = new Database(join(server, file), { readonly: true });
  const rows = database.prepare(`select * from ${table}`).all();
  database.close();
  return rows;
}

it("runs a statement once for a double click, a held key, and whatever is typed behind it", async ({
  folder,
  start,
}) => {
  const page = await start({ environment: { OSTRASH_LATE: "200-300" } }).page();
  const { keyboard, mouse } = page;
  await openShop(page);
  await run(page, "create table log (id int auto_increment primary key, a int);");
  await page.getByText("0 records retrieved").waitFor();

  await run(page, "insert into log (a) values (1);");
  await page.getByText("1 row affected").waitFor();
  const button = page.locator("#desktopTitlebarRunButton .splitButtonPrimary");
  await button.getByText("Run").click({ trial: true });
  // Nobody presses what he has not seen yet, and the button knows.
  await pause(300);
  const { x, y } = (await button.boundingBox())!;
  await mouse.click(x + 9, y + 9, { clickCount: 2, delay: 60 });
  await expect.poll(() => rowsOf(folder, "log").length).toBe(2);
  await button.getByText("Run").click({ trial: true });

  await page.locator(".monaco-editor").first().click();
  await keyboard.down("Control");
  for (let count = 0; count < 30; count++) {
    await keyboard.down("Enter");
    await pause(50);
  }
  await keyboard.up("Enter");
  await keyboard.up("Control");
  await pause(1000);
  expect(rowsOf(folder, "log").length).toBe(3);

  await page.locator("#desktopTitlebarAddButton").click();
  await page.getByText("New Notebook").last().click();
  await page.getByText("Querying your Vantor Data").waitFor();
  await keyboard.type("insert into log (a) values (1);");
  await keyboard.press("Control+Enter");
  await pause(100);
  await keyboard.type("select 'next';", { delay: 60 });
  await page.getByText("1 row affected").first().waitFor();
  await pause(500);
  await keyboard.press("Control+Enter");
  await page.locator(".resultGrid").getByText("next").first().waitFor();
  expect(rowsOf(folder, "log").length).toBe(4);
});

it("keeps a typed value in its column, and the user where he has gone, while others are at work", async ({
  folder,
  start,
}) => {
  const page = await start().page();
  const { keyboard } = page;
  const tab = (name: string) => page.getByRole("tab").filter({ hasText: name });
  const cell = page.locator(".resultGrid .tabulator-cell");
  const type = async (text: string) => {
    await cell.nth(1).dblclick();
    await keyboard.press("Control+A");
    await keyboard.type(text);
    await keyboard.press("Enter");
  };
  await openShop(page);
  await run(page, "create table t (id int primary key, a int); insert into t values (1, 10);");
  await page.getByText("2 statements executed").waitFor();
  await keyboard.press("Control+N");
  await tab("Untitled-1.sql").waitFor();
  await run(page, "select * from t where sleep(2) = 0;");
  await cell.nth(1).waitFor();

  await showPage(page, "Home");
  await openShop(page);
  await run(page, "alter table t add column b int after id;");
  await page.getByText("0 records retrieved").waitFor();
  await showPage(page, "Sample Shop");
  await page.locator("#refreshButton").click();
  await type("11");
  await cell.nth(2).getByText("11").waitFor();

  await tab("Untitled.sql").click();
  await page.getByRole("dialog").getByText("Commit", { exact: true }).click();
  await page.getByText("Changes committed successfully.").waitFor();
  expect(rowsOf(folder, "t")).toEqual([{ id: 1, b: null, a: 11 }]);

  // The next changes wait for somebody who has the row.
  await showPage(page, "Sample Shop (2)");
  await run(page, "begin; select * from t for update;");
  await cell.nth(1).waitFor();
  await showPage(page, "Sample Shop");
  await tab("Untitled-1.sql").click();
  await page.getByText("Changes committed successfully.").waitFor({ state: "detached" });
  await type("5");
  await tab("Untitled.sql").click();
  await page.getByRole("dialog").getByText("Commit", { exact: true }).click();
  await showPage(page, "Sample Shop (2)");
  expect(rowsOf(folder, "t")).toEqual([{ id: 1, b: null, a: 11 }]);
  await run(page, "commit;");
  await page.getByText("Changes committed successfully.").waitFor();
  await pause(500);
  expect(await page.locator("#workspaceSelector").innerText()).toBe("Sample Shop (2)");
});
