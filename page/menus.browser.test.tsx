import { expect, it } from "vitest";
import type { MenuEntry } from "./app/commands/command-menu";
import { CdmEntityType } from "./app/entries/entity-types";
import { features } from "./features";
import type { CdmEntry } from "./main/connections/tree/cdm-entry";
import { sideBarCommands } from "./main/documents/commands/side-bar-commands";
import { menuOf } from "./main/side-bar/menus";

/** Told, but never to be chosen. */
const notOffered = [
  "clipboardInsertStatementMenuItem",
  "clipboardUpdateStatementMenuItem",
  "editorColumnNameMenuItem",
  "editorInsertStatementMenuItem",
  "editorUpdateStatementMenuItem",
  "vyr.dumpSchemaToDisk",
  "vyr.dumpSchemaToDiskForVesk",
  "vyr.kalo.bootstrapLocalRouter",
  "vyr.kalo.dumpCreateSchemaSql",
  "vyr.kalo.dumpCreateSchemaSqlIncludeDatabaseEndpoints",
  "vyr.kalo.dumpObjectToJSONFile",
  "vyr.kalo.dumpSchemaToJSONFile",
  "vyr.kalo.exportCreateDbObjectSql",
  "vyr.kalo.exportServiceSdk",
  "vyr.kalo.killLocalRouters",
  "vyr.kalo.loadObjectFromJSONFile",
  "vyr.kalo.loadSchemaFromJSONFile",
  "vyr.kalo.startLocalRouter",
  "vyr.kalo.stopLocalRouter",
  "vyr.vesk.loadToVantor",
];

it("has a command for each entry of the trees' menus", () => {
  const own = sideBarCommands({} as never, {} as never);
  const all = [...features.flatMap(({ commands = [] }) => commands), ...own];
  const table = new Map(all.map((command) => [command.id, command]));
  const idsOf = (entry: MenuEntry<CdmEntry>): string[] =>
    entry === "-" ? [] : "entries" in entry ? entry.entries.flatMap(idsOf) : [entry.id];
  const types = Object.values(CdmEntityType).filter((type) => typeof type === "number");
  const subTypes = [
    CdmEntityType.StoredProcedure,
    CdmEntityType.StoredFunction,
    CdmEntityType.Library,
  ];
  const entries = [
    ...types.map((type) => ({ type, state: {}, details: {} })),
    ...subTypes.map((subType) => ({ type: CdmEntityType.SchemaGroup, subType, state: {} })),
  ] as unknown as CdmEntry[];
  const ids = entries.flatMap((entry) => menuOf(entry, table).flatMap(idsOf));
  expect([...new Set(ids)].filter((id) => !table.has(id)).sort()).toEqual(notOffered);
});
