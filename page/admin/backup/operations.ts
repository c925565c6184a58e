/*
 * Runs what the user asks for on jobs and backups, from the question beforehand to the message at
 * the end. A table describes each operation: its kind of work, its backend call, what becomes of
 * the answer, and its texts. BackupOperations.run is the one path through that table. It claims
 * the kind of work, confirms, sends, passes the answer on, and releases the kind again. The page
 * supplies place and onChange, and run calls place anew when it needs it, so one object can serve
 * a page that comes and goes.
 */
import type { BackupContent, BackupLog, BackupStatus } from "../../../protocol/backup-records";
import { errorText, ui } from "../../base";
import { requisitions, ShellInterface } from "../../messaging";

type Tolm = typeof ShellInterface.tolm;

/** What may not overlap. */
export type Work = "start" | "job" | "activity" | "log" | "content";

/** What an operation works with, and where its answer goes. */
interface BackupPlace {
  home: string;
  /**
   * Undefined without a session; the operations that need one then send an empty string.
   */
  moduleSessionId: string | undefined;
  status: BackupStatus;
  takeStatus(status: BackupStatus): void;
}

/** What was asked for to be read. */
interface Viewed {
  log?: { caption: string; log: BackupLog };
  content?: { id: string; caption: string; content: BackupContent };
}

/**
 * Answer ties the two halves together: what send resolves to is what take receives.
 */
interface Operation<Answer> {
  work: Work;
  question?: string;
  /**
   * Needed wherever there is a question: run goes on only if the dialog answers with exactly this
   * caption.
   */
  accept?: string;
  /** `id` is that of the activity, or of the job. */
  send(tolm: Tolm, place: BackupPlace, id: string): Promise<Answer>;
  /** Answers what is to be read now. */
  take(answer: Answer, place: BackupPlace, id: string): Viewed | undefined | void | Promise<void>;
  done?: string;
  failure: string;
}

/**
 * Returns nothing to view, so run leaves the open log and content as they are.
 */
const takeStatus = (status: BackupStatus, place: BackupPlace) => place.takeStatus(status);

/**
 * Full and incremental differ in the mode alone. They share the work "start", so one cannot be
 * started while the other is being sent.
 */
const start = (mode: "full" | "incremental"): Operation<BackupStatus> => ({
  work: "start",
  send: (tolm, { home, moduleSessionId = "" }, id) =>
    tolm.startProfileExecution(moduleSessionId, home, id, mode),
  take: takeStatus,
  failure: "Cannot execute backup",
});

/**
 * The table itself has no type annotation, so its keys stay exact and OperationName can be derived
 * from them. `satisfies` still checks the entries.
 */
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
    take: (log) => ({ log: { caption: "ostrabackup Log", log } }),
    failure: "Cannot open ostrabackup log",
  } satisfies Operation<BackupLog>,
  viewContent: {
    work: "content",
    send: (tolm, { home }, id) => tolm.readBackupContent(home, id),
    take: (content, { status: { recentActivity = [] } }, id) => {
      // Looked up in the status as it is when the answer arrives. If the activity has gone by
      // then, the caption starts with "Unknown profile"; with profile "daily" and label "L1" it is
      // "daily - L1".
      const backup = recentActivity.find(({ activityId }) => activityId === id);
      const caption = `${backup?.profile || "Unknown profile"} - ${content.backupLabel ?? ""}`;
      return { content: { id, caption, content } };
    },
    failure: "Cannot open backup contents",
  } satisfies Operation<BackupContent>,
  verify: {
    work: "activity",
    send: (tolm, { home }, id) => tolm.verifyBackup(home, id),
    take: (log) => ({ log: { caption: "Backup Verification", log } }),
    failure: "Cannot verify backup",
  } satisfies Operation<BackupLog>,
  copyPath: {
    work: "activity",
    send: (tolm, { home }, id) => tolm.getBackupPath(home, id),
    // The result is returned so that run can await it: the success message then follows the
    // copying, and a rejection is reported as a failure.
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

/**
 * Does what the user asks for with jobs and backups, one of each kind at a time. It goes on while the page
 * is closed, and what there is to read then waits for the user.
 */
export class BackupOperations {
  viewed: Viewed = {};
  /** Of the page as it is shown now, or was last. */
  place!: () => BackupPlace;
  /**
   * Does nothing while no page is mounted, so run can call it without asking.
   */
  onChange = () => {};

  /**
   * Holds kinds of work, not ids: while one backup is verified, no other can be deleted, as both
   * are "activity".
   */
  private readonly underWay = new Set<Work>();

  isBusy(...works: Work[]): boolean {
    return works.some((work) => this.underWay.has(work));
  }

  view(part: Viewed): void {
    // Merges instead of replacing: { log: undefined } closes the log and keeps the content open.
    this.viewed = { ...this.viewed, ...part };
    this.onChange();
  }

  async run(name: OperationName, id: string): Promise<void> {
    // The cast gives up the answer type, since name is known only at run time. That send and take
    // fit together was checked in the table.
    const { accept, done, failure, question, send, take, work } = operations[
      name
    ] as Operation<unknown>;
    if (this.isBusy(work)) return;
    // No await lies between the check and this line, so two quick clicks cannot both pass. The
    // kind is claimed before the question, which also keeps a second dialog from opening.
    this.underWay.add(work);
    this.onChange();
    try {
      // Declining leaves through finally as well, so the kind is released.
      if (question && (await ui.confirm(question, accept!, "Cancel")) !== accept) return;
      const place = this.place();
      const answer = await send(ShellInterface.tolm, place, id);
      // Asks for the place again, because the page may have a newer status or may have been
      // remounted during the call. take is awaited inside the try, so its errors are reported too.
      this.view((await take(answer, this.place(), id)) ?? {});
      if (done) void ui.showInformationMessage(done);
    } catch (error) {
      void ui.showErrorMessage(`${failure}: ${errorText(error)}`);
    } finally {
      // Must come before onChange, or the page would redraw with its commands still disabled.
      this.underWay.delete(work);
      this.onChange();
    }
  }
}
