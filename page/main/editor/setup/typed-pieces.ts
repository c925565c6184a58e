import { monaco } from "../monaco";

/** The component takes a frame for about so many letters. */
const longPiece = 40;

/**
 * Puts in at once what dictation, an input method or another program writes as one piece. The component
 * would type it letter by letter, for minutes, and indent once more what is indented already.
 */
export function takeLongPiecesWhole(): void {
  monaco.editor.registerCommand("type", (_accessor, { text }: { text: string }) => {
    const component = monaco.editor.getEditors().find((each) => each.hasTextFocus());
    if (!component) return;
    if (text.length < longPiece) {
      component.trigger("keyboard", "type", { text });
      return;
    }
    component.pushUndoStop();
    component.trigger("piece", "type", { text });
    component.pushUndoStop();
  });
}
