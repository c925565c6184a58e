import { canHaveFocus } from "./focus";

/**
 * When what has the keys goes, they go back to where they were before, the nearest place first: from a dialog
 * to what it was opened from, from a result to its text, from a removed entry to another one of the list.
 */
export function followLostFocus(): void {
  /** What has had the focus, the latest first, and what stands around that. */
  let former: HTMLElement[] = [];
  let around: HTMLElement[] = [];
  document.addEventListener("focusin", ({ target }) => {
    const latest = target as HTMLElement;
    former = [latest, ...former.filter((each) => each !== latest && each.isConnected)];
    around = [];
    for (let each = latest.parentElement; each; each = each.parentElement) around.push(each);
  });

  const hasNobody = () => document.activeElement === document.body;
  const takes = (element: HTMLElement) => {
    element.focus({ preventScroll: true });
    return !hasNobody();
  };
  const goBack = () => {
    // Who has left it by a press on something else has done so on purpose.
    if (!hasNobody() || !former[0] || canHaveFocus(former[0])) return;
    for (const area of around) {
      if (!area.isConnected) continue;
      if (former.some((each) => area.contains(each) && takes(each)) || takes(area)) return;
    }
  };
  // What is going on now may take more away, or have a place for the keys.
  document.addEventListener("focusout", () => queueMicrotask(goBack));
  // While the user is in another window, the browser tells nothing of what goes.
  window.addEventListener("focus", goBack);
}
