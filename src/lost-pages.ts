import type { MessageBox, Shell, ShellWindow } from "../windowing";
import { appendDesktopLog } from "./desktop-log";

interface LostPagesOptions {
  messageBox: Shell["messageBox"];
  /** Closes a window without asking its page. */
  closeUnasked(window: ShellWindow): void;
}

/** Speaks for pages that cannot do it themselves: they hang, or their process has ended. */
export class LostPages {
  /** Windows with an open question about them, each with the means to take it back. */
  private readonly asking = new Map<ShellWindow, AbortController>();

  constructor(private readonly options: LostPagesOptions) {}

  watch(window: ShellWindow, title: string) {
    const takeBack = () => this.asking.get(window)?.abort();
    window.on("hangs", () => void this.offerToClose(window, `"${title}" does not answer.`));
    window.on("answers", takeBack);
    window.on("closed", takeBack);
    window.on("pageGone", () => void this.offerToReload(window, title));
  }

  /** Asks in a window apart, since nobody knows what the page can still show. */
  async offerToClose(window: ShellWindow, message: string) {
    const answer = await this.ask(window, true, {
      kind: "warning",
      title: "Close the Window?",
      message,
      detail: "What is not saved can be lost when you close it now.",
      buttons: ["Wait", "Close Anyway"],
    });
    if (answer === 1) this.options.closeUnasked(window);
  }

  private async offerToReload(window: ShellWindow, title: string) {
    // What was asked about the page before has no object any more.
    this.asking.get(window)?.abort();
    this.asking.delete(window);
    const answer = await this.ask(window, false, {
      kind: "error",
      title: "The Page Has Ended",
      message: `The page of "${title}" has ended unexpectedly.`,
      detail: "Reload it to go on. What was not saved can be lost.",
      buttons: ["Reload", "Close"],
    });
    if (answer === 0) void window.reload();
    if (answer === 1) this.options.closeUnasked(window);
  }

  /** The pressed button; none when the question has settled itself, or is open already. */
  private async ask(window: ShellWindow, apart: boolean, box: MessageBox) {
    if (this.asking.has(window)) return undefined;
    appendDesktopLog(`asking the user: ${box.message}`);
    const question = new AbortController();
    this.asking.set(window, question);
    const { signal } = question;
    try {
      const answer = await this.options.messageBox(window, box, { apart, signal });
      return signal.aborted || window.destroyed ? undefined : answer;
    } finally {
      if (this.asking.get(window) === question) this.asking.delete(window);
    }
  }
}
