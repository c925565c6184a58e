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
