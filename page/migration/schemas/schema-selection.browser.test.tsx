/*
 * Runs the schema selection in a real browser with a real filter model and a stubbed client. One
 * test clicks through the exclusions and compares the options that come out; the other starts from
 * options with an exclusion and checks the count shown.
 */
import { expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MigrationFilterInfo } from "./filter-info";
import { SchemaSelection } from "./schema-selection";

const list = (exclude: string[] = []) => ({ include: [], exclude });

/**
 * The given filter lists replace the empty ones of the same name, so a test names only what
 * differs from a migration of everything.
 */
const options = (filter = {}) => ({
  migrateTriggers: true,
  migrateRoutines: true,
  migrateLibraries: true,
  migrateEvents: true,
  migrateUsers: true,
  filter: {
    schemas: list(),
    tables: list(),
    views: list(),
    routines: list(),
    events: list(),
    libraries: list(),
    triggers: list(),
    users: list(),
    ...filter,
  },
});

const numbered = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name}${index}`);

async function selection(received = options()) {
  const filterInfo = new MigrationFilterInfo({
    // Each request gets the same answer, so whichever schema is opened has the tables a, b and c.
    planGetDataItem: async () => ({ tables: ["a", "b", "c"], views: [] }),
  });
  // Must come before rendering, since the grid looks for existing exclusions as soon as it is
  // mounted.
  filterInfo.setOptions(received);
  const contents = { schemas: numbered("shop", 2000), accounts: numbered("'u'@'h", 10_000) };
  await render(<SchemaSelection data={{ contents }} filterInfo={filterInfo} />);
  return filterInfo;
}

it("sends what was unticked: a schema, a type, an object and an account", async () => {
  const filterInfo = await selection();
  await page.getByRole("switch", { name: "Migrate All Objects" }).click();
  await page.getByRole("checkbox", { name: "shop0" }).click();
  await page.getByRole("checkbox", { name: "Events" }).click();
  // The schema's name is followed by one dash for each of the six object types.
  await expect.element(page.getByRole("row", { name: /^shop0/ })).toHaveTextContent("shop0------");

  // The space after the name keeps shop10 and shop1000 from matching.
  const row = page.getByRole("row", { name: /^shop1 / });
  await row.getByRole("button", { name: "all" }).first().click();
  await page.getByRole("checkbox", { name: "b", exact: true }).click();
  await expect.element(page.getByText("1 objects excluded")).toBeVisible();
  await page.getByRole("button", { name: "OK" }).click();
  await expect.element(row.getByRole("button", { name: "2 of 3" })).toBeVisible();

  await page.getByRole("switch", { name: "Migrate All User Accounts" }).click();
  await page.getByRole("checkbox", { name: "'u'@'h1", exact: true }).click();
  // An unticked type turns its own flag off and adds nothing to the lists, while schemas, objects
  // and accounts appear as names.
  expect(filterInfo.getOptions()).toEqual({
    ...options({
      schemas: list(["`shop0`"]),
      tables: list(["`shop1`.b"]),
      users: list(["'u'@'h1"]),
    }),
    migrateEvents: false,
  });
});

it("counts the objects that an earlier session has left out", async () => {
  await selection(options({ tables: list(["`shop2`.a"]) }));
  const row = page.getByRole("row", { name: /^shop2 / });
  await expect.element(row.getByRole("button", { name: "2 of 3" })).toBeVisible();
});
