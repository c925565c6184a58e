import { EventEmitter } from "node:events";
import type { Browser, Session } from "./browser";
import { appPattern, attachAll } from "./browser";
import { PageFrames } from "./frames";
import { Geometry } from "./geometry";
import { MessageQueue } from "./messages";
import { bridgeScript, names, surfaceScript } from "./page/scripts";
import type { BrowserEvent } from "./pipe";
import type { Events } from "./protocol";
import type { MenuItem, Rect, Sender, ShellWindow, WindowOptions } from "./shell";

/** What a window needs of its shell. */
export interface WindowOwner {
  readonly version: string;
  toBrowser(url: string): string;
  toApp(url: string): string;
  onMessage(channel: string, sender: Sender, payload: unknown): unknown;
  onSurface(window: BrowserWindow, message: SurfaceMessage): void;
  onClosed(window: BrowserWindow): void;
}

/** What the shell's own script in the page tells, each with a name and its details. */
export type SurfaceMessage = { type: string } & Record<string, unknown>;

/** A window of the browser with one page in it. */
export class BrowserWindow implements ShellWindow {
  destroyed = false;
  private readonly emitter = new EventEmitter();
  private readonly frames: PageFrames;
  private geometry!: Geometry;
  /** The document that the host speaks to; none while a new one is on its way. */
  private document?: { contextId: string; queue: MessageQueue };
  private early: [channel: string, payload: unknown][] = [];
  /** The page is being replaced, so its question whether to leave is not about the window. */
  private navigating = false;
  /** The address that the host itself is loading. */
  private loading?: string;
  private title: string;

  constructor(
    private readonly owner: WindowOwner,
    private readonly browser: Browser,
    private readonly session: Session,
    private readonly options: WindowOptions,
  ) {
    this.frames = new PageFrames(session.target.targetId);
    this.title = options.title;
    session.onEvent = (event) => this.receive(event);
    session.onCrash = (reason, code) => this.onCrash(reason, code);
    session.onEnd = () => this.onClosed();
  }

  /** Makes the page ready for its first address. */
  async prepare(): Promise<void> {
    const { session, options } = this;
    const patterns = [{ urlPattern: appPattern }, { urlPattern: "*", resourceType: "Document" }];
    const windowOf = session.call("Browser.getWindowForTarget");
    await Promise.all([
      session.call("Page.enable"),
      session.call("Runtime.enable"),
      session.call("Inspector.enable"),
      session.call("Fetch.enable", { patterns }),
      session.call("Runtime.addBinding", { name: names.binding }),
      session.call("Runtime.addBinding", {
        name: names.surfaceBinding,
        executionContextName: names.surfaceWorld,
      }),
      session.call("Page.addScriptToEvaluateOnNewDocument", {
        source: bridgeScript(this.owner.version, options.bridge),
      }),
      session.call("Page.addScriptToEvaluateOnNewDocument", {
        source: surfaceScript(),
        worldName: names.surfaceWorld,
      }),
      session.call("Target.setAutoAttach", attachAll),
      session.call("Emulation.setDefaultBackgroundColorOverride", {
        color: colorOf(options.background),
      }),
    ]);
    const { windowId } = await windowOf;
    const smallest = { width: options.minWidth, height: options.minHeight };
    this.geometry = new Geometry(this.browser, windowId, smallest, () => {
      this.emitter.emit("changed");
    });
    await this.geometry.place({
      x: options.x,
      y: options.y,
      width: Math.max(options.width, options.minWidth),
      height: Math.max(options.height, options.minHeight),
    });
    await this.geometry.read();
    if (options.maximized) await this.geometry.setState("maximized");
  }

  async load(url: string): Promise<void> {
    const address = this.owner.toBrowser(url);
    const loaded = new Promise<void>((resolve) => {
      this.emitter.once("loaded", resolve);
      this.emitter.once("loadFailed", () => resolve());
      this.emitter.once("closed", resolve);
    });
    this.navigating = true;
    this.loading = address;
    const { errorText } = await this.session.call("Page.navigate", { url: address });
    this.loading = undefined;
    if (errorText) this.onLoadFailed(errorText, url);
    else this.session.call("Page.resetNavigationHistory").catch(() => {});
    await loaded;
  }

