import {
  MigrationSubStepId,
  MigrationSubStepStatus,
  type MigrationValue,
  type MigrationValues,
} from "../../../protocol/migration-records";
import { inputNames, sentValue } from "../plan/settings";
import { type MigrationState, stepData } from "../state";

type PlanState = Pick<
  MigrationState,
  | "backendState"
  | "filterInfo"
  | "formGroupValues"
  | "issueResolution"
  | "requestEditorEnabled"
  | "subStepConfig"
>;

export interface ChecksOptions {
  runChecks?: boolean;
  abortChecks?: boolean;
}

/** The settings of one sub-step as they are sent. */
export function requestValues(
  state: PlanState,
  id: MigrationSubStepId,
  options: ChecksOptions = {},
): MigrationValues {
  const { formGroupValues } = state;
  switch (id) {
    case MigrationSubStepId.MIGRATION_TYPE:
      return {
        type: formGroupValues.type ?? "",
        connectivity: formGroupValues.connectivity ?? "",
      };
    case MigrationSubStepId.MIGRATION_CHECKS:
      return checksRequest(state, options);
    case MigrationSubStepId.SCHEMA_SELECTION:
      return state.filterInfo.getOptions();
    default:
      return nested(inputNames[id] ?? [], (name) => sentValue(name, formGroupValues[name]));
  }
}

/** "hosting.privateSubnet.id" becomes a member of a record in a record. */
function nested(
  names: readonly string[],
  settingOf: (name: string) => MigrationValue,
): MigrationValues {
  const result: MigrationValues = {};
  for (const name of names) {
    const path = name.split(".");
    const last = path.pop()!;
    let record = result;
    for (const part of path) {
      record[part] ??= {};
      record = record[part] as MigrationValues;
    }
    record[last] = settingOf(name);
  }
  return result;
}

function checksRequest(state: PlanState, options: ChecksOptions): MigrationValues {
  const id = MigrationSubStepId.MIGRATION_CHECKS;
  if (state.requestEditorEnabled[id]) return JSON.parse(state.subStepConfig[id] || "{}");
  if (options.abortChecks) return { abortChecks: true };

  const held = state.backendState[id];
  const issueResolution = chosenResolutions(state);
  const hasChoices = Object.keys(issueResolution).length > 0;
  if (options.runChecks) return { runChecks: true, ...(hasChoices && { issueResolution }) };
  return { runChecks: held?.status !== MigrationSubStepStatus.FINISHED, issueResolution };
}

/** The user's choices for the issues that the checks have found. */
function chosenResolutions(state: PlanState): Record<string, string> {
  const { issueResolution } = state;
  const { issues = [] } = stepData(state, MigrationSubStepId.MIGRATION_CHECKS) ?? {};
  return Object.fromEntries(
    issues
      .map(({ checkId }) => [checkId, issueResolution[checkId]])
      .filter(([checkId, choice]) => checkId && choice),
  );
}

/** Tells the settings of a sub-step apart from others: what the user has changed is sent again. */
export function settingsText(state: PlanState, id: MigrationSubStepId): string {
  if (id === MigrationSubStepId.MIGRATION_CHECKS) return JSON.stringify(chosenResolutions(state));
  return JSON.stringify(requestValues(state, id));
}
