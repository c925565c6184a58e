import { ComponentPlacement } from "../../base";

export interface Position {
  left: number;
  top: number;
}

/** Where a floating element goes beside its anchor, whether or not there is room. */
export function computeContentPosition(
  placement: ComponentPlacement,
  content: Element,
  anchor: DOMRect,
  offset: number,
): Position {
  const { height, width } = content.getBoundingClientRect();
  const place = places[placement];
  if (!place) return { left: 0, top: 0 };

  const [side, alignment] = place;
  const alongX = align(alignment, anchor.left, anchor.width, width);
  const alongY = align(alignment, anchor.top, anchor.height, height);
  switch (side) {
    case "top":
      return { left: alongX, top: anchor.top - height - offset };
    case "bottom":
      return { left: alongX, top: anchor.top + anchor.height + offset };
    case "left":
      return { left: anchor.left - width - offset, top: alongY };
    case "right":
      return { left: anchor.left + anchor.width + offset, top: alongY };
  }
}

/**
 * Like `computeContentPosition`, but changes to the other side of the anchor when the content would
 * leave the container. The style class of the placement on the content then changes as well, so
 * that an arrow keeps pointing at the anchor. Without room on either side the content is pushed
 * back to the edge.
 */
export function computeFlippedPosition(
  placement: ComponentPlacement,
  content: Element,
  anchor: DOMRect,
  offset: number,
  canFlip: boolean,
  container: Element = document.body,
): Position {
  const first = computeContentPosition(placement, content, anchor, offset);
  const alternatives = flips[placement];
  if (!canFlip || !alternatives) return first;

  const { height, width } = content.getBoundingClientRect();
  // A page can be longer than its window.
  const edges = container.getBoundingClientRect();
  const bottom = Math.min(edges.bottom, innerHeight);
  const right = Math.min(edges.right, innerWidth);
  let { left, top } = first;
  let flippedX = false;
  let flippedY = false;

  const [checkX, alternativeX] = alternatives.horizontal ?? [];
  if (alternativeX) {
    const other = computeContentPosition(alternativeX, content, anchor, offset).left;
    if (checkX === "right" && first.left + width > right) {
      flippedX = other >= 0;
      left = flippedX ? other : right - width;
    } else if (checkX === "left" && first.left < 0) {
      flippedX = other + width <= right;
      left = flippedX ? other : right - width;
    }
  }

  const [checkY, alternativeY] = alternatives.vertical ?? [];
  if (alternativeY) {
    const other = computeContentPosition(alternativeY, content, anchor, offset).top;
    if (checkY === "top" && first.top < 0) {
      flippedY = other + height <= bottom;
      top = flippedY ? other : 0;
    } else if (checkY === "bottom" && first.top + height > bottom) {
      flippedY = other >= 0;
      top = flippedY ? other : bottom - height;
    }
  }

  const result =
    flippedX && flippedY ? alternatives.both : flippedX ? alternativeX : flippedY && alternativeY;
  if (result) {
    content.classList.remove(placement);
    content.classList.add(result);
  }

  return { left, top };
}

/** Moves a rectangle so that it stays inside the window and on the screen. */
export function clampToScreen(
  rectangle: Pick<DOMRect, "left" | "top" | "width" | "height">,
  dx: number,
  dy: number,
): [x: number, y: number] {
  const { height, left, top, width } = rectangle;
  const offsetX = window.scrollX + window.screenX;
  const offsetY = window.scrollY + window.screenY;

  const x = limit(left + dx, window.innerWidth - width + dx) + offsetX;
  const y = limit(top + dy, window.innerHeight - height + dy) + offsetY;

  return [
    limit(x, screen.availWidth - width + dx) - offsetX,
    limit(y, screen.availHeight - height + dy) - offsetY,
  ];
}

/** What doesn't fit keeps its far edge in view. */
function limit(value: number, max: number): number {
  return Math.min(Math.max(value, 0), max);
}

