import type { HostMessage, MigrationStartAnswer } from "../protocol/host-messages";
import type { NativeMenuRequest } from "../protocol/native-menus";
import type { Shell, ShellWindow } from "../windowing";
import type { DesktopBackendBridge } from "./backend-bridge";
import { type Channel, channels } from "./channels";
import { appendDesktopLog, describeError, messageForUser } from "./desktop-log";
import type { FileViewerHost } from "./file-viewer";
import type { Files } from "./files";
import type { MigrationWindow } from "./migration-window";
import type { NativeMenus } from "./native-menus";
import type { TrustedWindows } from "./trust";

interface MessageChannelsOptions {
  shell: Pick<Shell, "handle">;
  trust: TrustedWindows;
  files: Files;
  nativeMenus: NativeMenus;
  migration: MigrationWindow;
  fileViewer: FileViewerHost;
  getBridge(): DesktopBackendBridge | undefined;
  isMainWindow(window: ShellWindow): boolean;
  handleHostMessage(window: ShellWindow, message: HostMessage | undefined): Promise<void>;
}

/** Opens the channels on which pages reach the host. */
export function openMessageChannels(options: MessageChannelsOptions) {
  const { shell, trust, files, nativeMenus, migration, fileViewer, getBridge } = options;

  /** Serves trusted pages only; `refusal` is what others get. */
  const serve = (
    channel: Channel,
    handler: (window: ShellWindow, payload: unknown) => unknown,
    refusal?: unknown,
  ) =>
    shell.handle(channel, (sender, payload) => {
      const window = trust.getTrustedMessageWindow(sender, channel);
      return window ? handler(window, payload) : refusal;
    });

  serve(channels.hostMessageFromPage, (window, message) =>
    options.handleHostMessage(window, message as HostMessage),
  );

  serve(channels.showNativeMenu, (window, request) =>
    nativeMenus.showNativeMenu(window, request as NativeMenuRequest),
  );
  serve(channels.closeNativeMenu, (window, id) => nativeMenus.closeNativeMenu(window, id));

  serve(channels.canStartMigrationAssistant, () => migration.getMigrationAssistantStartStatus(), {
    allowed: false,
    message: "Cannot start Migration Assistant from this window.",
  } satisfies MigrationStartAnswer);

  /** What went wrong is shown by the page that waits for it. */
  const asked = (work: Promise<unknown>) =>
    work.catch((error) => {
      appendDesktopLog(`a file dialog failed: ${describeError(error)}`);
      throw new Error(messageForUser(error));
    });
  serve(channels.openFiles, (window, request) => asked(files.openFiles(window, request)));
  serve(channels.saveFile, (window, request) => asked(files.saveFile(window, request)));

  // The viewer's windows are not privileged: it decides by itself whom it serves.
  shell.handle(channels.fileViewerRead, (sender, request) => fileViewer.read(sender, request));
  shell.handle(channels.fileViewerBrowse, (sender) => fileViewer.browse(sender));

  // On a reload the old document's farewell can come after the new one has connected, or never.
  const connectedDocuments = new WeakMap<ShellWindow, unknown>();
  serve(channels.backendConnect, (window, document) => {
    const bridge = getBridge();
    const isReload = connectedDocuments.has(window) && connectedDocuments.get(window) !== document;
    connectedDocuments.set(window, document);
    // The old backend would go on holding the old document's sessions, transactions and locks.
    if (isReload && options.isMainWindow(window)) void bridge?.disconnect();
    bridge?.addWindow(window);
    return bridge?.connect().catch(reportStartFailure);
  });
  serve(channels.backendDisconnect, (window, document) => {
    if (connectedDocuments.get(window) !== document) return undefined;
    if (options.isMainWindow(window)) return getBridge()?.disconnect();
    return getBridge()?.removeWindow(window);
  });
  serve(channels.backendSend, (window, payload) => {
    try {
      getBridge()?.send(String(payload), window);
    } catch (error) {
      // Nobody waits for an answer.
      appendDesktopLog(`escaped exception: ${describeError(error)}`);
    }
  });
}

/** The page shows it too, but a page that is not built yet or hangs cannot. */
function reportStartFailure(error: Error): never {
  process.stderr.write(`${error.message}\n`);
  throw error;
}