  post(channel: string, payload?: unknown): void {
    if (this.destroyed) return;
    if (this.document) this.document.queue.push(channel, payload);
    else this.early.push([channel, payload]);
  }

  close(): void {
    this.ask();
  }

  /** False when a listener has stopped the close. */
  async ask(): Promise<boolean> {
    if (this.destroyed) return true;
    // The listeners want to keep the last place of the window.
    await this.geometry.read().catch(() => {});
    let stopped = false;
    this.emitter.emit("close", () => {
      stopped = true;
    });
    if (!stopped) this.destroy();
    return !stopped;
  }

  destroy(): void {
    if (this.destroyed) return;
    const { targetId } = this.session.target;
    this.browser.call("Target.closeTarget", { targetId }).catch(() => {});
  }

  show(): void {
    this.focus();
  }

  focus(): void {
    this.session.call("Page.bringToFront").catch(() => {});
  }

  restore(): void {
    this.geometry.setState("normal").catch(() => {});
  }

  maximize(): void {
    this.geometry.setState("maximized").catch(() => {});
  }

  setTitle(title: string): void {
    this.title = title;
  }

  bounds(): Rect {
    return this.geometry.bounds;
  }

  contentBounds(): Rect {
    return this.geometry.bounds;
  }

  normalBounds(): Rect {
    return this.geometry.normal;
  }

  state(): ReturnType<ShellWindow["state"]> {
    return this.geometry.state;
  }

  zoom(): number {
    return 1;
  }

  setZoom(_factor: number): void {}

  popup(_items: MenuItem[]): { close(): void } {
    return { close() {} };
  }

  // biome-ignore lint/suspicious/noExplicitAny: the interface tells what each listener gets.
  on(event: string, listener: (...details: any[]) => void): void {
    this.emitter.on(event, listener);
  }

  /** A request of this page or of a frame or worker in it, when the shell itself has the answer. */
  takePayload(url: URL, frameId: string): Buffer | undefined {
    // Only the page's own document: a foreign frame could otherwise swallow what is meant for it.
    if (frameId !== this.session.target.targetId) return undefined;
    if (!url.pathname.startsWith(names.longPayloads)) return undefined;
    return this.document?.queue.take(Number(url.pathname.slice(names.longPayloads.length)));
  }

  /** Whether the main frame may go to this address. */
  allows(url: string, redirect: boolean): boolean {
    if (url === this.loading && !redirect) return true;
    return this.options.allowNavigation(this.owner.toApp(url), redirect);
  }

  owns(session: Session): boolean {
    return session === this.session;
  }

  isMainFrame(frameId: string): boolean {
    return frameId === this.session.target.targetId;
  }

  private receive(event: BrowserEvent): void {
    if (event.method === "Page.javascriptDialogOpening") {
      this.onPageDialog(event.params.type);
      return;
    }
    this.frames.follow(event);
    switch (event.method) {
      case "Runtime.bindingCalled":
        this.onCall(event.params);
        break;
      case "Runtime.executionContextsCleared":
        this.document = undefined;
        break;
      case "Page.frameRequestedNavigation":
      case "Page.frameStartedNavigating":
        if (this.isMainFrame(event.params.frameId)) this.navigating = true;
        break;
      case "Page.frameNavigated":
        if (this.isMainFrame(event.params.frame.id)) this.navigating = false;
        break;
      case "Page.loadEventFired":
        this.emitter.emit("loaded");
        break;
      case "Page.windowOpen":
        this.options.onNewWindow(this.owner.toApp(event.params.url));
        break;
      case "Runtime.consoleAPICalled":
        this.onConsole(event.params);
        break;
      case "Runtime.exceptionThrown": {
        const { text, url, lineNumber, exception } = event.params.exceptionDetails;
        const source = this.owner.toApp(url ?? "");
        this.emitter.emit(
          "console",
          "error",
          source,
          lineNumber + 1,
          exception?.description ?? text,
        );
        break;
      }
    }
  }

