import type { editor } from "monaco-editor";
import { monaco } from "../monaco";

type ReadText = editor.ITextModel & { tokenization: { tokenizeIfCheap(line: number): void } };

/**
 * Puts in at once what dictation, an input method or another program writes as one piece. The component
 * would type it letter by letter: a long one for minutes, and lines indented once more than they are.
 */
export function takePiecesWhole(): void {
  monaco.editor.registerCommand("type", (_accessor, { text }: { text: string }) => {
    const component = monaco.editor.getEditors().find((each) => each.hasTextFocus());
    const model = component?.getModel() as ReadText | null | undefined;
    if (!component || !model) return;
    if (text.length === 1) {
      // Just after Enter, it has not read the line above yet, and would leave a closing bracket indented.
      const { lineNumber } = component.getPosition()!;
      model.tokenization.tokenizeIfCheap(Math.max(lineNumber - 1, 1));
      component.trigger("keyboard", "type", { text });
      return;
    }
    component.pushUndoStop();
    component.trigger("piece", "type", { text });
    component.pushUndoStop();
  });
}
