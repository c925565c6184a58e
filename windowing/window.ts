import { EventEmitter } from "node:events";
import { gunzipSync } from "node:zlib";
import type { Browser, Session } from "./browser";
import type { Events, PausedRequest } from "./browser-protocol";
import { CallQueue } from "./calls";
import { PageFrames } from "./frames";
import { Geometry } from "./geometry";
import { Heartbeat } from "./heartbeat";
import type { Menu } from "./menu-model";
import { MessageQueue } from "./messages";
import { names } from "./names";
import type { PageCall } from "./page/port";
import type { SurfaceMessage } from "./page/surface";
import { bridgeScript, firstPageScript, surfaceScript } from "./page-scripts";
import { messageAddress } from "./page-server";
import { PageSurface } from "./page-surface";
import { withParts } from "./parts";
import type { BrowserEvent } from "./pipe";
import type { MenuItem, Rect, Sender, ShellWindow, WindowOptions } from "./shell";
import { StandardItems } from "./standard-items";

/** What a window needs of its shell. */
export interface WindowOwner {
  readonly version: string;
  /** The address of the program's icon, with the picture in it. */
  readonly icon: string;
  /** What the menu bar of all windows shows. */
  readonly menu: Menu;
  workAreas(): Rect[];
  toBrowser(url: string): string;
  toApp(url: string): string;
  /** Before a page's first load: it may ask services anywhere and use the clipboard. */
  grantPermissions(url: string): void;
  onMessage(channel: string, sender: Sender, payload: unknown): Promise<unknown>;
  onAppearance(dark: boolean): void;
  onClosed(window: BrowserWindow): void;
  setZoom(window: BrowserWindow): Promise<void>;
  quit(): void;
}

/** A window of the browser with one page in it. */
export class BrowserWindow implements ShellWindow {
  destroyed = false;
  readonly surface: PageSurface;
  private readonly emitter = new EventEmitter();
  private readonly frames: PageFrames;
  private readonly geometry: Geometry;
  private readonly heartbeat: Heartbeat;
  private readonly standardItems: StandardItems;
  /** The script context of the document; none while a new one is on its way. */
  private document?: string;
  /** What the host says to the document, or to the next one. */
  private messages = new MessageQueue();
  private readonly calls = new CallQueue();
  private surfaceContext?: string;
  /** The page is being replaced, so its question whether to leave is not about the window. */
  private navigating = false;
  /** That question concerns an address which no page can have, such as "mailto:". */
  private refusing = false;
  /** The address that the host itself is loading. */
  private loading?: string;
  /** What the host has loaded last. */
  private address = "";
  /** The process of the page has ended, and the browser shows its own words on that. */
  private gone = false;
  /** The page waits for the user's answer to a question of the browser. */
  private asks = false;
  private zoomFactor = 1;

  constructor(
    private readonly owner: WindowOwner,
    private readonly browser: Browser,
    private readonly session: Session,
    readonly windowId: number,
    private readonly options: WindowOptions,
  ) {
    this.frames = new PageFrames(session.target);
    this.geometry = new Geometry(browser, windowId, options, owner.workAreas(), () =>
      this.emitter.emit("changed"),
    );
    this.heartbeat = new Heartbeat(() => this.ping(), {
      hangs: () => this.asks || this.emitter.emit("hangs"),
      answers: () => this.emitter.emit("answers"),
    });
    this.standardItems = new StandardItems(browser, session, {
      state: () => this.state(),
      setState: (state) => this.setState(state),
      close: () => this.close(),
      quit: () => owner.quit(),
    });
    this.surface = new PageSurface(
      options.menuBar ? () => owner.menu : undefined,
      (expression) => this.evaluate(expression, this.surfaceContext).catch(() => {}),
      (item) => this.choose(item),
    );
    this.surface.setTitle(options.title, options.lockTitle ?? false);
    session.onEvent = (event) => this.receive(event);
    session.onCrash = (reason, code) => this.onCrash(reason, code);
    session.onEnd = () => this.onClosed();
  }

