/** What Tab stops at, in the order of the page. */
export function focusableElements(root: HTMLElement): HTMLElement[] {
  const candidates = root.querySelectorAll<HTMLElement>(
    "a[href], button, input, select, textarea, [tabindex], [contenteditable='true']",
  );

  return Array.from(candidates).filter((element) => element.tabIndex >= 0 && canHaveFocus(element));
}

/** Whether what can have the focus by its kind is there to be used. */
export function canHaveFocus(element: HTMLElement): boolean {
  return !element.matches(":disabled, [inert] *") && element.checkVisibility();
}

/** Where Tab goes when it would leave the element: round to the other end. Nothing otherwise. */
export function nextFocusInside(root: HTMLElement, backwards: boolean): HTMLElement | undefined {
  const elements = focusableElements(root);
  const current = document.activeElement as HTMLElement;
  if (current === root) return backwards ? elements.at(-1) : undefined;
  return current === elements.at(backwards ? 0 : -1) ? elements.at(backwards ? -1 : 0) : undefined;
}
