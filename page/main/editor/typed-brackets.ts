import type { editor, IDisposable } from "monaco-editor";
import type { EditorModel } from "./editor-model";
import { monaco } from "./monaco";

/** What the editor makes of Enter between two brackets: an indented line, and another for the second. */
const dividedPair = /^\n[ \t]*\n[ \t]*$/;

/**
 * The editor adds the closing bracket to an opening one. After Enter between the two it stands on a line
 * of its own, and who types it himself at the end, as one does without looking, would have it twice. So
 * would who ends a text with a backslash, behind which the editor takes each quote for one of the text.
 */
export function replaceAddedBrackets(component: editor.ICodeEditor): IDisposable[] {
  /** Marks from the opening bracket to the added one. They last while the caret is between them. */
  let pairs: string[] = [];
  const rangeOf = (id: string) => component.getModel()?.getDecorationRange(id);
  const forget = (ids: string[]) => {
    component.getModel()?.deltaDecorations(ids, []);
    pairs = pairs.filter((id) => !ids.includes(id));
  };

  const follow = (text: string): void => {
    const model = component.getModel();
    const caret = component.getPosition();
    if (!model || !caret || component.getSelections()?.length !== 1) return;
    const { lineNumber } = caret;
    if (dividedPair.test(text) && lineNumber > 1 && lineNumber < model.getLineCount()) {
      const start = model.getPositionAt(model.getOffsetAt({ lineNumber, column: 1 }) - 2);
      const opening = /[([{]*$/.exec(model.getLineContent(lineNumber - 1))![0];
      const closing = /^\s*[)\]}]*/.exec(model.getLineContent(lineNumber + 1))![0];
      const count = Math.min(opening.length, closing.trim().length);
      const column = closing.length - closing.trim().length + count + 1;
      const range = new monaco.Range(start.lineNumber, start.column, lineNumber + 1, column);
      pairs.push(...model.deltaDecorations([], [{ range, options: { stickiness: 1 } }]));
    } else if (/^(['"])\1$/.test(text)) {
      const range = new monaco.Range(lineNumber, caret.column - 1, lineNumber, caret.column + 1);
      pairs.push(...model.deltaDecorations([], [{ range, options: { stickiness: 1 } }]));
    } else if (/^['"]$/.test(text)) {
      const last = pairs.at(-1);
      const added = new monaco.Range(lineNumber, caret.column, lineNumber, caret.column + 1);
      const isAdded = last && rangeOf(last)?.getEndPosition().equals(added.getEndPosition());
      if (!isAdded || model.getValueInRange(added) !== text) return;
      const [backslashes] = /\\*$/.exec(
        model.getLineContent(lineNumber).slice(0, caret.column - 2),
      )!;
      const { executionContexts } = model as EditorModel;
      // To SQLite it is a sign like any other, and to a server that was told so.
      const language = executionContexts?.contextFromPosition(caret)?.language;
      const isPlain =
        language === "sql" ||
        (language === "ostra" &&
          /\bNO_BACKSLASH_ESCAPES\b/i.test(executionContexts!.surroundings.sqlMode));
      if (backslashes === "" || (backslashes.length % 2 === 1 && !isPlain)) return;
      forget([last]);
      component.popUndoStop();
      component.executeEdits("replaceAddedBracket", [{ range: added, text: "" }]);
    } else if (/^\s*[)\]}]$/.test(text)) {
      const last = pairs.at(-1);
      const end = last && rangeOf(last)?.getEndPosition();
      if (!end) return;
      const range = monaco.Range.fromPositions(caret, end);
      const behind = model.getValueInRange(range, 1);
      if (!/^\s*\n\s*[)\]}]+$/.test(behind) || behind.trim()[0] !== text.trim()) return;
      forget([last]);
      // Undone together with the key.
      component.popUndoStop();
      const typed = model.getLineContent(caret.lineNumber).trim();
      if (typed === text.trim()) {
        // On a line of its own it stands where the added one does, below the line that it closes.
        const indentation = /^\s*/.exec(model.getLineContent(end.lineNumber))![0];
        const line = range.setStartPosition(caret.lineNumber, 1);
        const column = indentation.length + 2;
        const after = new monaco.Selection(caret.lineNumber, column, caret.lineNumber, column);
        const edit = { range: line, text: `${indentation}${typed}` };
        component.executeEdits("replaceAddedBracket", [edit], [after]);
      } else component.executeEdits("replaceAddedBracket", [{ range, text: "" }]);
    }
  };

  return [
    component.onDidChangeModelContent(({ changes, isRedoing, isUndoing }) => {
      const [change] = changes;
      // The caret follows the text only after this.
      if (changes.length === 1 && !isRedoing && !isUndoing)
        queueMicrotask(() => follow(change.text));
    }),
    component.onDidChangeCursorPosition(({ position }) => {
      if (pairs.length > 0) forget(pairs.filter((id) => !rangeOf(id)?.containsPosition(position)));
    }),
    component.onDidChangeModel(() => {
      pairs = [];
    }),
  ];
}
