import { type BackendRecord, CommandFamily, query, withCommands } from "./command-family";

export interface LegacyProjectOptions {
  sourceIds: string[];
  deleteSources: boolean;
  copySshKeys: boolean;
  deleteSshKeys: boolean;
}

/** Finds and imports the configuration of older tools. */
export class ShellInterfaceLegacy extends withCommands(CommandFamily, {
  importMigrationAssistantProjects: query<[options: LegacyProjectOptions], BackendRecord[]>(
    "gui.legacy.import_migration_assistant_projects",
    { args: "options", exempt: ["options"] },
  ),
  importVsCode: query<[profileId: number], BackendRecord[]>("gui.legacy.import_vs_code", {
    args: "profileId",
  }),
  importDiscoveredDavenloftConnections: query<[profileId: number], BackendRecord>(
    "gui.legacy.import_discovered_davenloft_connections",
    { args: "profileId" },
  ),
  discover: query<[], BackendRecord>("gui.legacy.discover"),
}) {}
