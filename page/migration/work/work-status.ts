import {
  MigrationSubStepStatus,
  type MigrationWorkStage,
  type MigrationWorkState,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { type SubStep, stepIdOf, type Tile } from "../plan/step-tree";

/** The backend is at work, or keeps the target up to date. */
export function isAtWork(status: MigrationWorkStatus): boolean {
  return status === MigrationWorkStatus.IN_PROGRESS || status === MigrationWorkStatus.READY;
}

/** From its start on, a migration's plan takes nothing any more, unless the work has stopped half-way. */
export function takesChanges(status: MigrationWorkStatus): boolean {
  return !isAtWork(status) && status !== MigrationWorkStatus.FINISHED;
}

/** The tree with the state of every stage, and the step that deserves to be seen. */
export function carryWorkStatus(
  tiles: readonly Tile[],
  { stages }: MigrationWorkState,
): { tiles: Tile[]; stepInView?: number } {
  const byId = new Map(stages.map((stage) => [stage.stage, stage]));
  let failedStep: number | undefined;
  let runningStep: number | undefined;
  const changed = tiles.map((tile) => {
    const steps = tile.steps.map((step) => {
      const stage = byId.get(step.id);
      if (!stage || stepIdOf(step.id) !== tile.id) return step;
      const status = statusAfter(step, stage);
      const { ERROR } = MigrationSubStepStatus;
      if (status === ERROR && step.status !== ERROR) failedStep ??= tile.number;
      if (stage.status === MigrationWorkStatus.IN_PROGRESS) runningStep ??= tile.number;
      return { ...step, status, workStage: stage };
    });
    return { ...tile, steps };
  });
  return { tiles: changed, stepInView: failedStep ?? runningStep };
}

/** A stage that was stopped keeps what its sub-step had come to. */
function statusAfter({ status }: SubStep, stage: MigrationWorkStage): MigrationSubStepStatus {
  switch (stage.status) {
    case MigrationWorkStatus.IN_PROGRESS:
      return MigrationSubStepStatus.IN_PROGRESS;
    case MigrationWorkStatus.FINISHED:
      return MigrationSubStepStatus.FINISHED;
    case MigrationWorkStatus.ERROR:
      return MigrationSubStepStatus.ERROR;
    // With a changed plan the work begins anew.
    case MigrationWorkStatus.NOT_STARTED:
      return MigrationSubStepStatus.NOT_STARTED;
    default:
      return status;
  }
}
