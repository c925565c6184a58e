import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { createAppFolder, HostApplication, removeAppFolder } from "./host-application";
import { openNotebook } from "./user";

let folder: string;
let application: HostApplication;

beforeEach(() => {
  folder = createAppFolder();
});
afterEach(async () => {
  await application.end();
  removeAppFolder(folder);
});

async function start() {
  application = new HostApplication(folder, { environment: { OSTRA_TEST_BROWSER: "1" } });
  const page = await application.page();
  await openNotebook(page);
  return page;
}

it("finds a notebook again on the next day, with its rows and its plan", async () => {
  const page = await start();
  const rows = page.locator(".resultGrid .tabulator-row");
  await page.keyboard.type("SELECT name FROM prod");
  // The key takes the one that is marked.
  await page.locator(".suggest-widget .focused").getByText("products").waitFor();
  await page.keyboard.press("Tab");
  await page.keyboard.type(" WHERE id = 5;");
  await page.keyboard.press("Control+Enter");
  await expect.poll(() => rows.allTextContents()).toEqual(["Espresso cups, set of 4"]);

  await page.keyboard.type("SELECT * FROM orders WHERE id = 7;");
  await page.locator("#desktopTitlebarRunButton").getByRole("button", { name: "More" }).click();
  await page.getByText("Visual Explain", { exact: true }).click();
  await page.getByText("Single row look-up").waitFor();

  await page.keyboard.press("Control+S");
  await page.getByRole("textbox", { name: "Name" }).fill(join(folder, "findings"));
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "findings.ostra-notebook" }).waitFor();
  await page.evaluate(() =>
    window.hostBridge!.postMessage({ source: "app", command: "closeInstance" }),
  );
  expect(await application.exited).toBe(0);

  const next = await start();
  // The dialogs begin where the last file lies.
  await next.keyboard.press("Control+S");
  const shown = next.getByRole("textbox", { name: "Folder" });
  await expect.poll(() => shown.inputValue()).toBe(folder);
  await next.keyboard.press("Escape");
  await next.keyboard.press("Control+O");
  await next.getByText("findings.ostra-notebook").dblclick();
  await next.getByText("Single row look-up").waitFor();
  await expect
    .poll(() => next.locator(".resultGrid .tabulator-row").allTextContents())
    .toEqual(["Espresso cups, set of 4"]);
});
