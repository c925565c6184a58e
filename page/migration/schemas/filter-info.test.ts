import { expect, it } from "vitest";
import type { MigrationFilterOptions, MigrationValues } from "../../../protocol/migration-records";
import { MigrationFilterInfo } from "./filter-info";

const kinds = "schemas tables views routines events libraries triggers users".split(" ");

function options(
  excluded: Record<string, string[]> = {},
  flags: Partial<MigrationFilterOptions> = {},
): MigrationValues {
  const filter = Object.fromEntries(
    kinds.map((kind) => [kind, { include: [], exclude: excluded[kind] ?? [] }]),
  );
  return {
    migrateTriggers: true,
    migrateRoutines: true,
    migrateLibraries: true,
    migrateEvents: true,
    migrateUsers: true,
    ...flags,
    filter,
  };
}

function filterInfo(received?: MigrationValues): MigrationFilterInfo {
  const info = new MigrationFilterInfo({
    planGetDataItem: async (what, schema) =>
      what === "tables"
        ? { tables: [`${schema} t1`, "t.2"], views: ["v"] }
        : { objects: [`${what} of ${schema}`] },
  });
  if (received) info.setOptions(received);
  return info;
}

it("sends what it was given, letter for letter", () => {
  const received = options(
    {
      schemas: ["`a``b`", "`dotted.name`"],
      tables: ["`c`.order`s", "`c`.`quoted`", "`d`.t.1"],
      triggers: ["`c`.before insert"],
      users: ["'reporting'@'%'", "'o''brien'@'10.%'"],
    },
    { migrateEvents: false },
  );
  const info = filterInfo({ ...received, later: ["kept"] });

  expect(info.getOptions()).toEqual({ ...received, later: ["kept"] });
  expect(info.isSchemaIncluded("a`b")).toBe(false);
  expect(info.isObjectExcluded("c", "tables", "order`s")).toBe(true);
});

it("keeps exclusions that don't count while everything is migrated", () => {
  const info = filterInfo(
    options({ schemas: ["`a`"], tables: ["`b`.t"], users: ["x"] }, { migrateTriggers: false }),
  );
  const before = info.getOptions();
  expect([info.migrateAllObjects, info.migrateAllUsers]).toEqual([false, false]);

  info.migrateAllObjects = true;
  info.migrateAllUsers = true;
  expect(info.getOptions()).toEqual(options());

  info.migrateAllObjects = false;
  info.migrateAllUsers = false;
  expect(info.getOptions()).toEqual(before);
});

it("leaves it to the user to go back to everything, whatever comes from the backend", () => {
  const info = filterInfo(options());
  Object.assign(info, { migrateAllObjects: false, migrateAllUsers: false });
  info.setOptions(options());
  expect([info.migrateAllObjects, info.migrateAllUsers]).toEqual([false, false]);
});

it("names only the schema when that is left out as a whole", () => {
  const info = filterInfo(options({ views: ["`a`.v"] }));
  info.setSchemaIncluded("a", false);
  expect(info.getOptions()).toEqual(options({ schemas: ["`a`"] }));
});

it("shows a type that is left out, which would otherwise be missing without a word", () => {
  expect(filterInfo(options({}, { migrateRoutines: false })).migrateAllObjects).toBe(false);
});

it("asks once for the tables and views of a schema, and keeps them over new options", async () => {
  const info = filterInfo(options());
  expect(await info.fetchSchemaObjects("s", "tables")).toEqual(["s t1", "t.2"]);
  info.setOptions(options({ tables: ["`s`.t.2"] }));
  expect(info.getSchemaObjects("s", "views")).toEqual(["v"]);
  expect(await info.fetchSchemaObjects("s", "events")).toEqual(["events of s"]);
});

it("refuses what it can't send", async () => {
  expect(() => filterInfo().getOptions()).toThrow("options not set");
  expect(() => filterInfo(options()).setObjectTypeIncluded("views", false)).toThrow(
    "Cannot set inclusion for tables or views",
  );
});
