import type { ComponentPlacement } from "../../base";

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
  const [side, alignment] = placement.split("-");
  const left = align(alignment, anchor.left, anchor.width, width);
  const top = align(alignment, anchor.top, anchor.height, height);
  switch (side) {
    case "top":
      return { left, top: anchor.top - height - offset };
    case "bottom":
      return { left, top: anchor.top + anchor.height + offset };
    case "left":
      return { left: anchor.left - width - offset, top };
    case "right":
      return { left: anchor.left + anchor.width + offset, top };
    default:
      return { left: 0, top: 0 };
  }
}

function align(alignment: string | undefined, start: number, anchorSize: number, size: number) {
  if (alignment === "start") return start;
  if (alignment === "end") return start + anchorSize - size;
  return start + anchorSize / 2 - size / 2;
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
  const position = computeContentPosition(placement, content, anchor, offset);
  if (!canFlip) return position;

  const { height, width } = content.getBoundingClientRect();
  // A page can be longer than its window.
  const edges = container.getBoundingClientRect();
  const bottom = Math.min(edges.bottom, innerHeight);
  const right = Math.min(edges.right, innerWidth);
  const [side, alignment] = placement.split("-");
  const isBeside = side === "left" || side === "right";
  let flipped: string = placement;

  /** Each word of "top-start" tells where the content lies along one axis. In the centre it stays. */
  const keepInside = (
    axis: "left" | "top",
    word: string | undefined,
    size: number,
    end: number,
  ) => {
    if (!word) return;
    const isBefore = ["left", "top", "end"].includes(word);
    const start = position[axis];
    if (isBefore ? start >= 0 : start + size <= end) return;
    const opposite = placement.replace(word, opposites[word]) as ComponentPlacement;
    const other = computeContentPosition(opposite, content, anchor, offset)[axis];
    if (isBefore ? other + size <= end : other >= 0) {
      position[axis] = other;
      flipped = flipped.replace(word, opposites[word]);
    } else position[axis] = isBefore && axis === "top" ? 0 : end - size;
  };
  keepInside("left", isBeside ? side : alignment, width, right);
  keepInside("top", isBeside ? alignment : side, height, bottom);
  content.classList.replace(placement, flipped);
  return position;
}

const opposites: Readonly<Record<string, string>> = {
  top: "bottom",
  bottom: "top",
  left: "right",
  right: "left",
  start: "end",
  end: "start",
};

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
