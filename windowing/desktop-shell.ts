import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { join } from "node:path";
import { AppAddresses } from "./app-addresses";
import { Browser, type Session } from "./browser";
import { type Claim, claim } from "./instance";
import type { PausedRequest } from "./protocol";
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
import { BrowserWindow, type SurfaceMessage, type WindowOwner } from "./window";

export interface ShellOptions {
  /** The name of the program, as window managers and new windows show it. */
  name: string;
  /** A PNG file: the icon of every window whose page names none. */
  icon?: string;
}

export class DesktopShell implements Shell, WindowOwner {
  version = "";
  private readonly emitter = new EventEmitter();
  private readonly addresses = new AppAddresses();
  private readonly handlers = new Map<string, (sender: Sender, payload: unknown) => unknown>();
  private readonly windows = new Set<BrowserWindow>();
  private browser?: Browser;
  private settings!: ShellStart;
  private claim?: Claim;
  private dark = false;
  private screens: Rect[] = [];
  private quitting = false;

  constructor(private readonly options: ShellOptions) {}

  async claimInstance(userData: string): Promise<boolean> {
    this.claim = await claim(userData, () => this.emitter.emit("secondStart"));
    process.on("exit", () => this.claim?.release());
    return this.claim !== undefined;
  }

  async start(settings: ShellStart): Promise<void> {
    this.settings = settings;
    await this.startBrowser();
  }

  async openWindow(options: WindowOptions): Promise<ShellWindow> {
    const browser = this.browser?.isRunning ? this.browser : await this.startBrowser();
    const window = new BrowserWindow(this, browser, await browser.openPage(), options);
    this.windows.add(window);
    await window.prepare();
    return window;
  }

  handle(channel: string, handler: (sender: Sender, payload: unknown) => unknown): void {
    this.handlers.set(channel, handler);
  }

  setMenu(_items: MenuItem[]): void {}

  async openDialog(_owner: ShellWindow, _dialog: FileDialog): Promise<string[]> {
    return [];
  }

  async saveDialog(_owner: ShellWindow, _dialog: FileDialog): Promise<string | undefined> {
    return undefined;
  }

  async messageBox(_owner: ShellWindow | undefined, _box: MessageBox): Promise<number> {
    return 0;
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
    const ended = this.browser?.close() ?? Promise.resolve();
    ended.finally(() => process.exit(status));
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

  onMessage(channel: string, sender: Sender, payload: unknown): unknown {
    const handler = this.handlers.get(channel);
    if (!handler) return Promise.reject(new Error(`Nobody handles "${channel}".`));
    try {
      return handler(sender, payload);
    } catch (error) {
      return Promise.reject(error);
    }
  }

  onSurface(_window: BrowserWindow, message: SurfaceMessage): void {
    if (typeof message.dark !== "boolean" || message.dark === this.dark) return;
    this.dark = message.dark;
    this.emitter.emit("appearance");
  }

  onClosed(window: BrowserWindow): void {
    this.windows.delete(window);
    if (!this.windows.size) this.emitter.emit("allClosed");
  }

  private async startBrowser(): Promise<Browser> {
    const { userData, hidden } = this.settings;
    const browser = await Browser.start(
      {
        name: this.options.name,
        profile: join(userData, "browser"),
        hidden: hidden || !hasDisplay(),
        page: emptyPage(this.options.name),
      },
      {
        request: (paused, asker) => this.answer(paused, asker),
        exited: (reason, code) => {
          if (code) this.emitter.emit("processGone", "browser", reason, code);
        },
      },
    );
    this.browser = browser;
    const page = await browser.peekPage();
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

  /** Requests to the app's own addresses are answered by the host, all others go their way. */
  private async answer(paused: PausedRequest, asker: Session): Promise<void> {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused;
    const window = [...this.windows].find((each) => each.owns(asker));
    const reply = (status: number, type: string, body: Uint8Array) =>
      asker.call("Fetch.fulfillRequest", {
        requestId,
        responseCode: status,
        responseHeaders: [
          { name: "content-type", value: type },
          { name: "content-security-policy", value: sandbox },
        ],
        body,
      });
    try {
      if (resourceType === "Document" && window?.isMainFrame(frameId)) {
        if (!window.allows(request.url, redirectedRequestId !== undefined)) {
          await asker.call("Fetch.failRequest", { requestId, errorReason: "Aborted" });
          return;
        }
      }
      const payload = window?.takePayload(new URL(request.url), frameId);
      if (payload) {
        await reply(200, "text/plain;charset=utf-8", payload);
        return;
      }
      const address = this.toApp(request.url);
      if (address === request.url) {
        await asker.call("Fetch.continueRequest", { requestId });
        return;
      }
      const { status, contentType, body } = await this.settings.serve(new URL(address));
      await reply(status, contentType ?? "application/octet-stream", body);
    } catch {
      // The page that asked is gone, or the host could not answer.
      await asker.call("Fetch.failRequest", { requestId, errorReason: "Failed" }).catch(() => {});
    }
  }
}

/**
 * Takes from the app's pages the means to open windows; all else stays as it is. The browser enforces
 * it, so a popup does not even flash.
 */
const sandbox =
  "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock";

function emptyPage(title: string): string {
  const page = `<!doctype html><meta name="color-scheme" content="light dark"><title>${title}</title>`;
  return `data:text/html,${encodeURIComponent(page)}`;
}

function hasDisplay(): boolean {
  if (process.platform !== "linux") return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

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
