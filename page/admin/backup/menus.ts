/*
 * Builds the context menus for backup jobs and for recent activities. The entries hold no logic of
 * their own: they ask a BackupActions object whether they are enabled, and pass it the name of an
 * operation with the id of the row. The conditions are functions, so they read the state of the
 * page when they are called, not when the list is built. Activities that are no backups get a
 * shorter menu.
 */
import type { BackupProfileEntry } from "../../../protocol/backup-records";
import type { MenuEntry } from "../../app/commands/command-menu";
import { type ActivityRow, isLogApplicable, isRestorable } from "./activities";
import { hasDestination } from "./jobs";
import type { OperationName } from "./operations";

/** What the menus ask of the page they belong to. */
export interface BackupActions {
  /** No backup runs or is about to, and the server can be reached. */
  readonly mayStart: boolean;
  readonly mayChangeJobs: boolean;
  /** False without a backup home that can be worked in. */
  readonly mayChangeBackups: boolean;
  run(operation: OperationName, id: string): unknown;
  /**
   * This and restore are handed to menu entries detached from their object, so an implementation
   * must keep its own `this`, for example with an arrow function field.
   */
  configureJob(job: BackupProfileEntry): unknown;
  restore(activity: ActivityRow): unknown;
}

export function jobCommands(actions: BackupActions): ReadonlyArray<MenuEntry<BackupProfileEntry>> {
  // Fixes the operation now and takes the job later from the menu. OperationName lets the compiler
  // refuse a name that has no operation.
  const run =
    (operation: OperationName) =>
    ({ uuid = "" }: BackupProfileEntry) =>
      actions.run(operation, uuid);
  return [
    {
      id: "tolm.job.start",
      title: "Start Backup",
      isEnabled: () => actions.mayStart,
      run: run("full"),
    },
    {
      id: "tolm.job.startIncremental",
      title: "Start Incremental Backup",
      // The job comes from the menu, so the check concerns the row the menu was opened on.
      isEnabled: (job) => actions.mayStart && hasDestination(job),
      run: run("incremental"),
    },
    "-",
    {
      id: "tolm.job.configure",
      title: "Configure Job...",
      isEnabled: () => actions.mayChangeJobs,
      run: actions.configureJob,
    },
    {
      id: "tolm.job.delete",
      title: "Delete Job...",
      // The run still needs its job.
      isEnabled: () => actions.mayStart,
      run: run("deleteJob"),
    },
  ];
}

export function activityCommands(
  activity: ActivityRow,
  actions: BackupActions,
): ReadonlyArray<MenuEntry<ActivityRow>> {
  const command = (
    id: string,
    title: string,
    operation: OperationName,
    isEnabled?: (activity: ActivityRow) => boolean,
  ): MenuEntry<ActivityRow> => ({
    id,
    title,
    isEnabled,
    // The activity is the one the menu passes in; a missing id becomes an empty string, since run
    // takes a string.
    run: ({ activityId }) => actions.run(operation, activityId ?? ""),
  });
  const mayChange = () => actions.mayChangeBackups;
  // An entry without a backup has nothing to verify, restore or copy. Its delete command uses
  // deleteEntry, which asks a different question from deleteBackup.
  if (!activity.isBackup) {
    return [
      command("tolm.activityEntry.viewLogs", "View Logs", "viewLog"),
      "-",
      command("tolm.activityEntry.delete", "Delete Entry...", "deleteEntry", mayChange),
    ];
  }
  return [
    command("tolm.activity.viewLogs", "View Logs", "viewLog"),
    command("tolm.activity.viewContents", "View Backup Contents", "viewContent"),
    command("tolm.activity.verify", "Verify Backup", "verify", mayChange),
    command("tolm.activity.copyPath", "Copy Backup Path", "copyPath"),
    "-",
    command(
      "tolm.activity.applyLogs",
      "Apply Logs",
      "applyLogs",
      (one) => mayChange() && isLogApplicable(one),
    ),
    {
      id: "tolm.activity.restore",
      title: "Restore Backup...",
      // Both must hold: the page allows changes to backups, and this one backup can be restored.
      isEnabled: (one) => mayChange() && isRestorable(one),
      run: actions.restore,
    },
    "-",
    command("tolm.activity.delete", "Delete Backup...", "deleteBackup", mayChange),
  ];
}
