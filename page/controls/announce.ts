/** Tells a text to those who can't see where it appears. */
export function announce(text: string): void {
  (document as Document & { ariaNotify?(text: string): void }).ariaNotify?.(text);
}
