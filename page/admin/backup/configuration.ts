import type { BackupSetupState } from "../../../protocol/backup-records";

/** How the tool is set up for a connection. */
export interface BackupConfiguration {
  ostrabackupPath: string;
  /** Holds backups, jobs, settings and logs of one server. */
  backupHomePath: string;
  /** The account that the tool connects with: user and host. */
  backupUser: string;
}

/** What is known of the server, even while it is down. */
export interface BackupServerInfo {
  ostraVersion: string;
  ostraEdition: string;
  ostraBasedir: string;
  datadir: string;
}

/** Without the blanks around its texts, as it is compared, sent and stored. */
export function normalizeBackupConfiguration(
  configuration: BackupConfiguration,
): BackupConfiguration {
  return {
    ostrabackupPath: configuration.ostrabackupPath.trim(),
    backupHomePath: configuration.backupHomePath.trim(),
    backupUser: configuration.backupUser.trim(),
  };
}

/** The configuration as the backend has settled it, with the former one where it says nothing. */
export function settledConfiguration(
  configuration: BackupConfiguration,
  { backupHomePath, ostrabackupPath, ostraBackupUser }: BackupSetupState,
): BackupConfiguration {
  return normalizeBackupConfiguration({
    ostrabackupPath: ostrabackupPath || configuration.ostrabackupPath,
    backupHomePath: backupHomePath || configuration.backupHomePath,
    backupUser: ostraBackupUser || configuration.backupUser,
  });
}
