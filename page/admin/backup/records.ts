/** What the backend tells of the backup tool, and of the jobs and backups in a backup home. */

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

export interface BackupStatus extends Partial<BackupServerInfo> {
  configured?: boolean;
  profiles?: readonly BackupProfileEntry[];
  /** The newest first. */
  recentActivity?: readonly BackupActivity[];
  /** What a new job begins with. */
  profileTemplate?: BackupProfileEntry | null;
  spaceUsed?: string;
  spaceAvailable?: string;
  spaceUsedPercent?: number | null;
  spaceOtherUsedPercent?: number | null;
}

export interface BackupSchedule {
  enabled: boolean;
  interval: number;
  /** 0 hours, 1 days, 2 weeks, 3 months. */
  frequency: number;
  monthDays: number[];
  /** Sunday first. */
  weekDays: boolean[];
  hour: number;
  minute: number;
}

/** A job as the backup home keeps it. Truth values may come as texts of the tool's own files. */
export interface BackupProfileEntry {
  uuid?: string;
  label: string;
  type?: string;
  /** The storage directory, or "Not configured". */
  destination?: string;
  latest?: string;
  nextFull?: string;
  nextIncremental?: string;
  configPath?: string | null;
  /** "required" when backups only start while the user is logged in. */
  schedulerLoginRequirement?: string;
  partial?: unknown;
  includeTables?: string | null;
  excludeTables?: string | null;
  /** Transportable tablespaces: "0" no, "1" with minimal locking, "2" with full locking. */
  usingTts?: string;
  comments?: string | null;
  storageType?: string;
  cloudService?: string | null;
  applyLog?: unknown;
  compress?: unknown;
  compressLevel?: number | string;
  compressMethod?: string;
  skipUnusedPages?: unknown;
  incrementalBase?: string;
  incrementalWithRedoLogOnly?: unknown;
  fullSchedule: BackupSchedule;
  incSchedule: BackupSchedule;
  legacyPartialBackupConverted?: boolean;
  legacyPartialBackupConversionMessage?: string | null;
}

/** Something that the tool has done or does: a backup, a restore, a verification. */
export interface BackupActivity {
  time: string;
  title: string;
  detail?: string | null;
  /** "ok", "warn" or another. */
  tone?: string;
  activityId?: string | null;
  size?: string | null;
  profile?: string | null;
  profileId?: string | null;
  status?: string | null;
  backupType?: string | null;
  isBackup?: boolean;
}

export interface BackupSetupState extends Partial<BackupServerInfo> {
  status?: BackupStatus | null;
  needsSetup?: boolean;
  ostrabackupPath?: string;
  ostrabackupExists?: boolean;
  backupHomePath?: string;
  ostraBackupUser?: string;
  datadirOwner?: string;
  datadirGroup?: string;
  currentOsUser?: string;
  /** Told when a setup was applied: whether that worked, and why not. */
  configured?: boolean;
  message?: string;
}

export interface CheckStatus {
  message: string;
  tone: "ok" | "warn" | "info";
}

/** Whether the user of this program may read the server's data. */
export interface LocalAccessResult {
  valid: boolean;
  userStatus?: CheckStatus;
  datadirStatus?: CheckStatus;
  datadir?: string;
  datadirOwner?: string;
  datadirGroup?: string;
  currentOsUser?: string;
}

export interface BackupHomeValidation {
  valid: boolean;
  exists: boolean;
  status: CheckStatus;
  /** As the backend settled it. */
  backupHomePath?: string;
}

export interface BackupAccountValidation {
  valid: boolean;
  exists: boolean;
  passwordStored: boolean;
  missingGrants?: readonly string[];
  passwordStatus?: CheckStatus;
  status?: CheckStatus;
}

export interface BackupLog {
  displayName?: string;
  content?: string;
  warnings?: readonly string[];
}

export interface BackupContent {
  backupLabel?: string;
  backupScope?: string | null;
  ostraVersion?: string | null;
  startTime?: string | null;
  endTime?: string | null;
  applyLogDone?: boolean;
  binlogFile?: string | null;
  binlogPosition?: string | number | null;
  gtidExecuted?: string | null;
  warnings?: readonly string[];
  /** What a restore needs, the full backup first. */
  restoreChain?: ReadonlyArray<{ name: string; type?: string | null; timestamp?: string | null }>;
  fileGroups?: readonly BackupFileGroup[];
}

export interface BackupFileGroup {
  category: string;
  fileCount: number;
  description?: string;
  files?: readonly string[];
}

export interface RestoreProgress {
  state?: string;
  output?: string;
}

export interface RestoreResult {
  succeeded?: boolean;
  message?: string;
  output?: string;
  status?: BackupStatus | null;
}
