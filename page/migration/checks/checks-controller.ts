import {
  MigrationCheckStatus,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { areRunning, type ChecksData, canAdvance, checkStatusOf, checksData } from "./check-state";
import { MigrationChecksPoller } from "./checks-poller";

/** As much of the window's state as the checks depend on. */
export interface ChecksSituation {
  currentSubStepId?: MigrationSubStepId;
  backendRequestInProgress: boolean;
  /** "Next" or the start of the migration submits the checks by itself. */
  isSubmitting: boolean;
  stepState?: MigrationSubStepState;
}

export interface ChecksControllerOptions {
  getState(): ChecksSituation;
  updateStep(extra?: { runChecks: true } | { abortChecks: true }): Promise<void>;
  pollStep(): Promise<void>;
  commitStep(): Promise<void>;
  onError(error: unknown): void;
}

/** Starts the checks when the user comes to them, follows them, and commits them without issues. */
export class MigrationChecksController {
  private readonly poller: MigrationChecksPoller;
  /** They start by themselves once for each coming of the user: else a failure would repeat for ever. */
  private hasStarted = false;
  /** They have become ready, perhaps during a request that is still under way. */
  private isReady = false;

  constructor(private readonly options: ChecksControllerOptions) {
    this.poller = new MigrationChecksPoller({
      isRunning: () => areRunning(checksData(options.getState().stepState)),
      canPoll: () => !isBusy(options.getState()),
      poll: () => options.pollStep(),
      onError: (error) => options.onError(error),
    });
  }

  run = (): Promise<void> => {
    this.hasStarted = true;
    return this.options.updateStep({ runChecks: true });
  };

  abort = (): Promise<void> => this.options.updateStep({ abortChecks: true });

  stop(): void {
    this.poller.stop();
  }

  canAdvance(state = this.options.getState().stepState): boolean {
    return canAdvance(state);
  }

  /** Checks that should have begun and didn't count as failed: the user can try again. */
  getDisplayData(situation = this.options.getState()): ChecksData | undefined {
    const data = checksData(situation.stepState);
    const isPending = checkStatusOf(data) === MigrationCheckStatus.PENDING;
    return isPending && this.hasStarted && !isBusy(situation)
      ? { ...data, checkStatus: MigrationCheckStatus.ERROR }
      : data;
  }

  /** To be called after every change of the window's state. */
  sync(previous: ChecksSituation): void {
    const current = this.options.getState();
    const { stepState } = current;
    const isRunning = areRunning(checksData(stepState));
    this.poller.sync(areRunning(checksData(previous.stepState)), isRunning);

    const id = MigrationSubStepId.MIGRATION_CHECKS;
    if (current.currentSubStepId !== id || previous.currentSubStepId !== id) {
      this.hasStarted = false;
      this.isReady = false;
    }
    if (current.currentSubStepId !== id) return;

    const ready = MigrationSubStepStatus.READY_TO_COMMIT;
    if (stepState?.status !== ready) this.isReady = false;
    else if (previous.stepState?.status !== ready) this.isReady = true;
    if (isBusy(current)) return;

    if (!this.hasStarted && !isRunning && !canAdvance(stepState)) {
      void this.run();
    } else if (this.isReady) {
      this.isReady = false;
      void this.options.commitStep();
    }
  }
}

function isBusy({ backendRequestInProgress, isSubmitting }: ChecksSituation): boolean {
  return backendRequestInProgress || isSubmitting;
}
