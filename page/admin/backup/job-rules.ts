/*
 * Decides whether a job draft can be saved, and names one problem at a time together with the tab
 * that shows it. jobProblem asks the cheap questions about home, name and directory first, then
 * hands paths and schedules to validateBackupSettings, and looks at options and table filters
 * last. An undefined result means that nothing stands in the way.
 */
import type { BackupProfileDraft } from "./job-draft";
import { ignoresCase, normalizeBackupPath } from "./paths";
import { validateBackupSchedule } from "./schedules";

export type JobTab = "contents" | "schedule" | "storage" | "options" | "comments";

/** Why a job cannot be saved, and where to mend that. */
export interface JobProblem {
  /** Missing when the tab says it itself. */
  message?: string;
  tab?: JobTab;
}

/** The first thing to mend before a job is saved. */
export function jobProblem(home: string, draft: BackupProfileDraft): JobProblem | undefined {
  const label = draft.label.trim();
  if (!home.trim()) {
    return { message: "Configure a backup home directory before saving backup profiles." };
  }
  if (!label) return { message: "Enter a profile name." };
  if (!draft.destination.trim()) return { message: "Enter a backup storage directory." };
  if (/[`'$\n\r\\/:*?"<>|]/.test(label)) {
    return { message: "The profile name contains characters that cannot be used in a filename." };
  }
  // Blank paths were turned away above with messages of their own; validateBackupSettings would
  // call them outside the home.
  const problem = validateBackupSettings(home, draft);
  if (problem) return problem;
  if (draft.compress && draft.applyLog) {
    return { message: "Compress cannot be used with backup-and-apply-log." };
  }
  // The text of the filter error is dropped here, and the tab alone is returned.
  return tableFilterError(draft) ? { tab: "contents" } : undefined;
}

/** Why the storage directory or the schedules cannot be used. */
export function validateBackupSettings(
  home: string,
  draft: Pick<BackupProfileDraft, "destination" | "fullSchedule" | "incSchedule">,
): Required<JobProblem> | undefined {
  const { destination, fullSchedule, incSchedule } = draft;
  // Decided once from both paths, so that home and directory are normalized alike and can be
  // compared as plain strings.
  const lowerCase = ignoresCase(home, destination);
  const areGiven = home.trim() !== "" && destination.trim() !== "";
  const base = normalizeBackupPath(home, lowerCase);
  const directory = normalizeBackupPath(destination, lowerCase);
  if (areGiven && directory === base) {
    return { message: "Enter a backup storage directory.", tab: "storage" };
  }
  // The slash belongs to the prefix: "~/backups2" starts with "~/backups" but not with
  // "~/backups/", and is refused.
  if (!areGiven || !directory.startsWith(`${base}/`)) {
    return {
      message: "Backup storage directory must be inside the backup home.",
      tab: "storage",
    };
  }
  // The full schedule goes first; the incremental one is checked only when the full one has no
  // message.
  const message =
    validateBackupSchedule(fullSchedule, "Full backup schedule") ??
    validateBackupSchedule(incSchedule, "Incremental backup schedule");
  return message === undefined ? undefined : { message, tab: "schedule" };
}

export function tableFilterError(
  draft: Pick<BackupProfileDraft, "partialMode" | "includeTables" | "excludeTables">,
): string | undefined {
  const { excludeTables, includeTables, partialMode } = draft;
  return partialMode === "filters" && !includeTables.trim() && !excludeTables.trim()
    ? "Enter an include or exclude expression for the partial backup."
    : undefined;
}
