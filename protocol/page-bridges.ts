import type { HostMessage, MigrationStartAnswer } from "./host-messages";
import type { NativeMenuEvent, NativeMenuRequest } from "./native-menus";

/** The page's line to the host. Its presence tells that the page runs in the desktop host. */
export interface HostBridge {
  readonly desktopShellVersion: string;
  postMessage(message: HostMessage): void;
  setMessageHandler(handler: (message: HostMessage) => void): void;
  showNativeMenu(request: NativeMenuRequest): Promise<void>;
  closeNativeMenu(requestId: string): Promise<void>;
  setNativeMenuHandler(handler: (event: NativeMenuEvent) => void): void;
  canStartMigrationAssistant(): Promise<MigrationStartAnswer>;
  /** Lets the user choose files and reads them. An empty list: cancelled. */
  openFiles(request: OpenFilesRequest): Promise<OpenedFile[]>;
  /** Lets the user choose where to, and writes. Resolves with the path, or with nothing when cancelled. */
  saveFile(request: SaveFileRequest): Promise<string | undefined>;
  /** Resolves when nothing is being written any more. The page has heard of all that was. */
  filesAreWritten(): Promise<void>;
}

interface FileRequest {
  title?: string;
  /** The name or path that the dialog begins with. */
  default?: string;
  /** File extensions without the dot, by the name of their kind. */
  filters?: Record<string, string[]>;
}

export interface OpenFilesRequest extends FileRequest {
  openLabel?: string;
  canSelectMany?: boolean;
}

export interface SaveFileRequest extends FileRequest {
  saveLabel?: string;
  content: string;
  encoding: "utf8" | "base64";
}

export interface OpenedFile {
  path: string;
  content: Uint8Array<ArrayBuffer>;
  /** Comes back with the text when it is saved: others may have written to the file since. */
  fingerprint?: string;
}

/** The page's line to the backend: one JSON text a message, both ways. */
export interface BackendBridge {
  /** Resolves with the lines the backend printed before it was ready, or with nothing when refused. */
  connect(): Promise<string[] | undefined>;
  disconnect(): Promise<void>;
  send(payload: string): void;
  /** The three subscriptions return a function that ends them. */
  onMessage(listener: (line: string) => void): () => void;
  onClose(listener: () => void): () => void;
  onError(listener: (message: string) => void): () => void;
}

/** What the file viewer's page asks of the host. */
export interface FileViewerBridge {
  read(request: FileViewerReadRequest): Promise<FileViewerContent>;
  browse(): Promise<unknown>;
}

export interface FileViewerReadRequest {
  maxBytes?: number;
  offset?: number;
  readMode?: string;
}

export interface FileViewerContent {
  content?: string;
  size?: number;
  offset?: number;
  fileName?: string;
  error?: string;
}

declare global {
  interface Window {
    readonly hostBridge?: HostBridge;
    readonly backendBridge?: BackendBridge;
    readonly fileViewer?: FileViewerBridge;
  }
}
