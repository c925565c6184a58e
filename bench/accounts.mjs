import { withPage } from "./shared/with-page.mjs";

/** How long the page works until what the user has done is on the screen. */
export function run() {
  return withPage("accounts", async ({ measure, page, runAnew }) => {
    await runAnew("showAccounts");
    await page.locator(".accountGrid .tabulator-row").first().waitFor();
    await page.getByPlaceholder(/^Search users/).click();
    await page.waitForTimeout(3000);
    const keys = [];
    for (const key of "table_4") keys.push(await measure(() => page.keyboard.press(key)));

    await page.evaluate("showRights()");
    const schema = page.getByRole("treeitem", { name: "schema_0" });
    await schema.click();
    const expand = await measure(async () => {
      await page.keyboard.press("ArrowRight");
      await page.getByRole("treeitem", { name: "table_0", exact: true }).waitFor();
    });
    const table = page.getByRole("treeitem", { name: "table_5", exact: true });
    await table.scrollIntoViewIfNeeded();
    const clicks = [];
    for (let round = 0; round < 5; round++) {
      clicks.push(await measure(() => table.click()));
      await schema.click();
    }
    return [
      { name: "5,000 accounts: first key of a search", unit: "ms", value: keys[0] },
      {
        name: "5,000 accounts: slowest key after it",
        unit: "ms",
        value: Math.max(...keys.slice(1)),
      },
      { name: "schema of 5,000 tables: expand", unit: "ms", value: expand },
      { name: "schema of 5,000 tables: click", unit: "ms", value: Math.min(...clicks) },
    ];
  });
}
