import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { it } from "./client-test";
import { listen } from "./user";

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
  const told = await listen(page);
  await choose("Export Connections...", "Name");
  await told(`The connections were saved to ${path}.`);
  expect(JSON.parse(readFileSync(path, "utf8")).connections).toHaveLength(1);
  await choose("Import Connections...", "Folder");
  await expect.poll(() => page.getByRole("button", { name: "Sample Shop" }).count()).toBe(2);
});
