import { errorText, ui } from "../../base";
import { queryRecords } from "../../messaging/shell/query-records";
import { accountName } from "./account-name";
import { askText } from "./questions";
import type { TarnpoolBackend } from "./tarnpool-state";

/** Lets an account load documents and chat about them. */
export async function ensurePrivileges(
  backend: Pick<TarnpoolBackend, "executeService">,
): Promise<void> {
  const account = await askText(
    "Ensure Ostra User Privileges",
    "Please enter the name of the user, add @host if needed (e.g. user@localhost):",
    "A specific set of privileges is required to use Vantor Chat and Vantor Load.",
    "These will be assigned to the given user.",
  );
  if (!account) return;
  const { host, user } = accountName(account);
  try {
    await queryRecords(backend, "CALL sys.cogna_ensure_privileges(?, ?)", [user, host]);
    void ui.showInformationMessage(
      `The required privileges where assigned to the Ostra user ${user}@${host}`,
    );
  } catch (error) {
    void ui.showErrorMessage(`Failed to assign the required privileges: ${errorText(error)}`);
  }
}
