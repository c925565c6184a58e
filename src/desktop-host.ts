/*
 * Builds the parts of the running host and ties them together through callbacks, so that no part
 * needs to know the others. The constructor only connects; `start` then follows the shell's
 * events, starts the shell and opens the main window. Every window goes through `openWindow`, and
 * those whose pages may use the host's full line also through `openTrustedWindow`. Messages to
 * pages leave through `post`, which falls silent once shutdown has begun. What the main page
 * reports reaches `commands`, and a change there rebuilds the menu. When the main window closes,
 * the other windows go with it and a waiting quit is finished.
 */
import { dirname } from "node:path";
import type { Shell, ShellWindow } from "../windowing";
import { createAppProtocol } from "./app-protocol";
import { createMenu } from "./application-menu";
import { type Channel, channels } from "./channels";
import { CloseApproval } from "./close-approval";
import {
  type AdminPage,
  buildApplicationData,
  buildRendererUrl,
  type HostConfiguration,
  pageEntries,
} from "./configuration";
import { DesktopCommands } from "./desktop-commands";
import { appendDesktopLog, describeError } from "./desktop-log";
import { createFileViewerHost, type FileViewerHost } from "./file-viewer";
import { Files } from "./files";
import { createHostMessageHandler } from "./host-messages";
import { buildHostThemeData, windowBackground } from "./host-theme";
import { Lifecycle } from "./lifecycle";
import { LostPages } from "./lost-pages";
import { MainWindow, type PageWindowOptions } from "./main-window";
import { openMessageChannels } from "./message-channels";
import { MigrationWindow } from "./migration-window";
import { NativeMenus } from "./native-menus";
import type { PrivateFiles } from "./private-files";
import { RecentFiles } from "./recent-files";
import { TrustedWindows } from "./trust";
import { WindowStateFile } from "./window-state";

const documentationAddress = "https://docs.ostra.example/davenloft/";

/**
 * Options, environment and admin pages have been read before this point; the host takes the
 * results as they are.
 */
interface DesktopHostOptions {
  shell: Shell;
  configuration: HostConfiguration;
  adminPages: readonly AdminPage[];
  privateFiles: PrivateFiles;
  /** The scripts that give the pages their line to the host. */
  bridges: { page: string; fileViewer: string };
}

/** The host once it is the only instance: its windows, and what they share. */
export class DesktopHost {
  /**
   * Holds a window from its opening until its "closed" event, the log viewer included. `Lifecycle`
   * learns from it whether any window is left.
   */
  private readonly windows = new Set<ShellWindow>();
  private readonly trust: TrustedWindows;
  private readonly lifecycle: Lifecycle;
  /**
   * The callbacks in these fields reach parts that the constructor sets later. That works because
   * they look them up when called, not when created.
   */
  private readonly commands = new DesktopCommands(() => this.rebuildApplicationMenu());
  private readonly approval = new CloseApproval(
    (window, command, data) => this.sendHostMessage(window, command, data),
    (window, reason) => void this.lostPages.offerToClose(window, reason),
  );
  /**
   * Set in the constructor, although `approval` above already refers to it. The two need each
   * other: one offers to close a window, the other closes it without asking its page.
   */
  private readonly lostPages: LostPages;
  private readonly stateFile: WindowStateFile;
  private readonly recentFiles: RecentFiles;
  private readonly files: Files;
  private readonly migration: MigrationWindow;
  private readonly fileViewer: FileViewerHost;
  private readonly main: MainWindow;

