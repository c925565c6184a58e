/** What page and backend tell each other about backups. On the wire their keys are in snake case. */

export interface CheckStatus {
  message: string;
  tone: "ok" | "warn" | "info";
}

export type BackupMode = "full" | "incremental";

/** When a job runs by itself. */
export interface BackupSchedule {
  enabled: boolean;
  interval: number;
  /** 0 hours, 1 days, 2 weeks, 3 months. */
  frequency: number;
  /** 1 to 31, for months. */
  monthDays: number[];
  /** Seven flags, Sunday first, for weeks. */
  weekDays: boolean[];
  hour: number;
  minute: number;
}

/** What a job backs up and how. */
export interface BackupJobSettings {
  label: string;
  comments: string | null;
  /** The full path of the folder, below the backup home, that gets a folder for each backup. */
  destination: string;
  storageType: string;
  /** True when only some tables are backed up: those that the expressions select. */
  partial: boolean;
  includeTables: string | null;
  excludeTables: string | null;
  /** "0" no, "1" with minimal locking, "2" with full locking. */
  usingTts: string;
  compress: boolean;
  compressMethod: string;
  compressLevel: number | string;
  applyLog: boolean;
  skipUnusedPages: boolean;
  incrementalBase: string;
  incrementalWithRedoLogOnly: boolean;
  fullSchedule: BackupSchedule;
  incSchedule: BackupSchedule;
}

/** Fields of jobs in a cloud. Nothing here stores backups there, so they stay empty. */
export type CloudField =
  | `cloud${"Service" | "Object" | "ParUrl" | "Host" | "Bucket" | "ObjectKey" | "AccessKeyId"}`
  | `cloud${"SecretAccessKey" | "AwsRegion" | "AccessKey" | "SecretKey" | "Container" | "UserId"}`
  | `cloud${"Password" | "TempAuthUrl" | "BasicAuthUrl" | "IdentityUrl" | "Tenant" | "Region"}`
  | `cloud${"ChunkSize" | "Proxy" | "CaInfo" | "CaPath" | "BufferSize"}`;

/** A job as the page sends it to be saved. */
export interface BackupProfile extends BackupJobSettings, Record<CloudField, null> {
  cloudChunkedTransfer: boolean;
  cloudTrace: boolean;
  user: string | null;
  datadir: string;
  ostraBasedir: string;
  /** Tells which job is changed; null for a new one. */
  configPath: string | null;
}

/** A job as the status lists it, or the defaults for a new one. */
export interface BackupProfileEntry extends BackupJobSettings {
  /** Empty in the defaults for a new job. */
  uuid: string;
  /** What it backs up, in two words. */
  type: string;
  /** The time of its latest backup, or words that say that there is none. */
  latest: string;
  nextFull: string;
  nextIncremental: string;
  /** How its latest run ended. */
  status: string;
  /** The command line that runs it. */
  command: string;
  configPath: string;
  /** "required": due jobs start only while the client is open. */
  schedulerLoginRequirement: string;
  cloudService: "openstack" | "s3" | "GCP" | "NIMBRA";
  /** Its partial backup was written down in another form, and the backend has made filters of that. */
  legacyPartialBackupConverted?: boolean;
  /** What the user should know of that. */
  legacyPartialBackupConversionMessage?: string;
}

/** One line of a backup home's history. */
export interface BackupActivity {
  activityId: string;
  /** "YYYY-MM-DD HH:MM", local time. */
  time: string;
  title: string;
  detail: string;
  tone: "ok" | "warn" | "info";
  /** "Running", "Completed OK", "apply-log pending", "Backup missing", "Failed" or "Stopped". */
  status: string;
  /** The job's name and uuid. */
  profile: string;
  profileId: string;
  backupType: string;
  size: string;
  /** False for checks, restores and whatever else left no backup of its own. */
  isBackup: boolean;
}

export interface BackupStatus {
  configured: boolean;
  /** The home as a full path; empty without one. */
  backupHomePath: string;
  profiles: BackupProfileEntry[];
  /** Newest first. */
  recentActivity: BackupActivity[];
  profileTemplate: BackupProfileEntry;
  spaceUsed: string;
  spaceAvailable: string;
  spaceUsedPercent: number | null;
  spaceOtherUsedPercent: number | null;
  ostraVersion: string;
  ostraEdition: string;
  ostraBasedir: string;
  datadir: string;
}

export interface DataFolderOwner {
  datadir: string;
  datadirOwner: string;
  datadirGroup: string;
  currentOsUser: string;
}

export interface BackupSetupState extends DataFolderOwner {
  /** Null as long as the home is not set up for this server. */
  status: BackupStatus | null;
  needsSetup: boolean;
  ostrabackupPath: string;
  ostrabackupExists: boolean;
  /** Both empty when they are not known yet. */
  backupHomePath: string;
  ostraBackupUser: string;
  ostraVersion: string;
  ostraEdition: string;
  ostraBasedir: string;
}

export interface AppliedBackupSetup extends BackupSetupState {
  configured: boolean;
  /** Why it is not. */
  message: string;
}

export interface LocalAccessResult extends DataFolderOwner {
  valid: boolean;
  userStatus: CheckStatus;
  datadirStatus: CheckStatus;
}

export interface BackupHomeValidation {
  valid: boolean;
  exists: boolean;
  status: CheckStatus;
  /** As a full path. */
  backupHomePath: string;
}

export interface BackupAccountValidation {
  valid: boolean;
  exists: boolean;
  passwordStored: boolean;
  missingGrants: string[];
  passwordStatus: CheckStatus;
  status: CheckStatus;
}

export interface BackupLog {
  displayName: string;
  content: string;
  /** Also what a verification has found wrong. */
  warnings: string[];
}

export interface BackupContent {
  backupLabel: string;
  backupScope: string;
  /** Of single tables: a restore leaves all others as they are. */
  partial: boolean;
  ostraVersion: string;
  startTime: string;
  endTime: string;
  applyLogDone: boolean;
  binlogFile: string | null;
  binlogPosition: string | null;
  gtidExecuted: string | null;
  warnings: string[];
  /** The backups that a restore needs, the full one first. */
  restoreChain: { name: string; type: string; timestamp: string }[];
  fileGroups: { category: string; fileCount: number; description: string; files: string[] }[];
}

export interface RestoreProgress {
  /** "running", then "succeeded", "failed" or "stopped". */
  state: string;
  output: string;
}

export interface RestoreResult {
  succeeded: boolean;
  message: string;
  output: string;
  status: BackupStatus;
}
