/*
 * Offers export and import of connections as commands that work on the folder that is open. Export
 * collects the connections below the root and saves them with the tag colours as text. Import goes
 * the other way: it reads and checks the whole file first, then merges the tags, and adds the
 * connections last.
 */
import type { Command } from "../../../app/commands/commands";
import { errorText, loadFileAsText, saveTextAsFile, selectFile, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import {
  connectionFileName,
  readConnectionFile,
  writeConnectionFile,
} from "../storing/connection-file";
import { ConnectionProcessor } from "../storing/connection-processor";
import { ConnectionTags } from "../tags/connection-tags";
import type { ConnectionDataModel } from "../tree/connection-data-model";

/** The catalogue, and the path of the folder that is open. */
interface TransferTarget {
  model: ConnectionDataModel;
  /**
   * The source of an export and the destination of an import.
   */
  root: string;
}

export const transferCommands: readonly Command<TransferTarget>[] = [
  {
    id: "exportConnections",
    title: "Export Connections...",
    run: ({ model, root }) => exportConnections(model, root),
  },
  {
    id: "importConnections",
    title: "Import Connections...",
    run: ({ model, root }) => importConnections(model, root),
  },
  {
    id: "importDavenloftConnections",
    title: "Import Ostra Davenloft 8 connections file...",
    run: ({ model }) => importDavenloftConnections(model),
  },
];

/** Saves the connections of a folder, and of all below it, to a file. */
export async function exportConnections(model: ConnectionDataModel, root: string): Promise<void> {
  const connections = (await model.connectionList(root)).map(({ details }) => details);
  const text = writeConnectionFile(connections, root, ConnectionTags.getCached());
  const place = await saveTextAsFile(text, connectionFileName);
  // Without a place nothing is claimed to be saved.
  if (place) void ui.showInformationMessage(`The connections were saved to ${place}.`);
}

/** Adds the connections of such a file to a folder. */
export async function importConnections(model: ConnectionDataModel, root: string): Promise<void> {
  // No chosen file gives an empty list, and the import ends without a message.
  const [file] = (await selectFile([".json"], false)) ?? [];
  if (!file) return;
  try {
    // Throws on an invalid file before anything is stored, so the catch below reports it with tags
    // and connections untouched.
    const { connections, connectionTags } = readConnectionFile(await loadFileAsText(file), root);
    // The user's own colours win.
    if (connectionTags) {
      // The later spread wins: if the file has Test in red and the user has it in blue, blue is
      // stored, while tags known just to the file are added.
      await ConnectionTags.set({ ...connectionTags, ...(await ConnectionTags.load()) });
    }
    await model.changeEach(connections, (details, changes) =>
      ConnectionProcessor.addConnection(model.createConnectionEntry(details), model, changes),
    );
  } catch (error) {
    void requisitions.execute("showError", `Cannot import DB connections: ${errorText(error)}`);
  }
}

export async function importDavenloftConnections(model: ConnectionDataModel): Promise<void> {
  const [file] = (await selectFile([".xml"], false)) ?? [];
  if (!file) return;
  await ConnectionProcessor.importOstraDavenloftConnections(await loadFileAsText(file), model);
}
