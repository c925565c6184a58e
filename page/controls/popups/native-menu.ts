import type { ReactElement, ReactNode } from "react";
import type { NativeMenuEvent, NativeMenuItem } from "../../../protocol/native-menus";
import { ComponentPlacement, elementChildren, hasNativeMenus } from "../../base";
import type { MenuItemProperties } from "./menu";

/** One showing of a menu by the host. */
interface NativeShowing {
  children: ReactNode;
  placement: ComponentPlacement;
  /** What an entry shows this time, and whether it can be chosen. */
  resolve(item: MenuItemProperties): MenuItemProperties;
  onOpen(): void;
  onSelect(item: MenuItemProperties): void;
  onClose(cancelled: boolean): void;
}

let nativeMenuSequence = 0;
const nativeMenuRegistrations = new Map<
  string,
  Pick<NativeShowing, "onSelect" | "onClose"> & Pick<NativeItems, "entries">
>();
let nativeMenuHandlerRegistered = false;

/** The menu that the host shows now. With the choice of an entry it has gone. */
export let openNativeMenu: string | undefined;

/** A menu as the host shows it. */
export class NativeMenu {
  private requestId?: string;

  open(showing: NativeShowing, anchor: DOMRect, activateFirst: boolean): void {
    const bridge = window.hostBridge;
    if (!bridge) return;

    this.close();
    const id = `native-menu-${++nativeMenuSequence}`;
    const { entries, items } = nativeMenuItems(showing.children, showing.resolve);
    if (items.length === 0) return;

    this.requestId = id;
    openNativeMenu = id;
    nativeMenuRegistrations.set(id, {
      entries,
      onSelect: showing.onSelect,
      onClose: (cancelled) => {
        if (this.requestId === id) {
          this.requestId = undefined;
        }
        showing.onClose(cancelled);
      },
    });

    // Without a point the host takes the pointer's own.
    const isPointer = !activateFirst && anchor.width <= 2 && anchor.height <= 2;
    showing.onOpen();
    bridge
      .showNativeMenu({
        id,
        ...(isPointer ? undefined : nativeMenuPoint(showing.placement, anchor)),
        items,
        positioningItem: activateFirst ? firstEnabledItem(items) : undefined,
      })
      .catch(() => handleNativeMenuEvent({ type: "close", requestId: id, cancelled: true }));
  }

  /** The host answers with an event once the menu has gone. */
  close(): void {
    if (this.requestId) {
      void window.hostBridge?.closeNativeMenu(this.requestId);
    }
  }
}

export function ensureNativeMenuHandlerRegistered(): void {
  if (!nativeMenuHandlerRegistered && hasNativeMenus()) {
    nativeMenuHandlerRegistered = true;
    window.hostBridge?.setNativeMenuHandler(handleNativeMenuEvent);
  }
}

export function handleNativeMenuEvent(event: NativeMenuEvent): void {
  if (openNativeMenu === event.requestId) openNativeMenu = undefined;
  const registration = nativeMenuRegistrations.get(event.requestId);
  if (event.type === "select") {
    const item = registration?.entries.get(event.itemId);
    if (item) {
      registration?.onSelect(item);
    }
  } else {
    nativeMenuRegistrations.delete(event.requestId);
    registration?.onClose(event.cancelled);
  }
}

interface NativeItems {
  items: NativeMenuItem[];
  /** The properties of each entry that can be chosen, by its id. */
  entries: Map<string, MenuItemProperties>;
}

/** Turns the children of a menu into what the host shows. An id tells the way to the child. */
function nativeMenuItems(
  children: ReactNode,
  resolve: (properties: MenuItemProperties) => MenuItemProperties,
): NativeItems {
  const entries: NativeItems["entries"] = new Map();

  const convert = (parent: string, list: ReactElement[]): NativeMenuItem[] =>
    list.map((child, index) => {
      const id = `${parent}.${index}`;
      const properties = resolve(child.props as MenuItemProperties);
      const { accelerator, checked = false, command, disabled } = properties;
      const label = command?.title ?? "";
      if (label === "-") return { id, type: "separator" };

      const subItems = elementChildren(properties.children);
      if (subItems.length > 0) {
        return { id, label, enabled: !disabled, submenu: convert(id, subItems) };
      }

      entries.set(id, properties);

      return { id, type: "normal", label, enabled: !disabled, checked, accelerator };
    });

  return { items: convert("root", elementChildren(children)), entries };
}

/** The entry to put under the anchor, so that the keyboard starts there. */
function firstEnabledItem(items: NativeMenuItem[]): number | undefined {
  const index = items.findIndex((item) => "enabled" in item && item.enabled);
  return index < 0 ? undefined : index;
}

/** The corner of the anchor at which a native menu opens. */
function nativeMenuPoint(
  placement: ComponentPlacement,
  { height, left, top, width }: DOMRect,
): { x: number; y: number } {
  const [partOfWidth, partOfHeight] = corners[placement] ?? [0, 1];
  return { x: left + width * partOfWidth, y: top + height * partOfHeight };
}

const corners: Record<ComponentPlacement, [x: number, y: number]> = {
  [ComponentPlacement.TopLeft]: [0, 0],
  [ComponentPlacement.TopCenter]: [0.5, 0],
  [ComponentPlacement.TopRight]: [1, 0],
  [ComponentPlacement.RightTop]: [1, 0],
  [ComponentPlacement.RightCenter]: [1, 0.5],
  [ComponentPlacement.RightBottom]: [1, 1],
  [ComponentPlacement.BottomLeft]: [0, 1],
  [ComponentPlacement.BottomCenter]: [0.5, 1],
  [ComponentPlacement.BottomRight]: [1, 1],
  [ComponentPlacement.LeftTop]: [0, 0],
  [ComponentPlacement.LeftCenter]: [0, 0.5],
  [ComponentPlacement.LeftBottom]: [0, 1],
};
