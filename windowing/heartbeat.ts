import { setTimeout as delay } from "node:timers/promises";

/** A page that needs longer than this for a trifle hangs. */
const patience = 10_000;

/**
 * Notices a page whose scripts come to no end. The browser tells nothing of it, and the close button
 * of such a window does nothing.
 */
export class Heartbeat {
  private ended = false;
  private late?: NodeJS.Timeout;

  constructor(
    private readonly ping: () => Promise<unknown>,
    private readonly events: {
      /** Told again and again while it lasts. */
      hangs(): void;
      answers(): void;
    },
  ) {}

  async start(): Promise<void> {
    while (!this.ended) {
      let hangs = false;
      this.late = setInterval(() => {
        hangs = true;
        this.events.hangs();
      }, patience);
      await this.ping().catch(() => {});
      clearInterval(this.late);
      if (hangs) this.events.answers();
      await delay(2000, undefined, { ref: false });
    }
  }

  /** The page has told something by itself, and is only busy. */
  noteLife(): void {
    this.late?.refresh();
  }

  end(): void {
    this.ended = true;
  }
}
