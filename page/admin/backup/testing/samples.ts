import type { BackupActivity, BackupProfileEntry, BackupStatus } from "../records";

const never = {
  enabled: false,
  interval: 1,
  frequency: 1,
  monthDays: [],
  weekDays: Array(7).fill(false),
  hour: 2,
  minute: 0,
};

export const profile: BackupProfileEntry = {
  uuid: "nightly",
  label: "Nightly",
  type: "Full instance",
  destination: "~/backups/data",
  latest: "2026-03-28 02:00",
  nextFull: "2026-04-04 02:00",
  nextIncremental: "Not scheduled",
  configPath: "~/backups/profiles/Nightly.cnf",
  usingTts: "0",
  storageType: "local",
  cloudService: "s3",
  compressMethod: "lz4",
  compressLevel: 1,
  incrementalBase: "history:last_backup",
  fullSchedule: never,
  incSchedule: never,
};

export const activity = (id: string, more: Partial<BackupActivity> = {}): BackupActivity => ({
  activityId: id,
  time: "2026-03-28 02:00",
  title: "Backup",
  tone: "ok",
  status: "Completed OK",
  size: "18 MB",
  profile: "Nightly",
  profileId: "nightly",
  backupType: "Full",
  isBackup: true,
  ...more,
});

export const backupStatus = (more: Partial<BackupStatus> = {}): BackupStatus => ({
  configured: true,
  profiles: [profile],
  profileTemplate: { ...profile, uuid: undefined, label: "", destination: "~/backups" },
  recentActivity: [activity("one")],
  spaceUsed: "412 GB",
  spaceAvailable: "1.1 TB",
  spaceUsedPercent: 21,
  spaceOtherUsedPercent: 24,
  ostraVersion: "8.4.0",
  ostraEdition: "Ravelin",
  ostraBasedir: "/usr",
  datadir: "/var/lib/ostra",
  ...more,
});
