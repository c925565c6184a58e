import type {
  LegacyDiscovery,
  LegacyImportReport,
  LegacyProjectOptions,
} from "../../../protocol/legacy-records";
import { CommandFamily, query, withCommands } from "./command-family";

/** Finds and imports the configuration of older tools. */
export class ShellInterfaceLegacy extends withCommands(CommandFamily, {
  importMigrationAssistantProjects: query<[options: LegacyProjectOptions], LegacyImportReport[]>(
    "gui.legacy.import_migration_assistant_projects",
    { exempt: ["options"] },
  ),
  importVsCode: query<[profileId: number], LegacyImportReport[]>("gui.legacy.import_vs_code"),
  importDiscoveredDavenloftConnections: query<[profileId: number], LegacyImportReport>(
    "gui.legacy.import_discovered_davenloft_connections",
  ),
  discover: query<[], LegacyDiscovery>("gui.legacy.discover"),
}) {}