  /** Makes the page ready for its first address. */
  async prepare(): Promise<void> {
    const { session, options } = this;
    const mac = process.platform === "darwin";
    const open = process.env.OSTRA_TEST_BROWSER === "1";
    const { surfaceWorld: worldName, surfaceBinding } = names;
    const introduction = firstPageScript(options.title, this.owner.icon);
    await Promise.all([
      session.call("Page.enable"),
      session.call("Runtime.enable"),
      session.call("Runtime.addBinding", { name: names.binding }),
      session.call("Runtime.addBinding", { name: surfaceBinding, executionContextName: worldName }),
      session.call("Page.addScriptToEvaluateOnNewDocument", {
        source: bridgeScript(this.owner.version, options.bridge),
      }),
      session.call("Page.addScriptToEvaluateOnNewDocument", {
        source: surfaceScript({ mac, open, background: options.background }),
        worldName,
      }),
      // The first page may be there or yet to come.
      session.call("Runtime.evaluate", { expression: introduction }),
      session.call("Page.addScriptToEvaluateOnNewDocument", { source: introduction }),
      // Else the window is white until the page has its colours.
      session.call("Emulation.setDefaultBackgroundColorOverride", {
        color: colorOf(options.background),
      }),
    ]);
    await this.geometry.open();
  }

  async load(url: string): Promise<void> {
    if (this.destroyed) return;
    if (!this.address) void this.heartbeat.start();
    this.address = url;
    const loaded = new Promise<void>((resolve) => {
      for (const event of ["loaded", "loadFailed", "pageGone", "closed"]) {
        this.emitter.once(event, () => resolve());
      }
    });
    this.owner.grantPermissions(this.owner.toBrowser(url));
    await this.navigate(url);
    await loaded;
  }

  reload(): Promise<void> {
    return this.load(this.address);
  }

  /** An empty page for what the shell draws, where the page itself has gone. */
  async standIn(): Promise<void> {
    if (!this.gone) return;
    const loaded = new Promise<void>((resolve) => this.emitter.once("loaded", resolve));
    await this.navigate(messageAddress);
    // The browser's own words on the end have taken the keyboard, and hold it until the page stands.
    await loaded;
    this.focus();
  }

  post(channel: string, payload?: unknown): void {
    if (!this.destroyed) this.messages.push(channel, payload);
  }

  backlog(): { length: number; idle: number } {
    return this.messages.backlog();
  }

  close(): void {
    void this.ask();
  }

  /** Runs the "close" listeners; false when one of them has stopped the close. */
  async ask(): Promise<boolean> {
    // They want to keep the last place of the window.
    await this.geometry.read().catch(() => {});
    if (this.destroyed) return true;
    let stopped = false;
    this.emitter.emit("close", () => {
      stopped = true;
    });
    if (!stopped) this.destroy();
    return !stopped;
  }

  destroy(): void {
    if (this.destroyed) return;
    this.browser.call("Target.closeTarget", { targetId: this.session.target }).catch(() => {});
  }

  show(): void {
    this.focus();
  }

  focus(): void {
    this.session.call("Page.bringToFront").catch(() => {});
  }

  restore(): void {
    this.setState("normal");
  }

  setTitle(title: string): void {
    if (this.options.lockTitle) this.surface.setTitle(title, true);
    else
      this.evaluate(`document.title = ${JSON.stringify(title)}`, this.surfaceContext).catch(
        () => {},
      );
  }

  bounds(): Rect {
    return this.geometry.bounds;
  }

  contentBounds(): Rect {
    // The browser counts without the frame that the window manager draws.
    return this.geometry.bounds;
  }

  normalBounds(): Rect {
    return this.geometry.normal;
  }

  state(): ReturnType<ShellWindow["state"]> {
    return this.geometry.state;
  }

  zoom(): number {
    return this.zoomFactor;
  }

  setZoom(factor: number): void {
    if (factor === this.zoomFactor) return;
    this.onZoomed(factor);
    if (this.document) this.owner.setZoom(this).catch(() => {});
  }

  popup(
    items: MenuItem[],
    at?: { x: number; y: number; item?: number },
    closed?: () => void,
  ): { close(): void } {
    const place = at && { ...at, x: at.x / this.zoomFactor, y: at.y / this.zoomFactor };
    return this.surface.popup(items, place ?? {}, closed);
  }

  // biome-ignore lint/suspicious/noExplicitAny: the interface tells what each listener gets.
  on(event: string, listener: (...details: any[]) => void): void {
    this.emitter.on(event, listener);
  }

  isMainFrame(frameId: string): boolean {
    return frameId === this.session.target;
  }

  /** Whether the main frame may go to this address. */
  allows(url: string, redirect: boolean): boolean {
    if (url === this.loading && !redirect) return true;
    return this.options.allowNavigation(this.owner.toApp(url), redirect);
  }

  /** A long payload that the page has come for. */
  takePayload(url: URL): Uint8Array | undefined {
    if (!url.pathname.startsWith(names.longPayloads)) return undefined;
    return this.messages.take(Number(url.pathname.slice(names.longPayloads.length)));
  }

