import type { editor, IDisposable } from "monaco-editor";

/** After so many milliseconds without a turn, the wheel is meant for what lies below the pointer. */
const pause = 400;

/**
 * Whoever scrolls through a notebook goes on with it when a result comes below the pointer. That would
 * otherwise take the next turns for its own rows.
 */
export function goOnWithText(component: editor.ICodeEditor): IDisposable {
  const inner = component as editor.ICodeEditor & {
    delegateScrollFromMouseWheelEvent(event: WheelEvent): void;
  };
  const host = component.getContainerDomNode();
  let turn: WheelEvent | undefined;
  /** When the last turn was that was meant for the text. */
  let lastTurn = Number.NEGATIVE_INFINITY;
  const follow = (event: WheelEvent) => {
    turn = event;
    const isUpOrDown = Math.abs(event.deltaY) > Math.abs(event.deltaX);
    const isOverResult = (event.target as Element).closest(".zoneHost");
    if (!isOverResult || !isUpOrDown || event.shiftKey || event.ctrlKey) return;
    if (event.timeStamp - lastTurn > pause) return;
    // Also at the end of the text, where it no longer moves.
    lastTurn = event.timeStamp;
    inner.delegateScrollFromMouseWheelEvent(event);
    event.preventDefault();
    event.stopPropagation();
  };
  const options = { capture: true, passive: false };
  host.addEventListener("wheel", follow, options);
  const listener = component.onDidScrollChange(({ scrollTopChanged }) => {
    // The phase tells that it is the wheel that moves the text, and no key.
    if (scrollTopChanged && turn?.eventPhase) lastTurn = turn.timeStamp;
  });
  return {
    dispose: () => {
      host.removeEventListener("wheel", follow, options);
      listener.dispose();
    },
  };
}
