import { Portal } from "../popups/portal";

/** The last key, if it was one of a text. */
let last: { target: Element; time: number } | undefined;

/** Pauses after which the user has looked up, in milliseconds. */
const pause = { text: 1000, password: 5000 };

/** Lets dialogs know of somebody who types. */
export function followTyping(): void {
  const note = (event: Event) => {
    last = isOfText(event) ? { target: event.target as Element, time: event.timeStamp } : undefined;
  };
  for (const type of ["keydown", "pointerdown"]) document.addEventListener(type, note, true);
}

/**
 * Somebody is in the middle of a text, the rest of which would go into whatever opens now. That of a
 * password could be read there.
 */
export function isTyping(): boolean {
  if (!last || document.activeElement !== last.target) return false;
  const isPassword = last.target.matches("[type=password]");
  return performance.now() - last.time < pause[isPassword ? "password" : "text"];
}

/** What comes onto the screen late takes no key from who has opened a list meanwhile, or writes elsewhere. */
export const isFocusFree = (): boolean => Portal.portalStack.empty && !isTyping();

function isOfText(event: Event): boolean {
  const { target } = event;
  if (!(event instanceof KeyboardEvent && target instanceof Element)) return false;
  const { ctrlKey, isComposing, key, metaKey } = event;
  const isWritten =
    isComposing || key === "Backspace" || (key.length === 1 && !ctrlKey && !metaKey);
  return isWritten && target.matches("input, textarea, [contenteditable], [role=textbox]");
}
