import type { HostMessage, MigrationStartAnswer } from "../protocol/host-messages";
import type { NativeMenuEvent } from "../protocol/native-menus";
import { nextTask } from "../protocol/next-task";
import type { BackendBridge, HostBridge, OpenedFile, SentFile } from "../protocol/page-bridges";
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
  setMessageHandler: singleHandler<HostMessage>(channels.hostMessageToPage, withFiles),
  showNativeMenu: async (request) => {
    await port.request(channels.showNativeMenu, request);
  },
  closeNativeMenu: async (requestId) => {
    await port.request(channels.closeNativeMenu, requestId);
  },
  setNativeMenuHandler: singleHandler<NativeMenuEvent>(channels.nativeMenuEvent),
  canStartMigrationAssistant: () =>
    port.request(channels.canStartMigrationAssistant) as Promise<MigrationStartAnswer>,
  openFiles: async (request) => {
    const files = (await port.request(channels.openFiles, request)) as SentFile[];
    return Promise.all(files.map(withBytes));
  },
  saveFile: (request) => port.request(channels.saveFile, request) as Promise<string | undefined>,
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
function singleHandler<Value>(
  channel: Channel,
  convert: (value: Value) => Value | Promise<Value> = (value) => value,
) {
  let early: Value[] | undefined = [];
  let handler: ((value: Value) => void) | undefined;
  const take = (value: Value) => {
    if (handler) handler(value);
    else early?.push(value);
  };
  port.on(channel, (payload) => {
    const value = convert(payload as Value);
    if (value instanceof Promise) value.then(take, console.error);
    else take(value);
  });
  return (next: (value: Value) => void) => {
    handler = next;
    const waiting = early ?? [];
    early = undefined;
    for (const value of waiting) next(value);
  };
}

function withFiles(message: HostMessage): HostMessage | Promise<HostMessage> {
  if (message.command !== "selectFile") return message;
  const data = message.data as { file: SentFile[] };
  const withContents = (file: OpenedFile[]) => ({ ...message, data: { ...data, file } });
  const files = data.file.map(withBytes);
  // What need not be unpacked keeps its place among the messages.
  return data.file.some(({ isPacked }) => isPacked)
    ? Promise.all(files).then(withContents)
    : withContents(files as OpenedFile[]);
}

/** File contents travel as Base64, large ones packed, and reach the page as bytes. */
function withBytes({ content, isPacked, ...file }: SentFile): OpenedFile | Promise<OpenedFile> {
  if (!isPacked) return { ...file, content: bytesOf(content) };
  return unpack(content).then((content) => ({ ...file, content }));
}

/** Part by part: all of a dump at once would hold up the page for seconds. */
async function unpack(base64: string): Promise<Uint8Array<ArrayBuffer>> {
  const { readable, writable } = new DecompressionStream("gzip");
  const bytes = new Response(readable).arrayBuffer();
  const writer = writable.getWriter();
  for (let start = 0; start < base64.length; start += packedPart) {
    await writer.write(bytesOf(base64.slice(start, start + packedPart)));
    await nextTask();
  }
  await writer.close();
  return new Uint8Array(await bytes);
}

/** Of whole groups of Base64. They can hold a hundred times as many bytes. */
const packedPart = 64 * 1024;

function bytesOf(base64: string) {
  const characters = atob(base64);
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < bytes.length; ++index) bytes[index] = characters.charCodeAt(index);
  return bytes;
}
