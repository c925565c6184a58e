import { type ConnectionDetails, ConnectionScheme, DBType } from "../../../base";

/** A database system of the cloud that a new connection leads to. */
export interface CloudSystem {
  id: string;
  displayName?: string;
  description?: string;
  compartmentId?: string;
  endpoints?: Array<{ ipAddress?: string }>;
}

/** Where a new connection leads, when the user has chosen that elsewhere. */
export interface NewConnectionRequest {
  veskData?: CloudSystem;
  profileName?: string;
  user?: string;
}

/** The record that the editor starts with. Nothing when the user describes everything there. */
export function cloudRecord(
  { profileName = "DEFAULT", user, veskData }: NewConnectionRequest,
  folderPath: string,
): ConnectionDetails | undefined {
  if (!veskData?.id) return undefined;
  const { compartmentId, description = "", displayName = "", endpoints, id } = veskData;
  return {
    id: -1,
    index: 0,
    caption: displayName,
    dbType: DBType.Ostra,
    description,
    useQUOR: true,
    useSSH: false,
    folderPath,
    options: {
      user,
      "compartment-id": compartmentId,
      "ostra-db-system-id": id,
      "profile-name": profileName,
      host: endpoints?.[0]?.ipAddress,
      scheme: ConnectionScheme.Ostra,
    },
  };
}

/** The record for a database file that was dropped on the window. */
export function fileRecord(dbFile: string, number: number, folderPath: string): ConnectionDetails {
  return {
    id: -1,
    index: -1,
    caption: `New Connection ${number}`,
    dbType: DBType.Sqlite,
    description: "A new Database Connection",
    useQUOR: false,
    useSSH: false,
    folderPath,
    options: { dbFile },
  };
}
