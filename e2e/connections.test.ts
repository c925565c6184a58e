import { rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { Page } from "playwright";
import { afterEach, beforeEach, expect, it } from "vitest";
import { createAppFolder, HostApplication, removeAppFolder } from "./host-application";

let folder: string;
let application: HostApplication;

beforeEach(() => {
  folder = createAppFolder("");
  const build = join(folder, "frontend", "build");
  rmSync(build, { recursive: true });
  symlinkSync(join(import.meta.dirname, "..", "frontend", "build"), build);
});
afterEach(async () => {
  await application.end();
  removeAppFolder(folder);
});

async function start(): Promise<Page> {
  application = new HostApplication(folder, { environment: { OSTRA_TEST_BROWSER: "1" } });
  return application.page();
}

it("keeps a new connection to a file, and shows the tables in it", async () => {
  const file = join(folder, "notes.sqlite3");
  new Database(file).exec("create table notes (text); create table tags (name)").close();

  const first = await start();
  await first.getByText("Sample Shop").waitFor();
  await first.locator("#newConnectionButton").click();
  await first.locator("#caption").fill("Notes");
  await first.locator("#databaseType").click();
  await first.getByText("Sqlite", { exact: true }).click();
  await first.locator("#dbFilePath").fill(file);
  await first.getByText("OK", { exact: true }).click();
  await first.getByText("Notes", { exact: true }).waitFor();
  await application.end();

  const second = await start();
  await second.getByText("Notes", { exact: true }).click();
  const tree = second.getByRole("region", { name: "Notes" });
  await tree.getByText("notes", { exact: true }).waitFor();
  expect(await tree.locator(".tabulator-row").allTextContents()).toEqual(
    expect.arrayContaining(["Tables2", "notes", "tags"]),
  );
});
