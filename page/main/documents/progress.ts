/** Work shorter than this never covers the page. */
const delay = 500;

/** What goes on while the user has to wait. Several works at once are one wait. */
export class Progress {
  /** Shown by the frame; undefined while there is nothing to wait for. */
  text?: string;

  private count = 0;
  private latestText = "";
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly redraw: () => unknown) {}

  /** The workspace that waits; without one, all do. */
  place?: string;

  async during<Result>(text: string, work: () => Promise<Result>, place?: string): Promise<Result> {
    this.place = place;
    this.tell(text);
    if (this.count++ === 0) this.timer = setTimeout(() => this.update(this.latestText), delay);
    try {
      return await work();
    } finally {
      if (--this.count === 0) {
        clearTimeout(this.timer);
        this.update(undefined);
      }
    }
  }

  /** Loaders end with an empty text, which is no news. */
  readonly tell = (text = ""): void => {
    if (!text) return;
    this.latestText = text;
    if (this.text !== undefined) this.update(text);
  };

  private update(text: string | undefined): void {
    if (text === this.text) return;
    this.text = text;
    this.redraw();
  }
}
