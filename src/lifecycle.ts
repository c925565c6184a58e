import type { Shell } from "../windowing";
import { appendDesktopLog } from "./desktop-log";

/** The two marks that tell the whole host that the end has begun. */
export class Lifecycle {
  /** No message goes to a page or comes from one any more. */
  shuttingDown = false;
  /** The application is to end as soon as the main window has been allowed to close. */
  quitting = false;

  constructor(
    private readonly shell: Pick<Shell, "exit">,
    private readonly hasWindows: () => boolean,
    private readonly onShutdown: () => void,
  ) {}

  beginShutdown() {
    if (this.shuttingDown) return;
    this.shuttingDown = true;
    this.onShutdown();
  }

  /** Completes a quit that had to wait for the main window's page. */
  finishPendingQuit() {
    if (!this.quitting || this.hasWindows()) return;
    appendDesktopLog("finishing pending quit after final window close");
    this.shell.exit(0);
  }

  /** The user has come back to an application without windows. */
  reopen() {
    this.quitting = false;
    this.shuttingDown = false;
  }
}
