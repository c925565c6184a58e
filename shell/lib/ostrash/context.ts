import { mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { Backups } from "./backups";
import { takeOutBuckets } from "./cloud/buckets";
import type { CommandContext } from "./commands/command";
import { engines } from "./engines";
import { markAllStarted } from "./engines/ostra/storage/run-mark";
import { Migrations } from "./migration";
import { RestServices } from "./rest";
import { DatabaseSession, type SessionServices } from "./sessions/database-session";
import { ModuleSessions } from "./sessions/module-sessions";
import { SessionProcessPool } from "./sessions/session-pool";
import { SessionRegistry } from "./sessions/session-registry";
import { Connections } from "./store/connections";
import { Credentials } from "./store/credentials";
import { ExecutionHistory } from "./store/execution-history";
import { Folders } from "./store/folders";
import { Profiles } from "./store/profiles";
import { addSampleConnections } from "./store/sample-connections";
import { openStore } from "./store/store";
import { Users } from "./store/users";

export type Services = Omit<CommandContext, "userId" | "profileId" | "useProfile">;

/** Opens everything that commands work with, from the files in the configuration folder. */
export function openServices(folder: string): Services {
  const store = openStore(folder);
  const folders = new Folders(store);
  const credentials = new Credentials(store, folder);
  const connections = new Connections(store, credentials, (id) => folders.pathOf(id));
  const sessions = {
    pool: new SessionProcessPool(),
    registry: new SessionRegistry(),
    dataFolder: serverFolders(folder),
  };
  takeOutBuckets(sessions.dataFolder("Ostra"));
  const rest = new RestServices(sessions, credentials);
  const place = join(folder, "engines");
  markAllStarted(place);
  for (const server of readdirSync(place)) {
    // What servers share lies beside them.
    if (!/^ostra(-127\.[\d.]+)?$/.test(server)) continue;
    rest.httpOf({ dataFolder: join(place, server) }).resume();
  }
  if (addSampleConnections(store, connections, credentials)) openSamples(sessions);
  return {
    folder,
    store,
    folders,
    profiles: new Profiles(store),
    users: new Users(store),
    connections,
    credentials,
    history: new ExecutionHistory(store),
    sessions,
    backups: new Backups(folder, { sessions, credentials }),
    rest,
    migrations: new Migrations(folder, { store, sessions }),
    moduleSessions: new ModuleSessions(),
  };
}

/** An engine makes its sample data when they are first opened: before the user's first click. */
function openSamples(sessions: SessionServices): void {
  for (const [dbType, { sample }] of Object.entries(engines)) {
    if (!sample) continue;
    const opened = DatabaseSession.open({ dbType, ...sample }, sessions);
    // What is wrong shows when the user opens the connection.
    opened.then((session) => session.close()).catch(() => {});
  }
}

/** Each engine's first server has its folder from the start. */
function serverFolders(folder: string): SessionServices["dataFolder"] {
  const path = (dbType: string, name = "") =>
    join(folder, "engines", dbType.toLowerCase() + (name && `-${name}`));
  for (const dbType of Object.keys(engines)) {
    mkdirSync(path(dbType), { recursive: true, mode: 0o700 });
  }
  return (dbType, options = {}) => path(dbType, engines[dbType]?.serverName?.(options));
}
