import { classNames, convertPixelValue } from "../base";
import { glyphClassNames, type IconOverlay, imageReference, shapeMask } from "./icon";
import type { IconGlyph } from "./icon-glyph";

/**
 * Grid cells are plain elements: a grid draws thousands of them, which is too much for a component
 * root each. Texts become text nodes, since most of them come out of a database.
 */
export function cellElement(
  className: string,
  ...content: ReadonlyArray<Node | string | number | undefined | null | false>
): HTMLElement {
  const element = document.createElement("div");
  element.className = classNames("vyr", className);
  for (const part of content) {
    if (part !== undefined && part !== null && part !== false) {
      element.append(part instanceof Node ? part : String(part));
    }
  }
  return element;
}

export interface CellIconOptions {
  overlays?: IconOverlay[];
  /** Pixels; an icon is 16 by 16 without them. */
  width?: number;
  height?: number;
}

/** The plain twin of the `Icon` control. */
export function cellIcon(
  src: string | IconGlyph,
  { height, overlays = [], width }: CellIconOptions = {},
): HTMLElement {
  if (typeof src === "number") return cellElement(`icon ${glyphClassNames(src)}`);

  const icon = cellElement(classNames("icon", overlays.length > 0 && "withOverlay"));
  Object.assign(icon.style, shapeMask(src, overlays), {
    width: convertPixelValue(width) ?? "",
    height: convertPixelValue(height) ?? "",
  });
  if (overlays.length === 0) return icon;

  const host = document.createElement("div");
  host.className = "iconHost";
  host.append(icon);
  for (const overlay of overlays) {
    const element = document.createElement("div");
    element.className = "overlay";
    element.style.backgroundImage = imageReference(overlay.icon);
    host.append(element);
  }

  return host;
}
