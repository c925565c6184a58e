/*
 * Brings the window from its first drawing to the sub-step where the user goes on. The steps are
 * read first, then the host is asked for the source and for its paths, and its answers come in
 * through the two setters. A source leads to a project, which is opened, compared with the
 * backend, signed in at if needed and then watched. The functions share nothing but the
 * assistant's state, which is read again after each wait because the calls before may have changed
 * it.
 */
import {
  type MigrationProject,
  MigrationSubStepId,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { errorText, ui } from "../../base";
import { requisitions } from "../../messaging";
import type { MigrationAssistant } from "../assistant";
import { getSourceUri, requestForPassword, submitSourcePassword } from "../cloud/source-password";
import { showFailure } from "../plan/failures";
import { buildTiles, stepIdOf } from "../plan/step-tree";
import { refreshFromBackend } from "../plan/submit";
import { findProject } from "../projects/projects";
import { type MigrationState, planStatus } from "../state";
import { monitorWorkProgress } from "../work/watch";
import { takesChanges } from "../work/work-status";
import { openSubStep, setSubStep } from "./navigation";
import { describedSource, readSourceDescriptor } from "./source-descriptor";

/** Reads the steps, then asks the host what to migrate. Its answer arrives as an event. */
export async function fetchTiles(assistant: MigrationAssistant): Promise<void> {
  requisitions.executeRemote("migrationAssistantMounted");
  try {
    await assistant.updateState({ tiles: buildTiles(await assistant.client.getSteps()) });
  } catch (error) {
    void ui.showErrorMessage(`The steps of the migration cannot be read: ${errorText(error)}`);
    return;
  }
  // Asked once the tiles are in the state, because the answer leads to openNextSection, which
  // looks for a sub-step in the first tile and opens nothing without one.
  requisitions.executeRemote("getCommandLineArguments");
  requisitions.executeRemote("getApplicationData");
}

/** Takes the source over from the host and opens its project. False when there is none. */
export async function setCommandLineArguments(
  assistant: MigrationAssistant,
  text?: string,
): Promise<boolean> {
  if (!text) return false;
  try {
    const descriptor = readSourceDescriptor(text);
    // The password is taken out before the rest is kept as text in migrationSource. It goes into
    // the form values instead, and only when it is a string; an empty string is kept.
    const { password, ...told } = descriptor;
    const databaseSource = describedSource(assistant.state.databaseSource, descriptor);
    const sourceUri = getSourceUri(databaseSource);
    await assistant.updateState({
      migrationSource: JSON.stringify(told),
      databaseSource,
      formGroupValues: { sourceUri, ...(typeof password === "string" && { password }) },
    });
  } catch (error) {
    void ui.showErrorMessage(`Error parsing migration source JSON: ${errorText(error)}`);
    return false;
  }
  // From here on the source has been understood, so a failure to find or open the project is shown
  // but the result is still true.
  try {
    await initialLoad(assistant, await findProject(assistant));
  } catch (error) {
    console.error(error);
    showFailure(error);
  }
  return true;
}

export async function setApplicationData(
  assistant: MigrationAssistant,
  text?: string,
): Promise<boolean> {
  // No text is no error: the result is false and no message appears.
  if (!text) return false;
  try {
    const { logPath, projectsPath } = JSON.parse(text);
    await assistant.updateState({ logPath, projectsPath });
    return true;
  } catch (error) {
    const reason = errorText(error);
    void ui.showErrorMessage(`Error parsing application data JSON: ${reason} data ${text}`);
    return false;
  }
}

/** A new backend knows nothing of the project that the former one had open. */
export async function reopen(assistant: MigrationAssistant): Promise<void> {
  const { project } = assistant.state;
  // The failure is caught here, so whoever awaits this sees no rejection.
  if (project) await initialLoad(assistant, project).catch(showFailure);
}

async function initialLoad(assistant: MigrationAssistant, { id }: MigrationProject): Promise<void> {
  // Project, list and status are all fetched before the state is touched. If one of these calls
  // fails, the former project stays in the state and the error goes to the caller.
  const project = await assistant.client.openProject(id);
  const projects = await assistant.client.listProjects();
  const { status } = await assistant.client.workStatus();
  await assistant.updateState({ project, projects, migrationStatus: status });
  await refreshFromBackend(assistant);
  // A plan that is carried out needs no sign-in.
  if (takesChanges(status)) {
    if (!isSourceReady(assistant.state)) await signInAtSource(assistant);
    await openNextSection(assistant);
  }
  // Runs for a plan that still takes changes as well as for work already begun or ended.
  await monitorWorkProgress(assistant);
}

/** The backend has been at the source as this user. */
function isSourceReady({ backendState, databaseSource }: MigrationState): boolean {
  // A finished record is not enough: it must be for the same user and host. A record for
  // ann@db:3306 does not count when the window was opened for ann@db:3307.
  const source = backendState[MigrationSubStepId.SOURCE_SELECTION];
  return (
    source?.status === MigrationSubStepStatus.FINISHED &&
    source.values.sourceUri === getSourceUri(databaseSource)
  );
}

async function signInAtSource(assistant: MigrationAssistant): Promise<void> {
  const { databaseSource, formGroupValues } = assistant.state;
  // The form's password goes before that of the source. An empty one is a valid answer and is
  // submitted; the user is asked only when both are undefined.
  const password = formGroupValues.password ?? databaseSource.password;
  if (password === undefined) await requestForPassword(assistant);
  else await submitSourcePassword(assistant, password);
}

/** Shows the first sub-step that is not finished, or the first of all. */
async function openNextSection(assistant: MigrationAssistant): Promise<void> {
  const subStepId = firstUnfinished(assistant.state) ?? assistant.state.tiles[0]?.steps[0]?.id;
  if (subStepId === undefined) return;
  await setSubStep(assistant, { stepId: stepIdOf(subStepId), subStepId });
  await openSubStep(assistant, subStepId);
}

export function firstUnfinished(
  state: Pick<MigrationState, "backendState" | "tiles">,
): MigrationSubStepId | undefined {
  const { FINISHED } = MigrationSubStepStatus;
  // Looks through the first tile alone, in its order. A sub-step without a plan status counts as
  // finished and is passed over, so undefined means that nothing there is known to be open.
  return state.tiles[0]?.steps.find(({ id }) => (planStatus(state, id) ?? FINISHED) !== FINISHED)
    ?.id;
}
