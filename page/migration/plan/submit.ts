import {
  type MigrationSubStepConfig,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
  type MigrationValues,
} from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { requestValues } from "../backend/request-values";
import { applyReplies, type Submission, submissionOf } from "./apply-replies";

/** Reads the whole plan as the backend holds it. */
export function refreshFromBackend(assistant: MigrationAssistant) {
  return askPlan(assistant, "Refreshing migration plan...", () => assistant.client.planUpdate([]));
}

export function doPlanUpdate(assistant: MigrationAssistant, configs: MigrationSubStepConfig[]) {
  return askPlan(assistant, "Updating migration plan...", () =>
    assistant.client.planUpdate(configs),
  );
}

/** Opens a sub-step: the backend fills in what it proposes. */
export function initSubStep(assistant: MigrationAssistant, id: MigrationSubStepId) {
  return doPlanUpdate(assistant, [{ id }]);
}

export async function doPlanUpdateSubStep(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
  values?: MigrationValues,
): Promise<MigrationSubStepState> {
  const submission = values && submissionOf(assistant.state, id);
  const [record] = await askPlan(
    assistant,
    "Validating migration plan settings...",
    async () => [await assistant.client.planUpdateSubStep(id, values ? { values } : {})],
    submission,
  );
  return record;
}

/** Sends the settings of a sub-step. Resolves with the whole plan when that has finished it. */
export async function submitSubStep(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
  { commit }: { commit: boolean },
): Promise<MigrationSubStepState[] | undefined> {
  const record = await doPlanUpdateSubStep(assistant, id, requestValues(assistant.state, id));
  if (!commit || record.status === MigrationSubStepStatus.FINISHED) return undefined;
  if (record.status === MigrationSubStepStatus.READY_TO_COMMIT) return commitSubStep(assistant, id);
  if (id === MigrationSubStepId.MIGRATION_CHECKS) return [record];
  throw new Error(`Can't commit subStep ${id} yet`);
}

export async function commitSubStep(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
): Promise<MigrationSubStepState[] | undefined> {
  const { backendState } = assistant.state;
  if (backendState[id]?.status !== MigrationSubStepStatus.READY_TO_COMMIT) return undefined;

  const record = await assistant.whileBusy("Saving migration plan step...", () =>
    assistant.client.planCommit(id),
  );
  const held = assistant.state.backendState;
  await assistant.updateState({ backendState: { ...held, [id]: { ...held[id], ...record } } });
  if (record.status !== MigrationSubStepStatus.FINISHED) return undefined;
  return refreshFromBackend(assistant);
}

/** One request of the plan at a time keeps the window busy; its replies are applied in one place. */
function askPlan(
  assistant: MigrationAssistant,
  text: string,
  ask: () => Promise<MigrationSubStepState[]>,
  submission?: Submission,
): Promise<MigrationSubStepState[]> {
  return assistant.whileBusy(text, async () => {
    const records = await ask();
    await assistant.updateState(applyReplies(assistant.state, records, submission));
    return records;
  });
}
