import type { Page } from "playwright";
import { expect } from "vitest";

/** Opens the sample with a script. */
export async function openShop(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await page.getByRole("tab", { name: "Untitled" }).first().waitFor();
  await untilTyping(page);
}

/** Opens the sample with a notebook. */
export async function openNotebook(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Sample Shop" }).hover();
  await page.locator("#tileNewNotebookAction").click();
  await page.getByText("Querying your Vantor Data").waitFor();
  await untilTyping(page);
}

/** Opens a notebook beside what is open for the connection on the screen. */
export async function addNotebook(page: Page): Promise<void> {
  await page.locator("#desktopTitlebarAddButton").click();
  await page.getByRole("menuitem", { name: "New Notebook" }).click();
  await page.getByText("Querying your Vantor Data").waitFor();
  await untilTyping(page);
}

/** Keys go into the text on the screen from now on. */
export async function untilTyping(page: Page): Promise<void> {
  await page.locator(".monaco-editor.focused").waitFor();
}

/** Adds a connection to an SQLite file to the home screen. */
export async function addFile(page: Page, caption: string, file: string): Promise<void> {
  await page.locator("#newConnectionButton").click();
  await page.locator("#caption").fill(caption);
  await page.locator("#databaseType").click();
  await page.getByText("Sqlite", { exact: true }).click();
  await page.locator("#dbFilePath").fill(file);
  await page.getByText("OK", { exact: true }).click();
  await page.getByRole("button", { name: caption }).waitFor();
}

/** Leads to another connection that is open, or to the home screen. */
export async function showPage(page: Page, name: string): Promise<void> {
  await page.locator("#workspaceSelector").click();
  await page.getByRole("option", { name, exact: true }).click();
}

/** What notifications say from now on, and when. They go by themselves, on a slow machine before a test has looked. */
export const notifications = (page: Page) =>
  page.evaluateHandle(() => {
    const told: { text: string; time: number }[] = [];
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
        if (node instanceof Element && node.matches(".toast"))
          told.push({ text: node.textContent, time: Date.now() });
      }
    }).observe(document.querySelector(".notificationCenter")!, { childList: true });
    return told;
  });

/** For a test that waits for one of them. */
export async function listen(page: Page): Promise<(text: string) => Promise<void>> {
  const told = await notifications(page);
  return (text) =>
    expect
      .poll(async () => (await told.jsonValue()).map((each) => each.text).join("\n"))
      .toContain(text);
}
