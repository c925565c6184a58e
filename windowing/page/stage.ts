import { element } from "./draw";
import { styles } from "./styles";

/** The place in the page where menus and dialogs are drawn. */
export type Stage = ReturnType<typeof createStage>;

/**
 * One element above everything else, with a shadow tree that the page's scripts cannot open. The page
 * sees no event that happens in it: each is stopped on its way and repeated inside the tree.
 */
export function createStage(open: boolean) {
  const host = element("div", { id: "shell-surface", popover: "manual" });
  const root = host.attachShadow({ mode: open ? "open" : "closed" });
  // Sheets made by script stay free of the rules a page may have for its styles.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  root.adoptedStyleSheets = [sheet];
  /** Takes every key while a menu is open; the keyboard's focus stays where it was. */
  let keyTaker: ((event: KeyboardEvent) => void) | undefined;
  /** Keys that were pressed in a menu or dialog and are not yet released. */
  const takenKeys = new Set<string>();

  const repeated = [
    ...["pointerdown", "pointerup", "pointermove", "mousedown", "mouseup", "mousemove"],
    ...["click", "dblclick", "auxclick", "contextmenu", "keydown", "keyup", "keypress"],
  ];
  const stopped = [
    ...["beforeinput", "input", "compositionstart", "compositionupdate", "compositionend"],
    ...["copy", "cut", "paste", "wheel", "focusin", "focusout", "focus", "blur"],
    ...["pointerover", "pointerout", "mouseover", "mouseout", "dragstart", "selectstart"],
  ];

  /** A key pressed in a menu or dialog is also released there, even when that has closed it. */
  function isTaken({ type, code, repeat }: KeyboardEvent, isInside: boolean): boolean {
    const isNew = isInside || keyTaker !== undefined;
    const isRest = takenKeys.has(code) && (repeat || type !== "keydown");
    if (isNew && type === "keydown") takenKeys.add(code);
    else if (type === "keyup" || !isRest) takenKeys.delete(code);
    return isNew || isRest;
  }

  function repeat(event: MouseEvent | KeyboardEvent): void {
    const isKey = event instanceof KeyboardEvent;
    // What had the focus in a dialog may be gone or disabled by now. The page behind is not meant.
    if (isKey && !root.activeElement)
      root.querySelector<HTMLElement>("dialog:last-of-type")?.focus();
    const isInside = isKey ? root.activeElement !== null : event.composedPath().includes(host);
    if (!(isKey ? isTaken(event, isInside) : isInside)) return;
    event.stopImmediatePropagation();
    if (!event.isTrusted) return;
    // The browser's own menu could load the page anew, and all that is open would go.
    if (event.type === "contextmenu") event.preventDefault();
    // Held down, a key would choose or answer what it has just opened.
    const isText = root.activeElement instanceof HTMLInputElement;
    if (isKey && event.repeat && (event.key === "Enter" || (event.key === " " && !isText))) {
      event.preventDefault();
      return;
    }
    if (isKey && !isInside) {
      event.preventDefault();
      if (event.type === "keydown") keyTaker?.(event);
      return;
    }
    // A button pressed by key is clicked at no place.
    const byKey = isKey || (event.type === "click" && !event.detail);
    const target = byKey ? root.activeElement : root.elementFromPoint(event.clientX, event.clientY);
    if (!target || !root.contains(target)) return;
    const details: Record<string, unknown> = {};
    for (const name in event) details[name] = (event as unknown as Record<string, unknown>)[name];
    const Kind = event.constructor as new (type: string, init: object) => Event;
    const inside = new Kind(event.type, { ...details, composed: false });
    if (!target.dispatchEvent(inside)) event.preventDefault();
  }

  // These are the first listeners of the window, so they run before those of the page.
  for (const type of repeated) {
    addEventListener(type, (event) => repeat(event as MouseEvent | KeyboardEvent), true);
  }
  for (const type of stopped) {
    const stop = (event: Event): void => {
      if (event.target === host) event.stopImmediatePropagation();
    };
    addEventListener(type, stop, { capture: true, passive: true });
  }

  /** The page may empty itself, or open something of its own above: the surface comes back. */
  function attach(): void {
    if (!host.isConnected) document.documentElement.append(host);
    if (!host.matches(":popover-open")) host.showPopover();
  }

  attach();
  new MutationObserver(attach).observe(document.documentElement, { childList: true });

  return {
    root,
    setScheme(scheme: string): void {
      host.style.setProperty("--scheme", scheme);
    },
    takeKeys(taker: typeof keyTaker): void {
      keyTaker = taker;
    },
  };
}
