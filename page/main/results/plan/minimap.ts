import { minimapMargin } from "../../../base";

export interface Size {
  width: number;
  height: number;
}

export interface Place {
  left: number;
  top: number;
}

/** How large the minimap is, and which part of it the view shows. */
export interface MinimapGeometry {
  size: Size;
  seen: Size & Place;
}

/** Nothing when there is nothing to see. */
export function minimapGeometry(view: Size & Place, picture: Size): MinimapGeometry | undefined {
  if (Math.min(view.width, view.height, picture.width, picture.height) <= 0) return undefined;
  const margins = 2 * minimapMargin;
  const largest = {
    width: Math.min(220, Math.max(1, view.width - margins)),
    height: Math.min(160, Math.max(1, view.height - margins)),
  };
  const scale = Math.min(largest.width / picture.width, largest.height / picture.height);
  const sizeOf = (side: keyof Size, least: number) =>
    Math.min(largest[side], Math.max(Math.min(least, largest[side]), picture[side] * scale));
  const size = { width: sizeOf("width", 96), height: sizeOf("height", 64) };
  const across = size.width / picture.width;
  const down = size.height / picture.height;
  const width = Math.min(size.width, Math.max(8, view.width * across));
  const height = Math.min(size.height, Math.max(8, view.height * down));
  const left = Math.min(size.width - width, Math.max(0, view.left * across));
  const top = Math.min(size.height - height, Math.max(0, view.top * down));
  return { size, seen: { width, height, left, top } };
}

/** Keeps the minimap inside the view. */
export function minimapPlace({ left, top }: Place, minimap: Size, view: Size): Place {
  const clamp = (value: number, room: number) =>
    Math.min(Math.max(value, minimapMargin), Math.max(minimapMargin, room - minimapMargin));
  return {
    left: clamp(left, view.width - minimap.width),
    top: clamp(top, view.height - minimap.height),
  };
}
