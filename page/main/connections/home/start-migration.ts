/*
 * Starts the migration assistant for a connection, from a tree command or by a direct call. Both
 * ways go through the same chain: the host may refuse, the user is asked for the password, the
 * server is tried with it, and only then does the host get the connection's details together with
 * the password. A refusal, a cancelled question or a failed test ends the chain with false.
 */
import { connectionEndpointText } from "../../../app";
import type { TreeCommand } from "../../../app/commands/commands";
import { type ConnectionDetails, DBType, errorText, isDesktopHost, ui } from "../../../base";
import { requisitions, ShellInterface } from "../../../messaging";
import type { CdmEntry } from "../tree/cdm-entry";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { migrationCommand } from "./tile-menus";

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    /** The host opens the migration's window for the connection. */
    startMigrationAssistant: ConnectionDetails & { password: string };
  }
}

/** Offers the migration into the cloud for connections with a server. */
export const startMigration: TreeCommand<CdmEntry> = {
  id: migrationCommand,
  title: "Start Ostra Cloud Migration Assistant",
  isEnabled: (entry) => detailsOf(entry)?.dbType === DBType.Ostra,
  run: async (entry) => {
    const details = detailsOf(entry);
    if (!details) return;
    if (isDesktopHost()) await startMigrationAssistantForConnection(details);
    else void ui.showErrorMessage("Not implemented.");
  },
};

function detailsOf(entry?: CdmEntry): ConnectionDetails | undefined {
  // Not each kind of entry has `details`. The cast to a partial type makes the result possibly
  // undefined, which disables the command and ends its `run` early.
  return (entry as Partial<ConnectionEntryImpl> | undefined)?.details;
}

/** False when the start was refused or cancelled, or the password doesn't fit. */
export async function startMigrationAssistantForConnection(
  details: ConnectionDetails,
): Promise<boolean> {
  const answer = await window.hostBridge?.canStartMigrationAssistant?.();
  // Only an explicit false refuses. Without the bridge or its method the answer is undefined, and
  // the start goes on.
  if (answer?.allowed === false) {
    void ui.showErrorMessage(answer.message || "Migration Assistant cannot be started.");
    return false;
  }
  const password = await ui.requestPassword({
    requestId: `migrationAssistant.${details.id}`,
    caption: startMigration.title,
    service: connectionEndpointText(details),
    user: String(details.options.user ?? ""),
  });
  // An empty password is one, too.
  if (password === undefined) return false;
  // Tries the password before the host gets it, so a wrong one is reported here and the assistant
  // isn't opened with it.
  try {
    await ShellInterface.dbConnections.testConnection(details.id, password);
  } catch (error) {
    void ui.showErrorMessage(`Connection Error: ${errorText(error)}`);
    return false;
  }
  requisitions.executeRemote("startMigrationAssistant", { ...details, password });
  return true;
}
