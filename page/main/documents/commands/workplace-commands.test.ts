import { expect, it } from "vitest";
import { EntityType, Settings } from "../../../app";
import { type ConnectionDetails, DBType } from "../../../base";
import type { AdminPageEntry } from "../../connections/tree/administration";
import type { ConnectionDataModel } from "../../connections/tree/connection-data-model";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { DocumentStatus, OpenDocument } from "../open-document";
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

const enabled = (workplace: Workplace) =>
  workplaceCommands([], connections)
    .filter(({ isEnabled }) => isEnabled?.(workplace) ?? true)
    .map(({ id }) => id);

const ofFiles = ["desktop.newScriptTab", "file.open"];
const ofText = ["file.save", "file.saveAs", "file.closeDocument", "file.close"];
const ofView = ["view.showHiddenCharacters", "view.showConnectionInfo", "view.softWrap"];
const running = ["run.execute", "run.executeCurrent", "run.executeAsText"];
const explaining = [
  "run.explain",
  "run.explainAnalyze",
  "run.visualExplain",
  "run.visualExplainAnalyze",
];

it("offers only what can be done with what is on the screen", async () => {
  const { page, workplace } = await show({});
  expect(enabled(workplace)).toEqual(["view.showConnectionInfo"]);
  expect(addMenu.some((each) => each !== "-" && each.isEnabled?.(workplace))).toBe(false);

  await workplace.showPage(page);
  expect(enabled(workplace)).toEqual([
    ...[...ofFiles, ...ofText, ...ofView],
    ...["view.schemas.showSystemSchemas", ...running, ...explaining, "run.stopOnError"],
    "database.admin.serverStatus",
  ]);
});

it.each<[string, Parameters<typeof show>, string[]]>([
  [
    "an SQLite file",
    [{ dbType: DBType.Sqlite, adminEntry: undefined }],
    [...ofFiles, ...ofText, ...ofView, ...running, "run.stopOnError"],
  ],
  [
    "a server that is off",
    [{ isOffline: true }],
    [...ofText, ...ofView, "run.stopOnError", "database.admin.serverStatus"],
  ],
  [
    "a script in another language",
    [
      { dbType: DBType.Sqlite, adminEntry: undefined },
      { ...sql, canExecuteParts: false },
    ],
    [...ofFiles, ...ofText, ...ofView, "run.execute"],
  ],
  [
    "a running statement",
    [
      { dbType: DBType.Sqlite, adminEntry: undefined },
      { ...sql, canExecute: false, isBusy: true },
    ],
    [...ofFiles, ...ofText, ...ofView, "run.stop", "run.stopOnError"],
  ],
])("offers for %s what it can do", async (_what, parameters, expected) => {
  const { page, workplace } = await show(...parameters);
  await workplace.showPage(page);
  expect(enabled(workplace)).toEqual(expected);
});

it("runs on the analytics engine only where there is one", async () => {
  const { page, workplace } = await show({});
  await workplace.showPage(page);
  const ids = () => runMenu(workplace).flatMap((each) => (each === "-" ? [] : each.id));
  expect(ids()).toEqual([...running, ...explaining]);
  page.connection.details.vantorAvailable = true;
  expect(ids().slice(-2)).toEqual(["run.executeVantor", "run.executeCurrentVantor"]);
});

it("turns settings on and off", async () => {
  const { workplace } = await show({});
  const wrap = workplaceCommands([], connections).find(({ id }) => id === "view.softWrap")!;
  wrap.run(workplace);
  expect(wrap.isChecked?.(workplace)).toBe(true);
  wrap.run(workplace);
  expect(Settings.get("editor.wordWrap")).toBe("off");
});
