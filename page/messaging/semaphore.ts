/**
 * Lets callers wait until somebody notifies them. Once nobody waits any more it stays signalled:
 * make a new one for every round of waiting.
 */
export class Semaphore<T = boolean> {
  private signalled = false;
  private readonly waiters: Array<(value: T | boolean) => void> = [];

  /** Resolves with the notifier's value, with true without one, and with false at the time-out. */
  wait(timeout?: number): Promise<T | boolean> {
    if (this.signalled) return Promise.resolve(true);
    return new Promise((resolve) => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const waiter = (value: T | boolean) => {
        clearTimeout(timer);
        resolve(value);
      };
      this.waiters.push(waiter);
      if (timeout === undefined || !(timeout > 0) || !Number.isFinite(timeout)) return;
      timer = setTimeout(() => {
        this.waiters.splice(this.waiters.indexOf(waiter), 1);
        resolve(false);
      }, timeout);
    });
  }

  /** Releases the one who came last. */
  notify(value?: T): void {
    this.waiters.pop()?.(value ?? true);
    this.signalled = this.waiters.length === 0;
  }

  notifyAll(value?: T): void {
    for (const waiter of this.waiters.splice(0)) waiter(value ?? true);
    this.signalled = true;
  }
}
