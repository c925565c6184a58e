import type { ConnectionDetails } from "../../base";
import type { NewConnectionRequest } from "./home/prepared-records";
import type { ConnectionEntryImpl } from "./tree/connection-entry";

/** Finds a connection again: those in a folder have no id of their own. */
export interface ConnectionKey {
  connectionId: number;
  folderPath: string;
}

declare module "../../messaging/hub-events" {
  interface HubEvents {
    openConnectionWorkspace: {
      connection: ConnectionEntryImpl;
      createNewWorkspace?: boolean;
      initialEditor?: string;
    };
    addNewConnection: NewConnectionRequest;
    editConnection: ConnectionKey;
    duplicateConnection: ConnectionKey;
    removeConnection: ConnectionKey;
    /** The path of a database file dropped on the window. */
    dbFileDropped: string;

    /** News of the catalogue for the host, and the wish to load a folder anew; without one, all. */
    connectionAdded: ConnectionDetails;
    connectionUpdated: ConnectionDetails;
    connectionRemoved: ConnectionDetails;
    connectionsUpdated: undefined;
    refreshConnection: undefined;
    refreshConnectionGroup: string | { id: number } | undefined;
    selectConnectionWorkspace: { connectionId: number };

    /** A console that works with a connection. */
    openSession: { sessionId: string; dbConnectionId: number; caption: string };
  }
}
