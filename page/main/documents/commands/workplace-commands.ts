import { AdminPageTable, EntityType, Settings } from "../../../app";
import type { Command, TreeCommand } from "../../../app/commands/commands";
import { DBType, isMac } from "../../../base";
import type { HubEventName } from "../../../messaging";
import type { AdminPageEntry } from "../../connections/tree/administration";
import type { CdmEntry } from "../../connections/tree/cdm-entry";
import type { ConnectionDataModel } from "../../connections/tree/connection-data-model";
import type { DocumentRequest } from "../opening/document-opening";
import {
  canOpenNotebooks,
  notebookFiles,
  openFile,
  sqlFiles,
  supportedFiles,
} from "../opening/opening-files";
import { canSave, saveDocument } from "../opening/saving";
import type { Workplace } from "../workplace";
import { openAdministration } from "./administration";
import { runCommands } from "./run-commands";

type WorkplaceCommand = Command<Workplace>;

/** Something can be opened for the connection on the screen. */
const isOnline = ({ page, workspace }: Workplace) =>
  workspace.details !== undefined && page?.connection.isOffline !== true;
const isOstraOnline = (workplace: Workplace) =>
  isOnline(workplace) && workplace.workspace.details?.dbType === DBType.Ostra;
const hasText = ({ tab }: Workplace) => tab?.document.file !== undefined;

const newDocument = (id: string, title: string, type: DocumentRequest["type"]) => ({
  id,
  title,
  isEnabled: (workplace: Workplace) => isOnline(workplace) && workplace.documents.canOpen(type),
  run: (workplace: Workplace) => workplace.addOwn({ type }),
});

/** For what the document on the screen does itself. */
const request = (id: string, title: string, event: HubEventName, accelerator: string) => ({
  id,
  title,
  accelerator,
  isEnabled: ({ tab }: Workplace) => tab?.document.requests?.[event] !== undefined,
  run: ({ tab }: Workplace) => (tab?.document.requests?.[event] as (() => unknown) | undefined)?.(),
});

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    editorFind: undefined;
    editorFormat: undefined;
    editorToggleAutoCommit: undefined;
  }
}

const newScript = {
  ...newDocument("desktop.newScriptTab", "New SQL Script", EntityType.Script),
  accelerator: "CmdOrCtrl+N",
};
const newNotebook = newDocument("desktop.newNotebookTab", "New Notebook", EntityType.Notebook);

/** Behind the Add button. */
export const addMenu: ReadonlyArray<WorkplaceCommand | "-"> = [
  { ...newScript, title: "New Script" },
  newNotebook,
  "-",
  {
    id: "desktop.openScriptTab",
    title: "Open Script...",
    isEnabled: isOnline,
    run: (workplace) => openFile(workplace, sqlFiles),
  },
  {
    id: "desktop.openNotebookTab",
    title: "Open Notebook...",
    isEnabled: (workplace) => isOnline(workplace) && canOpenNotebooks(workplace),
    run: (workplace) => openFile(workplace, notebookFiles),
  },
];

const fileCommands: readonly WorkplaceCommand[] = [
  newScript,
  newNotebook,
  {
    id: "file.open",
    title: "Open...",
    accelerator: "CmdOrCtrl+O",
    isEnabled: isOnline,
    run: (workplace) => openFile(workplace, supportedFiles),
  },
  {
    id: "file.save",
    title: "Save",
    accelerator: "CmdOrCtrl+S",
    isEnabled: ({ tab }) => canSave(tab),
    run: ({ tab }) => tab && saveDocument(tab, false),
  },
  {
    id: "file.saveAs",
    title: "Save As...",
    accelerator: "CmdOrCtrl+Shift+S",
    isEnabled: ({ tab }) => canSave(tab),
    run: ({ tab }) => tab && saveDocument(tab, true),
  },
  {
    id: "file.closeDocument",
    title: "Close Tab",
    accelerator: "CmdOrCtrl+W",
    isEnabled: ({ page, tab }) => tab !== undefined || page !== undefined,
    run: (workplace) => {
      const { page, tab } = workplace;
      return tab ? workplace.close([tab]) : page && workplace.closePage(page);
    },
  },
  {
    id: "file.close",
    title: "Close Connection",
    accelerator: "CmdOrCtrl+Shift+W",
    isEnabled: ({ page }) => page !== undefined,
    run: (workplace) => workplace.page && workplace.closePage(workplace.page),
  },
];

const history = (id: string, title: string, backwards: boolean, key: string) => ({
  id,
  title,
  accelerator: isMac ? key : undefined,
  isEnabled: ({ tab }: Workplace) =>
    tab?.document.history?.[backwards ? "canGoBack" : "canGoForward"] === true,
  run: ({ tab }: Workplace) => tab?.document.history?.navigate(backwards),
});

