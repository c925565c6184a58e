import type { HostCommand, HostMessage } from "../protocol/host-messages";
import type { ShellWindow } from "../windowing";
import type { CloseApproval } from "./close-approval";
import type { DesktopCommands } from "./desktop-commands";
import { appendDesktopLog, describeError, messageForUser } from "./desktop-log";
import type { Files } from "./files";
import type { MigrationWindow } from "./migration-window";

interface HostMessagesOptions {
  files: Files;
  commands: DesktopCommands;
  approval: CloseApproval;
  migration: MigrationWindow;
  applicationData: object;
  isShuttingDown(): boolean;
  isMainWindow(window: ShellWindow): boolean;
  rememberTheme(window: ShellWindow, change: unknown): void;
  sendHostMessage(window: ShellWindow, command: string, data?: unknown): void;
  showError(window: ShellWindow, title: string, message: string): void;
}

type Handler = (window: ShellWindow, data: unknown) => unknown;

/** Does what the pages ask for. */
export function createHostMessageHandler(options: HostMessagesOptions) {
  const { files, commands, approval, migration, sendHostMessage } = options;

  const handlers: Record<HostCommand, Handler> = {
    getCommandLineArguments: (window) => {
      const map = migration.getCommandLineArgumentsForWindow(window);
      sendHostMessage(window, "setCommandLineArguments", JSON.stringify(map));
    },
    getApplicationData: (window) =>
      sendHostMessage(window, "setApplicationData", JSON.stringify(options.applicationData)),
    closeInstance: (window) => window.close(),
    showPreferences: (window) => sendHostMessage(window, "showPreferences"),
    showOpenDialog: (window, data) => files.showOpenDialog(window, data, false),
    showOpenDialogWithRead: (window, data) => files.showOpenDialog(window, data, true),
    showSaveDialog: (window, data) => files.showSaveDialog(window, data),
    saveFile: (window, data) => files.saveFile(window, data),
    editorSaveNotebook: (window, data) => files.saveNotebook(window, data),
    editorSaveScript: (window, data) => files.saveScript(window, data),
    filesAreWritten: () => files.written(),
    desktopCommandStateChanged: (window, data) => {
      if (!options.isMainWindow(window)) return;
      commands.report(data);
      // The part of the page that reports this command also answers for unsaved documents.
      approval.setAnswering(window, commands.states.has("file.open"));
    },
    desktopWindowCloseResponse: (window, data) => approval.resolveWindowCloseApproval(window, data),
    // The windows here have no edited mark to set; the page itself marks its unsaved tabs.
    desktopWindowDirtyStateChanged: (window, data) => {
      if (Object(data).dirty === true) approval.setAnswering(window, true);
    },
    startMigrationAssistant: (window, data) => migration.openMigrationAssistantWindow(data, window),
    migrationAssistantMounted: (window) => {
      if (migration.window === window) approval.setAnswering(window, true);
      migration.forwardThemeToMigrationAssistant();
    },
    themeChanged: (window, data) => {
      if (options.isMainWindow(window)) options.rememberTheme(window, data);
    },
    migrationStarted: (window) => migration.migrationStarted(window),
    migrationStopped: (window) => migration.migrationStopped(window),
  };

  return async (window: ShellWindow, message: HostMessage | undefined) => {
    const { command, data } = message ?? {};
    if (options.isShuttingDown() || !command || !Object.hasOwn(handlers, command)) return;
    try {
      await handlers[command as HostCommand](window, data);
    } catch (error) {
      appendDesktopLog(`${command} failed: ${describeError(error)}`);
      // Nobody but the user can do something about a text that is not saved.
      if (saves.includes(command)) options.showError(window, "Save Failed", messageForUser(error));
    }
  };
}

const saves = ["saveFile", "editorSaveNotebook", "editorSaveScript"];
