import type { MigrationProject } from "../../../protocol/migration-records";

/** What this window and the host tell each other. */
declare module "../../messaging/hub-events" {
  interface HubEvents {
    migrationAssistantMounted: undefined;
    getCommandLineArguments: undefined;
    getApplicationData: undefined;
    /** JSON text. */
    setCommandLineArguments: string | undefined;
    /** JSON text. */
    setApplicationData: string | undefined;
    closeInstance: undefined;
    migrationStarted: MigrationProject;
    migrationStopped: undefined;
  }
}
