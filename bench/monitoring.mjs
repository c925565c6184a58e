/*
 * Measures repeated refreshes of a list of 5,000 threads and the drawing of a map of 20,000
 * tables. The list is scrolled and a row selected first, so that the run can tell whether
 * refreshes keep both. The refreshes are timed, then repeated untimed to see how memory grows. The
 * map is then drawn, zoomed into and left again.
 */
import { withPage } from "./shared/with-page.mjs";

/** What a page that reads again and again costs, and a map of very many tables. */
export function run() {
  return withPage("monitoring", async ({ measure, page, runAnew }) => {
    await runAnew("showConnections");
    const rows = page.locator(".tabulator-row");
    await rows.first().waitFor();
    // The wheel acts on what lies under the mouse, so the pointer must be over the list before it
    // turns.
    await page.mouse.move(400, 400);
    await page.mouse.wheel(0, 20_000);
    await page.waitForTimeout(500);
    await rows.nth(10).click();
    // The scroll position and the digits at the start of the selected row's text, or undefined in
    // the second place if no row is selected.
    const state = () =>
      page.evaluate(() => [
        document.querySelector(".tabulator-tableholder").scrollTop,
        document.querySelector(".tabulator-selected")?.textContent.match(/^\d+/)?.[0],
      ]);
    const before = await state();
    // Playwright's own way to a button costs more than some refreshes.
    const refresh = () =>
      page.evaluate(() => document.querySelector("[aria-label='Refresh'][data-tooltip]").click());
    const refreshes = [];
    for (let round = 0; round < 10; round++) {
      refreshes.push(
        await measure(async () => {
          // The pause lets the asynchronous answer and the redrawing happen within the measured
          // action.
          await refresh();
          await page.waitForTimeout(300);
        }),
      );
    }
    // Taken after ten refreshes, so that what the first ones set up for good does not count as
    // growth.
    const memory = await page.evaluate("usedMemory()");
    for (let round = 0; round < 20; round++) {
      await refresh();
      await page.waitForTimeout(150);
    }
    const growth = (await page.evaluate("usedMemory()")) - memory;
    // Arrays compare by identity, so both are turned into text, such as "400,12". The check spans
    // all 30 refreshes.
    const isKept = String(await state()) === String(before);

    const map = page.getByRole("img", { name: "Table sizes treemap" });
    await runAnew("showNothing");
    const first = await measure(async () => {
      await page.evaluate("showTableSizes()");
      await map.locator("[data-schema]").first().waitFor();
    });
    // The zoom counts as done when the button that leads back is visible.
    const zoom = await measure(async () => {
      await map.click({ position: { x: 200, y: 200 } });
      await page.getByRole("button", { name: "< Back" }).waitFor();
    });
    const back = await measure(() =>
      page.evaluate(() =>
        document.querySelector(".tableSizes [role=button], .tableSizes button").click(),
      ),
    );
    // The sixth of the ten sorted times, as 10 >> 1 is 5.
    const middle = refreshes.sort((one, other) => one - other)[refreshes.length >> 1];
    return [
      { name: "5,000 threads: a refresh", unit: "ms", value: middle },
      { name: "5,000 threads: selection and place kept", value: isKept ? "yes" : "no" },
      { name: "5,000 threads: memory after 20 more refreshes", unit: "MB", value: growth },
      { name: "20,000 tables: first map", unit: "ms", value: first },
      { name: "20,000 tables: zoom to a schema", unit: "ms", value: zoom },
      { name: "20,000 tables: back to all", unit: "ms", value: back },
    ];
  });
}
