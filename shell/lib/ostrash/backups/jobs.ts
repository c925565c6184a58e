import { spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, readFileSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join, relative, resolve } from "node:path";
import type {
  BackupJobSettings,
  BackupMode,
  BackupSchedule,
} from "../../../../protocol/backup-records";
import { isInside, pathWithin, writeWhole } from "../files";
import { nextTime, scheduleProblem } from "./schedules";

/** The folder below a backup home that holds everything but the backups themselves. */
export const ownFolder = "ostrabackup";

/** A job as its file keeps it. */
export interface Job extends BackupJobSettings {
  uuid: string;
  /** When each schedule was set, and up to when its runs have been started: milliseconds since 1970. */
  scheduled: Record<BackupMode, { since: number; handled: number }>;
  /** The file itself, which is not kept in it. */
  configPath: string;
  /** Set when nobody can tell what the job was. It can be made anew or deleted. */
  isDamaged?: boolean;
}

const notScheduled: BackupSchedule = {
  enabled: false,
  interval: 1,
  frequency: 1,
  monthDays: [1],
  weekDays: [true, false, false, false, false, false, false],
  hour: 2,
  minute: 0,
};

/** What a new job begins with. */
export const newJob: Omit<BackupJobSettings, "destination"> = {
  label: "",
  comments: null,
  storageType: "local",
  partial: false,
  includeTables: null,
  excludeTables: null,
  usingTts: "0",
  compress: false,
  compressMethod: "zlib",
  compressLevel: 6,
  applyLog: true,
  skipUnusedPages: false,
  incrementalBase: "history:last_backup",
  incrementalWithRedoLogOnly: false,
  fullSchedule: notScheduled,
  incSchedule: { ...notScheduled, hour: 12 },
};

const schedules: Record<BackupMode, "fullSchedule" | "incSchedule"> = {
  full: "fullSchedule",
  incremental: "incSchedule",
};

/** When a job's schedule is due next: in the past for a run that was missed. */
export function nextRun(job: Job, mode: BackupMode): Date | undefined {
  const { since, handled } = job.scheduled[mode];
  return nextTime(job[schedules[mode]], new Date(since), new Date(handled));
}

/** The jobs of a backup home, a file each, named after the job. */
export class Jobs {
  private readonly folder: string;

  constructor(private readonly home: string) {
    this.folder = pathWithin(home, `${ownFolder}/jobs`);
  }

  list(): Job[] {
    if (!existsSync(this.folder)) return [];
    return readdirSync(this.folder)
      .filter((name) => name.endsWith(".json"))
      .map((name) => this.read(join(this.folder, name)))
      .sort((one, other) => one.label.localeCompare(other.label));
  }

  find(uuid: string): Job {
    const job = this.list().find((one) => one.uuid === uuid);
    if (!job) throw new Error("There is no such backup job any more.");
    return job;
  }

  /** Keeps a new job, or changes the one whose file is given. */
  save(settings: BackupJobSettings, configPath: string | null): Job {
    const jobs = this.list();
    const former = configPath === null ? undefined : this.atPath(jobs, configPath);
    const others = jobs.filter((job) => job !== former);
    const problem = settingsProblem(settings, this.home) ?? nameProblem(settings.label, others);
    if (problem) throw new Error(problem);
    const now = Date.now();
    const scheduledFor = (mode: BackupMode) => {
      const isSame = former && isSameSchedule(former[schedules[mode]], settings[schedules[mode]]);
      return isSame ? former.scheduled[mode] : { since: now, handled: now };
    };
    const job: Job = {
      ...settings,
      uuid: former && !former.isDamaged ? former.uuid : randomUUID(),
      scheduled: { full: scheduledFor("full"), incremental: scheduledFor("incremental") },
      configPath: join(this.folder, `${settings.label}.json`),
    };
    // First the name, then the content: whenever this ends, there is one file with the job's uuid.
    if (former && former.configPath !== job.configPath) {
      renameSync(former.configPath, job.configPath);
    }
    this.write(job);
    return job;
  }

  /** The jobs to start by. A clock that was once ahead would else keep them waiting until that time. */
  scheduled(now = Date.now()): Job[] {
    const jobs = this.list();
    for (const job of jobs) {
      const ahead = Object.values(job.scheduled).filter(
        ({ handled, since }) => Math.max(handled, since) > now,
      );
      for (const one of ahead) {
        one.since = Math.min(one.since, now);
        one.handled = Math.min(one.handled, now);
      }
      if (ahead.length > 0) this.write(job);
    }
    return jobs;
  }

