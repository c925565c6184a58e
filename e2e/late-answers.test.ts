import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { Page } from "playwright";
import { expect, onTestFinished } from "vitest";
import { it } from "./client-test";
import { commandLine } from "./host-application";
import { addFile, listen, openShop, showPage, untilTyping } from "./user";

const menuOf = async (page: Page, row: string, entry: string) => {
  await page.getByText(row, { exact: true }).first().click({ button: "right" });
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
};

const run = async (page: Page, sql: string) => {
  await page.keyboard.insertText(sql);
  await page.keyboard.press("Control+Enter");
};

const addLive = async (page: Page, file: string) => {
  new Database(file).exec("create table t (a); insert into t values (1)").close();
  await addFile(page, "Live", file);
};

it("runs a query of the tree beside a statement that still runs, whatever is shown by then", async ({
  folder,
  start,
}) => {
  const application = start();
  const page = await application.page();
  await addLive(page, join(folder, "live.sqlite3"));
  await page.getByRole("button", { name: "Live" }).click();
  await page.getByRole("tab", { name: "Untitled.sql" }).waitFor();
  await showPage(page, "Home");
  await openShop(page);
  await page.getByText("orders", { exact: true }).waitFor();
  await application.beforeAnswers(async () => {
    await run(page, "SELECT 'long result';");
    await menuOf(page, "orders", "Select Rows");
    await page.getByRole("tab", { name: "Untitled-1.ostra-notebook" }).waitFor();
    // The keys go where the query stands.
    await page.keyboard.type("-- mine");
    await page.locator(".view-lines").getByText("-- mine").waitFor();
    await showPage(page, "Live");
    await expect.poll(() => page.locator(".resultGrid").count()).toBe(0);
  });
  await showPage(page, "Sample Shop");
  await page.locator(".resultGrid").getByText("ordered_at").waitFor();
  await page.getByRole("tab", { name: "Untitled.sql" }).click();
  await page.locator(".resultGrid").getByText("long result").first().waitFor();
  expect(await page.locator(".view-lines").first().innerText()).not.toContain("orders");
});

it("asks about the view that is replaced, also when its name was typed to the end behind Enter", async ({
  start,
}) => {
  const application = start();
  const page = await application.page();
  await openShop(page);
  await run(page, "CREATE VIEW orders_dv AS SELECT 'mine' AS x;");
  await page.getByText("0 records retrieved").first().waitFor();
  await menuOf(page, "orders", "Create a JSON Duality View...");
  await page.getByRole("dialog").getByText("shop.customers").waitFor();
  await page.locator("#viewName").fill("orders_");
  await application.beforeAnswers(async () => {
    await page.keyboard.press("Enter");
    await page.keyboard.type("dv");
  });
  await page.getByText("The view shop.orders_dv exists.").waitFor();
});

it("keeps the password dialog of one account open when the answer for another comes", async ({
  start,
}) => {
  const application = start();
  const page = await application.page();
  await openShop(page);
  await run(page, "CREATE USER ann; CREATE USER bob;");
  await page.getByText("2 statements executed successfully").first().waitFor();
  await page.getByText("User Accounts", { exact: true }).click();
  const reset = async (user: string) => {
    await menuOf(page, user, "Reset Password...");
    await page.getByLabel("Enter New Password").fill("new");
    await page.getByLabel("Confirm Password").fill("new");
  };
  await reset("ann");
  await application.beforeAnswers(async () => {
    await page.keyboard.press("Enter");
    await page.keyboard.press("Escape");
    await reset("bob");
  });
  // The answer for ann has come by then.
  await new Promise((resolve) => setTimeout(resolve, 3000));
  expect(await page.getByText("bob@%").isVisible()).toBe(true);
});