  /** The browser draws its own question until it has an answer, so answer first and think then. */
  private onPageDialog(type: string): void {
    if (type !== "beforeunload") return;
    const accept = this.navigating;
    this.session.call("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    if (!accept) this.close();
  }

  private onCall({ name, payload, executionContextId }: Events["Runtime.bindingCalled"]): void {
    const speaker = this.frames.speaker(executionContextId);
    if (!speaker) return;
    if (name === names.surfaceBinding) {
      this.onSurface(JSON.parse(payload));
      return;
    }
    if (payload === "ready") {
      this.welcomeDocument(speaker.contextId);
      return;
    }
    const [channel, request, content] = JSON.parse(payload) as [string, number, unknown];
    const { mainFrame } = speaker;
    const sender = { window: this, frameUrl: this.owner.toApp(speaker.frameUrl), mainFrame };
    // A reloaded page must not get the answers meant for the one before.
    const asker = this.document?.contextId === speaker.contextId ? this.document : undefined;
    const answer = this.owner.onMessage(channel, sender, content);
    if (!request) return;
    Promise.resolve(answer).then(
      (value) => asker?.queue.push(request, value),
      (error) =>
        asker?.queue.push(-request, error instanceof Error ? error.message : String(error)),
    );
  }

  private welcomeDocument(contextId: string): void {
    const deliver = (deliveries: unknown) =>
      this.session.call("Runtime.evaluate", {
        expression: `${names.receiver}(${JSON.stringify(deliveries)})`,
        uniqueContextId: contextId,
        silent: true,
      });
    this.document = { contextId, queue: new MessageQueue(deliver) };
    for (const [channel, payload] of this.early) this.document.queue.push(channel, payload);
    this.early = [];
  }

  private onSurface(message: SurfaceMessage): void {
    if (message.type === "ready") {
      // The browser asks a page whether to close it only after the user has done something there.
      this.session.call("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    }
    if (message.type === "openOutside") {
      this.options.onNewWindow(this.owner.toApp(message.url as string));
    }
    this.owner.onSurface(this, message);
  }

  private onConsole({ type, args, stackTrace }: Events["Runtime.consoleAPICalled"]): void {
    const text = args.map(({ value, description }) => description ?? String(value)).join(" ");
    const { url = "", lineNumber = -1 } = stackTrace?.callFrames[0] ?? {};
    this.emitter.emit("console", type, this.owner.toApp(url), lineNumber + 1, text);
  }

  private onLoadFailed(text: string, url: string): void {
    this.navigating = false;
    this.emitter.emit("loadFailed", errorCodes[text] ?? -2, text, url);
  }

  private onCrash(reason: string, code: number): void {
    this.document = undefined;
    this.emitter.emit("pageGone", reason, code);
  }

  private onClosed(): void {
    this.destroyed = true;
    this.geometry?.stop();
    this.emitter.emit("closed");
    this.owner.onClosed(this);
  }
}

/** The browser's numbers for the failures that a page meets in practice. */
const errorCodes: Record<string, number> = {
  "net::ERR_ABORTED": -3,
  "net::ERR_TIMED_OUT": -7,
  "net::ERR_CONNECTION_RESET": -101,
  "net::ERR_CONNECTION_REFUSED": -102,
  "net::ERR_NAME_NOT_RESOLVED": -105,
  "net::ERR_INTERNET_DISCONNECTED": -106,
  "net::ERR_ADDRESS_UNREACHABLE": -109,
};

function colorOf(text: string): { r: number; g: number; b: number } {
  const [r, g, b] = (/^#(..)(..)(..)$/.exec(text) ?? [0, "ff", "ff", "ff"])
    .slice(1)
    .map((part) => Number.parseInt(String(part), 16));
  return { r, g, b };
}
