import { sleep } from "../../../base/waiting";

interface WaitingText {
  show(): void;
  done(): void;
}

/** In milliseconds. */
const pause = 20;

/** Shows the texts of each result one by one, with pauses in which the page can do other things. */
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
    for (let next = queue.shift(); next; next = queue.shift()) {
      next.show();
      next.done();
      await sleep(pause);
    }
    this.queues.delete(resultId);
  }
}
