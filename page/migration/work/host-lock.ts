import { requisitions } from "../../messaging";
import type { MigrationAssistant } from "../assistant";

/** While work runs, the host keeps this window and the main window from closing. */
export function notifyMigrationStarted(assistant: MigrationAssistant): void {
  const { hostIsLocked, project } = assistant.state;
  if (hostIsLocked || !project) return;
  void assistant.updateState({ hostIsLocked: true });
  requisitions.executeRemote("migrationStarted", project);
}

export function notifyMigrationStopped(assistant: MigrationAssistant): void {
  if (!assistant.state.hostIsLocked) return;
  void assistant.updateState({ hostIsLocked: false });
  requisitions.executeRemote("migrationStopped");
}
