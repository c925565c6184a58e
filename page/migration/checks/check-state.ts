import {
  type MigrationCheckProgress,
  MigrationCheckStatus,
  type MigrationIssue,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";

/** What the checks tell of themselves. All of it may be missing before they have begun. */
export interface ChecksData {
  checkStatus?: MigrationCheckStatus;
  checkProgress?: Partial<MigrationCheckProgress>;
  issues?: Array<Partial<MigrationIssue>>;
}

export function checksData(state?: MigrationSubStepState): ChecksData | undefined {
  return state?.data as ChecksData | undefined;
}

export function checkStatusOf(data?: ChecksData): MigrationCheckStatus {
  return data?.checkStatus ?? MigrationCheckStatus.PENDING;
}

export function areRunning(data?: ChecksData): boolean {
  const status = checkStatusOf(data);
  return (
    status === MigrationCheckStatus.RUNNING_COMPATIBILITY_CHECKS ||
    status === MigrationCheckStatus.RUNNING_UPGRADE_CHECKS
  );
}

/** The user may go on behind the checks. */
export function canAdvance(state?: MigrationSubStepState): boolean {
  return (
    state?.status === MigrationSubStepStatus.FINISHED ||
    checksData(state)?.checkStatus === MigrationCheckStatus.DONE
  );
}

/** How far the checks are, in percent and as a text. */
export function checksProgress(data?: ChecksData): { percent: number; text: string } {
  const { checkProgress = {} } = data ?? {};
  const { completed = 0, currentCheck = -1, total = 0, totalChecks = 0 } = checkProgress;
  const countsChecks = totalChecks > 0 && currentCheck >= 0;

  let text = "";
  let part = 0;
  if (total > 0) {
    text = `${completed}/${total}`;
    part = completed / total;
  } else if (countsChecks) {
    text = `${Math.min(currentCheck + 1, totalChecks)}/${totalChecks} checks`;
    part = currentCheck / totalChecks;
  }
  if (data?.checkStatus === MigrationCheckStatus.DONE) part = 1;
  return { percent: 100 * Math.min(Math.max(part, 0), 1), text };
}
