import type { JobRequest } from "./hub-events";
import type { RequisitionHub } from "./requisition-hub";

type JobItem = JobRequest & { jobId: number };

/**
 * Delivers events one at a time and offers each until somebody takes it. So a module can ask for
 * actions of components that do not exist yet: open a page, then edit a connection on it.
 */
export class RequisitionPipeline {
  /** Milliseconds between two offers. */
  static readonly announceInterval = 100;
  /** Seconds that an item may wait to be taken. */
  static readonly offeringTime = 30;

  private queue: JobItem[] = [];
  private nextJobId = 0;
  private announceTimer?: ReturnType<typeof setInterval>;
  private watchdog?: ReturnType<typeof setTimeout>;
  private announced?: JobItem;

  constructor(private readonly hub: RequisitionHub) {
    void hub.register("job", this.addJob);
  }

  private addJob = (items: JobRequest[]): boolean => {
    const jobId = this.nextJobId++;
    this.queue.push(...items.map((item) => ({ ...item, jobId })));
    this.announceTimer ??= setInterval(this.announce, RequisitionPipeline.announceInterval);
    return true;
  };

  private announce = async (): Promise<void> => {
    const [item] = this.queue;
    if (!item || this.announced) {
      this.rest();
      return;
    }
    this.announced = item;
    this.watchdog ??= setTimeout(this.dropJob, RequisitionPipeline.offeringTime * 1000);
    let taken: boolean;
    try {
      // The two belong together; only the compiler has lost sight of it.
      const { requestType, parameter } = item as unknown as {
        requestType: "debugger";
        parameter: never;
      };
      taken = await this.hub.execute(requestType, parameter);
    } catch (error) {
      console.error(error);
      taken = true;
    }
    // The watchdog may have dropped the item meanwhile.
    if (this.announced !== item) return;
    this.announced = undefined;
    if (taken) {
      this.queue.shift();
      this.stopWatchdog();
      this.rest();
    }
  };

  /** Nobody wants the first item: what follows it in its job makes no sense without it. */
  private dropJob = (): void => {
    const jobId = this.queue[0]?.jobId;
    this.queue = this.queue.filter((item) => item.jobId !== jobId);
    this.announced = undefined;
    this.stopWatchdog();
    this.rest();
  };

  private stopWatchdog(): void {
    clearTimeout(this.watchdog);
    this.watchdog = undefined;
  }

  private rest(): void {
    if (this.queue.length > 0) return;
    clearInterval(this.announceTimer);
    this.announceTimer = undefined;
  }
}
