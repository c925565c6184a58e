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
  getStatus: query<[backupHomePath?: string], BackupStatus>("gui.tolm.get_status", {
    args: "backupHomePath",
  }),
  getSetupState: query<[moduleSessionId: string, backupHomePath?: string], BackupSetupState>(
    "gui.tolm.get_setup_state",
    { args: "moduleSessionId backupHomePath" },
  ),
  validateLocalBackupAccess: query<[moduleSessionId: string], LocalAccessResult>(
    "gui.tolm.validate_local_backup_access",
    { args: "moduleSessionId" },
  ),
  validateBackupHome: query<
    [moduleSessionId: string, backupHomePath?: string],
    BackupHomeValidation
  >("gui.tolm.validate_backup_home", { args: "moduleSessionId backupHomePath" }),
  createBackupHome: query<[moduleSessionId: string, backupHomePath?: string], BackupHomeValidation>(
    "gui.tolm.create_backup_home",
    { args: "moduleSessionId backupHomePath" },
  ),
  validateBackupOstraUser: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string, password?: string],
    BackupAccountValidation
  >("gui.tolm.validate_backup_ostra_user", {
    args: "moduleSessionId backupHomePath ostraUser password",
  }),
  createBackupOstraUser: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string],
    BackupAccountValidation
  >("gui.tolm.create_backup_ostra_user", { args: "moduleSessionId backupHomePath ostraUser" }),
  fixBackupOstraUser: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string],
    BackupAccountValidation
  >("gui.tolm.fix_backup_ostra_user", { args: "moduleSessionId backupHomePath ostraUser" }),
  resetBackupOstraUserPassword: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string, password?: string],
    BackupAccountValidation
  >("gui.tolm.reset_backup_ostra_user_password", {
    args: "moduleSessionId backupHomePath ostraUser password",
  }),
  applySetup: query<
    [moduleSessionId: string, backupHomePath?: string, ostraUser?: string],
    AppliedBackupSetup
  >("gui.tolm.apply_setup", { args: "moduleSessionId backupHomePath ostraUser" }),
  saveProfile: query<
    [moduleSessionId: string, backupHomePath: string, profile: BackupProfile],
    BackupStatus
  >("gui.tolm.save_profile", { args: "moduleSessionId backupHomePath profile" }),
  deleteProfile: query<
    [moduleSessionId: string, backupHomePath: string, profileUuid: string],
    BackupStatus
  >("gui.tolm.delete_profile", { args: "moduleSessionId backupHomePath profileUuid" }),
  startProfileExecution: query<
    [moduleSessionId: string, backupHomePath: string, profileUuid: string, backupMode: BackupMode],
    BackupStatus
  >("gui.tolm.start_profile_execution", {
    args: "moduleSessionId backupHomePath profileUuid backupMode",
  }),
  deleteBackup: query<[backupHomePath: string, activityId: string], BackupStatus>(
    "gui.tolm.delete_backup",
    { args: "backupHomePath activityId" },
  ),
  verifyBackup: query<[backupHomePath: string, activityId: string], BackupLog>(
    "gui.tolm.verify_backup",
    { args: "backupHomePath activityId" },
  ),
  applyBackupLogs: query<[backupHomePath: string, activityId: string], BackupStatus>(
    "gui.tolm.apply_backup_logs",
    { args: "backupHomePath activityId" },
  ),
  restoreBackup: query<
    [backupHomePath: string, activityId: string, operationId: string, force?: boolean],
    RestoreResult
  >("gui.tolm.restore_backup", { args: "backupHomePath activityId operationId force" }),
  getRestoreProgress: query<[backupHomePath: string, operationId: string], RestoreProgress>(
    "gui.tolm.get_restore_progress",
    { args: "backupHomePath operationId" },
  ),
  abortBackupRestore: query<
    [backupHomePath: string, operationId: string],
    Pick<RestoreProgress, "output">
  >("gui.tolm.abort_backup_restore", { args: "backupHomePath operationId" }),
  readBackupContent: query<[backupHomePath: string, activityId: string], BackupContent>(
    "gui.tolm.read_backup_content",
    { args: "backupHomePath activityId" },
  ),
  getBackupPath: query<[backupHomePath: string, activityId: string], string>(
    "gui.tolm.get_backup_path",
    { args: "backupHomePath activityId" },
  ),
  readLog: query<[backupHomePath: string, activityId: string], BackupLog>("gui.tolm.read_log", {
    args: "backupHomePath activityId",
  }),
}) {}
