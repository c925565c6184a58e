/** Work that is done one after the other. What fails holds up nothing behind it. */
export class Turns {
  private last: Promise<unknown> = Promise.resolve();

  /** Begins when all that came before is over. */
  take<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.last.then(work);
    this.last = turn.catch(() => {});
    return turn;
  }
}

/** Turns of their own for each name, a file's for example. Work that has several waits for all of them. */
export class NamedTurns {
  private readonly last = new Map<string, Promise<unknown>>();

  take<Result>(names: string[], work: () => Promise<Result>): Promise<Result> {
    const before = names.map((name) => this.last.get(name));
    const turn = Promise.allSettled(before).then(work);
    for (const name of names) this.last.set(name, turn);
    const leave = () => {
      for (const name of names) if (this.last.get(name) === turn) this.last.delete(name);
    };
    turn.then(leave, leave);
    return turn;
  }

  /** Resolves when nobody waits any more. */
  async over(): Promise<void> {
    while (this.last.size > 0) await Promise.allSettled(this.last.values());
  }
}
