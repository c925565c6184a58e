/** Choices that are the same in each run with the same seed. `SEED` in the environment gives another one. */
export class Random {
  private state: number;

  constructor(seed = 1) {
    this.state = Number(process.env.SEED ?? seed);
    // Small numbers begin alike.
    for (let count = 0; count < 5; count++) this.below(2);
  }

  /** A whole number from 0 on. */
  below(limit: number): number {
    this.state = (Math.imul(this.state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((this.state / 2 ** 32) * limit);
  }

  /** True once in so many times. */
  once(inTimes: number): boolean {
    return this.below(inTimes) === 0;
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[this.below(items.length)];
  }

  /** Each of them as often as not, in their order. */
  some<Item>(items: readonly Item[]): Item[] {
    return items.filter(() => this.once(2));
  }

  shuffled<Item>(items: readonly Item[]): Item[] {
    const rest = [...items];
    return items.map(() => rest.splice(this.below(rest.length), 1)[0]);
  }
}
