import { withPage } from "./shared/with-page.mjs";

/** Reading documents with every digit, and shaping the fields of a large table. */
export function run() {
  return withPage("rest", async ({ runAnew }) => {
    const reading = await runAnew("measureReading", 10);
    const few = await runAnew("measureClicks", { columns: 10, keys: 2 });
    const many = await runAnew("measureClicks", { columns: 300, keys: 40 });
    return [
      {
        name: "10 MB of documents, against the plain reader",
        value: reading.exact,
        unit: "ms",
        ratio: reading.exact / reading.plain,
      },
      {
        name: "fields of 300 columns and 40 keys: work for a click, against 10 and 2",
        value: many,
        unit: "ms",
        ratio: many / few,
      },
    ];
  });
}
