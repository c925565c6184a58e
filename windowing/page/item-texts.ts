import type { DrawnItem } from "./menus";

/** Modifiers in the order in which the system writes them, then the key. */
export function keysText(accelerator: string, mac: boolean): string {
  const words: Record<string, string> = mac
    ? { Ctrl: "⌃", Alt: "⌥", Shift: "⇧", CmdOrCtrl: "⌘", Cmd: "⌘", Plus: "+", Enter: "↩" }
    : { CmdOrCtrl: "Ctrl", Ctrl: "Ctrl", Alt: "Alt", Shift: "Shift", Plus: "+" };
  const order = Object.keys(words);
  const parts = accelerator.split(/\+(?=.)/);
  const key = parts.pop() ?? "";
  return [...parts.sort((a, b) => order.indexOf(a) - order.indexOf(b)), key]
    .map((word) => words[word] ?? word)
    .join(mac ? "" : "+");
}

/** What screen readers say of an item: its name, how it is, and its keys. */
export function spokenText(item: DrawnItem, mac: boolean): string {
  const { accelerator, checked, enabled, label, submenu, type } = item;
  const isOff = type === "checkbox" && !checked;
  const states = [checked && "checked", isOff && "not checked", submenu && "submenu"];
  const keys = !submenu && accelerator && keysText(accelerator, mac);
  return [label, ...states, !enabled && "unavailable", keys].filter(Boolean).join(", ");
}
