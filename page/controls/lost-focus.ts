import { focusableElements } from "./focus";

/** Owners that put the focus somewhere themselves have done so by then. */
const delay = 50;

/**
 * What a key has removed had the focus: an entry of a list, a button that another one replaces. Its
 * neighbour gets the focus then, and the user goes on from there rather than from the page's start.
 */
export function followLostFocus(): void {
  let isKeyboard = false;
  document.addEventListener("keydown", () => (isKeyboard = true), { capture: true });
  document.addEventListener("pointerdown", () => (isKeyboard = false), { capture: true });

  document.addEventListener("focusout", ({ relatedTarget, target }) => {
    const lost = target as Element;
    if (!isKeyboard || relatedTarget || !document.hasFocus()) return;

    // At this moment, what is being removed is still at its place.
    const places: Array<{ parent: Element; next: Element | null }> = [];
    let element = lost;
    while (element.parentElement && element.parentElement !== document.body) {
      places.push({ parent: element.parentElement, next: element.nextElementSibling });
      element = element.parentElement;
    }
    setTimeout(() => {
      if (lost.isConnected || document.activeElement !== document.body) return;
      for (const { next, parent } of places) {
        if (!parent.isConnected) continue;
        const elements = focusableElements(parent as HTMLElement);
        const neighbour = elements.find((each) => next && !isBefore(each, next)) ?? elements.at(-1);
        if (neighbour) {
          neighbour.focus();
          return;
        }
      }
    }, delay);
  });
}

function isBefore(element: Element, other: Element): boolean {
  return Boolean(element.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);
}