  /**
   * The order matters where a part is handed over as a value: `trust` must exist before the file
   * viewer, `recentFiles` before `files`, and `migration` and `stateFile` before `main`. Parts
   * that are reached inside a callback may come later, as `main` does for most of them.
   */
  constructor(private readonly options: DesktopHostOptions) {
    const { shell, configuration, privateFiles } = options;
    const { privateFileMode } = privateFiles;
    // An arrow function held in a field, so it keeps its `this` when taken off the object. Fields
    // with an initial value are set before this body runs.
    const { sendHostMessage } = this;

    this.lostPages = new LostPages({
      messageBox: (...box) => shell.messageBox(...box),
      closeUnasked: (window) => this.approval.closeUnasked(window),
    });
    this.stateFile = new WindowStateFile(configuration.windowStateFile, privateFileMode);
    // The user sees a box if there is a main window to own it. The error is thrown again so that
    // the caller also learns that nothing was opened.
    const openExternal = async (address: string) => {
      try {
        await shell.openExternal(address);
      } catch (error) {
        const message = `The system has no program that could open ${address}`;
        if (this.main.window) this.showError(this.main.window, "Address Not Opened", message);
        throw error;
      }
    };
    this.trust = new TrustedWindows({ openExternal }, configuration.developmentPageAddress);
    this.lifecycle = new Lifecycle(
      shell,
      () => this.windows.size > 0,
      () => this.commands.clear(),
    );
    this.recentFiles = new RecentFiles(configuration.recentFilesFile, privateFileMode, () =>
      this.rebuildApplicationMenu(),
    );
    this.files = new Files({
      shell,
      recentFiles: this.recentFiles,
      sendHostMessage,
      showError: this.showError,
    });
    this.migration = new MigrationWindow({
      commandLine: configuration.commandLine,
      approval: this.approval,
      // Passed as a function, because the flag changes after construction; a plain value would
      // stay at what it was here.
      isQuitting: () => this.lifecycle.quitting,
      openWindow: async (size) => {
        const window = await this.openTrustedWindow(size);
        // Lets the migration page share the main window's line to the backend. Without a bridge
        // nothing is added. The removal is arranged in `openTrustedWindow`.
        this.main.bridge?.addWindow(window);
        return window;
      },
      load: (window) => window.load(buildRendererUrl(configuration, pageEntries.migration)),
      sendTheme: (window) =>
        sendHostMessage(window, "hostThemeChange", buildHostThemeData(shell.isDark())),
      messageBox: (owner, box) => shell.messageBox(owner, box),
    });
    this.fileViewer = createFileViewerHost({
      shell,
      privateFiles,
      isTrustedFileViewerUrl: this.trust.isTrustedFileViewerUrl,
      // Calls `openWindow` directly, so the viewer is not registered as privileged, gets the
      // narrower bridge and takes no dropped files. `load` is handed back as a function, which
      // leaves the moment of loading to the caller.
      openWindow: async (title) => {
        const size = { width: 1000, height: 700, minWidth: 500, minHeight: 300 };
        const window = await this.openWindow({ title, ...size }, options.bridges.fileViewer);
        const address = buildRendererUrl(configuration, pageEntries.fileViewer);
        return { window, load: () => window.load(address) };
      },
    });
    this.main = new MainWindow({
      shell,
      configuration,
      lifecycle: this.lifecycle,
      approval: this.approval,
      migration: this.migration,
      stateFile: this.stateFile,
      openWindow: (size) => this.openTrustedWindow(size),
      written: () => this.files.written(),
      requestDesktopCommandState: (window) => {
        // From here until the page reports its commands it counts as unable to answer, so closing
        // does not wait for it. Set before the question goes out, so that the page's report comes
        // after it and is not undone.
        this.approval.setAnswering(window, false);
        sendHostMessage(window, "getDesktopCommandState");
      },
      onOpened: () => this.rebuildApplicationMenu(),
      onClosed: () => this.onMainWindowClosed(),
    });
    // Comes last, as it hands over `files`, `migration`, `fileViewer` and others as values.
    this.openChannels();
  }

  /** Opens the main window and follows the application's events. Resolves with its page loaded. */
  async start() {
    const { shell, configuration } = this.options;
    // There is no window yet, hence undefined. The folder of the first entry goes to the shell:
    // "/data/notes/a.sql" gives "/data/notes", and an empty list gives undefined.
    const [lastFile] = this.recentFiles.getRecentFiles(undefined);
    // Before the shell starts, so that no event raised during its start goes unheard.
    this.followShell();
    await shell.start({
      userData: configuration.userDataFolder,
      hidden: configuration.hideMainWindow,
      folder: lastFile && dirname(lastFile),
      serve: createAppProtocol(configuration.pageBuildFolder),
      // Called at the exit, so it waits for the writes and the backend of that moment, not for
      // those of start-up.
      beforeExit: () => Promise.all([this.files.written(), this.main.backendEnded]),
    });
    appendDesktopLog("desktop shell ready");
    await this.main.createWindow();
    // Just the migration window is served here. One opened later gets the theme through
    // `sendTheme`.
    shell.on("appearance", () => this.migration.forwardThemeToMigrationAssistant());
  }

