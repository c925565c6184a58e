import type { ConnectionPage, OpenDocument } from "../../main/documents/open-document";
import { signedInBackend } from "../signed-in-backend";
import type { UnopenedDialog } from "./account-dialogs";
import { UserAccounts } from "./user-accounts";

export function userAccountsPage(page: ConnectionPage): OpenDocument {
  const backend = signedInBackend(page);
  const unopened: UnopenedDialog = {};
  return {
    render: (toolbar) => <UserAccounts backend={backend} toolbar={toolbar} unopened={unopened} />,
  };
}
