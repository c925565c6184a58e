import { bugReportUrl, releaseNumber } from "../../../app/about/release";
import type { TreeCommand } from "../../../app/commands/commands";
import { reloadLoaded } from "../../../app/entries/reloading";
import { connectionFolderKey, DBType } from "../../../base";
import { requisitions } from "../../../messaging";
import {
  createFolder,
  newSubfolder,
  removeFolder,
  renameFolder,
} from "../../connections/home/folder-changes";
import type { ConnectionGroupEntry } from "../../connections/tree/catalogue-entries";
import type { CdmEntry } from "../../connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";

/** Shows the home screen, which then edits, copies or deletes the connection. */
function atHome(
  id: string,
  title: string,
  requestType: "editConnection" | "duplicateConnection" | "removeConnection",
): TreeCommand<CdmEntry> {
  return {
    id,
    title,
    run: async (entry) => {
      const parameter = connectionFolderKey((entry as ConnectionEntryImpl).details);
      if (await requisitions.execute("showPage"))
        await requisitions.execute(requestType, parameter);
      return undefined;
    },
  };
}

function showSystemSchemas(id: string, title: string, isShown: boolean): TreeCommand<CdmEntry> {
  return {
    id,
    title,
    isEnabled: ({ connection }) => connection?.details.dbType === DBType.Ostra,
    run: async (entry) => {
      entry.state.payload = { ...entry.state.payload, showSystemSchemas: isShown };
      return [entry];
    },
  };
}

/** Whatever the entry is: these are about the catalogue as a whole. */
const ofAll: readonly TreeCommand<CdmEntry>[] = [
  {
    id: "vyr.addConnection",
    title: "Create New DB Connection",
    run: async () => {
      if (await requisitions.execute("showPage"))
        await requisitions.execute("addNewConnection", {});
      return undefined;
    },
  },
  {
    id: "vyr.refreshConnections",
    title: "Refresh the Connection List",
    run: async (entry) => {
      await reloadLoaded(entry);
      return undefined;
    },
  },
  {
    id: "vyr.fileBugReport",
    title: "File Bug Report",
    run: async () => {
      window.open(`${bugReportUrl}?release=${releaseNumber}`, "_blank", "noopener");
      return undefined;
    },
  },
];

/** What can be done with the folders and connections of the catalogue. */
export const catalogueCommands: readonly TreeCommand<CdmEntry>[] = [
  ...ofAll,
  atHome("vyr.editConnection", "Edit Connection", "editConnection"),
  atHome("vyr.duplicateConnection", "Duplicate Connection", "duplicateConnection"),
  atHome("vyr.removeConnection", "Delete Connection", "removeConnection"),
  showSystemSchemas("vyr.showSystemSchemasOnConnection", "Show System Schemas", true),
  showSystemSchemas("vyr.hideSystemSchemasOnConnection", "Hide System Schemas", false),
  {
    id: "vyr.addSubFolder",
    title: "Add Subfolder",
    run: async (entry) => {
      await createFolder(entry as ConnectionGroupEntry, newSubfolder);
      return undefined;
    },
  },
  {
    id: "vyr.editFolder",
    title: "Edit Folder",
    run: async (entry) => {
      await renameFolder(entry as ConnectionGroupEntry);
      return undefined;
    },
  },
  {
    id: "vyr.removeFolder",
    title: "Remove Folder",
    run: async (entry) => {
      await removeFolder(entry as ConnectionGroupEntry);
      return undefined;
    },
  },
];
