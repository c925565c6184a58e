import type { ConnectionDetails } from "../../base";
import { ShellInteractiveInterface } from "../shell-interactive-interface";
import {
  action,
  appended,
  type BackendRecord,
  CommandFamily,
  query,
  resultOf,
  withCommands,
} from "./command-family";

export interface ConnectionFolder {
  id: number;
  caption: string;
  settings?: Record<string, unknown>;
  [field: string]: unknown;
}

/** A connection has the type "connection"; everything else is a folder. */
export type ConnectionListEntry =
  (ConnectionDetails & { type: "connection" }) | (ConnectionFolder & { type: string });

/** The names of tags and of extra options are the user's own texts. */
const exempt = ["tags", "extra-options"];

const addDbConnection = query<[], [id: number]>("gui.dbConnections.add_db_connection", { exempt });
const updateDbConnection = action<[]>("gui.dbConnections.update_db_connection", { exempt });
const testConnection = action<[]>("gui.dbConnections.test_connection", { exempt });

/** The user's stored connections, their folders and tags. */
export class ShellInterfaceDbConnection extends withCommands(CommandFamily, {
  importDavenloftConnections: query<
    [profileId: number, xmlContent: string],
    { imported: number; merged: number; skipped: number }
  >("gui.dbConnections.import_davenloft_connections"),
  removeDbConnection: action<[profileId: number, connectionId: number]>(
    "gui.dbConnections.remove_db_connection",
  ),
  listDbConnections: query<[profileId: number, folderPathId?: number], ConnectionDetails[]>(
    "gui.dbConnections.list_db_connections",
    { exempt, returns: appended },
  ),
  getDbConnection: query<
    [dbConnectionId: number, profileId: number],
    ConnectionDetails | undefined
  >("gui.dbConnections.get_db_connection", { exempt }),
  updateServerStatusCache: action<
    [
      connectionId: number,
      endpointFingerprint: string,
      sysvars: Array<{ name: string; value: string }>,
    ]
  >("gui.dbConnections.update_server_status_cache"),
  getServerStatusCache: query<
    [connectionId: number, endpointFingerprint: string],
    BackendRecord | undefined
  >("gui.dbConnections.get_server_status_cache", {
    returns: (outcome) => resultOf(outcome) ?? undefined,
  }),
  listConnectionTags: query<[profileId: number], Record<string, string>>(
    "gui.dbConnections.list_connection_tags",
    { exempt: ["result"] },
  ),
  updateConnectionTags: action<[profileId: number, tags: Record<string, string>]>(
    "gui.dbConnections.update_connection_tags",
    { exempt },
  ),
  addFolderPath: query<
    [
      profileId: number,
      caption: string,
      parentFolderId?: number,
      settings?: Record<string, unknown>,
    ],
    ConnectionFolder
  >("gui.dbConnections.add_folder_path", {
    defaults: { settings: { color: "" } },
  }),
  removeFolderPath: action<[folderPathId: number]>("gui.dbConnections.remove_folder_path"),
  renameFolderPath: action<[folderPathId: number, newCaption: string]>(
    "gui.dbConnections.rename_folder_path",
  ),
  moveFolder: action<[folderPathId: number, newParentFolderId: number]>(
    "gui.dbConnections.move_folder",
  ),
  listFolderPaths: query<[parentFolderId?: number, recursive?: boolean], ConnectionFolder[]>(
    "gui.dbConnections.list_folder_paths",
  ),
  listAll: query<[profileId: number, folderId?: number], ConnectionListEntry[]>(
    "gui.dbConnections.list_all",
    { exempt },
  ),
}) {
  readonly interactive = new ShellInteractiveInterface();

  /** Resolves with the new id as the one element of a list. */
  addDbConnection(
    profileId: number,
    connection: ConnectionDetails,
    folderPathId?: number,
  ): Promise<[id: number]> {
    const values = { profileId, connection: storedForm(connection), folderPathId };
    return this.runWith(addDbConnection, values);
  }

  /** The folder is given only when the connection moves there. */
  updateDbConnection(
    profileId: number,
    connection: ConnectionDetails,
    folderPathId?: number,
  ): Promise<void> {
    return this.runWith(updateDbConnection, {
      profileId,
      connectionId: connection.id,
      connection: storedForm(connection),
      folderPathId,
    });
  }

  /** Tests a stored connection by its id, or a record that needs not be stored. */
  testConnection(connection: ConnectionDetails | number, password?: string): Promise<void> {
    const tested =
      typeof connection === "number" ? connection : { ...storedForm(connection), tags: [] };
    return this.runWith(testConnection, { connection: tested, password }, this.interactive);
  }
}

/** What the backend keeps of a connection. */
function storedForm(connection: ConnectionDetails): Record<string, unknown> {
  const { dbType, caption, description, options, settings = {}, tags = null } = connection;
  return { dbType, caption, description, options, settings, tags };
}
