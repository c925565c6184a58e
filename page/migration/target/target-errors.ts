import { MigrationMessageLevel } from "../../../protocol/migration-records";
import { errorText } from "../../base";
import type { MigrationAssistant } from "../assistant";
import type { MigrationState, TargetOptionError } from "../state";
import { changedSettings } from "../window/field-watchers";
import { createNew } from "./compartments";

const accessId = "compartmentShapesAccess";
const compartment = "hosting.compartmentId";
const template = "hosting.configTemplate";

/** The cloud has refused because the user lacks rights there. */
export function isAuthorizationError(error: unknown): boolean {
  return errorText(error).includes("NotAuthorizedOrNotFound");
}

export function setCompartmentShapesAccessError(assistant: MigrationAssistant): void {
  const chosen = assistant.state.formGroupValues[compartment];
  const message =
    chosen && chosen !== createNew
      ? "Insufficient privileges on the selected compartment. Select a different compartment."
      : "Insufficient privileges on the root compartment. Select compartment to create Ostra DB System in.";
  keepErrors(assistant, (error) => error.syntheticId !== accessId, {
    message,
    option: compartment,
    syntheticId: accessId,
  });
}

export function clearCompartmentShapesAccessError(assistant: MigrationAssistant): void {
  keepErrors(assistant, ({ syntheticId }) => syntheticId !== accessId);
}

export function setConfigTemplateError(assistant: MigrationAssistant, message: string): void {
  keepErrors(assistant, ({ option }) => option !== template, { message, option: template });
}

export function clearConfigTemplateError(assistant: MigrationAssistant): void {
  keepErrors(assistant, ({ option }) => option !== template);
}

/**
 * A message about a value is worthless once the value has changed, until the backend has seen it. A
 * notice tells what the value must be like, which is good to see while typing.
 */
export function dropOutdatedErrors(assistant: MigrationAssistant, before: MigrationState): void {
  const { state } = assistant;
  const errors = state.targetOptionErrors;
  if (errors.length === 0 || errors !== before.targetOptionErrors) return;

  const changes = changedSettings(before, state);
  if (changes.size === 0) return;
  keepErrors(
    assistant,
    ({ level, option, syntheticId }) =>
      Boolean(syntheticId) || level === MigrationMessageLevel.NOTICE || !changes.has(option),
  );
}

function keepErrors(
  assistant: MigrationAssistant,
  keeps: (error: TargetOptionError) => boolean,
  added?: Omit<TargetOptionError, "level" | "title">,
): void {
  const { targetOptionErrors: held } = assistant.state;
  const kept = held.filter(keeps);
  if (added) kept.push({ level: MigrationMessageLevel.ERROR, title: "", ...added });
  if (added || kept.length < held.length) {
    void assistant.updateState({ targetOptionErrors: kept });
  }
}
