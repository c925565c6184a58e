import type { ConnectionPage, OpenDocument } from "../../main/documents/open-document";
import { UserAccounts } from "./user-accounts";

export function userAccountsPage({ connection }: ConnectionPage): OpenDocument {
  return {
    render: (toolbar) => <UserAccounts backend={connection.backend} toolbar={toolbar} />,
  };
}
