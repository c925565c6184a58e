import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { it } from "./client-test";

it("writes connections to a file and reads them back, each in a dialog that keys serve", async ({
  folder,
  start,
}) => {
  const page = await start().page();
  const path = join(folder, "shop.json");
  const choose = async (command: string, field: string) => {
    await page.getByRole("button", { name: "Sample Shop" }).waitFor();
    await page.locator("#connectionBrowserActionsButton").click();
    await page.getByText(command, { exact: true }).click();
    await page.getByRole("textbox", { name: field }).fill(path);
    await page.keyboard.press("Enter");
  };
  await choose("Export Connections...", "Name");
  await page.getByText(`The connections were saved to ${path}.`).waitFor();
  expect(JSON.parse(readFileSync(path, "utf8")).connections).toHaveLength(1);
  await choose("Import Connections...", "Folder");
  await expect.poll(() => page.getByRole("button", { name: "Sample Shop" }).count()).toBe(2);
});