  /** As the menu does. Whoever is told once more while the user is asked ends at once. */
  quit() {
    const { shell } = this.options;
    // The "beforeQuit" handler sets the flag. A first call therefore goes through the shell's
    // ordinary quit, and a second one, made while a page is still being asked, ends with status 0
    // without waiting for the answer.
    if (this.lifecycle.quitting) shell.exit(0);
    else shell.quit();
  }

  private followShell() {
    const { shell } = this.options;
    shell.on("secondStart", () => this.main.showAgain());
    shell.on("allClosed", () => {
      appendDesktopLog("all windows closed");
      // Begins before the quit is requested; with no window left, there is no page to ask and no
      // menu to keep up.
      this.lifecycle.beginShutdown();
      shell.quit();
    });
    shell.on("beforeQuit", () => {
      appendDesktopLog("before quit");
      // Read by `quit` and, through `isQuitting`, by the migration window, which words its refusal
      // differently for a quit than for a closed window.
      this.lifecycle.quitting = true;
    });
    shell.on("activate", () => {
      appendDesktopLog("activate");
      if (this.main.window) {
        this.main.window.show();
        return;
      }
      // Must come before the new window: while `shuttingDown` holds, the menu would not be rebuilt
      // and the messages to the page would be dropped.
      this.lifecycle.reopen();
      void this.main.createWindow();
    });
    // Records the end of the process and does nothing else about it. The end of a page is handled
    // separately, by `logPageEvents` and `lostPages`.
    shell.on("processGone", (type, reason, code) => {
      appendDesktopLog(`process gone type=${type} reason=${reason} code=${code}`);
      process.stderr.write(`The ${type} process has ended unexpectedly (${reason}).\n`);
    });
  }

  private openChannels() {
    const { shell, configuration } = this.options;
    // Compares at the time of the call, since the main window can be closed and opened anew. While
    // there is none, the answer is false for every window.
    const isMainWindow = (window: ShellWindow) => window === this.main.window;
    openMessageChannels({
      shell,
      trust: this.trust,
      files: this.files,
      nativeMenus: new NativeMenus((window, event) =>
        this.post(window, channels.nativeMenuEvent, event),
      ),
      migration: this.migration,
      fileViewer: this.fileViewer,
      // A function for the same reason: a reopened main window may come with another bridge.
      getBridge: () => this.main.bridge,
      isMainWindow,
      handleHostMessage: createHostMessageHandler({
        files: this.files,
        commands: this.commands,
        approval: this.approval,
        migration: this.migration,
        applicationData: buildApplicationData(configuration),
        isShuttingDown: () => this.lifecycle.shuttingDown,
        isMainWindow,
        rememberTheme: (window, change) => this.stateFile.rememberTheme(window, change),
        sendHostMessage: this.sendHostMessage,
        showError: this.showError,
      }),
    });
  }

  /**
   * Returns the window with no page loaded yet. It is thus registered, and its listeners are in
   * place, before the caller loads anything into it.
   */
  private async openTrustedWindow(options: PageWindowOptions) {
    const window = await this.openWindow(options, this.options.bridges.page);
    this.trust.registerPrivilegedRendererWindow(window);
    // Looks the bridge up when the window closes; if it has gone by then, there is nothing to
    // remove.
    window.on("closed", () => this.main.bridge?.removeWindow(window));
    window.on("fileDropped", (path) => void this.files.offerDatabaseFile(window, path));
    return window;
  }

  private async openWindow(options: PageWindowOptions, bridge: string) {
    const { shell } = this.options;
    // The later entries win over fields of the same name in `options`, so a caller cannot replace
    // the navigation guards, the background or the bridge. The remembered background goes before
    // the one that fits the system's light or dark setting.
    const window = await shell.openWindow({
      ...options,
      ...this.trust.navigationGuards,
      background: this.stateFile.background ?? windowBackground(shell.isDark()),
      bridge,
    });
    this.windows.add(window);
    // Without this, `Lifecycle` would go on counting a closed window and `onMainWindowClosed`
    // would try to destroy it.
    window.on("closed", () => this.windows.delete(window));
    appendDesktopLog(`page created in "${options.title}"`);
    logPageEvents(window, options.title);
    this.lostPages.watch(window, options.title);
    return window;
  }

