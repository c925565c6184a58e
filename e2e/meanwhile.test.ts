import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { Page } from "playwright";
import { expect } from "vitest";
import { it } from "./client-test";
import { addNotebook, listen, openShop, showPage } from "./user";

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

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
  /** What was asked for has run, and nothing is left that would run behind it. */
  const settle = async (count: number) => {
    await expect.poll(() => rowsOf(folder, "log").length).toBe(count);
    await button.getByText("Run").click({ trial: true });
  };
  await settle(1);
  // Nobody presses what he has not seen yet, and the button knows.
  await pause(300);
  const { x, y } = (await button.boundingBox())!;
  // Both presses go at once. A pause between them could become long enough to mean Stop.
  await mouse.click(x + 9, y + 9, { clickCount: 2 });
  await settle(2);

  await page.locator(".monaco-editor").first().click();
  await keyboard.down("Control");
  for (let count = 0; count < 30; count++) {
    await keyboard.down("Enter");
    await pause(50);
  }
  await keyboard.up("Enter");
  await keyboard.up("Control");
  await settle(3);

  await addNotebook(page);
  await keyboard.type("insert into log (a) values (1);");
  await keyboard.press("Control+Enter");
  await keyboard.type("select 'next';", { delay: 60 });
  await page.getByText("1 row affected").first().waitFor();
  await keyboard.press("Control+Enter");
  await page.locator(".resultGrid").getByText("next").first().waitFor();
  // Each run waits for those before it.
  expect(rowsOf(folder, "log").length).toBe(4);
});

it("keeps a typed value in its column, and the user where he has gone, while others are at work", async ({
  folder,
  start,
}) => {
  const application = start();
  const page = await application.page();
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
  // The other one has the row for as long as the user takes.
  await run(
    page,
    "set korbe_lock_wait_timeout = 1000; create table t (id int primary key, a int); insert into t values (1, 10);",
  );
  await page.getByText("3 statements executed").waitFor();
  await keyboard.press("Control+N");
  await tab("Untitled-1.sql").waitFor();
  await run(page, "select * from t;");
  await cell.nth(1).waitFor();

  await showPage(page, "Home");
  await openShop(page);
  await run(page, "alter table t add column b int after id;");
  await page.getByText("0 records retrieved").waitFor();
  await showPage(page, "Sample Shop");
  await application.beforeAnswers(async () => {
    await page.locator("#refreshButton").click();
    await type("11");
  });
  await cell.nth(2).getByText("11").waitFor();

  const told = await listen(page);
  await tab("Untitled.sql").click();
  await page.getByRole("dialog").getByText("Commit", { exact: true }).click();
  await told("Changes committed successfully.");
  expect(rowsOf(folder, "t")).toEqual([{ id: 1, b: null, a: 11 }]);

  // The next changes wait for somebody who has the row.
  await showPage(page, "Sample Shop (2)");
  await run(page, "begin; select * from t for update;");
  await cell.nth(1).waitFor();
  await showPage(page, "Sample Shop");
  await tab("Untitled-1.sql").click();
  await type("5");
  await tab("Untitled.sql").click();
  await page.getByRole("dialog").getByText("Commit", { exact: true }).click();
  await showPage(page, "Sample Shop (2)");
  expect(rowsOf(folder, "t")).toEqual([{ id: 1, b: null, a: 11 }]);
  await run(page, "commit;");
  await told('t in "Sample Shop": Changes committed successfully.');
  expect(rowsOf(folder, "t")).toEqual([{ id: 1, b: 5, a: 11 }]);
  await pause(500);
  expect(await page.locator("#workspaceSelector").innerText()).toBe("Sample Shop (2)");
});
