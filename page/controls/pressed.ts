let isDown = false;

export function followPress(): void {
  for (const type of ["pointerdown", "pointerup", "pointercancel", "contextmenu"]) {
    document.addEventListener(type, () => (isDown = type === "pointerdown"), { capture: true });
  }
}

/**
 * The click that is to come would be lost with the element. `:active` alone does not tell: where a key has
 * opened a context menu, it stays until the pointer is used.
 */
export function isPressed(element: Element): boolean {
  return isDown && element.matches(":active");
}
