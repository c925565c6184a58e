import { monaco } from "../monaco";

/** The component takes a frame for about so many letters. */
const longPiece = 40;

/**
 * Puts in at once what dictation, an input method or another program writes as one piece. The component
 * would type it letter by letter: a long one for minutes, and lines indented once more than they are.
 */
export function takePiecesWhole(): void {
  monaco.editor.registerCommand("type", (_accessor, { text }: { text: string }) => {
    const component = monaco.editor.getEditors().find((each) => each.hasTextFocus());
    // The Enter key itself writes a line break and nothing else.
    const hasLines = text.length > 1 && text.includes("\n");
    if (text.length < longPiece && !hasLines) {
      component?.trigger("keyboard", "type", { text });
      return;
    }
    component?.pushUndoStop();
    component?.trigger("piece", "type", { text });
    component?.pushUndoStop();
  });
}
