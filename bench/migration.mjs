/*
 * Times clicks, key presses and the opening of a log on the page that offers showPlan and showLog.
 * Each part first calls runAnew with the view it needs, then acts on it through Playwright. The
 * slowest of the measured actions is reported, as that is the one a user notices.
 */
import { withPage } from "./shared/with-page.mjs";

/** How long the migration window works until what the user has done is on the screen. */
export function run() {
  return withPage("migration", async ({ measure, page, runAnew }) => {
    const slowest = async (actions) => {
      const times = [];
      for (const action of actions) times.push(await measure(action));
      return Math.max(...times);
    };
    // The exact name matters: without it "schema_3" would also match "schema_30". Five clicks
    // leave the box in the opposite state, so ticking and unticking are both measured.
    const clicks = (name) => {
      const box = page.getByRole("checkbox", { name, exact: true });
      return slowest(Array(5).fill(() => box.click()));
    };

    await runAnew("showPlan", 1021);
    await page.getByText("Migrate All Objects").click();
    await page.getByText("Migrate All User Accounts").click();
    // The result is dropped: these five clicks warm the code up for the five that count.
    await clicks("schema_3");
    const schema = await clicks("schema_3");
    const account = await clicks("'user'@'host3");

    await runAnew("showPlan", 1040);
    await page.locator('[id="database.name"]').click();
    await page.keyboard.type("warm");
    // One measured press for each of the 14 characters, spaces included.
    const key = await slowest([..."up and running"].map((one) => () => page.keyboard.press(one)));

    await runAnew("showLog");
    const log = await slowest([() => page.getByRole("button", { name: "Log" }).first().click()]);
    return [
      { name: "2,000 schemas: slowest of 5 ticks", unit: "ms", value: schema },
      { name: "10,000 accounts: slowest of 5 ticks", unit: "ms", value: account },
      { name: "form of the target: slowest key", unit: "ms", value: key },
      { name: "log of 200,000 lines: open", unit: "ms", value: log },
    ];
  });
}
