import type { editor, IDisposable, Position, Range, Selection } from "monaco-editor";
import type { EditorModel } from "./editor-model";
import { monaco } from "./monaco";

/**
 * The editor adds the closing bracket to an opening one. After Enter between the two it stands on a line
 * of its own, and who types it himself at the end, as one does without looking, would have it twice. So
 * would who ends a text with a backslash, behind which the editor takes each quote for one of the text, or
 * with a bracket, which often stands alone there.
 */
export function replaceAddedBrackets(component: editor.ICodeEditor): IDisposable[] {
  /** Marks from the opening bracket to the added one. They last while the caret is between them. */
  let pairs: string[] = [];
  const rangeOf = (id: string) => component.getModel()?.getDecorationRange(id);
  const forget = (ids: string[]) => {
    component.getModel()?.deltaDecorations(ids, []);
    pairs = pairs.filter((id) => !ids.includes(id));
  };

  /** Undone together with the key. */
  const apply = ({ edit, selections }: Change) => {
    component.popUndoStop();
    component.executeEdits("replaceAddedBracket", [edit], selections);
  };

  const follow = (text: string): void => {
    const model = component.getModel();
    const caret = component.getPosition();
    if (!model || !caret || component.getSelections()?.length !== 1) return;
    const range = madePair(text, model, caret);
    if (range) {
      pairs.push(...model.deltaDecorations([], [{ range, options: { stickiness: 1 } }]));
      return;
    }
    const last = pairs.at(-1);
    const pair = last && rangeOf(last);
    if (!pair) return;
    if (/^(\(\)|\[\]|\{\})$/.test(text)) {
      const { column, lineNumber } = caret;
      const added = new monaco.Range(lineNumber, column, lineNumber, column + 1);
      const around = added.setStartPosition(lineNumber, column - 1);
      // Who pastes both has the caret behind them.
      const isTyped = model.getValueInRange(around) === text && pair.containsRange(added);
      const isInText = /^['"]/.test(model.getValueInRange(pair));
      if (isTyped && isInText) apply({ edit: { range: added, text: "" } });
      return;
    }
    const replace = /^['"]$/.test(text) ? withoutAddedQuote : withoutAddedBracket;
    const change = replace(text, model, caret, pair);
    if (!change) return;
    forget([last]);
    apply(change);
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

/**
 * The editor adds none below a line that it has not read again since its last change, as right after Enter.
 * Who types on at once would get the partner for the quote that ends his text instead.
 */
export function addBracketsAtOnce(component: editor.ICodeEditor): IDisposable {
  return component.onDidChangeModelContent(({ changes }) => {
    const first = changes.at(-1);
    const model = component.getModel() as ReadingModel | null;
    if (first) model?.tokenization.tokenizeIfCheap(first.range.startLineNumber);
  });
}

type ReadingModel = editor.ITextModel & {
  tokenization: { tokenizeIfCheap(lineNumber: number): void };
};

/** What the editor makes of Enter between two brackets: an indented line, and another for the second. */
const dividedPair = /^\n[ \t]*\n[ \t]*$/;

/** Two quotes, or brackets that were just divided. */
function madePair(text: string, model: editor.ITextModel, { column, lineNumber }: Position) {
  if (/^(['"])\1$/.test(text)) {
    return new monaco.Range(lineNumber, column - 1, lineNumber, column + 1);
  }
  const isInside = lineNumber > 1 && lineNumber < model.getLineCount();
  if (!isInside || !dividedPair.test(text)) return undefined;
  const start = model.getPositionAt(model.getOffsetAt({ lineNumber, column: 1 }) - 2);
  const opening = /[([{]*$/.exec(model.getLineContent(lineNumber - 1))![0];
  const closing = /^\s*[)\]}]*/.exec(model.getLineContent(lineNumber + 1))![0];
  const count = Math.min(opening.length, closing.trim().length);
  const end = closing.length - closing.trim().length + count + 1;
  return new monaco.Range(start.lineNumber, start.column, lineNumber + 1, end);
}

interface Change {
  edit: editor.IIdentifiedSingleEditOperation;
  /** None when the caret stays. */
  selections?: Selection[];
}

/** A quote behind backslashes takes the place of the added one when it ends the text. */
function withoutAddedQuote(
  text: string,
  model: EditorModel,
  caret: Position,
  pair: Range,
): Change | undefined {
  const { column, lineNumber } = caret;
  const added = new monaco.Range(lineNumber, column, lineNumber, column + 1);
  if (
    !pair.getEndPosition().equals(added.getEndPosition()) ||
    model.getValueInRange(added) !== text
  )
    return undefined;
  const [backslashes] = /\\*$/.exec(model.getLineContent(lineNumber).slice(0, column - 2))!;
  const contexts = model.executionContexts;
  // To SQLite it is a sign like any other, and to a server that was told so.
  const language = contexts?.contextFromPosition(caret)?.language;
  const isPlain =
    language === "sql" ||
    (language === "ostra" && /\bNO_BACKSLASH_ESCAPES\b/i.test(contexts!.surroundings.sqlMode));
  if (backslashes === "" || (backslashes.length % 2 === 1 && !isPlain)) return undefined;
  return { edit: { range: added, text: "" } };
}

/** In them a bracket is a sign like any other, in whatever language. */
const textsAndComments =
  /(['"`])(?:\\.|[^\\'"`]+|(?!\1)[^\\])*\1?|\/\*.*?(?:\*\/|$)|(?:--(?=\s)|#|\/\/)[^\n]*/gs;

/** A bracket takes the place of the added one when nothing but blank lines lies between them. */
function withoutAddedBracket(
  text: string,
  model: editor.ITextModel,
  caret: Position,
  pair: Range,
): Change | undefined {
  if (!/^\s*[)\]}]$/.test(text)) return undefined;
  const end = pair.getEndPosition();
  const range = monaco.Range.fromPositions(caret, end);
  const behind = model.getValueInRange(range, 1);
  if (!/^\s*\n\s*[)\]}]+$/.test(behind) || behind.trim()[0] !== text.trim()) return undefined;
  // It may close another one, as in "char(10)", or belong to a comment.
  const between = model.getValueInRange(pair.setEndPosition(caret.lineNumber, caret.column));
  const before = between.replace(textsAndComments, "");
  if (before.split(/[([{]/).length > before.split(/[)\]}]/).length) return undefined;
  const typed = model.getLineContent(caret.lineNumber).trim();
  if (typed !== text.trim()) return { edit: { range, text: "" } };
  // On a line of its own it stands where the added one does, below the line that it closes.
  const indentation = /^\s*/.exec(model.getLineContent(end.lineNumber))![0];
  const line = range.setStartPosition(caret.lineNumber, 1);
  const column = indentation.length + 2;
  const after = new monaco.Selection(caret.lineNumber, column, caret.lineNumber, column);
  return { edit: { range: line, text: `${indentation}${typed}` }, selections: [after] };
}
