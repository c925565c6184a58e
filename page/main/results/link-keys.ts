import type { KeyboardEvent } from "react";

let pressed: Element | undefined;

/**
 * Follows a link when Enter is let go, as a key that is still held down would act on what gets the focus. It
 * must have been pressed there: the link itself can have come while the keys that run something were down.
 */
export function linkKeys(follow: () => void) {
  return {
    onKeyDown: ({ ctrlKey, currentTarget, key, metaKey, repeat }: KeyboardEvent): void => {
      const isEnter = key === "Enter" && !ctrlKey && !metaKey;
      if (!repeat) pressed = isEnter ? currentTarget : undefined;
    },
    onKeyUp: ({ currentTarget, key }: KeyboardEvent): void => {
      if (key !== "Enter" || pressed !== currentTarget) return;
      pressed = undefined;
      follow();
    },
  };
}
