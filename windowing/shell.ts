/** The desktop shell as the host sees it: windows, menus, dialogs and message channels. */
export interface Shell {
  /** The version of the browser below; empty before the start. */
  readonly version: string;
  /** False: another instance holds the folder and has been told of this start. */
  claimInstance(userData: string): Promise<boolean>;
  /** Rejects with a sentence for the user when there is no browser or it does not answer. */
  start(options: ShellStart): Promise<void>;
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  /** The result answers a request and is dropped for a one-way message. */
  handle(channel: string, handler: (sender: Sender, payload: unknown) => unknown): void;
  setMenu(items: MenuItem[]): void;
  /** An empty list: cancelled. */
  openDialog(owner: ShellWindow, dialog: FileDialog): Promise<string[]>;
  saveDialog(owner: ShellWindow, dialog: FileDialog): Promise<string | undefined>;
  /**
   * The index of the pressed button; the first one stands for Escape too. `apart` draws the box in a
   * window of its own, as for an owner whose page may hang, and `signal` takes it back.
   */
  messageBox(
    owner: ShellWindow | undefined,
    box: MessageBox,
    options?: { apart?: boolean; signal?: AbortSignal },
  ): Promise<number>;
  openExternal(url: string): Promise<void>;
  isDark(): boolean;
  workAreas(): Rect[];
  /** Asks every window to close. The process ends once all have; it goes on when one refuses. */
  quit(): void;
  /** Ends the browser and this process unasked. */
  exit(status: number): void;
  on(
    event: "secondStart" | "allClosed" | "beforeQuit" | "activate" | "appearance",
    listener: () => void,
  ): void;
  on(event: "processGone", listener: (type: string, reason: string, code: number) => void): void;
}

export interface ShellStart {
  userData: string;
  hidden: boolean;
  /** Where the file dialogs begin until a file is chosen there; the user's home folder without it. */
  folder?: string;
  serve(url: URL): Promise<ServedFile>;
  /** Called when all windows are gone; the process ends after it. */
  beforeExit?(): Promise<unknown> | undefined;
}

/** What the app answers for one of its own addresses. Header names are in lower case. */
export interface ServedFile {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array;
}

export interface ShellWindow {
  readonly destroyed: boolean;
  /** Resolves when the page stands or has failed, which "loadFailed" tells. */
  load(url: string): Promise<void>;
  /** Loads the last address again, also after the page has gone. */
  reload(): Promise<void>;
  /**
   * Sends a notification to the page: ordered, any length. A `Buffer` is a text in UTF-8 that goes to
   * the page as it is, without being read on the way.
   */
  post(channel: string, payload?: unknown): void;
  /** How much of what was posted still waits, and for how many ms the page has taken nothing of it. */
  backlog(): { length: number; idle: number };
  /** Asks: runs the "close" listener. */
  close(): void;
  /** Closes unasked. */
  destroy(): void;
  show(): void;
  focus(): void;
  restore(): void;
  setTitle(title: string): void;
  bounds(): Rect;
  /** The page's own area, menu bar included. */
  contentBounds(): Rect;
  /** The bounds when last neither maximised nor full screen. */
  normalBounds(): Rect;
  state(): "normal" | "minimized" | "maximized" | "fullscreen";
  zoom(): number;
  setZoom(factor: number): void;
  /**
   * Opens a popup menu. The point counts from the corner of the content, in pixels of the screen: a
   * point of the page times its zoom. Without one the menu opens at the pointer.
   */
  popup(
    items: MenuItem[],
    at?: { x: number; y: number; item?: number },
    closed?: () => void,
  ): { close(): void };
  on(event: "close", listener: (stop: () => void) => void): void;
  /**
   * "changed" tells of bounds, state and zoom. "hangs" comes again and again while the page is busy
   * without end, until it "answers".
   */
  on(event: "closed" | "changed" | "loaded" | "hangs" | "answers", listener: () => void): void;
  /** The user has dropped a file where the page takes it as a link. */
  on(event: "fileDropped", listener: (path: string) => void): void;
  on(event: "loadFailed", listener: (code: number, text: string, url: string) => void): void;
  on(event: "pageGone", listener: (reason: string, code: number, url: string) => void): void;
  on(
    event: "console",
    listener: (level: string, source: string, line: number, text: string) => void,
  ): void;
}

export interface WindowOptions {
  title: string;
  /** The page cannot change the title. */
  lockTitle?: boolean;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  x?: number;
  y?: number;
  maximized?: boolean;
  /** Shows the application menu; a window without it has no menu keys either. */
  menuBar?: boolean;
  /** As "#rrggbb". The page finds it as `--window-background` until it has colours of its own. */
  background: string;
  /** Runs in the page before its own scripts and finds a `BridgePort` as `port`. */
  bridge: string;
  /** New windows are always refused; the address is handed over. */
  onNewWindow(url: string): void;
  /** Asked for the main frame only. */
  allowNavigation(url: string, redirect: boolean): boolean;
}

export interface Sender {
  window: ShellWindow;
  frameUrl: string;
  mainFrame: boolean;
}

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface MenuItem {
  id?: string;
  label?: string;
  type?: "normal" | "separator" | "checkbox";
  accelerator?: string;
  enabled?: boolean;
  checked?: boolean;
  submenu?: MenuItem[];
  click?: () => void;
  role?:
    | "undo"
    | "redo"
    | "cut"
    | "copy"
    | "paste"
    | "delete"
    | "selectAll"
    | "minimize"
    | "close"
    | "fullScreen"
    | "devTools"
    | "quit";
}

export interface FileDialog {
  title?: string;
  button?: string;
  start?: string;
  filters?: { name: string; extensions: string[] }[];
  files?: boolean;
  folders?: boolean;
  many?: boolean;
}

export interface MessageBox {
  kind: "error" | "warning";
  title: string;
  message: string;
  detail?: string;
  buttons?: string[];
}
