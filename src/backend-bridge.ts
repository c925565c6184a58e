import type { Readable } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import type { ReplyStateType } from "../protocol/backend-lines";
import type { ShellWindow } from "../windowing";
import { type Channel, channels } from "./channels";
import { type JsonRecord, OstrashProcess, type OutputLine } from "./ostrash-process";
import {
  buildOstraShellArguments,
  parseOstraShellExtraArguments,
  resolveOstraShellBinary,
} from "./ostrash-runtime";

export interface BackendFolders {
  shellRuntimeFolder?: string;
  shellUserConfigFolder: string;
  /** With the pages' own data, too. */
  userDataFolder: string;
}

/**
 * The host's link to the backend. One backend serves all windows: a reply goes to the window that
 * sent the request, everything else to every window.
 */
export class DesktopBackendBridge {
  private readonly windows: Set<ShellWindow>;
  private readonly windowByRequestId = new Map<string, ShellWindow>();
  private process?: OstrashProcess;
  private latestWebSessionMessage?: string;
  /** Settles when every backend has gone that was told to end. */
  private ending: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly mainWindow: ShellWindow,
    private readonly folders: BackendFolders,
  ) {
    this.windows = new Set([mainWindow]);
  }

  addWindow(window: ShellWindow) {
    this.windows.add(window);
  }

  removeWindow(window: ShellWindow) {
    this.windows.delete(window);
    for (const [id, sender] of this.windowByRequestId) {
      if (sender === window) this.windowByRequestId.delete(id);
    }
  }

  sendToWindows(
    channel: Channel,
    payload?: unknown,
    windows: Iterable<ShellWindow> = this.windows,
  ) {
    for (const window of windows) {
      if (!window.destroyed) window.post(channel, payload);
    }
  }

  /** Starts the backend when none runs. Resolves with the lines the new window has missed. */
  async connect(): Promise<string[]> {
    if (this.process?.isReady) {
      return this.latestWebSessionMessage === undefined ? [] : [this.latestWebSessionMessage];
    }
    if (!this.process?.running) this.process = this.startProcess();
    return this.process.connected;
  }

  /** Ends the backend and forgets all about it at once. Resolves when it is gone, and those before. */
  async disconnect() {
    const ended = this.process;
    this.process = undefined;
    this.latestWebSessionMessage = undefined;
    this.windowByRequestId.clear();
    // The main page has asked for it. The others would wait for answers that never come.
    const others = [...this.windows].filter((window) => window !== this.mainWindow);
    if (ended) this.sendToWindows(channels.backendClose, undefined, others);
    this.ending = Promise.all([this.ending, ended?.end()]);
    await this.ending;
  }

  send(payload: string, window: ShellWindow) {
    if (!this.process?.running) throw new Error("The ostrash desktop bridge is not running.");
    const id = requestIdOf(payload);
    if (id !== undefined) this.windowByRequestId.set(id, window);
    this.process.write(payload);
  }

  private startProcess() {
    const extraArguments = parseOstraShellExtraArguments(process.env.OSTRASH_GUI_EXTRA_ARGS);
    const started: OstrashProcess = new OstrashProcess({
      binary: resolveOstraShellBinary(this.folders.shellRuntimeFolder),
      args: buildOstraShellArguments({ extraArguments }),
      environment: {
        ...process.env,
        LOG_LEVEL: "NONE",
        OSTRASH_TERM_COLOR_MODE: "nocolor",
        OSTRASH_USER_CONFIG_HOME: this.folders.shellUserConfigFolder,
        OSTRASH_CLIENT_FOLDER: this.folders.userDataFolder,
      },
      onLine: this.onLine,
      onOutput: this.waitForPages,
      onEnded: () => {
        if (this.process === started) this.sendToWindows(channels.backendClose);
      },
    });
    return started;
  }

  private onLine = (line: OutputLine, record: JsonRecord) => {
    if ("session_uuid" in record) this.latestWebSessionMessage = line.toString();
    else if ("active_profile" in record) this.shareSignIn(record);
    if (!this.sendToRequestWindow(record, line)) this.sendToWindows(channels.backendMessage, line);
  };

  /** The windows share one session: who signs in or out in one of them does so for all. */
  private shareSignIn({ active_profile, request_id }: JsonRecord) {
    const announcement = JSON.parse(this.latestWebSessionMessage ?? "{}");
    const request_state = { type: "OK", msg: "Session recovered" };
    const message = JSON.stringify({ ...announcement, request_state, active_profile });
    this.latestWebSessionMessage = message;
    if (!active_profile) return;
    const sender = this.windowByRequestId.get(String(request_id));
    const others = [...this.windows].filter((window) => window !== sender);
    this.sendToWindows(channels.backendMessage, message, others);
  }

  /** False when the line answers no request, or the window that sent it is gone. */
  private sendToRequestWindow(record: JsonRecord, line: OutputLine) {
    const id = record.request_id;
    const window = typeof id === "string" ? this.windowByRequestId.get(id) : undefined;
    if (!window) return false;
    if (window.destroyed || isBackendTerminalResponse(record)) {
      this.windowByRequestId.delete(id as string);
    }
    if (window.destroyed) return false;
    window.post(channels.backendMessage, line);
    return true;
  }

  /**
   * Reads on only when the pages have caught up. A large result would else pile up here, and all that
   * its page asks meanwhile would stand in the queue behind it.
   */
  private waitForPages = async (output: Readable) => {
    if (output.isPaused() || !this.isPageLate()) return;
    output.pause();
    while (this.isPageLate()) await delay(10);
    output.resume();
  };

  private isPageLate() {
    // A page that hangs must not hold up the others for good.
    const patience = this.windows.size > 1 ? 2000 : Number.POSITIVE_INFINITY;
    return [...this.windows].some((window) => {
      const { length, idle } = window.backlog();
      return length > mostWaiting && idle < patience;
    });
  }
}

/** So much may wait for a page before the backend has to wait too. */
const mostWaiting = 16 * 1024 * 1024;

const terminalStates: unknown[] = ["OK", "ERROR", "CANCELLED"] satisfies ReplyStateType[];

function isBackendTerminalResponse({ request_state }: JsonRecord) {
  return terminalStates.includes((request_state as { type?: unknown } | undefined)?.type);
}

function requestIdOf(payload: string) {
  // To read a long statement to its end would hold up all windows.
  const [, head] = /^\{"request_id":"([^"\\]*)"/.exec(payload) ?? [];
  if (head !== undefined) return head;
  try {
    const id = JSON.parse(payload)?.request_id;
    return typeof id === "string" ? id : undefined;
  } catch {
    return undefined;
  }
}
