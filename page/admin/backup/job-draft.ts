import type { BackupProfileEntry } from "../../../protocol/backup-records";
import { joinUnderHome } from "./paths";
import {
  type BackupScheduleDraft,
  parseBooleanText,
  scheduleDraft,
  scheduleRecord,
} from "./schedules";

export type JobMode = "new" | "edit";

/** A job while it is edited. */
export interface BackupProfileDraft {
  label: string;
  comments: string;
  /** Full path of the storage directory. */
  destination: string;
  storageType: "local";
  partialMode: "full" | "filters";
  /** Regular expressions for names like "schema.table". */
  includeTables: string;
  excludeTables: string;
  usingTts: string;
  compress: boolean;
  compressMethod: string;
  compressLevel: number | string;
  applyLog: boolean;
  skipUnusedPages: boolean;
  incrementalWithRedoLogOnly: boolean;
  incrementalBase: string;
  fullSchedule: BackupScheduleDraft;
  incSchedule: BackupScheduleDraft;
  /** Of a job that exists. */
  configPath?: string | null;
}

const cloudServices = ["openstack", "s3", "GCP", "NIMBRA"];

export const incrementalBases: Readonly<Record<string, string>> = {
  "history:last_backup": "Last backup",
  "history:last_full_backup": "Last full backup",
};

/** What the editor begins with. Fails for a job that it could not keep as it is. */
export function jobDraft(source: BackupProfileEntry, mode: JobMode): BackupProfileDraft {
  const { cloudService, destination = "", incrementalBase = "", label, storageType } = source;
  if (storageType && storageType !== "local") {
    throw new Error(
      `The backups of "${label}" are stored in the cloud. Saving the job here would make it a local one.`,
    );
  }
  if (
    !cloudServices.includes(cloudService ?? "") ||
    !Object.hasOwn(incrementalBases, incrementalBase)
  ) {
    throw new Error("Backup profile defaults must be supplied by the profile.");
  }
  return {
    label,
    comments: source.comments ?? "",
    destination:
      mode === "new"
        ? joinUnderHome(destination, "data")
        : destination === "Not configured"
          ? ""
          : destination,
    storageType: "local",
    partialMode: parseBooleanText(source.partial) ? "filters" : "full",
    includeTables: source.includeTables ?? "",
    excludeTables: source.excludeTables ?? "",
    usingTts: source.usingTts ?? "0",
    compress: parseBooleanText(source.compress),
    compressMethod: source.compressMethod ?? "lz4",
    compressLevel: source.compressLevel ?? 1,
    applyLog: parseBooleanText(source.applyLog),
    skipUnusedPages: parseBooleanText(source.skipUnusedPages),
    incrementalWithRedoLogOnly: parseBooleanText(source.incrementalWithRedoLogOnly),
    incrementalBase,
    fullSchedule: scheduleDraft(source.fullSchedule),
    incSchedule: scheduleDraft(source.incSchedule),
    ...(mode === "edit" && { configPath: source.configPath }),
  };
}

/** What a job says of the cloud: nothing, but the tool wants to hear it. */
const noCloud = {
  cloudService: null,
  cloudObject: null,
  cloudParUrl: null,
  cloudHost: null,
  cloudBucket: null,
  cloudObjectKey: null,
  cloudAccessKeyId: null,
  cloudSecretAccessKey: null,
  cloudAwsRegion: null,
  cloudAccessKey: null,
  cloudSecretKey: null,
  cloudContainer: null,
  cloudUserId: null,
  cloudPassword: null,
  cloudTempAuthUrl: null,
  cloudBasicAuthUrl: null,
  cloudIdentityUrl: null,
  cloudTenant: null,
  cloudRegion: null,
  cloudChunkedTransfer: false,
  cloudChunkSize: null,
  cloudProxy: null,
  cloudCaInfo: null,
  cloudCaPath: null,
  cloudBufferSize: null,
  cloudTrace: false,
};

/** The record to save, always with all its fields. */
export function jobRecord(
  draft: BackupProfileDraft,
  server: { backupUser: string; datadir: string; ostraBasedir: string },
) {
  return {
    applyLog: draft.applyLog,
    comments: draft.comments || null,
    compress: draft.compress,
    compressLevel: draft.compressLevel,
    compressMethod: draft.compressMethod,
    storageType: "local",
    ...noCloud,
    label: draft.label.trim(),
    destination: draft.destination.trim(),
    excludeTables: textOrNull(draft.excludeTables),
    fullSchedule: scheduleRecord(draft.fullSchedule),
    includeTables: textOrNull(draft.includeTables),
    incrementalBase: draft.incrementalBase,
    incrementalWithRedoLogOnly: draft.incrementalWithRedoLogOnly,
    incSchedule: scheduleRecord(draft.incSchedule),
    partial: draft.partialMode === "filters",
    skipUnusedPages: draft.skipUnusedPages,
    usingTts: draft.usingTts,
    user: textOrNull(server.backupUser),
    datadir: server.datadir,
    ostraBasedir: server.ostraBasedir,
    configPath: draft.configPath ?? null,
  };
}

function textOrNull(text: string): string | null {
  return text.trim() || null;
}
