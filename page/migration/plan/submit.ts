import {
  type MigrationMessage,
  MigrationMessageLevel,
  type MigrationSubStepConfig,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
  type MigrationValues,
} from "../../../protocol/migration-records";
import { ui } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { SilentError } from "../backend/errors";
import { requestValues } from "../backend/request-values";
import { askSourcePassword } from "../cloud/ask-password";
import { applyReplies, isSubStepEdited, type Submission, submissionOf } from "./apply-replies";
import {
  generalMessages,
  getDisplayedMessage,
  getSourceSelectionCommitErrorAction,
  isSettingFault,
  replaceSettingErrors,
  settingOf,
} from "./plan-errors";
import { isSettingErrorInView } from "./setting-errors";
import { showSourceSelectionCommitErrorDialog } from "./source-check-dialog";

/** Reads the whole plan as the backend holds it. */
export function refreshFromBackend(assistant: MigrationAssistant) {
  return askPlan(assistant, "Refreshing migration plan...", () => assistant.client.planUpdate([]));
}

function doPlanUpdate(assistant: MigrationAssistant, configs: MigrationSubStepConfig[]) {
  assistant.log("About to call planUpdate with ", configs);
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
  assistant.log(`About to call planUpdateSubStep ${id} with `, values);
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
  const { errors, status } = record;
  if (status === MigrationSubStepStatus.ERROR) throw reportedError("Update error occurred", errors);
  if (!commit || status === MigrationSubStepStatus.FINISHED) return undefined;
  if (status === MigrationSubStepStatus.READY_TO_COMMIT) return commitSubStep(assistant, id);
  if (id === MigrationSubStepId.MIGRATION_CHECKS) return [record];
  throw reportedError(`Can't commit subStep ${id} yet`, errors);
}

/**
 * Sends the settings through the plan as a whole, as the sign-in does, and fixes them. Fails until
 * that has worked; whoever tries again and again has the reasons shown only once.
 */
export async function processSubStep(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
  { isRepeated = false } = {},
): Promise<void> {
  const { requestEditorEnabled, subStepConfig } = assistant.state;
  const values = requestEditorEnabled[id]
    ? JSON.parse(subStepConfig[id] || "{}")
    : requestValues(assistant.state, id);
  const submission = submissionOf(assistant.state, id);
  await askPlan(
    assistant,
    "Updating migration plan...",
    () => assistant.client.planUpdate([{ id, values }]),
    submission,
  );
  await commit(assistant, id);
  const { errors = [], status } = assistant.state.backendState[id] ?? {};
  if (status === MigrationSubStepStatus.FINISHED) return;
  const failure = "Commit error occurred";
  throw isRepeated
    ? new SilentError(failure, { cause: textOf(errors) })
    : reportedError(failure, errors);
}

/** Fixes a sub-step that is ready, and resolves with the whole plan when that has finished it. */
export async function commitSubStep(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
): Promise<MigrationSubStepState[] | undefined> {
  const record = await commit(assistant, id);
  if (record?.status === MigrationSubStepStatus.FINISHED) return refreshFromBackend(assistant);
  if (!record || !isRefused(record)) return undefined;

  const { errors } = record;
  if (id !== MigrationSubStepId.SOURCE_SELECTION) {
    throw reportedError("Commit error occurred", errors);
  }
  if (getSourceSelectionCommitErrorAction(errors) === "close-assistant") {
    void showSourceSelectionCommitErrorDialog(assistant, errors);
    throw new SilentError("Commit error occurred", { cause: textOf(errors) });
  }
  // Whoever has asked for the commit goes on as soon as the password is right.
  for (const message of errors) void ui.showErrorMessage(getDisplayedMessage(message));
  const password = await askSourcePassword(assistant);
  await assistant.setFormGroupValues({ password });
  return submitSubStep(assistant, id, { commit: true });
}

async function commit(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
): Promise<MigrationSubStepState | undefined> {
  const { backendState } = assistant.state;
  if (backendState[id]?.status !== MigrationSubStepStatus.READY_TO_COMMIT) return undefined;

  return assistant.whileBusy("Saving migration plan step...", async () => {
    const record = await assistant.client.planCommit(id);
    const { backendState: held, targetOptionErrors } = assistant.state;
    await assistant.updateState({
      backendState: { ...held, [id]: { ...held[id], ...record } },
      targetOptionErrors: replaceSettingErrors(targetOptionErrors, [record]),
    });
    return record;
  });
}

/** Asks how far the checks are. An answer that has been overtaken by another request is dropped. */
export async function pollMigrationChecksSubStep(
  assistant: MigrationAssistant,
  areRunning: () => boolean,
): Promise<void> {
  const record = await assistant.client.planUpdateSubStep(MigrationSubStepId.MIGRATION_CHECKS, {});
  if (!assistant.state.backendRequestInProgress && areRunning()) {
    await takeOver(assistant, [record]);
  }
}

/** A request of the plan keeps the window busy; all replies are applied in one place. */
function askPlan(
  assistant: MigrationAssistant,
  text: string,
  ask: () => Promise<MigrationSubStepState[]>,
  submission?: Submission,
): Promise<MigrationSubStepState[]> {
  return assistant.whileBusy(text, async () => {
    const records = await ask();
    await takeOver(assistant, records, submission);
    return records;
  });
}

function takeOver(
  assistant: MigrationAssistant,
  records: MigrationSubStepState[],
  submission?: Submission,
): Promise<void> {
  const { state } = assistant;
  // Of settings that the backend has not seen yet it can say nothing.
  const current = records.filter(({ id }) => id === submission?.id || !isSubStepEdited(state, id));
  return assistant.updateState({
    ...applyReplies(state, records, submission),
    targetOptionErrors: replaceSettingErrors(state.targetOptionErrors, current),
  });
}

/** A wrong setting leaves the sub-step open, but it was not accepted either. */
function isRefused({ errors = [], status }: MigrationSubStepState): boolean {
  return (
    status === MigrationSubStepStatus.ERROR ||
    (status !== MigrationSubStepStatus.FINISHED &&
      errors.some(({ level }) => level === MigrationMessageLevel.ERROR))
  );
}

/** Shows what the backend finds wrong. Without any word of it, whoever gets the error has to speak. */
function reportedError(text: string, messages: readonly MigrationMessage[] = []): Error {
  const general = generalMessages(messages, isSettingErrorInView);
  for (const message of general) void notify[message.level]?.(getDisplayedMessage(message));

  const elements = messages.map((message) => document.getElementById(settingOf(message)));
  const first = elements.find(Boolean);
  first?.focus({ preventScroll: true });
  // With its message, which stands below.
  (first?.closest(".form-group") ?? first)?.scrollIntoView({ block: "nearest" });

  const isShown = general.length > 0 || messages.some(isSettingFault);
  return isShown ? new SilentError(text, { cause: textOf(messages) }) : new Error(text);
}

const notify: Partial<Record<MigrationMessageLevel, (text: string) => Promise<unknown>>> = {
  [MigrationMessageLevel.NOTICE]: (text) => ui.showInformationMessage(text),
  [MigrationMessageLevel.WARNING]: (text) => ui.showWarningMessage(text),
  [MigrationMessageLevel.ERROR]: (text) => ui.showErrorMessage(text),
};

function textOf(messages: readonly MigrationMessage[]): Error {
  return new Error(messages.map(getDisplayedMessage).join("\n"));
}