  /** Remembers that all scheduled runs up to now have been started. */
  noteHandled(uuid: string, modes: BackupMode[]): void {
    const job = this.find(uuid);
    for (const mode of modes) job.scheduled[mode].handled = Date.now();
    this.write(job);
  }

  remove(uuid: string): void {
    rmSync(this.find(uuid).configPath);
  }

  /** One that is damaged must not hide the others. */
  private read(configPath: string): Job {
    try {
      const { folder, ...kept } = JSON.parse(readFileSync(configPath, "utf8"));
      return { ...kept, destination: pathWithin(this.home, folder), configPath };
    } catch {
      const label = basename(configPath, ".json");
      const scheduled = { full: { since: 0, handled: 0 }, incremental: { since: 0, handled: 0 } };
      const destination = join(this.home, "data");
      return { ...newJob, label, destination, uuid: label, scheduled, configPath, isDamaged: true };
    }
  }

  /** The home can be moved, so its own path stands in no file. */
  private write({ configPath, destination, ...kept }: Job): void {
    const folder = relative(this.home, destination);
    writeWhole(configPath, JSON.stringify({ ...kept, folder }, undefined, 2));
  }

  private atPath(jobs: Job[], configPath: string): Job {
    const path = resolve(configPath);
    const job = jobs.find((one) => one.configPath === path);
    if (job) return job;
    throw new Error(
      dirname(path) === this.folder
        ? `The backup job "${basename(path, ".json")}" is no longer there.`
        : `"${configPath}" is no job of this backup home.`,
    );
  }
}

function isSameSchedule(one: BackupSchedule, other: BackupSchedule): boolean {
  const text = ({
    enabled,
    interval,
    frequency,
    monthDays,
    weekDays,
    hour,
    minute,
  }: BackupSchedule) =>
    JSON.stringify([enabled, interval, frequency, monthDays, weekDays, hour, minute]);
  return text(one) === text(other);
}

function nameProblem(label: string, others: Job[]): string | undefined {
  if (label.trim() === "") return "Enter a profile name.";
  const hasControls = [...label].some((letter) => letter < " ");
  if (hasControls || /[`'$\\/:*?"<>|]/.test(label)) {
    return "The profile name contains characters that cannot be used in a filename.";
  }
  if (Buffer.byteLength(label) > 200) return "The profile name is too long.";
  // Some file systems take these for the same name.
  const plain = (name: string) => name.normalize("NFC").toLowerCase();
  const isTaken = others.some((job) => plain(job.label) === plain(label));
  return isTaken ? `There is already a backup job named "${label}".` : undefined;
}

function settingsProblem(settings: BackupJobSettings, home: string): string | undefined {
  const { destination, storageType, partial, compress, compressMethod, applyLog } = settings;
  if (storageType !== "local") return "Backups can only be stored on this machine.";
  if (destination === home) return "Enter a backup storage directory.";
  if (!isInside(destination, home))
    return "Backup storage directory must be inside the backup home.";
  if (isInside(destination, join(home, ownFolder))) {
    return `The directory "${ownFolder}" of the backup home is needed for jobs and logs.`;
  }
  if (compress && applyLog) return "Compress cannot be used with backup-and-apply-log.";
  if (compress && !["lz4", "lzma", "zlib"].includes(compressMethod)) {
    return `"${compressMethod}" is no method of compression.`;
  }
  if (compress && compressMethod === "lzma" && spawnSync("xz", ["--version"]).error) {
    return 'The method "lzma" needs the program xz, which was not found.';
  }
  return (
    (partial ? filterProblem(settings) : undefined) ??
    scheduleProblem(settings.fullSchedule, "Full backup schedule") ??
    scheduleProblem(settings.incSchedule, "Incremental backup schedule")
  );
}

function filterProblem({ includeTables, excludeTables }: BackupJobSettings): string | undefined {
  if (!includeTables && !excludeTables) {
    return "Enter an include or exclude expression for the partial backup.";
  }
  for (const expression of [includeTables, excludeTables]) {
    try {
      new RegExp(expression ?? "");
    } catch (error) {
      return `The tables cannot be selected: ${(error as Error).message}`;
    }
  }
  return undefined;
}
