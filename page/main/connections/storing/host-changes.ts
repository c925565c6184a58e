import type { HubHandlers } from "../../../messaging";
import type { ConnectionDataModel } from "../tree/connection-data-model";

/** What a host tells that changes the catalogue by itself. */
export function hostChanges(model: ConnectionDataModel): HubHandlers {
  return {
    connectionAdded: async (details) => {
      await model.addConnectionEntry(model.createConnectionEntry(details));
      return true;
    },
    connectionUpdated: async (details) =>
      (await model.updateConnectionDetails(details)) !== undefined,
    connectionRemoved: async ({ folderPath, id }) => {
      const entry = await model.findConnectionEntryById(id, folderPath);
      if (entry) await model.removeEntry(entry);
      return true;
    },
    refreshConnection: async () => {
      await model.reloadConnections();
      return true;
    },
    refreshConnectionGroup: async (folder) => {
      const group =
        typeof folder === "object" &&
        folder.id >= 0 &&
        (await model.findConnectionGroupEntryById(folder.id));
      await (group ? group.refresh() : model.reloadConnections());
      return true;
    },
  };
}
