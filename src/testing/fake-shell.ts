import { EventEmitter } from "node:events";
import type {
  FileDialog,
  MenuItem,
  MessageBox,
  Rect,
  Shell,
  ShellStart,
  ShellWindow,
  WindowOptions,
} from "../../windowing";
import type { Channel } from "../channels";

/** A desktop without a screen: it remembers what it was told, and tests play the user. */
export class FakeShell implements Shell {
  readonly version = "1.2.3";
  readonly windows: FakeWindow[] = [];
  readonly boxes: MessageBox[] = [];
  readonly dialogs: FileDialog[] = [];
  readonly opened: string[] = [];
  menu: MenuItem[] = [];
  menusSet = 0;
  dark = false;
  exitStatus?: number;
  /** The button that the user presses in message boxes. */
  pressed = 0;
  /** What the user chooses in the next file dialogs; nothing cancels. */
  chosen: string[] = [];
  private settings?: ShellStart;
  private readonly events = new EventEmitter();
  private readonly handlers = new Map<string, Parameters<Shell["handle"]>[1]>();

  claimInstance = async () => true;
  start = async (settings: ShellStart) => {
    this.settings = settings;
  };
  handle: Shell["handle"] = (channel, handler) => void this.handlers.set(channel, handler);
  on = (event: string, listener: (...details: never[]) => void) =>
    void this.events.on(event, listener as () => void);
  isDark = () => this.dark;
  workAreas = (): Rect[] => [{ x: 0, y: 0, width: 1920, height: 1080 }];

  async openWindow(options: WindowOptions) {
    const window = new FakeWindow(options);
    this.windows.push(window);
    window.on("closed", () => {
      if (this.windows.every(({ destroyed }) => destroyed)) this.events.emit("allClosed");
    });
    return window;
  }

  setMenu(items: MenuItem[]) {
    this.menu = items;
    ++this.menusSet;
  }

  async openDialog(_owner: ShellWindow, dialog: FileDialog) {
    this.dialogs.push(dialog);
    return this.chosen;
  }

  async saveDialog(_owner: ShellWindow, dialog: FileDialog) {
    this.dialogs.push(dialog);
    return this.chosen[0];
  }

  async messageBox(_owner: ShellWindow | undefined, box: MessageBox) {
    this.boxes.push(box);
    return this.pressed;
  }

  async openExternal(url: string) {
    this.opened.push(url);
  }

  quit() {
    this.events.emit("beforeQuit");
    for (const window of this.windows) window.close();
    if (this.windows.every(({ destroyed }) => destroyed)) this.exit(0);
  }

  async exit(status: number) {
    await this.settings?.beforeExit?.();
    this.exitStatus ??= status;
  }

  emit(event: string) {
    this.events.emit(event);
  }

  /** A page speaks on a channel. */
  receive(
    window: ShellWindow,
    channel: Channel,
    payload?: unknown,
    frameUrl = "app://renderer/",
  ): unknown {
    return this.handlers.get(channel)?.({ window, frameUrl, mainFrame: true }, payload);
  }

  /** The menu item with these labels, from the menu bar down. */
  menuItem(...labels: string[]) {
    let items: MenuItem[] | undefined = this.menu;
    let found: MenuItem | undefined;
    for (const label of labels) {
      found = items?.find((item) => item.label === label);
      items = found?.submenu;
    }
    return found;
  }
}

export class FakeWindow implements ShellWindow {
  destroyed = false;
  readonly posted: { channel: string; payload: unknown }[] = [];
  loadedUrl = "";
  title: string;
  popups: { items: MenuItem[]; closed?: () => void }[] = [];
  currentState: ReturnType<ShellWindow["state"]> = "normal";
  currentBounds: Rect = { x: 10, y: 20, width: 1200, height: 800 };
  currentZoom = 1;
  focused = 0;
  private readonly events = new EventEmitter();

  constructor(readonly options: WindowOptions) {
    this.title = options.title;
  }

  on(event: string, listener: (...details: never[]) => void) {
    this.events.on(event, listener as () => void);
  }

  emit(event: string, ...details: unknown[]) {
    this.events.emit(event, ...details);
  }

  async load(url: string) {
    this.loadedUrl = url;
    this.emit("loaded");
  }

  reload() {
    return this.load(this.loadedUrl);
  }

  post(channel: string, payload?: unknown) {
    this.posted.push({ channel, payload });
  }

  close() {
    if (this.destroyed) return;
    let stopped = false;
    this.emit("close", () => {
      stopped = true;
    });
    if (!stopped) this.destroy();
  }

  destroy() {
    if (this.destroyed) return;
    this.destroyed = true;
    this.emit("closed");
  }

  show() {}
  focus() {
    ++this.focused;
  }
  restore() {
    this.currentState = "normal";
  }
  setTitle(title: string) {
    this.title = title;
  }
  bounds = () =>
    this.currentState === "normal" ? this.currentBounds : { x: 0, y: 0, width: 1920, height: 1080 };
  contentBounds = () => this.bounds();
  normalBounds = () => this.currentBounds;
  state = () => this.currentState;
  zoom = () => this.currentZoom;
  backlog = () => ({ length: 0, idle: 0 });
  setZoom(factor: number) {
    this.currentZoom = factor;
  }
  popup(items: MenuItem[], _at?: unknown, closed?: () => void) {
    const popup = { items, closed };
    this.popups.push(popup);
    return { close: () => closed?.() };
  }
}
