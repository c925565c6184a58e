import { MigrationSubStepId, MigrationSubStepStatus } from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { canAdvance as canLeaveChecks } from "../checks/check-state";
import { type SubStep, sectionKey, stepIdOf, type Tile } from "../plan/step-tree";
import { initSubStep, submitSubStep } from "../plan/submit";
import type { MigrationState } from "../state";

/** A sub-step and the step that shows it. */
export interface SubStepPlace {
  stepId: number;
  subStepId: MigrationSubStepId;
}

/** The step in view: the user's own choice, else the one that goes on. */
export function getCurrentStepInfo(state: MigrationState): Tile | undefined {
  const number = state.overrideCurrentStep ?? state.currentStep;
  return state.tiles.find((tile) => tile.number === number);
}

export function getNextSubStep(state: MigrationState): SubStepPlace | undefined {
  const { currentStep, currentSubStepId, lastSubStepId } = state;
  const tile = getCurrentStepInfo(state);
  const isAtEnd = currentStep > 1 || currentSubStepId === MigrationSubStepId.PREVIEW_PLAN;
  if (!tile || isAtEnd) return undefined;

  if (currentSubStepId === undefined) {
    const subStepId = lastSubStepId ?? tile.steps[0]?.id;
    return subStepId === undefined ? undefined : { stepId: tile.id, subStepId };
  }
  return neighbour(state, tile, currentSubStepId, 1);
}

export function getPrevSubStep(state: MigrationState): SubStepPlace | undefined {
  const tile = getCurrentStepInfo(state);
  if (!tile || state.currentSubStepId === undefined) return undefined;
  return neighbour(state, tile, state.currentSubStepId, -1);
}

function neighbour(
  { tiles }: MigrationState,
  tile: Tile,
  subStepId: MigrationSubStepId,
  distance: 1 | -1,
): SubStepPlace | undefined {
  const place = ({ id }: Tile, step?: SubStep) => step && { stepId: id, subStepId: step.id };
  const index = tile.steps.findIndex(({ id }) => id === subStepId);
  const inTile = place(tile, tile.steps[index + distance]);
  if (inTile) return inTile;

  const other = tiles[tiles.indexOf(tile) + distance];
  return other && place(other, other.steps.at(distance > 0 ? 0 : -1));
}

/** The checks can be left when nothing is left to do for them. */
export function canAdvance({ backendState }: MigrationState, id?: MigrationSubStepId): boolean {
  return id !== MigrationSubStepId.MIGRATION_CHECKS || canLeaveChecks(backendState[id]);
}

/** Opens a section and makes its sub-step the current one. */
export function setSubStep(
  assistant: MigrationAssistant,
  { stepId, subStepId }: SubStepPlace,
): Promise<void> {
  const { expandedSections, tiles, currentStep } = assistant.state;
  return assistant.updateState({
    expandedSections: new Set(expandedSections).add(sectionKey(stepId, subStepId)),
    currentStep: tiles.find(({ id }) => id === stepId)?.number ?? currentStep,
    currentSubStepId: subStepId,
    lastSubStepId: subStepId,
  });
}

export async function handleSectionExpansion(
  assistant: MigrationAssistant,
  { stepId, subStepId }: SubStepPlace,
  expand: boolean,
): Promise<void> {
  const expandedSections = new Set(assistant.state.expandedSections);
  if (expand) expandedSections.add(sectionKey(stepId, subStepId));
  else expandedSections.delete(sectionKey(stepId, subStepId));
  await assistant.updateState({ expandedSections, currentSubStepId: subStepId });
  if (expand) await openSubStep(assistant, subStepId);
}

export async function collapseCurrentSection(assistant: MigrationAssistant): Promise<void> {
  const { currentSubStepId, expandedSections } = assistant.state;
  const tile = getCurrentStepInfo(assistant.state);
  if (!tile || currentSubStepId === undefined) return;
  const key = sectionKey(tile.id, currentSubStepId);
  const others = [...expandedSections].filter((expanded) => expanded !== key);
  await assistant.updateState({ expandedSections: new Set(others) });
}

/** Shows a sub-step. With `initialise` the backend opens it, too. */
export async function navigateInto(
  assistant: MigrationAssistant,
  target: SubStepPlace | undefined,
  initialise: boolean,
): Promise<void> {
  if (!target) return;
  // Who goes on or back wants to see where that leads, whatever tile was chosen before.
  await assistant.updateState({ overrideCurrentStep: undefined });
  await setSubStep(assistant, target);
  if (initialise) await initSubStep(assistant, target.subStepId);
}

export async function navigateToNextSubStep(assistant: MigrationAssistant): Promise<void> {
  const next = getNextSubStep(assistant.state);
  if (next && next.stepId < MigrationSubStepId.PREVIEW_PLAN) {
    await navigateInto(assistant, next, true);
  }
}

/** Fills in the proposals of a sub-step of the plan that nobody has opened yet, and looks at the plan anew. */
export async function openSubStep(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
): Promise<void> {
  const status = assistant.state.backendState[id]?.status;
  const isOpen =
    id === MigrationSubStepId.PREVIEW_PLAN
      ? status === MigrationSubStepStatus.FINISHED
      : status && status !== MigrationSubStepStatus.NOT_STARTED;
  if (stepIdOf(id) === 1000 && !isOpen) await initSubStep(assistant, id);
}

export async function goBack(assistant: MigrationAssistant): Promise<void> {
  const previous = getPrevSubStep(assistant.state);
  await collapseCurrentSection(assistant);
  await navigateInto(assistant, previous, false);
}

/** Submits the current sub-step and goes on to the next. A failure has been shown when it arrives. */
export async function goNext(assistant: MigrationAssistant): Promise<void> {
  // A second click must not submit the sub-step that the first one has just opened.
  if (assistant.state.isAdvancing) return;
  await assistant.updateState({ isAdvancing: true });
  try {
    await submitAndAdvance(assistant, assistant.state.currentSubStepId);
  } finally {
    await assistant.updateState({ isAdvancing: false });
  }
}

async function submitAndAdvance(
  assistant: MigrationAssistant,
  id?: MigrationSubStepId,
): Promise<void> {
  if (id !== undefined) await submitSection(assistant, id);
  if (!canAdvance(assistant.state, id)) return;
  await collapseCurrentSection(assistant);
  await navigateToNextSubStep(assistant);
}

/** The section of the cloud profile holds the form of the target, too. */
async function submitSection(assistant: MigrationAssistant, id: MigrationSubStepId) {
  if (id !== MigrationSubStepId.NIMBRA_PROFILE) {
    await submitSubStep(assistant, id, { commit: true });
    return;
  }
  const isFinished = assistant.state.backendState[id]?.status === MigrationSubStepStatus.FINISHED;
  if (!isFinished) await submitSubStep(assistant, id, { commit: true });
  await submitSubStep(assistant, MigrationSubStepId.TARGET_OPTIONS, { commit: true });
}
