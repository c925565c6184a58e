/** What belongs together comes within this time, in milliseconds. */
const pause = 200;
const longestText = 500;
let waiting: string[] = [];

/** Tells a text to those who can't see where it appears. Of many that come at once, the last ones. */
export function announce(text: string): void {
  const told = text.trim().slice(0, longestText);
  if (told === "" || waiting.includes(told)) return;
  if (waiting.length === 0) {
    setTimeout(() => {
      document.ariaNotify?.(waiting.slice(-3).join("\n"));
      waiting = [];
    }, pause);
  }
  waiting.push(told);
}

declare global {
  interface Document {
    /** Older browsers have no such thing. */
    ariaNotify?(text: string): void;
  }
}
