/*
 * Checks what the application keeps from one start to the next, and what it does with a file
 * dropped on it. The tests that look for kept data start the application twice: the first run
 * makes a change and ends, the second has to show it. Database files are made directly with
 * SQLite, so that their contents are known beforehand.
 */
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect } from "vitest";
import { it } from "./client-test";
import type { HostApplication } from "./host-application";

/** Opens the application's preferences at the setting. */
async function openSetting(application: HostApplication, id: string) {
  const page = await application.page();
  // The ids contain dots, and in `#editor.showHidden` the part after the dot would be read as a
  // class. The attribute selector takes the id as it is.
  const setting = page.locator(`[id="${id}"]`);
  // The shortcut is pressed only when the start page is there to take it.
  await page.getByRole("button", { name: "Sample Shop" }).waitFor();
  await page.keyboard.press("Control+,");
  await setting.scrollIntoViewIfNeeded();
  return { page, setting };
}

it("knows a setting again that was changed just before the window closed", async ({ start }) => {
  const application = start();
  const first = await openSetting(application, "editor.showHidden");
  const checkbox = first.setting.getByRole("checkbox");
  expect(await checkbox.getAttribute("aria-checked")).toBe("false");
  await checkbox.click();
  // Asks the host to close right after the click, with no wait for saving. The change has to
  // survive that.
  await first.page.evaluate(() =>
    window.hostBridge!.postMessage({ source: "app", command: "closeInstance" }),
  );
  expect(await application.exited).toBe(0);

  const second = await openSetting(start(), "editor.showHidden");
  const isChecked = () => second.setting.getByRole("checkbox").getAttribute("aria-checked");
  // Polled, since the checkbox can be drawn before the stored value reaches it.
  await expect.poll(isChecked).toBe("true");
});

it("keeps a new connection to a file, and shows the tables in it", async ({ folder, start }) => {
  const file = join(folder, "notes.sqlite3");
  // Closed at once, so that the file is complete and free when the application opens it.
  new Database(file).exec("create table notes (text); create table tags (name)").close();

  const application = start();
  const first = await application.page();
  await first.getByRole("button", { name: "Sample Shop" }).waitFor();
  await first.locator("#newConnectionButton").click();
  await first.locator("#caption").fill("Notes");
  await first.locator("#databaseType").click();
  await first.getByText("Sqlite", { exact: true }).click();
  await first.locator("#dbFilePath").fill(file);
  await first.getByText("OK", { exact: true }).click();
  await first.getByRole("button", { name: "Notes" }).waitFor();
  // The first run must be over before the second reads what it has stored.
  await application.end();

  const second = await start().page();
  await second.getByRole("button", { name: "Notes" }).click();
  // A row's text joins its cells, so "Tables2" is the caption and the count of the two tables.
  // Further rows may stand in the tree, in any order.
  const tree = second.getByRole("region", { name: "Notes" });
  await expect
    .poll(() => tree.locator(".tabulator-row").allTextContents())
    .toEqual(expect.arrayContaining(["Tables2", "notes", "tags"]));
});

it("opens the connection editor with a database file that is dropped on the tiles", async ({
  folder,
  start,
}) => {
  // The space and the umlaut show whether the path arrives unescaped.
  const file = join(folder, "my notes ü.sqlite3");
  new Database(file).exec("create table notes (text)").close();
  const page = await start().page();
  await page.getByRole("button", { name: "Sample Shop" }).waitFor();

  // Sent through the DevTools protocol, because a script in the page cannot make a drop that
  // carries a real path.
  const devTools = await page.context().newCDPSession(page);
  // The drop goes 5 pixels inside the upper left corner of the tiles.
  const { x, y } = (await page.locator("#tilesHost").boundingBox())!;
  const drop = async (path: string) => {
    const data = { items: [], files: [path], dragOperationsMask: 7 };
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      await devTools.send("Input.dispatchDragEvent", { type, x: x + 5, y: y + 5, data });
    }
  };
  await drop(file);
  await expect.poll(() => page.locator("#dbFilePath").inputValue()).toBe(file);
});
