import { credentialUrl } from "../../../../protocol/connection-secrets";
import { engines } from "../engines";
import type { Connections } from "./connections";
import type { Credentials } from "./credentials";
import { rootFolderId } from "./folders";
import type { StoreDatabase } from "./store";

/**
 * Gives a new user something to open, and tells whether it did: once a connection has been stored,
 * this does nothing.
 */
export function addSampleConnections(
  store: StoreDatabase,
  connections: Connections,
  credentials: Credentials,
): boolean {
  const add = store.transaction(() => {
    // The numbers given out so far outlive the connections that had them.
    const given = store.prepare("select 1 from sqlite_sequence where name = 'connections'").get();
    if (given) return false;
    for (const [dbType, { sample }] of Object.entries(engines)) {
      if (!sample) continue;
      const { caption, description, options, password } = sample;
      const record = { db_type: dbType, caption, description, options, settings: {}, tags: [] };
      connections.add(1, rootFolderId, record);
      if (password !== undefined) credentials.set(1, credentialUrl(options), password);
    }
    return true;
  });
  return add.immediate();
}
