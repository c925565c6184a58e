import { sleep } from "../../../base/waiting";

interface WaitingText {
  show(): void;
  done(): void;
}

/** In milliseconds. */
const pause = 20;

/**
 * Shows the texts of each result in order, with pauses in which the page can do other things. All that has come
 * meanwhile is drawn at once: one by one, a long output would be drawn again for each of its lines.
 */
export class TimedResults {
  private readonly queues = new Map<string, WaitingText[]>();

  /** Resolves when the text is shown, or dropped. */
  add(resultId: string, show: () => void): Promise<void> {
    return new Promise((done) => {
      const queue = this.queues.get(resultId);
      if (queue) queue.push({ show, done });
      else void this.start(resultId, [{ show, done }]);
    });
  }

  /** Drops what is not shown yet. */
  cancel(resultId: string): void {
    for (const { done } of this.queues.get(resultId)?.splice(0) ?? []) done();
  }

  private async start(resultId: string, queue: WaitingText[]): Promise<void> {
    this.queues.set(resultId, queue);
    while (queue.length > 0) {
      for (const { done, show } of queue.splice(0)) {
        show();
        done();
      }
      await sleep(pause);
    }
    this.queues.delete(resultId);
  }
}
