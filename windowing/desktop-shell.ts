import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { AppAddresses } from "./app-addresses";
import { Browser } from "./browser";
import { FileChooser } from "./file-chooser";
import { Helper } from "./helper";
import { type Claim, claim } from "./instance";
import { Menu } from "./menu-model";
import { messageAddress, PageServer } from "./page-server";
import type {
  FileDialog,
  MenuItem,
  MessageBox,
  Rect,
  Sender,
  Shell,
  ShellStart,
  ShellWindow,
  WindowOptions,
} from "./shell";
import { BrowserWindow, type WindowOwner } from "./window";

export interface ShellOptions {
  /** The name of the program, as window managers and new windows show it. */
  name: string;
  /** A PNG file: the icon of every window whose page names none. */
  icon?: string;
}

export class DesktopShell implements Shell, WindowOwner {
  version = "";
  readonly icon: string;
  menu = new Menu();
  private readonly emitter = new EventEmitter();
  private readonly addresses = new AppAddresses();
  private readonly handlers = new Map<string, (sender: Sender, payload: unknown) => unknown>();
  private readonly windows = new Set<BrowserWindow>();
  private browser?: Browser;
  private settings?: ShellStart;
  private claim?: Claim;
  private dark = false;
  private screens: Rect[] = [];
  private quitting = false;
  private helper?: Promise<Helper>;
  private readonly permitted = new Set<string>();

  constructor(private readonly options: ShellOptions) {
    const picture = options.icon && readFileSync(options.icon).toString("base64");
    this.icon = `data:image/png;base64,${picture ?? ""}`;
  }

  async claimInstance(userData: string): Promise<boolean> {
    this.claim = await claim(userData, () => this.emitter.emit("secondStart"));
    process.on("exit", () => this.claim?.release());
    return this.claim !== undefined;
  }

  async start(settings: ShellStart): Promise<void> {
    this.settings = settings;
    if (settings.folder) FileChooser.lastFolder = settings.folder;
    await this.startBrowser(settings);
  }

  async openWindow(options: WindowOptions): Promise<ShellWindow> {
    const browser = this.browser?.isRunning
      ? this.browser
      : await this.startBrowser(this.settings!);
    const page = await browser.openPage();
    const { windowId } = await page.call("Browser.getWindowForTarget");
    const window = new BrowserWindow(this, browser, page, windowId, options);
    this.windows.add(window);
    await window.prepare();
    return window;
  }

  handle(channel: string, handler: (sender: Sender, payload: unknown) => unknown): void {
    this.handlers.set(channel, handler);
  }

  setMenu(items: MenuItem[]): void {
    const { drawn } = this.menu;
    this.menu = new Menu(items);
    // The host sets it anew after each report of its page, and mostly nothing of it can be seen.
    if (isDeepStrictEqual(this.menu.drawn, drawn)) return;
    for (const window of this.windows) window.surface.drawMenuBar();
  }

  openDialog(owner: ShellWindow, dialog: FileDialog): Promise<string[]> {
    return (owner as BrowserWindow).surface.chooseFiles(dialog, false);
  }

  async saveDialog(owner: ShellWindow, dialog: FileDialog): Promise<string | undefined> {
    const [path] = await (owner as BrowserWindow).surface.chooseFiles(dialog, true);
    return path;
  }

  async messageBox(
    owner: ShellWindow | undefined,
    box: MessageBox,
    { apart = false, signal }: { apart?: boolean; signal?: AbortSignal } = {},
  ): Promise<number> {
    if (owner && !apart) {
      const window = owner as BrowserWindow;
      void window.standIn();
      return window.surface.ask(box);
    }
    const size = { width: 520, height: 200 };
    const { x, y, width, height } = owner?.bounds() ?? this.screens[0];
    const window = await this.openWindow({
      title: this.options.name,
      lockTitle: true,
      ...size,
      minWidth: 360,
      minHeight: 160,
      x: Math.round(x + (width - size.width) / 2),
      y: Math.round(y + (height - size.height) / 3),
      background: this.dark ? "#222222" : "#ffffff",
      bridge: "",
      onNewWindow() {},
      allowNavigation: () => false,
    });
    window.load(messageAddress);
    const takeBack = () => window.destroy();
    if (signal?.aborted) takeBack();
    signal?.addEventListener("abort", takeBack);
    const pressed = await (window as BrowserWindow).surface.ask(box, true);
    window.destroy();
    return pressed;
  }

  /** Hands an address to the system's own program for it. */
  async openExternal(url: string): Promise<void> {
    await openWithSystem(url);
  }

  isDark(): boolean {
    return this.dark;
  }

  workAreas(): Rect[] {
    return this.screens;
  }

