import type { ShellWindow } from "../windowing";
import { appendDesktopLog, describeError } from "./desktop-log";

type Ask = (window: ShellWindow, command: string, data: { requestId: string }) => void;

interface PendingRequest {
  window: ShellWindow;
  answer(allow: boolean): void;
}

interface CloseHandling {
  /** Names the window in the log. */
  name: string;
  /** Says so and returns true when the window has to stay, whatever its page answers. */
  isBlocked(): boolean;
  /** Ends what the page would have to ask about. */
  beforeAsking?(): Promise<unknown>;
  /** Ends what cannot go on without the window; false when that has to stay. */
  beforeClosing?(): Promise<boolean>;
  onApproved?(): void;
  onRefused?(): void;
}

interface Check {
  begin: number;
  /** The page has put the question to the user, who may take all the time. */
  isAsking: boolean;
  end(allow: boolean): void;
}

/** A click on the close button that comes sooner after the first is not meant as another. */
const patience = 5000;

/** Asks a window's page before the window closes. One check a window runs at a time. */
export class CloseApproval {
  private readonly pending = new Map<string, PendingRequest>();
  /** Windows whose next close goes through unasked; the mark is used once. */
  private readonly approved = new WeakSet<ShellWindow>();
  private readonly checks = new Map<ShellWindow, Check>();
  /** Windows whose page can answer: it has said that it is up, and its process lives. */
  private readonly answering = new WeakSet<ShellWindow>();
  private lastRequest = 0;

  constructor(
    private readonly ask: Ask,
    /** The page cannot be relied on: somebody else has to ask the user, and say why. */
    private readonly askInstead: (window: ShellWindow, reason: string) => void,
  ) {}

  /** Lets the window close only when `handling` and its page agree. */
  guard(window: ShellWindow, handling: CloseHandling) {
    window.on("close", (stop) => {
      if (handling.isBlocked()) {
        stop();
      } else if (!this.approved.delete(window)) {
        stop();
        void this.check(window, handling);
      }
    });
    // A page that is gone holds nothing back any more.
    window.on("pageGone", () => this.clearPendingWindowCloseRequests(window));
    window.on("closed", () => this.clearPendingWindowCloseRequests(window));
  }

  /** Tells whether the window's page serves close requests by now; nobody else gets one. */
  setAnswering(window: ShellWindow, answering: boolean) {
    if (answering) this.answering.add(window);
    else this.answering.delete(window);
  }

  requestWindowCloseApproval(window: ShellWindow): Promise<boolean> {
    if (window.destroyed || !this.answering.has(window)) return Promise.resolve(true);
    const requestId = `window-close-${++this.lastRequest}`;
    return new Promise((answer) => {
      this.pending.set(requestId, { window, answer });
      this.ask(window, "desktopWindowCloseRequested", { requestId });
    });
  }

  /** Applies a page's answer; true when the page was asked for it. */
  resolveWindowCloseApproval(window: ShellWindow, data: unknown) {
    const { requestId, allow, failure, isAsking = false } = Object(data);
    const request = this.pending.get(requestId);
    if (request?.window !== window) return false;
    const check = this.checks.get(window);
    if (check) check.isAsking = isAsking === true;
    if (isAsking === true) return true;
    this.pending.delete(requestId);
    request.answer(allow === true);
    if (typeof failure === "string") {
      this.askInstead(window, `It could not ask whether it may close: ${failure}`);
    }
    return true;
  }

  clearPendingWindowCloseRequests(window: ShellWindow, allow = true) {
    for (const [id, request] of this.pending) {
      if (request.window !== window) continue;
      this.pending.delete(id);
      request.answer(allow);
    }
    this.approved.delete(window);
    this.answering.delete(window);
  }

  /** Closes the window without its page; what else speaks against it still holds. */
  closeUnasked(window: ShellWindow) {
    this.clearPendingWindowCloseRequests(window);
    const check = this.checks.get(window);
    if (check) check.end(true);
    else window.close();
  }

  private async check(window: ShellWindow, handling: CloseHandling) {
    const running = this.checks.get(window);
    if (running) {
      if (running.isAsking) {
        window.focus();
      } else if (performance.now() - running.begin > patience) {
        this.askInstead(window, "It has been asked to close and has not answered yet.");
      }
      return;
    }
    let allow = true;
    try {
      allow = await new Promise<boolean>((end, fail) => {
        this.checks.set(window, { begin: performance.now(), isAsking: false, end });
        this.agree(window, handling).then(end, fail);
      });
    } catch (error) {
      appendDesktopLog(`${handling.name} close approval failed: ${describeError(error)}`);
    }
    this.checks.delete(window);
    if (window.destroyed) return;
    if (allow) {
      handling.onApproved?.();
      this.approved.add(window);
      window.close();
    } else {
      appendDesktopLog(`${handling.name} close canceled by renderer`);
      handling.onRefused?.();
    }
  }

  private async agree(window: ShellWindow, { beforeAsking, beforeClosing }: CloseHandling) {
    await beforeAsking?.();
    if (!(await this.requestWindowCloseApproval(window))) return false;
    return beforeClosing?.() ?? true;
  }
}
