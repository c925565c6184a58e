/*
 * Draws the steps as a row of tiles that work as buttons, with a mark for the progress of each
 * sub-step. What is in view comes from getCurrentStepInfo, and a click or key writes the choice
 * back to the state, which leads to the next drawing. The row is redrawn for new tiles, backend
 * records, progress of the migration or another step in view, and ignores other changes, such as
 * typing in a form.
 */
import type { CSSProperties, KeyboardEvent, ReactNode } from "react";
import {
  MigrationSubStepId,
  MigrationSubStepStatus,
  type MigrationWorkStage,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { classNames, KeyboardKeys } from "../../base";
import type { MigrationAssistant } from "../assistant";
import type { Tile } from "../plan/step-tree";
import { type MigrationState, planStatus } from "../state";
import { getCurrentStepInfo } from "./navigation";
import { redrawnFor } from "./redrawn-for";
import { MigrationStatus } from "./step-status";

/**
 * Takes the place of a stage's own status once the stage is aborted, so that an unfinished one
 * shows a dot and no longer a spinner.
 */
const { NOT_STARTED } = MigrationSubStepStatus;

interface StepTilesProperties {
  assistant: MigrationAssistant;
  state: MigrationState;
}

/** The steps of the migration, each with its sub-steps and how far they are. */
export const StepTiles = redrawnFor(
  (state) => [
    state.tiles,
    state.backendState,
    state.migrationInProgress,
    getCurrentStepInfo(state),
  ],
  Tiles,
);

/**
 * The plan's status decides the mark where there is one; otherwise the status of the tile's
 * sub-step does. Tiles up to the one in view are active, and all of them are while the migration
 * runs.
 */
function Tiles({ assistant, state }: StepTilesProperties): ReactNode {
  const { migrationInProgress, tiles } = state;
  // With no step in view this is 0, which lies below the tile numbers from 1 on, so no tile is
  // pressed.
  const inView = getCurrentStepInfo(state)?.number ?? 0;
  return (
    <div className="tiles">
      {tiles.map((tile) => (
        <div
          key={tile.id}
          role="button"
          tabIndex={0}
          aria-pressed={tile.number === inView}
          className={classNames("tile", (inView >= tile.number || migrationInProgress) && "active")}
          style={{ "--tile-color": tile.color } as CSSProperties}
          onClick={() => chooseStep(assistant, tile)}
          onKeyDown={(event: KeyboardEvent) => {
            // A div with the role of a button gets no key handling from the browser, so both keys
            // are handled here and others pass through.
            if (event.key !== KeyboardKeys.Enter && event.key !== KeyboardKeys.Space) return;
            // Without this, Space would also scroll the page.
            event.preventDefault();
            chooseStep(assistant, tile);
          }}
        >
          <span className="number">{tile.number}</span>
          <h3>{tile.caption}</h3>
          <ul>
            {tile.steps.map(({ caption, id, status, workStage }) => (
              <li key={id} id={`tile-sub-step-${id}`}>
                <span className="mark">
                  <MigrationStatus
                    status={planStatus(state, id) ?? (isStopped(workStage) ? NOT_STARTED : status)}
                    enabled={workStage?.enabled}
                    work={tile.number > 1 && id !== MigrationSubStepId.CONGRATS}
                  />
                </span>
                <span className="caption">{caption}</span>
              </li>
            ))}
          </ul>
        </div>
      ))}
    </div>
  );
}

/** Nothing goes on there, whatever it has come to. */
function isStopped(workStage?: MigrationWorkStage): boolean {
  return workStage?.status === MigrationWorkStatus.ABORTED;
}

/** Keeps a step in view whatever goes on. A second click follows the migration again. */
function chooseStep(assistant: MigrationAssistant, { number }: Tile): void {
  // Clicking tile 2 sets both numbers to 2. Clicking it again clears the override but leaves
  // currentStep at 2, so the view stays there until the migration moves currentStep on.
  const isChosen = assistant.state.overrideCurrentStep === number;
  void assistant.updateState({
    currentStep: number,
    overrideCurrentStep: isChosen ? undefined : number,
  });
}