type Side = "top" | "right" | "bottom" | "left";
type Alignment = "start" | "center" | "end";

function align(alignment: Alignment, start: number, anchorSize: number, size: number): number {
  switch (alignment) {
    case "start":
      return start;
    case "center":
      return start + anchorSize / 2 - size / 2;
    case "end":
      return start + anchorSize - size;
  }
}

const places: Record<ComponentPlacement, [side: Side, alignment: Alignment]> = {
  [ComponentPlacement.TopLeft]: ["top", "start"],
  [ComponentPlacement.TopCenter]: ["top", "center"],
  [ComponentPlacement.TopRight]: ["top", "end"],
  [ComponentPlacement.RightTop]: ["right", "start"],
  [ComponentPlacement.RightCenter]: ["right", "center"],
  [ComponentPlacement.RightBottom]: ["right", "end"],
  [ComponentPlacement.BottomLeft]: ["bottom", "start"],
  [ComponentPlacement.BottomCenter]: ["bottom", "center"],
  [ComponentPlacement.BottomRight]: ["bottom", "end"],
  [ComponentPlacement.LeftTop]: ["left", "start"],
  [ComponentPlacement.LeftCenter]: ["left", "center"],
  [ComponentPlacement.LeftBottom]: ["left", "end"],
};

interface Alternatives {
  /** The edge to watch, and the placement that leaves it free. */
  horizontal?: ["left" | "right", ComponentPlacement];
  vertical?: ["top" | "bottom", ComponentPlacement];
  both?: ComponentPlacement;
}

const flips: Record<ComponentPlacement, Alternatives> = {
  [ComponentPlacement.TopLeft]: {
    horizontal: ["right", ComponentPlacement.TopRight],
    vertical: ["top", ComponentPlacement.BottomLeft],
    both: ComponentPlacement.BottomRight,
  },
  [ComponentPlacement.TopCenter]: {
    vertical: ["top", ComponentPlacement.BottomCenter],
  },
  [ComponentPlacement.TopRight]: {
    horizontal: ["left", ComponentPlacement.TopLeft],
    vertical: ["top", ComponentPlacement.BottomRight],
    both: ComponentPlacement.BottomLeft,
  },
  [ComponentPlacement.RightTop]: {
    horizontal: ["right", ComponentPlacement.LeftTop],
    vertical: ["bottom", ComponentPlacement.RightBottom],
    both: ComponentPlacement.LeftBottom,
  },
  [ComponentPlacement.RightCenter]: {
    horizontal: ["right", ComponentPlacement.LeftCenter],
  },
  [ComponentPlacement.RightBottom]: {
    horizontal: ["right", ComponentPlacement.LeftBottom],
    vertical: ["top", ComponentPlacement.RightTop],
    both: ComponentPlacement.LeftTop,
  },
  [ComponentPlacement.BottomLeft]: {
    horizontal: ["right", ComponentPlacement.BottomRight],
    vertical: ["bottom", ComponentPlacement.TopLeft],
    both: ComponentPlacement.TopRight,
  },
  [ComponentPlacement.BottomCenter]: {
    vertical: ["bottom", ComponentPlacement.TopCenter],
  },
  [ComponentPlacement.BottomRight]: {
    horizontal: ["left", ComponentPlacement.BottomLeft],
    vertical: ["bottom", ComponentPlacement.TopRight],
    both: ComponentPlacement.TopLeft,
  },
  [ComponentPlacement.LeftTop]: {
    horizontal: ["left", ComponentPlacement.RightTop],
    vertical: ["bottom", ComponentPlacement.LeftBottom],
    both: ComponentPlacement.RightBottom,
  },
  [ComponentPlacement.LeftCenter]: {
    horizontal: ["left", ComponentPlacement.RightCenter],
  },
  [ComponentPlacement.LeftBottom]: {
    horizontal: ["left", ComponentPlacement.RightBottom],
    vertical: ["top", ComponentPlacement.LeftTop],
    both: ComponentPlacement.RightTop,
  },
};
