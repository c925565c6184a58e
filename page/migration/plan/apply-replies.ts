import {
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { settingsText } from "../backend/request-values";
import { type MigrationState, type StateChange, stepData } from "../state";
import type { FormValues } from "./settings";

/** What the user had set when the request left. */
export interface Submission {
  id: MigrationSubStepId;
  formGroupValues: FormValues;
  settings: string;
}

export function submissionOf(state: MigrationState, id: MigrationSubStepId): Submission {
  return { id, formGroupValues: state.formGroupValues, settings: settingsText(state, id) };
}

/**
 * Takes the backend's replies over. Settings that the user has edited since they were last sent are
 * replaced by nobody: other replies leave the whole sub-step alone, the reply to its own submission
 * brings all but what was typed meanwhile.
 */
export function applyReplies(
  held: MigrationState,
  records: readonly MigrationSubStepState[],
  submitted?: Submission,
): StateChange {
  const state = { ...held };
  state.backendState = { ...held.backendState };
  state.heldSettings = { ...held.heldSettings };
  for (const record of records) {
    const { id, status, values = {}, data } = record;
    const own = submitted?.id === id ? submitted : undefined;
    const isEdited = isSubStepEdited(state, id);
    state.backendState[id] = record;
    if (status === MigrationSubStepStatus.NOT_STARTED) continue;

    if (id === MigrationSubStepId.TARGET_OPTIONS && data) {
      const { allowCreateNewVcn, ...paths } = stepData(state, id)!;
      const { compartmentPath, networkCompartmentPath } = paths;
      const isAllowed = allowCreateNewVcn ? "1" : "0";
      state.planStepData = {
        compartmentPath,
        networkCompartmentPath,
        allowCreateNewVcn: isAllowed,
      };
    }
    if (id === MigrationSubStepId.MIGRATION_CHECKS) state.issueResolution = resolutions(state);
    if (isEdited && !own) continue;

    if (id === MigrationSubStepId.SCHEMA_SELECTION) {
      const isChangedSince = own && own.settings !== settingsText(state, id);
      if (!isChangedSince) state.filterInfo.setOptions(values);
      state.heldSettings[id] = isChangedSince ? own.settings : settingsText(state, id);
    } else {
      const received = id === MigrationSubStepId.MIGRATION_CHECKS ? {} : flatten(values);
      const sent = own?.formGroupValues ?? state.formGroupValues;
      const typedSince = Object.entries(state.formGroupValues).filter(
        ([name, value]) => value !== sent[name],
      );
      const formGroupValues = { ...sent, ...received };
      state.heldSettings[id] = settingsText({ ...state, formGroupValues }, id);
      state.formGroupValues = { ...formGroupValues, ...Object.fromEntries(typedSince) };
    }
  }
  const { backendState, heldSettings, formGroupValues, planStepData, issueResolution } = state;
  return { backendState, heldSettings, formGroupValues, planStepData, issueResolution };
}

/** The user has changed something that the backend has not been told yet. */
export function isSubStepEdited(state: MigrationState, id: MigrationSubStepId): boolean {
  const held = state.heldSettings[id];
  return held !== undefined && held !== settingsText(state, id);
}

/** Every issue with choices gets one: the user's, else the one kept with the plan, else the first. */
function resolutions(state: MigrationState): Record<string, string> {
  const id = MigrationSubStepId.MIGRATION_CHECKS;
  const kept = state.backendState[id]?.values?.issueResolution as Record<string, string>;
  const result = { ...kept, ...state.issueResolution };
  for (const { checkId, choices } of stepData(state, id)?.issues ?? []) {
    if (checkId && choices?.length > 0) result[checkId] ??= choices[0];
  }
  return result;
}

/** Records in records become settings with dotted names. */
export function flatten(values: object, prefix = ""): FormValues {
  const result: FormValues = {};
  for (const [key, value] of Object.entries(values)) {
    const name = prefix + key;
    if (value === null || value === undefined) continue;
    if (Array.isArray(value)) result[name] = value.join(",");
    else if (typeof value === "object") Object.assign(result, flatten(value, `${name}.`));
    else if (["string", "number", "bigint", "boolean"].includes(typeof value)) {
      result[name] = String(value);
    } else console.warn(`A ${typeof value} is no setting: ${name}`);
  }
  return result;
}
