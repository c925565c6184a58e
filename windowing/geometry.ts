import { setTimeout as delay } from "node:timers/promises";
import type { Browser } from "./browser";
import type { WindowBounds } from "./browser-protocol";
import type { Rect, ShellWindow, WindowOptions } from "./shell";

type State = ReturnType<ShellWindow["state"]>;
type Wishes = Pick<
  WindowOptions,
  "x" | "y" | "width" | "height" | "minWidth" | "minHeight" | "maximized"
>;

/** Place, size and state of a window as last seen. */
export class Geometry {
  bounds: Rect = { x: 0, y: 0, width: 0, height: 0 };
  /** The bounds when last neither maximised nor full screen. */
  normal: Rect = this.bounds;
  state: State = "normal";
  private settling?: NodeJS.Timeout;

  constructor(
    private readonly browser: Browser,
    private readonly windowId: number,
    private readonly wishes: Wishes,
    /** The free areas of the displays. */
    private readonly areas: readonly Rect[],
    private readonly onChange: () => void,
  ) {}

  /** Gives a new window its place: as wished for, as far as the displays have room. */
  async open(): Promise<void> {
    await this.read();
    const { maximized } = this.wishes;
    const normal = placeOf(this.wishes, this.bounds, this.areas);
    // The browser remembers by itself that its last window was maximised.
    if (this.state === "normal" || !maximized) {
      await this.leaveFullSize();
      await this.place(normal);
      await this.read();
      if (maximized) await this.setState("maximized");
    }
    this.normal = normal;
  }

  async read(): Promise<void> {
    const { windowId } = this;
    const { bounds } = await this.browser.call("Browser.getWindowBounds", { windowId });
    const { left: x, top: y, width, height, windowState: state } = bounds;
    const now = { x, y, width, height };
    const changed = state !== this.state || !sameRect(now, this.bounds);
    this.state = state;
    this.bounds = now;
    // On its way to the full size, and back, a window may call itself normal.
    if (state === "normal" && !this.areas.some((area) => fills(now, area))) this.normal = now;
    if (changed) this.onChange();
  }

  /** The window moves or changes size. While it is animated it passes many places: wait for its rest. */
  touch(): void {
    clearTimeout(this.settling);
    this.settling = setTimeout(() => this.settle().catch(() => {}), 200);
  }

  async setState(state: State): Promise<void> {
    await this.set({ windowState: state });
    this.touch();
  }

  stop(): void {
    clearTimeout(this.settling);
  }

  /** A size given to a maximised window is lost, and the window manager takes its time. */
  private async leaveFullSize(): Promise<void> {
    for (let tries = 0; this.state !== "normal" && tries < 40; tries++) {
      await this.set({ windowState: "normal" });
      await delay(25);
      await this.read();
    }
  }

  /** The browser knows no smallest size, so a window that became too small grows back. */
  private async settle(): Promise<void> {
    await this.read();
    if (this.state !== "normal") return;
    const { x, y, width, height } = this.bounds;
    const { minWidth, minHeight } = this.wishes;
    if (width >= minWidth && height >= minHeight) return;
    const wished = { ...this.wishes, x, y, width, height };
    const larger = placeOf(wished, this.bounds, this.areas);
    if (sameRect(larger, this.bounds)) return;
    await this.place(larger);
    await this.read();
  }

  private async place({ x: left, y: top, width, height }: Rect): Promise<void> {
    await this.set({ left, top, width, height });
  }

  private async set(bounds: Partial<WindowBounds>): Promise<void> {
    await this.browser.call("Browser.setWindowBounds", { windowId: this.windowId, bounds });
  }
}

/** The title bar is mostly the window manager's: it lies above the window's own place. */
const titleBar = 32;

/**
 * Where a window goes: in whole pixels, no smaller than it may be, and no larger than its display, or
 * than all together when it has been given a place. `offered` is the platform's own idea of the place.
 */
export function placeOf(wishes: Wishes, offered: Rect, areas: readonly Rect[]): Rect {
  const isPlaced = wishes.x !== undefined && wishes.y !== undefined;
  const [x, y] = isPlaced ? [wishes.x!, wishes.y!] : [offered.x, offered.y];
  const room = isPlaced
    ? areas.reduce(union)
    : (areas.find((area) => contains(area, x, y)) ?? areas[0]);
  const fitted = (start: number, wished: number, least: number, from: number, end: number) => {
    const size = Math.min(Math.max(wished, least), end - from);
    // A user may let a window stand out, but not the platform, and none that was made smaller here.
    const stays = isPlaced && size >= wished;
    const place = stays ? start : Math.max(from, Math.min(start, end - size));
    return [Math.round(place), Math.round(size)];
  };
  const { width: w, height: h, minWidth, minHeight } = wishes;
  const [left, width] = fitted(x, w, minWidth, room.x, room.x + room.width);
  const [top, height] = fitted(y, h, minHeight, room.y + titleBar, room.y + room.height);
  return { x: left, y: top, width, height };
}

function contains(area: Rect, x: number, y: number): boolean {
  return x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height;
}

function union(a: Rect, b: Rect): Rect {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)];
  const width = Math.max(a.x + a.width, b.x + b.width) - x;
  return { x, y, width, height: Math.max(a.y + a.height, b.y + b.height) - y };
}

function fills({ x, y, width, height }: Rect, area: Rect): boolean {
  const isHere = contains(area, x + width / 2, y + height / 2);
  return isHere && width >= area.width && height >= area.height - titleBar;
}

function sameRect(a: Rect, b: Rect): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}
