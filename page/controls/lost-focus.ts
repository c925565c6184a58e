import { focusableElements } from "./focus";

/** Owners that put the focus somewhere themselves have done so by then. */
const delay = 50;

/**
 * What a key has removed had the focus: an entry of a list, a button that another one replaces. Its
 * neighbour gets the focus then, and the user goes on from there rather than from the page's start.
 */
export function followLostFocus(): void {
  let isKeyboard = false;
  let search = 0;
  document.addEventListener("keydown", () => (isKeyboard = true), { capture: true });
  document.addEventListener("pointerdown", () => (isKeyboard = false), { capture: true });

  // Whoever has the focus by then can lose it in turn, which is a search of its own.
  document.addEventListener("focusin", () => clearTimeout(search));
  document.addEventListener("focusout", ({ relatedTarget, target }) => {
    const lost = target as Element;
    if (!isKeyboard || relatedTarget || !document.hasFocus()) return;

    // At this moment, what is being removed is still at its place.
    const places: Place[] = [];
    let element = lost;
    while (element.parentElement && element.parentElement !== document.body) {
      const { nextElementSibling: next, parentElement: parent, previousElementSibling } = element;
      places.push({ parent, next, previous: previousElementSibling });
      element = element.parentElement;
    }
    const findNeighbour = () => {
      if (lost.isConnected || document.activeElement !== document.body) return;
      for (const place of places) {
        const neighbour = place.parent.isConnected && neighbourAt(place);
        if (neighbour) {
          neighbour.focus();
          return;
        }
      }
    };
    // Counted from the end of what goes on now, however long that takes.
    search = window.setTimeout(() => {
      search = window.setTimeout(findNeighbour, delay);
    });
  });
}

interface Place {
  parent: HTMLElement;
  next: Element | null;
  previous: Element | null;
}

/** What follows, else what stood before. Where all has been replaced, one begins at the top. */
function neighbourAt({ next, parent, previous }: Place): HTMLElement | undefined {
  const elements = focusableElements(parent);
  const following = next?.isConnected && elements.find((each) => !isBefore(each, next));
  const former =
    previous?.isConnected &&
    elements.findLast((each) => previous.contains(each) || isBefore(each, previous));
  return following || former || elements[0];
}

function isBefore(element: Element, other: Element): boolean {
  return Boolean(element.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);
}
