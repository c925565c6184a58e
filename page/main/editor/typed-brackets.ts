import type { editor, IDisposable, IEvent, Position } from "monaco-editor";
import { SQLExecutionContext } from "./blocks/sql-execution-context";
import type { EditorModel } from "./editor-model";
import { monaco } from "./monaco";
import { endsInText } from "./services/worker-requests";

/** Tells of what is typed before it is in the text, and after it. */
type TypingComponent = editor.ICodeEditor & Record<"onWillType" | "onDidType", IEvent<string>>;

/**
 * The editor adds the closing bracket or quote to an opening one, and goes over it when the user types it
 * himself, as one does without looking. This keeps it from adding any within a text, and from going over a
 * bracket where another is missing. And it finds the added one also behind a line break or a backslash.
 */
export function followTypedBrackets(component: editor.ICodeEditor): IDisposable[] {
  const { onDidType, onWillType } = component as TypingComponent;
  /** Marks from opening to closing brackets between which something is typed, as long as the caret is there. */
  let pairs: string[] = [];
  /** Behind an opening bracket that got no closing one: what follows there closes another. */
  let unpaired: Position | undefined;
  let lengthBefore = 0;
  /** The end of the added one that the typed one replaces. */
  let replaced: Position | undefined;
  const rangeOf = (id = "") => component.getModel()?.getDecorationRange(id);

  const prepare = (typed: string): void => {
    replaced = undefined;
    const model = component.getModel();
    const caret = component.getPosition();
    if (!model || !caret) return;
    const { column, lineNumber } = caret;
    const line = model.getLineContent(lineNumber);
    const [before, behind] = [line[column - 2], line[column - 1]];
    lengthBefore = line.length;
    if (["()", "[]", "{}"].includes(`${before}${behind}`) && !unpaired?.equals(caret)) {
      const range = new monaco.Range(lineNumber, column - 1, lineNumber, column + 1);
      pairs.push(...model.deltaDecorations([], [{ range, options: { stickiness: 1 } }]));
    }
    if (!/^['"`()[\]{}]$/.test(typed)) return;
    const isText = isInText(model, caret);
    const isClosing = /[)\]}]/.test(typed);
    const pair = isClosing ? rangeOf(pairs.at(-1)) : undefined;
    const within = pair && model.getValueInRange(pair.setEndPosition(lineNumber, column)).slice(1);
    const lineEnd = caret.with(lineNumber, line.length + 1);
    // In 'a'b' the user types another text before 'b'.
    const endsText =
      isText && behind === typed && !isInText(model, caret, typed) && !isInText(model, lineEnd);
    // In SQLite, a bracket can end a name: [a name].
    const isMissing = isClosing && (isText ? !endsText : lacksBracket(within ?? line));
    // Outside of a text, a quote behind the caret begins one, which nobody types over or leaves out of brackets.
    const isBeforeText = /['"`]/.test(behind ?? "");
    component.updateOptions({
      autoClosingBrackets: isText || isBeforeText ? "never" : "languageDefined",
      autoClosingQuotes: isText ? "never" : "languageDefined",
      autoClosingOvertype: isMissing ? "never" : isClosing || endsText ? "always" : "auto",
    });
    if (isMissing || component.getSelections()?.length !== 1) return;
    if (pair) {
      const rest = model.getValueInRange(pair.setStartPosition(lineNumber, column), 1);
      if (/^\s*\n\s*.$/.test(rest) && rest.endsWith(typed)) replaced = pair.getEndPosition();
    } else if (endsText && !isClosing && before === "\\") {
      replaced = caret.delta(0, 2);
    }
  };

  const finish = (typed: string): void => {
    // Backspace takes both of a pair only where they are added, and a dead key tells of nothing before.
    component.updateOptions({
      autoClosingBrackets: "languageDefined",
      autoClosingQuotes: "languageDefined",
      autoClosingOvertype: "auto",
    });
    const model = component.getModel();
    const caret = component.getPosition();
    if (!model || !caret) return;
    const { lineNumber } = caret;
    const isAlone = model.getLineLength(lineNumber) === lengthBefore + 1;
    if (/^[([{]$/.test(typed)) unpaired = isAlone ? caret : undefined;
    if (!replaced) return;
    const range = monaco.Range.fromPositions(caret, replaced);
    // Undone together with the key.
    component.popUndoStop();
    if (model.getLineContent(lineNumber).trim() !== typed) {
      component.executeEdits("typedBracket", [{ range, text: "" }]);
      return;
    }
    // On a line of its own it stands where the added one does, below the line that it closes.
    const { column, lineNumber: end } = replaced;
    const text = model.getLineContent(end).slice(0, column - 1);
    const whole = range.setStartPosition(lineNumber, 1);
    const after = new monaco.Selection(lineNumber, column, lineNumber, column);
    component.executeEdits("typedBracket", [{ range: whole, text }], [after]);
  };

  return [
    onWillType(prepare),
    onDidType(finish),
    component.onDidChangeCursorPosition(({ position }) => {
      const left = pairs.filter(
        (id) => !rangeOf(id)?.strictContainsRange(monaco.Range.fromPositions(position)),
      );
      if (left.length === 0) return;
      component.getModel()?.deltaDecorations(left, []);
      pairs = pairs.filter((id) => !left.includes(id));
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

/** In characters. To read more would take longer than a key may. */
const longestRead = 50_000;

/** Whether a position lies within a text, a quoted name or a comment, also behind what is typed there. */
function isInText(model: EditorModel, position: Position, typed = ""): boolean {
  const block = model.executionContexts?.contextFromPosition(position);
  if (!block) return false;
  const { lineNumber: line } = position;
  const end = block.getOffsetAt(block.toLocal(position));
  const isSql = block instanceof SQLExecutionContext;
  const statements = isSql ? block.statementsInLines(line, line) : [];
  const { start = 0 } = statements.findLast((each) => each.start <= end) ?? {};
  if (end - start > longestRead) return true;
  const text = block.read(start, end) + typed;
  if (isSql) return endsInText(block.dialect, text);
  const [last] = monaco.editor.tokenize(`${text}x`, block.language).at(-1)!.slice(-1);
  return /comment|regexp|string/.test(last.type);
}

/** In them a bracket is a sign like any other, in whatever language. */
const textsAndComments = /(['"`]).*?\1|\/\*.*?\*\/|(?:--(?=\s)|#|\/\/)[^\n]*/gs;

/** Whether an opening bracket has no closing one. */
function lacksBracket(text: string): boolean {
  if (text.length > longestRead) return false;
  // Not everywhere does a backslash keep a quote from ending its text. In doubt, none is missing.
  return [text, text.replace(/\\./g, "")].every((each) => {
    const brackets = each.replace(textsAndComments, "").match(/[()[\]{}]/g) ?? [];
    const open = brackets.reduce(
      (count, bracket) => Math.max(count + ("([{".includes(bracket) ? 1 : -1), 0),
      0,
    );
    return open > 0;
  });
}
