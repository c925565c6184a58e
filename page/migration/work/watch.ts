import { type MigrationWorkState, MigrationWorkStatus } from "../../../protocol/migration-records";
import { errorText, sleep, ui } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { notifyMigrationStarted, notifyMigrationStopped } from "./host-lock";
import { fetchLogs } from "./logs";
import { carryWorkStatus, isAtWork } from "./work-status";

const pause = 2000;
/** After so many questions in a row without an answer, no backend is at work any more. */
const patience = 30;

/** Follows the work until it ends, also when an earlier window has started it. */
export async function monitorWorkProgress(assistant: MigrationAssistant): Promise<void> {
  if (assistant.state.isMonitoring) return;
  await assistant.updateState({ isMonitoring: true });
  for (let failures = 0; !assistant.signal.aborted; await sleep(pause)) {
    try {
      const work = await assistant.client.workStatus();
      failures = 0;
      await updateWorkStatus(assistant, work);
      if (!isAtWork(work.status)) break;
    } catch (error) {
      failures++;
      console.error("An error occurred while monitoring progress:", error);
      if (failures === 3) {
        const message = "The progress of the migration cannot be read";
        void ui.showErrorMessage(`${message}: ${errorText(error)}`);
      }
      if (failures === patience) break;
    }
  }
  notifyMigrationStopped(assistant);
  await assistant.updateState({ isMonitoring: false, migrationInProgress: false });
}

/** Takes over what the backend tells of the work. */
export async function updateWorkStatus(
  assistant: MigrationAssistant,
  work: MigrationWorkState,
): Promise<void> {
  const { status, summary } = work;
  const { stepInView, tiles } = carryWorkStatus(assistant.state.tiles, work);
  // A target that is ready only follows its source: the windows may close.
  if (status === MigrationWorkStatus.IN_PROGRESS) notifyMigrationStarted(assistant);
  else notifyMigrationStopped(assistant);
  await assistant.updateState({
    tiles,
    currentStep: stepInView ?? assistant.state.currentStep,
    migrationStatus: status,
    summaryInfo: summary,
    migrationInProgress: isAtWork(status),
  });
  for (const { stage } of work.stages) void fetchLogs(assistant, stage);
}
