/*
 * Plays through tasks of a database administrator in the real application: ending a blocking
 * connection, signing in again, looking into an error and restoring a backup. Each test gets a
 * fresh folder and application, which are taken down after it. The tests act through the page by
 * visible words and keys, and wait for a text on the screen before a step that depends on the last
 * one. Trouble is made with plain SQL, such as KILL or SHUTDOWN, run from the application's own
 * editor.
 */
import type { Page } from "playwright";
import { afterEach, beforeEach, expect, it } from "vitest";
import { createAppFolder, HostApplication, removeAppFolder } from "./host-application";
import { listen, openNotebook, openShop, showPage } from "./user";

let folder: string;
let application: HostApplication;

beforeEach(() => {
  folder = createAppFolder();
  // Backups go to the home folder.
  const environment = { OSTRA_TEST_BROWSER: "1", HOME: folder };
  application = new HostApplication(folder, { environment });
});
// The application ends first, because it still uses the folder while it runs.
afterEach(async () => {
  await application.end();
  removeAppFolder(folder);
});

async function openSample() {
  const page = await application.page();
  await openShop(page);
  return page;
}

/**
 * Replaces all the text of the editor and runs it, so the keys must be in an editor already.
 * `insertText` puts the statement in at once without key presses, so nothing the editor does on
 * single keys can alter it.
 */
async function run(page: Page, sql: string) {
  await page.keyboard.press("Control+A");
  await page.keyboard.insertText(sql);
  await page.keyboard.press("Control+Enter");
}

/**
 * Exact, so that "Kill" does not also find "Kill Connection".
 */
const button = (page: Page, name: string) => page.getByText(name, { exact: true });

// The first script leaves its transaction open and so keeps the row locked, and the notebook's
// UPDATE of the same row waits. Killing the first connection rolls its transaction back, which
// lets the UPDATE finish.
it("finds out who keeps a statement waiting, and ends it", async () => {
  const page = await openSample();
  // The other one waits for as long as the administrator takes.
  await run(
    page,
    "SET GLOBAL korbe_lock_wait_timeout = 1000; START TRANSACTION; UPDATE products SET stock = 1 WHERE id = 1;",
  );
  // The lock has to be held before the second UPDATE starts, or that one would not wait.
  await page.getByText("3 statements executed successfully").waitFor();

  await showPage(page, "Home");
  await openNotebook(page);
  await run(page, "UPDATE products SET stock = 2 WHERE id = 1;");
  await button(page, "Client Connections").click();
  // This is the connection that waits. Its locks lead to the one that blocks it, and "This
  // connection is not waiting" shows that the details have changed over to that one before it is
  // killed.
  await page.locator(".tabulator-cell", { hasText: "UPDATE products" }).click();
  await button(page, "Show More Details").click();
  await page.getByRole("tab", { name: "Locks" }).click();
  await page.locator("[data-tooltip='Show Connection']").click();
  await page.getByText("This connection is not waiting").waitFor();
  await page.locator("[data-tooltip='Kill Connection']").click();
  await button(page, "Kill").click();

  // Only a finished UPDATE reports its row, so this proves that the lock is gone.
  await page.getByRole("tab", { name: "Untitled-1.ostra-notebook" }).click();
  await page.getByText("1 row affected").waitFor();
});

// A second page changes the password and kills the connections of the first, which then has to
// sign in anew. The sign-in is first given up after a wrong password, and later done from the tree
// instead of the status tab. The status must come back all the same.
it("reads the status of a server as soon as the user has signed in again, wherever he did", async () => {
  const page = await openSample();
  const status = button(page, "running");
  await button(page, "Server Status").click();
  await status.waitFor();
  await showPage(page, "Home");
  await openShop(page);
  // These two are the first page's.
  await run(page, "SET PASSWORD = 'changed'; KILL 2; KILL 3;");
  await page.getByText("3 statements executed successfully").waitFor();

  await showPage(page, "Sample Shop");
  const answer = (password: string) => page.locator("input[type=password]").fill(password);
  await answer("wrong");
  await page.keyboard.press("Enter");
  await page.getByText("Access denied").waitFor();
  await button(page, "Cancel").click();
  await page.getByText("The connection is closed.").waitFor();
  // Opening this node needs the server, so the password is asked for again.
  await button(page, "Views").click();
  await page.keyboard.press("ArrowRight");
  await answer("changed");
  await page.keyboard.press("Enter");
  await button(page, "No").click();
  // A locator is looked up afresh at each use, so this searches the page as it is now.
  await status.waitFor();
});

