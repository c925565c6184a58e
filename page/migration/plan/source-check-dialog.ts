/*
 * Tells the user why the source was refused, then ends the session. The caller doesn't wait for
 * it, so closing has to happen in here, after the dialog has been answered.
 */
import type { MigrationMessage } from "../../../protocol/migration-records";
import { DialogHost } from "../../app";
import { DialogType } from "../../base";
import { requisitions } from "../../messaging";
import type { MigrationAssistant } from "../assistant";
import { getSourceSelectionCommitErrorDialogContent } from "./plan-errors";

/** The source can't be migrated as it is. The window has nothing more to offer and closes. */
export async function showSourceSelectionCommitErrorDialog(
  assistant: MigrationAssistant,
  messages: readonly MigrationMessage[],
): Promise<void> {
  const { description, prompt } = getSourceSelectionCommitErrorDialogContent(messages);
  try {
    await DialogHost.showDialog({
      id: "vyr.migration.sourceSelectionCommitError",
      type: DialogType.Confirm,
      description,
      parameters: { title: "Source Database Check Failed", prompt, accept: "OK", default: "OK" },
    });
  } finally {
    // Runs even if the dialog fails to open; otherwise the window would stay open on a migration
    // that can't go on.
    requisitions.executeRemote("closeInstance");
    void assistant.updateState({ aborted: true });
  }
}
