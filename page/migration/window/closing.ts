import { errorText, ui } from "../../base";
import { requisitions } from "../../messaging";
import type { MigrationAssistant } from "../assistant";

/**
 * Closes the project, then lets the host close the window. Nothing else is stored: this window's copy
 * of the settings is older than that of the main window.
 */
export async function closeOnRequest(
  assistant: MigrationAssistant,
  request: unknown,
): Promise<boolean> {
  const { requestId } = Object(request);
  if (typeof requestId !== "string" || requestId === "") return false;
  const { project } = assistant.state;
  try {
    // Changes of the source that are still on their way arrive before.
    if (project) {
      await assistant.whileBusy("Closing the migration project...", () =>
        assistant.client.closeProject(project.id),
      );
    }
  } catch (error) {
    void ui.showErrorMessage(`Failed to close migration project: ${errorText(error)}`);
  }
  return requisitions.executeRemote("desktopWindowCloseResponse", { requestId, allow: true });
}
