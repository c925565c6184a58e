import { withPage } from "./shared/with-page.mjs";

const aFrame = 1000 / 60;

/** What it takes to find something among many schemas, and how that grows. */
export function run() {
  return withPage("side-bar", async ({ runAnew: ask }) => {
    const [firstOfFew, keysOfFew] = await ask("search", [10, 200]);
    const [first, keys] = await ask("search", [100, 200]);
    const longest = Math.max(...keys);
    const median = (times) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)];
    return [
      {
        name: "search in 100 schemas with 20,000 tables: first one found (10 schemas = 1)",
        value: first,
        unit: "ms",
        ratio: first / firstOfFew,
      },
      {
        name: "search in 100 schemas: each further key (10 schemas = 1)",
        value: median(keys),
        unit: "ms",
        ratio: median(keys) / median(keysOfFew),
      },
      {
        name: "search in 100 schemas: longest key (a frame = 1)",
        value: longest,
        unit: "ms",
        ratio: longest / aFrame,
      },
    ];
  });
}