const toggle = (
  id: string,
  title: string,
  setting: string,
  isEnabled?: WorkplaceCommand["isEnabled"],
) => ({
  id,
  title,
  isEnabled,
  isChecked: () => Settings.get(setting, false),
  run: () => Settings.set(setting, !Settings.get(setting, false)),
});

const viewCommands: readonly WorkplaceCommand[] = [
  history("edit.previousCommand", "Previous Command", true, "Cmd+Up"),
  history("edit.nextCommand", "Next Command", false, "Cmd+Down"),
  request("edit.reformat", "Reformat", "editorFormat", "Shift+Alt+F"),
  request("view.find", "Find", "editorFind", "CmdOrCtrl+F"),
  toggle("view.showHiddenCharacters", "Show Hidden Characters", "editor.showHidden", hasText),
  toggle("view.showConnectionInfo", "Show Connection Info", "editor.showConnectionInfo"),
  {
    id: "view.softWrap",
    title: "Soft Wrap Lines",
    accelerator: "Alt+Z",
    isEnabled: hasText,
    isChecked: () => Settings.get<string>("editor.wordWrap", "off") === "on",
    run: () => {
      const isOn = Settings.get<string>("editor.wordWrap", "off") === "on";
      Settings.set("editor.wordWrap", isOn ? "off" : "on");
    },
  },
];

/** The trees follow the model of the connections. */
function showSystemSchemas(connections: ConnectionDataModel): WorkplaceCommand {
  const isShown = ({ listed }: Workplace) =>
    listed.shown?.state.payload?.showSystemSchemas === true;
  return {
    id: "view.schemas.showSystemSchemas",
    title: "Show System Schemas",
    isEnabled: (workplace) => workplace.listed.shown !== undefined && isOstraOnline(workplace),
    isChecked: isShown,
    run: (workplace) => {
      const entry = workplace.listed.shown;
      if (!entry) return;
      const showSystemSchemas = !isShown(workplace);
      entry.state.payload = { ...entry.state.payload, showSystemSchemas };
      connections.notifySubscribers([{ action: "update", entry }]);
    },
  };
}

/** One for each page that any connection can have; the server of this one may lack it. */
const administration: readonly WorkplaceCommand[] = AdminPageTable.map(
  ({ desktopCommandId, label, pageType }) => ({
    id: desktopCommandId,
    title: label,
    isEnabled: (workplace) => adminPageOf(workplace, pageType) !== undefined,
    run: async (workplace) => {
      const entry = adminPageOf(workplace, pageType);
      if (entry) await openAdministration(workplace, entry);
    },
  }),
);

function adminPageOf({ documents, listed }: Workplace, type: string): AdminPageEntry | undefined {
  if (!documents.canOpen(EntityType.AdminPage, type)) return undefined;
  return listed.shown?.adminEntry?.pages.find(({ pageType }) => pageType === type);
}

/** What the menus offer beyond documents is done by the commands of the trees. */
function databaseCommands(
  commands: readonly TreeCommand<CdmEntry>[],
  connections: ConnectionDataModel,
): WorkplaceCommand[] {
  return treeCommands.map(({ command: name, id, isForAll = false, title }) => {
    const command = commands.find((each) => each.id === name);
    return {
      id,
      title,
      isEnabled: (workplace) => command !== undefined && (isForAll || isOstraOnline(workplace)),
      run: ({ listed }) => {
        const entry = isForAll ? connections.rootGroup : listed.shown;
        return entry && command?.run(entry);
      },
    };
  });
}

const treeCommands = [
  {
    id: "database.migrationAssistant.start",
    title: "Start Ostra Vantor Cloud Migration Assistant",
    command: "vyr.startOstraCloudMigrationAssistant",
  },
  {
    id: "database.kalo.configure",
    title: "Configure Ostra REST Service",
    command: "vyr.kalo.configureOstraRestService",
  },
  {
    id: "database.kalo.browseDocs",
    title: "Browse Ostra REST Service Documentation",
    command: "vyr.kalo.docs",
    isForAll: true,
  },
];

/** All that the menus offer for what is open. */
export function workplaceCommands(
  commands: readonly TreeCommand<CdmEntry>[],
  connections: ConnectionDataModel,
): readonly WorkplaceCommand[] {
  return [
    ...fileCommands,
    ...viewCommands,
    showSystemSchemas(connections),
    ...runCommands,
    ...administration,
    ...databaseCommands(commands, connections),
  ].map((command) => ({
    ...command,
    run: (workplace) => (hasDialog() ? undefined : command.run(workplace)),
  }));
}

/** The keys of the menus still work then, and what they do would happen behind the dialog. */
export const hasDialog = () =>
  !!globalThis.document?.querySelector("[role=dialog][aria-modal=true]");
