import { openNativeMenu } from "../popups/native-menu";
import { Portal } from "../popups/portal";

/** The text that the user went to last, with the time of its latest letter. */
let last: { target: Element; time: number } | undefined;

/** Pauses after which the user has looked up, in milliseconds. */
const pause = { text: 1000, password: 5000 };

const modifiers = ["Shift", "Control", "Alt", "AltGraph", "Meta"];

/**
 * Lets all that comes late know what the user is at, so that it takes no letter that is meant for something
 * else. A `Dialog` opens once nobody `isTyping`; one in `LateDialogs`, which loads first, when nothing else is
 * open either. Whatever else comes, such as a page or an editor, leaves alone what is `inHand`.
 */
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
 * password could be read there. A list of choices, or a menu of the host, takes letters as well.
 */
export function isTyping(): boolean {
  if (openNativeMenu || document.activeElement?.matches(openList)) return true;
  const text = writtenText();
  if (!text) return false;
  const isPassword = text.target.matches("[type=password]");
  return performance.now() - text.time < pause[isPassword ? "password" : "text"];
}

/**
 * What the user is at: a menu, list or dialog that is open, or a text, however long he thinks about it. It is
 * another one with each letter.
 */
export const inHand = (): unknown => openNativeMenu ?? Portal.portalStack.top ?? writtenText();

function isOfText(event: Event): boolean {
  const { target } = event;
  if (!(target instanceof Element && target.matches(texts))) return false;
  if (!(event instanceof KeyboardEvent)) return event.type === "pointerdown";
  const { ctrlKey, isComposing, key, metaKey } = event;
  return isComposing || (!ctrlKey && !metaKey && /^(.|Backspace|Delete|Arrow\w+)$/u.test(key));
}

/** The field of a list, which closes when it loses the focus. */
const openList = "[role=combobox][aria-expanded=true]";

const texts = "input, textarea, [contenteditable], [role=textbox]";
