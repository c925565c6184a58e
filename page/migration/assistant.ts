import type { MigrationSubStepId } from "../../protocol/migration-records";
import { appParameters } from "../base";
import { ShellInteractiveInterface, ShellInterfaceQuor } from "../messaging";
import { ShellInterfaceMigration } from "./backend/client";
import { MigrationSubAppLogger } from "./backend/masked-log";
import type { FormValues } from "./plan/settings";
import { changedState, initialState, type MigrationState, type StateChange } from "./state";

/** Told of every change. Calls back once it has been drawn. */
type Listener = (before: MigrationState, drawn: () => void) => void;

/**
 * What all parts of the window share: its state, the one way to change it, and the roads to the
 * backend. The parts are functions that are given this.
 */
export class MigrationAssistant {
  readonly client = new ShellInterfaceMigration(appParameters.has("enableLogger"));
  readonly quor = new ShellInterfaceQuor(new ShellInteractiveInterface());

  /** Stages whose log is being read. */
  readonly pendingLogs = new Set<MigrationSubStepId>();

  private readonly ending = new AbortController();
  private current = initialState();
  private listener?: Listener;
  private readonly logger = new MigrationSubAppLogger(
    appParameters.has("enableLogger") || appParameters.inDevelopment,
  );
  /** What is going on, the latest last. */
  private readonly requests: string[] = [];

  /** Always the latest, also right after a change that has not been drawn yet. */
  get state(): MigrationState {
    return this.current;
  }

  /** Holds at once. Resolves when it has been drawn. */
  async updateState(change: StateChange): Promise<void> {
    const before = this.current;
    this.current = changedState(before, change);
    const { listener } = this;
    if (listener) await new Promise<void>((resolve) => listener(before, resolve));
  }

  setFormGroupValues(formGroupValues: FormValues): Promise<void> {
    return this.updateState({ formGroupValues });
  }

  /** Aborted when the window closes: loops end then. */
  get signal(): AbortSignal {
    return this.ending.signal;
  }

  listen(listener: Listener): void {
    this.listener = listener;
  }

  end(): void {
    this.listener = undefined;
    this.ending.abort();
  }

  log(...items: unknown[]): void {
    this.logger.logWithPasswordMask(...items);
  }

  /** Keeps the window busy under a text for its footer while a request is under way. */
  async whileBusy<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
    this.requests.push(text);
    this.showRequests();
    try {
      return await work();
    } finally {
      this.requests.splice(this.requests.indexOf(text), 1);
      this.showRequests();
    }
  }

  private showRequests(): void {
    const backendRequestStatusMessage = this.requests.at(-1);
    const backendRequestInProgress = this.requests.length > 0;
    void this.updateState({ backendRequestInProgress, backendRequestStatusMessage });
  }
}
