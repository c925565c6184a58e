import type { ChildProcess } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { Turns } from "../protocol/turns";
import type { Calls, PausedRequest, TargetInfo } from "./browser-protocol";
import { findChromium, handOver, type Launch, startChromium } from "./chromium";
import { type BrowserEvent, Pipe } from "./pipe";

/** One running browser, with a session for each page. */
export class Browser {
  /** Tells of each request of a page, a frame or a worker at any depth, held until it is answered. */
  onRequest?: (paused: PausedRequest) => void;
  onExit?: (reason: string, code: number) => void;
  /** Tells of a helper process that was lost; the browser starts another by itself. */
  onHelperGone?: (type: string, code: number) => void;
  /** Tells of each worker of an extension: the shell's helper is one. */
  onExtension?: (worker: Session) => void;
  /** The empty page of the start, which the first window will take. */
  readonly firstPage: Promise<Session>;
  private firstPageTaken = false;
  private readonly sessions = new Map<string, Session>();
  /** Those who wait for a new page. */
  private readonly waiting: ((page: Session) => void)[] = [];
  private readonly openings = new Turns();
  private readonly pipe: Pipe;
  private running = true;
  private lastWords = "";

  private constructor(
    private readonly program: string,
    private readonly process: ChildProcess,
    private readonly launch: Launch,
  ) {
    const [, , , output, input] = process.stdio as [null, null, null, Writable, Readable];
    this.firstPage = new Promise((resolve) => this.waiting.push(resolve));
    this.pipe = new Pipe(output, input, (event) => this.receive(event));
    // Unread, its error output would fill up and halt it.
    process.stderr?.on("data", (data) => this.hear(String(data)));
    process.on("exit", (code, signal) => this.end(code, signal));
    // Without its pipe it is of no use any more; mostly it is just about to end by itself.
    input.on("close", () => {
      const timer = setTimeout(() => process.kill("SIGKILL"), 2000);
      process.once("exit", () => clearTimeout(timer));
    });
  }

  static async start(launch: Launch): Promise<Browser> {
    const program = findChromium();
    const process = await startChromium(program, launch);
    const browser = new Browser(program, process, launch);
    await browser.connect();
    return browser;
  }

  get isRunning(): boolean {
    return this.running;
  }

  get processId(): number | undefined {
    return this.process.pid;
  }

  call<Name extends keyof Calls>(method: Name, params: Calls[Name]["params"] = {}) {
    return this.pipe.call(method, params);
  }

