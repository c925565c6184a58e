import { ui } from "../../base";
import { requisitions } from "../../messaging";
import type { MigrationAssistant } from "../assistant";
import { AbortError } from "../backend/errors";
import type { DatabaseSource } from "../state";

/** The source as an address. What is empty is left out. */
export function getSourceUri({ user, host, port }: Partial<DatabaseSource>): string {
  return (user ? `${user}@` : "") + (host ?? "") + (port ? `:${port}` : "");
}

/** Without a password nothing can be migrated: a user who gives none closes the window. */
export async function askSourcePassword(assistant: MigrationAssistant): Promise<string> {
  const { databaseSource } = assistant.state;
  const service = getSourceUri(databaseSource);
  const { user } = databaseSource;
  const password = await ui.requestPassword({ requestId: "1", service, user });
  // An empty password is an answer.
  if (password !== undefined) return password;

  requisitions.executeRemote("closeInstance");
  void assistant.updateState({ aborted: true });
  const message = "Operation has been canceled. You can safely close this window now.";
  void ui.showInformationMessage(message, { modal: true });
  throw new AbortError(message);
}
