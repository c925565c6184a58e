import type { ReactNode } from "react";
import { MigrationWorkStatus } from "../../../protocol/migration-records";
import { classNames } from "../../base";
import { Button } from "../../controls";
import type { MigrationAssistant } from "../assistant";
import { getMigrationSetupStatusMessage } from "../cloud/busy-text";
import { showFailure } from "../plan/failures";
import type { MigrationState } from "../state";
import { canStart, startMigration, stopMigration } from "../work/start";
import { canAdvance, getNextSubStep, getPrevSubStep, goBack, goNext } from "./navigation";

interface FooterProperties {
  assistant: MigrationAssistant;
  state: MigrationState;
}

/** Leads through the plan, and starts and stops the work. */
export function Footer({ assistant, state }: FooterProperties): ReactNode {
  const { backendRequestInProgress, currentStep, currentSubStepId, isAdvancing } = state;
  const { migrationInProgress, migrationStatus } = state;
  const { ABORTED, ERROR, IN_PROGRESS } = MigrationWorkStatus;
  const message = getMigrationSetupStatusMessage(state);
  const canGoOn =
    getNextSubStep(state) !== undefined &&
    currentStep === 1 &&
    !backendRequestInProgress &&
    !isAdvancing &&
    !migrationInProgress &&
    canAdvance(state, currentSubStepId);
  return (
    <footer>
      <div className={classNames("navigation", message && "with-status")}>
        <Button
          caption="Back"
          disabled={!getPrevSubStep(state) || isAdvancing}
          onClick={() => attempt(() => goBack(assistant))}
        />
        <Button
          caption="Next"
          isDefault
          disabled={!canGoOn}
          onClick={() => attempt(() => goNext(assistant))}
        />
      </div>
      <div className="status" role="status" aria-live="polite">
        {message}
      </div>
      {[IN_PROGRESS, ABORTED, ERROR].includes(migrationStatus) && (
        <Button
          caption="Abort"
          className="stop-migration"
          disabled={!migrationInProgress}
          onClick={() => void stopMigration(assistant)}
        />
      )}
      <Button
        caption="Start Migration Process"
        className="start-migration"
        disabled={!canStart(state)}
        onClick={() => void startMigration(assistant)}
      />
    </footer>
  );
}

async function attempt(action: () => Promise<void>): Promise<void> {
  await action().catch(showFailure);
}