it("leaves the user where he has gone while a connection opens", async ({ folder, start }) => {
  const application = start();
  const page = await application.page();
  await addLive(page, join(folder, "live.sqlite3"));
  await openShop(page);
  await showPage(page, "Home");
  const told = await listen(page);
  await application.beforeAnswers(async () => {
    await page.getByRole("button", { name: "Live" }).click();
    await showPage(page, "Sample Shop");
  });
  await told('"Live" is open now.');
  expect(await page.locator("#workspaceSelector").innerText()).toBe("Sample Shop");

  await showPage(page, "Home");
  await application.beforeAnswers(async () => {
    await menuOf(page, "Live", "Connect with New SQL Script");
    await page.locator("#workspaceSelector").click();
  });
  await told('"Live (2)" is open now.');
  await page.getByRole("option", { name: "Sample Shop" }).click();
  await page.getByRole("tab", { name: "Untitled.sql" }).waitFor();
});

it("types into a new script what follows the choice in the menu bar, whatever was written before", async ({
  start,
}) => {
  const page = await start().page();
  await openShop(page);
  await page.getByPlaceholder("Search DB objects").click();
  // From there, no move of the pointer tells of the choice.
  await page.getByText("File", { exact: true }).hover();
  await page.keyboard.type("cust");
  await page.getByText("File", { exact: true }).click();
  await page.getByText("New SQL Script", { exact: true }).click();
  await page.getByRole("tab", { name: "Untitled-1.sql" }).waitFor();
  await page.keyboard.type("-- mine");
  await page.locator(".view-lines").getByText("-- mine").waitFor();
});

it("leaves the user in his text when a recent file comes late", async ({ folder, start }) => {
  const slow = join(folder, "slow.sql");
  execFileSync("mkfifo", [slow]);
  mkdirSync(join(folder, "user-data"));
  writeFileSync(join(folder, "user-data", "recent-files.json"), JSON.stringify([slow]));
  const page = await start().page();
  await openShop(page);
  await page.getByText("File", { exact: true }).click();
  await page.getByText("Open Recent", { exact: true }).click();
  await page.getByText(slow).click();
  await page.locator(".monaco-editor").first().click();
  await page.keyboard.type("SELECT 1;");
  const told = await listen(page);
  await writeFile(slow, "DELETE FROM orders;");
  await told('"slow.sql" is open now.');
  expect(await page.locator(".view-lines").first().innerText()).toContain("1;");
});

it("keeps what was changed when the backend ends in the middle of the commit", async ({
  folder,
  start,
}) => {
  const application = start();
  const page = await application.page();
  const file = join(folder, "live.sqlite3");
  await addLive(page, file);
  await page.getByRole("button", { name: "Live" }).click();
  await untilTyping(page);
  await run(page, "select * from t;");
  await page.locator(".resultGrid .tabulator-cell").first().dblclick();
  await page.keyboard.press("Control+A");
  await page.keyboard.type("2");
  await page.keyboard.press("Enter");

  // The commit waits for this reader, and lets no other in.
  const reading = `const file = new (require("better-sqlite3"))(${JSON.stringify(file)});
    file.exec("begin; select * from t");
    console.log("reads");
    setInterval(() => {}, 1000);`;
  const reader = spawn(process.execPath, ["-e", reading]);
  onTestFinished(() => void reader.kill());
  await once(reader.stdout, "data");
  const other = new Database(file, { timeout: 0 });
  const value = () => other.prepare("select a from t").pluck().get();
  const [backend] = application.processes("--gui-backend");
  const sessions = application.processes("--database-session");
  const told = await listen(page);
  const hasBegun = expect.poll(() => attempt(value)).toBe("locked");
  // It waits some seconds, which the click alone can take on a busy machine.
  await Promise.all([
    page.locator("#applyButton").click(),
    hasBegun.then(() => process.kill(backend, "SIGKILL")),
  ]);
  await told("nobody knows whether they are stored");
  await application.until(() => sessions.every((id) => commandLine(id) === ""));
  reader.kill();
  await once(reader, "exit");

  // Read again when there is another backend.
  await page.getByText("Editing, 1 row affected").waitFor();
  expect(value()).toBe(1);
  await page.locator("#applyButton").click();
  await expect.poll(() => String(attempt(value))).toBe("2");
});

function attempt(read: () => unknown): unknown {
  try {
    return read();
  } catch {
    return "locked";
  }
}