  /** Asks every window to close; the process ends once all have, and goes on when one refuses. */
  quit(): void {
    if (this.quitting) return;
    this.quitting = true;
    this.emitter.emit("beforeQuit");
    Promise.all([...this.windows].map((window) => window.ask())).then((closed) => {
      this.quitting = false;
      if (closed.every(Boolean)) this.exit(0);
    });
  }

  exit(status: number): void {
    this.end()
      .then(() => this.settings?.beforeExit?.())
      .finally(() => process.exit(status));
  }

  get browserProcess(): number {
    return this.browser?.processId ?? 0;
  }

  /** Ends the browser with all its windows, unasked. */
  async end(): Promise<void> {
    await this.browser?.close();
  }

  // biome-ignore lint/suspicious/noExplicitAny: the interface tells what each listener gets.
  on(event: string, listener: (...details: any[]) => void): void {
    this.emitter.on(event, listener);
  }

  toBrowser(url: string): string {
    return this.addresses.toBrowser(url);
  }

  toApp(url: string): string {
    return this.addresses.toApp(url);
  }

  async onMessage(channel: string, sender: Sender, payload: unknown): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`Nobody handles "${channel}".`);
    return handler(sender, payload);
  }

  grantPermissions(url: string): void {
    const { origin } = new URL(url);
    if (this.permitted.has(origin)) return;
    this.permitted.add(origin);
    for (const name of permissions) {
      this.browser
        ?.call("Browser.setPermission", { permission: { name }, setting: "granted", origin })
        .catch(() => {});
    }
  }

  async setZoom(window: BrowserWindow): Promise<void> {
    const [first] = this.windows;
    await (await this.helper)?.setZoom(window.windowId, window.zoom(), window === first);
  }

  onAppearance(dark: boolean): void {
    if (dark === this.dark) return;
    this.dark = dark;
    this.emitter.emit("appearance");
  }

  onClosed(window: BrowserWindow): void {
    this.windows.delete(window);
    if (!this.windows.size) this.emitter.emit("allClosed");
  }

  private async startBrowser({ userData, hidden, serve }: ShellStart): Promise<Browser> {
    const server = new PageServer(this.addresses, serve, this.options.icon, (frame) =>
      [...this.windows].find((window) => window.isMainFrame(frame)),
    );
    const browser = await Browser.start({
      name: this.options.name,
      profile: join(userData, "browser"),
      hidden,
      // Window managers know the program by what stands before the question mark.
      page: `data:${this.options.name.replaceAll(" ", "")}?,`,
    });
    browser.onRequest = (paused) => void server.answer(browser, paused);
    browser.onExit = (reason, code) => {
      if (code) this.emitter.emit("processGone", "browser", reason, code);
    };
    browser.onHelperGone = (type, code) => {
      this.emitter.emit("processGone", type, "lost and started again", code);
    };
    this.browser = browser;
    this.permitted.clear();
    this.helper = Helper.load(browser, join(userData, "browser-helper"), {
      moved: (id) => this.windowOf(id)?.onMoved(),
      zoomed: (id, factor) => this.windowOf(id)?.onUserZoom(factor),
    });
    this.helper.catch(({ message }) => {
      if (browser.isRunning) console.warn(`Pages cannot be zoomed: ${message}`);
    });
    const page = await browser.firstPage;
    const [{ product }, { screenInfos }, dark] = await Promise.all([
      browser.call("Browser.getVersion"),
      page.call("Emulation.getScreenInfos"),
      page.call("Runtime.evaluate", {
        expression: 'matchMedia("(prefers-color-scheme: dark)").matches',
        returnByValue: true,
      }),
    ]);
    this.version = product.replace(/^.*\//, "");
    this.dark = dark.result.value === true;
    this.screens = screenInfos.map((screen) => ({
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    }));
    return browser;
  }

  private windowOf(id: number): BrowserWindow | undefined {
    return [...this.windows].find((window) => window.windowId === id);
  }
}

/** The page asks services on this machine and in its network, and copies and pastes. */
const permissions = [
  ...["local-network-access", "local-network", "loopback-network"],
  ...["clipboard-read", "clipboard-write"],
];

function openWithSystem(url: string): Promise<void> {
  const [program, ...parameters] = {
    darwin: ["open"],
    win32: ["rundll32", "url.dll,FileProtocolHandler"],
  }[process.platform as string] ?? ["xdg-open"];
  return new Promise((resolve, reject) => {
    const child = spawn(program, [...parameters, url], { stdio: "ignore", detached: true });
    child.once("error", reject);
    child.once("exit", (code) => {
      if (code) reject(new Error(`${program} ended with status ${code}`));
      else resolve();
    });
    child.unref();
  });
}
