import { expect, it } from "vitest";
import { createAppFolder, HostApplication, removeAppFolder } from "./host-application";
import { openShop } from "./user";

it("makes documents of two tables, takes a changed one, and finds the view again as it was", async () => {
  const folder = createAppFolder();
  const application = new HostApplication(folder, { environment: { OSTRA_TEST_BROWSER: "1" } });
  try {
    const page = await application.page();
    const dialog = page.getByRole("dialog");
    const field = (name: string) => dialog.getByRole("checkbox", { name, exact: true });
    const tree = page.getByRole("region", { name: "Sample Shop" });
    const choose = async (entry: string, command: string) => {
      await tree.getByText(entry, { exact: true }).click({ button: "right" });
      await page.getByRole("menuitem", { name: command }).click();
    };
    await openShop(page);
    await choose("customers", "Create a JSON Duality View...");
    await field("city").click();
    await field("orders").click();
    await field("status").click();
    await dialog.getByText("UPDATE", { exact: true }).click();
    await dialog.getByText("OK", { exact: true }).click();
    await dialog.waitFor({ state: "detached" });

    await page.locator(".monaco-editor").click();
    await page.keyboard.insertText(
      `UPDATE customers_dv SET data = JSON_SET(data, "$.city", "Elsewhere") WHERE data->"$._id" = 1;
      SELECT data FROM customers_dv WHERE data->"$._id" = 1;`,
    );
    await page.keyboard.press("Control+Enter");
    const cell = page.locator(".resultGrid .tabulator-cell").first();
    await expect
      .poll(() => cell.textContent())
      .toMatch(/"city": "Elsewhere", "orders": \[\{"id": \d+, "status": "/);

    await tree.getByText("Views", { exact: true }).click();
    await page.keyboard.press("ArrowRight");
    await choose("customers_dv", "Edit JSON Duality View ...");
    await expect.poll(() => field("status").isChecked()).toBe(true);
    await expect.poll(() => field("city").isChecked()).toBe(true);
    await expect.poll(() => field("email").isChecked()).toBe(false);
  } finally {
    await application.end();
    removeAppFolder(folder);
  }
});
