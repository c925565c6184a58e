import type { ConnectionPage, OpenDocument } from "../../main/documents/open-document";
import type { UnopenedDialog } from "./account-dialogs";
import { UserAccounts } from "./user-accounts";

export function userAccountsPage({ connection }: ConnectionPage): OpenDocument {
  const unopened: UnopenedDialog = {};
  return {
    render: (toolbar) => (
      <UserAccounts backend={connection.backend} toolbar={toolbar} unopened={unopened} />
    ),
  };
}
