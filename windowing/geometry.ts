import type { Browser } from "./browser";
import type { WindowBounds } from "./protocol";
import type { Rect, ShellWindow } from "./shell";

type State = ReturnType<ShellWindow["state"]>;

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
    private readonly smallest: { minWidth: number; minHeight: number },
    private readonly onChange: () => void,
  ) {}

  async read(): Promise<void> {
    const { windowId } = this;
    const { bounds } = await this.browser.call("Browser.getWindowBounds", { windowId });
    const { left: x, top: y, width, height, windowState: state } = bounds;
    const now = { x, y, width, height };
    const changed = state !== this.state || !sameRect(now, this.bounds);
    this.state = state;
    this.bounds = now;
    if (state === "normal") this.normal = now;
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

  async place(rect: Partial<Rect>): Promise<void> {
    const { x: left, y: top, width, height } = rect;
    await this.set({ left, top, width, height });
  }

  stop(): void {
    clearTimeout(this.settling);
  }

  /** The browser knows no smallest size, so a window that became too small grows back. */
  private async settle(): Promise<void> {
    await this.read();
    const width = Math.max(this.bounds.width, this.smallest.minWidth);
    const height = Math.max(this.bounds.height, this.smallest.minHeight);
    if (this.state !== "normal") return;
    if (width === this.bounds.width && height === this.bounds.height) return;
    await this.place({ width, height });
    await this.read();
  }

  private async set(bounds: Partial<WindowBounds>): Promise<void> {
    await this.browser.call("Browser.setWindowBounds", { windowId: this.windowId, bounds });
  }
}

function sameRect(a: Rect, b: Rect): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}
