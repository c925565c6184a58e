import type { ChildProcess } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { findChromium, handOver, type Launch, startChromium } from "./chromium";
import { type BrowserEvent, Pipe } from "./pipe";
import type { Calls, PausedRequest, TargetInfo } from "./protocol";

/** What the browser reports to the shell. */
export interface BrowserEvents {
  /** A request of any page, frame or worker, held until it is answered. */
  request(paused: PausedRequest, asker: Session): void;
  exited(reason: string, code: number): void;
}

/** One running browser, with a session for each of its pages, frames and workers. */
export class Browser {
  /** The worker of the helper extension, once it runs. */
  onHelper?: (session: Session) => void;
  private readonly sessions = new Map<string, Session>();
  /** Boot pages that nobody has taken yet, and those who wait for one. */
  private readonly bootPages: Session[] = [];
  private readonly waiting = [(page: Session): void => void this.bootPages.push(page)];
  private lastOpening: Promise<unknown> = Promise.resolve();
  private readonly pipe: Pipe;
  private running = true;

  private constructor(
    private readonly program: string,
    private readonly process: ChildProcess,
    private readonly launch: Launch,
    private readonly events: BrowserEvents,
  ) {
    const [, , , output, input] = process.stdio as [null, null, null, Writable, Readable];
    this.pipe = new Pipe(output, input, (event) => this.receive(event));
    process.on("exit", (code, signal) => this.onExit(code, signal));
    // Without its pipe it is of no use any more; mostly it is just about to end by itself.
    input.on("close", () => {
      const timer = setTimeout(() => process.kill("SIGKILL"), 2000);
      process.once("exit", () => clearTimeout(timer));
    });
  }

  static async start(launch: Launch, events: BrowserEvents): Promise<Browser> {
    const program = findChromium();
    const process = await startChromium(program, launch);
    const browser = new Browser(program, process, launch, events);
    await browser.connect();
    return browser;
  }

  get isRunning(): boolean {
    return this.running;
  }

  call<Name extends keyof Calls>(method: Name, params: Calls[Name]["params"] = {}) {
    return this.pipe.call(method, params);
  }

  /** A new window with an empty page. One at a time: the pages tell nothing of who asked. */
  openPage(): Promise<Session> {
    const opening = this.lastOpening.then(() => this.nextPage());
    this.lastOpening = opening.catch(() => {});
    return opening;
  }

  /** The empty page of the start, which the first window will take. */
  async peekPage(): Promise<Session> {
    const page = await this.openPage();
    this.bootPages.unshift(page);
    return page;
  }

  /** Ends the browser and all its windows unasked. */
  async close(): Promise<void> {
    if (!this.running) return;
    const ended = new Promise((resolve) => this.process.once("exit", resolve));
    const timer = setTimeout(() => this.process.kill("SIGKILL"), 2000);
    this.call("Browser.close").catch(() => {});
    await ended;
    clearTimeout(timer);
  }

  private async connect(): Promise<void> {
    // A company's policy can forbid this way in: then nothing ever answers.
    const timer = setTimeout(() => this.process.kill("SIGKILL"), 20_000);
    const started = new Promise<never>((_, reject) => {
      this.process.once("error", reject);
      this.process.once("exit", () => {
        reject(new Error(`${this.program} ended before it answered.`));
      });
    });
    started.catch(() => {});
    const ready = Promise.all([
      this.call("Target.setDiscoverTargets", { discover: true }),
      this.call("Target.setAutoAttach", {
        ...attachAll,
        filter: [
          { type: "browser", exclude: true },
          { type: "browser_ui", exclude: true },
          { type: "tab", exclude: true },
          {},
        ],
      }),
    ]);
    ready.catch(() => {});
    await Promise.race([ready, started]);
    clearTimeout(timer);
  }

