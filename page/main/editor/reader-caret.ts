import type { editor, IDisposable } from "monaco-editor";

/** The marked part of the text that screen readers get. */
const marked = () => {
  const selection = document.getSelection();
  return `${selection?.anchorOffset} ${selection?.focusOffset}`;
};

/**
 * The editor lets screen readers move its caret: it follows what the browser tells of the text that they
 * get. But the browser tells late, while the page is busy, also of what the editor has marked there itself.
 * It would go back then, and what is typed next would land in front of the last letters.
 */
export function followReadersOnly(component: editor.ICodeEditor): IDisposable[] {
  /** As the editor has marked it last; nothing while its caret is further on than that text. */
  let own: string | undefined;
  let frame = 0;
  const follow = () => {
    own = undefined;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      const channel = new MessageChannel();
      const drawn = frame;
      // Once all of this frame is drawn.
      channel.port1.onmessage = () => {
        channel.port1.close();
        if (drawn === frame) own = marked();
      };
      channel.port2.postMessage(undefined);
    });
  };
  const check = (event: Event) => {
    if (component.hasTextFocus() && (own === undefined || own === marked())) {
      event.stopImmediatePropagation();
    }
  };
  document.addEventListener("selectionchange", check, true);
  return [
    component.onDidChangeCursorSelection(follow),
    {
      dispose: () => {
        cancelAnimationFrame(frame);
        document.removeEventListener("selectionchange", check, true);
      },
    },
  ];
}
