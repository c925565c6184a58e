/*
 * Starts the migration, follows it, and asks for its abort. A start first checks whether the
 * backend is at work already; if not, it submits the open parts of the plan in order, locks the
 * host and then starts the work. The flag migrationInProgress is set before all this and cleared
 * here when nothing was started; otherwise monitorWorkProgress takes over.
 */
import {
  MigrationSubStepId,
  MigrationSubStepStatus,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { appParameters, errorText, ui } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { AbortError, SilentError } from "../backend/errors";
import { isSubStepEdited } from "../plan/apply-replies";
import { submitSubStep } from "../plan/submit";
import { hasNimbraAccess, type MigrationState } from "../state";
import { openSubStep, setSubStep } from "../window/navigation";
import { notifyMigrationStarted } from "./host-lock";
import { monitorWorkProgress, updateWorkStatus } from "./watch";
import { isAtWork } from "./work-status";

/**
 * Needs cloud access besides an idle window. FINISHED and READY both count as done, so neither
 * allows another start.
 */
export function canStart(state: MigrationState): boolean {
  const { FINISHED, READY } = MigrationWorkStatus;
  const { isAdvancing, isMonitoring, migrationInProgress, migrationStatus } = state;
  const isBusy = isAdvancing || isMonitoring || migrationInProgress;
  const isDone = migrationStatus === FINISHED || migrationStatus === READY;
  return !isBusy && !isDone && hasNimbraAccess(state);
}

/** Settles what is left of the plan, starts the work, and follows it to its end. */
export async function startMigration(assistant: MigrationAssistant): Promise<void> {
  // Holds from the click to the end of the work: nothing is ever started twice.
  const { isMonitoring, migrationInProgress } = assistant.state;
  // No wait lies between this check and the update below, so a second click cannot slip in between
  // them.
  if (migrationInProgress || isMonitoring) return;
  await assistant.updateState({ migrationInProgress: true, overrideCurrentStep: undefined });
  let goesOn = false;
  try {
    goesOn = await startWork(assistant);
  } catch (error) {
    // These two kinds of error end the start without a message; others are logged and shown.
    if (!(error instanceof SilentError || error instanceof AbortError)) {
      console.error(error);
      void ui.showErrorMessage(`Failed to start: ${errorText(error)}`);
    }
    // The work may have begun although its answer was lost.
    goesOn = assistant.state.hostIsLocked;
  }
  if (goesOn) await monitorWorkProgress(assistant);
  else await assistant.updateState({ migrationInProgress: false });
}

async function startWork(assistant: MigrationAssistant): Promise<boolean> {
  const { status } = await assistant.client.workStatus();
  // Work that is already running is only followed: the plan is not submitted and workStart is not
  // called.
  if (isAtWork(status)) return true;
  if (!(await submitPlan(assistant))) return false;
  // Ends after the plan was submitted but before the host is locked, so there is nothing to
  // unlock.
  if (appParameters.get("abortMigration")) {
    void ui.showInformationMessage("Aborted successfully.", { modal: true });
    return false;
  }
  // Must come before workStart. If the answer to that call is lost, startMigration sees from
  // hostIsLocked that the work may be running and follows it.
  notifyMigrationStarted(assistant);
  const work = await assistant.whileBusy("Starting migration process...", () =>
    assistant.client.workStart(),
  );
  await updateWorkStatus(assistant, work);
  return true;
}

/**
 * Sub-steps are submitted in this order, and the first one that does not finish ends the round, so
 * the later ones are not sent.
 */
const planOrder = [
  MigrationSubStepId.SOURCE_SELECTION,
  MigrationSubStepId.MIGRATION_TYPE,
  MigrationSubStepId.SCHEMA_SELECTION,
  MigrationSubStepId.MIGRATION_CHECKS,
  MigrationSubStepId.NIMBRA_PROFILE,
  MigrationSubStepId.TARGET_OPTIONS,
  MigrationSubStepId.PREVIEW_PLAN,
];

/** Submits what has been edited or never finished. False when something is left that takes time. */
async function submitPlan(assistant: MigrationAssistant): Promise<boolean> {
  // Reads the state at each call, since it is asked both before and after a submission.
  const isFinished = (id: MigrationSubStepId) =>
    assistant.state.backendState[id]?.status === MigrationSubStepStatus.FINISHED;
  // While this is set, goNext returns at once, so Next cannot submit a sub-step in parallel.
  await assistant.updateState({ isAdvancing: true });
  try {
    for (const id of planOrder) {
      // A finished sub-step that was edited since is submitted again; an untouched one is skipped
      // without being shown.
      if (isFinished(id) && !isSubStepEdited(assistant.state, id)) continue;
      await openSubStep(assistant, id);
      // The form of the target stands in the section of the profile.
      const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;
      const subStepId = id === TARGET_OPTIONS ? NIMBRA_PROFILE : id;
      // The section is opened before the submission, so when the round stops, the user is already
      // at the sub-step that needs attention.
      await setSubStep(assistant, { stepId: 1000, subStepId });
      await submitSubStep(assistant, id, { commit: true });
      if (isFinished(id)) continue;
      const isChecking = id === MigrationSubStepId.MIGRATION_CHECKS;
      const what = isChecking ? "The migration checks must finish" : "The plan must be complete";
      void ui.showWarningMessage(`${what} before the migration can start.`);
      return false;
    }
    return true;
  } finally {
    // Runs after success, an early return and an error alike; otherwise Next and the start would
    // stay blocked.
    await assistant.updateState({ isAdvancing: false });
  }
}

/**
 * Only sends the request and shows a failure. It leaves migrationInProgress as it is.
 */
export async function stopMigration(assistant: MigrationAssistant): Promise<void> {
  try {
    await assistant.whileBusy("Aborting migration process...", () => assistant.client.workAbort());
  } catch (error) {
    void ui.showErrorMessage(`Failed to abort: ${errorText(error)}`);
  }
}
