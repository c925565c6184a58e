import type { HostMessage } from "../protocol/host-messages";
import type { ShellWindow } from "../windowing";
import type { CloseApproval } from "./close-approval";
import type { DesktopCommands } from "./desktop-commands";
import { appendDesktopLog, describeError, messageForUser } from "./desktop-log";
import type { Files } from "./files";
import type { MigrationWindows } from "./migration-window";

interface HostMessagesOptions {
  files: Files;
  commands: DesktopCommands;
  approval: CloseApproval;
  migration: MigrationWindows;
  applicationData: object;
  isShuttingDown(): boolean;
  isMainWindow(window: ShellWindow): boolean;
  rememberTheme(window: ShellWindow, change: unknown): void;
  sendHostMessage(window: ShellWindow, command: string, data?: unknown): void;
  showError(window: ShellWindow, title: string, message: string): void;
}

type Handler = (window: ShellWindow, data: unknown) => void;

/** Does what the pages ask for. Commands without an entry are meant for other hosts of the page. */
export function createHostMessageHandler(options: HostMessagesOptions) {
  const { files, commands, approval, migration, sendHostMessage } = options;

  /** Dialogs and saves take their time; their failures end here, those of a save on the screen. */
  const run = (
    name: string,
    work: (window: ShellWindow, data: unknown) => Promise<unknown>,
    errorTitle?: string,
  ): [string, Handler] => [
    name,
    (window, data) => {
      work(window, data).catch((error) => {
        appendDesktopLog(`${name} failed: ${describeError(error)}`);
        if (errorTitle) options.showError(window, errorTitle, messageForUser(error));
      });
    },
  ];

  const handlers = new Map<unknown, Handler>([
    [
      "getCommandLineArguments",
      (window) => {
        const map = migration.getCommandLineArgumentsForWindow(window);
        sendHostMessage(window, "setCommandLineArguments", JSON.stringify(map));
      },
    ],
    [
      "getApplicationData",
      (window) =>
        sendHostMessage(window, "setApplicationData", JSON.stringify(options.applicationData)),
    ],
    ["closeInstance", (window) => window.close()],
    ["showPreferences", (window) => sendHostMessage(window, "showPreferences")],
    run("showOpenDialog", (window, data) => files.showOpenDialog(window, data, false)),
    run("showOpenDialogWithRead", (window, data) => files.showOpenDialog(window, data, true)),
    run("showSaveDialog", (window, data) => files.showSaveDialog(window, data)),
    run("saveFile", (window, data) => files.saveFile(window, data), "Save Failed"),
    run("editorSaveNotebook", (window, data) => files.saveNotebook(window, data), "Save Failed"),
    run("editorSaveScript", (window, data) => files.saveScript(window, data), "Save Failed"),
    [
      "desktopCommandStateChanged",
      (window, data) => {
        if (!options.isMainWindow(window)) return;
        commands.report(data);
        // The part of the page that reports this command also answers for unsaved documents.
        approval.setAnswering(window, commands.states.has("file.open"));
      },
    ],
    [
      "desktopWindowCloseResponse",
      (window, data) => approval.resolveWindowCloseApproval(window, data),
    ],
    [
      // The windows here have no edited mark to set; the page itself marks its unsaved tabs.
      "desktopWindowDirtyStateChanged",
      (window, data) => {
        if (Object(data).dirty === true) approval.setAnswering(window, true);
      },
    ],
    run("startMigrationAssistant", (window, data) =>
      migration.openMigrationAssistantWindow(data, window),
    ),
    [
      "migrationAssistantMounted",
      (window) => {
        if (migration.window === window) approval.setAnswering(window, true);
        migration.forwardThemeToMigrationAssistant();
      },
    ],
    [
      "themeChanged",
      (window, data) => {
        if (options.isMainWindow(window)) options.rememberTheme(window, data);
      },
    ],
    ["migrationStarted", (window) => migration.migrationStarted(window)],
    ["migrationStopped", (window) => migration.migrationStopped(window)],
  ]);

  return (window: ShellWindow, message: HostMessage | undefined) => {
    if (options.isShuttingDown()) return;
    handlers.get(message?.command)?.(window, message?.data);
  };
}
