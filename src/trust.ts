import type { Sender, Shell, ShellWindow, WindowOptions } from "../windowing";
import type { Channel } from "./channels";
import { appendDesktopLog, describeError } from "./desktop-log";

/**
 * Who may talk to the host, and where pages may go. Only a window the host has registered, showing
 * a page of the app in the frame that sends, is served.
 */
export class TrustedWindows {
  private readonly privileged = new WeakSet<ShellWindow>();
  private readonly developmentOrigin?: string;

  constructor(
    private readonly shell: Pick<Shell, "openExternal">,
    developmentPageAddress?: string,
  ) {
    this.developmentOrigin = developmentPageAddress && new URL(developmentPageAddress).origin;
  }

  registerPrivilegedRendererWindow(window: ShellWindow) {
    this.privileged.add(window);
    window.on("closed", () => this.privileged.delete(window));
  }

  /** The window to serve, or nothing when the sender is not to be trusted. */
  getTrustedMessageWindow({ window, frameUrl }: Sender, channel: Channel) {
    if (!this.privileged.has(window)) return undefined;
    if (this.isTrustedRendererUrl(frameUrl)) return window;
    appendDesktopLog(`blocked untrusted IPC ${channel} from ${frameUrl}`);
    return undefined;
  }

  isTrustedRendererUrl = (address: string) => {
    if (!URL.canParse(address)) return false;
    const url = new URL(address);
    if (url.protocol === "app:") return url.host === "renderer";
    return this.developmentOrigin !== undefined && url.origin === this.developmentOrigin;
  };

  isTrustedFileViewerUrl = (address: string) =>
    this.isTrustedRendererUrl(address) &&
    new URL(address).searchParams.get("view") === "fileViewer";

  /** Keeps a window on the app's own pages; outside links go to the system. */
  readonly navigationGuards: Pick<WindowOptions, "onNewWindow" | "allowNavigation"> = {
    onNewWindow: (url) => {
      this.openExternalUrl(url);
    },
    allowNavigation: (url, redirect) => {
      if (this.isTrustedRendererUrl(url)) return true;
      appendDesktopLog(`blocked untrusted ${redirect ? "redirect" : "navigation"} to ${url}`);
      this.openExternalUrl(url);
      return false;
    },
  };

  /** Hands a web or mail address to the system; true when it was handed over. */
  openExternalUrl(address: string) {
    let url: URL;
    try {
      url = new URL(address);
    } catch (error) {
      appendDesktopLog(`blocked invalid external URL: ${describeError(error)}`);
      return false;
    }
    if (!externalSchemes.includes(url.protocol)) {
      appendDesktopLog(`blocked unsupported external URL protocol: ${url.protocol}`);
      return false;
    }
    this.shell.openExternal(url.href).catch((error) => {
      appendDesktopLog(`failed to open ${url.href}: ${describeError(error)}`);
    });
    return true;
  }
}

const externalSchemes = ["http:", "https:", "mailto:"];
