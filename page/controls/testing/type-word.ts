/**
 * Types letters that belong together in a list. Pressed one by one on a busy machine, they can come
 * with a pause between them, behind which a name begins anew.
 */
export function typeWord(text: string): void {
  for (const key of text) {
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  }
}
