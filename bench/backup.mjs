import { withPage } from "./shared/with-page.mjs";

/** What the page costs while it is open and nothing happens. */
export function run() {
  return withPage("backup", async ({ page, runAnew, workingTime }) => {
    await runAnew("showBackups");
    await page.locator(".activityRows .tabulator-row").first().waitFor();
    await page.waitForTimeout(3000);
    const polls = await page.evaluate("countPolls()");
    const start = await workingTime();
    await page.waitForTimeout(10_000);
    const work = (await workingTime()) - start;
    const count = (await page.evaluate("countPolls()")) - polls;
    return [
      {
        name: "2,000 backup activities: work of one poll",
        unit: "ms",
        value: Math.round((10 * work) / count) / 10,
      },
    ];
  });
}