  private async nextPage(): Promise<Session> {
    const ready = this.bootPages.shift();
    if (ready) return ready;
    const page = new Promise<Session>((resolve) => this.waiting.push(resolve));
    // Without a screen the browser refuses the second start, but makes a clean window by itself.
    if (this.launch.hidden) {
      await this.call("Target.createTarget", { url: this.launch.page, newWindow: true });
      return page;
    }
    const messenger = handOver(this.program, this.launch);
    const failed = new Promise<never>((_, reject) => {
      messenger.once("error", reject);
      messenger.once("exit", (code) => {
        if (code) reject(new Error(`The browser refused a new window (status ${code}).`));
      });
      this.process.once("exit", () => reject(new Error("The browser ended.")));
    });
    failed.catch(() => {});
    return Promise.race([page, failed]).catch((error) => {
      this.waiting.length = 0;
      throw error;
    });
  }

  private receive(event: BrowserEvent): void {
    if (event.method === "Target.attachedToTarget") {
      const { sessionId, targetInfo } = event.params;
      const parent = event.sessionId ? this.sessions.get(event.sessionId) : undefined;
      const session = new Session(sessionId, targetInfo, parent, this.pipe);
      this.sessions.set(sessionId, session);
      this.welcome(session).catch(() => {});
      return;
    }
    if (event.method === "Target.detachedFromTarget") {
      const { sessionId } = event.params;
      this.pipe.dropSession(sessionId);
      this.sessions.get(sessionId)?.onEnd?.();
      this.sessions.delete(sessionId);
      return;
    }
    if (event.method === "Target.targetCrashed") {
      const { targetId, status, errorCode } = event.params;
      for (const session of this.sessions.values()) {
        if (session.target.targetId !== targetId) continue;
        this.pipe.dropSession(session.id);
        session.onCrash?.(status, errorCode);
      }
      return;
    }
    const session = this.sessions.get(event.sessionId ?? "");
    if (!session) return;
    if (event.method === "Fetch.requestPaused") this.events.request(event.params, session);
    else session.onEvent?.(event);
  }

  /** Everything attached is held at its start, until it has been prepared here. */
  private async welcome(session: Session): Promise<void> {
    const { type, url, openerId, targetId } = session.target;
    const run = () => session.call("Runtime.runIfWaitingForDebugger");
    if (type === "page" && !url.startsWith("devtools://")) {
      const taker = openerId ? undefined : this.waiting.shift();
      if (!taker) {
        // Nobody here asked for it. Its opener stands still while it is held, so release it too.
        await Promise.all([this.call("Target.closeTarget", { targetId }), run()]);
        return;
      }
      taker(session);
      session.onEnd ??= () => {
        const place = this.bootPages.indexOf(session);
        if (place >= 0) this.bootPages.splice(place, 1);
      };
    } else if (type === "service_worker" && url.startsWith("chrome-extension://")) {
      await run();
      this.onHelper?.(session);
      return;
    } else if (type !== "page") {
      await Promise.all([
        session.call("Fetch.enable", { patterns: [{ urlPattern: appPattern }] }),
        session.call("Target.setAutoAttach", attachAll),
      ]).catch(() => {});
    }
    await run();
  }

  private onExit(code: number | null, signal: string | null): void {
    this.running = false;
    this.pipe.end();
    const sessions = [...this.sessions.values()];
    this.sessions.clear();
    for (const session of sessions) session.onEnd?.();
    this.events.exited(signal ? `killed by ${signal}` : `ended with status ${code}`, code ?? -1);
  }
}

/** Where the pages of `app://` live for the browser. */
export const appPattern = "https://*.localhost/*";

export const attachAll = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };

/** The line to one page, frame or worker. */
export class Session {
  onEvent?: (event: BrowserEvent) => void;
  onCrash?: (status: string, code: number) => void;
  onEnd?: () => void;

  constructor(
    readonly id: string,
    readonly target: TargetInfo,
    /** The page of a frame or a worker. */
    readonly parent: Session | undefined,
    private readonly pipe: Pipe,
  ) {}

  call<Name extends keyof Calls>(method: Name, params: Calls[Name]["params"] = {}) {
    return this.pipe.call(method, params, this.id);
  }
}
