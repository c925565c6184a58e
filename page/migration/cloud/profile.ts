import {
  customConfigTemplate,
  defaultConfigTemplate,
  MigrationSubStepId,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { waitForPromise } from "../backend/retry";
import { isSubStepEdited } from "../plan/apply-replies";
import { showFailure } from "../plan/failures";
import type { FormValues } from "../plan/settings";
import { refreshFromBackend, submitSubStep } from "../plan/submit";
import type { MigrationState } from "../state";
import { createNew } from "../target/compartments";
import {
  fetchCompartments,
  offerNewCompartment,
  refreshCurrentNimbraResources,
} from "../target/networks";
import { noShapes } from "../target/template-choice";
import type { FieldWatcher } from "../window-part";
import { takesChanges } from "../work/work-status";

const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;

/** The cloud can take long to answer a new profile. */
const openingTime = 60_000;

/** Lists travel as one text. */
function namesIn(list?: string): string[] {
  return (list ?? "")
    .split(",")
    .map((name) => name.trim())
    .filter(Boolean);
}

export function configProfiles({ availableProfiles }: FormValues): string[] {
  return namesIn(availableProfiles);
}

/** The region in use comes first. */
export function regionOptions({ availableRegions, region }: FormValues): string[] {
  return [...new Set([...namesIn(region), ...namesIn(availableRegions)])];
}

/** Makes a profile the current one of the backend, and reads what it can use. */
export async function openProfile(
  assistant: MigrationAssistant,
  name: string,
  attempts = 1,
): Promise<void> {
  const { configFile, region } = assistant.state.formGroupValues;
  if (!configProfiles(assistant.state.formGroupValues).includes(name)) return;

  await assistant.quor.setCurrentConfigProfile(name, configFile, region);
  await waitForPromise(
    () => assistant.quor.listAvailabilityDomains(name),
    "openProfile",
    attempts,
    openingTime / attempts,
  );
  // What follows asks for the chosen profile, which opens by itself when it is another one by now.
  if ((assistant.state.formGroupValues.profile ?? name) !== name) return;
  const compartments = await fetchCompartments(assistant, name);
  if (!compartments) return;
  await offerNewCompartment(assistant, compartments);

  if (assistant.state.nimbraLoginInProgress) {
    void assistant.updateState({ nimbraSignInStatusMessage: "Refreshing migration plan..." });
  }
  await refreshFromBackend(assistant);
  await refreshCurrentNimbraResources(assistant);
  if (isToBeSubmitted(assistant.state, TARGET_OPTIONS)) {
    await submitSubStep(assistant, TARGET_OPTIONS, { commit: false });
  }
}

/** A finished sub-step is left alone, and so is a plan that is carried out. */
function isToBeSubmitted(state: MigrationState, id: MigrationSubStepId): boolean {
  const { FINISHED, NOT_STARTED } = MigrationSubStepStatus;
  if (!takesChanges(state.migrationStatus)) return false;
  const status = state.backendState[id]?.status ?? NOT_STARTED;
  return status !== NOT_STARTED && (status !== FINISHED || isSubStepEdited(state, id));
}

export const profileWatchers: readonly FieldWatcher[] = [
  {
    setting: "availableProfiles",
    changed: (assistant, value) => assistant.updateState({ hasNimbraConfig: value !== "" }),
  },
  {
    setting: "profile",
    changed: (assistant, profile, before) =>
      watchProfile(assistant, profile, before.get("profile") ?? ""),
  },
];

async function watchProfile(
  assistant: MigrationAssistant,
  profile: string,
  former: string,
): Promise<void> {
  // The first profile comes with the plan, and all other choices with it.
  if (former || !profile) {
    const formGroupValues: FormValues = {
      region: "",
      availableRegions: "",
      "hosting.configTemplate": defaultConfigTemplate,
      "hosting.compartmentId": createNew,
      "hosting.parentCompartmentId": "",
      "hosting.networkCompartmentId": "",
      ...noShapes,
    };
    await assistant.updateState({ compartments: [], vcns: [], subnets: [], formGroupValues });
  }
  // The sign-in opens the profile that it brings by itself.
  const { hasNimbraConfig, nimbraLoginInProgress } = assistant.state;
  if (!profile || !hasNimbraConfig || nimbraLoginInProgress) return;

  try {
    if (isToBeSubmitted(assistant.state, NIMBRA_PROFILE)) {
      await submitSubStep(assistant, NIMBRA_PROFILE, { commit: true });
    }
    await openProfile(assistant, profile);
  } catch (error) {
    showFailure(error, `Failed to open profile '${profile}': `);
  }
}

export async function onNimbraRegionChange(
  assistant: MigrationAssistant,
  region: string,
): Promise<void> {
  const { profile, region: former, ...values } = assistant.state.formGroupValues;
  if (!region || region === former) return;

  const failure = `Failed to switch Nimbra region to '${region}': `;
  await assistant.updateState({ vcns: [], subnets: [], formGroupValues: { region } });
  if (!profile) return;
  try {
    await submitSubStep(assistant, NIMBRA_PROFILE, { commit: true });
  } catch (error) {
    await assistant.setFormGroupValues({ region: former });
    showFailure(error, failure);
    return;
  }
  try {
    // Other regions have other shapes. Those that were picked by hand stay, though.
    const isCustom = values["hosting.configTemplate"] === customConfigTemplate;
    if (!isCustom) await assistant.setFormGroupValues(noShapes);
    await openProfile(assistant, profile);
  } catch (error) {
    await refreshFromBackend(assistant).catch((reason) => console.error(reason));
    showFailure(error, failure);
  }
}
