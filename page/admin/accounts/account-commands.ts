import type { MenuEntry } from "../../app/commands/command-menu";
import type { Account } from "./account";
import type { RightsSection } from "./rights/rights-dialog";

/** What can be done with an account. */
export interface AccountActions {
  setLock(account: Account, lock: boolean): unknown;
  resetPassword(account: Account): unknown;
  viewSql(account: Account): unknown;
  edit(account: Account): unknown;
  clone(account: Account): unknown;
  showRights(account: Account, section: RightsSection): unknown;
  remove(account: Account): unknown;
}

export function accountCommands(
  { accountLocked, temporarilyLocked }: Account,
  actions: AccountActions,
): ReadonlyArray<MenuEntry<Account>> {
  const isLocked = accountLocked || temporarilyLocked;
  const rights = (id: string, title: string, section: RightsSection) => ({
    id,
    title,
    run: (account: Account) => actions.showRights(account, section),
  });
  return [
    {
      id: "toggleAccountLock",
      title: isLocked ? "Unlock Account" : "Lock Account",
      run: (account) => actions.setLock(account, !isLocked),
    },
    { id: "resetPassword", title: "Reset Password...", run: actions.resetPassword },
    "-",
    { id: "viewAccountSql", title: "View as SQL...", run: actions.viewSql },
    { id: "editAccount", title: "Edit Account...", run: actions.edit },
    rights("manageRoles", "Manage Roles...", "roles"),
    rights("manageGlobalPrivileges", "Manage Global Privileges...", "globalPrivileges"),
    rights("manageObjectPrivileges", "Manage Object Privileges...", "objectPrivileges"),
    { id: "cloneAccount", title: "Clone Account...", run: actions.clone },
    "-",
    { id: "deleteAccount", title: "Delete Account...", run: actions.remove },
  ];
}
