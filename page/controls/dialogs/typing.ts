import { openNativeMenu } from "../popups/native-menu";
import { Portal } from "../popups/portal";

/** The text that the user went to last, with the time of its latest letter. */
let last: { target: Element; time: number } | undefined;

/** Pauses after which the user has looked up, in milliseconds. */
const pause = { text: 1000, password: 5000 };

const modifiers = ["Shift", "Control", "Alt", "AltGraph", "Meta"];

/** Lets dialogs, and all else that comes late, know of somebody who writes. */
export function followTyping(): void {
  const note = (event: Event) => {
    if (event instanceof KeyboardEvent && modifiers.includes(event.key)) return;
    // Behind a press no letter is on its way yet.
    const time = event instanceof KeyboardEvent ? event.timeStamp : Number.NEGATIVE_INFINITY;
    last = isOfText(event) ? { target: event.target as Element, time } : undefined;
  };
  for (const type of ["keydown", "pointerdown"]) document.addEventListener(type, note, true);
  // In the host's menus the page hears no press.
  document.body.addEventListener("pointerleave", note);
}

/** Whoever has done anything else since does not write any more. */
const writtenText = () => (document.activeElement === last?.target ? last : undefined);

/**
 * Somebody is in the middle of a text, the rest of which would go into whatever opens now. That of a
 * password could be read there.
 */
export function isTyping(): boolean {
  const text = writtenText();
  if (!text) return false;
  const isPassword = text.target.matches("[type=password]");
  return performance.now() - text.time < pause[isPassword ? "password" : "text"];
}

/** A list is open, which closes when its field loses the focus, or a menu of the host. */
export const isChoosing = (): boolean =>
  openNativeMenu !== undefined ||
  document.activeElement?.matches("[role=combobox][aria-expanded=true]") === true;

/** What the user is at: a menu, list or dialog that is open, or a text. What comes late leaves it alone. */
export const inHand = (): unknown =>
  openNativeMenu ?? Portal.portalStack.top ?? writtenText()?.target;

function isOfText(event: Event): boolean {
  const { target } = event;
  if (!(target instanceof Element && target.matches(texts))) return false;
  if (!(event instanceof KeyboardEvent)) return event.type === "pointerdown";
  const { ctrlKey, isComposing, key, metaKey } = event;
  return isComposing || (!ctrlKey && !metaKey && /^(.|Backspace|Delete|Arrow\w+)$/u.test(key));
}

const texts = "input, textarea, [contenteditable], [role=textbox]";
