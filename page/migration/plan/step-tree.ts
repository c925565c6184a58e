import {
  type MigrationStep,
  type MigrationSubStepId,
  MigrationSubStepStatus,
  type MigrationWorkStage,
} from "../../../protocol/migration-records";

/** A step of the migration with its sub-steps, as the window shows it. */
export interface Tile {
  /** Its place, counted from 1. The first is the plan, the others are work. */
  number: number;
  id: number;
  caption: string;
  color: string;
  steps: SubStep[];
}

export interface SubStep {
  id: MigrationSubStepId;
  caption: string;
  /** How its work is shown. */
  type: string;
  /** Markup of the backend. */
  help: string;
  status: MigrationSubStepStatus;
  workStage?: MigrationWorkStage;
  output?: StageLog;
}

/** Lines of a stage's log as far as they have come. The list grows in place: it can be very long. */
export interface StageLog {
  lastOffset: number;
  lines: string[];
}

const colors = ["#405963", "#769da5", "#8A4100", "#472037", "#2A2320"];

export function buildTiles(steps: readonly MigrationStep[]): Tile[] {
  return steps.map(({ id, caption, items }, index) => ({
    number: index + 1,
    id,
    caption,
    color: colors[index] ?? "",
    steps: items.map((item) => ({ ...item, status: MigrationSubStepStatus.NOT_STARTED })),
  }));
}

/** The step that a sub-step belongs to, which is told by its thousands. */
export function stepIdOf(subStepId: number): number {
  return Math.round(subStepId / 1000) * 1000;
}

/** Names a section of the window. */
export function sectionKey(stepId: number, subStepId: number): string {
  return `${stepId}_${subStepId}`;
}

export function findSubStep(tiles: readonly Tile[], id: number): SubStep | undefined {
  return tiles.flatMap(({ steps }) => steps).find((step) => step.id === id);
}
