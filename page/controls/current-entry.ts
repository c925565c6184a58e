import { KeyboardKeys } from "../base";

export interface EntryList {
  count: number;
  /** The entries stand side by side. */
  isHorizontal?: boolean;
  /** After the last entry comes the first. */
  isRound?: boolean;
  /** How many entries a page key goes on. */
  page?: number;
}

/** Where a key leads in a list, from an entry or from -1 for none. Nothing for all other keys. */
export function nextEntry(
  key: string,
  current: number,
  { count, isHorizontal, isRound, page = 10 }: EntryList,
): number | undefined {
  const [back, forth] = isHorizontal
    ? [KeyboardKeys.ArrowLeft, KeyboardKeys.ArrowRight]
    : [KeyboardKeys.ArrowUp, KeyboardKeys.ArrowDown];
  const last = count - 1;
  if (count === 0) return undefined;
  switch (key) {
    case forth:
      return current < last ? current + 1 : isRound ? 0 : last;
    case back:
      return current > 0 ? current - 1 : isRound ? last : 0;
    case "Home":
      return 0;
    case "End":
      return last;
    case "PageDown":
      return Math.min(current + page, last);
    case "PageUp":
      return Math.max(current - page, 0);
  }
}

/** A longer pause begins another word. */
const longestPause = 1000;

/** Finds an entry by the letters that the user types. */
export class TypedText {
  private text = "";
  private time = Number.NEGATIVE_INFINITY;

  /** The next entry that begins with what was typed so far. Nothing when the key is no letter. */
  find(
    { altKey, ctrlKey, key, metaKey, timeStamp }: Omit<KeyboardEvent, "view">,
    current: number,
    { captionOf, count }: { count: number; captionOf(index: number): string | undefined },
  ): number | undefined {
    const isNew = timeStamp - this.time > longestPause;
    const isLetter = key.length === 1 && !altKey && !ctrlKey && !metaKey;
    if (!isLetter || (isNew && key === KeyboardKeys.Space)) return undefined;

    this.text = (isNew ? "" : this.text) + key.toLowerCase();
    this.time = timeStamp;

    // A first letter leads on from the current entry, the next ones may still mean the same.
    const start = Math.max(0, current + (this.text.length === 1 ? 1 : 0));
    for (let step = 0; step < count; step++) {
      const index = (start + step) % count;
      if (captionOf(index)?.toLowerCase().startsWith(this.text)) return index;
    }
    // A space that belongs to no name does what it does without letters before it.
    return key === KeyboardKeys.Space ? undefined : current;
  }
}

/** A list that opens or scrolls under a resting pointer has not been pointed at. */
export function isPointing({ movementX, movementY }: Pick<MouseEvent, "movementX" | "movementY">) {
  return movementX !== 0 || movementY !== 0;
}
