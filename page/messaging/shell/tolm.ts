import type {
  AppliedBackupSetup,
  BackupAccountValidation,
  BackupContent,
  BackupHomeValidation,
  BackupLog,
  BackupMode,
  BackupProfile,
  BackupSetupState,
  BackupStatus,
  LocalAccessResult,
  RestoreProgress,
  RestoreResult,
} from "../../../protocol/backup-records";
import { CommandFamily, query, withCommands } from "./command-family";

/** The server's backup tool. Pages that need a database session for it pass that session's id. */
export class ShellInterfaceTolm extends withCommands(CommandFamily, {
  getStatus: query<[backupHomePath?: string], BackupStatus>("gui.tolm.get_status"),
  getSetupState: query<[moduleSessionId: string, backupHomePath?: string], BackupSetupState>(
    "gui.tolm.get_setup_state",
  ),
  validateLocalBackupAccess: query<[moduleSessionId: string], LocalAccessResult>(
    "gui.tolm.validate_local_backup_access",
  ),
  validateBackupHome: query<
    [moduleSessionId: string, backupHomePath?: string],
    BackupHomeValidation
  >("gui.tolm.validate_backup_home"),
  createBackupHome: query<[moduleSessionId: string, backupHomePath?: string], BackupHomeValidation>(
    "gui.tolm.create_backup_home",
  ),
  validateBackupOstraUser: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string, password?: string],
    BackupAccountValidation
  >("gui.tolm.validate_backup_ostra_user"),
  createBackupOstraUser: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string],
    BackupAccountValidation
  >("gui.tolm.create_backup_ostra_user"),
  fixBackupOstraUser: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string],
    BackupAccountValidation
  >("gui.tolm.fix_backup_ostra_user"),
  resetBackupOstraUserPassword: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string, password?: string],
    BackupAccountValidation
  >("gui.tolm.reset_backup_ostra_user_password"),
  applySetup: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string],
    AppliedBackupSetup
  >("gui.tolm.apply_setup"),
  saveProfile: query<
    [moduleSessionId: string, backupHomePath: string, profile: BackupProfile],
    BackupStatus
  >("gui.tolm.save_profile"),
  deleteProfile: query<
    [moduleSessionId: string, backupHomePath: string, profileUuid: string],
    BackupStatus
  >("gui.tolm.delete_profile"),
  startProfileExecution: query<
    [moduleSessionId: string, backupHomePath: string, profileUuid: string, backupMode: BackupMode],
    BackupStatus
  >("gui.tolm.start_profile_execution"),
  deleteBackup: query<[backupHomePath: string, activityId: string], BackupStatus>(
    "gui.tolm.delete_backup",
  ),
  verifyBackup: query<[backupHomePath: string, activityId: string], BackupLog>(
    "gui.tolm.verify_backup",
  ),
  applyBackupLogs: query<[backupHomePath: string, activityId: string], BackupStatus>(
    "gui.tolm.apply_backup_logs",
  ),
  restoreBackup: query<
    [backupHomePath: string, activityId: string, operationId: string, force?: boolean],
    RestoreResult
  >("gui.tolm.restore_backup"),
  getRestoreProgress: query<[backupHomePath: string, operationId: string], RestoreProgress>(
    "gui.tolm.get_restore_progress",
  ),
  abortBackupRestore: query<
    [backupHomePath: string, operationId: string],
    Pick<RestoreProgress, "output">
  >("gui.tolm.abort_backup_restore"),
  readBackupContent: query<[backupHomePath: string, activityId: string], BackupContent>(
    "gui.tolm.read_backup_content",
  ),
  getBackupPath: query<[backupHomePath: string, activityId: string], string>(
    "gui.tolm.get_backup_path",
  ),
  readLog: query<[backupHomePath: string, activityId: string], BackupLog>("gui.tolm.read_log"),
}) {}