it("opens the menu of a table while the words of an error are selected", async () => {
  const page = await openSample();
  await run(page, "SELECT * FROM gone;");
  await page.getByText("Table 'shop.gone' doesn't exist").dblclick();
  // Makes sure that words really are selected. Otherwise the menu would open without the case
  // being tested.
  await expect.poll(() => page.evaluate(() => String(getSelection()))).not.toBe("");
  await button(page, "products").click({ button: "right" });
  await page.getByRole("menu").getByText("Select Rows").waitFor();
});

// Takes a full backup, empties a table and shuts the server down, then restores. The second round
// drops the table altogether and restores from a workspace that never had a connection.
it("brings back from a backup what was deleted", async () => {
  const page = await openSample();
  const next = button(page, "Next");
  /** Those of the backup. There is a row for each restore, too. */
  const actions = page
    .getByRole("row")
    .filter({ hasText: "Full" })
    .locator("[data-tooltip='Activity Actions']");
  // Looked for in the dialog and matched exactly, since "Restore Backup..." contains the word too.
  const restore = page.getByRole("dialog").getByText("Restore", { exact: true });
  await button(page, "Ravelin Backup").click();
  await next.click();
  await page.getByText("can access the Ostra data directory").waitFor();
  await next.click();
  await button(page, "Create").click();
  await next.click();
  await button(page, "Create User").click();
  await button(page, "Finish").click();
  await page.locator("[data-tooltip='New Job']").click();
  await page.getByLabel("Backup Profile Name").fill("nightly");
  await button(page, "Save").click();
  await button(page, "Start Backup").click();
  await page.getByText("Completed OK").waitFor();

  const script = page.getByRole("tab", { name: "Untitled.sql" });
  await script.click();
  // The rows go before the server does, so only the backup can bring them back.
  await run(page, "DELETE FROM order_items; SHUTDOWN;");
  await page.getByText("2 statements executed successfully").waitFor();
  await page.getByRole("tab", { name: "Ravelin Backup" }).click();
  await actions.click();
  await button(page, "Restore Backup...").click();
  // Listening starts before the click, so that the message cannot be missed.
  const told = await listen(page);
  await restore.click();
  await page.getByText("Force restore on retry").click();
  await button(page, "Retry").click();
  await told("Backup restore completed.");

  await script.click();
  await run(page, "SELECT COUNT(*) FROM order_items;");
  const rows = page.locator(".resultGrid .tabulator-row");
  // One row with one cell: the count of the rows that the DELETE had removed. It is polled because
  // the result arrives some time after the keys.
  await expect.poll(() => rows.allTextContents()).toEqual(["8726"]);

  // The same from a page that was opened while the server was down.
  await run(page, "DROP TABLE order_items; SHUTDOWN;");
  await page.getByText("2 statements executed successfully").waitFor();
  await page.locator("#workspaceSelector").click();
  await page.locator("[data-tooltip='Close Workspace']").click();
  await button(page, "Discard").click();
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await button(page, "OFFLINE").waitFor();
  await button(page, "Ravelin Backup").click();
  await actions.click();
  await page.getByRole("menuitem", { name: "Restore Backup..." }).click();
  await restore.click();
  await page.getByText("Force restore on retry").click();
  await button(page, "Retry").click();
  // The page was offline, and has to connect and fill its tree without being opened again.
  await button(page, "Connected").waitFor();
  await button(page, "User Accounts").waitFor();
  await button(page, "shop").waitFor();
});
