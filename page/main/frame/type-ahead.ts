import { desktopCommandRegistry } from "../../messaging";
import type { DocumentTab } from "../documents/open-document";

/**
 * Runs what was chosen in the menu bar, or by its key, before the next key comes. Over the host it would
 * come later, and what is typed behind "new script" would go into the former text.
 */
export function runMenuChoice(event: CustomEvent<string>): void {
  const { detail } = event;
  if (!desktopCommandRegistry.getState().some(({ id }) => id === detail)) return;
  event.preventDefault();
  void desktopCommandRegistry.execute(detail);
}

/**
 * Until a new text is there, the keys go to a field that nobody sees: they are meant for the new one, not for
 * the text that the user has come from.
 */
export async function typeAhead(open: () => Promise<DocumentTab>): Promise<DocumentTab> {
  const field = document.createElement("textarea");
  field.className = "typeAhead";
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Tab") return;
    // It would lead the next keys to some button.
    event.preventDefault();
    field.setRangeText("\t", field.selectionStart, field.selectionEnd, "end");
  });
  // While an input method composes a sign, nothing else may take the focus: the sign would come there, too.
  const page = document.getElementById("root")!;
  const steps = ["input", "compositionend"];
  let isComposing = false;
  for (const step of steps) {
    field.addEventListener(step, (event) => {
      isComposing = (event as InputEvent).inputType === "insertCompositionText";
      page.inert = isComposing;
    });
  }
  document.body.append(field);
  field.focus({ preventScroll: true });
  try {
    const tab = await open();
    while (isComposing) {
      await new Promise((next) => {
        // A click ends it too, and moves the focus only then.
        const later = () => setTimeout(next);
        for (const step of steps) field.addEventListener(step, later, { once: true });
      });
    }
    // The page behind could not take that click yet, so it has led nowhere.
    if ([field, document.body].includes(document.activeElement as HTMLElement))
      tab.document.focus?.();
    if (field.value) tab.document.insertText?.(field.value);
    return tab;
  } finally {
    page.inert = false;
    field.remove();
  }
}
