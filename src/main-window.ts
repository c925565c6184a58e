import { existsSync } from "node:fs";
import type { Shell, ShellWindow, WindowOptions } from "../windowing";
import { DesktopBackendBridge } from "./backend-bridge";
import type { CloseApproval } from "./close-approval";
import { appName, buildRendererUrl, type HostConfiguration, pageEntries } from "./configuration";
import { appendDesktopLog } from "./desktop-log";
import type { Lifecycle } from "./lifecycle";
import type { MigrationWindow } from "./migration-window";
import { clampZoomFactor, intersectsAnyDisplay, type WindowStateFile } from "./window-state";

/** What each window says of itself; the rest is the same for all. */
export type PageWindowOptions = Omit<
  WindowOptions,
  "bridge" | "background" | "onNewWindow" | "allowNavigation"
>;

interface MainWindowOptions {
  shell: Shell;
  configuration: HostConfiguration;
  lifecycle: Lifecycle;
  approval: CloseApproval;
  migration: MigrationWindow;
  stateFile: WindowStateFile;
  openWindow(options: PageWindowOptions): Promise<ShellWindow>;
  /** Resolves when no file is being written any more. */
  written(): Promise<void>;
  requestDesktopCommandState(window: ShellWindow): void;
  onOpened(): void;
  onClosed(): void;
}

const minimum = { minWidth: 1100, minHeight: 760 };

/** The window with the whole client page in it, and the backend that lives as long as it does. */
export class MainWindow {
  window?: ShellWindow;
  bridge?: DesktopBackendBridge;
  /** Settles when the backend of the last window has ended. */
  backendEnded?: Promise<void>;

  constructor(private readonly options: MainWindowOptions) {}

  async createWindow() {
    const { shell, configuration, stateFile, approval, lifecycle, migration } = this.options;
    const { developmentPageAddress, pageBuildFolder } = configuration;
    const address = buildRendererUrl(configuration, pageEntries.main);
    if (developmentPageAddress) {
      appendDesktopLog(`using renderer dev server ${address}`);
    } else if (!existsSync(pageBuildFolder)) {
      await this.refuseWithoutPage(pageBuildFolder);
      return;
    }

    const state = stateFile.readWindowState();
    const isOnDisplay = intersectsAnyDisplay(state, shell.workAreas());
    const window = await this.options.openWindow({
      ...minimum,
      title: appName,
      menuBar: true,
      width: state.width,
      height: state.height,
      x: isOnDisplay ? state.x : undefined,
      y: isOnDisplay ? state.y : undefined,
      maximized: state.isMaximized,
    });
    this.window = window;
    window.setZoom(state.zoomFactor);
    this.bridge = new DesktopBackendBridge(window, configuration);

    window.on("loaded", () => this.options.requestDesktopCommandState(window));
    window.on("changed", () => stateFile.scheduleWindowStatePersist(window));
    window.on("close", () => stateFile.persistWindowState(window));
    approval.guard(window, {
      name: "main window",
      isBlocked: () => {
        if (!migration.runningMigrationWindow) return false;
        lifecycle.quitting = false;
        const detail = `Stop the migration before closing ${appName}.`;
        migration.showMigrationRunningMessage(window, detail);
        return true;
      },
      // What is written by then is no unsaved document any more.
      beforeAsking: () => this.options.written(),
      beforeClosing: () => migration.close(),
      onApproved: () => lifecycle.beginShutdown(),
      onRefused: () => {
        lifecycle.quitting = false;
      },
    });
    window.on("closed", () => this.onClosed());

    this.options.onOpened();
    await window.load(address);
    appendDesktopLog("main window load resolved");
  }

  /** Brings the window to the front for a user who starts the application again. */
  showAgain() {
    const { window } = this;
    if (!window) return;
    if (window.state() === "minimized") window.restore();
    window.show();
    window.focus();
  }

  zoomBy(step: number) {
    const { window } = this;
    if (!window) return;
    // Steps of a tenth add up to 1.3000000000000003 otherwise.
    this.setZoom(window, Math.round((window.zoom() + step) * 100) / 100);
  }

  resetZoom() {
    if (this.window) this.setZoom(this.window, 1);
  }

  private setZoom(window: ShellWindow, factor: number) {
    window.setZoom(clampZoomFactor(factor));
    this.options.stateFile.scheduleWindowStatePersist(window);
  }

  private onClosed() {
    appendDesktopLog("main window closed");
    this.options.stateFile.cancelScheduled();
    this.backendEnded = this.bridge?.disconnect();
    this.bridge = undefined;
    this.window = undefined;
    this.options.onClosed();
  }

  private async refuseWithoutPage(folder: string) {
    appendDesktopLog(`frontend build missing at ${folder}`);
    const message = `The built page assets are expected in ${folder}. Build them first.`;
    process.stderr.write(`${message}\n`);
    // Nobody would see and answer a box of a hidden start.
    if (!this.options.configuration.hideMainWindow) {
      const title = "Frontend Build Missing";
      await this.options.shell.messageBox(undefined, { kind: "error", title, message });
    }
    this.options.shell.quit();
  }
}
