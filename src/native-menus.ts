import type { NativeMenuEvent, NativeMenuItem, NativeMenuRequest } from "../protocol/native-menus";
import type { MenuItem, Rect, ShellWindow } from "../windowing";
import { appendDesktopLog, describeError } from "./desktop-log";

interface ActiveMenu {
  menu: { close(): void };
  requestId: string;
}

/** Shows the popup menus that pages describe, at most one a window. */
export class NativeMenus {
  private readonly active = new WeakMap<ShellWindow, ActiveMenu>();

  constructor(private readonly sendEvent: (window: ShellWindow, event: NativeMenuEvent) => void) {}

  showNativeMenu(window: ShellWindow, request: NativeMenuRequest | undefined) {
    if (typeof request?.id !== "string") return;
    if (!Array.isArray(request.items) || request.items.length === 0) return;
    this.closeNativeMenu(window);
    const requestId = request.id;
    let selected = false;
    const items = buildNativeMenuTemplate(request.items, (itemId) => {
      selected = true;
      this.sendEvent(window, { type: "select", requestId, itemId });
    });
    const point = translatePopupCoordinates(request, window.contentBounds(), window.zoom());
    const item = resolvePositioningItem(request.positioningItem);
    const place = point && (item > -1 ? { ...point, item } : point);
    const menu = window.popup(items, place, () => {
      this.clearActiveNativeMenu(window, requestId);
      this.sendEvent(window, { type: "close", requestId, cancelled: !selected });
    });
    this.active.set(window, { menu, requestId });
  }

  /** Closes the window's menu; with an id only when it is that one. */
  closeNativeMenu(window: ShellWindow, requestId?: unknown) {
    const active = this.active.get(window);
    if (!active || (requestId ?? active.requestId) !== active.requestId) return;
    try {
      active.menu.close();
    } catch (error) {
      appendDesktopLog(`closeNativeMenu failed: ${describeError(error)}`);
    }
  }

  private clearActiveNativeMenu(window: ShellWindow, requestId: string) {
    if (this.active.get(window)?.requestId === requestId) this.active.delete(window);
  }
}

export function buildNativeMenuTemplate(
  items: readonly NativeMenuItem[],
  onSelect: (itemId: string) => void,
): MenuItem[] {
  return items.map((item): MenuItem => {
    if ("submenu" in item) {
      const { id, label, enabled, submenu } = item;
      return { id, label, enabled, submenu: buildNativeMenuTemplate(submenu, onSelect) };
    }
    if (item.type === "separator") return { id: item.id, type: "separator" };
    const { id, label, enabled, checked, accelerator } = item;
    const type = checked ? "checkbox" : "normal";
    return { id, type, label, enabled, checked, accelerator, click: () => onSelect(id) };
  });
}

/** The page's point in the window; without one the menu opens at the pointer. */
export function translatePopupCoordinates(
  { x, y }: Pick<NativeMenuRequest, "x" | "y">,
  content: Pick<Rect, "width" | "height">,
  zoom: number,
) {
  if (x === undefined || y === undefined) return undefined;
  const within = (value: number, size: number) =>
    Math.min(Math.max(Math.round(value * zoom), 0), size);
  return { x: within(x, content.width), y: within(y, content.height) };
}

/** The index of the item to place under the point, or -1. */
export function resolvePositioningItem(value: unknown) {
  return Number.isInteger(value) && (value as number) >= 0 ? (value as number) : -1;
}
