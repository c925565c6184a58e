/** Lets one caller after the other into a section, in the order of their coming. */
export class Mutex {
  private locked = false;
  private readonly waiting: Array<(unlock: () => void) => void> = [];

  /** Resolves with the function that lets the next caller in. */
  lock(): Promise<() => void> {
    return new Promise((resolve) => {
      this.waiting.push(resolve);
      if (!this.locked) this.unlock();
    });
  }

  readonly unlock = (): void => {
    const next = this.waiting.shift();
    this.locked = next !== undefined;
    next?.(this.unlock);
  };
}
