import { readdir, statfs } from "node:fs/promises";
import type {
  BackupActivity,
  BackupProfileEntry,
  BackupStatus,
} from "../../../../protocol/backup-records";
import { pathWithin } from "../files";
import { isBackup, type Operation } from "./history";
import type { BackupHome, HomeServer } from "./home";
import { scopeText } from "./job-texts";
import { type Job, newJob, nextRun } from "./jobs";
import { programPath } from "./runs";
import { sizeText, timeText } from "./texts";

/** What a new job begins with. */
const template = {
  ...newJob,
  uuid: "",
  latest: "None yet",
  nextFull: "Not scheduled",
  nextIncremental: "Not scheduled",
  status: "",
  command: "",
  configPath: "",
  schedulerLoginRequirement: "",
  cloudService: "s3",
} satisfies Partial<BackupProfileEntry>;

const titles: Record<Operation["kind"], string> = {
  full: "Full backup",
  incremental: "Incremental backup",
  verify: "Verification",
  apply: "Apply logs",
  restore: "Restore",
};

/** Everything that the page shows of a backup home. Without one, only what a new job begins with. */
export async function statusOf(home: BackupHome | undefined): Promise<BackupStatus> {
  const server = home?.server;
  const common = {
    configured: server !== undefined,
    backupHomePath: home?.path ?? "",
    profileTemplate: { ...template, type: scopeText(template), destination: home?.path ?? "" },
    ostraVersion: server?.version ?? "",
    ostraEdition: server?.edition ?? "",
    ostraBasedir: server?.basedir ?? "",
    datadir: server?.datadir ?? "",
  };
  if (!home || !server) return { ...common, ...noSpace, profiles: [], recentActivity: [] };
  const isWorking = home.history.list().some(({ state }) => state === "running") && home.isLocked;
  // Read once more: whoever has ended by then has written so before.
  const history = home.history.list().filter(({ state }) => state !== "deleting");
  const isThere = await whatIsThere(home, history);
  const recentActivity = history.map((one) => activityOf(one, isWorking, isThere(one)));
  return {
    ...common,
    ...(await spaceOf(home, history.filter(isThere))),
    profiles: home.jobs.list().map((job) => entryOf(home, server, job, recentActivity)),
    recentActivity,
  };
}

/**
 * Answers whether a backup is still there, with all that it builds upon. It looks once into each folder
 * that backups lie in, however many there are.
 */
async function whatIsThere(home: BackupHome, history: readonly Operation[]) {
  const parentOf = (folder: string) => folder.slice(0, folder.lastIndexOf("/") + 1);
  const parents = new Set(history.map(({ folder = "" }) => parentOf(folder)));
  const found = new Set<string>();
  const namesIn = async (parent: string) => readdir(pathWithin(home.path, parent));
  for (const parent of parents) {
    const names = await namesIn(parent).catch(() => []);
    for (const name of names) found.add(parent + name);
  }
  const whole = new Set<string>();
  // The oldest first: a backup builds upon an earlier one.
  for (const { id, kind, folder = "", subject = "" } of [...history].reverse()) {
    if (found.has(folder) && (kind === "full" || whole.has(subject))) whole.add(id);
  }
  return (one: Operation) => !isBackup(one) || whole.has(one.id);
}

function activityOf(operation: Operation, isWorking: boolean, isThere: boolean): BackupActivity {
  const { id, kind, startedAt, job, jobId, size } = operation;
  const { status, detail, tone } = outcomeOf(operation, isWorking, isThere);
  return {
    activityId: id,
    time: timeText(startedAt),
    title: titles[kind],
    detail,
    tone,
    status,
    profile: job,
    profileId: jobId,
    backupType: titles[kind].replace(" backup", ""),
    size: size === undefined ? "" : sizeText(size),
    // One that failed has left nothing but its log.
    isBackup: isBackup(operation) && status !== "Failed" && status !== "Stopped",
  };
}

type Outcome = Pick<BackupActivity, "status" | "detail" | "tone">;

function outcomeOf(operation: Operation, isWorking: boolean, isThere: boolean): Outcome {
  const { damage, detail, state } = operation;
  if (state === "running") {
    return isWorking
      ? { status: "Running", detail, tone: "info" }
      : { status: "Failed", detail: "It ended unexpectedly.", tone: "warn" };
  }
  if (state === "failed") return { status: "Failed", detail, tone: "warn" };
  if (state === "stopped") return { status: "Stopped", detail, tone: "warn" };
  if (!isThere)
    return {
      status: "Backup missing",
      detail: "Its files are gone, or others that it needs.",
      tone: "warn",
    };
  return state === "pending"
    ? { status: "apply-log pending", detail: damage ?? detail, tone: damage ? "warn" : "info" }
    : { status: "Completed OK", detail, tone: "ok" };
}

function entryOf(
  { path }: BackupHome,
  { basedir }: HomeServer,
  job: Job,
  activities: BackupActivity[],
): BackupProfileEntry {
  const { scheduled: _, isDamaged: __, ...settings } = job;
  const kinds = [titles.full, titles.incremental];
  const runs = activities.filter(
    ({ profileId, title }) => profileId === job.uuid && kinds.includes(title),
  );
  const isGood = ({ status }: BackupActivity) =>
    status === "Completed OK" || status === "apply-log pending";
  const next = (mode: "full" | "incremental") => {
    const time = nextRun(job, mode);
    return time ? timeText(time.getTime()) : template.nextFull;
  };
  return {
    ...settings,
    type: job.isDamaged ? "Its file cannot be read" : scopeText(job),
    latest: runs.find(isGood)?.time ?? template.latest,
    nextFull: next("full"),
    nextIncremental: next("incremental"),
    status: runs[0]?.status ?? "",
    command: `${programPath(basedir)} full "${path}" ${job.uuid}`,
    schedulerLoginRequirement:
      job.fullSchedule.enabled || job.incSchedule.enabled ? "required" : "",
    cloudService: template.cloudService,
  };
}

type Space = Pick<
  BackupStatus,
  "spaceUsed" | "spaceAvailable" | "spaceUsedPercent" | "spaceOtherUsedPercent"
>;

const noSpace: Space = {
  spaceUsed: "",
  spaceAvailable: "",
  spaceUsedPercent: null,
  spaceOtherUsedPercent: null,
};

async function spaceOf({ path }: BackupHome, history: readonly Operation[]): Promise<Space> {
  const used = history.reduce((sum, { size = 0 }) => sum + size, 0);
  const disk = await statfs(path).catch(() => undefined);
  if (!disk || disk.blocks === 0) return { ...noSpace, spaceUsed: sizeText(used) };
  const size = disk.blocks * disk.bsize;
  const taken = size - disk.bavail * disk.bsize;
  return {
    spaceUsed: sizeText(used),
    spaceAvailable: sizeText(disk.bavail * disk.bsize),
    spaceUsedPercent: (used / size) * 100,
    spaceOtherUsedPercent: (Math.max(0, taken - used) / size) * 100,
  };
}
