import type { DataModelChange } from "../../../app/entries/data-model";
import { type ConnectionDetails, errorText, ui } from "../../../base";
import { requisitions, ShellInterface, webSession } from "../../../messaging";
import { type ConnectionGroupEntry, putInto } from "../tree/catalogue-entries";
import type { CdmEntry } from "../tree/cdm-entry";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";

export const ConnectionProcessor = {
  /**
   * Stores a new connection in the folder that its record names, and adds it to the tree. False when it
   * could not be stored; the user has been told then. Given `changes`, it adds to them instead of announcing.
   */
  async addConnection(
    entry: ConnectionEntryImpl,
    model: ConnectionDataModel,
    changes?: Array<DataModelChange<CdmEntry>>,
  ): Promise<boolean> {
    const { details } = entry;
    const made = changes ?? [];
    try {
      const { folderPath } = await model.groupFromPath(details.folderPath, made);
      [details.id] = await ShellInterface.dbConnections.addDbConnection(
        webSession.currentProfileId,
        details,
        folderPath.id,
      );
      await model.putConnection(entry, made);
      requisitions.executeRemote("connectionAdded", details);
      return true;
    } catch (error) {
      void requisitions.execute("showError", `Cannot add DB connection: ${errorText(error)}`);
      return false;
    } finally {
      if (!changes) model.notifySubscribers(made);
    }
  },

  /** Stores an edited record of a connection, and moves the connection when its folder has changed. */
  async updateConnection(
    entry: ConnectionEntryImpl,
    details: ConnectionDetails,
    model: ConnectionDataModel,
  ): Promise<boolean> {
    try {
      const source = entry.parent as ConnectionGroupEntry;
      const target = await model.groupFromPath(details.folderPath);
      await ShellInterface.dbConnections.updateDbConnection(
        webSession.currentProfileId,
        details,
        target === source ? undefined : target.folderPath.id,
      );
      if (target !== source) putInto(target, entry);
      for (const group of new Set([source, target])) {
        await group.refresh();
        requisitions.executeRemote("refreshConnectionGroup", group.folderPath);
      }
      requisitions.executeRemote("connectionUpdated", details);
      return true;
    } catch (error) {
      void requisitions.execute("showError", `Cannot update DB connection: ${errorText(error)}`);
      return false;
    }
  },

  async removeConnection(entry: ConnectionEntryImpl, model: ConnectionDataModel): Promise<void> {
    try {
      await model.dropItem(entry);
      await model.removeEntry(entry);
      requisitions.executeRemote("connectionRemoved", entry.details);
    } catch (error) {
      void requisitions.execute("showError", `Cannot remove DB connection: ${errorText(error)}`);
    }
  },

  /** Takes over the connection file of the older desktop tool. */
  async importOstraDavenloftConnections(xml: string, model: ConnectionDataModel): Promise<void> {
    try {
      const { imported, merged, skipped } =
        await ShellInterface.dbConnections.importDavenloftConnections(
          webSession.currentProfileId,
          xml,
        );
      await model.reloadConnections();
      void ui.showInformationMessage(
        `Imported ${imported}, merged ${merged}, and skipped ${skipped} Ostra Davenloft connections.`,
      );
    } catch (error) {
      void ui.showErrorMessage(`Could not parse XML file: ${errorText(error)}`);
    }
  },
};
