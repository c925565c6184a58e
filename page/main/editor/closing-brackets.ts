import type { editor, IDisposable, IEvent, IPosition, IRange } from "monaco-editor";
import { monaco } from "./monaco";

type TypingComponent = editor.ICodeEditor & { onDidType: IEvent<string> };
type PairedText = editor.ITextModel & {
  bracketPairs: { matchBracket(place: IPosition): [opening: IRange, closing: IRange] | null };
};

/**
 * The component ends what an opening bracket begins, and Enter moves that end to a line of its own. Whoever
 * types it himself, as most do below the columns of a table, has it once: his takes the place of the other.
 */
export function replaceEndBelow(component: editor.ICodeEditor): IDisposable {
  return (component as TypingComponent).onDidType((typed) => {
    if (!/^[)\]}]$/.test(typed)) return;
    const model = component.getModel() as PairedText;
    const { column, lineNumber } = component.getPosition()!;
    const below = lineNumber < model.getLineCount() ? model.getLineContent(lineNumber + 1) : "";
    if (!/^\s*[)\]}]+$/.test(below)) return;
    const [opening] = model.bracketPairs.matchBracket({ lineNumber, column: column - 1 }) ?? [];
    if (!opening || opening.startLineNumber === lineNumber) return;
    const [indentation] = /^\s*/.exec(model.getLineContent(opening.startLineNumber))!;
    if (!below.startsWith(indentation + typed)) return;
    const end = model.getLineMaxColumn(lineNumber);
    const range = new monaco.Range(lineNumber, end, lineNumber + 1, below.length + 1);
    // Undone together with the key.
    component.popUndoStop();
    component.executeEdits("replaceEndBelow", [{ range, text: "" }]);
  });
}
