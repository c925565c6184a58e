import {
  MigrationSubStepId,
  type MigrationSubStepState,
} from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { submitSubStep } from "../plan/submit";
import { askSourcePassword, getSourceUri } from "./ask-password";

export { getSourceUri };

export async function requestForPassword(
  assistant: MigrationAssistant,
): Promise<MigrationSubStepState[] | undefined> {
  return submitSourcePassword(assistant, await askSourcePassword(assistant));
}

/** Signs in at the source. A refused password is asked for again before this resolves. */
export async function submitSourcePassword(
  assistant: MigrationAssistant,
  password: string,
): Promise<MigrationSubStepState[] | undefined> {
  const sourceUri = getSourceUri(assistant.state.databaseSource);
  await assistant.setFormGroupValues({ sourceUri, password });
  return submitSubStep(assistant, MigrationSubStepId.SOURCE_SELECTION, { commit: true });
}
