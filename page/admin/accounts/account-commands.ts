import type { MenuEntry } from "../../app/commands/command-menu";
import type { Account } from "./account";

/** What can be done with an account. */
export interface AccountActions {
  setLock(account: Account, lock: boolean): unknown;
  resetPassword(account: Account): unknown;
  viewSql(account: Account): unknown;
  edit(account: Account): unknown;
  clone(account: Account): unknown;
  remove(account: Account): unknown;
}

export function accountCommands(
  { accountLocked, temporarilyLocked }: Account,
  actions: AccountActions,
): ReadonlyArray<MenuEntry<Account>> {
  const isLocked = accountLocked || temporarilyLocked;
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
    { id: "cloneAccount", title: "Clone Account...", run: actions.clone },
    "-",
    { id: "deleteAccount", title: "Delete Account...", run: actions.remove },
  ];
}
