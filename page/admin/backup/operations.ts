import type { BackupContent, BackupLog, BackupStatus } from "../../../protocol/backup-records";
import { errorText, ui } from "../../base";
import { requisitions, ShellInterface } from "../../messaging";

type Tolm = typeof ShellInterface.tolm;

/** What may not overlap. */
export type Work = "start" | "job" | "activity" | "log" | "content";

/** What an operation works with, and where its answer goes. */
export interface BackupPlace {
  home: string;
  moduleSessionId: string | undefined;
  takeStatus(status: BackupStatus): void;
  showLog(caption: string, log: BackupLog): void;
  showContent(activityId: string, content: BackupContent): void;
}

interface Operation<Answer> {
  work: Work;
  question?: string;
  accept?: string;
  /** `id` is that of the activity, or of the job. */
  send(tolm: Tolm, place: BackupPlace, id: string): Promise<Answer>;
  take(answer: Answer, place: BackupPlace, id: string): unknown;
  done?: string;
  failure: string;
}

const takeStatus = (status: BackupStatus, place: BackupPlace) => place.takeStatus(status);

const start = (mode: "full" | "incremental"): Operation<BackupStatus> => ({
  work: "start",
  send: (tolm, { home, moduleSessionId = "" }, id) =>
    tolm.startProfileExecution(moduleSessionId, home, id, mode),
  take: takeStatus,
  failure: "Cannot execute backup",
});

const operations = {
  full: start("full"),
  incremental: start("incremental"),
  deleteJob: {
    work: "job",
    question: "Delete this backup job? Backup data and logs are not deleted.",
    accept: "Delete",
    send: (tolm, { home, moduleSessionId = "" }, id) =>
      tolm.deleteProfile(moduleSessionId, home, id),
    take: takeStatus,
    done: "Backup job was deleted.",
    failure: "Cannot delete backup job",
  } satisfies Operation<BackupStatus>,
  viewLog: {
    work: "log",
    send: (tolm, { home }, id) => tolm.readLog(home, id),
    take: (log, place) => place.showLog("ostrabackup Log", log),
    failure: "Cannot open ostrabackup log",
  } satisfies Operation<BackupLog>,
  viewContent: {
    work: "content",
    send: (tolm, { home }, id) => tolm.readBackupContent(home, id),
    take: (content, place, id) => place.showContent(id, content),
    failure: "Cannot open backup contents",
  } satisfies Operation<BackupContent>,
  verify: {
    work: "activity",
    send: (tolm, { home }, id) => tolm.verifyBackup(home, id),
    take: (log, place) => place.showLog("Backup Verification", log),
    failure: "Cannot verify backup",
  } satisfies Operation<BackupLog>,
  copyPath: {
    work: "activity",
    send: (tolm, { home }, id) => tolm.getBackupPath(home, id),
    take: (path) => requisitions.writeToClipboard(path),
    done: "Backup path copied to the system clipboard.",
    failure: "Cannot copy backup path",
  } satisfies Operation<string>,
  applyLogs: {
    work: "activity",
    question: "Apply logs to this backup?",
    accept: "Apply Logs",
    send: (tolm, { home }, id) => tolm.applyBackupLogs(home, id),
    take: takeStatus,
    done: "Backup logs applied.",
    failure: "Cannot apply backup logs",
  } satisfies Operation<BackupStatus>,
  deleteBackup: {
    work: "activity",
    question: "Delete this backup and all related files? This cannot be undone.",
    accept: "Delete",
    send: (tolm, { home }, id) => tolm.deleteBackup(home, id),
    take: takeStatus,
    done: "Backup was deleted.",
    failure: "Cannot delete backup",
  } satisfies Operation<BackupStatus>,
  /** The backend sees that this is no backup, and leaves all files alone. */
  deleteEntry: {
    work: "activity",
    question: "Delete this activity entry? The associated backup data will not be deleted.",
    accept: "Delete Entry",
    send: (tolm, { home }, id) => tolm.deleteBackup(home, id),
    take: takeStatus,
    done: "Activity entry deleted.",
    failure: "Cannot delete activity entry",
  } satisfies Operation<BackupStatus>,
};

export type OperationName = keyof typeof operations;

/** Does what the user asks for with jobs and backups, one of each kind at a time. */
export class BackupOperations {
  private readonly underWay = new Set<Work>();

  constructor(
    private readonly place: () => BackupPlace,
    private readonly changed: () => void,
  ) {}

  isBusy(...works: Work[]): boolean {
    return works.some((work) => this.underWay.has(work));
  }

  async run(name: OperationName, id: string): Promise<void> {
    const { accept, done, failure, question, send, take, work } = operations[
      name
    ] as Operation<unknown>;
    if (this.isBusy(work)) return;
    this.underWay.add(work);
    this.changed();
    try {
      if (question && (await ui.confirm(question, accept!, "Cancel")) !== accept) return;
      const place = this.place();
      await take(await send(ShellInterface.tolm, place, id), this.place(), id);
      if (done) void ui.showInformationMessage(done);
    } catch (error) {
      void ui.showErrorMessage(`${failure}: ${errorText(error)}`);
    } finally {
      this.underWay.delete(work);
      this.changed();
    }
  }
}
