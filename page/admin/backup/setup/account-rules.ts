import type { CheckStatus } from "../../../../protocol/backup-records";
import type { BackupSetup } from "./backup-setup";

type Known = Pick<
  BackupSetup,
  | "account"
  | "configuration"
  | "isAboutCurrent"
  | "isAccountCheckDue"
  | "operation"
  | "session"
  | "validHome"
>;

/** What can be done next about the account; "password" stands for the three ways to one. */
export type AccountAction = "use" | "check" | "create" | "fix" | "password";

export function accountAction(setup: Known): AccountAction | undefined {
  const { account, operation, validHome } = setup;
  const name = setup.configuration.backupUser.trim();
  if (!account || account.home !== validHome || !name) return undefined;
  if (account.user !== name) return "use";

  const { isOpen, validation } = account;
  const isMissingSomething =
    validation !== undefined &&
    (!validation.exists || hasMissingGrants(setup) || !validation.passwordStored);
  const mayNotHold = isOpen || (validation && !validation.valid && !isMissingSomething);
  if (mayNotHold && !operation) return "check";
  if (!validation) return undefined;
  if (!validation.exists) return "create";
  if (hasMissingGrants(setup)) return "fix";
  return validation.passwordStored ? undefined : "password";
}

/** An account that doesn't exist lacks more than that. */
export function hasMissingGrants({ account }: Pick<BackupSetup, "account">): boolean {
  const { exists, missingGrants = [] } = account?.validation ?? {};
  return exists === true && missingGrants.length > 0;
}

/** How the account stands, apart from grants that are missing. */
export function accountStatus(setup: Known): CheckStatus {
  const { account, session, validHome } = setup;
  const name = setup.configuration.backupUser.trim();
  const waiting: CheckStatus = { message: "Waiting for a valid backup home.", tone: "info" };
  if (!session) {
    return {
      message: "Open a Ostra connection before checking the backup account.",
      tone: "warn",
    };
  }
  if (!validHome) return waiting;
  if (!name) return { message: "Enter the backup Ostra username.", tone: "warn" };
  if (account && account.home === validHome && account.user !== name) {
    return { message: "Click Use Account to check this backup account.", tone: "info" };
  }
  if (setup.isAccountCheckDue && !setup.operation) {
    return { message: "Waiting to check the backup account.", tone: "info" };
  }
  return account?.status ?? account?.validation?.status ?? waiting;
}

/** How its password stands; nothing for an account that doesn't exist. */
export function backupPasswordStatus({
  account,
}: Pick<BackupSetup, "account">): CheckStatus | undefined {
  const { exists, passwordStatus, passwordStored } = account?.validation ?? {};
  if (!exists) return undefined;
  if (passwordStored) return { message: "Password valid.", tone: "ok" };
  if (/not found|not set/i.test(passwordStatus?.message ?? "")) {
    return { message: "Password not set.", tone: "warn" };
  }
  return passwordStatus?.tone === "warn"
    ? { message: "Password invalid.", tone: "warn" }
    : { message: "Password status not checked.", tone: "info" };
}