  /** A piece of a long text of the page. False when the request is about something else. */
  receivePayload({ url, method, postDataEntries }: PausedRequest["request"]): boolean {
    const { pathname } = new URL(url);
    if (method !== "POST" || !pathname.startsWith(names.longPayloads)) return false;
    const [name, place] = pathname.slice(names.longPayloads.length).split("/");
    const pieces = postDataEntries?.map(({ bytes }) => bytes) ?? [];
    this.calls.add(name, gunzipSync(Buffer.concat(pieces)), place === "last");
    return true;
  }

  onMoved(): void {
    this.geometry.touch();
  }

  /** The user has zoomed with the browser's own means, such as Ctrl and the wheel. */
  onUserZoom(factor: number): void {
    if (this.document && Math.abs(factor - this.zoomFactor) >= 0.001) this.onZoomed(factor);
  }

  private onZoomed(factor: number): void {
    this.zoomFactor = factor;
    this.emitter.emit("changed");
  }

  private async navigate(url: string): Promise<void> {
    const address = this.owner.toBrowser(url);
    this.navigating = true;
    this.loading = address;
    // It is only refused when the window has gone, which ends the waiting too.
    const answer = await this.session
      .call("Page.navigate", { url: address })
      .catch(() => undefined);
    this.loading = undefined;
    if (answer?.errorText) this.onLoadFailed(answer.errorText, url);
    // Otherwise "back" would lead to the empty page of the start.
    else this.session.call("Page.resetNavigationHistory").catch(() => {});
  }

  /** Comes back as soon as the page has a moment. */
  private async ping(): Promise<void> {
    if (!this.gone) await this.session.call("Runtime.evaluate", { expression: "0" });
  }

  private receive(event: BrowserEvent): void {
    // The browser shows its own question until it has an answer: nothing may come before this.
    if (event.method === "Page.javascriptDialogOpening") {
      this.onPageDialog(event.params);
      return;
    }
    this.frames.follow(event);
    switch (event.method) {
      case "Runtime.bindingCalled":
        this.onCall(event.params);
        break;
      case "Runtime.executionContextsCleared":
        this.onDocumentGone();
        break;
      case "Page.frameRequestedNavigation":
        this.onNavigationRequest(event.params);
        break;
      case "Page.frameStartedNavigating":
        if (this.isMainFrame(event.params.frameId)) this.navigating = true;
        break;
      case "Page.frameStoppedLoading":
        if (this.isMainFrame(event.params.frameId)) this.navigating = false;
        break;
      case "Page.frameNavigated":
        if (!this.isMainFrame(event.params.frame.id)) break;
        this.navigating = this.gone = false;
        // The browser forgets it with each new page.
        this.owner.setZoom(this).catch(() => {});
        break;
      case "Page.loadEventFired":
        if (this.document) this.emitter.emit("loaded");
        break;
      case "Page.javascriptDialogClosed":
        this.asks = false;
        break;
      case "Page.windowOpen":
        this.options.onNewWindow(this.owner.toApp(event.params.url));
        break;
      case "Runtime.consoleAPICalled":
        this.onConsole(event.params);
        break;
      case "Runtime.exceptionThrown": {
        const { text, url = "", lineNumber, exception } = event.params.exceptionDetails;
        this.tellConsole("error", url, lineNumber, exception?.description ?? text);
        break;
      }
    }
  }

  private onPageDialog(dialog: Events["Page.javascriptDialogOpening"]): void {
    if (dialog.type !== "beforeunload") {
      // A hidden browser has nobody to ask, and the page would wait for ever.
      if (!dialog.hasBrowserHandler) this.answerDialog(false);
      this.asks = true;
      return;
    }
    const { navigating, refusing } = this;
    const accept = navigating && !refusing;
    this.answerDialog(accept);
    if (refusing) this.navigating = this.refusing = false;
    if (!navigating) this.close();
  }

  private answerDialog(accept: boolean): void {
    this.session.call("Page.handleJavaScriptDialog", { accept }).catch(() => {});
  }

  /** Requests of pages are decided when they are made; all else never becomes one. */
  private onNavigationRequest(request: Events["Page.frameRequestedNavigation"]): void {
    const { frameId, url, disposition } = request;
    if (!this.isMainFrame(frameId) || disposition !== "currentTab") return;
    this.navigating = true;
    this.refusing = !/^https?:/.test(url);
    if (this.refusing) this.options.allowNavigation(url, false);
  }

