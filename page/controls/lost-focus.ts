import { canHaveFocus } from "./focus";

/**
 * When what has the keys goes, they go back to where they were before, the nearest place first: from a dialog
 * to what it was opened from, from a result to its text, from a removed entry to another one of the list. A
 * button that now stands elsewhere, to take back what it has done, keeps them.
 */
export function followLostFocus(): void {
  /** What has had the focus, the latest first, and what stands around that. */
  let former: HTMLElement[] = [];
  let around: HTMLElement[] = [];
  /** What had the same id by then, as the buttons of other results have. */
  let namesakes: Element[] = [];
  /** By a press on something else, which was on purpose. */
  let hasLeft = false;
  document.addEventListener("focusin", ({ target }) => {
    const latest = target as HTMLElement;
    hasLeft = false;
    former = [latest, ...former.filter((each) => each !== latest && each.isConnected)];
    namesakes = withId(latest.id);
    around = [];
    for (let each = latest.parentElement; each; each = each.parentElement) around.push(each);
  });

  const hasNobody = () => document.activeElement === document.body;
  const takes = (element: HTMLElement) => {
    // The page of a tab takes them only here: if each press led to it, the keys would not scroll what it shows.
    if (element.matches(".tabContent")) {
      element.tabIndex = -1;
      element.addEventListener("blur", () => element.removeAttribute("tabindex"), { once: true });
    }
    element.focus({ preventScroll: true });
    return !hasNobody();
  };
  const goBack = () => {
    if (!hasNobody() || hasLeft) return;
    const moved = withId(former[0]?.id).find((each) => !namesakes.includes(each));
    if (moved && takes(moved)) return;
    for (const area of around) {
      if (!area.isConnected) continue;
      if (former.some((each) => area.contains(each) && takes(each)) || takes(area)) return;
    }
  };
  document.addEventListener("focusout", ({ target }) => {
    // What is going on now may take more away, or have a place for the keys.
    queueMicrotask(() => {
      hasLeft = hasNobody() && canHaveFocus(target as HTMLElement);
      goBack();
    });
  });
  // While the user is in another window, the browser tells nothing of what goes.
  window.addEventListener("focus", goBack);
}

function withId(id?: string): HTMLElement[] {
  return id ? [...document.querySelectorAll<HTMLElement>(`#${CSS.escape(id)}`)] : [];
}
