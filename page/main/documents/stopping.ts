import { errorText, ui } from "../../base";
import type { ConnectionPage, DocumentTab } from "./open-document";

/** After this time the user may try again, whether the server has answered or not. */
const patience = 1000;

/** Ends what runs, and knows what is just about to end. */
export class Stopping {
  private readonly marks = new Set<DocumentTab>();

  constructor(private readonly redraw: () => unknown) {}

  /** The run itself decides: a mark that outlives it says nothing. */
  isStopping(tab: DocumentTab | undefined): boolean {
    return tab !== undefined && this.marks.has(tab) && tab.document.status?.isBusy === true;
  }

  stop(tab: DocumentTab): void {
    void this.during(tab, async () => tab.document.stop?.());
  }

  /** The server ends the whole session. The next statement opens a new one. */
  killSession(tab: DocumentTab, { connection }: ConnectionPage): void {
    void this.during(tab, () => connection.backend.killSession());
  }

  private async during(tab: DocumentTab, stop: () => Promise<unknown>): Promise<void> {
    this.marks.add(tab);
    this.redraw();
    const timer = setTimeout(() => this.forget(tab), patience);
    try {
      await stop();
    } catch (error) {
      clearTimeout(timer);
      this.forget(tab);
      void ui.showErrorMessage(`Cannot stop execution.${errorText(error)}`);
    }
  }

  private forget(tab: DocumentTab): void {
    if (this.marks.delete(tab)) this.redraw();
  }
}
