import type { DocumentTab } from "../documents/open-document";

/**
 * Until a new text is there, the keys go to a field that nobody sees: they are meant for the new one, not for
 * the text that the user has come from.
 */
export async function typeAhead(open: () => Promise<DocumentTab>): Promise<DocumentTab> {
  const former = document.activeElement as HTMLElement | null;
  const field = document.createElement("textarea");
  field.className = "typeAhead";
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Tab") return;
    // It would lead the next keys to some button.
    event.preventDefault();
    field.setRangeText("\t", field.selectionStart, field.selectionEnd, "end");
  });
  document.body.append(field);
  field.focus({ preventScroll: true });
  try {
    const tab = await open();
    if (field.value) tab.document.insertText?.(field.value);
    return tab;
  } finally {
    // Nothing new has come to take them.
    if (document.activeElement === field) former?.focus({ preventScroll: true });
    field.remove();
  }
}
