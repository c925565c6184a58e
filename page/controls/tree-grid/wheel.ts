const lineHeight = 16;

/**
 * Parts of a cell that take what the user does for themselves. A cell that waits for texts leaves all else to
 * the grid.
 */
export const editableParts =
  "input, textarea, select, [contenteditable]:not([contenteditable=false], .tabulator-cell:not(.tabulator-editing))";

/**
 * Scrolls the rows of a grid with the wheel. At the edge the event is left to the page, so that
 * what surrounds the grid scrolls on.
 */
export function scrollWithWheel(event: WheelEvent): void {
  const target = event.target as Element;
  const area = target.closest<HTMLElement>(".tabulator-tableholder");
  const isTaken =
    event.defaultPrevented ||
    event.ctrlKey ||
    event.metaKey ||
    event.altKey ||
    target.closest(editableParts);
  if (!area || isTaken) return;

  let deltaX = toPixels(event.deltaX, event.deltaMode, area.clientWidth);
  let deltaY = toPixels(event.deltaY, event.deltaMode, area.clientHeight);
  if (event.shiftKey && deltaX === 0) {
    [deltaX, deltaY] = [deltaY, 0];
  }

  const left = scrollTarget(area.scrollLeft, deltaX, area.scrollWidth - area.clientWidth);
  const top = scrollTarget(area.scrollTop, deltaY, area.scrollHeight - area.clientHeight);
  if (left !== area.scrollLeft || top !== area.scrollTop) {
    event.preventDefault();
    area.scrollTo({ left, top, behavior: "instant" });
  }
}

function toPixels(delta: number, mode: number, pageSize: number): number {
  switch (mode) {
    case WheelEvent.DOM_DELTA_LINE:
      return delta * lineHeight;
    case WheelEvent.DOM_DELTA_PAGE:
      return delta * pageSize;
    default:
      return delta;
  }
}

function scrollTarget(position: number, delta: number, maximum: number): number {
  return delta === 0 ? position : Math.min(Math.max(position + delta, 0), Math.max(maximum, 0));
}
