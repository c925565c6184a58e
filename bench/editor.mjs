import { withPage } from "./shared/with-page.mjs";

/** What the code editor takes for keys, long scripts, names and results. */
export function run() {
  return withPage("editor", async ({ load, measure, page, runAnew: ask }) => {
    const percentile = (times, share) => times[Math.floor(times.length * share)];
    const bare = await ask("typeKeys", true);
    const keys = await ask("typeKeys", false);
    const keyRow = (name, share) => ({
      name,
      value: percentile(keys, share),
      unit: "ms",
      ratio: percentile(keys, share) / percentile(bare, share),
    });
    const [checked, pause] = await ask("openScript");
    const [firstList, laterList, requests] = await ask("complete");
    const [firstRow, allRows] = await ask("showRows");
    const [short, long] = [await ask("runScript", 1000), await ask("runScript", 2000)];
    const texts = [];
    const dumps = ["100,000 lines", "lines of 1 MB", "one statement of 20 MB"];
    for (const name of ["200 lines", ...dumps, "lines of 1 MB in a notebook"]) {
      await load("openText");
      await page.evaluate((each) => window.makeText(each), name);
      const colours = await measure(() => page.evaluate((each) => window.openText(each), name));
      await page.waitForTimeout(3000);
      await page.evaluate(() => window.goToMiddle());
      const times = [];
      for (const key of "1, 23, 45") times.push(await measure(() => page.keyboard.press(key)));
      times.sort((a, b) => a - b);
      texts.push({ name, colours, key: percentile(times, 0.5) });
    }
    const change = await ask("switchDocuments");
    return [
      keyRow("a key in 20,000 lines, median (bare component = 1)", 0.5),
      keyRow("a key in 20,000 lines, 95 % of all below (bare component = 1)", 0.95),
      { name: "2,000 statements opened: all checked", value: checked, unit: "ms" },
      { name: "2,000 statements opened: longest pause of the page", value: pause, unit: "ms" },
      { name: "suggestions with 5,000 tables: first list with them", value: firstList, unit: "ms" },
      { name: "suggestions with 5,000 tables: next list", value: laterList, unit: "ms" },
      { name: "suggestions with 5,000 tables: requests to the backend", value: requests },
      { name: "result of 100,000 rows: first row", value: firstRow, unit: "ms" },
      { name: "result of 100,000 rows: all", value: allRows, unit: "ms" },
      {
        name: "output of 2,000 statements (of 1,000 = 1, at most 2.5)",
        value: long,
        unit: "ms",
        ratio: long / short,
      },
      ...texts.flatMap(({ colours, key, name }) => [
        {
          name: `${name}: first colours (200 lines = 1)`,
          value: colours,
          unit: "ms",
          ratio: colours / texts[0].colours,
        },
        {
          name: `${name}: a key in the middle (200 lines = 1)`,
          value: key,
          unit: "ms",
          ratio: key / texts[0].key,
        },
      ]),
      { name: "to another notebook with ten results of 10,000 rows", value: change, unit: "ms" },
    ];
  });
}