  private onCall({ name, payload, executionContextId }: Events["Runtime.bindingCalled"]): void {
    const speaker = this.frames.speaker(executionContextId);
    if (!speaker) return;
    const { contextId, mainFrame } = speaker;
    if (name === names.surfaceBinding) {
      this.onSurface(contextId, JSON.parse(payload));
      return;
    }
    if (payload === "ready") {
      if (mainFrame) this.welcomeDocument(contextId);
      return;
    }
    const call = JSON.parse(payload) as PageCall | [longText: string, text: string];
    if (typeof call[1] === "string") {
      if (mainFrame) this.calls.put(call[0], call[1]);
      return;
    }
    const [channel, request, content, ...longTexts] = call as PageCall;
    const sender = { window: this, frameUrl: this.owner.toApp(speaker.frameUrl), mainFrame };
    // A reloaded page must not get the answers meant for the one before.
    const asker = contextId === this.document ? this.messages : undefined;
    const answer = (texts: string[]) => {
      const answered = this.owner.onMessage(channel, sender, withParts(content, texts));
      // Nobody waits for the end of a one-way message: its failure is the host's to log.
      if (!request) return;
      answered.then(
        (value) => asker?.push(request, value),
        (error) => asker?.push(-request, error instanceof Error ? error.message : String(error)),
      );
    };
    this.calls.push({ channel, longTexts, answer });
  }

  private welcomeDocument(contextId: string): void {
    this.document = contextId;
    this.messages.connect((deliveries) =>
      this.evaluate(`${names.receiver}(${JSON.stringify(deliveries)})`, contextId),
    );
  }

  private onDocumentGone(): void {
    this.calls.end();
    if (this.document) this.messages = new MessageQueue();
    this.document = undefined;
    this.surface.disconnect();
  }

  private onSurface(contextId: string, message: SurfaceMessage): void {
    switch (message.type) {
      case "ready":
        this.surfaceContext = contextId;
        // The browser asks a page before it closes only when the user has done something there.
        this.session
          .call("Runtime.evaluate", { expression: "0", userGesture: true })
          .catch(() => {});
        this.surface.connect();
        this.owner.onAppearance(message.dark);
        break;
      case "alive":
        this.heartbeat.noteLife();
        break;
      case "appearance":
        this.owner.onAppearance(message.dark);
        break;
      case "openOutside":
        this.options.onNewWindow(this.owner.toApp(message.url));
        break;
      case "fileDropped":
        this.findDroppedFile().catch(() => {});
        break;
      default:
        this.surface.receive(message);
    }
  }

  private async findDroppedFile(): Promise<void> {
    const { result } = await this.session.call("Runtime.evaluate", {
      expression: `${names.surface}.droppedFile()`,
      uniqueContextId: this.surfaceContext,
    });
    const { path } = await this.session.call("DOM.getFileInfo", { objectId: result.objectId! });
    this.emitter.emit("fileDropped", path);
  }

  /** A menu item of the host's own, or one of the ready-made. */
  private choose(item: MenuItem): void {
    if (item.role) this.standardItems.choose(item.role);
    item.click?.();
  }

  private setState(state: ReturnType<ShellWindow["state"]>): void {
    this.geometry.setState(state).catch(() => {});
  }

  private async evaluate(expression: string, uniqueContextId: string | undefined): Promise<void> {
    if (!uniqueContextId) return;
    const call = { expression, uniqueContextId, silent: true };
    await this.session.call("Runtime.evaluate", call);
  }

  private onConsole({ type, args, stackTrace }: Events["Runtime.consoleAPICalled"]): void {
    const text = args.map(({ value, description }) => description ?? String(value)).join(" ");
    const { url = "", lineNumber = -1 } = stackTrace?.callFrames[0] ?? {};
    this.tellConsole(type, url, lineNumber, text);
  }

  private tellConsole(level: string, url: string, line: number, text: string): void {
    this.emitter.emit("console", level, this.owner.toApp(url), line + 1, text);
  }

  private onLoadFailed(text: string, url: string): void {
    this.navigating = false;
    this.emitter.emit("loadFailed", errorCodes[text] ?? -2, text, url);
  }

  private onCrash(reason: string, code: number): void {
    this.gone = true;
    this.onDocumentGone();
    this.emitter.emit("pageGone", reason, code, this.owner.toApp(this.frames.mainAddress));
  }

  private onClosed(): void {
    this.destroyed = true;
    this.calls.end();
    this.messages = new MessageQueue();
    this.geometry.stop();
    this.heartbeat.end();
    this.surface.end();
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

/** Reads "#rrggbb". */
function colorOf(text: string): { r: number; g: number; b: number } {
  const value = Number.parseInt(text.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}
