import type { editor, IDisposable, IEvent, IPosition, IRange } from "monaco-editor";
import { outsideTexts } from "../../app/code-editor/language-loaders";
import type { EditorModel } from "./editor-model";
import { monaco } from "./monaco";

type TypingComponent = editor.ICodeEditor & Record<"onDidType" | "onWillType", IEvent<string>>;
type PairedText = EditorModel & {
  tokenization: { tokenizeIfCheap(lineNumber: number): void };
  bracketPairs: {
    getBracketPairsInRange(range: IRange): {
      toArray(): { openingBracketRange: IRange; closingBracketRange?: IRange }[];
    };
    matchBracket(place: IPosition): [opening: IRange, closing: IRange] | null;
  };
};

/**
 * The component ends what an opening bracket begins, and goes over that end when one types it in the same line.
 * On later lines, as below the columns of a table, one would have it twice. There, a closing bracket that one
 * types takes the place of the next, unless one is missing.
 */
export function replaceNextBracket(component: editor.ICodeEditor): IDisposable[] {
  const { onDidType, onWillType } = component as TypingComponent;
  let isMissing = false;
  return [
    onWillType((typed) => {
      const model = component.getModel() as PairedText | null;
      const caret = component.getPosition();
      if (!model || !caret || !/^[)\]}]$/.test(typed)) return;
      model.tokenization.tokenizeIfCheap(caret.lineNumber);
      // In a mixed text, the comments of other blocks have brackets, too.
      const block = model.executionContexts?.contextFromPosition(caret)?.fullRange;
      const isWithin = (range?: IRange) =>
        range && monaco.Range.containsRange(block ?? model.getFullModelRange(), range);
      isMissing = model.bracketPairs
        .getBracketPairsInRange(monaco.Range.fromPositions(caret))
        .toArray()
        .some((pair) => isWithin(pair.openingBracketRange) && !isWithin(pair.closingBracketRange));
    }),
    onDidType((typed) => {
      if (isMissing || !/^[)\]}]$/.test(typed) || component.getSelections()?.length !== 1) return;
      const model = component.getModel() as PairedText;
      const caret = component.getPosition()!;
      const { column, lineNumber } = caret;
      const behind = model.getValueInRange(new monaco.Range(lineNumber, column, lineNumber + 2, 1));
      if (!behind.trimStart().startsWith(typed)) return;
      // What is a text there tells the line as it is now.
      model.tokenization.tokenizeIfCheap(lineNumber);
      const [opening] = model.bracketPairs.matchBracket({ lineNumber, column: column - 1 }) ?? [];
      if (!opening || opening.startLineNumber === lineNumber) return;
      const line = model.getLineContent(lineNumber).slice(0, column - 1);
      const above = model.getValueInRange({ ...opening, endLineNumber: lineNumber, endColumn: 1 });
      // A text in back quotes can have begun there.
      const isInText = above.split("`").length % 2 === 0;
      if (!outsideTexts.test(isInText ? `\`${line}` : line)) return;
      const end = model.getPositionAt(model.getOffsetAt(caret) + behind.indexOf(typed) + 1);
      // Undone together with the key.
      component.popUndoStop();
      const range = monaco.Range.fromPositions(caret, end);
      component.executeEdits("replaceNextBracket", [{ range, text: "" }]);
    }),
  ];
}
