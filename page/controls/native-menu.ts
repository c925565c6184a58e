import type { ReactElement, ReactNode } from "react";
import type { NativeMenuItem } from "../../protocol/native-menus";
import { ComponentPlacement, elementChildren } from "../base";
import type { MenuItemProperties } from "./menu";

export interface NativeItems {
  items: NativeMenuItem[];
  /** The properties of each entry that can be chosen, by its id. */
  entries: Map<string, MenuItemProperties>;
}

/** Turns the children of a menu into what the host shows. An id tells the way to the child. */
export function nativeMenuItems(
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
export function firstEnabledItem(items: NativeMenuItem[]): number | undefined {
  const index = items.findIndex((item) => "enabled" in item && item.enabled);
  return index < 0 ? undefined : index;
}

/** The corner of the anchor at which a native menu opens. */
export function nativeMenuPoint(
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
