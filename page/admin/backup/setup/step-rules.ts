import type { BackupSetupState, CheckStatus } from "../../../../protocol/backup-records";
import type { BackupSetup } from "./backup-setup";

export const setupSteps = [
  "Introduction",
  "Local Access",
  "Backup Home",
  "Ostra User for Backups",
] as const;

/** Whether a step is done. */
export function mayGoOn(
  step: number,
  setup: Pick<BackupSetup, "access" | "validHome" | "hasValidAccount">,
  setupState: BackupSetupState | undefined,
): boolean {
  const isDone = [
    setupState?.ostrabackupExists === true,
    setup.access?.answer?.valid === true,
    setup.validHome !== undefined,
    setup.hasValidAccount,
  ];
  return isDone[step];
}

/** Whether the backup tool is there. */
export function toolStatus(
  setupState: BackupSetupState | undefined,
  expectedPath: string,
): CheckStatus {
  if (!setupState) return { message: "Checking for ostrabackup at @@basedir/bin.", tone: "info" };
  return setupState.ostrabackupExists
    ? { message: "ostrabackup was found at the expected path", tone: "ok" }
    : {
        message: `ostrabackup was not found at ${expectedPath}. Ostra Ravelin Edition is required.`,
        tone: "warn",
      };
}

/** Whether the user of this program may read the server's data. */
export function accessStatus(
  { access, operation, session }: Pick<BackupSetup, "access" | "operation" | "session">,
  datadir: string,
): CheckStatus {
  const place = datadir && datadir !== "Unknown" ? datadir : "the Ostra data directory";
  const warning = (message: string): CheckStatus => ({ message, tone: "warn" });
  if (!session) return warning("Open a Ostra connection before checking local access.");
  if (operation === "validateLocalAccess") {
    return {
      message: "Checking current-user access to the Ostra data directory.",
      tone: "info",
    };
  }
  if (access?.failure !== undefined) return warning(access.failure);
  const { datadirStatus, userStatus, valid } = access?.answer ?? {};
  if (!access?.answer) {
    return {
      message:
        "The wizard automatically checks that the current OS user can read and traverse the Ostra data directory.",
      tone: "info",
    };
  }
  if (valid) {
    return { message: "The current OS user can access the Ostra data directory.", tone: "ok" };
  }
  if (userStatus?.tone === "warn") return userStatus;
  if (datadirStatus?.tone === "warn") {
    return warning(
      `${datadirStatus.message} ostrabackup requires read access to the Ostra data directory (${place}). Therefore, the user you run Davenloft as must have read permission to data directory and its contents.`,
    );
  }
  return warning(`The current OS user must be able to read and traverse ${place}.`);
}

/** Whether the home directory can be used. */
export function homeStatus({
  configuration,
  home,
  operation,
  session,
}: Pick<BackupSetup, "configuration" | "home" | "operation" | "session">): CheckStatus {
  if (!configuration.backupHomePath.trim()) {
    return { message: "Choose a backup home directory.", tone: "warn" };
  }
  if (!session) {
    return { message: "Open a Ostra connection before checking the backup home.", tone: "warn" };
  }
  if (operation === "validateBackupHome") {
    return { message: "Checking backup home directory.", tone: "info" };
  }
  if (operation === "createBackupHome") {
    return { message: "Creating backup home directory.", tone: "info" };
  }
  if (home?.failure !== undefined) return { message: home.failure, tone: "warn" };
  return home?.answer?.status ?? { message: "Waiting for backup home validation.", tone: "info" };
}
