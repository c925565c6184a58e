import type { ReactNode } from "react";
import { MigrationSubStepId } from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { requestValues } from "../backend/request-values";
import { showFailure } from "../plan/failures";
import { commitSubStep, doPlanUpdateSubStep, pollMigrationChecksSubStep } from "../plan/submit";
import { ErrorList } from "../projects/error-list";
import type { MigrationState } from "../state";
import { collapseCurrentSection, navigateToNextSubStep } from "../window/navigation";
import type { SubStepViewProperties, WindowPart } from "../window-part";
import { areRunning, checksData } from "./check-state";
import { type ChecksSituation, MigrationChecksController } from "./checks-controller";
import { MigrationChecksView } from "./checks-view";
import { Issues } from "./issues";

const id = MigrationSubStepId.MIGRATION_CHECKS;

/** Each window has one; the parts of a window share only its assistant. */
const controllers = new WeakMap<MigrationAssistant, MigrationChecksController>();

function controllerOf(assistant: MigrationAssistant): MigrationChecksController {
  let controller = controllers.get(assistant);
  if (!controller) {
    controller = new MigrationChecksController({
      getState: () => situationOf(assistant.state),
      updateStep: async (extra) => {
        const values = extra && requestValues(assistant.state, id, extra);
        await doPlanUpdateSubStep(assistant, id, values).catch(showFailure);
      },
      pollStep: () =>
        pollMigrationChecksSubStep(assistant, () =>
          areRunning(checksData(assistant.state.backendState[id])),
        ),
      commitStep: () => commitMigrationChecksAndContinue(assistant).catch(showFailure),
      onError: (error) => console.error("Failed to poll migration checks:", error),
    });
    controllers.set(assistant, controller);
  }
  return controller;
}

/** Checks that need no decision of the user are left by themselves. */
async function commitMigrationChecksAndContinue(assistant: MigrationAssistant): Promise<void> {
  if (!(await commitSubStep(assistant, id))) return;
  await collapseCurrentSection(assistant);
  await navigateToNextSubStep(assistant);
}

function situationOf(state: MigrationState): ChecksSituation {
  return {
    currentSubStepId: state.currentSubStepId,
    backendRequestInProgress: state.backendRequestInProgress,
    isSubmitting: state.isAdvancing || state.migrationInProgress,
    stepState: state.backendState[id],
  };
}

export function MigrationChecks({ assistant, state }: SubStepViewProperties): ReactNode {
  const controller = controllerOf(assistant);
  const data = controller.getDisplayData(situationOf(state));
  const issues = data?.issues ?? [];
  const record = state.backendState[id];
  return (
    <MigrationChecksView
      data={data}
      busy={state.backendRequestInProgress}
      onAbort={controller.abort}
      onRetry={controller.run}
      errors={record?.errors.length ? <ErrorList record={record} /> : undefined}
      issues={issues.length > 0 && <Issues assistant={assistant} state={state} issues={issues} />}
    />
  );
}

export const checksWatcher: Pick<WindowPart, "end" | "stateChanged"> = {
  stateChanged: (assistant, before) => controllerOf(assistant).sync(situationOf(before)),
  end: (assistant) => controllerOf(assistant).stop(),
};
