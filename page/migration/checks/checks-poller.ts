export interface ChecksPollerOptions {
  isRunning(): boolean;
  poll(): Promise<void>;
  /** False puts the next poll off. */
  canPoll?(): boolean;
  onError?(error: unknown): void;
  intervalMs?: number;
}

/** Asks how far the checks are while they run, one request at a time. */
export class MigrationChecksPoller {
  readonly intervalMs: number;
  timer?: ReturnType<typeof setTimeout>;
  inFlight = false;
  active = false;

  constructor(private readonly options: ChecksPollerOptions) {
    this.intervalMs = options.intervalMs ?? 1000;
  }

  sync(wasRunning: boolean, isRunning: boolean): void {
    this.active = isRunning;
    if (isRunning && !wasRunning) this.schedule();
    if (wasRunning && !isRunning) this.stop();
  }

  stop(): void {
    this.active = false;
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  schedule(): void {
    if (!this.active || this.timer !== undefined) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      void this.run();
    }, this.intervalMs);
  }

  shouldContinuePolling(): boolean {
    return this.active && this.options.isRunning();
  }

  async run(): Promise<void> {
    const { canPoll, onError, poll } = this.options;
    if (this.inFlight || !this.shouldContinuePolling()) return;

    if (canPoll?.() ?? true) {
      this.inFlight = true;
      try {
        await poll();
      } catch (error) {
        onError?.(error);
      } finally {
        this.inFlight = false;
      }
    }
    if (this.shouldContinuePolling()) this.schedule();
  }
}
