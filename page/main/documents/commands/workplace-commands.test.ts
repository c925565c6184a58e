import { expect, it, vi } from "vitest";
import { EntityType, Settings } from "../../../app";
import { type ConnectionDetails, DBType } from "../../../base";
import type { AdminPageEntry } from "../../connections/tree/administration";
import type { ConnectionDataModel } from "../../connections/tree/connection-data-model";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { DocumentStatus, DocumentTab, OpenDocument } from "../open-document";
import { OpenDocumentDataModel } from "../open-document-data-model";
import { Workplace } from "../workplace";
import { runMenu } from "./run-commands";
import { addMenu, workplaceCommands } from "./workplace-commands";

const connections = {} as ConnectionDataModel;
const sql: DocumentStatus = {
  isDirty: false,
  isBusy: false,
  canExecute: true,
  canExecuteParts: true,
};

async function show(
  connection: Partial<ConnectionEntryImpl> & { dbType?: DBType },
  status: DocumentStatus = sql,
) {
  const file = { version: 1, savedVersion: 1, content: () => "" };
  const open = async (): Promise<OpenDocument> => ({
    status,
    file,
    render: () => null,
    execute: async () => {},
  });
  const documents = [
    { type: EntityType.Script, open },
    { type: EntityType.AdminPage, pageType: "serverStatus", open },
  ];
  const workplace = new Workplace(
    { documents, standalone: [] },
    new OpenDocumentDataModel(),
    connections as never,
    async () => {},
  );
  const { dbType = DBType.Ostra, ...entry } = connection;
  const details = { id: 1, caption: "Shop", dbType, options: {} } as unknown as ConnectionDetails;
  const adminEntry = { pages: [{ pageType: "serverStatus" } as AdminPageEntry] };
  const backend = { session: { autoCommit: true } };
  const page = await workplace.openPage(
    { backend, details, state: {}, adminEntry, ...entry } as unknown as ConnectionEntryImpl,
    [{ type: EntityType.Script }],
  );
  return { workplace, page };
}

/** One for each kind of thing that there can be to do. */
const samples = [
  "file.open",
  "file.save",
  "view.softWrap",
  "view.schemas.showSystemSchemas",
  "run.execute",
  "run.executeCurrent",
  "run.explain",
  "run.stop",
  "database.admin.serverStatus",
];

const enabled = (workplace: Workplace) =>
  workplaceCommands([], connections)
    .filter(({ id, isEnabled }) => samples.includes(id) && (isEnabled?.(workplace) ?? true))
    .map(({ id }) => id);

it("offers nothing for what is not on the screen", async () => {
  const { workplace } = await show({});
  expect(enabled(workplace)).toEqual([]);
  expect(addMenu.some((each) => each !== "-" && each.isEnabled?.(workplace))).toBe(false);
});

const file = { dbType: DBType.Sqlite, adminEntry: undefined };

it.each<[string, Parameters<typeof show>, string[]]>([
  ["a server", [{}], samples.filter((id) => id !== "run.stop")],
  ["an SQLite file", [file], samples.slice(0, 3).concat("run.execute", "run.executeCurrent")],
  [
    "a server that is off",
    [{ isOffline: true }],
    ["file.save", "view.softWrap", "database.admin.serverStatus"],
  ],
  [
    "a script in another language",
    [file, { ...sql, canExecuteParts: false }],
    [...samples.slice(0, 3), "run.execute"],
  ],
  [
    "a running statement",
    [file, { ...sql, canExecute: false, isBusy: true }],
    [...samples.slice(0, 3), "run.stop"],
  ],
])("offers for %s what it can do", async (_what, parameters, expected) => {
  const { page, workplace } = await show(...parameters);
  await workplace.showPage(page);
  expect(enabled(workplace).sort()).toEqual([...expected].sort());
});

it("offers for a console alone what the side bar shows beside it", async () => {
  const { page, workplace } = await show({ close: async () => {} });
  const { connection } = page;
  await workplace.closePage(page);
  const entry = { type: EntityType.ShellSession, details: { dbConnectionId: 1 } };
  const console = { entry, document: {}, connection: connection.details };
  workplace.standalone.push(console as unknown as DocumentTab);
  await workplace.showTab(workplace.standalone[0]);
  vi.spyOn(workplace.listed, "shown", "get").mockReturnValue(connection);
  expect(enabled(workplace)).toEqual([
    "file.open",
    "view.schemas.showSystemSchemas",
    "database.admin.serverStatus",
  ]);

  const run = vi.fn();
  const ofTree = { id: "vyr.startOstraCloudMigrationAssistant", title: "Migrate", run };
  const isMeant = ({ id }: { id: string }) => id === "database.migrationAssistant.start";
  await workplaceCommands([ofTree], connections).find(isMeant)?.run(workplace);
  expect(run).toHaveBeenCalledWith(connection);
});

it("runs on the analytics engine only where there is one", async () => {
  const { page, workplace } = await show({});
  await workplace.showPage(page);
  const ids = () => runMenu(workplace).flatMap((each) => (each === "-" ? [] : each.id));
  const onEngine = ["run.executeVantor", "run.executeCurrentVantor"];
  expect(ids().filter((id) => onEngine.includes(id))).toEqual([]);
  page.connection.details.vantorAvailable = true;
  expect(ids().slice(-2)).toEqual(onEngine);
});

it("turns settings on and off", async () => {
  const { workplace } = await show({});
  const wrap = workplaceCommands([], connections).find(({ id }) => id === "view.softWrap")!;
  wrap.run(workplace);
  expect(wrap.isChecked?.(workplace)).toBe(true);
  wrap.run(workplace);
  expect(Settings.get("editor.wordWrap")).toBe("off");
});
