import type { MigrationStartAnswer } from "../protocol/host-messages";
import type { MessageBox, ShellWindow, WindowOptions } from "../windowing";
import type { CloseApproval } from "./close-approval";
import type { CommandLineArguments } from "./command-line";

const title = "Ostra Cloud Migration Assistant";

interface MigrationWindowOptions {
  commandLine: CommandLineArguments;
  approval: CloseApproval;
  isQuitting(): boolean;
  openWindow(options: MigrationWindowSize): Promise<ShellWindow>;
  load(window: ShellWindow): Promise<void>;
  sendTheme(window: ShellWindow): void;
  messageBox(owner: ShellWindow, box: MessageBox): Promise<unknown>;
}

type MigrationWindowSize = Pick<
  WindowOptions,
  "title" | "lockTitle" | "width" | "height" | "minWidth" | "minHeight"
>;

/** The one window of the migration assistant, and the lock that holds while a migration runs. */
export class MigrationWindow {
  private opened?: ShellWindow;
  private running?: ShellWindow;
  private opening = false;
  /** Its close has been decided with that of the main window. */
  private isLeaving = false;
  private readonly showingBox = new WeakSet<ShellWindow>();
  private readonly argumentsOfWindow = new WeakMap<ShellWindow, CommandLineArguments>();

  constructor(private readonly options: MigrationWindowOptions) {}

  get window() {
    return this.opened?.destroyed === false ? this.opened : undefined;
  }

  get runningMigrationWindow() {
    return this.running?.destroyed === false ? this.running : undefined;
  }

  getCommandLineArgumentsForWindow(window: ShellWindow) {
    return this.argumentsOfWindow.get(window) ?? this.options.commandLine;
  }

  getMigrationAssistantStartStatus(): MigrationStartAnswer {
    if (this.runningMigrationWindow) {
      return {
        allowed: false,
        message: "A migration is currently running. Stop it before starting another migration.",
      };
    }
    if (this.window || this.opening) {
      return {
        allowed: false,
        message: "Migration Assistant is already open. Close it before starting another migration.",
      };
    }
    return { allowed: true };
  }

  async openMigrationAssistantWindow(details: unknown, requester: ShellWindow) {
    if (this.runningMigrationWindow) {
      const detail = "Stop the migration before starting another one.";
      this.showMigrationRunningMessage(requester, detail);
      return;
    }
    if (!this.getMigrationAssistantStartStatus().allowed) {
      this.showMigrationAssistantAlreadyOpenMessage(requester);
      return;
    }
    const { options } = this;
    this.opening = true;
    let window: ShellWindow;
    try {
      window = await this.options.openWindow({
        title,
        lockTitle: true,
        width: 1200,
        height: 860,
        minWidth: 900,
        minHeight: 700,
      });
    } finally {
      this.opening = false;
    }
    this.opened = window;
    // The source holds a password: it stays in memory and reaches this window's page alone.
    this.argumentsOfWindow.set(window, {
      ...this.options.commandLine,
      subApp: "migration",
      migrate: Buffer.from(JSON.stringify(buildMigrationSourceArguments(details))).toString(
        "base64",
      ),
    });
    this.options.approval.guard(window, {
      name: "migration assistant window",
      // A quit asks the main window first. When the user cancels it there, changes go on following.
      isBlocked: () =>
        this.preventCloseWhileMigrationRuns(window) || (options.isQuitting() && !this.isLeaving),
    });
    window.on("loaded", () => this.options.sendTheme(window));
    window.on("closed", () => {
      this.argumentsOfWindow.delete(window);
      if (this.running === window) this.running = undefined;
      if (this.opened === window) this.opened = undefined;
    });
    await this.options.load(window);
  }

  /** Ends the assistant as its user does: the page waits for the last changes. False when it stays. */
  async close(): Promise<boolean> {
    const { window } = this;
    if (!window) return true;
    if (this.preventCloseWhileMigrationRuns(window)) return false;
    const closed = new Promise<void>((resolve) => window.on("closed", resolve));
    this.isLeaving = true;
    window.focus();
    window.close();
    await closed;
    this.isLeaving = false;
    return true;
  }

  migrationStarted(window: ShellWindow) {
    this.running = window;
    window.setTitle(`${title} - Running`);
  }

  migrationStopped(window: ShellWindow) {
    if (this.running === window) this.running = undefined;
    window.setTitle(title);
  }

  forwardThemeToMigrationAssistant() {
    if (this.window) this.options.sendTheme(this.window);
  }

  showMigrationRunningMessage(window: ShellWindow, detail: string) {
    this.showWarning(this.runningMigrationWindow, window, {
      kind: "warning",
      title: "Migration Running",
      message: "A migration is currently running.",
      detail,
      buttons: ["OK"],
    });
  }

  private showMigrationAssistantAlreadyOpenMessage(window: ShellWindow) {
    this.showWarning(this.window, window, {
      kind: "warning",
      title: "Migration Assistant Open",
      message: "The Migration Assistant is already open.",
      detail: "Close the current Migration Assistant window before starting another migration.",
      buttons: ["OK"],
    });
  }

  private preventCloseWhileMigrationRuns(window: ShellWindow) {
    if (this.runningMigrationWindow !== window) return false;
    this.showMigrationRunningMessage(window, "Stop the migration before closing this window.");
    return true;
  }

  /** Brings the migration to the front and explains there; one box a window at a time. */
  private async showWarning(front: ShellWindow | undefined, asker: ShellWindow, box: MessageBox) {
    front?.show();
    front?.focus();
    const owner = front ?? asker;
    if (owner.destroyed || this.showingBox.has(owner)) return;
    this.showingBox.add(owner);
    try {
      await this.options.messageBox(owner, box);
    } finally {
      this.showingBox.delete(owner);
    }
  }
}

/** The migration's source as its page reads it, from the connection the user chose. */
export function buildMigrationSourceArguments(details: unknown) {
  const { caption, id, options, password } = Object(details);
  const { user, host, socket, port } = Object(options);
  return {
    name: caption ?? "",
    user: user ?? "",
    host: host ?? socket ?? "",
    port: String(port ?? "3306"),
    id: String(id ?? ""),
    ...(typeof password === "string" ? { password } : {}),
  };
}
