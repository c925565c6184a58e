import type { DrawnItem } from "./menus";

/** The part of a key press that menu keys are compared with. */
export type KeyPress = Pick<
  KeyboardEvent,
  "key" | "code" | "ctrlKey" | "shiftKey" | "altKey" | "metaKey"
>;

/** Whether a key press is the one that an accelerator such as "CmdOrCtrl+Shift+Enter" names. */
export function isPressed(accelerator: string, press: KeyPress, mac: boolean): boolean {
  // The key itself may be the plus sign or the minus: only what stands before it is cut at "+".
  const [, before, key] = /^((?:\w+\+)*)(.+)$/.exec(accelerator) ?? ["", "", ""];
  const modifiers = new Set(before.split("+"));
  const either = modifiers.has("CmdOrCtrl") || modifiers.has("CommandOrControl");
  const ctrl = modifiers.has("Ctrl") || modifiers.has("Control") || (either && !mac);
  const meta = modifiers.has("Cmd") || modifiers.has("Command") || (either && mac);
  const alt = modifiers.has("Alt") || modifiers.has("Option");
  if (press.ctrlKey !== ctrl || press.metaKey !== meta || press.altKey !== alt) return false;

  const named: Record<string, string[]> = {
    Plus: ["+", "="],
    Up: ["ArrowUp"],
    Down: ["ArrowDown"],
    Left: ["ArrowLeft"],
    Right: ["ArrowRight"],
    Esc: ["Escape"],
    Return: ["Enter"],
    Space: [" "],
    Del: ["Delete"],
  };
  const keys = (named[key] ?? [key]).map((name) => name.toLowerCase());
  // On many keyboards the plus sign needs Shift, on others it has a key of its own.
  if (key !== "Plus" && press.shiftKey !== modifiers.has("Shift")) return false;
  if (keys.includes(press.key.toLowerCase())) return true;
  // With Alt or Shift a key may type another sign, or one of another alphabet.
  return /^[a-z]$/i.test(key)
    ? press.code === `Key${key.toUpperCase()}` && !/^[a-z]$/i.test(press.key)
    : /^\d$/.test(key) && (press.code === `Digit${key}` || press.code === `Numpad${key}`);
}

/**
 * Runs menu items by their keys. The page comes first: what it has used itself runs nothing here, so
 * that one press does one thing.
 */
export function runMenuKeys(
  menu: () => DrawnItem[],
  choose: (item: DrawnItem) => void,
  mac: boolean,
): void {
  /** What the browser would do by itself with a key, and a program of its own must not. */
  const browserKeys =
    /^(ctrl\+(shift\+)?[a-z0-9+=\-_]|ctrl\+(shift\+)?(f4|f5|tab|pageup|pagedown)|alt\+(arrowleft|arrowright|home|f|e|d)|(shift\+)?(f1|f3|f5|f6|f7|f11|f12)|shift\+escape|browser\w+)$/;
  const editKeys = /^ctrl\+([acvxyz]|shift\+[vz])$/;

  const find = (items: DrawnItem[], press: KeyPress): DrawnItem | undefined => {
    for (const item of items) {
      if (item.accelerator && isPressed(item.accelerator, press, mac)) return item;
      const below = item.submenu && find(item.submenu, press);
      if (below) return below;
    }
    return undefined;
  };

  const onKey = (event: KeyboardEvent): void => {
    if (event.defaultPrevented || !event.isTrusted) return;
    // An input method may leave a key to the browser, and Ctrl+W would close the window there.
    const item = event.isComposing ? undefined : find(menu(), event);
    if (item) {
      // Copy, paste and their like are done by the text field itself.
      if (item.native) return;
      event.preventDefault();
      // Held down, Ctrl+W would close all that is open. Whether the item can be chosen is the host's to
      // say: what is drawn here follows a little late.
      if (!event.repeat) choose(item);
      return;
    }
    const { ctrlKey, metaKey, shiftKey, altKey, key } = event;
    const command = mac ? metaKey : ctrlKey;
    const name =
      (command ? "ctrl+" : "") + (altKey ? "alt+" : "") + (shiftKey ? "shift+" : "") + key;
    const pressed = name.toLowerCase();
    if (browserKeys.test(pressed) && !editKeys.test(pressed)) event.preventDefault();
  };

  // Listeners of one place run in the order they came, so this one steps back to the end each time.
  addEventListener(
    "keydown",
    () => {
      removeEventListener("keydown", onKey);
      addEventListener("keydown", onKey);
    },
    true,
  );
}
