import { KeyboardKeys } from "../../base";

/** What the page asks of a menu that is open in it. */
export interface OpenMenu {
  close(): void;
  handleMenuKeyDown(event: KeyboardEvent): void;
  /** Shows what the entries stand for while the Alt key is held, or no longer. */
  showAlternatives(altActive: boolean): void;
}

/** The menus that are open in the page, a sub-menu after the menu it belongs to. */
export const menuStack: OpenMenu[] = [];

export function findRootOpenMenu(): OpenMenu | undefined {
  return menuStack.at(0);
}

export function findLeafOpenMenu(): OpenMenu | undefined {
  return menuStack.at(-1);
}

export function removeFromMenuStack(menu: OpenMenu): void {
  const index = menuStack.indexOf(menu);
  if (index >= 0) {
    menuStack.splice(index, 1);
  }
}

/** Listens for what concerns whichever menu is open. */
export function listenForOpenMenus(): void {
  document.body.addEventListener("click", (event) => {
    if (!happenedIn(event, [...menuParts, "statusbarItem"])) {
      setTimeout(() => findRootOpenMenu()?.close());
    }
  });
  document.addEventListener(
    "mousedown",
    (event) => {
      if (!happenedIn(event, menuParts)) {
        findRootOpenMenu()?.close();
      }
    },
    { capture: true },
  );
  document.body.addEventListener("keydown", (event) => {
    if (event.key === KeyboardKeys.Tab) {
      findRootOpenMenu()?.close();
    } else if (event.key === KeyboardKeys.Alt) {
      findRootOpenMenu()?.showAlternatives(true);
    } else {
      findLeafOpenMenu()?.handleMenuKeyDown(event);
    }
  });
  document.body.addEventListener("keyup", (event) => {
    if (event.key === KeyboardKeys.Alt) {
      findRootOpenMenu()?.showAlternatives(false);
    }
  });
}

const menuParts = ["menu", "menuItem", "submenu"];

function happenedIn(event: Event, classes: string[]): boolean {
  return event
    .composedPath()
    .some(
      (target) =>
        target instanceof Element && classes.some((name) => target.classList.contains(name)),
    );
}
