import { beforeEach, expect, it } from "vitest";
import { CdmEntityType } from "../../../app";
import { setUi, type UiLayer, ui } from "../../../base";
import type { ConnectionEntryImpl } from "./connection-entry";
import { findRestService } from "./rest-service";
import { SchemaEntry } from "./schema-objects";

/** What a server of the newest version answers; the embedded one has no duality views. */
const lists: Record<string, string[]> = { View: ["a", "both"], Jdv: ["both", "j"] };
let routines = [
  { name: "twice", type: "PROCEDURE", language: "SQL" },
  { name: "twice", type: "FUNCTION", language: "JAVASCRIPT" },
];
let status: object;
let announced: string[];
let messages: string[];
let answers: string[];

const connection = {
  details: { version: 90400 },
  accessManager: {
    notifySubscribers: (changes: Array<{ action: string; entry: { caption: string } }>) =>
      announced.push(...changes.map(({ action, entry }) => `${action} ${entry.caption}`)),
  },
  backend: {
    hasSession: true,
    getSchemaObjectNames: async (_schema: string, type: string) => lists[type],
    getRoutinesMetadata: async () => routines,
    getTableObjectNames: async () => {
      throw new Error("Gone away.");
    },
    kalo: { status: async () => status, configure: async () => messages.push("configured") },
  },
} as unknown as ConnectionEntryImpl;

beforeEach(() => {
  announced = [];
  messages = [];
  const show = async (text: string) => messages.push(text);
  setUi({
    ...ui,
    showErrorMessage: show,
    showInformationMessage: show,
    confirm: async () => answers.shift(),
    createStatusBarItem: () => ({ dispose: () => {} }),
  } as unknown as UiLayer);
});

const { Jdv, View } = CdmEntityType;

it.each([
  [90300, [`${View} a`, `${View} both`]],
  [90400, [`${View} a`, `${Jdv} both`, `${Jdv} j`]],
])("a server of version %i has the views %j", async (version, views) => {
  connection.details.version = version;
  const group = new SchemaEntry(connection, "s").views;
  await group.refresh();
  expect(group.members.map(({ caption, type }) => `${type} ${caption}`)).toEqual(views);
});

it("tells a procedure from a function of the same name, also when one is dropped", async () => {
  const schema = new SchemaEntry(connection, "s");
  await schema.procedures.refresh();
  await schema.functions.refresh();
  const [twice] = schema.functions.members;
  expect(twice).toMatchObject({ schema: "s", language: "JAVASCRIPT" });
  routines = routines.slice(1);
  await schema.procedures.refresh();
  await schema.functions.refresh();
  expect(schema.procedures.members).toEqual([]);
  expect(schema.functions.members).toEqual([twice]);
  expect(announced).toEqual(["remove twice"]);
});

it("keeps what it has when a list cannot be loaded, and says so", async () => {
  lists.Table = ["t"];
  const { tables } = new SchemaEntry(connection, "s");
  await tables.refresh();
  const [, , foreignKeys] = tables.members[0].getChildren!();
  expect(await foreignKeys.refresh!()).toBe(false);
  expect(messages).toEqual(["Cannot load foreign keys for table t: Gone away."]);
});

it("keeps the entries of the faster one of two listings", async () => {
  let answer = (_names: string[]) => {};
  lists.Table = new Promise<string[]>((resolve) => (answer = resolve)) as never;
  const { tables } = new SchemaEntry(connection, "s");
  const slow = tables.refresh();
  lists.Table = ["t"];
  await tables.refresh();
  const [table] = tables.members;
  answer(["t", "u"]);
  await slow;
  expect(tables.members.map(({ caption }) => caption)).toEqual(["t", "u"]);
  expect(tables.members[0]).toBe(table);
});

const upgrade = { majorUpgradeRequired: true, requiredRouterVersion: "9.1" };

it.each([
  [{ serviceUpgradeable: true }, [], { showUpdateAvailable: true }, []],
  [
    { serviceUpgradeable: true, serviceUpgradeIgnored: true },
    [],
    { showUpdateAvailable: false },
    [],
  ],
  [upgrade, ["Disable KALO features"], undefined, []],
  [upgrade, ["Drop and Recreate", "No"], undefined, []],
  [
    upgrade,
    ["Drop and Recreate", "Yes"],
    { showUpdateAvailable: false, requiredRouterVersion: "9.1" },
    ["configured", "The Ostra REST Service Metadata Schema has been updated."],
  ],
])("REST services with %j and the answers %j", async (given, said, root, shown) => {
  status = given;
  answers = said;
  const found = await findRestService(connection);
  if (root) expect(found).toMatchObject(root);
  else expect(found).toBeUndefined();
  expect(messages).toEqual(shown);
});
