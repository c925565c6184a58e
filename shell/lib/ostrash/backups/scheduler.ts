import type { BackupMode } from "../../../../protocol/backup-records";
import type { AccountServices } from "./account";
import { BackupHome } from "./home";
import type { KnownHome, KnownHomes } from "./homes";
import { type Job, nextRun } from "./jobs";
import { startJob } from "./runs";
import { failureText } from "./texts";

/** Milliseconds. At the start the user's own work comes first. */
const pause = { atStart: 5000, between: 20_000 };

type SchedulerServices = Omit<AccountServices, "userId">;

/**
 * Starts the jobs that are due while the client is open. One that was missed meanwhile runs once, soon
 * after the next start.
 */
export function startScheduler(homes: KnownHomes, services: SchedulerServices): void {
  let isTold = false;
  const look = async () => {
    try {
      for (const known of homes.list()) {
        // A home that cannot be read says so on its page, and keeps no other from its backups.
        await startDue(known, services).catch(() => {});
      }
    } catch (error) {
      // The page of backups makes it anew.
      if (!isTold) console.error(`No scheduled backups: ${homes.file} cannot be read: ${error}`);
      isTold = true;
    }
    setTimeout(look, pause.between).unref();
  };
  setTimeout(look, pause.atStart).unref();
}

async function startDue(known: KnownHome, services: SchedulerServices): Promise<void> {
  const home = new BackupHome(known.path);
  // It may lie on a disk that is not there now.
  if (!home.server || home.isLocked) return;
  // Or belong to another server by now.
  const datadir = services.sessions.dataFolder("Ostra", home.server.options);
  if (!home.belongsTo({ uuid: known.uuid, datadir })) return;
  for (const job of home.jobs.scheduled()) {
    const due = dueModes(job, new Date());
    if (due.length === 0) continue;
    home.jobs.noteHandled(job.uuid, due);
    try {
      await startJob(home, job, due[0], { ...services, userId: known.userId });
    } catch (error) {
      home.noteFailure(job, due[0], failureText(error));
    }
    // The next one waits until this one has ended.
    return;
  }
}

/** The full one first: it makes an incremental one of the same moment needless. */
function dueModes(job: Job, now: Date): BackupMode[] {
  return (["full", "incremental"] as const).filter((mode) => {
    const time = nextRun(job, mode);
    return time && time <= now;
  });
}
