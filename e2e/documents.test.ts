import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright";
import { expect } from "vitest";
import { it } from "./client-test";
import type { HostApplication } from "./host-application";
import { openShop, untilTyping } from "./user";

it("keeps a script in a file, and asks before work is lost", async ({ folder, start }) => {
  const application = start();
  const page = await application.page();
  const tab = (name: string) => page.getByRole("tab", { name });
  const question = page.getByRole("dialog");
  const text = () => page.locator(".view-lines").first().textContent();
  const unsaved = page.locator(".dirtyIndicator");
  const path = join(folder, "orders.sql");

  await openShop(page);
  await page.keyboard.type("SELECT 1;");
  await unsaved.waitFor({ state: "attached" });
  await page.keyboard.press("Control+S");
  await page.getByRole("textbox", { name: "Name" }).fill(path);
  await page.keyboard.press("Enter");
  await tab("orders.sql").waitFor();
  await unsaved.waitFor({ state: "detached" });
  expect(readFileSync(path, "utf8")).toBe("SELECT 1;");

  // With the focus the dialog has given back what the clipboard goes by.
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Control+X");
  await expect.poll(text).toBe("");
  await page.keyboard.press("Control+V");
  await expect.poll(text).toBe("SELECT\u00a01;");

  // Known by its name now, the file is written without a question.
  await page.keyboard.type(" SELECT 2;");
  await unsaved.waitFor({ state: "attached" });
  await page.keyboard.press("Control+S");
  await unsaved.waitFor({ state: "detached" });

  // The window stays, with all that is in it.
  await page.keyboard.type(" SELECT 3;");
  await unsaved.waitFor({ state: "attached" });
  await page.evaluate(() =>
    window.hostBridge!.postMessage({ source: "app", command: "closeInstance" }),
  );
  await question.getByText("There are unsaved documents.").waitFor();
  // The menu's keys do nothing behind a question.
  await page.keyboard.press("Control+N");
  await question.getByText("Cancel", { exact: true }).click();
  await question.waitFor({ state: "hidden" });
  await expect.poll(text).toBe("SELECT 1; SELECT 2; SELECT 3;".replaceAll(" ", "\u00a0"));
  expect(await tab("Untitled").count()).toBe(0);

  await page.keyboard.press("Control+W");
  await question.getByText("Discard", { exact: true }).click();
  await openShop(page);
  await page.keyboard.press("Control+O");
  await page.getByRole("textbox", { name: "Folder" }).fill(folder);
  await page.keyboard.press("Enter");
  await page.getByText("orders.sql").dblclick();
  await tab("orders.sql").waitFor();
  await expect.poll(text).toBe("SELECT 1; SELECT 2;".replaceAll(" ", "\u00a0"));
  await expect.poll(() => unsaved.count()).toBe(0);

  // Opened once more, it would be saved over what is typed here.
  await untilTyping(page);
  await page.keyboard.type("-- ");
  await page.keyboard.press("Control+O");
  await page.getByRole("textbox", { name: "Folder" }).fill(folder);
  await page.keyboard.press("Enter");
  const file = page.getByTitle("orders.sql", { exact: true });
  await file.dblclick();
  await file.waitFor({ state: "hidden" });
  await expect.poll(text).toBe("-- SELECT 1; SELECT 2;".replaceAll(" ", "\u00a0"));
  expect(await tab("orders.sql").count()).toBe(1);

  // Nothing is lost while the text is still being written.
  await page.keyboard.press("Control+S");
  await page.keyboard.press("Control+W");
  await tab("orders.sql").waitFor({ state: "detached" });
  expect(readFileSync(path, "utf8")).toBe("-- SELECT 1; SELECT 2;");
});

it("brings back what was not saved when the application is killed", async ({ start }) => {
  const open = async (application: HostApplication) => {
    const page = await application.page();
    await openShop(page);
    return page;
  };
  const killed = start();
  const page = await open(killed);
  for (const text of ["SELECT 1;", "SELECT 2;", "SELECT 'still here';"]) {
    if (text !== "SELECT 1;") await page.keyboard.press("Control+N");
    await expect.poll(() => page.locator(".view-lines").allTextContents()).toEqual([""]);
    await page.keyboard.type(text);
    await expect.poll(() => isOnDisk(killed, text)).toBe(true);
  }
  await page.getByRole("tab", { name: "Untitled-1.sql" }).locator(".closeButton").click();
  await page.getByRole("dialog").getByText("Discard", { exact: true }).click();
  // It may hold a password.
  await expect.poll(() => isOnDisk(killed, "SELECT 2;")).toBe(false);
  killed.process.kill("SIGKILL");
  await killed.end();

  const again = start();
  const next = await open(again);
  const text = next.locator(".view-lines").first();
  await expect.poll(() => text.textContent()).toBe("SELECT\u00a0'still\u00a0here';");
  await next.locator(".dirtyIndicator").first().waitFor({ state: "attached" });
  const names = ["Untitled.sql", "Untitled-2.sql"];
  const tabs = next.getByRole("tab", { name: "Untitled" });
  await expect.poll(() => tabs.allTextContents()).toEqual(names);

  // Given up with the tabs, they stay away.
  for (const name of names.toReversed()) {
    await next.keyboard.press("Control+W");
    await next.getByRole("dialog").getByText("Discard", { exact: true }).click();
    await next.getByRole("tab", { name }).waitFor({ state: "detached" });
  }
  await expect.poll(() => isOnDisk(again, "still here")).toBe(false);
});

it("brings a notebook back with the rows as they were changed last", async ({ start }) => {
  const open = async (application: HostApplication) => {
    const page = await application.page();
    await page.getByRole("button", { name: "Sample Shop" }).click();
    return { page, name: page.locator(".resultGrid .tabulator-cell").nth(1) };
  };
  const killed = start();
  const { name, page } = await open(killed);
  await page.getByText("customers", { exact: true }).click({ button: "right" });
  await page.getByText("Select Rows", { exact: true }).click();
  await expect.poll(() => keptTexts(page)).toContain("Hana");
  await name.dblclick();
  await page.keyboard.press("Control+A");
  await page.keyboard.type("Mended");
  await page.keyboard.press("Enter");
  await page.locator("#applyButton").click();
  await expect.poll(() => keptTexts(page)).toContain("Mended");
  killed.process.kill("SIGKILL");
  await killed.end();

  const next = await open(start());
  await expect.poll(() => next.name.textContent()).toBe("Mended");
});

/** The copies of unsaved texts: those of notebooks are written in a form that no search finds on disk. */
function keptTexts(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const { storageBuckets } = navigator as unknown as {
      storageBuckets: {
        keys(): Promise<string[]>;
        open(name: string): Promise<{ indexedDB: IDBFactory }>;
      };
    };
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const texts: unknown[] = [];
    for (const name of await storageBuckets.keys()) {
      const { indexedDB } = await storageBuckets.open(name);
      for (const { name: database } of await indexedDB.databases()) {
        const opened = await done(indexedDB.open(database!));
        const [store] = opened.objectStoreNames;
        if (store) texts.push(await done(opened.transaction(store).objectStore(store).getAll()));
        opened.close();
      }
    }
    return JSON.stringify(texts);
  });
}

/** Whether a text stands in any file of the user's. It gets there some seconds later. */
function isOnDisk({ userData }: HostApplication, text: string): boolean {
  const files = readdirSync(userData, { recursive: true, withFileTypes: true });
  return files.some((file) => {
    try {
      return file.isFile() && readFileSync(join(file.parentPath, file.name)).includes(text);
    } catch {
      // Gone in the meantime.
      return false;
    }
  });
}