  /** A new window with an empty page. One at a time: the pages tell nothing of who asked. */
  openPage(): Promise<Session> {
    return this.openings.take(() => this.nextPage());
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
    const failed = new Promise<never>((_, reject) => {
      this.process.once("error", reject);
      this.process.once("exit", () => reject(new Error(this.reasonOfFailedStart())));
    });
    failed.catch(() => {});
    // A company's policy can forbid this way in: then nothing ever answers. A slow disk or a busy
    // machine can take half a minute for the first start.
    const timer = setTimeout(() => this.process.kill("SIGKILL"), 60_000);
    const ready = Promise.all([
      this.call("Target.setDiscoverTargets", { discover: true }),
      this.call("Fetch.enable", {
        patterns: [
          { urlPattern: "https://*.localhost/*" },
          { urlPattern: "*/.shell/payload/*" },
          { urlPattern: "*", resourceType: "Document" },
        ],
      }),
      this.call("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "page" }, { type: "service_worker" }, { exclude: true }],
      }),
      this.firstPage,
    ]);
    ready.catch(() => {});
    await Promise.race([ready, failed]);
    clearTimeout(timer);
  }

  /** Of lost helpers it tells on its error output alone. */
  private hear(words: string): void {
    this.lastWords = (this.lastWords + words).slice(-10_000);
    const [, gpuCode] = /GPU process exited unexpectedly: exit_code=(\d+)/.exec(words) ?? [];
    if (gpuCode) this.onHelperGone?.("gpu", Number(gpuCode));
    if (words.includes("Network service crashed")) this.onHelperGone?.("network", -1);
  }

  private reasonOfFailedStart(): string {
    if (this.lastWords.includes("No usable sandbox")) {
      return `${this.program} finds no sandbox. On Debian, install with: apt install chromium-sandbox`;
    }
    if (
      /Missing X server|platform failed to initialize|cannot open display/i.test(this.lastWords)
    ) {
      const { DISPLAY, WAYLAND_DISPLAY } = process.env;
      return `The display ${DISPLAY ?? WAYLAND_DISPLAY ?? ""} lets ${this.program} open no window. It may belong to another user.`;
    }
    const [words = ""] = this.lastWords.trim().split("\n").slice(-1);
    return `${this.program} ended before it answered. ${words.replace(/^\[.*?\] /, "")}`;
  }

  private async nextPage(): Promise<Session> {
    if (!this.firstPageTaken) {
      this.firstPageTaken = true;
      const first = await this.firstPage;
      // The user may have closed it already.
      if (this.sessions.has(first.id)) return first;
    }
    const page = new Promise<Session>((resolve) => this.waiting.push(resolve));
    // Without a screen the browser refuses the second start, but makes a clean window by itself.
    if (this.launch.hidden) {
      await this.call("Target.createTarget", { url: this.launch.page, newWindow: true });
      return page;
    }
    if (!this.running) throw new Error("The browser ended.");
    const messenger = handOver(this.program, this.launch);
    const failed = new Promise<never>((_, reject) => {
      messenger.once("error", reject);
      messenger.once("exit", (code) => {
        if (code) reject(new Error(`The browser refused a new window (status ${code}).`));
      });
      this.process.once("exit", () => {
        // Without the browser it would become one itself, and nobody's.
        messenger.kill("SIGKILL");
        reject(new Error("The browser ended."));
      });
    });
    failed.catch(() => {});
    return Promise.race([page, failed]).catch((error) => {
      this.waiting.length = 0;
      throw error;
    });
  }

  private receive(event: BrowserEvent): void {
    switch (event.method) {
      case "Fetch.requestPaused":
        this.onRequest?.(event.params);
        return;
      case "Target.attachedToTarget": {
        const { sessionId, targetInfo } = event.params;
        const session = new Session(sessionId, targetInfo, this.pipe);
        this.sessions.set(sessionId, session);
        this.welcome(session).catch(() => {});
        return;
      }
      case "Target.detachedFromTarget": {
        const { sessionId } = event.params;
        this.pipe.dropSession(sessionId);
        const session = this.sessions.get(sessionId);
        this.sessions.delete(sessionId);
        session?.onEnd?.();
        return;
      }
      case "Target.targetCrashed": {
        const { targetId, status, errorCode } = event.params;
        const session = [...this.sessions.values()].find((each) => each.target === targetId);
        if (session) this.pipe.dropSession(session.id);
        session?.onCrash?.(status, errorCode);
        return;
      }
      default:
        this.sessions.get(event.sessionId ?? "")?.onEvent?.(event);
    }
  }

  /** Everything attached is held at its start, until it has been looked at here. */
  private async welcome(session: Session): Promise<void> {
    const { type, url, openerId } = session.info;
    const run = session.call("Runtime.runIfWaitingForDebugger");
    if (type !== "page") {
      await run;
      if (url.startsWith("chrome-extension://")) this.onExtension?.(session);
      return;
    }
    if (url.startsWith("devtools://")) return;
    const taker = openerId ? undefined : this.waiting.shift();
    if (taker) taker(session);
    // Nobody here asked for this page.
    else await this.call("Target.closeTarget", { targetId: session.target });
  }

  private end(code: number | null, signal: string | null): void {
    this.running = false;
    this.pipe.end();
    const sessions = [...this.sessions.values()];
    this.sessions.clear();
    for (const session of sessions) session.onEnd?.();
    this.onExit?.(signal ? `killed by ${signal}` : `ended with status ${code}`, code ?? -1);
  }
}

/** The line to one page or to the worker of an extension. */
export class Session {
  onEvent?: (event: BrowserEvent) => void;
  onCrash?: (status: string, code: number) => void;
  onEnd?: () => void;

  constructor(
    readonly id: string,
    readonly info: TargetInfo,
    private readonly pipe: Pipe,
  ) {}

  /** The id of the page, which is also that of its main frame. */
  get target(): string {
    return this.info.targetId;
  }

  call<Name extends keyof Calls>(method: Name, params: Calls[Name]["params"] = {}) {
    return this.pipe.call(method, params, this.id);
  }
}