  /**
   * Destroying a window asks its page nothing. A window may leave the set while the loop runs;
   * iterating a Set still reaches the remaining ones. The pending quit is finished last, once the
   * others have been told to go.
   */
  private onMainWindowClosed() {
    // Forgets the report without calling `onChanged`, so no menu is built here. The next main page
    // may then report the same commands and still be taken as new.
    this.commands.clear();
    // Without the main window there is no backend, so nothing is left that the others could do.
    for (const window of this.windows) window.destroy();
    this.lifecycle.finishPendingQuit();
  }

  /**
   * Builds the whole menu anew from the present state, because a set menu does not follow later
   * changes. Runs when the commands or the recent files change and when the main window has
   * opened.
   */
  private rebuildApplicationMenu() {
    if (this.lifecycle.shuttingDown) return;
    const { shell, configuration, adminPages } = this.options;
    // The recent file entries keep this window. Opening a main window rebuilds the menu, so they
    // then point to the new one; without a window a click on them does nothing.
    const window = this.main.window;
    const menu = createMenu({
      platform: process.platform,
      commands: this.commands.states,
      adminPages,
      recentFiles: this.recentFiles.getRecentFiles(window),
      hasCommunicationDebugger: configuration.hasCommunicationDebugger,
      invoke: (id) => this.invokeDesktopCommand(id),
      openRecentFile: (path) => window && void this.files.openRecentFile(window, path),
      zoomBy: (step) => this.main.zoomBy(step),
      resetZoom: () => this.main.resetZoom(),
      openShellLog: () =>
        void this.fileViewer.openFileViewerWindow(buildApplicationData(configuration).logPath),
      openHelp: () => this.trust.openExternalUrl(documentationAddress),
    });
    shell.setMenu(menu);
  }

  /** Whichever window has the focus, the command belongs to the main page. */
  private invokeDesktopCommand(id: string) {
    // With no main window the click is dropped.
    if (this.main.window) this.sendHostMessage(this.main.window, "executeDesktopCommand", { id });
  }

  /**
   * An arrow function, as it is handed to other parts by itself. A click on "Execute" sends {
   * source: "host", command: "executeDesktopCommand", data: { id: "run.execute" } }.
   */
  private sendHostMessage = (window: ShellWindow, command: string, data?: unknown) => {
    this.post(window, channels.hostMessageToPage, { source: "host", command, data });
  };

  /**
   * Drops the message without telling the caller. Work that started earlier may finish after its
   * window has gone, so callers need not check that themselves.
   */
  private post(window: ShellWindow, channel: Channel, payload: unknown) {
    if (this.lifecycle.shuttingDown || window.destroyed) return;
    window.post(channel, payload);
  }

  private showError = (window: ShellWindow, title: string, message: string) => {
    // A destroyed window cannot own a box, so the message then appears without an owner and is not
    // lost.
    const owner = window.destroyed ? undefined : window;
    // Nobody waits for the box. The `catch` is needed because a failure would otherwise be an
    // unhandled rejection.
    this.options.shell.messageBox(owner, { kind: "error", title, message }).catch((error) => {
      appendDesktopLog(`failed to show "${title}": ${describeError(error)}`);
    });
  };
}

/**
 * `name` is the title the window was opened with. It stays in the log lines even when the title
 * changes later, as it does during a migration.
 */
function logPageEvents(window: ShellWindow, name: string) {
  const log = (text: string) => appendDesktopLog(`${name}: ${text}`);
  window.on("loaded", () => log("page loaded"));
  window.on("loadFailed", (code, text, url) => log(`page load failed ${code} ${text} ${url}`));
  // Goes to the error stream as well as to the log, so that it can be seen when the host was
  // started from a terminal.
  window.on("pageGone", (reason, code, url) => {
    log(`page process gone reason=${reason} code=${code} address=${url}`);
    process.stderr.write(`The page of "${name}" has ended unexpectedly (${reason}).\n`);
  });
  window.on("console", (level, source, line, text) =>
    log(`console ${level} ${source}:${line} ${text}`),
  );
}
