import { expect } from "vitest";
import { it } from "./client-test";
import { addNotebook, openShop } from "./user";

it("leads from the home screen to a changed value, and leaves no session behind", async ({
  start,
}) => {
  const application = start();
  const page = await application.page();
  const tab = (name: string) => page.getByRole("tab", { name });
  const discard = page.getByRole("dialog").getByText("Discard", { exact: true });
  const stock = page
    .locator(".resultGrid .tabulator-row")
    .first()
    .locator(".tabulator-cell")
    .last();
  const run = async (sql = "") => {
    await page.keyboard.type(sql);
    await page.keyboard.press("Control+Enter");
  };
  // The backend keeps spare processes, and gives two to a connection.
  const sessions = () => application.processes("--database-session").length;
  await expect.poll(sessions).toBe(2);

  const font = () => page.evaluate(() => getComputedStyle(document.body).font);
  const fontBefore = await font();
  await openShop(page);
  await expect.poll(sessions).toBe(4);
  await run("SELECT id, name, stock FROM products ORDER BY id;");
  await expect.poll(() => stock.textContent()).toBe("192");
  // The editor component has a font of its own.
  expect(await font()).toBe(fontBefore);

  await addNotebook(page);
  await page.locator(".dirtyIndicator").waitFor({ state: "attached" });
  expect(await tab("Untitled-1.ostra-notebook").locator(".dirtyIndicator").count()).toBe(0);
  await run("SELECT id, name, stock FROM products WHERE id < 6;");
  await stock.dblclick();
  await page.keyboard.press("Control+A");
  await page.keyboard.type("193");
  await page.getByText("Editing, 0 rows affected").waitFor();
  // The same keys run a block: in a grid they must do nothing but apply.
  await page.keyboard.press("Control+Enter");
  await page.getByText("1 row updated").waitFor();

  // What was shown is still there; what was asked again is new.
  await tab("Untitled.sql").click();
  await expect.poll(() => stock.textContent()).toBe("192");
  await run();
  await expect.poll(() => stock.textContent()).toBe("193");

  await tab("Untitled.sql").locator(".closeButton").click();
  await discard.click();
  await tab("Untitled.sql").waitFor({ state: "detached" });
  await page.keyboard.press("Control+Shift+W");
  await discard.click();
  const shop = page.getByRole("button", { name: "Sample Shop" });
  await shop.waitFor();
  await expect.poll(sessions).toBe(2);

  // It knows no objects itself.
  await shop.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open New Ostra Shell Console" }).click();
  await page.getByText("customers", { exact: true }).waitFor();
  await page.getByText("Welcome to the Ostra Shell").waitFor();
  const send = async (...commands: string[]) => {
    for (const command of commands) {
      await page.keyboard.type(command);
      await page.keyboard.press("Control+Enter");
    }
  };
  // What is sent while another command runs waits for that, but not for another transaction.
  await send("\\sql", "BEGIN;", "DO SLEEP(5);", "\\reconnect", "DROP SCHEMA shop;");
  await page.getByText("Cancelled: query was prematurely stopped").waitFor();
  await send("CREATE SCHEMA annex;");
  await page.locator(".schemasSectionTree").getByText("annex", { exact: true }).waitFor();
  await send("DO SLEEP(1);", "START TRANSACTION;");
  await page.getByText("TX OPEN").waitFor();
  await tab("Session to Sample Shop").locator(".closeButton").click();
  await page.getByText("A transaction is open and will be rolled back.").waitFor();
  await page.getByRole("dialog").getByText("Close", { exact: true }).click();
  await shop.waitFor();
  await expect.poll(sessions).toBe(2);
});
