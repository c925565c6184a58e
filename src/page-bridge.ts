import type { HostMessage, MigrationStartAnswer } from "../protocol/host-messages";
import type { NativeMenuEvent } from "../protocol/native-menus";
import type { BackendBridge, HostBridge, OpenedFile } from "../protocol/page-bridges";
import type { BridgePort } from "../windowing";
import { type Channel, channels } from "./channels";

// Runs in the main and the migration page before their own scripts.

/** The page's line to the host, given by the window. */
declare const port: BridgePort;

/** The host takes a disconnect only from the document that connected last. */
const documentId = `${performance.timeOrigin}-${Math.random()}`;

const hostBridge: HostBridge = {
  desktopShellVersion: port.version,
  postMessage: (message) => port.post(channels.hostMessageFromPage, message),
  setMessageHandler: singleHandler<HostMessage>(channels.hostMessageToPage),
  showNativeMenu: async (request) => {
    await port.request(channels.showNativeMenu, request);
  },
  closeNativeMenu: async (requestId) => {
    await port.request(channels.closeNativeMenu, requestId);
  },
  setNativeMenuHandler: singleHandler<NativeMenuEvent>(channels.nativeMenuEvent),
  canStartMigrationAssistant: () =>
    port.request(channels.canStartMigrationAssistant) as Promise<MigrationStartAnswer>,
  openFiles: (request) => port.request(channels.openFiles, request) as Promise<OpenedFile[]>,
  saveFile: (request) => port.request(channels.saveFile, request) as Promise<string | undefined>,
  filesAreWritten: async () => {
    // Only on the same channel does it come behind the texts that are to be saved.
    await port.request(channels.hostMessageFromPage, { source: "app", command: "filesAreWritten" });
  },
};

const backendBridge: BackendBridge = {
  connect: () => port.request(channels.backendConnect, documentId) as Promise<string[] | undefined>,
  disconnect: async () => {
    await port.request(channels.backendDisconnect, documentId);
  },
  send: (payload) => port.post(channels.backendSend, payload),
  onMessage: (listener) => port.on(channels.backendMessage, (line) => listener(line as string)),
  onClose: (listener) => port.on(channels.backendClose, () => listener()),
  onError: (listener) => port.on(channels.backendError, (text) => listener(text as string)),
};

for (const [name, value] of Object.entries({ hostBridge, backendBridge })) {
  Object.defineProperty(globalThis, name, { value: Object.freeze(value), enumerable: true });
}

/** Takes one handler at a time, and keeps what arrives before the first. */
function singleHandler<Value>(channel: Channel) {
  let early: Value[] | undefined = [];
  let handler: ((value: Value) => void) | undefined;
  port.on(channel, (payload) => {
    const value = payload as Value;
    if (handler) handler(value);
    else early?.push(value);
  });
  return (next: (value: Value) => void) => {
    handler = next;
    const waiting = early ?? [];
    early = undefined;
    for (const value of waiting) next(value);
  };
}
